#include "imaging/processing/engine/Proc.h"

#include "imaging/bitmap/Exception.h"
#include "imaging/processing/engine/FilterPresets.h"
#include "imaging/processing/geometry/Flip.h"
#include "imaging/view/View.h"

#include <gtest/gtest.h>

namespace {

// A framed operation as simple as can be: every channel becomes `level`.
void Level(TZidarUdProc& proc, uint8_t level)
{
    TIEProcArea area;
    if (!proc.BeginImageProcessing({ ie24RGB, ie32RGB }, area, "Level " + QString::number(level), level))
        return;
    for (int y = area.y1; y < area.y2; ++y)
        for (int x = area.x1; x < area.x2; ++x)
            area.Bitmap->Scanline<TRGB>(y)[x] = { level, level, level };
    proc.EndImageProcessing(area);
    proc.FinishWork();
}

int LevelAt(TZidarUdProc& proc, int x = 5, int y = 5)
{
    return proc.IEBitmap().GetPixels(x, y).g;
}

} // namespace

TEST(Proc, SelectionLimitsOperationsAndUndoRestoresTheFormat)
{
    TIEView view;
    EXPECT_TRUE(view.CurrentBitmap().Allocate(40, 30, ie8p, clWhite));
    const TRGB before = view.CurrentBitmap().GetPixels(20, 15);
    view.SelectEllipse(10, 5, 29, 24);
    TZidarUdProc& proc = view.Proc();
    int last = -1;
    proc.OnProgress = [&](int percent) { last = percent; };
    Level(proc, 7);
    EXPECT_EQ(last, 100);
    EXPECT_EQ(view.CurrentBitmap().PixelFormat(), ie24RGB);
    EXPECT_EQ(LevelAt(proc, 20, 15), 7);
    EXPECT_EQ(view.CurrentBitmap().GetPixels(10, 5), before); // a corner of the ellipse's box
    EXPECT_EQ(proc.UndoCaption(0), "Level 7");
    proc.Undo();
    EXPECT_EQ(view.CurrentBitmap().PixelFormat(), ie8p);
    EXPECT_EQ(view.CurrentBitmap().GetPixels(20, 15), before);
    EXPECT_EQ(proc.ProgressTask(), ietUnknown);
}

TEST(Proc, KnowsWhichPartWasChangedOtherwise)
{
    TIEView view;
    const auto parts = [&view] { return view.CurrentBitmap().Change.Parts; };
    EXPECT_TRUE(view.CurrentBitmap().Allocate(40, 30, ie24RGB));
    view.CurrentBitmap().Change = {};
    view.Proc().Negative();
    EXPECT_TRUE(parts().isEmpty());
    view.Proc().Flip(fdHorizontal);
    view.Select(0, 5, 9, 14);
    view.Proc().Negative();
    EXPECT_EQ(parts(), QRectF(30, 5, 10, 10)); // before it was mirrored
    view.Proc().Undo();
    EXPECT_TRUE(parts().isEmpty());
    view.Select(0, 0, 39, 29);
    view.Proc().Negative();
    EXPECT_TRUE(parts().isEmpty());
    view.SelectEllipse(10, 5, 29, 24);
    TIEMask others = view.SelectionMask();
    others.Negative();
    view.SetSelectionMask(others);
    view.Proc().Negative();
    EXPECT_EQ(parts(), QRectF(0, 0, 40, 30));
}

TEST(Proc, UndoOfSeveralStepsMovesTheStatesToRedo)
{
    TIEView view;
    EXPECT_TRUE(view.CurrentBitmap().Allocate(10, 10, ie24RGB));
    TZidarUdProc& proc = view.Proc();
    proc.UndoLimit = 10;
    for (uint8_t level = 1; level <= 5; ++level)
        Level(proc, level);
    ASSERT_EQ(proc.UndoCount(), 5);
    proc.UndoAt(2, true);
    EXPECT_EQ(proc.UndoCount(), 2);
    EXPECT_EQ(proc.RedoCount(), 3);
    EXPECT_EQ(LevelAt(proc), 2);
    for (const int level : { 3, 4, 5 }) {
        EXPECT_EQ(proc.RedoCaption(0), "Level " + QString::number(level));
        proc.Redo();
        EXPECT_EQ(LevelAt(proc), level);
    }
    EXPECT_EQ(proc.UndoCount(), 5);
    proc.Undo(false);
    proc.Undo(false);
    EXPECT_EQ(LevelAt(proc), 4);
    EXPECT_EQ(proc.UndoCount(), 5);

    proc.UndoLimit = 1;
    Level(proc, 9);
    EXPECT_EQ(proc.UndoCount(), 1);
    proc.UndoAt(3);
    EXPECT_EQ(LevelAt(proc), 9);
}

TEST(Proc, MixedStatesAreNeverRestoredAsAnotherKind)
{
    TIEView view;
    EXPECT_TRUE(view.CurrentBitmap().Allocate(10, 10, ie24RGB));
    TZidarUdProc& proc = view.Proc();
    proc.UndoLimit = 10;
    Level(proc, 1);
    proc.SaveUndo(ieuSelection);
    view.Select(2, 2, 4, 4);
    proc.UndoAt(1);
    EXPECT_EQ(LevelAt(proc), 0);
    EXPECT_FALSE(view.Selected());
    proc.RedoAt(1);
    EXPECT_EQ(LevelAt(proc), 1);
    EXPECT_TRUE(view.Selected());
    while (proc.CanUndo())
        proc.Undo();
    EXPECT_EQ(view.CurrentBitmap().Width(), 10);
}

