#include "imaging/bitmap/Exception.h"
#include "imaging/bitmap/Mask.h"
#include "imaging/processing/analysis/ChainCode.h"
#include "imaging/processing/analysis/CompareHistograms.h"
#include "imaging/processing/analysis/SeparateObjects.h"
#include "tests/support/Pictures.h"

TEST(ChainCode, CountsWholePixels)
{
    EXPECT_EQ((TIEChainCode { 4, "00000000000766664" }.PostProcess().Code), "00764");
    EXPECT_EQ((TIEChainCode { 2, "00766" }.PostProcess().Code), "06");
    EXPECT_EQ((TIEChainCode { 1, "00766" }.PostProcess().Code), "00766");
}

TEST(MaskToPolygons, FindsTheCornersOfEachOutline)
{
    TIEMask mask;
    mask.AllocateBits(40, 9, 1);
    mask.SetPixel(1, 1, 1);
    mask.DrawRectangle({ 16, 3, 2, 2 }, 1);
    const std::vector<QPolygon> expected = { {}, QPolygon({ { 16, 3 }, { 17, 3 }, { 17, 4 }, { 16, 4 } }) };
    EXPECT_EQ(IEMaskToPolygons(mask, { 1, 1, 90, 90 }, 4), expected);
    EXPECT_TRUE(IEMaskToPolygons(mask, { 2, 0, 9, 9 }, 4).empty());
}

TEST(SeparateObjects, MergesWhatOverlapsAndDropsWhatIsSmall)
{
    TIEBitmap page(80, 50);
    page.FillRect(5, 5, 34, 10, clWhite); // a hook, with a block that reaches into its box
    page.FillRect(5, 5, 10, 34, clWhite);
    page.FillRect(20, 20, 44, 44, clWhite);
    page.FillRect(60, 5, 65, 10, 0x0000FF);
    const auto box = [](int left, int top, int right, int bottom) {
        return QRect(QPoint(left + 1, top + 1), QPoint(right - 1, bottom - 1));
    };
    EXPECT_EQ(IESeparateObjects(page, 1, false, 10), (std::vector { box(5, 5, 34, 34), box(20, 20, 44, 44) }));
    EXPECT_EQ(IESeparateObjects(page, 4, true, 5, std::pair(TRGB {}, TRGB { 9, 9, 9 })),
        (std::vector { box(5, 5, 44, 44), box(60, 5, 65, 10) }));
    EXPECT_TRUE(IESeparateObjects(page, 4, true, 50).empty());
}

TEST(CompareHistograms, MeasuresInThreeWays)
{
    TIEBitmap black(4, 4), red(4, 4);
    red.Fill(0x000001);
    EXPECT_DOUBLE_EQ(IECompareHistograms(black, red, iecmpHamming, false), 1 - 2.0 / 256 / 3);
    EXPECT_DOUBLE_EQ(IECompareHistograms(black, red, iecmpRMSE, false), 1 - std::sqrt(2.0 / 256) / 3);
    EXPECT_DOUBLE_EQ(IECompareHistograms(black, red, iecmpRMSE, true), 1);
    EXPECT_DOUBLE_EQ(IECompareHistograms(black, red, iecmpCovariance, true), 1.0 / 256);
    EXPECT_THROW((void)IECompareHistograms(black, TIEBitmap(4, 4, ie8g), iecmpRMSE, true), EIEException);
}
