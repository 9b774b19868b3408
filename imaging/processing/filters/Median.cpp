// Many windows side by side are worked at once, in loops without branches over planes of single channels. For the
// windows that people use, that is several times as fast as a running histogram.
#include "imaging/processing/filters/Median.h"

#include "imaging/bitmap/HueModels.h"
#include "imaging/processing/pixels/PixelMaps.h"

namespace {

constexpr int Lanes = 128;
template <typename T> using TLanes = std::array<T, Lanes>;
using TLevels = TLanes<uint8_t>;
using TColors = std::array<TLevels, 3>;

enum TPlane { Blue, Green, Red, Luma, PlaneCount };

// Each row of the area as four rows, with room to read a whole set of lanes from any pixel on.
TIEBitmap SplitIntoPlanes(const TIEBitmap& bitmap, const TIEArea& area)
{
    TIEBitmap planes = IEWorkBitmap(area.Width() + Lanes, area.Height() * PlaneCount, ie8g);
    IEForRows(area, {}, [&](int y) {
        const auto fill = [&](TPlane plane, auto level) {
            IERunVectorised([level, pixels = bitmap.Scanline<TRGB>(y) + area.x1, width = area.Width(),
                                out = planes.Scanline((y - area.y1) * PlaneCount + plane)] {
                for (int x = 0; x < width; ++x)
                    out[x] = level(pixels[x].b, pixels[x].g, pixels[x].r);
            });
        };
        fill(Blue, [](uint8_t b, uint8_t, uint8_t) { return b; });
        fill(Green, [](uint8_t, uint8_t g, uint8_t) { return g; });
        fill(Red, [](uint8_t, uint8_t, uint8_t r) { return r; });
        fill(Luma, [](uint8_t b, uint8_t g, uint8_t r) { return uint8_t((54 * r + 182 * g + 20 * b) >> 8); });
    });
    return planes;
}

// What follows from the options.
struct TRule
{
    TIEMedFilType Type;
    int Size; // of the window, as the ranks see it: an even side is really one longer
    int LowRank, HighRank, Threshold;
    double Weight = 0, Scale = 0, Brightness;

    explicit TRule(const TIEMedianOptions& options)
        : Type(options.Type)
        , Size(options.WindowX * options.WindowY)
        , Threshold(IETrunc(options.Threshold * 2.56))
        , Brightness((options.Brightness - 50.0) * 5.1)
    {
        const double narrowing = (options.Threshold - 50.0) * 0.02;
        const int quarter = Size / 4;
        LowRank = IETrunc(double(quarter) - IETrunc(narrowing * quarter));
        HighRank = IETrunc(3.0 * quarter + IETrunc(narrowing * LowRank));
        if (Type == mfSharpen) {
            Weight = (6.36 - (options.Multiplier * 0.04 + 1)) * (Size - 1) + 1;
            Scale = 1 / (Weight - Size);
        } else if (Type == mfEdgeExtract) {
            Weight = Size;
            Scale = options.Contrast * 0.5 / (Size - 1);
        }
    }

