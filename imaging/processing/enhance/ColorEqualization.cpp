#include "imaging/processing/enhance/ColorEqualization.h"

#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/bitmap/Rounding.h"
#include "imaging/bitmap/ThreadPool.h"
#include "imaging/processing/pixels/Plane.h"
#include "imaging/processing/pixels/Stages.h"
#include "imaging/processing/resample/Resample.h"

#include <cmath>
#include <numbers>

namespace {

// Compares a pixel of the small copy with all of them.
class TComparison
{
public:
    TComparison(const TIEBitmap& small, int slope, int cut)
        : fSmall(small)
        , fNearness(small.Width(), small.Height())
    {
        constexpr float DistanceFromItself = 1000000;
        for (int dy = 0; dy < small.Height(); ++dy)
            for (int dx = 0; dx < small.Width(); ++dx)
                fNearness[dy][dx] = 1.0 / (dx || dy ? float(std::hypot(dx, dy)) : DistanceFromItself);
        const double rise = std::tan(slope * std::numbers::pi / 180), limit = cut / 100.0 * rise * 255;
        for (size_t i = 0; i < fContrasts.size(); ++i)
            fContrasts[i] = std::max(-limit, std::min((double(i) - 255) * rise, limit));
    }

    // From -1, darker than all, to 1.
    float Standing(int x, int y, int channel) const
    {
        const double* contrastTo = &fContrasts[size_t(255 + fSmall.Scanline(y)[x * 3 + channel])];
        double sum = 0, weights = 0, largest = 0;
        for (int v = 0; v < fSmall.Height(); ++v) {
            const uint8_t* levels = fSmall.Scanline(v) + channel;
            const double* nearness = fNearness[std::abs(v - y)];
            for (int u = 0; u < fSmall.Width(); ++u) {
                const double contrast = contrastTo[-levels[u * 3]], weight = nearness[std::abs(u - x)];
                sum += contrast * weight;
                weights += weight;
                largest = std::max(largest, std::abs(contrast));
            }
        }
        return largest > 0 ? float(sum / (largest * weights)) : 0;
    }

private:
    const TIEBitmap& fSmall;
    TIEPlane<double> fNearness;
    std::array<double, 511> fContrasts; // by the difference of two levels + 255
};

struct TEqualized
{
    TIEBitmap Before, After;
    std::array<bool, 3> IsFlat = {};
};

void Equalize(TEqualized& copy, int slope, int cut, const TIEProgressEvent& onProgress)
{
    const int width = copy.Before.Width(), height = copy.Before.Height();
    const TComparison comparison(copy.Before, slope, cut);
    TIEPlane<float> standings(width, 3 * height); // one channel below the other
    const int64_t pixels = std::min<int64_t>(int64_t(width) * height, 1 << 30);
    TIEThreadPool::RunStripes(
        3 * height, IEGlobalSettings().ImageProcThreads(pixels * pixels), [&](int first, int end, int stripe) {
            for (int row = first; row < end; ++row) {
                for (int x = 0; x < width; ++x) {
                    TIEThreadPool::EndIfStopped(); // a row of a large copy takes a second
                    standings[row][x] = comparison.Standing(x, row % height, row / height);
                }
                if (stripe == 0)
                    onProgress(row * 100 / end);
            }
        });
    copy.After = IEWorkBitmap(width, height, ie24RGB);
    for (int c = 0; c < 3; ++c) {
        const auto [lowest, highest] = std::minmax_element(standings[c * height], standings[(c + 1) * height]);
        copy.IsFlat[size_t(c)] = *lowest == *highest;
        const double scale = *lowest == *highest ? 0 : 255 / (double(*highest) - *lowest);
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x)
                copy.After.Scanline(y)[x * 3 + c] =
                    IELimit255(IERound((double(standings[c * height + y][x]) - *lowest) * scale));
    }
}

// The levels that occur in the window go where they went in the copy, on the average; those between them lie on
// straight lines.
TIELevelTable CurveOf(const TEqualized& copy, const TIEArea& window, int channel)
{
    if (copy.IsFlat[size_t(channel)])
        return IEMakeLevelTable([](int level) { return level; });
    constexpr int Unknown = -1;
    std::array<int, 256> known, counts = {};
    known.fill(Unknown);
    known.front() = 0;
    known.back() = 255;
    for (int y = window.y1; y < window.y2; ++y)
        for (int x = window.x1; x < window.x2; ++x) {
            const uint8_t level = copy.Before.Scanline(y)[x * 3 + channel];
            known[level] = copy.After.Scanline(y)[x * 3 + channel] + (counts[level]++ > 0 ? known[level] : 0);
        }
    for (size_t level = 0; level < known.size(); ++level)
        known[level] /= std::max(counts[level], 1);
    TIELevelTable curve;
    for (size_t lower = 0, upper = 1; upper < 256; ++upper) {
        if (known[upper] == Unknown)
            continue;
        for (size_t level = lower; level <= upper; ++level)
            curve[level] = IELimit255(
                IERound((known[upper] - known[lower]) * double(level - lower) / double(upper - lower) + known[lower]));
        lower = upper;
    }
    return curve;
}

void CarryBack(TIEBitmap& bitmap, const TEqualized& copy, int neighbour, const TIEProgressEvent& onProgress)
{
    const int width = bitmap.Width(), columns = copy.Before.Width();
    const double scale = double(width) / columns;
    std::vector<int> cellOf;
    for (int x = 0; x < width; ++x)
        cellOf.push_back(std::min(int((x + 0.5) / scale), columns - 1));
    IEForStripes(TIEArea::Of(bitmap), onProgress, [&](int first, int end, const TIERowDone& rowDone) {
        std::vector<std::array<TIELevelTable, 3>> curves(static_cast<size_t>(columns));
        for (int y = first; y < end; ++y) {
            const int row = int(y / scale);
            for (int cell = 0; cell < columns && (y == first || row != int((y - 1) / scale)); ++cell) {
                const TIEArea window =
                    TIEArea { cell - neighbour, row - 1, cell + neighbour + 1, row + 2 }.ClippedTo(copy.Before);
                curves[size_t(cell)] = { CurveOf(copy, window, 0), CurveOf(copy, window, 1), CurveOf(copy, window, 2) };
            }
            TRGB* pixel = bitmap.Scanline<TRGB>(y);
            for (const int cell : cellOf) {
                const auto& [blue, green, red] = curves[size_t(cell)];
                *pixel = { blue[pixel->b], green[pixel->g], red[pixel->r] };
                ++pixel;
            }
            rowDone(y);
        }
    });
}

} // namespace

void IEEqualizeColors(
    TIEBitmap& bitmap, int subsampledSize, int slope, int cut, int neighbour, const TIEProgressEvent& onProgress)
{
    if (!bitmap.CheckFormat_Exception(ie24RGB, 6060109) || bitmap.IsEmpty())
        return;
    const int step = std::max(1, bitmap.Width() / std::max(1, subsampledSize));
    TEqualized copy;
    copy.Before = IEWorkBitmap(bitmap.Width() / step, std::max(1, bitmap.Height() / step), ie24RGB);
    IEResampleTo(bitmap, copy.Before, rfFastLinear);
    TIEStages stages(onProgress);
    Equalize(copy, slope, cut, stages.Between(0, 50));
    CarryBack(bitmap, copy, std::clamp(neighbour, 0, copy.Before.Width()), stages.Between(50, 100));
}
