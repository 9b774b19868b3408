#include "imaging/bitmap/Exception.h"
#include "imaging/io/hub/IO.h"
#include "imaging/processing/engine/Proc.h"
#include "platform/Streams.h"
#include "tests/support/Colors.h"
#include "tests/support/Layers.h"

namespace {

std::string KindsOf(const TIEView& view)
{
    std::string kinds;
    for (const auto& layer : view.Layers())
        kinds += "ISLPTA"[layer->Kind()];
    return kinds;
}

} // namespace

TEST(LayerCommands, EachIsUndoneAndRedone)
{
    struct TCase
    {
        const char* Kinds;
        bool LooksTheSame;
        void (*Run)(TIEView&);
    };
    constexpr int Selected = TIEView::SelectedLayers; // the shape and the text
    const TCase cases[] = {
        { "IILPA", false, [](TIEView& view) { view.LayersRemove(Selected); } },
        { "IILPAST", true, [](TIEView& view) { view.LayersArrange(Selected, ielaBringToFront); } },
        { "IILSPAT", true, [](TIEView& view) { view.LayersArrange(Selected, ielaBringForward); } },
        { "ISILTPA", true, [](TIEView& view) { view.LayersArrange(Selected, ielaSendBackward); } },
        { "ISTILPA", true, [](TIEView& view) { view.LayersArrange(Selected, ielaSendToBack); } },
        { "IISLPTA", false, [](TIEView& view) { view.LayersCenter(3); } },
        { "IISLPTA", false, [](TIEView& view) { view.LayersSizeToText(Selected); } },
        { "IISLPTA", false, [](TIEView& view) { view.LayersRestoreAspectRatio(2); } },
        { "IIIIIII", true, [](TIEView& view) { view.LayersConvertToImageLayer(TIEView::AllLayers, 2, true); } },
        { "IIILTA", true, [](TIEView& view) { view.LayersMerge(4, 2); } },
        { "ISLPTA", true, [](TIEView& view) { view.LayersMerge(0, 1); } },
        { "I", true, [](TIEView& view) { view.LayersMergeAll(); } },
    };
    for (const TCase& each : cases) {
        SCOPED_TRACE(&each - cases);
        TIEView view;
        AddAllKindsOfLayers(view);
        view.LayersSelect(2);
        view.LayersSelect(5, true);
        const TIEBitmap before = Merged(view);
        each.Run(view);
        const TIEBitmap after = Merged(view);
        EXPECT_EQ(KindsOf(view), each.Kinds);
        const double difference = MeanDifference(before.ToQImage(), after.ToQImage());
        EXPECT_EQ(difference < 1, each.LooksTheSame) << difference;
        view.Proc().Undo();
        EXPECT_EQ(KindsOf(view), "IISLPTA");
        EXPECT_TRUE(SamePicture(Merged(view), before));
        EXPECT_EQ(view.LayersCurrent(), 5);
        EXPECT_EQ(view.LayersSelCount(true), 2);
        view.Proc().Redo();
        EXPECT_TRUE(SamePicture(Merged(view), after));
    }
}

TEST(LayerCommands, CommandsMeetTheLayerThatUndoShowsSelected)
{
    TIEView view;
    AddAllKindsOfLayers(view);
    view.LayersSelect(2);
    view.LayersCenter(2);
    view.LayersSelect(5);
    view.Proc().Undo();
    EXPECT_EQ(view.FirstSelectedLayer(), 2);
    EXPECT_EQ(view.LayersCurrent(), 2);
}

TEST(LayerCommands, UndoMayLeaveTheListsAsTheyAre)
{
    TIEView view;
    AddAllKindsOfLayers(view);
    TZidarUdProc& proc = view.Proc();
    proc.UndoLimit = 9;
    const TIEBitmap before = Merged(view);
    view.LayersRemove(1);
    const TIEBitmap between = Merged(view);
    view.LayersMergeAll();
    std::vector<int> told;
    proc.OnUndoRedo = [&](bool isUndo, TIEUndoSource source, const TIEUndoObject&, int) {
        told.push_back(isUndo * 10 + source);
        return false;
    };
    for (int i = 0; i < 2; ++i) {
        proc.Undo(false);
        EXPECT_TRUE(SamePicture(Merged(view), between));
        view.CurrentBitmap().Fill(Green);
    }
    proc.UndoAt(1, false);
    EXPECT_EQ(KindsOf(view), "IISLPTA");
    EXPECT_EQ(std::pair(proc.UndoCount(), proc.RedoCount()), std::pair(2, 0));
    EXPECT_EQ(told, std::vector(4, 10 + ieuObjectsAndLayers));
    proc.Undo(false);
    proc.ClearUndo();
    proc.Undo();
    EXPECT_TRUE(SamePicture(Merged(view), before));
}

