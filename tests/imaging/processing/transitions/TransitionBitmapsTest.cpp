#include "imaging/bitmap/Exception.h"
#include "imaging/processing/engine/Proc.h"
#include "imaging/processing/transitions/Transition.h"

#include "Frames.h"

namespace {

TIEBitmap Filled(int width, int height, TColor color, TIEPixelFormat format = ie24RGB)
{
    TIEBitmap bitmap(width, height, format);
    bitmap.Fill(color);
    return bitmap;
}

QImage FrameAt(TZidarUdProc& proc, float progress)
{
    QImage frame;
    proc.CreateTransitionBitmap(progress, frame);
    return frame;
}

} // namespace

TEST(TransitionBitmaps, RefusesWhatItCannotDrawAndChangesNothing)
{
    TZidarUdProc proc;
    TIEBitmap start = Filled(4, 3, clWhite), end = start;
    EXPECT_THROW(proc.PrepareTransitionBitmaps(start, nullptr, iettCrossDissolve), EIEException);
    for (int effect : { 0, 178, 249 })
        EXPECT_THROW(proc.PrepareTransitionBitmaps(start, &end, TIETransitionType(effect), 8, 8), EIEException);
    EXPECT_EQ(start.Width(), 4);
    EXPECT_THROW(FrameAt(proc, 50), EIEException);
}

TEST(TransitionBitmaps, PadsBothPicturesToTheLargerSides)
{
    TZidarUdProc proc;
    proc.SetBackground(IEMakeColor(0, 0, 200));
    TIEBitmap start = Filled(40, 30, clWhite, ie8g), end = Filled(30, 40, clBlack), frame;
    proc.PrepareTransitionBitmaps(start, &end, iettCrossDissolve);
    EXPECT_EQ(start.PixelFormat(), ie24RGB);
    EXPECT_EQ(end.Width(), 40);
    proc.CreateTransitionBitmap(50, frame);
    const QImage image = frame.ToQImage();
    EXPECT_EQ(image.size(), QSize(40, 40));
    EXPECT_EQ(image.pixel(4, 4), qRgb(0, 0, 200));
    EXPECT_EQ(image.pixel(5, 5), qRgb(127, 127, 127));
    EXPECT_EQ(image.pixel(5, 4), qRgb(0, 0, 100));
}

TEST(TransitionBitmaps, DrawsTheStylesWithTheirTiming)
{
    TZidarUdProc proc;
    const TPicturePair pair({ 100, 10 });
    for (const auto& [timing, progress] :
        { std::pair(iettLinear, 50), { iettExponential, 24 }, { iettLogarithmic, 74 } }) {
        proc.PrepareTransitionBitmapsEx(
            pair.Start, pair.Image, TIETransitionType(5), {}, {}, true, -1, -1, false, -1, rfNone, 255, timing);
        EXPECT_TRUE(FrameAt(proc, 50) == pair.Frame(5, progress));
        EXPECT_TRUE(FrameAt(proc, 300) == pair.Image);
    }
}

TEST(TransitionBitmaps, ASmallPictureIsEnlargedOrKept)
{
    TZidarUdProc proc;
    for (bool keep : { false, true }) {
        TIEBitmap start = Filled(4, 4, clWhite), end = start;
        proc.PrepareTransitionBitmaps(
            start, &end, iettCrossDissolve, {}, {}, true, 8, 8, keep, clBlack, rfNone, nullptr);
        EXPECT_EQ(FrameAt(proc, 0).pixel(1, 1), keep ? qRgb(0, 0, 0) : qRgb(255, 255, 255));
    }
}

TEST(TransitionBitmaps, PanAndZoomMovesOverTheFullStartPicture)
{
    TZidarUdProc proc;
    const QImage full = TPicturePair({ 200, 100 }).Image;
    // Both rectangles become 40 x 20; the second is cut at the picture's edge first, and then reaches beyond it.
    proc.PrepareTransitionBitmapsEx(full, {}, iettPanZoom, { 10, 0, 20, 20 }, { 180, 80, 50, 50 }, true, 40, 20, false,
        clBlack, rfNone, 255, iettLinear);
    EXPECT_TRUE(FrameAt(proc, 0) == full.copy(0, 0, 40, 20));
    EXPECT_TRUE(FrameAt(proc, 50) == full.copy(85, 40, 40, 20));
    EXPECT_EQ(FrameAt(proc, 100).pixel(29, 19), Marked(true, 199, 99));
    EXPECT_EQ(FrameAt(proc, 100).pixel(30, 19), qRgb(0, 0, 0));
}
