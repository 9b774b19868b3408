// Each method against its formulas, written out without regard to speed.
#include "imaging/bitmap/Exception.h"
#include "imaging/bitmap/Rounding.h"
#include "imaging/processing/enhance/ColorEqualization.h"
#include "imaging/processing/enhance/LocalAdaptation.h"
#include "imaging/processing/enhance/RecursiveFilter.h"
#include "imaging/processing/enhance/Retinex.h"
#include "tests/support/Pictures.h"

#include <cmath>
#include <valarray>

namespace {

using TValues = std::valarray<double>;

template <typename Value> TValues ValuesOf(int width, int height, const Value& value)
{
    TValues values(size_t(width * height));
    for (int i = 0; i < width * height; ++i)
        values[size_t(i)] = value(i % width, i / width);
    return values;
}

// The true Gaussian, which the recursive ones come near; `inside` brings a position into the image.
template <typename Inside> TValues Blurred(const TValues& values, int side, double sigma, const Inside& inside)
{
    return ValuesOf(side, side, [&](int x, int y) {
        double sum = 0, weights = 0;
        for (int dy = -12; dy <= 12; ++dy) {
            for (int dx = -12; dx <= 12; ++dx) {
                const double weight = std::exp(-(dx * dx + dy * dy) / (2 * sigma * sigma));
                sum += weight * values[size_t(inside(y + dy) * side + inside(x + dx))];
                weights += weight;
            }
        }
        return sum / weights;
    });
}

} // namespace

TEST(ColorEqualization, RanksEachPixelAmongAllOthers)
{
    const TIEBitmap source = NoisyPicture(7, 5);
    const double slope = std::tan(20 * M_PI / 180), limit = 0.25 * slope * 255;
    std::vector<TValues> standings;
    for (int c = 0; c < 3; ++c) {
        standings.push_back(ValuesOf(7, 5, [&](int x, int y) {
            const TValues contrast = ValuesOf(7, 5, [&](int u, int v) {
                return std::clamp((LevelAt(source, x, y, c) - LevelAt(source, u, v, c)) * slope, -limit, limit);
            });
            const TValues nearness =
                ValuesOf(7, 5, [&](int u, int v) { return u == x && v == y ? 1e-6 : 1 / std::hypot(u - x, v - y); });
            return (contrast * nearness).sum() / (std::abs(contrast).max() * nearness.sum());
        }));
    }
    TIEBitmap bitmap = source;
    IEEqualizeColors(bitmap, 60, 20, 25, 0);
    EXPECT_TRUE(SamePicture(bitmap, PictureOfLevels(7, 5, [&](int x, int y, int c) {
        const TValues& all = standings[size_t(c)];
        y -= y > 0 && LevelAt(source, x, y - 1, c) == LevelAt(source, x, y, c); // the first of equal levels holds
        return IERound((all[size_t(y * 7 + x)] - all.min()) * 255 / (all.max() - all.min()));
    })));
}

TEST(ColorEqualization, InterpolatesLevelsThatTheCopyLacksAndLeavesAFlatImage)
{
    const TIEBitmap source = PictureOfLevels(8, 4, [](int x, int y, int) {
        return x == 3 && y == 3 ? 125 : x < 4 ? 100 : 150;
    });
    TIEBitmap bitmap = source;
    IEEqualizeColors(bitmap, 2, 20, 25, 1);
    EXPECT_EQ(LevelAt(bitmap, 0, 0, 0), 0);
    EXPECT_NEAR(LevelAt(bitmap, 3, 3, 0), 125, 5);
    EXPECT_EQ(LevelAt(bitmap, 7, 0, 0), 255);

    bitmap.Fill(0x336699);
    IEEqualizeColors(bitmap, 60, 20, 25, 2);
    EXPECT_EQ(bitmap.GetPixels(1, 1), TColor2TRGB(0x336699));
}

TEST(Retinex, StretchesTheLogarithmicDifferenceFromTheBlurs)
{
    constexpr int Side = 20;
    const TIEBitmap source = NoisyPicture(Side, Side);
    const auto mirrored = [](int i) { return i < 0 ? -1 - i : i >= Side ? 2 * Side - 1 - i : i; };
    const auto input = [&](int c) {
        return ValuesOf(Side, Side, [&](int x, int y) { return LevelAt(source, x, y, c) + 1; });
    };
    TValues all(3 * Side * Side);
    for (int c = 0; c < 3; ++c) {
        const TValues own = input(c);
        const TValues difference = std::log(own)
            - (std::log(Blurred(own, Side, 2, mirrored)) + std::log(Blurred(own, Side, 4, mirrored))) / 2.0;
        all[std::slice(size_t(c), Side * Side, 3)] =
            difference * (std::log(128.0 * own) - std::log(input(0) + input(1) + input(2)));
    }
    const double mean = all.sum() / double(all.size()),
                 deviation = std::sqrt((all * all).sum() / double(all.size()) - mean * mean);
    TIEBitmap bitmap = source;
    IERetinex(bitmap, 2, 2, 3, 4, false);
    EXPECT_LE(LargestDifference(bitmap,
                  PictureOfLevels(Side, Side,
                      [&](int x, int y, int c) {
                          return IETrunc(
                              (all[size_t((y * Side + x) * 3 + c)] - mean + 3 * deviation) * 255 / (6 * deviation));
                      })),
        3);

    TIEBitmap gray = NoisyPicture(Side, Side, ie8g);
    gray.SetPixelFormat(ie24RGB);
    IERetinex(gray, 3, 2, 1.8, 200, true);
    EXPECT_TRUE(gray.IsGrayScale());
    EXPECT_FALSE(gray.IsBlank());

    const TIEBitmap even = PictureOf(90, 40, [](int, int) { return TRGB { 60, 120, 200 }; });
    TIEBitmap stays = even;
    IERetinex(stays, 3, 2, 1.8, 200, true);
    EXPECT_TRUE(SamePicture(stays, even));
}

TEST(LocalAdaptation, AdaptsTwiceToTheSurroundings)
{
    constexpr int Side = 12;
    const TIEBitmap source =
        PictureOfLevels(Side, Side, [](int x, int y, int c) { return x * y * (c + 2) / 2 + (x + y) % 3 * 9; });
    TValues adapted = ValuesOf(Side, Side, [&](int x, int y) { return IELuma(source.GetPixels(x, y)) / 255.0; });
    for (const double sigma : { 3.0, 1.5 }) {
        const TValues level = Blurred(adapted, Side, sigma, [](int i) { return std::clamp(i, 0, Side - 1); })
            + 0.5 * adapted.sum() / (Side * Side);
        adapted = adapted * (level + 1.0) / (adapted + level);
    }
    const auto encoded = [](int level) { return std::max(1, IERound(255 * std::pow(level / 255.0, 1 / 2.2))); };
    TIEBitmap bitmap = source;
    IEAdaptLuminance(bitmap, 1, 100);
    EXPECT_LE(LargestDifference(bitmap,
                  PictureOfLevels(Side, Side,
                      [&](int x, int y, int c) {
                          return IETrunc(encoded(LevelAt(source, x, y, c)) * 255 * adapted[size_t(y * Side + x)]
                              / encoded(IELuma(source.GetPixels(x, y))));
                      })),
        2);
    EXPECT_THROW(IEAdaptLuminance(bitmap, 0, 100), EIEException);
}
