#include "imaging/processing/artistic/Pixelize.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Mask.h"
#include "imaging/processing/pixels/Area.h"

#include <array>

namespace {

// The colours of one row of blocks, pixel by pixel from the area's left edge. Pixels count as far as they show.
std::vector<TRGB> BlockColors(const TIEBitmap& bitmap, const TIEArea& area, int top, int size)
{
    std::vector<std::array<int64_t, 4>> blocks(size_t((area.Width() + size - 1) / size));
    std::vector<uint8_t> alpha(size_t(bitmap.Width()));
    for (int y = top; y < std::min(top + size, bitmap.Height()); ++y) {
        bitmap.CopyAlphaRow(y, alpha.data());
        const TRGB* pixels = bitmap.Scanline<TRGB>(y);
        int x = area.x1;
        for (auto& [blue, green, red, all] : blocks)
            for (const int end = std::min(x + size, bitmap.Width()); x < end; ++x) {
                const int weight = alpha[size_t(x)];
                blue += pixels[x].b * weight, green += pixels[x].g * weight, red += pixels[x].r * weight, all += weight;
            }
    }
    std::vector<TRGB> colors;
    for (int x = area.x1; x < area.x2; ++x) {
        const auto [blue, green, red, all] = blocks[size_t((x - area.x1) / size)];
        const auto mean = [half = all / 2, all](int64_t sum) { return uint8_t((sum + half) / all); };
        colors.push_back(all == 0 ? bitmap.Scanline<TRGB>(top)[x] : TRGB { mean(blue), mean(green), mean(red) });
    }
    return colors;
}

void Paint(TIEBitmap& bitmap, const TIEMask* mask, int left, int y, const std::vector<TRGB>& colors)
{
    TRGB* pixels = bitmap.Scanline<TRGB>(y) + left;
    if (!mask || mask->IsEmpty()) {
        std::ranges::copy(colors, pixels);
        return;
    }
    for (size_t i = 0; i < colors.size(); ++i)
        if (mask->IsPointInside(left + int(i), y))
            pixels[i] = colors[i];
}

} // namespace

void IEPixelize(
    TIEBitmap& bitmap, const TIEMask* mask, int blockSize, const TIEArea& area, const TIEProgressEvent& onProgress)
{
    if (!bitmap.CheckFormat_Exception(ie24RGB, 6060132) || blockSize < 2)
        return;
    const TIEArea part = area.ClippedTo(bitmap);
    const int size = std::min(blockSize, std::max(bitmap.Width(), bitmap.Height()));
    IEForRows(part, onProgress, [&](int top) {
        if ((top - part.y1) % size != 0) // the thread that has a block's first row does all of them
            return;
        const std::vector<TRGB> colors = BlockColors(bitmap, part, top, size);
        for (int y = top; y < std::min(top + size, part.y2); ++y)
            Paint(bitmap, mask, part.x1, y, colors);
    });
}
