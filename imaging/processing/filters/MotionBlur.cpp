#include "imaging/processing/filters/MotionBlur.h"

#include "imaging/bitmap/Rounding.h"
#include "imaging/bitmap/Vectorise.h"
#include "imaging/processing/pixels/AlphaPlane.h"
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

// The weights add up to a hair below 1 as often as not, which must not cost an even area a whole level.
constexpr double Hair = 1e-9;

// `addRow(sums, y, tap)` adds one row of the source, shifted by the tap; `write(row, sums)` makes the result.
template <typename AddRow, typename Write>
void Smear(TIEBitmap& bitmap, int channels, const std::vector<TTrailTap>& taps, const TIEProgressEvent& onProgress,
    const AddRow& addRow, const Write& write)
{
    const TIEArea all = TIEArea::Of(bitmap);
    IEForRows(all, onProgress, [&](int y) {
        std::vector<double> sums(size_t(all.x2 * channels), Hair);
        for (const TTrailTap& tap : taps)
            addRow(sums.data(), std::clamp(y + tap.dy, 0, all.y2 - 1), tap);
        write(bitmap.Scanline(y), sums);
    });
}

void SmearOpaque(TIEBitmap& bitmap, const std::vector<TTrailTap>& taps, const TIEProgressEvent& onProgress)
{
    const TIEBitmap source = IECopyOfArea(bitmap, TIEArea::Of(bitmap));
    const int step = bitmap.BitCount() / 8;
    Smear(
        bitmap, step, taps, onProgress,
        [&](double* sums, int y, const TTrailTap& tap) {
            AddShifted(sums, source.Scanline(y), source.Width(), step, tap);
        },
        [](uint8_t* row, const std::vector<double>& sums) { std::ranges::transform(sums, row, IETruncLevel); });
}

// Alpha is smeared too, and the colours by it.
void SmearVisible(TIEBitmap& bitmap, const std::vector<TTrailTap>& taps, const TIEProgressEvent& onProgress)
{
    const TIEBitmap source = IEColorsWithAlpha(bitmap, TIEArea::Of(bitmap));
    TIEBitmap result = IEWorkBitmapLike(source, source.Width(), source.Height());
    const int width = source.Width();
    Smear(
        result, 4, taps, onProgress,
        [&](double* sums, int y, const TTrailTap& tap) {
            const TRGBA* row = source.Scanline<TRGBA>(y);
            for (int x = 0; x < width; ++x, sums += 4) {
                const TRGBA pixel = row[std::clamp(x + tap.dx, 0, width - 1)];
                const double weight = tap.Weight * pixel.a;
                sums[0] += weight * pixel.b;
                sums[1] += weight * pixel.g;
                sums[2] += weight * pixel.r;
                sums[3] += weight;
            }
        },
        [&](uint8_t* row, const std::vector<double>& sums) {
            for (size_t i = 0; i < sums.size(); ++i)
                row[i] = IETruncLevel(i % 4 == 3 ? sums[i] : sums[i] / sums[i | 3] + Hair);
        });
    result.CopyRectTo(bitmap, 0, 0, 0, 0, width, source.Height());
}

} // namespace

void IEMotionBlur(TIEBitmap& bitmap, double angle, int radius, int sigma, const TIEProgressEvent& onProgress)
{
    if (!bitmap.CheckFormat_Exception({ ie8g, ie24RGB }, 6060126) || sigma <= 0)
        return;
    const std::vector<TTrailTap> taps = TrailOf(angle, radius, sigma);
    (bitmap.HasAlphaChannel(true) ? SmearVisible : SmearOpaque)(bitmap, taps, onProgress);
}
