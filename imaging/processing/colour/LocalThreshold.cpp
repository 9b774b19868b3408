#include "imaging/processing/colour/LocalThreshold.h"

#include "imaging/processing/pixels/AlphaPlane.h"
#include "imaging/processing/pixels/ColumnSums.h"
#include "imaging/processing/pixels/GrayPlane.h"
#include "imaging/processing/pixels/PixelMaps.h"

namespace {

// The windows along one row of a gray image.
struct TWindows
{
    const TIEBitmap& Gray;
    int Half, Top, Bottom; // the bottom row is excluded

    int Left(int x) const { return std::max(0, x - Half); }
    int Right(int x) const { return std::min(Gray.Width(), x + Half + 1); } // excluded
    int64_t Count(int x) const { return int64_t(Right(x) - Left(x)) * (Bottom - Top); }

    // Calls `change(column, +1 or -1)` for the columns that enter and leave, then `visit(x)`.
    template <typename Change, typename Visit> void Slide(const Change& change, const Visit& visit) const
    {
        const int width = Gray.Width(), half = Half;
        for (int column = 0; column < std::min(half, width); ++column)
            change(column, 1);
        for (int x = 0; x < width; ++x) {
            if (x + half < width)
                change(x + half, 1);
            if (x > half)
                change(x - half - 1, -1);
            visit(x);
        }
    }
};

void Means(const TWindows windows, const int32_t* columns, uint8_t* levels)
{
    int64_t sum = 0;
    windows.Slide([&](int column, int sign) { sum += sign * columns[column]; },
        [&](int x) { levels[x] = uint8_t(double(sum) / double(windows.Count(x))); });
}

void Medians(const TWindows windows, uint8_t* levels)
{
    std::array<int64_t, 256> counts = {};
    size_t median = 0;
    int64_t below = 0;
    windows.Slide(
        [&](int column, int sign) {
            for (int y = windows.Top; y < windows.Bottom; ++y) {
                const uint8_t level = windows.Gray.Scanline(y)[column];
                counts[level] += sign;
                below += sign * (level < median);
            }
        },
        [&](int x) {
            const int64_t rank = windows.Count(x) / 2;
            while (below > rank)
                below -= counts[--median];
            while (below + counts[median] <= rank)
                below += counts[median++];
            levels[x] = uint8_t(median);
        });
}

template <typename Choose> std::vector<uint8_t> Extremes(const TWindows windows, uint8_t start, Choose choose)
{
    const int width = windows.Gray.Width(), half = std::min(windows.Half, width);
    std::vector<uint8_t> columns(size_t(width + 2 * half), start), extremes(size_t(width), start);
    for (int y = windows.Top; y < windows.Bottom; ++y)
        std::transform(&columns[size_t(half)], &columns[size_t(half + width)], windows.Gray.Scanline(y),
            &columns[size_t(half)], choose);
    for (int shift = 0; shift <= 2 * half; ++shift)
        std::transform(extremes.begin(), extremes.end(), columns.begin() + shift, extremes.begin(), choose);
    return extremes;
}

void Midpoints(const TWindows& windows, uint8_t* levels)
{
    std::ranges::transform(Extremes(windows, 255, [](uint8_t a, uint8_t b) { return std::min(a, b); }),
        Extremes(windows, 0, [](uint8_t a, uint8_t b) { return std::max(a, b); }), levels,
        [](int lowest, int highest) { return uint8_t((lowest + highest) / 2); });
}

void SetBits(const uint8_t* gray, const uint8_t* around, int width, int offset, uint8_t* bits)
{
    for (int x = 0; x < width; ++x)
        bits[x >> 3] |= uint8_t((around[x] - gray[x] <= offset) << (7 - (x & 7)));
}

} // namespace

void IEConvertToBWLocalThreshold(const TIEBitmap& source, TIEBitmap& dest, int winSize, TIEThreshMode mode, int offset,
    bool allowAlpha, const TIEProgressEvent& onProgress)
{
    const int width = source.Width(), height = source.Height();
    if (source.IsEmpty())
        return;
    TIEBitmap copy;
    const TIEBitmap gray = IEGrayPlane(IEOnWhite(source, copy));
    TIEBitmap result = IEWorkBitmap(width, height, ie1g);
    const int half = std::clamp(winSize / 2, 1, std::max(width, height));
    IEForStripes(TIEArea::Of(gray), onProgress, [&](int first, int end, const TIERowDone& rowDone) {
        TIEColumnSums columns(gray);
        std::vector<uint8_t> around(static_cast<size_t>(width));
        for (int y = first; y < end; ++y) {
            const TWindows windows = { gray, half, std::max(0, y - half), std::min(height, y + half + 1) };
            if (mode == ietMean)
                Means(windows, columns.Of(windows.Top, windows.Bottom), around.data());
            else if (mode == ietMedian)
                Medians(windows, around.data());
            else
                Midpoints(windows, around.data());
            SetBits(gray.Scanline(y), around.data(), width, offset, result.Scanline(y));
            rowDone(y);
        }
    });
    if (allowAlpha)
        IECarryAlpha(source, result);
    dest.AssignEx(result);
}