    uint8_t Contrasted(int level, int around) const
    {
        return uint8_t(int(IEWithin((level * Weight - double(around) * Size) * Scale + Brightness, 0.0, 255.0)));
    }
};

// The windows around a set of lanes. `Count` holds the number of a window's pixels, `Sum` that of their levels.
template <typename Count, typename Sum> class TWindows
{
public:
    TWindows(const uint8_t* centre, ptrdiff_t planeStep, std::span<const ptrdiff_t> neighbours, const TRule& rule)
        : fCentre(centre)
        , fPlaneStep(planeStep)
        , fNeighbours(neighbours)
        , fRule(rule)
    { }

    TColors Filtered() const
    {
        return fRule.Type == mfMedianFilter ? Smoothed() : fRule.Type == mfSharpen ? Sharpened() : Edges();
    }

private:
    const uint8_t* Plane(size_t plane, ptrdiff_t neighbour = 0) const
    {
        return fCentre + ptrdiff_t(plane) * fPlaneStep + neighbour;
    }

    static uint8_t Difference(uint8_t a, uint8_t b) { return uint8_t(IEHigher(a, b) - IELower(a, b)); }

    // The highest luma that has no more than `rank` pixels below it, found bit by bit.
    TLevels Quantile(int rank) const
    {
        TLevels level = {};
        const auto most = Count(std::min<int64_t>(rank, std::ssize(fNeighbours) + 1));
        for (int bit = 128; bit > 0 && rank >= 0; bit /= 2) {
            TLevels tried;
            TLanes<Count> below;
            const uint8_t* own = Plane(Luma);
            for (size_t i = 0; i < Lanes; ++i) {
                tried[i] = uint8_t(level[i] | bit);
                below[i] = own[i] < tried[i];
            }
            for (const ptrdiff_t neighbour : fNeighbours) {
                const uint8_t* luma = Plane(Luma, neighbour);
                for (size_t i = 0; i < Lanes; ++i)
                    below[i] = Count(below[i] + (luma[i] < tried[i]));
            }
            for (size_t i = 0; i < Lanes; ++i)
                level[i] = uint8_t(tried[i] ^ (uint8_t(-(below[i] > most)) & bit));
        }
        return level;
    }

    TLevels Mean(size_t plane) const
    {
        TLanes<Sum> sum = {};
        for (const ptrdiff_t neighbour : fNeighbours) {
            const uint8_t* levels = Plane(plane, neighbour);
            for (size_t i = 0; i < Lanes; ++i)
                sum[i] = Sum(sum[i] + levels[i]);
        }
        TLevels mean;
        const auto others = float(fRule.Size - 1);
        for (size_t i = 0; i < Lanes; ++i)
            mean[i] = uint8_t(IELower(int(float(sum[i]) / others + 0.5F), 255));
        return mean;
    }

    // The first of the neighbours that are nearest to their mean.
    TColors Typical() const
    {
        const TColors mean = { Mean(Blue), Mean(Green), Mean(Red) };
        TColors best = {};
        TLanes<int16_t> least;
        least.fill(INT16_MAX);
        for (const ptrdiff_t neighbour : fNeighbours) {
            const uint8_t *b = Plane(Blue, neighbour), *g = Plane(Green, neighbour), *r = Plane(Red, neighbour);
            TLevels nearer;
            for (size_t i = 0; i < Lanes; ++i) {
                const auto distance = int16_t(Difference(b[i], mean[Blue][i]) + Difference(g[i], mean[Green][i])
                    + Difference(r[i], mean[Red][i]));
                nearer[i] = distance < least[i] ? 255 : 0;
                least[i] = IELower(least[i], distance);
            }
            Take(best, neighbour, nearer);
        }
        return best;
    }

    void Take(TColors& colors, ptrdiff_t neighbour, const TLevels& where) const
    {
        for (size_t plane = Blue; plane <= Red; ++plane) {
            const uint8_t* levels = Plane(plane, neighbour);
            for (size_t i = 0; i < Lanes; ++i)
                colors[plane][i] = uint8_t((levels[i] & where[i]) | (colors[plane][i] & ~where[i]));
        }
    }

    TColors Smoothed() const
    {
        TColors colors = Typical();
        if (fRule.Threshold == 0)
            return colors;
        const TLevels low = Quantile(fRule.LowRank), median = Quantile(fRule.Size / 2), high = Quantile(fRule.HighRank);
        const uint8_t *b = Plane(Blue), *g = Plane(Green), *r = Plane(Red);
        TLevels ordinary;
        for (size_t i = 0; i < Lanes; ++i) {
            const uint8_t farthest = IEHigher(
                Difference(b[i], median[i]), IEHigher(Difference(g[i], median[i]), Difference(r[i], median[i])));
            ordinary[i] = farthest < high[i] - low[i] ? 255 : 0;
        }
        Take(colors, 0, ordinary);
        return colors;
    }

    TColors Sharpened() const
    {
        TColors colors = Typical();
        for (size_t plane = Blue; plane <= Red; ++plane) {
            const uint8_t* own = Plane(plane);
            for (size_t i = 0; i < Lanes; ++i)
                colors[plane][i] = fRule.Contrasted(own[i], colors[plane][i]);
        }
        return colors;
    }

    TColors Edges() const
    {
        TLevels levels = Quantile(fRule.Size / 2);
        const uint8_t* green = Plane(Green);
        for (size_t i = 0; i < Lanes; ++i)
            levels[i] = 255 - fRule.Contrasted(green[i], levels[i]) < fRule.Threshold ? 0 : 255;
        return { levels, levels, levels };
    }

    const uint8_t* fCentre;
    ptrdiff_t fPlaneStep;
    std::span<const ptrdiff_t> fNeighbours;
    TRule fRule;
};

template <typename Windows>
void FilterInside(TIEBitmap& bitmap, const TIEArea& area, const TIEArea& inside, const TIEBitmap& planes,
    const TRule& rule, const TIEProgressEvent& onProgress)
{
    const int reachX = inside.x1 - area.x1, reachY = inside.y1 - area.y1;
    const auto planeStep = ptrdiff_t(planes.RowLen());
    std::vector<ptrdiff_t> neighbours;
    for (int dy = -reachY; dy <= reachY; ++dy)
        for (int dx = -reachX; dx <= reachX; ++dx)
            if (dx != 0 || dy != 0)
                neighbours.push_back(dy * PlaneCount * planeStep + dx);
    IEForRows(inside, onProgress, [&](int y) {
        IERunVectorised([&] {
            for (int x = inside.x1; x < inside.x2; x += Lanes) {
                const uint8_t* centre = planes.Scanline((y - area.y1) * PlaneCount) + (x - area.x1);
                const TColors colors = Windows(centre, planeStep, neighbours, rule).Filtered();
                TRGB* out = bitmap.Scanline<TRGB>(y) + x;
                for (size_t i = 0, count = size_t(std::min(Lanes, inside.x2 - x)); i < count; ++i)
                    out[i] = { colors[Blue][i], colors[Green][i], colors[Red][i] };
            }
        });
    });
}

} // namespace