TEST(LayerCommands, UndoThatLeavesTheListsRestoresAllLayers)
{
    TIEView view;
    view.Proc().UndoLimit = 9;
    ASSERT_TRUE(view.CurrentBitmap().Allocate(8, 8, ie24RGB, Red));
    AddPlainLayer(view, { 0, 0, 4, 4 }, Green);
    view.Proc().Negative();
    view.SetLayersCurrent(0);
    view.Proc().Negative();
    view.Proc().UndoAt(1, false);
    EXPECT_EQ(view.Layer(0).Bitmap()->GetPixels(0, 0), TColor2TRGB(Red));
    EXPECT_EQ(view.Layer(1).Bitmap()->GetPixels(0, 0), TColor2TRGB(Green));
}

TEST(LayerCommands, UndoOfPixelsFindsItsLayerAfterItCameBack)
{
    TIEView view;
    view.Proc().UndoLimit = 9;
    EXPECT_TRUE(view.CurrentBitmap().Allocate(8, 8, ie24RGB, Red));
    AddPlainLayer(view, { 0, 0, 4, 4 }, Green);
    view.Proc().Negative();
    view.LayersRemove(1);
    view.Proc().Undo();
    view.Proc().Undo();
    EXPECT_EQ(view.Layer(1).Bitmap()->GetPixels(0, 0), TColor2TRGB(Green));
    view.Proc().Redo(); // while layer 0 is the current one
    EXPECT_EQ(view.Layer(1).Bitmap()->GetPixels(0, 0), (TRGB { 255, 0, 255 }));
    view.Proc().Undo();

    view.SetLayersCurrent(1);
    view.Proc().SaveUndo(ieuFullLayer);
    view.CurrentBitmap().Fill(Red);
    view.Layer(1).Opacity = 0.5;
    AddLayer<TIEShapeLayer>(view).Opacity = 0.25;
    EXPECT_THROW(view.Proc().Negative(), EIEException);
    view.Proc().Undo();
    EXPECT_EQ(view.Layer(1).Bitmap()->GetPixels(0, 0), TColor2TRGB(Green));
    EXPECT_EQ(view.Layer(1).Opacity, 1);
    EXPECT_EQ(view.Layer(2).Opacity, 0.25);

    view.Proc().SaveUndo(ieuLayer);
    view.LayersRemoveEx(1, false);
    view.Layer(1).Opacity = 1;
    view.Proc().Undo();
    EXPECT_EQ(view.Layer(1).Opacity, 0.25);
}

TEST(LayerCommands, WhatFadesAtItsEdgeKeepsItsShadowAsAnImage)
{
    TIEView view;
    ASSERT_TRUE(view.CurrentBitmap().Allocate(80, 60, ie24RGB, 0xFFFFFF));
    view.LayersAddEx(ielkShape, { 20, 15, 40, 30 }, nullptr, true, true);
    view.Layer(1).AlphaEdgeFeathering = 15;
    view.Layer(1).SoftShadow.Enabled = true;
    const TIEBitmap before = Merged(view);
    view.LayersConvertToImageLayer(1, 2);
    EXPECT_LT(MeanDifference(before.ToQImage(), Merged(view).ToQImage()), 0.5);
}

TEST(LayerCommands, ALongHistoryIsWalkedBothWaysWithoutCopyingWhatStays)
{
    TIEView view;
    view.Proc().UndoLimit = 20;
    view.CurrentBitmap() = NoisyPicture(40, 30, ie24RGB);
    const TIEBitmap piece = NoisyPicture(9, 7, ie24RGB);
    const uint8_t* const background = view.BackgroundBitmap().Scanline(0);
    view.LayersAddEx(ielkShape, { 1, 1, 9, 9 }, nullptr, true, true);
    view.Proc().Undo();
    EXPECT_EQ(view.BackgroundBitmap().Scanline(0), background);

    const std::function<void()> edits[] = {
        [&] {
            view.LayersAddEx(ielkImage, { 3, 3, 9, 7 }, &piece, true, true);
        },
        [&] { view.Proc().Negative(); },
        [&] {
            view.LayersAddEx(ielkShape, { 5, 5, 9, 9 }, nullptr, true, true);
        },
        [&] { view.LayersConvertToImageLayer(2); },
        [&] { view.LayersArrange(1, ielaBringToFront); },
        [&] { view.LayersRemove(2); },
        [&] { view.LayersMergeAll(); },
        [&] { view.Proc().Rotate(90); },
    };
    std::vector<TIEBitmap> looks = { Merged(view) };
    for (const auto& edit : edits) {
        edit();
        looks.push_back(Merged(view));
    }
    for (int round = 0; round < 2; ++round) {
        for (size_t i = std::size(edits); i-- > 0;) {
            view.Proc().Undo();
            EXPECT_TRUE(SamePicture(Merged(view), looks[i])) << i;
        }
        for (size_t i = 1; i < looks.size(); ++i) {
            view.Proc().Redo();
            EXPECT_TRUE(SamePicture(Merged(view), looks[i])) << i;
        }
    }
    view.Proc().UndoAt(5);
    EXPECT_TRUE(SamePicture(Merged(view), looks[2]));
}