TEST(Proc, WorksOnBareBitmapsAndImages)
{
    TIEBitmap bitmap(100, 80, ie24RGB);
    TZidarUdProc onBitmap(bitmap);
    onBitmap.SetSelected(true);
    onBitmap.SetSelectedRect(-5, -5, 10000, 10000);
    EXPECT_EQ(onBitmap.SelectedRect(), QRect(0, 0, 100, 80));
    Level(onBitmap, 3);
    EXPECT_EQ(bitmap.GetPixels(99, 79).r, 3);
    EXPECT_EQ(onBitmap.UndoCount(), 0);

    QImage image(10, 10, QImage::Format_RGB32);
    image.fill(Qt::black);
    image.setPixel(0, 0, qRgb(255, 0, 0));
    TZidarUdProc onImage(image);
    onImage.Flip(fdHorizontal);
    EXPECT_EQ(image.pixel(9, 0), qRgb(255, 0, 0));

    QImage scan = image.copy();
    scan.setDotsPerMeterX(9000);
    scan.setText("Author", "somebody");
    TZidarUdProc(scan).Resample(5, 5); // makes new pixels
    EXPECT_EQ(std::tuple(scan.width(), scan.dotsPerMeterX(), scan.text("Author")), std::tuple(5, 9000, "somebody"));

    for (const bool whiteFirst : { false, true }) {
        QImage bits(9, 2, QImage::Format_Mono);
        bits.setColorTable(
            { whiteFirst ? qRgb(255, 255, 255) : qRgb(0, 0, 0), whiteFirst ? qRgb(0, 0, 0) : qRgb(255, 255, 255) });
        bits.fill(whiteFirst ? 0 : 1); // white
        bits.setPixel(8, 1, whiteFirst ? 1 : 0);
        TZidarUdProc(bits).Flip(fdHorizontal);
        EXPECT_EQ(std::pair(bits.pixel(0, 1), bits.pixel(8, 1)), std::pair(qRgb(0, 0, 0), qRgb(255, 255, 255)));
        EXPECT_EQ(bits.format(), QImage::Format_Mono);
    }
    QImage colors(4, 4, QImage::Format_Indexed8);
    colors.setColorTable({ qRgb(10, 20, 30), qRgb(40, 50, 60) });
    colors.fill(1);
    const QImage shared = colors;
    TZidarUdProc(colors).Negative();
    EXPECT_EQ(colors.pixel(3, 3), qRgb(215, 205, 195));
    EXPECT_EQ(shared.pixel(3, 3), qRgb(40, 50, 60));
    EXPECT_EQ(colors.colorCount(), 2);

    auto view = std::make_unique<TIEView>();
    TZidarUdProc onView;
    onView.SetAttachedZidarUd(view.get());
    view.reset();
    EXPECT_TRUE(onView.IEBitmap().IsEmpty());
}

TEST(Proc, ARefusedFormatChangesNothing)
{
    TIEBitmap bitmap(10, 10, ie8g);
    TZidarUdProc proc(bitmap);
    proc.AutoConvertFormat = false;
    Level(proc, 3);
    EXPECT_EQ(bitmap.PixelFormat(), ie8g);
    EXPECT_EQ(bitmap.GetPixels(0, 0).r, 0);
}

TEST(FilterPresets, HoldTheBuiltInOnesFirst)
{
    EXPECT_EQ(IEFilterPresetsCount(), 9);
    EXPECT_EQ(IEGetFilterPresetName(3), "Emboss");
    const TGraphFilter blur { { { { 0, 1, 0 }, { 1, 4, 1 }, { 0, 1, 0 } } }, 8 };
    EXPECT_EQ(IEAddFilterPreset(blur, "Gauss Blur"), 9);
    EXPECT_EQ(IEUserFilterToText(IEGetFilterPreset(9)), "0/81/80/81/84/81/80/81/80/8");
    EXPECT_THROW(IEGetFilterPreset(10), std::out_of_range);
}

TEST(Proc, ImagesAreConvertedForAnOperationAndKeepTheirAlpha)
{
    QImage gray(50, 50, QImage::Format_Grayscale8);
    gray.fill(9);
    TZidarUdProc onGray(gray);
    Level(onGray, 200);
    EXPECT_EQ(qGray(gray.pixel(49, 49)), 200);

    QImage transparent(4, 4, QImage::Format_ARGB32);
    transparent.fill(qRgba(1, 2, 3, 100));
    TZidarUdProc(transparent).Flip(fdVertical);
    EXPECT_EQ(transparent.pixel(0, 0), qRgba(1, 2, 3, 100));
}

TEST(Proc, NegativeOfASelectionInAPalettedImage)
{
    TIEView view;
    EXPECT_TRUE(view.CurrentBitmap().Allocate(400, 400, ie24RGB));
    for (int y = 0; y < 400; ++y)
        for (int x = 0; x < 400; ++x)
            view.CurrentBitmap().Scanline<TRGB>(y)[x] = { uint8_t(x / 25 * 16), uint8_t(y / 25 * 16), 10 };
    view.CurrentBitmap().SetPixelFormat(ie8p);
    view.Select(100, 100, 299, 299);
    view.Proc().Negative();
    EXPECT_EQ(view.CurrentBitmap().GetPixels(0, 0), (TRGB { 0, 0, 10 }));
    EXPECT_EQ(view.CurrentBitmap().GetPixels(200, 200), (TRGB { 127, 127, 245 }));
}
