#include "imaging/processing/engine/Proc.h"

#include "imaging/drawing/Shapes.h"
#include "imaging/processing/geometry/Crop.h"
#include "imaging/processing/resample/ResampleSize.h"
#include "imaging/view/View.h"
#include "tests/support/Pictures.h"

namespace {

constexpr TRGB WhitePixel = { 255, 255, 255 }, RedPixel = { 0, 0, 255 };

struct Size : testing::Test
{
    TIEView View;
    TZidarUdProc& Proc = View.Proc();

    Size() { Proc.UndoLimit = 9; }
    TIEBitmap& Image() { return View.CurrentBitmap(); }
    QSize ImageSize() { return { Image().Width(), Image().Height() }; }
};

TIEBitmap Part(TIEBitmap bitmap, int x1, int y1, int x2, int y2)
{
    bitmap.Crop(x1, y1, x2, y2);
    return bitmap;
}

} // namespace

TEST_F(Size, WantedSizesBecomeRealOnes)
{
    const struct
    {
        QSize Original, Wanted;
        bool KeepsAspect;
        QSize Expected;
    } cases[] = { { { 1000, 500 }, { -1, 300 }, true, { 600, 300 } },
        { { 1000, 500 }, { 200, -1 }, false, { 200, 100 } }, { { 1000, 500 }, { 0, 0 }, false, { 1000, 500 } },
        { { 1000, 500 }, { -640, -480 }, false, { -640, -480 } }, { { 1000, 500 }, { -1, 0 }, false, { 1, 500 } },
        { { 100, 50 }, { 200, 200 }, true, { 200, 100 } } };
    for (auto [original, size, keepsAspect, expected] : cases) {
        IEResolveResampleSize(size.rwidth(), size.rheight(), original.width(), original.height(), keepsAspect);
        EXPECT_EQ(size, expected);
    }
}

TEST_F(Size, ResamplingFitsOnceAndKeepsTheFormat)
{
    EXPECT_TRUE(Image().Allocate(10000, 24, ie1g, clWhite));
    Proc.Resample(10000, 24, rfLanczos3);
    Proc.Resample(-5, -5, rfLanczos3);
    EXPECT_EQ(Proc.UndoCount(), 0);
    Proc.Resample(1000, 1000, rfLanczos3, true);
    EXPECT_EQ(ImageSize(), QSize(1000, 2));
    EXPECT_EQ(Image().PixelFormat(), ie1g);
    Proc.AutoConvertFormat = false;
    Proc.Resample(0.1, rfLanczos3);
    EXPECT_EQ(ImageSize(), QSize(100, 1));
    EXPECT_EQ(Image().PixelFormat(), ie24RGB);

    Image() = NoisyPicture(9, 9, ie32RGB, true);
    Proc.AutoConvertFormat = true;
    Proc.Resample(2.0, rfLanczos3);
    EXPECT_EQ(Image().PixelFormat(), ie32RGB);
    EXPECT_TRUE(Image().HasAlphaChannel(true));
}

TEST_F(Size, CanvasGrowsAndShrinksAroundThePixels)
{
    const TIEBitmap original = Image() = NoisyPicture(10, 6);
    Proc.SetBackground(TRGB2TColor(RedPixel));
    Proc.ImageResize(14, 10, iehCenter, ievCenter, 7);
    EXPECT_EQ(Proc.UndoCaption(0), "Resize Canvas to 14x10");
    for (const QPoint margin : { QPoint(1, 5), QPoint(12, 5), QPoint(5, 1), QPoint(5, 8) }) {
        EXPECT_EQ(Image().GetPixels(margin.x(), margin.y()), RedPixel);
        EXPECT_EQ(AlphaAt(Image(), margin.x(), margin.y()), 7);
    }
    Proc.ImageResize(-7, 0, -7, 0);
    EXPECT_EQ(Proc.UndoCount(), 1);
    Proc.ImageResize(-2, -2, -2, -2);
    EXPECT_TRUE(SamePicture(Image(), original));
}

TEST_F(Size, CropsToRectanglesThatMayReachOutside)
{
    const TIEBitmap original = Image() = NoisyPicture(10, 6);
    Proc.Crop(0, 0, 9, 5);
    Proc.Crop(4, 0, 3, 5);
    EXPECT_EQ(Proc.UndoCount(), 0);
    Proc.Crop(-5, -5, 14, 10, clWhite);
    EXPECT_EQ(ImageSize(), QSize(20, 16));
    EXPECT_EQ(Image().GetPixels(19, 15), WhitePixel);
    EXPECT_TRUE(SamePicture(Part(Image(), 5, 5, 14, 10), original));
    EXPECT_THROW(Proc.Crop(INT32_MIN, INT32_MIN, INT32_MAX, INT32_MAX), std::runtime_error);
    EXPECT_EQ(ImageSize(), QSize(20, 16));
}

TEST_F(Size, TurnedAndPerspectiveCropsComeOutUpright)
{
    const TIEBitmap original = Image() = NoisyPicture(40, 30);
    Proc.Crop({ { 5, 3 }, { 34, 3 }, { 34, 20 }, { 5, 20 } });
    EXPECT_TRUE(SamePicture(Image(), Part(original, 5, 3, 33, 19)));

    Image() = original;
    Proc.Crop({ { 5, 3 }, { 9, 3 }, { 9, 3 }, { 5, 3 } });
    EXPECT_TRUE(SamePicture(Image(), original));

    Proc.Crop(QRect(10, 10, 11, 5), 90, ierBilinear);
    TIEBitmap upright = Part(original, 13, 7, 17, 17);
    IETurnBitmap(upright, -1);
    EXPECT_TRUE(SamePicture(Image(), upright));
    EXPECT_FALSE(Image().HasAlphaChannel());
}

