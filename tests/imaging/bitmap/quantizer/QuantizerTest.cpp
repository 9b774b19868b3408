#include "imaging/bitmap/quantizer/Quantizer.h"
#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/bitmap/quantizer/NeuralQuantizer.h"

#include <gtest/gtest.h>

namespace {

// Smooth colours, as in a photograph.
TIEBitmap Gradients(int width, int height)
{
    TIEBitmap image(width, height);
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x)
            image.Scanline<TRGB>(y)[x] = { uint8_t(x * 255 / width), uint8_t(y * 255 / height),
                uint8_t((x + y) * 255 / (width + height)) };
    }
    return image;
}

double MeanError(const TIEBitmap& image, const TIEQuantizer& quantizer, std::span<const TRGB> palette)
{
    double sum = 0;
    for (int y = 0; y < image.Height(); ++y) {
        for (int x = 0; x < image.Width(); ++x) {
            const TRGB color = image.Scanline<TRGB>(y)[x];
            const TRGB found = palette[size_t(quantizer.GetRGBIndex(color))];
            sum += std::abs(color.r - found.r) + std::abs(color.g - found.g) + std::abs(color.b - found.b);
        }
    }
    return sum / 3 / image.Width() / image.Height();
}

} // namespace

TEST(Quantizer, KeepsFewColoursInOrderOfAppearance)
{
    TIEBitmap image(50, 20);
    std::vector<TRGB> expected;
    for (int i = 0; i < 10; ++i) {
        expected.push_back({ uint8_t(200 - i), uint8_t(i * 20), 7 });
        image.FillRect(i * 5, 0, i * 5 + 4, 19, TRGB2TColor(expected.back()));
    }
    TRGB palette[256];
    const TIEQuantizer quantizer(image, palette, 256);
    ASSERT_EQ(quantizer.FoundColors(), 10);
    EXPECT_EQ(std::vector<TRGB>(palette, palette + 10), expected);
    for (int i = 0; i < 10; ++i)
        EXPECT_EQ(quantizer.GetRGBIndex(expected[size_t(i)]), i);

    image.SetPixelFormat(ie8p);
    EXPECT_EQ(image.PaletteUsed(), 10);
    EXPECT_EQ(image.GetPixels(49, 19), expected[9]);
    const TIEQuantizer paletted(image, palette, 256);
    EXPECT_EQ(paletted.GetRGBIndex(expected[4]), 4);
}

TEST(Quantizer, GivesGrayImagesAnEvenRamp)
{
    TIEBitmap image(16, 16, ie8g);
    for (int i = 0; i < 256; ++i)
        image.Scanline(i / 16)[i % 16] = uint8_t(i);
    TRGB palette[16];
    const TIEQuantizer quantizer(image, palette, 16);
    EXPECT_TRUE(quantizer.GrayScale());
    for (int i = 0; i < 16; ++i)
        EXPECT_EQ(palette[i], (TRGB { uint8_t(i * 17), uint8_t(i * 17), uint8_t(i * 17) }));
    for (int v = 0; v < 256; ++v)
        EXPECT_EQ(quantizer.GetRGBIndex({ uint8_t(v), uint8_t(v), uint8_t(v) }), v * 16 / 256);
}

TEST(Quantizer, ComesCloseToManyColours)
{
    const TIEBitmap image = Gradients(300, 200);
    TRGB palette[256];
    struct
    {
        int Algorithm, Colors;
        double Error;
    } const cases[] = { { -1, 16, 20 }, { -1, 64, 12 }, { 1, 256, 7 }, { 0, 64, 12 }, { -1, 256, 5 } };
    for (const auto& c : cases) {
        IEGlobalSettings().ColorReductionAlgorithm = c.Algorithm;
        const TIEQuantizer quantizer(image, palette, c.Colors);
        EXPECT_LT(MeanError(image, quantizer, palette), c.Error) << c.Algorithm << " " << c.Colors;
    }
    IEGlobalSettings().ColorReductionAlgorithm = -1;
}

TEST(Quantizer, WorksOnTinyImagesAndOddSizes)
{
    TRGB palette[256];
    for (const int algorithm : { 0, 1 }) {
        IEGlobalSettings().ColorReductionAlgorithm = algorithm;
        for (const int colors : { 1, 2, 5, 130 }) {
            const TIEBitmap image = Gradients(13, 11);
            const TIEQuantizer quantizer(image, palette, colors);
            for (int i = 0; i < 13; ++i)
                EXPECT_LT(quantizer.GetRGBIndex(image.GetPixels(i, 5)), colors);
        }
    }
    IEGlobalSettings().ColorReductionAlgorithm = -1;
}

TEST(Quantizer, KeepsWhiteWhite)
{
    TIEBitmap image = Gradients(100, 100);
    image.FillRect(0, 0, 99, 60, clWhite);
    TRGB palette[64];
    const TIEQuantizer quantizer(image, palette, 64);
    EXPECT_EQ(palette[quantizer.GetRGBIndex({ 255, 255, 255 })], (TRGB { 255, 255, 255 }));
}

TEST(Quantizer, SamplesLargeImages)
{
    EXPECT_EQ(TIENeuralQuantizer::SamplingFactor(1000, -1), 1);
    EXPECT_EQ(TIENeuralQuantizer::SamplingFactor(150000, -1), 15);
    EXPECT_EQ(TIENeuralQuantizer::SamplingFactor(24000000, -1), 30);
    EXPECT_EQ(TIENeuralQuantizer::SamplingFactor(24000000, 100), 1);
    EXPECT_EQ(TIENeuralQuantizer::SamplingFactor(1000, 0), 30);
}
