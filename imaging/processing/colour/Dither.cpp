#include "imaging/processing/colour/Dither.h"

#include "imaging/processing/colour/BlackAndWhite.h"
#include "imaging/processing/pixels/AlphaPlane.h"

#include <cmath>
#include <numeric>
#include <set>

namespace {

// The nearest entry by squared distance, the first among equals. Each small cube of the colour space learns, when it is
// first asked, which few entries can be the nearest to anything in it.
class TNearestEntry
{
public:
    explicit TNearestEntry(std::span<const TRGB> palette)
        : fPalette(palette)
    { }

    uint8_t operator()(TRGB color)
    {
        TCube& cube = fCubes[size_t((color.r / Side * Count + color.g / Side) * Count + color.b / Side)];
        if (cube.Size == 0)
            cube = FindCandidates(color);
        int best = INT32_MAX;
        for (const TRGBA entry : std::span(fCandidates).subspan(cube.First, cube.Size)) {
            const int b = entry.b - color.b, g = entry.g - color.g, r = entry.r - color.r;
            best = std::min(best, (b * b + g * g + r * r) << 8 | entry.a);
        }
        return uint8_t(best);
    }

private:
    static constexpr int Side = 4, Count = 256 / Side;
    struct TCube
    {
        uint32_t First, Size;
    };

    TCube FindCandidates(TRGB color)
    {
        // With an inset of Side - 1 the distance to the cube's nearest point, with 0 to its farthest.
        const auto distance = [color](TRGB entry, int inset) {
            const auto along = [inset](int level, int inside) {
                const int low = inside / Side * Side;
                const int gap = std::max(std::max(level - low, low + Side - 1 - level) - inset, 0);
                return gap * gap;
            };
            return along(entry.b, color.b) + along(entry.g, color.g) + along(entry.r, color.r);
        };
        int bound = INT32_MAX;
        for (const TRGB entry : fPalette)
            bound = std::min(bound, distance(entry, 0));
        const size_t first = fCandidates.size();
        for (size_t i = 0; i < fPalette.size(); ++i)
            if (distance(fPalette[i], Side - 1) <= bound)
                fCandidates.push_back({ fPalette[i].b, fPalette[i].g, fPalette[i].r, uint8_t(i) });
        return { uint32_t(first), uint32_t(fCandidates.size() - first) };
    }

    std::span<const TRGB> fPalette;
    std::vector<TCube> fCubes = std::vector<TCube>(Count * Count * Count);
    std::vector<TRGBA> fCandidates; // the fourth byte is the index
};

bool IsGray(std::span<const TRGB> palette)
{
    return std::ranges::all_of(palette, [](TRGB c) { return c.r == c.g && c.g == c.b; });
}

void ReadRow(const TIEBitmap& source, int y, bool asGray, TRGB* colors)
{
    source.CopyColorRow(y, colors);
    if (asGray)
        std::transform(colors, colors + source.Width(), colors, [gray = TIEGrayWeights()](TRGB color) {
            return TRGB { gray(color), gray(color), gray(color) };
        });
}

void DiffuseErrors(const TIEBitmap& source, std::span<const TRGB> palette, TIEBitmap& dest, TProgressRec& progress)
{
    TNearestEntry nearest(palette);
    const bool gray = IsGray(palette);
    const auto width = size_t(source.Width());
    std::vector<TRGB> row(width + 2), next(width + 2); // what falls off the ends lands in the spare pixels
    ReadRow(source, 0, gray, &next[1]);
    for (int y = 0; y < source.Height(); ++y) {
        row.swap(next);
        if (y + 1 < source.Height())
            ReadRow(source, y + 1, gray, &next[1]);
        uint8_t* indexes = dest.Scanline(y);
        for (TRGB *pixel = &row[1], *below = &next[1], *end = pixel + width; pixel != end; ++pixel, ++below) {
            const TRGB chosen = palette[*indexes++ = nearest(*pixel)];
            const int b = pixel->b - chosen.b, g = pixel->g - chosen.g, r = pixel->r - chosen.r;
            const auto pass = [=](TRGB& to, int sixteenths) {
                to = { IELimit255(to.b + b * sixteenths / 16), IELimit255(to.g + g * sixteenths / 16),
                    IELimit255(to.r + r * sixteenths / 16) };
            };
            pass(pixel[1], 7);
            pass(below[-1], 3);
            pass(below[0], 5);
            pass(below[1], 1);
        }
        progress.Step(y + 1);
    }
}

// A square of thresholds from -1/2 to 1/2.
struct TPattern
{
    int Size;
    std::vector<double> Thresholds;

