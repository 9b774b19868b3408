#include "imaging/bitmap/Exception.h"
#include "imaging/bitmap/Mask.h"
#include "imaging/processing/artistic/Cartoon.h"
#include "imaging/processing/artistic/Hatching.h"
#include "imaging/processing/artistic/PencilSketch.h"
#include "imaging/processing/artistic/Pixelize.h"
#include "imaging/processing/artistic/RandomPixels.h"
#include "imaging/processing/artistic/SymmetricNearest.h"
#include "imaging/processing/distort/Swirl.h"
#include "tests/support/Pictures.h"

#include <cmath>

TEST(SymmetricNearestNeighbour, AveragesTheNearerOfEachOppositePair)
{
    const TIEBitmap source = NoisyPicture(11, 7);
    TIEBitmap bitmap = source;
    IESymmetricNearestNeighbour(bitmap, 2);
    EXPECT_TRUE(SamePicture(bitmap, PictureOfLevels(11, 7, [&](int x, int y, int c) {
        const auto distance = [own = source.GetPixels(x, y)](TRGB other) {
            const int mean = (own.r + other.r) / 2, r = own.r - other.r, g = own.g - other.g, b = own.b - other.b;
            return (512 + mean) * r * r / 256 + 4 * g * g + (767 - mean) * b * b / 256;
        };
        int sum = 0;
        for (int i = 12; i < 25; ++i) { // half of the window; the other lies opposite
            const auto at = [&](int side) {
                return QPoint(std::clamp(x + side * (i % 5 - 2), 0, 10), std::clamp(y + side * (i / 5 - 2), 0, 6));
            };
            const auto color = [&](int side) { return source.GetPixels(at(side).x(), at(side).y()); };
            const QPoint nearer = at(distance(color(-1)) < distance(color(1)) ? -1 : 1);
            sum += LevelAt(source, nearer.x(), nearer.y(), c);
        }
        return (sum + 6) / 13;
    })));
}

TEST(Pixelize, PaintsChosenPixelsWithTheMeanOfTheirWholeBlock)
{
    const auto ramp = [](int x, int y, int) { return 10 * x + y; };
    TIEBitmap bitmap = PictureOfLevels(7, 4, ramp);
    TIEMask mask;
    mask.AllocateBits(7, 4, 1);
    mask.DrawRectangle({ 1, 0, 5, 2 }, 1);
    mask.SetPixel(2, 1, 0);
    IEPixelize(bitmap, &mask, 4, { 1, 0, 6, 2 });
    EXPECT_TRUE(SamePicture(bitmap, PictureOfLevels(7, 4, [&](int x, int y, int c) {
        return !mask.GetPixel(x, y) ? ramp(x, y, c) : x < 5 ? 27 : 57;
    })));
}

TEST(Swirl, TurnsMostInTheMiddleOfACircleThatFits)
{
    const TIEBitmap source = NoisyPicture(40, 30);
    TIEBitmap bitmap = source;
    IESwirl(bitmap, -1, -1, -1, 0);
    IESwirl(bitmap, 0, 9, 5, 1);
    EXPECT_TRUE(SamePicture(bitmap, source));
    IESwirl(bitmap, 10, 15, 100, 0.5);
    EXPECT_EQ(bitmap.GetPixels(15, 15), source.GetPixels(10, 20)); // a quarter turn halfway out
    EXPECT_EQ(bitmap.GetPixels(21, 15), source.GetPixels(21, 15));
}

TEST(RandomPixels, HaveTheMeanAndDeviationAskedFor)
{
    TIEBitmap bitmap(200, 100), gray(1, 1, ie8g), bits(8, 1, ie1g);
    IERandomPixels(bitmap, TIEArea::Of(bitmap), 0.4, 0.1);
    double sum = 0, squares = 0;
    for (const double level : std::span(bitmap.Scanline(0), 60000)) {
        sum += level;
        squares += (level - 102) * (level - 102);
    }
    EXPECT_NEAR(sum / 60000, 102, 1);
    EXPECT_NEAR(std::sqrt(squares / 60000), 25.5, 1);
    EXPECT_FALSE(bitmap.IsGrayScale());

    bits.Fill(clWhite);
    IERandomPixels(gray, TIEArea::Of(gray), 0.5, 0);
    IERandomPixels(bits, TIEArea::Of(bits), 0.5, 0);
    EXPECT_EQ(gray.Scanline(0)[0], 128);
    EXPECT_EQ(bits.Scanline(0)[0], 0);
}

TEST(PencilSketch, HatchesDarkColorsAndLeavesWhitePaper)
{
    const TIEBitmap source = PictureOf(60, 40, [](int x, int) {
        return x < 30 ? TRGB { 255, 255, 255 } : TRGB { 120, 0, 0 };
    });
    for (const double thickness : { 1.0, 2.5 }) {
        TIEBitmap bitmap = source;
        IEPencilSketch(
            bitmap, { .GrayScale = thickness == 1, .LevelSteps = 9, .MaxTextures = 5, .LineThickness = thickness });
        EXPECT_EQ(bitmap.IsGrayScale(), thickness == 1);
        EXPECT_GT(bitmap.GetPixels(10, 20).r, 200);
        EXPECT_LT(bitmap.GetPixels(45, 20).r, 170);
        EXPECT_LT(bitmap.GetPixels(29, 20).r, 130) << "the edge";
    }
    TIEBitmap bitmap = source;
    EXPECT_THROW(IEPencilSketch(bitmap, { .LevelSteps = 1 }), EIEException);
    IEPencilSketch(bitmap, { .EdgeBlurAmount = 0, .LineAlpha = 0, .Lightness = 0 });
    EXPECT_EQ(bitmap.GetPixels(45, 20).r, 255);
}

TEST(Hatching, IsAsDarkOnALargeSheetAsOnASmallOne)
{
    const auto lightness = [](QSize sheet) {
        const TIEHatching hatching(sheet, { 60, 1, 0.5, false, 0.3, 1, 2 }, 1);
        double sum = 0;
        for (int i = 0; i < 200 * 200; ++i)
            sum += hatching.Paper()[TIEHatching::PlaceOf(
                sheet, sheet.width() / 2 + i % 200 - 100, sheet.height() / 2 + i / 200 - 100)];
        return sum / (200 * 200);
    };
    EXPECT_NEAR(lightness({ 4096, 2048 }), lightness({ 300, 300 }), 6);
    EXPECT_NEAR(lightness({ 300, 300 }), 255 * std::exp(-0.3 * 0.9), 8);
}

TEST(Cartoon, DrawsLinesAndLeavesOutSpecks)
{
    const TIEBitmap source =
        PictureOfLevels(30, 30, [](int x, int y, int) { return x == 9 || x == 10 || (x == 22 && y == 15) ? 0 : 180; });
    TIEBitmap plain = source, over = source, alone = source;
    IECartoonify(plain, {});
    IECartoonifyLines(over, 0x0000FF, true, {});
    IECartoonifyLines(alone, 0x0000FF, false, {});
    EXPECT_EQ(plain.GetPixels(9, 15), TColor2TRGB(clBlack));
    EXPECT_EQ(plain.GetPixels(22, 15), TColor2TRGB(clWhite));
    EXPECT_EQ(over.GetPixels(9, 15), TColor2TRGB(0x0000FF));
    EXPECT_EQ(over.GetPixels(25, 5), source.GetPixels(25, 5));
    EXPECT_EQ(alone.GetPixels(9, 15), TColor2TRGB(0x0000FF));
    EXPECT_EQ(alone.GetPixels(25, 5), TColor2TRGB(clWhite));
}
