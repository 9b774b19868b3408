#include "imaging/processing/engine/Proc.h"
#include "tests/support/Pictures.h"

TEST(AlphaLevels, AreCastAndFeatheredWhereverTheyLive)
{
    for (const TIEPixelFormat format : { ie8g, ie32RGB }) {
        TIEBitmap bitmap;
        EXPECT_TRUE(bitmap.Allocate(9, 9, format, clWhite, 128));
        bitmap.AlphaFillRect(4, 4, 4, 4, 127);
        TZidarUdProc proc(bitmap);
        proc.CastAlphaRange(0, 127, 0, 200);
        proc.FeatherAlphaEdges(3);
        const int byDistance[] = { 0, 127, 171, 192 }; // steps of 85, then the mean of the four neighbours
        for (int i = 1; i < 8; ++i) {
            EXPECT_EQ(AlphaAt(bitmap, i, 4), byDistance[std::abs(i - 4)]);
            EXPECT_EQ(AlphaAt(bitmap, 4, i), byDistance[std::abs(i - 4)]);
        }
    }
}

TEST(Reflection, FadesFromTheSeamDownward)
{
    const TIEBitmap source = NoisyPicture(10, 4);
    TIEBitmap bitmap = source;
    TZidarUdProc(bitmap).Reflection(5, 150, 100);
    ASSERT_EQ(bitmap.Height(), 8);
    const int alphas[] = { 255, 255, 255, 255, 150, 127, 63, 5 };
    for (int y = 0; y < 8; ++y) {
        EXPECT_EQ(bitmap.GetPixels(7, y), source.GetPixels(7, std::min(y, 7 - y)));
        EXPECT_EQ(AlphaAt(bitmap, 7, y), alphas[y]);
    }
}
