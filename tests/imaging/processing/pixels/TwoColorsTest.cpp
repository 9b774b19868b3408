#include "imaging/processing/pixels/TwoColors.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/processing/pixels/BitRows.h"

TEST(TwoColors, BitZeroIsTheDarkerColor)
{
    const TRGB white { 255, 255, 255 }, black {}, red { 0, 0, 200 };
    for (const TIEPixelFormat format : { ie1g, ie8p, ie8g, ie24RGB, ie32RGB, ie48RGB }) {
        TIEBitmap bitmap(11, 3, format);
        bitmap.SetPaletteUsed(0);
        bitmap.Fill(clWhite);
        bitmap.SetPixels(9, 1, black);
        TRGB color0, color1;
        const auto bits = IEGetTwoColorBitmap(bitmap, color0, color1);
        ASSERT_TRUE(bits) << IEPixelFormatName(format);
        EXPECT_EQ(color0, black);
        EXPECT_EQ(color1, white);
        for (int y = 0; y < 3; ++y)
            for (int x = 0; x < 11; ++x)
                EXPECT_EQ(IEGetBit(bits->Scanline(y), size_t(x)), !(x == 9 && y == 1));
    }

    TIEBitmap bitmap(4, 4);
    bitmap.Fill(IEMakeColor(200, 0, 0));
    TRGB color0, color1;
    EXPECT_FALSE(IEGetTwoColorBitmap(bitmap, color0, color1));
    EXPECT_EQ(color0, red);
    EXPECT_EQ(IEMake1BitBitmap(bitmap, color0, color1)->PixelFormat(), ie1g);
    EXPECT_EQ(IEMake1BitBitmap(bitmap, color0, color1, false)->Width(), 4);
    bitmap.SetPixels(0, 3, white);
    bitmap.SetPixels(1, 3, black);
    EXPECT_FALSE(IEGetTwoColorBitmap(bitmap, color0, color1));
}

TEST(TwoColors, TheFirstOfEquallyNearColorsWins)
{
    const TRGB palette[] = { { 0, 0, 0 }, { 10, 0, 0 }, { 0, 10, 0 }, { 5, 5, 5 } };
    EXPECT_EQ(IEFindNearestColor(palette, { 10, 10, 0 }), 1);
    EXPECT_EQ(IEFindNearestColor(palette, { 6, 5, 5 }), 3);
    EXPECT_EQ(IEFindNearestColor({}, { 6, 5, 5 }), 0);
}

TEST(TwoColors, PartialAlphaIsNeitherTransparentNorOpaque)
{
    for (const TIEPixelFormat format : { ie24RGB, ie32RGB }) {
        TIEBitmap bitmap(5, 5, format);
        EXPECT_FALSE(IEHasPartialAlpha(bitmap));
        bitmap.AlphaFillRect(1, 1, 2, 2, 0);
        EXPECT_FALSE(IEHasPartialAlpha(bitmap));
        bitmap.AlphaFillRect(4, 4, 4, 4, 128);
        EXPECT_TRUE(IEHasPartialAlpha(bitmap));
    }
}
