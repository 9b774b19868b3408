#include "imaging/processing/tone/WeightedEqualization.h"

#include "imaging/bitmap/HueModels.h"
#include "imaging/processing/pixels/PixelMaps.h"

#include <cmath>
#include <mutex>
#include <numeric>

namespace {

constexpr int Piece = 1024; // pixels

using TCounts = std::array<int64_t, 256>;

struct THistograms
{
    TCounts Saturation = {}, Value = {};
};

template <typename Pixel> THistograms HistogramsOf(const TIEBitmap& bitmap)
{
    THistograms all;
    std::mutex mutex;
    IEForStripes(TIEArea::Of(bitmap), {}, [&](int first, int end, const TIERowDone&) {
        std::vector<int64_t> pairs(256 * 256); // by the highest and the lowest channel, which decide both
        for (int y = first; y < end; ++y)
            for (const Pixel& p : std::span(bitmap.Scanline<Pixel>(y), size_t(bitmap.Width())))
                ++pairs[size_t(std::max(p.r, std::max(p.g, p.b)) * 256 + std::min(p.r, std::min(p.g, p.b)))];
        const std::lock_guard lock(mutex);
        for (size_t value = 0; value < 256; ++value) {
            for (size_t lowest = 0; lowest <= value; ++lowest) {
                all.Value[value] += pairs[value * 256 + lowest];
                all.Saturation[value ? (value - lowest) * 255 / value : 0] += pairs[value * 256 + lowest];
            }
        }
    });
    return all;
}

THistograms HistogramsOf(const TIEBitmap& bitmap)
{
    return bitmap.PixelFormat() == ie24RGB ? HistogramsOf<TRGB>(bitmap) : HistogramsOf<TRGBA>(bitmap);
}

// Counts are taken relative to the one that weighs most, so that no exponent overflows.
TIELevelTable CurveOf(const TCounts& counts, float exponent)
{
    int64_t heaviest = std::ranges::max(counts);
    for (const int64_t count : counts)
        if (exponent < 0 && count > 0)
            heaviest = std::min(heaviest, count);
    std::array<double, 256> upTo;
    std::transform_inclusive_scan(counts.begin(), counts.end(), upTo.begin(), std::plus(), [&](int64_t count) {
        return count == 0 && exponent < 0 ? 0 : std::pow(double(count) / double(heaviest), double(exponent));
    });
    constexpr double Hair = 1e-9; // keeps whole results from falling to the level below
    return IEMakeLevelTable([&](int level) { return IETrunc(255 * upTo[size_t(level)] / upTo.back() + Hair); });
}

// In three loops, since a table would keep the formulas from being vectorised.
template <typename Pixel>
void RemapPiece(Pixel* pixels, int count, const TIELevelTable& saturationCurve, const TIELevelTable& valueCurve)
{
    int16_t hues[Piece];
    uint8_t saturations[Piece], values[Piece];
    for (int x = 0; x < count; ++x) {
        const THSV color = IEChannelsToHSV<255>(pixels[x].r, pixels[x].g, pixels[x].b);
        hues[x] = int16_t(color.h);
        saturations[x] = uint8_t(color.s);
        values[x] = uint8_t(color.v);
    }
    for (int x = 0; x < count; ++x) {
        saturations[x] = saturationCurve[saturations[x]];
        values[x] = valueCurve[values[x]];
    }
    for (int x = 0; x < count; ++x) {
        const THSV color = { hues[x], saturations[x], values[x] };
        pixels[x].b = uint8_t(IEChannelOfHSV<255>(color, 240));
        pixels[x].g = uint8_t(IEChannelOfHSV<255>(color, 120));
        pixels[x].r = uint8_t(IEChannelOfHSV<255>(color, 0));
    }
}

void Remap(TIEBitmap& bitmap, const TIELevelTable& saturations, const TIELevelTable& values,
    const TIEProgressEvent& onProgress)
{
    IEForColorRows(bitmap, TIEArea::Of(bitmap), onProgress, [&](auto* pixels, int count, int) {
        for (int x = 0; x < count; x += Piece)
            IERunVectorised([&] { RemapPiece(pixels + x, std::min(Piece, count - x), saturations, values); });
    });
}

} // namespace

void IEEqualizeValue(TIEBitmap& bitmap, double exponent, const TIEProgressEvent& onProgress)
{
    if (bitmap.CheckFormat_Exception(IEColorFormats, 6060117))
        Remap(bitmap, IEMakeLevelTable([](int level) { return level; }),
            CurveOf(HistogramsOf(bitmap).Value, std::max(float(exponent), -0.999f)), onProgress);
}

void IEEqualizeSaturationAndValue(
    TIEBitmap& bitmap, double saturationExponent, double valueExponent, const TIEProgressEvent& onProgress)
{
    if (!bitmap.CheckFormat_Exception(IEColorFormats, 6060118))
        return;
    const THistograms histograms = HistogramsOf(bitmap);
    Remap(bitmap, CurveOf(histograms.Saturation, float(saturationExponent)),
        CurveOf(histograms.Value, float(valueExponent)), onProgress);
}
