#include "imaging/processing/tone/WeightedEqualization.h"

#include "imaging/bitmap/ColorModels.h"
#include "imaging/bitmap/Rounding.h"
#include "imaging/processing/pixels/PixelMaps.h"

#include <cmath>
#include <mutex>
#include <numeric>

namespace {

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

void Remap(TIEBitmap& bitmap, const TIELevelTable& saturations, const TIELevelTable& values,
    const TIEProgressEvent& onProgress)
{
    IEMapColors(bitmap, TIEArea::Of(bitmap), onProgress, [&](TRGB color) {
        int h = 0, s = 0, v = 0;
        IERGBToHSV8(color.r, color.g, color.b, h, s, v);
        IEHSV8ToRGB(h, saturations[size_t(s)], values[size_t(v)], color.r, color.g, color.b);
        return color;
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
