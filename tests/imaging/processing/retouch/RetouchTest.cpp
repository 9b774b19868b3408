#include "imaging/processing/retouch/Retouch.h"

#include "imaging/bitmap/Mask.h"
#include "imaging/processing/retouch/RevealingStroke.h"
#include "tests/support/Pictures.h"

namespace {

const TIEMask Everything;

TEST(Retouch, EveryModePaintsAlongTheWholeWayAndNowhereElseAndCanBeTakenBack)
{
    for (int mode = 0; mode < IERetouchModeCount; ++mode) {
        for (const TIEPixelFormat format : { ie24RGB, ie32RGB, ie48RGB, ie8p }) {
            SCOPED_TRACE(
                testing::Message() << qPrintable(IERetouchModeToStr(TIERetouchMode(mode))) << " " << int(format));
            const TIEBitmap before = NoisyPicture(150, 40, format);
            TIEBitmap bitmap = before;
            const auto stroke = IEMakeRetouchStroke(bitmap, Everything, { 12, 20, 100 }, { TIERetouchMode(mode) });
            stroke->LineTo({ -20, 20 });
            stroke->LineTo({ 170, 20 });
            int changed = 0;
            for (int x = 0; x < 150; ++x) {
                changed += bitmap.GetPixels(x, 20) != before.GetPixels(x, 20);
                ASSERT_EQ(bitmap.GetPixels(x, 12), before.GetPixels(x, 12));
            }
            EXPECT_GT(changed, 100);
            EXPECT_TRUE(stroke->HasChanged());
            stroke->Exchange();
            if (format == ie8p)
                before.CopyPaletteTo(bitmap);
            EXPECT_TRUE(SamePicture(bitmap, before));
        }
    }
}

TEST(Retouch, TilesLeaveNoSeams)
{
    // The same picture and stroke, with the borders of the tiles elsewhere in it.
    for (const TIERetouchMode mode : { iermBlur, iermSharpen, iermUnsharpen, iermSmooth, iermMotionBlur }) {
        TIEBitmap whole = NoisyPicture(200, 60, ie24RGB), cut = whole;
        ASSERT_TRUE(cut.Crop(80, 0, 199, 59));
        IEMakeRetouchStroke(whole, Everything, { 40, 0, 50 }, { mode })->LineTo({ 128, 30 });
        IEMakeRetouchStroke(cut, Everything, { 40, 0, 50 }, { mode })->LineTo({ 48, 30 });
        for (int x = 120; x < 136; ++x)
            EXPECT_NEAR(whole.GetPixels(x, 30).g, cut.GetPixels(x - 80, 30).g, 1) << int(mode) << " at " << x;
    }
}

TEST(Retouch, HiddenColoursDoNotSpread)
{
    for (const TIERetouchMode mode : { iermBlur, iermSmudge }) {
        TIEBitmap bitmap;
        ASSERT_TRUE(bitmap.Allocate(60, 30, ie24RGB, clBlack, 0));
        bitmap.FillRect(0, 0, 29, 29, clWhite);
        bitmap.AlphaFillRect(0, 0, 29, 29, 255);
        const auto stroke = IEMakeRetouchStroke(bitmap, Everything, { 20, 0, 70 }, { mode });
        stroke->LineTo({ 20, 15 });
        stroke->LineTo({ 40, 15 });
        EXPECT_GT(bitmap.AlphaChannel().Scanline(15)[31], 20);
        EXPECT_GT(bitmap.GetPixels(31, 15).g, 245);
    }
}

TEST(Clone, CopiesWhatWasThereBeforeInsideTheSelection)
{
    const TIEBitmap before = NoisyPicture(200, 40, ie24RGB);
    TIEBitmap bitmap = before;
    TIEMask selection;
    ASSERT_TRUE(selection.AllocateBits(200, 40, 1));
    selection.DrawRectangle({ 0, 0, 180, 40 }, 1);
    TIECloneStroke stroke(bitmap, selection, { 10, 0, 100 }, { -7, 0 });
    for (int x = 0; x <= 200; x += 10)
        stroke.LineTo({ double(x), 20 });
    for (int x = 0; x < 200; ++x)
        ASSERT_EQ(bitmap.GetPixels(x, 20), before.GetPixels(x < 7 || x >= 180 ? x : x - 7, 20)) << x;
}

} // namespace
