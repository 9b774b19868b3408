#include "imaging/processing/enhance/WhiteBalance.h"

#include "imaging/processing/enhance/MatchColors.h"
#include "imaging/processing/enhance/RedEyes.h"
#include "tests/support/Pictures.h"

TEST(WhiteBalance, ScalesEachChannelByWhatItMeasures)
{
    const struct
    {
        const char* Name;
        std::function<void(TIEBitmap&)> Run;
        std::array<TRGB, 2> Before, After;
    } cases[] = {
        { "factors",
            [](auto& b) {
                IEApplyChannelFactors(b, { 0.5, 1, 2 });
            },
            { { { 9, 9, 9 }, { 0, 7, 200 } } }, { { { 4, 9, 18 }, { 0, 7, 255 } } } },
        { "gray world", [](auto& b) { IEGrayWorldBalance(b); }, { { { 0, 20, 100 }, { 0, 60, 60 } } },
            { { { 0, 40, 100 }, { 0, 120, 60 } } } },
        { "white at", [](auto& b) { IEWhiteAtBalance(b, 0, 0); }, { { { 0, 50, 100 }, { 2, 100, 80 } } },
            { { { 0, 100, 100 }, { 4, 200, 80 } } } },
        { "auto white", [](auto& b) { IEAutoWhiteBalance(b); }, { { { 170, 204, 204 }, { 20, 20, 20 } } },
            { { { 204, 204, 204 }, { 24, 20, 20 } } } },
        { "no white but skin", [](auto& b) { IEAutoWhiteBalance(b); }, { { { 180, 184, 204 }, { 20, 20, 20 } } },
            { { { 180, 184, 204 }, { 20, 20, 20 } } } },
        { "gain", [](auto& b) { IEGainOffset(b); }, { { { 100, 7, 255 }, { 200, 7, 0 } } },
            { { { 0, 7, 255 }, { 255, 7, 0 } } } },
        { "red eyes", [](auto& b) { IERemoveRedEyes(b, TIEArea::Of(b)); }, { { { 50, 50, 150 }, { 120, 160, 220 } } },
            { { { 29, 40, 24 }, { 120, 160, 220 } } } },
    };
    for (const auto& c : cases) {
        TIEBitmap bitmap = PictureOf(2, 1, [&](int x, int) { return c.Before[size_t(x)]; });
        c.Run(bitmap);
        EXPECT_TRUE(SamePicture(bitmap, PictureOf(2, 1, [&](int x, int) { return c.After[size_t(x)]; }))) << c.Name;
    }
}

TEST(GainOffset, StretchesEachWordOfADeepImageByItsOwnRange)
{
    TIEBitmap bitmap(3, 1, ie48RGB);
    std::ranges::copy(
        std::array<TRGB48, 3> { { { 1000, 0, 5 }, { 2000, 10, 5 }, { 3000, 40, 5 } } }, bitmap.Scanline<TRGB48>(0));
    IEGainOffset(bitmap);
    EXPECT_EQ(bitmap.Scanline<TRGB48>(0)[1], (TRGB48 { 32767, 16383, 5 }));
    EXPECT_EQ(bitmap.Scanline<TRGB48>(0)[2], (TRGB48 { 65535, 65535, 5 }));
}

TEST(MatchColors, BringsADullCopyBackToItsReferenceWithoutTheBlackBars)
{
    const TIEBitmap photo =
        PictureOfLevels(64, 16, [](int x, int y, int c) { return 40 + (c == 1 ? 8 * y : (c + 1) * x); });
    const TIEBitmap dull =
        PictureOfLevels(64, 16, [&](int x, int y, int c) { return LevelAt(photo, x, y, c) - 10 * c - 5; });
    for (const TIEPixelFormat format : { ie24RGB, ie32RGB, ie48RGB }) {
        TIEBitmap reference = photo, target = dull;
        reference.Resize(3, 20, 3, 20, clBlack);
        target.SetPixelFormat(format);
        IEMatchColorsTo(reference, target);
        target.SetPixelFormat(ie24RGB);
        EXPECT_EQ(reference.Height(), 16);
        EXPECT_EQ(LargestDifference(target, photo), 0);
    }
    TIEBitmap black(64, 16), target = dull;
    IEMatchColorsTo(black, target);
    EXPECT_TRUE(SamePicture(target, dull));
}
