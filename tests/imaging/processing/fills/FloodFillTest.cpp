#include "imaging/processing/engine/Proc.h"
#include "tests/support/Pictures.h"

namespace {

// A white block, and a white pixel that touches it at a corner.
TIEBitmap Blocks(TIEPixelFormat format)
{
    TIEBitmap bitmap(6, 6, format);
    bitmap.FillRect(1, 1, 2, 2, clWhite);
    bitmap.FillRect(3, 3, 3, 3, clWhite);
    return bitmap;
}

} // namespace

TEST(FloodFill, ColorsWhatIsConnectedSideBySide)
{
    for (const bool maxFilter : { false, true }) {
        TIEBitmap bitmap = Blocks(ie32RGB), expected = bitmap;
        TZidarUdProc proc(bitmap);
        proc.CastColor(-1, 9, 0xFF00, 255);
        proc.CastColor(2, 1, 0xFF, 0, 1, maxFilter, 50);
        const int first = maxFilter ? 0 : 1, last = maxFilter ? 3 : 2;
        expected.FillRect(first, first, last, last, 0xFF);
        expected.AlphaFillRect(first, first, last, last, 50);
        EXPECT_TRUE(SamePicture(bitmap, expected));
    }
}

TEST(FloodFill, OfAlphaAloneLeavesTheFormatAndTheLevels)
{
    TIEBitmap bitmap = Blocks(ie8g), expected = bitmap;
    TZidarUdProc(bitmap).CastAlpha(2, 2, 0, 10);
    expected.AlphaFillRect(1, 1, 2, 2, 0);
    EXPECT_TRUE(SamePicture(bitmap, expected));
}