TEST_F(Size, ATurnedCropFromTheMiddleIsAllPicture)
{
    const TIEBitmap original = NoisyPicture(120, 90);
    for (const double angle : { 0.0, 0.4, 7.0, -33.0, 45.0, 120.0 })
        for (const TIEAntialiasMode mode : { ierNone, ierFast, ierBilinear, ierBicubic }) {
            Image() = original;
            Proc.Crop(QRect(45, 35, 30, 21), angle, mode);
            EXPECT_EQ(ImageSize(), QSize(30, 21));
            EXPECT_FALSE(Image().HasAlphaChannel(true)) << angle << " " << mode;
        }
    Image() = original;
    Proc.Crop(QRect(45, 35, 30, 21), 0, ierBilinear);
    EXPECT_TRUE(SamePicture(Image(), Part(original, 45, 35, 74, 55)));
}

TEST_F(Size, PerspectiveCropFindsTheTrueProportions)
{
    EXPECT_TRUE(Image().Allocate(400, 300, ie8g));
    TIEDPointArray corners;
    for (const QPoint corner : { QPoint(-100, -50), QPoint(100, -50), QPoint(100, 50), QPoint(-100, 50) }) {
        const double x = corner.x() * std::cos(0.9), away = corner.x() * std::sin(0.9);
        const double y = corner.y() * std::cos(0.3) - away * std::sin(0.3);
        const double scale = 400 / (400 + corner.y() * std::sin(0.3) + away * std::cos(0.3));
        corners.push_back({ 200 + x * scale, 150 + y * scale });
    }
    Proc.Crop(corners);
    EXPECT_NEAR(double(Image().Width()) / Image().Height(), 2, 0.03);
}

TEST_F(Size, ShapeCropClearsOrFillsTheOutside)
{
    const TIEBitmap original = Image() = NoisyPicture(40, 30);
    View.Select(1, 1, 3, 3);
    Proc.Crop(4, 2, 33, 21, iesEllipse);
    EXPECT_EQ(ImageSize(), QSize(30, 20));
    EXPECT_EQ(AlphaAt(Image(), 0, 0), 0);
    EXPECT_EQ(AlphaAt(Image(), 15, 10), 255);
    EXPECT_EQ(Image().GetPixels(15, 10), original.GetPixels(19, 12));
    EXPECT_FALSE(View.Selected());
    Proc.Undo();
    Proc.Crop(4, 2, 33, 21, iesEllipse, clWhite);
    EXPECT_FALSE(Image().HasAlphaChannel());
    EXPECT_EQ(Image().GetPixels(29, 19), WhitePixel);
    Proc.Undo();
    Proc.Crop(4, 2, 33, 21, iesRectangle);
    EXPECT_TRUE(SamePicture(Image(), Part(original, 4, 2, 33, 21)));
}

TEST_F(Size, AutomaticCropsFindTheContent)
{
    EXPECT_TRUE(Image().Allocate(40, 30, ie24RGB, clWhite));
    const QRect whole(0, 0, 40, 30), content(6, 4, 30, 23);
    EXPECT_EQ(Proc.AutoCrop(0, clNone), whole);
    EXPECT_EQ(Proc.AutoCrop(0, clWhite, true, true, 0.5), whole);
    EXPECT_EQ(Proc.UndoCount(), 0);

    Image().FillRect(content.left(), content.top(), content.right(), content.bottom(), 0x404040);
    Image().SetPixels(1, 28, { 250, 250, 250 });
    EXPECT_EQ(Proc.AutoCrop(4, clNone, false), QRect(QPoint(1, 4), QPoint(35, 28)));
    EXPECT_EQ(Proc.AutoCrop(5, WhitePixel, false), content);
    EXPECT_EQ(Proc.AutoCrop(5, WhitePixel, false, true, 0.9), content);
    EXPECT_EQ(Proc.AutoCrop2(2), content);
    EXPECT_EQ(ImageSize(), content.size());

    Image().AlphaFillRect(0, 0, 29, 22, 0);
    EXPECT_EQ(Proc.CropTransparentBorder().bottomRight(), QPoint(30, 23));
    Image().AlphaFillRect(3, 4, 8, 6, 1);
    EXPECT_EQ(Proc.CropTransparentBorder(), QRect(3, 4, 6, 3));
    EXPECT_EQ(ImageSize(), QSize(6, 3));
}

TEST_F(Size, RotateAndCropLeavesNoCornersAndIsOneStep)
{
    EXPECT_TRUE(Image().Allocate(120, 80, ie24RGB, clWhite));
    Proc.SetBackground(clBlack);
    Proc.RotateAndCrop(370, ierNone, 1, iecaAngledPhoto);
    EXPECT_EQ(ImageSize(), QSize(96, 64));
    EXPECT_TRUE(Part(Image(), 1, 1, 94, 62).IsBlank());
    EXPECT_EQ(Proc.UndoCount(), 1);
    EXPECT_EQ(Proc.UndoCaption(0), QStringLiteral("Rotate and Crop -10°"));

    // A page of 1000 x 700, tilted by 10 degrees, needs a box of 1106.4 x 863.0.
    for (const double angle : { 10, -10, 170, -170 })
        EXPECT_EQ(IESizeAfterStraightening({ 1107, 863 }, angle, 1, iecaSkewedDocument), QSize(1000, 699));
    EXPECT_EQ(IESizeAfterStraightening({ 1107, 863 }, 90, 1, iecaSkewedDocument), QSize(863, 1107));
    EXPECT_EQ(IESizeAfterStraightening({ 300, 300 }, -45, 2, iecaSkewedDocument), QSize(282, 141));
}
