#include "imaging/processing/distort/BumpMap.h"
#include "imaging/processing/distort/Lens.h"
#include "imaging/processing/distort/Morph.h"
#include "imaging/processing/distort/Warper.h"
#include "imaging/processing/distort/Wave.h"
#include "tests/support/Pictures.h"

#include <cmath>

namespace {

// Each pixel tells where it came from: its blue is x, its green y, and its alpha x again.
TIEBitmap Coordinates(int width, int height)
{
    TIEBitmap bitmap(width, height);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            bitmap.SetPixels(x, y, { uint8_t(x), uint8_t(y), 255 });
            bitmap.AlphaFillRect(x, y, x, y, x);
        }
    return bitmap;
}

QPoint SourceOf(const TIEBitmap& bitmap, int x, int y)
{
    const TRGB pixel = bitmap.GetPixels(x, y);
    EXPECT_NEAR(bitmap.HasAlphaChannel() ? AlphaAt(bitmap, x, y) : pixel.b, pixel.b, 1); // which counts by alpha
    return { pixel.b, pixel.g };
}

} // namespace

TEST(Lens, BendsBySnellsLaw)
{
    for (const double refraction : { 1.0, 1.5, -4.0 })
        for (const double px : { -20.5, 0.0, 7.5 }) {
            const double z = std::copysign(20 * std::sqrt(1 - px * px / 900 - 0.25), refraction);
            const double outside = M_PI / 2 - std::acos(px / std::hypot(px, z));
            const double inside = std::asin(std::sin(outside) / std::abs(refraction));
            EXPECT_NEAR(IELensRefract(refraction, 30, 20, px, 10).x(), px - std::tan(outside - inside) * z, 1e-9);
        }

    const TIEBitmap original = Coordinates(80, 60);
    TIEBitmap bitmap = original;
    for (const double refraction : { 0.5, 1.0 }) {
        IELens(bitmap, 40, 30, 60, 40, refraction);
        EXPECT_TRUE(SamePicture(bitmap, original));
    }
    IELens(bitmap, 40, 30, 60, 40, 3);
    EXPECT_EQ(SourceOf(bitmap, 11, 11), QPoint(11, 11));
    EXPECT_EQ(SourceOf(bitmap, 49, 30), QPoint(43, 30));
    EXPECT_EQ(SourceOf(bitmap, 30, 21), QPoint(36, 27));
}

TEST(Lens, RadialStretchScalesEachChannel)
{
    const TIEBitmap original = Coordinates(41, 30);
    TIEBitmap bitmap = original;
    IERadialStretch(bitmap, {}, {}, {});
    EXPECT_TRUE(SamePicture(bitmap, original));
    IERadialStretch(bitmap, { .D = 2 }, { .C = 1, .D = 0 }, { .D = 0.5 });
    EXPECT_EQ(SourceOf(bitmap, 28, 21), QPoint(24, 19));
    EXPECT_EQ(bitmap.GetPixels(28, 21).r, 255);
    EXPECT_EQ(bitmap.GetPixels(2, 2).r, 0);
}

TEST(Wave, MovesPixelsAlongRings)
{
    TIEBitmap bitmap = Coordinates(80, 40);
    IEWave(bitmap, 6, 9, 30, false);
    for (int y = 8; y < 32; y += 3)
        for (int x = 8; x < 72; x += 5) {
            const double swing = 6 * std::sin(M_PI / 6 + std::hypot(x - 39.5, 2 * (y - 19.5)) * M_PI / 9);
            const QPoint source = SourceOf(bitmap, x, y);
            EXPECT_NEAR(source.x(), x + swing, 0.55);
            EXPECT_NEAR(source.y(), y + swing / 2, 0.55);
            EXPECT_EQ(bitmap.GetPixels(x, y).r, 255);
        }
}

TEST(BumpMap, MixesTheLampWithTheImage)
{
    const TIEBitmap original = NoisyPicture(30, 20);
    TIEBitmap bitmap = original;
    IEBumpMapping(bitmap, 5, 5, 9, 9, 100, { 255, 255, 255 }, TIEArea::Of(bitmap));
    EXPECT_TRUE(SamePicture(bitmap, original));
    bitmap.Fill(0x646464);
    IEBumpMapping(bitmap, 10, 10, 16, 8, 50, { 0, 51, 255 }, TIEArea::Of(bitmap));
    EXPECT_EQ(bitmap.GetPixels(18, 10), (TRGB { 50, 63, 114 }));
    EXPECT_EQ(bitmap.GetPixels(10, 10).r, 176);
    EXPECT_EQ(bitmap.GetPixels(10, 19).r, 50);
}

TEST(Warper, PushesThePatchWithTheDrag)
{
    const TIEBitmap original = Coordinates(150, 130);
    TIEWarper warper(original);
    warper.BeginWarp({ 100, 100 }, { 10, 10 });
    EXPECT_EQ(warper.warpedImagePosition(), QPoint(80, 80));
    warper.UpdateWarp({ 110, 100 });
    EXPECT_EQ(SourceOf(warper.warpedImage(), 20, 20), QPoint(90, 100));
    warper.UpdateWarp({ 1100, 600 });
    EXPECT_EQ(SourceOf(warper.warpedImage(), 20, 20), QPoint(80, 90));
    warper.UpdateWarp({ 100, 100 });
    TIEBitmap patch = original;
    patch.Crop(80, 80, 119, 119);
    EXPECT_TRUE(SamePicture(warper.warpedImage(), patch));

    warper.UpdateWarp({ 110, 100 });
    warper.EndWarp();
    warper.BeginWarp({ 100, 100 }, { 1, 1 });
    EXPECT_EQ(SourceOf(warper.warpedImage(), 2, 2), QPoint(90, 100));
    warper.BeginWarp({ 100, 100 }, { 0, 0 });
    warper.UpdateWarp({ 5, 5 });
    EXPECT_TRUE(warper.warpedImage().IsEmpty());
    EXPECT_THROW(TIEWarper(TIEBitmap(2, 2, ie8g)), std::runtime_error);

    TIEWarperCanvas canvas({ 20, 20, 10, 10 }, 100, 100);
    EXPECT_TRUE(canvas.ResizeGrid({ 5, 25 }));
    EXPECT_EQ(canvas.GetBoundary(), QRect(5, 20, 25, 10));
    EXPECT_FALSE(canvas.ResizeGrid({ -1, 25 }));
}

TEST(Morph, FollowsTheLines)
{
    const QLine own[] = { { 5, 5, 9, 25 }, { 3, 3, 3, 3 } }, other[] = { { 15, 5, 19, 25 }, { 0, 0, 0, 0 } };
    std::vector<TIEBitmap> frames;
    IEMorphWarp(Coordinates(40, 30), own, other, frames, 2);
    ASSERT_EQ(frames.size(), 1u);
    EXPECT_EQ(SourceOf(frames[0], 30, 20), QPoint(25, 20));
    EXPECT_EQ(SourceOf(frames[0], 2, 0), QPoint(0, 0));
}
