#include "imaging/processing/tone/Negative.h"

#include "imaging/bitmap/Bitmap.h"

TEST(Negative, InvertsTheRectangleAndTwiceGivesTheImageBack)
{
    for (const TIEPixelFormat format : { ie1g, ie8g, ie16g, ie24RGB, ie32RGB, ie48RGB, ieCMYK, ie32f }) {
        TIEBitmap bitmap(21, 4, format);
        bitmap.Fill(clBlack);
        IENegative(bitmap, 2, 1, 5, 3);
        for (int y = 0; y < 4; ++y)
            for (int x = 0; x < 21; ++x) {
                const bool inside = x >= 2 && x < 5 && y >= 1 && y < 3;
                ASSERT_EQ(bitmap.GetPixels(x, y), inside ? (TRGB { 255, 255, 255 }) : TRGB {})
                    << IEPixelFormatName(format) << ' ' << x << ' ' << y;
            }
        IENegative(bitmap, 0, 0, 100, 100);
        IENegative(bitmap, 0, 0, 9, 100);
        IENegative(bitmap, 9, 0, 21, 4);
        EXPECT_EQ(bitmap.GetPixels(3, 1).g, 255);
        EXPECT_EQ(bitmap.GetPixels(20, 3).g, 0);
    }
}

TEST(Negative, InvertsOnlyTheChosenChannelsAndNeverAlpha)
{
    for (const TIEPixelFormat format : { ie24RGB, ie32RGB, ie48RGB }) {
        TIEBitmap bitmap(3, 1, format);
        bitmap.AlphaFillRect(0, 0, 2, 0, 9);
        IENegative(bitmap, 0, 0, 3, 1, iecRed);
        EXPECT_EQ(bitmap.GetPixels(1, 0), (TRGB { 0, 0, 255 }));
        uint8_t alpha[3];
        bitmap.CopyAlphaRow(0, alpha);
        EXPECT_EQ(alpha[1], 9);
    }
    TIEBitmap indexes(2, 1, ie8p);
    const TRGB colors[] = { { 1, 2, 3 }, { 4, 5, 6 } };
    indexes.SetPalette(colors);
    IENegative(indexes, 0, 0, 1, 1, iecRed);
    EXPECT_EQ(indexes.GetPixels(1, 0), (TRGB { 254, 253, 252 }));
}
