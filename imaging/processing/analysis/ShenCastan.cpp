#include "imaging/processing/analysis/ShenCastan.h"

#include "imaging/bitmap/Rounding.h"
#include "imaging/processing/pixels/AlphaPlane.h"
#include "imaging/processing/pixels/Area.h"
#include "imaging/processing/pixels/BitRows.h"
#include "imaging/processing/pixels/GrayPlane.h"
#include "imaging/processing/pixels/PixelMaps.h"

#include <cmath>
#include <vector>

namespace {

constexpr int Outline = 25; // no window of the gradient reaches farther
constexpr int Border = Outline + 2;
constexpr int Stages = 6;

enum TMark : uint8_t { Unvisited = 0, Edge = 1, Dropped = 255 };

TIEArea Interior(const TIEBitmap& plane)
{
    return { Outline, Outline, plane.Width() - Outline, plane.Height() - Outline };
}

// The gray image inside a border in which it is mirrored, so that its sides are no edges.
TIEBitmap Embedded(const TIEBitmap& source)
{
    TIEBitmap copy;
    const TIEBitmap gray = IEGrayPlane(IEOnWhite(source, copy));
    const int width = gray.Width(), height = gray.Height();
    TIEBitmap result = IEWorkBitmap(width + 2 * Border, height + 2 * Border, ie8g);
    const auto mirrored = [](int at, int size) {
        const int there = ((at - Border) % (2 * size) + 2 * size) % (2 * size);
        return std::min(there, 2 * size - 1 - there);
    };
    IEForRows(TIEArea::Of(result), {}, [&](int y) {
        const uint8_t* in = gray.Scanline(mirrored(y, height));
        uint8_t* out = result.Scanline(y);
        std::copy_n(in, width, out + Border);
        for (const int border : { 0, Border + width })
            for (int x = border; x < border + Border; ++x)
                out[x] = in[mirrored(x, width)];
    });
    return result;
}

// The infinite symmetric exponential filter: one recursion forwards and one backwards, added up.
struct TExponentialFilter
{
    double b, b1 = (1 - b) / (1 + b), b2 = b * b1;

    float Causal(float sample, float before) const { return float(b1 * sample + b * before); }
    float AntiCausal(float sample, float after) const { return float(b2 * sample + b * after); }

    void Down(const TIEBitmap& gray, TIEBitmap& result, int firstColumn, int endColumn) const
    {
        const auto count = size_t(endColumn - firstColumn);
        std::vector<float> carried(count);
        for (int y = 0; y < gray.Height(); ++y) {
            const uint8_t* in = gray.Scanline(y) + firstColumn;
            float* out = result.Scanline<float>(y) + firstColumn;
            for (size_t x = 0; x < count; ++x)
                out[x] = carried[x] = Causal(in[x], carried[x]);
        }
        carried.assign(count, 0);
        for (int y = gray.Height() - 1; y >= 0; --y) {
            const uint8_t* in = gray.Scanline(y) + firstColumn;
            float* out = result.Scanline<float>(y) + firstColumn;
            for (size_t x = 0; x < count; ++x) {
                out[x] += carried[x];
                carried[x] = AntiCausal(in[x], carried[x]);
            }
        }
    }

