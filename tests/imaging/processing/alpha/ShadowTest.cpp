#include "imaging/processing/alpha/Shadow.h"

#include "imaging/processing/alpha/FrameShadow.h"
#include "imaging/processing/alpha/RoundCorners.h"
#include "tests/support/Pictures.h"

TEST(Shadow, GrowsTheImageAndFadesOutInTheMargin)
{
    const TIEBitmap original = NoisyPicture(100, 100);
    constexpr TRGB Blue = { 200, 0, 0 };
    TIEBitmap bitmap = original, faint = original;
    IEAddSoftShadow(bitmap, 3, 3, 3, 100, true, Blue);
    IEAddSoftShadow(faint, 3, 3, 3, 0, true, Blue);
    ASSERT_EQ(QSize(bitmap.Width(), bitmap.Height()), QSize(121, 121));
    for (int x = 110; x < 121; ++x) {
        EXPECT_EQ(bitmap.GetPixels(x, 60), Blue);
        EXPECT_LT(AlphaAt(bitmap, x, 60), AlphaAt(bitmap, x - 1, 60));
        EXPECT_EQ(AlphaAt(faint, x, 60), AlphaAt(bitmap, x, 60) / 3);
    }
    EXPECT_EQ(AlphaAt(bitmap, 9, 60), AlphaAt(bitmap, 116, 60));
    bitmap.Crop(10, 10, 109, 109);
    EXPECT_TRUE(SamePicture(bitmap, original));
}

TEST(Shadow, ShowsThroughPartlyTransparentPixels)
{
    TIEBitmap bitmap;
    EXPECT_TRUE(bitmap.Allocate(3, 1, ie24RGB, clWhite, 255));
    bitmap.AlphaFillRect(1, 0, 1, 0, 51);
    TIEBitmap thresholded = bitmap;
    IEAddSoftShadow(bitmap, 0, 1, 0, 100, false, {});
    EXPECT_EQ(bitmap.GetPixels(1, 0).r, 51);
    EXPECT_EQ(AlphaAt(bitmap, 1, 0), 255);
    IEAddSoftShadow(thresholded, 0, 1, 0, 100, false, {}, 128);
    EXPECT_EQ(thresholded.GetPixels(1, 0).r, 0);
}

TEST(Shadow, InnerOneTintsAlongTheBorder)
{
    TIEBitmap bitmap;
    EXPECT_TRUE(bitmap.Allocate(40, 40, ie24RGB, clWhite));
    IEAddInnerShadow(bitmap, 2, 0, 0, {});
    EXPECT_NEAR(bitmap.GetPixels(0, 20).r, 153, 3);
    EXPECT_EQ(bitmap.GetPixels(20, 20).r, 255);
    EXPECT_FALSE(bitmap.HasAlphaChannel(true));
}

TEST(Shadow, OfAFrameStaysOutsideThePicture)
{
    QImage bands(40, 40, QImage::Format_RGB32);
    bands.fill(Qt::white);
    QImage soft = bands;
    IEDrawShadowBandRight(bands, 30, 5, 35, 33);
    IEDrawShadowBandBottom(bands, 5, 30, 54, 35);
    EXPECT_EQ(qRed(bands.pixel(30, 11)), 51);
    EXPECT_EQ(qRed(bands.pixel(30, 10)), 255);
    EXPECT_EQ(qRed(bands.pixel(11, 35)), 221);

    IEDrawSoftRectShadow(soft, -100000, 10, 30, 30, 5, 2, 2, clBlack);
    EXPECT_EQ(qRed(soft.pixel(29, 20)), 255);
    EXPECT_LT(qRed(soft.pixel(30, 20)), qRed(soft.pixel(34, 20)));
    EXPECT_LT(qRed(soft.pixel(0, 30)), qRed(soft.pixel(0, 9)));
    EXPECT_EQ(qRed(soft.pixel(36, 20)), 255);
}

TEST(RoundCorners, CutsAllFourAlike)
{
    TIEBitmap bitmap(100, 60);
    IERoundCorners(bitmap, 0, 10);
    EXPECT_FALSE(bitmap.HasAlphaChannel());
    IERoundCorners(bitmap, 20, 10);
    for (const auto& [x, y, alpha] : { std::tuple(0, 0, 0), { 20, 0, 0 }, { 21, 0, 255 }, { 0, 9, 0 }, { 12, 5, 255 } })
        for (const QPoint at : { QPoint(x, y), QPoint(99 - x, y), QPoint(x, 59 - y), QPoint(99 - x, 59 - y) })
            EXPECT_EQ(AlphaAt(bitmap, at.x(), at.y()), alpha) << at.x() << ", " << at.y();
}
