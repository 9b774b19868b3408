#include "imaging/processing/pixels/UnevenBlocks.h"

#include "imaging/processing/pixels/PixelMaps.h"
#include "imaging/processing/pixels/Stages.h"

#include <vector>

namespace {

struct TBlock
{
    TIEArea Place, Around;
    TIEBitmap Part;

    TIEArea PlaceInPart() const
    {
        return { Place.x1 - Around.x1, Place.y1 - Around.y1, Place.x2 - Around.x1, Place.y2 - Around.y1 };
    }
};

bool IsEven(const TIEBitmap& bitmap, const TIEArea& area)
{
    const bool inPixels = bitmap.PixelFormat() == ie32RGB;
    const TIEBitmap& plane = inPixels ? bitmap : *bitmap.AlphaChannelOpt();
    const int step = inPixels ? 4 : 1, first = area.x1 * step + step - 1;
    const uint8_t level = plane.Scanline(area.y1)[first];
    uint8_t differences = 0;
    for (int y = area.y1; y < area.y2 && differences == 0; ++y) {
        const uint8_t* alpha = plane.Scanline(y) + first;
        for (int i = 0; i < area.Width() * step; i += step)
            differences |= alpha[i] ^ level;
    }
    return differences == 0;
}

// Hidden pixels stay as they were mixed.
void PutBack(TIEBitmap& bitmap, const TBlock& block)
{
    const int step = bitmap.BitCount() / 8, width = block.Place.Width();
    const TIEArea place = block.PlaceInPart();
    std::vector<uint8_t> alpha(size_t(block.Part.Width()));
    for (int y = 0; y < block.Place.Height(); ++y) {
        block.Part.CopyAlphaRow(place.y1 + y, alpha.data());
        const uint8_t* in = block.Part.Scanline(place.y1 + y) + place.x1 * step;
        uint8_t* out = bitmap.Scanline(block.Place.y1 + y) + block.Place.x1 * step;
        for (int i = 0; i < width * step; ++i)
            if (i % step == 3 || alpha[size_t(place.x1 + i / step)] > 0)
                out[i] = in[i];
    }
}

} // namespace

void IEMixByAlpha(TIEBitmap& bitmap, const TIEArea& area, const TIEArea& seen, TIEReach reach,
    const TIEProgressEvent& onProgress, const std::function<void(TIEBitmap& part, const TIEArea& block)>& weigh,
    const std::function<void(const TIEProgressEvent&)>& mix)
{
    if (!bitmap.HasAlphaChannel(true))
        return mix(onProgress);
    constexpr int Smallest = 64;
    const int side = std::max({ Smallest, 2 * reach.X, 2 * reach.Y });
    std::vector<TBlock> blocks;
    for (int y = area.y1; y < area.y2; y += side)
        for (int x = area.x1; x < area.x2; x += side) {
            const TIEArea place = { x, y, std::min(x + side, area.x2), std::min(y + side, area.y2) };
            const TIEArea around = { std::max(place.x1 - reach.X, seen.x1), std::max(place.y1 - reach.Y, seen.y1),
                std::min(place.x2 + reach.X, seen.x2), std::min(place.y2 + reach.Y, seen.y2) };
            if (!IsEven(bitmap, around))
                blocks.push_back({ place, around, {} });
        }
    TIEStages stages(onProgress);
    const TIEArea work = { 0, 0, side * side, int(blocks.size()) }; // a block a row
    IEForRows(work, stages.Between(0, 50), [&](int i) {
        TBlock& block = blocks[size_t(i)];
        block.Part = IECopyOfArea(bitmap, block.Around, true);
        weigh(block.Part, block.PlaceInPart());
    });
    mix(stages.Between(50, 100));
    IEForRows(work, {}, [&](int i) { PutBack(bitmap, blocks[size_t(i)]); });
}
