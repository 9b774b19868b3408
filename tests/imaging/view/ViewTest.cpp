#include "imaging/view/View.h"
#include "imaging/bitmap/Exception.h"
#include "imaging/io/hub/IO.h"
#include "imaging/processing/engine/Proc.h"
#include "imaging/processing/geometry/Rotate.h"
#include "platform/ColorText.h"
#include "tests/support/Codecs.h"
#include "tests/support/Colors.h"

#include <QTemporaryDir>

#include <gtest/gtest.h>

namespace {

std::unique_ptr<TIEImageLayer> Plain(int width, int height, TColor color, int x = 0, int y = 0)
{
    TIEBitmap bitmap;
    EXPECT_TRUE(bitmap.Allocate(width, height, ie24RGB, color));
    auto layer = std::make_unique<TIEImageLayer>(std::move(bitmap));
    layer->PosX = x;
    layer->PosY = y;
    return layer;
}

template <typename... Layers> TIELayerList List(Layers... layers)
{
    TIELayerList list;
    (list.push_back(std::move(layers)), ...);
    return list;
}

} // namespace

TEST(Layers, MasksAndOpacityCountWhenTheyAreMerged)
{
    TIELayerList layers = List(Plain(4, 1, Red), Plain(4, 1, Green), Plain(2, 1, 0));
    layers[1]->Opacity = 0.5;
    layers[2]->IsMask = true;
    layers[2]->PosX = 1;
    layers[2]->MaskOutside = 255;
    layers[2]->Bitmap()->SetPixelFormat(ie8g); // hides the middle
    const TIEBitmap merged = IEMergeLayers(layers, 4, 1);
    EXPECT_FALSE(merged.HasAlphaChannel());
    EXPECT_EQ(merged.GetPixels(1, 0), TColor2TRGB(Red));
    EXPECT_EQ(merged.GetPixels(2, 0), TColor2TRGB(Red));
    EXPECT_NEAR(merged.GetPixels(3, 0).g, 128, 1);
    layers[0]->Visible = false;
    EXPECT_EQ(IEMergeLayers(layers, 4, 1).AlphaChannelOpt()->Scanline(0)[1], 0);
}

TEST(View, AListenerThatAnotherHasTakenOffHearsNoMore)
{
    int other = 0, calls = 0;
    TIEView view;
    view.RegisterBitmapChangeEvent([&](TIEViewChange) { view.RemoveBitmapChangeEvent(other); });
    other = view.RegisterBitmapChangeEvent([&](TIEViewChange) { ++calls; });
    view.ImageChange();
    EXPECT_EQ(calls, 0);
}

TEST(View, LayersHaveTheirOwnUndo)
{
    TIEView view;
    EXPECT_TRUE(view.CurrentBitmap().Allocate(4, 4, ie24RGB, Red));
    TIEBitmap* const image = &view.CurrentBitmap();
    const uint64_t id = view.LayerId(0);
    view.PlaceLayers(List(Plain(3, 3, Green)), false, 4, 4);
    ASSERT_EQ(view.LayersCount(), 2);
    EXPECT_EQ(view.LayersCurrent(), 1);
    EXPECT_EQ(view.CurrentBitmap().Width(), 3);

    view.Proc().Negative();
    EXPECT_EQ(view.CurrentBitmap().GetPixels(0, 0), (TRGB { 255, 0, 255 }));
    view.SetLayersCurrent(0);
    EXPECT_EQ(&view.CurrentBitmap(), image);
    EXPECT_EQ(image->GetPixels(0, 0), TColor2TRGB(Red));
    view.Proc().Undo();
    EXPECT_EQ(view.LayerBitmap(view.LayerId(1))->GetPixels(0, 0), TColor2TRGB(Green));
    EXPECT_EQ(view.LayerBitmap(id), image);
    const uint64_t removed = view.LayerId(1);
    view.LayersClear(false);
    EXPECT_EQ(view.LayerBitmap(removed), nullptr);
    EXPECT_EQ(image->Width(), 4);
}

TEST(View, PlacedLayersGetABackgroundOfTheDocumentsSize)
{
    TIEView view;
    view.PlaceLayers(List(Plain(3, 3, Green, 10, 10), Plain(5, 5, Red)), true, 30, 20);
    ASSERT_EQ(view.LayersCount(), 3);
    EXPECT_EQ(view.LayersCurrent(), 0);
    EXPECT_TRUE(view.Layer(0).Locked);
    EXPECT_EQ(view.CurrentBitmap().Width(), 30);
    EXPECT_EQ(view.Layer(1).PosX, 10);
    view.PlaceLayers(List(Plain(30, 20, Green)), true, 30, 20);
    EXPECT_EQ(view.LayersCount(), 1);
    EXPECT_EQ(view.CurrentBitmap().GetPixels(0, 0), TColor2TRGB(Green));
}