void IEMedianFilter(
    TIEBitmap& bitmap, const TIEArea& area, const TIEMedianOptions& options, const TIEProgressEvent& onProgress)
{
    constexpr int LargestWindow = 1 << 22; // pixels; beyond it the sums overflow
    constexpr int EndlessMultiplier = 109; // sharpens by a division by zero
    const TIEArea part = area.ClippedTo(bitmap);
    const int64_t size = int64_t(options.WindowX) * options.WindowY;
    if (part.IsEmpty() || !bitmap.CheckFormat_Exception({ ie24RGB }) || options.WindowX < 1 || size < 2
        || size > LargestWindow || (options.Type == mfSharpen && options.Multiplier == EndlessMultiplier))
        return;
    const int reachX = options.WindowX / 2, reachY = options.WindowY / 2;
    const TIEArea inside = { part.x1 + reachX, part.y1 + reachY, part.x2 - reachX, part.y2 - reachY };
    const TIEBitmap planes = inside.IsEmpty() ? TIEBitmap() : SplitIntoPlanes(bitmap, part);
    if (options.Type == mfEdgeExtract)
        bitmap.FillRect(part.x1, part.y1, part.x2 - 1, part.y2 - 1, clWhite);
    if (inside.IsEmpty())
        return;
    const bool small = (2 * reachX + 1) * (2 * reachY + 1) <= UINT8_MAX;
    const auto filter = small ? FilterInside<TWindows<uint8_t, uint16_t>> : FilterInside<TWindows<int, int>>;
    filter(bitmap, part, inside, planes, TRule(options), onProgress);
}
