#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Blend.h"
#include "tests/support/Pictures.h"

#include <gtest/gtest.h>

namespace {

TIEBitmap Plain(int width, int height, TIEPixelFormat format, TColor color, int alpha = TIEBitmap::NoAlpha)
{
    TIEBitmap image;
    EXPECT_TRUE(image.Allocate(width, height, format, color, alpha));
    return image;
}

} // namespace

TEST(BitmapMerge, MixesByAlphaInEveryFormat)
{
    const TIEBitmap half = Plain(4, 4, ie32RGB, clWhite, 128);
    for (const TIEPixelFormat format : { ie8g, ie24RGB, ie32RGB, ie48RGB, ie8p }) {
        TIEBitmap target = Plain(6, 6, format, clBlack);
        target.SetPaletteUsed(1);
        target.MergeWithAlpha(half, 4, -2, 255, ielNormal);
        EXPECT_NEAR(target.GetPixels(5, 1).r, 128, 1) << IEPixelFormatName(format);
        EXPECT_EQ(target.GetPixels(3, 1).r, 0);
        EXPECT_EQ(target.GetPixels(5, 2).r, 0);
        EXPECT_EQ(target.PixelFormat(), format);
    }
    TIEBitmap target = Plain(3, 3, ie24RGB, clBlack);
    target.MergeWithAlpha(half, 0, 0, 128, ielNormal);
    EXPECT_EQ(target.GetPixels(1, 1).g, 64);
    target.MergeWithAlpha(half, 3, 0, 255, ielNormal);
    target.MergeWithAlpha(half, INT32_MAX, INT32_MIN + 10, 255, ielNormal);
    EXPECT_EQ(target.GetPixels(2, 2).g, 64);
}

TEST(BitmapMerge, BuildsUpOnTransparentGround)
{
    for (const TIEPixelFormat format : { ie24RGB, ie32RGB }) {
        TIEBitmap target = Plain(2, 2, format, clBlack, 0);
        target.MergeWithAlpha(Plain(1, 1, ie32RGB, IEMakeColor(200, 100, 0), 128), 0, 0, 255, ielMul);
        EXPECT_EQ(target.GetPixels(0, 0), (TRGB { 0, 100, 200 })) << "nothing to multiply with";
        EXPECT_EQ(AlphaAt(target, 0, 0), 128);
        EXPECT_EQ(AlphaAt(target, 1, 1), 0);
        target.MergeWithAlpha(Plain(1, 1, ie24RGB, clWhite), 0, 0, 255, ielNormal);
        EXPECT_EQ(target.GetPixels(0, 0), (TRGB { 255, 255, 255 }));
        EXPECT_EQ(AlphaAt(target, 0, 0), 255);
    }
}
