#include "imaging/processing/artistic/Pixelize.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Mask.h"
#include "imaging/processing/pixels/ColumnSums.h"

namespace {

// The colours of one row of blocks, pixel by pixel from the area's left edge.
std::vector<TRGB> BlockColors(const TIEBitmap& bitmap, const TIEArea& area, int top, int size)
{
    const int rows = std::min(size, bitmap.Height() - top);
    TIEColumnSums sums(bitmap);
    const int32_t* columns = sums.Of(top, top + rows);
    std::vector<TRGB> colors;
    for (int left = area.x1; left < area.x2; left += size) {
        const int width = std::min(size, bitmap.Width() - left);
        const auto mean = [&](int channel) {
            int64_t sum = 0;
            for (int x = left; x < left + width; ++x)
                sum += columns[3 * x + channel];
            return uint8_t(sum / (int64_t(width) * rows));
        };
        colors.insert(colors.end(), size_t(std::min(width, area.x2 - left)), { mean(0), mean(1), mean(2) });
    }
    return colors;
}

// The same for a picture with transparency, whose pixels count as far as they show.
std::vector<TRGB> VisibleBlockColors(const TIEBitmap& bitmap, const TIEArea& area, int top, int size)
{
    const size_t blocks = size_t((area.Width() + size - 1) / size);
    std::vector<std::array<int64_t, 4>> sums(blocks);
    std::vector<uint8_t> alpha(size_t(bitmap.Width()));
    for (int y = top; y < std::min(top + size, bitmap.Height()); ++y) {
        bitmap.CopyAlphaRow(y, alpha.data());
        for (int x = area.x1; x < std::min(area.x1 + int(blocks) * size, bitmap.Width()); ++x) {
            const TRGB color = bitmap.Scanline<TRGB>(y)[x];
            const int weight = alpha[size_t(x)];
            auto& [blue, green, red, all] = sums[size_t((x - area.x1) / size)];
            blue += color.b * weight, green += color.g * weight, red += color.r * weight, all += weight;
        }
    }
    std::vector<TRGB> colors;
    for (int x = area.x1; x < area.x2; ++x) {
        const auto [blue, green, red, all] = sums[size_t((x - area.x1) / size)];
        colors.push_back(all == 0 ? bitmap.Scanline<TRGB>(top)[x]
                                  : TRGB { uint8_t(blue / all), uint8_t(green / all), uint8_t(red / all) });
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
    const auto colorsOf = bitmap.HasAlphaChannel(true) ? VisibleBlockColors : BlockColors;
    IEForRows(part, onProgress, [&](int top) {
        if ((top - part.y1) % size != 0) // the thread that has a block's first row does all of them
            return;
        const std::vector<TRGB> colors = colorsOf(bitmap, part, top, size);
        for (int y = top; y < std::min(top + size, part.y2); ++y)
            Paint(bitmap, mask, part.x1, y, colors);
    });
}