    void Across(float* row, int width) const
    {
        const std::vector<float> in(row, row + width);
        float carried = 0;
        for (int x = 0; x < width; ++x)
            row[x] = carried = Causal(in[size_t(x)], carried);
        carried = 0;
        for (int x = width - 1; x >= 0; --x) {
            row[x] += carried;
            carried = AntiCausal(in[size_t(x)], carried);
        }
    }
};

TIEBitmap Smoothed(const TIEBitmap& gray, double smooth)
{
    TIEBitmap result = IEWorkBitmap(gray.Width(), gray.Height(), ie32f);
    const TExponentialFilter filter { smooth };
    const TIEArea columns { 0, 0, gray.Height(), gray.Width() };
    IEForStripes(columns, {}, [&](int first, int end, const TIERowDone&) { filter.Down(gray, result, first, end); });
    IEForRows(TIEArea::Of(result), {}, [&](int y) { filter.Across(result.Scanline<float>(y), result.Width()); });
    return result;
}

// The sign of the band-limited Laplacian: 1 where smoothing brightened the pixel.
TIEBitmap LaplacianSigns(const TIEBitmap& gray, const TIEBitmap& smoothed)
{
    TIEBitmap signs = IEWorkBitmap(gray.Width(), gray.Height(), ie8g);
    const TIEArea interior = Interior(gray);
    IEForRows(interior, {}, [&](int y) {
        const float* after = smoothed.Scanline<float>(y);
        std::transform(after + interior.x1, after + interior.x2, gray.Scanline(y) + interior.x1,
            signs.Scanline(y) + interior.x1, [](float level, uint8_t before) { return level > before; });
    });
    return signs;
}

bool IsZeroCrossing(const TIEBitmap& signs, const TIEBitmap& smoothed, int x, int y)
{
    const auto sign = [&](int dx, int dy) { return signs.Scanline(y + dy)[x + dx]; };
    const auto level = [&](int dx, int dy) { return smoothed.Scanline<float>(y + dy)[x + dx]; };
    if (!sign(0, 0))
        return false;
    for (const auto& [dx, dy] : { std::pair(0, 1), { 1, 0 }, { 0, -1 }, { -1, 0 } })
        if (!sign(dx, dy))
            return level(dx, dy) > level(-dx, -dy);
    return false;
}

// The difference between the mean levels on both sides of the crossing.
float AdaptiveGradient(const TIEBitmap& signs, const TIEBitmap& smoothed, int x, int y, int half)
{
    double sums[2] = {};
    int counts[2] = {};
    for (int row = y - half; row <= y + half; ++row) {
        const uint8_t* sign = signs.Scanline(row);
        const float* level = smoothed.Scanline<float>(row);
        for (int column = x - half; column <= x + half; ++column) {
            const int side = sign[column];
            sums[0] += level[column] * float(1 - side);
            sums[1] += level[column] * float(side);
            counts[0] += 1 - side;
            counts[1] += side;
        }
    }
    return float(sums[0] / std::max(counts[0], 1) - sums[1] / std::max(counts[1], 1));
}

TIEBitmap Gradients(const TIEBitmap& signs, const TIEBitmap& smoothed, int windowSize)
{
    TIEBitmap gradient = IEWorkBitmap(signs.Width(), signs.Height(), ie32f);
    const TIEArea interior = Interior(signs);
    const int half = std::min(windowSize / 2, Outline);
    IEForRows(interior, {}, [&](int y) {
        for (int x = interior.x1; x < interior.x2; ++x)
            if (IsZeroCrossing(signs, smoothed, x, y))
                gradient.Scanline<float>(y)[x] = AdaptiveGradient(signs, smoothed, x, y, half);
    });
    return gradient;
}

double HighThreshold(const TIEBitmap& gradient, double ratio)
{
    const TIEArea interior = Interior(gradient);
    const auto forEach = [&](const auto& take) {
        for (int y = interior.y1; y < interior.y2; ++y)
            std::for_each_n(gradient.Scanline<float>(y) + interior.x1, interior.Width(), take);
    };
    float lowest = 0, highest = 0;
    forEach([&](float value) {
        lowest = std::min(lowest, value);
        highest = std::max(highest, value);
    });
    const double scale = 256 / (double(highest) - lowest + 1);
    std::array<int64_t, 256> histogram = {};
    forEach([&](float value) { ++histogram[IELimit255(IETrunc(scale * (double(value) - lowest)))]; });

    const double wanted = std::trunc(gradient.Height() * ratio * gradient.Width());
    int bin = 255;
    for (int64_t sum = histogram[255]; double(sum) < wanted && --bin >= 0;)
        sum += histogram[size_t(bin)];
    return bin / scale + lowest;
}

// A chain never branches: it goes on with the first neighbour that is free, and ends where there is none.
void FollowChain(const TIEBitmap& gradient, TIEBitmap& marks, QPoint at, double low, int thinFactor)
{
    static constexpr QPoint Neighbours[] = { { 1, 0 }, { -1, 0 }, { 1, 1 }, { 0, 1 }, { -1, 1 }, { -1, -1 }, { 0, -1 },
        { 1, -1 } };
    const auto strength = [&](QPoint p) { return gradient.Scanline<float>(p.y())[p.x()]; };
    const auto mark = [&](QPoint p) -> uint8_t& { return marks.Scanline(p.y())[p.x()]; };
    const auto isFree = [&](QPoint step) { return strength(at + step) != 0 && mark(at + step) == Unvisited; };
    if (!isFree({}))
        return;
    for (int64_t depth = 0;; ++depth) {
        const QPoint* step = std::find_if(std::begin(Neighbours), std::end(Neighbours), isFree);
        const bool last = step == std::end(Neighbours);
        const bool thinned = !last && thinFactor > 0 && depth % thinFactor != 0;
        mark(at) = strength(at) > low && !thinned ? Edge : Dropped;
        if (last)
            return;
        at += *step;
    }
}

TIEBitmap EdgesAsBits(const TIEBitmap& marks)
{
    TIEBitmap result = IEWorkBitmap(marks.Width() - 2 * Border, marks.Height() - 2 * Border, ie1g);
    IEForRows(TIEArea::Of(result), {}, [&](int y) {
        const uint8_t* mark = marks.Scanline(y + Border) + Border;
        for (int x = 0; x < result.Width(); ++x)
            IESetBit(result.Scanline(y), size_t(x), x == 0 || y == result.Height() - 1 || mark[x] != Edge);
    });
    return result;
}

} // namespace

TIEBitmap IETraceEdges(const TIEBitmap& gradient, double high, double low, int thinFactor)
{
    TIEBitmap marks = IEWorkBitmap(gradient.Width(), gradient.Height(), ie8g);
    for (int y = 0; y < gradient.Height(); ++y) {
        const float* row = gradient.Scanline<float>(y);
        for (int x = 0; x < gradient.Width(); ++x)
            if (row[x] != 0 && row[x] > high)
                FollowChain(gradient, marks, { x, y }, low, thinFactor);
    }
    IEForRows(TIEArea::Of(marks), {},
        [&](int y) { std::replace(marks.Scanline(y), marks.Scanline(y) + marks.Width(), Dropped, Unvisited); });
    return marks;
}

void IEShenCastan(const TIEBitmap& source, TIEBitmap& dest, int windowSize, double ratio, double smooth, int thinFactor,
    bool doHysteresis, const TIEProgressEvent& onProgress)
{
    if (source.IsEmpty() || !source.CheckFormat_Exception(ie24RGB, 6060015))
        return;
    TProgressRec progress;
    progress.OnProgress = onProgress;
    int stage = 0;
    const auto done = [&](TIEBitmap result) {
        progress.Report(++stage * 100 / Stages);
        return result;
    };
    const TIEBitmap gray = done(Embedded(source));
    const TIEBitmap smoothed = done(Smoothed(gray, smooth));
    const TIEBitmap signs = done(LaplacianSigns(gray, smoothed));
    const TIEBitmap gradient = done(Gradients(signs, smoothed, windowSize));
    const double high = HighThreshold(gradient, ratio);
    const TIEBitmap marks = done(IETraceEdges(gradient, high, doHysteresis ? high / 2 : high, thinFactor));
    done(EdgesAsBits(marks)).SwitchTo(dest);
}
