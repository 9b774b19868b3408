#include "imaging/processing/fourier/FtImage.h"

#include "imaging/bitmap/Exception.h"
#include "tests/support/Pictures.h"

#include <complex>

TEST(FtImage, IsTheCentredUnitaryTransformOfTheFrame)
{
    for (const QSize size : { QSize(1, 1), QSize(2, 1), QSize(5, 3), QSize(19, 30) }) {
        TIEBitmap bitmap = NoisyPicture(size.width(), size.height());
        bitmap.Scanline<TRGB>(0)->g = 255;
        TIEFtImage transform;
        transform.BuildFT(bitmap, ieitRGB);
        const int side = transform.ComplexWidth();
        for (int k = 0; k<side * side; k += side> 8 ? 37 : 1) {
            std::complex<double> sum;
            for (int i = 0; i < size.width() * size.height(); ++i) {
                const QPoint pixel(i % size.width(), i / size.width()), place = pixel + transform.ImageOrigin();
                const int turns = (k % side - side / 2) * place.x() + (k / side - side / 2) * place.y();
                sum += std::polar(bitmap.GetPixels(pixel.x(), pixel.y()).g / 255.0 / side, -2 * M_PI * turns / side);
            }
            const TIEComplexColor value = transform.GetComplexImage(k % side, k / side);
            ASSERT_LT(std::abs(sum - std::complex<double>(*value.real_Green, *value.imag_Green)), 1e-5)
                << side << " " << k;
            EXPECT_FALSE(value.real_gray);
        }
    }
}

TEST(FtImage, ComesBackAsItWasAndWithItsAlpha)
{
    EXPECT_EQ(TIEFtImage::CalcSuitableSourceSize(300, 200), QSize(128, 85));
    EXPECT_EQ(TIEFtImage::CalcSuitableSourceSize(900, 1200), QSize(300, 400));
    const TIEBitmap source = PictureOfLevels(300, 200, [](int x, int y, int c) { return (x + c * y) % 86; });
    TIEFtImage built, transform;
    built.BuildFT(source, ieitRGB);
    transform.Assign(built);
    EXPECT_EQ(transform.ComplexHeight(), 512);
    EXPECT_EQ(transform.ImageOrigin(), QPoint(106, 156));
    TIEBitmap bitmap;
    EXPECT_TRUE(bitmap.Allocate(3, 3, ie8g, clBlack, 77));
    transform.BuildBitmap(bitmap);
    EXPECT_EQ(LargestDifference(bitmap, source), 0);
    EXPECT_EQ(AlphaAt(bitmap, 299, 199), 77);

    transform.LoPass(0);
    transform.BuildBitmap(bitmap);
    EXPECT_EQ(bitmap.GetPixels(0, 0), bitmap.GetPixels(299, 199)); // the mean of the frame
}

TEST(FtImage, ClearsZonesWithinTheFrame)
{
    TIEFtImage transform;
    transform.BuildFT(NoisyPicture(8, 8), ieitGrayscale);
    transform.ClearZone(-5, -5, 2147483647, 100, 3, 4);
    TIEBitmap picture;
    transform.GetFTImage(picture);
    EXPECT_TRUE(SamePicture(picture, TIEBitmap(8, 8)));
    transform.HiPass(0);
    transform.ClearZone(3, 0, 2, 7);
    transform.GetFTImage(picture);
    EXPECT_TRUE(
        SamePicture(picture, PictureOfLevels(8, 8, [](int x, int y, int) { return x == 4 && y == 4 ? 0 : 255; })));
    EXPECT_FALSE(transform.GetComplexImage(8, 0).real_gray);
    EXPECT_THROW(transform.BuildFT(TIEBitmap(600000, 1), ieitRGB), EIEException);
}

TEST(FtImage, ClearingTheirZonesRemovesStripes)
{
    const auto slow = [](int y) { return 128 + 60 * std::cos(y * 2 * M_PI / 32); };
    TIEBitmap striped = PictureOfLevels(32, 32, [&](int x, int y, int) { return int(slow(y)) + (x % 2 ? 30 : -30); });
    IEFTClearZone(striped, 0, 60, 4, 68, true); // the preview's spectrum has 128 columns
    for (int y = 0; y < 32; ++y)
        EXPECT_NEAR(LevelAt(striped, 4, y, 0), LevelAt(striped, 5, y, 0), 1);
    EXPECT_NEAR(LevelAt(striped, 0, 0, 0), slow(0), 2);
    EXPECT_NEAR(LevelAt(striped, 0, 16, 0), slow(16), 2);
}