    explicit TPattern(TIEDitherType type)
    {
        constexpr int Sizes[] = { 1, 4, 8, 16, 4, 8, 4, 8 };
        Size = Sizes[type];
        std::vector<int> cells(size_t(Size * Size));
        std::iota(cells.begin(), cells.end(), 0);
        std::ranges::stable_sort(cells, {}, [&](int cell) { return Turn(type, cell % Size, cell / Size); });
        Thresholds.resize(cells.size());
        for (size_t turn = 0; turn < cells.size(); ++turn)
            Thresholds[size_t(cells[turn])] = (double(turn) + 0.5) / double(cells.size()) - 0.5;
    }

    std::pair<double, double> Turn(TIEDitherType type, int x, int y) const
    {
        if (type < iedtSpiral4x4)
            return { IEBayerRank(x, y, Size), 0 };
        const auto around = [&](double centre) {
            const double dx = std::remainder(x + 0.5 - centre, Size), dy = std::remainder(y + 0.5 - centre, Size);
            return std::pair(dx * dx + dy * dy, std::atan2(dy, dx));
        };
        return type < iedtDualSpiral4x4 ? around(Size / 2.0) : std::min(around(Size / 2.0), around(0));
    }
};

// How far apart the palette's levels of a channel lie.
double Spacing(std::span<const TRGB> palette, uint8_t TRGB::*channel)
{
    std::set<int> levels;
    for (const TRGB color : palette)
        levels.insert(color.*channel);
    const double most = IsGray(palette) ? 256 : std::ceil(std::cbrt(palette.size())) + 1;
    return (*levels.rbegin() - *levels.begin()) / std::clamp(double(levels.size()) - 1, 1.0, most - 1);
}

void ApplyPattern(const TIEBitmap& source, std::span<const TRGB> palette, const TPattern& pattern, TIEBitmap& dest,
    const TIEProgressEvent& onProgress)
{
    const double b = Spacing(palette, &TRGB::b), g = Spacing(palette, &TRGB::g), r = Spacing(palette, &TRGB::r);
    std::vector<std::array<int, 3>> shifts;
    for (const double threshold : pattern.Thresholds)
        shifts.push_back({ int(threshold * b), int(threshold * g), int(threshold * r) });
    const bool gray = IsGray(palette);
    const int last = pattern.Size - 1;
    IEForStripes(TIEArea::Of(source), onProgress, [&](int first, int end, const TIERowDone& rowDone) {
        TNearestEntry nearest(palette);
        std::vector<TRGB> row(size_t(source.Width()));
        for (int y = first; y < end; ++y) {
            ReadRow(source, y, gray, row.data());
            for (int x = 0; x < source.Width(); ++x) {
                const TRGB c = row[size_t(x)];
                const auto& by = shifts[size_t((y & last) * pattern.Size + (x & last))];
                dest.Scanline(y)[x] =
                    nearest({ IELimit255(c.b + by[0]), IELimit255(c.g + by[1]), IELimit255(c.r + by[2]) });
            }
            rowDone(y);
        }
    });
}

} // namespace

TIEBitmap IEDither(
    const TIEBitmap& source, std::span<const TRGB> palette, TIEDitherType type, const TIEProgressEvent& onProgress)
{
    TIEBitmap dest = IEWorkBitmap(source.Width(), source.Height(), ie8p);
    if (dest.IsEmpty())
        return dest;
    dest.SetPalette(palette);
    if (type >= iedtErrorDiffusion) {
        TProgressRec progress;
        progress.OnProgress = onProgress;
        progress.Start(source.Height());
        DiffuseErrors(source, palette, dest, progress);
    } else {
        ApplyPattern(source, palette, TPattern(type), dest, onProgress);
    }
    IECarryAlpha(source, dest);
    return dest;
}
