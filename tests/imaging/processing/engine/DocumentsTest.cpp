#include "imaging/processing/engine/Proc.h"

#include "imaging/processing/filters/Deinterlace.h"
#include "tests/support/Pictures.h"

TEST(Documents, DitheringKeepsTheMeanLevel)
{
    for (const int level : { 0, 64, 128, 255 }) {
        TIEBitmap bitmap;
        EXPECT_TRUE(bitmap.Allocate(40, 40, ie24RGB, IEMakeColor(level, level, level), level > 100 ? 9 : 255));
        TZidarUdProc(bitmap).ConvertToBW_FloydSteinberg(level > 100);
        ASSERT_EQ(bitmap.PixelFormat(), ie1g);
        EXPECT_EQ(AlphaAt(bitmap, 5, 5), level > 100 ? 9 : 255);
        int sum = 0;
        for (int i = 0; i < 1600; ++i)
            sum += bitmap.GetPixels(i % 40, i / 40).r;
        EXPECT_NEAR(sum / 1600.0, level, 2);
    }
}

TEST(Documents, SobelMeasuresSteps)
{
    TIEBitmap bitmap(6, 4);
    bitmap.FillRect(3, 0, 5, 3, 0x646464);
    TZidarUdProc(bitmap).EdgeDetect_Sobel();
    EXPECT_EQ(QByteArray(bitmap.Scanline<char>(1), 6).toHex(), "000064640000");
    EXPECT_EQ(bitmap.Scanline(0)[3], 0);
}

TEST(Documents, DeinterlacingSparesCalmPictures)
{
    for (const auto& [mode, comb, changes] : { std::tuple(iedDiscard, 0x080808, true),
             { iedIntelliMerge, 0x080808, false }, { iedIntelliMerge, clWhite, true } }) {
        TIEBitmap bitmap(4, 6);
        for (const int y : { 1, 3, 5 })
            bitmap.FillRect(0, y, 3, y, comb);
        TZidarUdProc(bitmap).Deinterlace(mode);
        EXPECT_EQ(bitmap.GetPixels(3, 0), TColor2TRGB(changes ? comb : clBlack));
    }
}

TEST(Documents, MarksStartAtTheSelection)
{
    TIEBitmap bitmap(12, 12);
    TZidarUdProc proc(bitmap);
    proc.SetSelectedRect(1, 2, 9, 9);
    proc.SetSelected(true);
    proc.PaintMark(3, { 1, 1, 1 });
    for (int i = 0; i < 144; ++i)
        EXPECT_EQ(bitmap.GetPixels(i % 12, i / 12).r, (i % 12 == 1 || i % 12 == 5) && (i / 12 == 2 || i / 12 == 6));
}
