#include "imaging/processing/analysis/Skew.h"

#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/bitmap/Rounding.h"
#include "imaging/processing/analysis/Density.h"
#include "imaging/processing/analysis/ShenCastan.h"
#include "imaging/processing/geometry/Rotate.h"
#include "imaging/processing/pixels/BitRows.h"
#include "imaging/processing/pixels/PixelMaps.h"
#include "imaging/processing/resample/Resample.h"

#include <cmath>
#include <numeric>
#include <vector>

namespace {

constexpr int64_t FixedOne = 1 << 17;
constexpr double RadiansPerDegree = 0.017453292519444445;

using TDarkPixels = std::vector<std::vector<int>>; // the columns, row by row

TDarkPixels DarkPixels(const TIEBitmap& bitmap)
{
    TDarkPixels dark(size_t(bitmap.Height()));
    IEForRows(TIEArea::Of(bitmap), {}, [&](int y) {
        for (int x = 0; x < bitmap.Width(); ++x)
            if (!IEGetBit(bitmap.Scanline(y), size_t(x)))
                dark[size_t(y)].push_back(x);
    });
    return dark;
}

// What each column or row adds to the distance of a line from the middle.
std::vector<int> DistanceParts(int size, double factor)
{
    const auto fixed = int64_t(factor * FixedOne);
    std::vector<int> parts;
    for (int i = 0; i < size; ++i) {
        const int64_t product = fixed * (i - size / 2);
        parts.push_back(int((product + (product < 0 ? -FixedOne : FixedOne) / 2) / FixedOne));
    }
    return parts;
}

// The most dark pixels on any one line whose normal has this angle.
int StrongestLine(const TDarkPixels& dark, int width, double radians)
{
    const int height = int(dark.size());
    const int farthest = int(std::hypot(width, height) / 2) + 2; // both parts may have been rounded outwards
    const std::vector<int> ofColumn = DistanceParts(width, std::cos(radians));
    const std::vector<int> ofRow = DistanceParts(height, std::sin(radians));
    // Neighbours mostly vote for the same line; counting them apart keeps one from waiting for the other.
    constexpr int Lanes = 4;
    std::vector<std::array<int, Lanes>> votes(size_t(2 * farthest + 1));
    for (size_t y = 0; y < dark.size(); ++y) {
        auto* line = votes.data() + farthest + ofRow[y];
        for (const int x : dark[y])
            ++line[ofColumn[size_t(x)]][size_t(x) % Lanes];
    }
    int most = 0;
    for (const auto& lanes : votes)
        most = std::max(most, std::accumulate(lanes.begin(), lanes.end(), 0));
    return most;
}

TIEBitmap ScaledToWidth(const TIEBitmap& bitmap, int width, TResampleFilter filter)
{
    const int height = std::max(IETrunc(double(width) * bitmap.Height() / bitmap.Width()), 1);
    TIEBitmap scaled = IEWorkBitmapLike(bitmap, width, height);
    if (filter == rfNone)
        IEBmpStretchTo(bitmap, scaled);
    else if (bitmap.PixelFormat() == ie1g)
        IEResampleTo_1g(bitmap, scaled, filter);
    else
        IEResampleTo(bitmap, scaled, filter);
    return scaled;
}

TIEBitmap PixelsOf(const TIEBitmap& bitmap)
{
    return IECopyOfArea(bitmap, TIEArea::Of(bitmap));
}

} // namespace

double IEHoughSkewAngle(const TIEBitmap& bitmap, int angleRange, double precision, const TIEProgressEvent& onProgress)
{
    const int tenths = IETrunc(precision * 10);
    if (bitmap.PixelFormat() != ie1g || tenths < 1 || tenths > 10 || angleRange < 0 || angleRange > 180)
        return 0;
    const int perDegree = IERound(10.0 / tenths), half = angleRange * perDegree / 2;
    const TDarkPixels dark = DarkPixels(bitmap);
    std::vector<int> strengths(size_t(2 * half));
    const TIEArea angles { 0, 0, IETrunc(double(bitmap.Width()) * bitmap.Height()), 2 * half }; // each sees the page
    IEForRows(angles, onProgress, [&](int i) {
        const int step = 90 * perDegree - half + i;
        strengths[size_t(i)] = StrongestLine(dark, bitmap.Width(), step * (RadiansPerDegree / perDegree));
    });
    const auto best = std::max_element(strengths.begin(), strengths.end());
    return best == strengths.end() || *best == 0 ? 0 : double(best - strengths.begin() - half) / perDegree;
}

double IESkewDetection(const TIEBitmap& bitmap, int resampleWidth, int angleRange, bool edgeDetect, double precision,
    const TIEProgressEvent& onProgress)
{
    if (bitmap.IsEmpty() || !bitmap.CheckFormat_Exception({ ie1g, ie24RGB }))
        return 0;
    const bool bits = bitmap.PixelFormat() == ie1g, scaled = resampleWidth > 0 && resampleWidth != bitmap.Width();
    const bool edges = edgeDetect || (!bits && !scaled);
    const TResampleFilter filter = bits && !edges ? rfNone : IEGlobalSettings().DefaultResampleFilter;
    TIEBitmap page = scaled ? ScaledToWidth(bitmap, resampleWidth, filter) : PixelsOf(bitmap);
    page.DitherMethod = ieThreshold;
    IECheckMemory(page.SetPixelFormat(edges ? ie24RGB : ie1g));
    if (edges)
        IEShenCastan(page, page, 7, 0.99, 0.9, 0, true);
    return IEHoughSkewAngle(page, angleRange, precision, onProgress);
}

double IESkewDetectionFine(const TIEBitmap& bitmap, int range, bool highAccuracy, double startingAngle,
    double resolution, const TIEProgressEvent& onProgress)
{
    if (bitmap.Width() < 2 || bitmap.Height() < 2 || !bitmap.CheckFormat_Exception(IEDensityFormats, 6060095))
        return 0;
    if (!(resolution > 0) || !std::isfinite(startingAngle))
        return startingAngle;
    const TIEBitmap page = highAccuracy
        ? PixelsOf(bitmap)
        : ScaledToWidth(bitmap, std::max(bitmap.Width() / 8, 256), IEGlobalSettings().DefaultResampleFilter);
    TProgressRec progress;
    progress.OnProgress = onProgress;
    const double half = range / 2.0;
    double bestOffset = 0;
    int best = 0;
    for (const double step : { -resolution, resolution })
        for (double offset = std::max(step, 0.0); std::abs(offset) < half; offset += step) {
            TIEBitmap turned = page;
            IERotateBitmap(turned, startingAngle + offset, false, {});
            if (const int energy = IERowStepEnergy(turned); energy > best) {
                best = energy;
                bestOffset = offset;
            }
            progress.Report(int((std::abs(offset) + (step > 0 ? half : 0)) / range * 100));
        }
    return startingAngle + bestOffset;
}
