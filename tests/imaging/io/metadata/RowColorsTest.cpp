#include "imaging/io/metadata/RowColors.h"
#include "imaging/bitmap/GlobalSettings.h"

#include "tests/imaging/io/metadata/ColorFormulas.h"
#include "tests/support/Pictures.h"
#include "tests/support/Setting.h"

#include <gtest/gtest.h>

namespace {

// The formulas, whatever profiles the machine has.
class RowColors : public ::testing::Test
{
protected:
    RowColors() { IEGlobalSettings().UseCMYKProfile = false; }
    ~RowColors() override { IEGlobalSettings().UseCMYKProfile = true; }
};

template <typename Output>
std::vector<Output> Convert(const std::vector<uint8_t>& input, TIECMSColorSpace from, TIECMSColorSpace to, int width)
{
    std::vector<Output> output(static_cast<size_t>(width));
    IEDefaultConvertColorFunction(input.data(), from, output.data(), to, width, nullptr);
    return output;
}

int Distance(TRGB a, TRGB b)
{
    return std::max({ std::abs(a.r - b.r), std::abs(a.g - b.g), std::abs(a.b - b.b) });
}

} // namespace

TEST_F(RowColors, CMYKByFormulaForEveryPairOfLevels)
{
    for (int k = 0; k < 256; ++k)
        for (int v = 0; v < 256; ++v) {
            const TCMYK ink = { uint8_t(v), uint8_t(255 - v), uint8_t(v ^ 0x55), uint8_t(k) };
            ASSERT_EQ(IECMYKToColor(ink), ExactRGB(ink));
            const TRGB color = { uint8_t(v), uint8_t(std::min(v, k)), uint8_t(k) };
            ASSERT_EQ(IEColorToCMYK(color), ExactCMYK(color)) << v << ' ' << k;
        }
    EXPECT_EQ(IEColorToCMYK({ 50, 100, 200 }), (TCMYK { 255, 127, 63, 200 }));
    EXPECT_EQ(IECMYKToColor({ 255, 127, 63, 200 }), (TRGB { 49, 99, 200 }));
}

TEST_F(RowColors, WeightsMoveTheOldColor)
{
    const std::vector<TCMYK> white(3);
    std::vector<TRGB> output(3, TRGB { 55, 55, 55 });
    const int weights[] = { 0, 1 << 17, 1 << 18 };
    IECMYKRowToRGB(white.data(), output.data(), 3, weights);
    EXPECT_EQ(output, (std::vector<TRGB> { { 55, 55, 55 }, { 155, 155, 155 }, { 255, 255, 255 } }));
}

TEST_F(RowColors, EveryFormatBecomesBGR)
{
    struct TCase
    {
        TIECMSColorSpace Space;
        std::vector<uint8_t> Pixels; // two of them
        TRGB First, Second;
    };
    const TCase cases[] = {
        { iecmsRGB, { 1, 2, 3, 4, 5, 6 }, { 3, 2, 1 }, { 6, 5, 4 } },
        { iecmsBGR, { 1, 2, 3, 4, 5, 6 }, { 1, 2, 3 }, { 4, 5, 6 } },
        { iecmsCMYK, { 255, 0, 255, 100, 255, 255, 255, 0 }, { 100, 0, 100 }, { 0, 0, 0 } },
        { iecmsCMYK6, { 0, 255, 0, 155, 9, 9, 0, 0, 0, 0, 9, 9 }, { 100, 0, 100 }, { 255, 255, 255 } },
        { iecmsGray8, { 7, 250 }, { 7, 7, 7 }, { 250, 250, 250 } },
        { iecmsGray16, { 99, 7, 99, 250 }, { 7, 7, 7 }, { 250, 250, 250 } },
        { iecmsRGB48, { 9, 1, 9, 2, 9, 3, 9, 4, 9, 5, 9, 6 }, { 3, 2, 1 }, { 6, 5, 4 } },
        { iecmsRGB48_SE, { 1, 9, 2, 9, 3, 9, 4, 9, 5, 9, 6, 9 }, { 3, 2, 1 }, { 6, 5, 4 } },
        { iecmsYCBCR, { 100, 128, 128, 100, 200, 28 }, { 100, 100, 100 }, { 227, 146, 0 } },
    };
    for (const TCase& c : cases)
        EXPECT_EQ(Convert<TRGB>(c.Pixels, c.Space, iecmsBGR, 2), (std::vector { c.First, c.Second })) << int(c.Space);

    const std::vector<uint8_t> blueRed = { 255, 0, 0, 0, 0, 255 };
    EXPECT_EQ(Convert<uint8_t>(blueRed, iecmsBGR, iecmsGray8, 2), (std::vector<uint8_t> { 20, 53 }));
    EXPECT_EQ(Convert<uint16_t>(blueRed, iecmsBGR, iecmsGray16, 2), (std::vector<uint16_t> { 20 << 8, 53 << 8 }));
}

TEST_F(RowColors, LabRowsFollowTheFormulas)
{
    std::vector<uint8_t> pixels;
    for (int i = 0; i < 3 * 40000; ++i)
        pixels.push_back(uint8_t(i * 2654435761u >> 24));
    const int width = int(pixels.size() / 3);
    const auto lab = Convert<TCIELab>(pixels, iecmsBGR, iecmsCIELab, width);
    const auto rgb = Convert<TRGB>(pixels, iecmsCIELab, iecmsBGR, width);
    int different = 0;
    for (int i = 0; i < width; ++i) {
        TRGB color;
        TCIELab point;
        std::memcpy(&color, &pixels[size_t(3 * i)], 3);
        std::memcpy(&point, &pixels[size_t(3 * i)], 3);
        const TCIELab expected = ExactLab(color);
        const TCIELab made = lab[size_t(i)];
        ASSERT_LE(std::abs(made.l - expected.l) + std::abs(made.a - expected.a) + std::abs(made.b - expected.b), 1);
        ASSERT_LE(Distance(rgb[size_t(i)], ExactRGB(point)), 1);
        different += made != expected || rgb[size_t(i)] != ExactRGB(point);
    }
    EXPECT_LT(different, width / 200);
}

TEST(BitmapRows, ConvertTheSameOnSeveralThreads)
{
    for (const TIEPixelFormat format : { ieCMYK, ieCIELab })
        for (const bool isSource : { false, true }) {
            const TIEBitmap picture = NoisyPicture(400, 300, isSource ? format : ie24RGB);
            TIEBitmap shared = picture, alone = picture;
            ASSERT_TRUE(shared.SetPixelFormat(isSource ? ie24RGB : format));
            const auto threads = WithSetting(IEGlobalSettings().ImageProcMaxThreads, 1);
            ASSERT_TRUE(alone.SetPixelFormat(isSource ? ie24RGB : format));
            EXPECT_TRUE(SamePicture(shared, alone));
        }
}
