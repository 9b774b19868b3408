#include "imaging/processing/analysis/ColorCounts.h"

#include "imaging/bitmap/ColorModels.h"
#include "imaging/processing/analysis/Histogram.h"
#include "imaging/processing/pixels/AlphaPlane.h"

namespace {

// Counters for every colour. They lie in small cubes of the colour space, of which a picture needs few.
class TColorCounts
{
public:
    TColorCounts(const TIEBitmap& bitmap, const TIEArea& area, int enough = INT_MAX)
    {
        const TIEVisible visible(bitmap);
        for (int y = area.y1; y < area.y2 && int(fColors.size()) < enough; ++y)
            visible.ForRuns(y, area.x1, area.x2, [&](int first, int end) {
                if (bitmap.PixelFormat() == ie24RGB)
                    Count(bitmap.Scanline<TRGB>(y) + first, end - first);
                else
                    Count(bitmap.Scanline<TRGBA>(y) + first, end - first);
            });
    }

    const std::vector<TRGB>& Colors() const { return fColors; } // in order of appearance

    uint32_t& CountOf(TRGB color)
    {
        std::unique_ptr<TCube>& cube = fCubes[size_t((color.r >> 4) << 8 | (color.g >> 4) << 4 | color.b >> 4)];
        if (!cube)
            cube = std::make_unique<TCube>();
        return (*cube)[size_t((color.r & 15) << 8 | (color.g & 15) << 4 | (color.b & 15))];
    }

private:
    template <typename Pixel> void Count(const Pixel* pixels, int count)
    {
        for (int x = 0; x < count; ++x) {
            const TRGB color = { pixels[x].b, pixels[x].g, pixels[x].r };
            if (CountOf(color)++ == 0)
                fColors.push_back(color);
        }
    }

    using TCube = std::array<uint32_t, 4096>;
    std::vector<std::unique_ptr<TCube>> fCubes { 4096 };
    std::vector<TRGB> fColors;
};

bool IsExcluded(TRGB color, const TIEExcludedColors& excluded)
{
    const double lightness = IEColorLightness(color);
    return (excluded.LighterThan != -1 && lightness > excluded.LighterThan) || lightness < excluded.DarkerThan
        || std::ranges::count(excluded.Colors, TRGB2TColor(color)) > 0;
}

} // namespace

int IECountColors(const TIEBitmap& bitmap, const TIEArea& area, int enough)
{
    const TIEArea part = area.ClippedTo(bitmap);
    if (part.IsEmpty() || !bitmap.CheckFormat_Exception({ ie1g, ie24RGB, ie32RGB }))
        return 0;
    if (bitmap.PixelFormat() == ie1g)
        return 256 - int(std::ranges::count(IEGetGrayHistogram(bitmap, part), 0));
    return int(TColorCounts(bitmap, part, enough).Colors().size());
}

double IETransparentShare(const TIEBitmap& bitmap, int maxAlpha)
{
    if (!bitmap.HasAlphaChannel())
        return 0;
    std::vector<uint8_t> alpha(size_t(bitmap.Width()));
    int64_t count = 0;
    for (int y = 0; y < bitmap.Height(); ++y) {
        bitmap.CopyAlphaRow(y, alpha.data());
        count += std::ranges::count_if(alpha, [maxAlpha](int value) { return value <= maxAlpha; });
    }
    return double(count) / (double(bitmap.Width()) * bitmap.Height()) * 100;
}

std::vector<TIEDominantColor> IEGetDominantColors(
    const TIEBitmap& bitmap, const TIEArea& area, int count, const TIEExcludedColors& excluded)
{
    const TIEArea part = IEAreaOrWhole(bitmap, area);
    if (part.IsEmpty() || !bitmap.CheckFormat_Exception({ ie1g, ie24RGB, ie32RGB }))
        return {};
    const auto share = [&](int64_t pixels) { return double(pixels) * 100 / (double(part.Width()) * part.Height()); };
    if (bitmap.PixelFormat() == ie1g) {
        const TIEGrayHistogram levels = IEGetGrayHistogram(bitmap, part);
        return { { levels[1] < levels[0] ? clBlack : clWhite, share(std::max(levels[0], levels[1])) } };
    }

    // Among equal counts the lowest remainder of the colour's number wins, and then the one that appeared last.
    constexpr int TieModulus = 262143;
    TColorCounts counts(bitmap, part);
    std::vector<std::tuple<int64_t, int, int>> ranking;
    for (int i = 0; i < int(counts.Colors().size()); ++i) {
        const TRGB color = counts.Colors()[size_t(i)];
        if (!IsExcluded(color, excluded))
            ranking.emplace_back(
                -int64_t(counts.CountOf(color)), (color.r << 16 | color.g << 8 | color.b) % TieModulus, -i);
    }
    const auto end = ranking.begin() + std::clamp(count, 0, int(ranking.size()));
    std::partial_sort(ranking.begin(), end, ranking.end());
    std::vector<TIEDominantColor> dominant;
    for (const auto& [pixels, remainder, index] : std::span(ranking.begin(), end))
        dominant.push_back({ TRGB2TColor(counts.Colors()[size_t(-index)]), share(-pixels) });
    return dominant;
}
