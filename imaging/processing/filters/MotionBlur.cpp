#include "imaging/processing/filters/MotionBlur.h"

#include "imaging/bitmap/Rounding.h"
#include "imaging/bitmap/Vectorise.h"
#include "imaging/processing/pixels/NearLevel.h"
#include "imaging/processing/pixels/PixelMaps.h"

#include <cmath>
#include <numbers>
#include <vector>

namespace {

struct TTrailTap
{
    int dx, dy;
    double Weight;
};

std::vector<TTrailTap> TrailOf(double angle, int radius, double sigma)
{
    constexpr int LargestRadius = 1 << 20, SamplesPerTap = 3;
    const int count = 2 * std::clamp(radius, 1, LargestRadius) + 1;
    const double theta = std::isfinite(angle) ? angle * std::numbers::pi / 180 : 0;
    const double endX = IERound(count * std::cos(theta)), endY = IERound(count * std::sin(theta));
    const double length = std::hypot(endX, endY);
    std::vector<TTrailTap> taps;
    double total = 0;
    for (int k = 0; k < count; ++k) {
        double weight = 0;
        for (double g = k * SamplesPerTap; g < (k + 1) * SamplesPerTap; ++g)
            weight += std::exp(-g * g / (18 * sigma * sigma));
        if (total + weight == total)
            break;
        total += weight;
        taps.push_back({ IERound(k * endX / length), IERound(k * endY / length), weight });
    }
    for (TTrailTap& tap : taps)
        tap.Weight /= total;
    return taps;
}

IE_VECTORISED
void AddWeighted(double* sums, const uint8_t* levels, int count, double weight)
{
    for (int i = 0; i < count; ++i)
        sums[i] += weight * levels[i];
}

// Beyond the row's ends its outermost pixels are repeated.
void AddShifted(double* sums, const uint8_t* row, int width, int step, const TTrailTap& tap)
{
    const int first = std::clamp(-tap.dx, 0, width), end = std::clamp(width - tap.dx, 0, width);
    for (int x = 0; x < first; ++x)
        AddWeighted(sums + x * step, row, step, tap.Weight);
    if (first < end)
        AddWeighted(sums + first * step, row + (first + tap.dx) * step, (end - first) * step, tap.Weight);
    for (int x = end; x < width; ++x)
        AddWeighted(sums + x * step, row + (width - 1) * step, step, tap.Weight);
}

void Smear(TIEBitmap& bitmap, const std::vector<TTrailTap>& taps, const TIEProgressEvent& onProgress)
{
    // The weights add up to a hair below 1 as often as not, which must not cost an even area a whole level.
    constexpr double Hair = 1e-9;
    const TIEArea all = TIEArea::Of(bitmap);
    const TIEBitmap source = IECopyOfArea(bitmap, all);
    const int step = bitmap.BitCount() / 8;
    IEForRows(all, onProgress, [&](int y) {
        std::vector<double> sums(size_t(all.x2 * step), Hair);
        for (const TTrailTap& tap : taps)
            AddShifted(sums.data(), source.Scanline(std::clamp(y + tap.dy, 0, all.y2 - 1)), all.x2, step, tap);
        std::ranges::transform(sums, bitmap.Scanline(y), [](double sum) { return IETruncLevel(sum); });
    });
}

} // namespace

void IEMotionBlur(TIEBitmap& bitmap, double angle, int radius, int sigma, const TIEProgressEvent& onProgress)
{
    if (!bitmap.CheckFormat_Exception({ ie8g, ie24RGB }, 6060126) || sigma <= 0)
        return;
    const std::vector<TTrailTap> taps = TrailOf(angle, radius, sigma);
    Smear(bitmap, taps, onProgress);
    if (TIEBitmap* alpha = bitmap.AlphaChannelOpt())
        Smear(*alpha, taps, {});
}