TEST(LayerCommands, UndoMovesNoLayerToWholePixels)
{
    constexpr QRectF Place(10.5, -3.25, 20.5, 7.75);
    for (const TIEUndoSource source : { ieuLayer, ieuObjectsAndLayers }) {
        TIEView view;
        AddLayer<TIEShapeLayer>(view).SetRect(Place);
        view.Proc().SaveUndo(source);
        view.Layer(1).PosX = 0;
        view.Proc().Undo();
        EXPECT_EQ(view.Layer(1).Rect(), Place);
    }
}

TEST(LayerCommands, MasksGoWithTheirLayer)
{
    TIEView view;
    AddLayer<TIETextLayer>(view);
    AddLayer<TIEShapeLayer>(view).IsMask = true;
    AddLayer<TIELineLayer>(view);
    view.LayersArrange(1, ielaBringForward);
    EXPECT_EQ(KindsOf(view), "ILTS");
    view.LayersRemove(2);
    EXPECT_EQ(KindsOf(view), "IL");
}

TEST(LayerCommands, FromTheSelectionAndBeyondThePage)
{
    TIEView view;
    view.CurrentBitmap() = NoisyPicture(40, 30, ie48RGB);
    const TIEBitmap before = view.CurrentBitmap();
    EXPECT_EQ(view.LayersCreateFromSelection(), -1);
    view.SelectEllipse(10, 5, 29, 20);
    ASSERT_EQ(view.LayersCreateFromSelection(), 1);
    EXPECT_EQ(view.Layer(1).Rect(), QRectF(10, 5, 20, 16));
    EXPECT_EQ(AlphaAt(view.CurrentBitmap(), 0, 0), 0);
    EXPECT_EQ(MeanDifference(Merged(view).ToQImage(), before.ToQImage()), 0);

    view.LayersMoveTo(1, -5, 20);
    EXPECT_EQ(view.LayersRect(), QRect(0, 0, 40, 30));
    view.SetLayersCropped(false);
    view.LayersMergeAll();
    EXPECT_EQ(view.LayersRect(), QRect(0, 0, 45, 36));
    EXPECT_EQ(AlphaAt(view.CurrentBitmap(), 0, 0), 0);
    EXPECT_EQ(view.CurrentBitmap().PixelFormat(), ie48RGB);
}

TEST(LayerCommands, MergingTwoKeepsDepthAndWhatLiesBeyondThePage)
{
    TIEView view;
    view.CurrentBitmap() = NoisyPicture(40, 30, ie48RGB);
    const TIEBitmap before = view.CurrentBitmap();
    AddPlainLayer(view, { -10, 0, 20, 5 }, Red);
    AddPlainLayer(view, { 5, 0, 10, 5 }, Green);
    view.LayersMerge(1, 2);
    EXPECT_EQ(view.Layer(1).Rect(), QRectF(-10, 0, 25, 5));
    EXPECT_FALSE(view.Layer(1).Bitmap()->HasAlphaChannel(true));
    view.LayersMerge(0, 1);
    ASSERT_EQ(view.CurrentBitmap().PixelFormat(), ie48RGB);
    EXPECT_EQ(view.CurrentBitmap().GetPixels(14, 4), TColor2TRGB(Green));
    EXPECT_EQ(std::memcmp(view.CurrentBitmap().Scanline(20), before.Scanline(20), 40 * 6), 0);
}

// Else people elsewhere would count as hidden sooner.
TEST(LayerCommands, MergingChangesOnlyThePartBelowTheOthers)
{
    for (const bool all : { false, true }) {
        TIEView view;
        view.CurrentBitmap() = NoisyPicture(40, 30);
        view.CurrentBitmap().Change = {};
        AddPlainLayer(view, { 5, 0, 10, 5 }, Green);
        all ? view.LayersMergeAll() : view.LayersMerge(0, 1);
        EXPECT_EQ(view.CurrentBitmap().Change.Parts, QRectF(5, 0, 10, 5)) << all;
        EXPECT_TRUE(view.CurrentBitmap().Change.Pixels && view.CurrentBitmap().Modified) << all;
    }
}

TEST(LayerCommands, PSDFilesGetAllKindsAsPixels)
{
    TIEView view, back;
    AddAllKindsOfLayers(view);
    TIEMemoryStream file;
    ASSERT_TRUE(view.IO().SaveToStream(file, ioPSD));
    back.IO().Params().PSD_LoadLayers = true;
    ASSERT_TRUE(back.IO().LoadFromBuffer(file.data()));
    EXPECT_EQ(KindsOf(back), "IIIIIII");
    EXPECT_EQ(KindsOf(view), "IISLPTA");
    EXPECT_LT(MeanDifference(Merged(back).ToQImage(), Merged(view).ToQImage()), 0.05);
}