TEST(View, LayersGoThroughPSDFiles)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath(QStringLiteral("layers.psb"));
    TIEView view;
    EXPECT_TRUE(view.CurrentBitmap().Allocate(20, 10, ie24RGB, Red));
    view.PlaceLayers(List(Plain(5, 5, Green)), false, 20, 10);
    view.Layer(1).PosX = 3;
    view.Layer(1).Name = QStringLiteral("upper");
    ASSERT_TRUE(view.IO().SaveToFile(path));
    EXPECT_TRUE(view.IO().Params().PSD_LargeDocumentFormat);

    TIEView merged;
    ASSERT_TRUE(merged.IO().LoadFromFile(path));
    EXPECT_EQ(merged.LayersCount(), 1);
    EXPECT_EQ(merged.CurrentBitmap().GetPixels(2, 0), TColor2TRGB(Red));
    EXPECT_EQ(merged.CurrentBitmap().GetPixels(3, 0), TColor2TRGB(Green));

    TIEView layered;
    layered.IO().Params().PSD_LoadLayers = true;
    for (int i = 0; i < 2; ++i) { // the second time in place of the first
        ASSERT_TRUE(layered.IO().LoadFromFile(path));
        ASSERT_EQ(layered.LayersCount(), 2);
        EXPECT_EQ(layered.LayersCurrent(), 0);
        EXPECT_EQ(layered.CurrentBitmap().GetPixels(3, 0), TColor2TRGB(Red));
        EXPECT_EQ(layered.Layer(1).Name, QStringLiteral("upper"));
        EXPECT_EQ(layered.Layer(1).PosX, 3);
        layered.SetLayersCurrent(1);
    }
    layered.IO().Params().PSD_ReplaceLayers = false;
    ASSERT_TRUE(layered.IO().LoadFromFile(path));
    EXPECT_EQ(layered.LayersCount(), 4);
}

TEST(View, TheEngineWorksOnTheChannelThatIsShown)
{
    TIEView view;
    TIEBitmap& image = view.CurrentBitmap();
    ASSERT_TRUE(image.Allocate(8, 6, ie48RGB));
    image.Fill(IEMakeColor(10, 20, 30));
    TZidarUdProc& proc = view.Proc();
    proc.UndoLimit = 5;
    view.SetVisibleChannel(ievcGreen);
    view.Select(0, 0, 3, 5);
    const auto at = [&](int x) { return TRGB2TColor(image.GetPixels(x, 0)); };

    proc.Negative();
    proc.IntensityRGBAll(5, 5, 5); // takes no gray images
    EXPECT_EQ(at(0), IEMakeColor(10, 240, 30));
    EXPECT_EQ(at(7), IEMakeColor(10, 20, 30));
    EXPECT_THROW(proc.Rotate(90), EIEException);
    proc.Undo();
    EXPECT_EQ(at(0), IEMakeColor(10, 235, 30));
    proc.Undo();
    EXPECT_EQ(at(0), IEMakeColor(10, 20, 30));
    EXPECT_EQ(image.PixelFormat(), ie48RGB);
    proc.Redo();
    view.SetVisibleChannel(ievcAll);
    proc.Negative();
    EXPECT_EQ(at(0), IEMakeColor(245, 20, 225));
}

TEST(View, NewPixelsTakeASystemColourAsTheDesktopHasIt)
{
    const std::function<void(TZidarUdProc&)> operations[] = {
        [](TZidarUdProc& proc) { proc.Rotate(30, ierNone); },
        [](TZidarUdProc& proc) { proc.Rotate(30, ierFast); },
        [](TZidarUdProc& proc) { proc.Rotate(30, ierBicubic); },
        [](TZidarUdProc& proc) { proc.ImageResize(2, 2, 2, 2); },
        [](TZidarUdProc& proc) { proc.Crop(-2, -2, 5, 5); },
        [](TZidarUdProc& proc) { proc.Fill(clBtnFace); },
    };
    for (const auto& operation : operations) {
        TIEView view;
        ASSERT_TRUE(view.CurrentBitmap().Allocate(20, 20));
        view.SetBackground(clBtnFace);
        operation(view.Proc());
        EXPECT_EQ(TRGB2TColor(view.CurrentBitmap().GetPixels(0, 0)), IEResolveColor(clBtnFace))
            << &operation - operations;
    }
}

TEST(View, AnOperationWaitsForTheImageThatIsBeingLoaded)
{
    const QTemporaryDir folder;
    TIEBitmap black(5, 4);
    ASSERT_TRUE(TZidarUdIO(black).SaveToFile(folder.filePath("black.png")));
    TIEView view;
    ASSERT_TRUE(view.CurrentBitmap().Allocate(9, 9));
    view.AsyncLoading = true;
    ASSERT_TRUE(view.IO().LoadFromFile(folder.filePath("black.png")));
    view.Proc().Negative();
    view.IO().WaitThreads();
    EXPECT_EQ(view.CurrentBitmap().Width(), 5);
    EXPECT_EQ(TRGB2TColor(view.CurrentBitmap().GetPixels(0, 0)), clWhite);
}
