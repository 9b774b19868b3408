#include "imaging/processing/filters/MotionBlur.h"

#include "imaging/bitmap/Rounding.h"
#include "imaging/bitmap/Vectorise.h"
#include "imaging/processing/pixels/AlphaPlane.h"
#include "imaging/processing/pixels/NearLevel.h"
#include "imaging/processing/pixels/PixelMaps.h"
#include "imaging/processing/pixels/Plane.h"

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

template <typename Sample> IE_VECTORISED void AddWeighted(double* sums, const Sample* samples, int count, double weight)
{
    for (int i = 0; i < count; ++i)
        sums[i] += weight * samples[i];
}

// Beyond the row's ends its outermost pixels are repeated.
template <typename Sample> void AddShifted(double* sums, const Sample* row, int width, int step, const TTrailTap& tap)
{
    const int first = std::clamp(-tap.dx, 0, width), end = std::clamp(width - tap.dx, 0, width);
    for (int x = 0; x < first; ++x)
        AddWeighted(sums + x * step, row, step, tap.Weight);
    if (first < end)
        AddWeighted(sums + first * step, row + (first + tap.dx) * step, (end - first) * step, tap.Weight);
    for (int x = end; x < width; ++x)
        AddWeighted(sums + x * step, row + (width - 1) * step, step, tap.Weight);
}

// `source(y)` answers a row of samples, `step` to a pixel; `write(row, sums)` makes the result.
template <typename Source, typename Write>
void Smear(TIEBitmap& result, int step, const std::vector<TTrailTap>& taps, const TIEProgressEvent& onProgress,
    const Source& source, const Write& write)
{
    const TIEArea all = TIEArea::Of(result);
    IEForRows(all, onProgress, [&](int y) {
        std::vector<double> sums(size_t(all.x2 * step));
        for (const TTrailTap& tap : taps)
            AddShifted(sums.data(), source(std::clamp(y + tap.dy, 0, all.y2 - 1)), all.x2, step, tap);
        write(result.Scanline(y), sums);
    });
}

void SmearOpaque(TIEBitmap& bitmap, const std::vector<TTrailTap>& taps, const TIEProgressEvent& onProgress)
{
    const TIEBitmap source = IECopyOfArea(bitmap, TIEArea::Of(bitmap));
    Smear(
        bitmap, bitmap.BitCount() / 8, taps, onProgress, [&](int y) { return source.Scanline(y); },
        [](uint8_t* row, const std::vector<double>& sums) { std::ranges::transform(sums, row, IERoundLevel); });
}

// Alpha is smeared too, and the colours by it.
void SmearVisible(TIEBitmap& bitmap, const std::vector<TTrailTap>& taps, const TIEProgressEvent& onProgress)
{
    TIEBitmap result = IEColorsWithAlpha(bitmap, TIEArea::Of(bitmap));
    TIEPlane<uint16_t> weighed(4 * result.Width(), result.Height());
    IEForRows(TIEArea::Of(result), {}, [&](int y) {
        uint16_t* out = weighed[y];
        for (const TRGBA pixel : std::span(result.Scanline<TRGBA>(y), size_t(result.Width())))
            for (const int level : { pixel.b * pixel.a, pixel.g * pixel.a, pixel.r * pixel.a, int(pixel.a) })
                *out++ = uint16_t(level);
    });
    Smear(
        result, 4, taps, onProgress, [&](int y) { return weighed[y]; },
        [&](uint8_t* row, const std::vector<double>& sums) {
            for (size_t i = 0; i < sums.size(); ++i)
                row[i] = IERoundLevel(i % 4 == 3 ? sums[i] : sums[i] / std::max(sums[i | 3], 1e-9));
        });
    result.CopyRectTo(bitmap, 0, 0, 0, 0, result.Width(), result.Height());
}

} // namespace

void IEMotionBlur(TIEBitmap& bitmap, double angle, int radius, int sigma, const TIEProgressEvent& onProgress)
{
    if (!bitmap.CheckFormat_Exception({ ie8g, ie24RGB }, 6060126) || sigma <= 0)
        return;
    const std::vector<TTrailTap> taps = TrailOf(angle, radius, sigma);
    (bitmap.HasAlphaChannel(true) ? SmearVisible : SmearOpaque)(bitmap, taps, onProgress);
}
