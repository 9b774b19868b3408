#include "imaging/processing/analysis/SeparateObjects.h"

#include "imaging/bitmap/Mask.h"
#include "imaging/processing/analysis/Averages.h"
#include "imaging/processing/analysis/ChainCode.h"
#include "imaging/processing/pixels/PixelMaps.h"

namespace {

// With a frame of one pixel around the image.
template <typename IsObject> TIEMask MaskOf(const TIEBitmap& bitmap, IsObject isObject)
{
    TIEMask mask;
    if (!mask.AllocateBits(bitmap.Width() + 2, bitmap.Height() + 2, 8))
        IERaiseNoMemory();
    IEForRows(TIEArea::Of(bitmap), {}, [&](int y) {
        std::vector<TRGB> colors(size_t(bitmap.Width()));
        bitmap.CopyColorRow(y, colors.data());
        std::ranges::transform(
            colors, mask.Scanline(y + 1) + 1, [&](TRGB color) { return uint8_t(isObject(color) ? 255 : 0); });
    });
    mask.SyncRect();
    return mask;
}

TIEMask ObjectsOf(const TIEBitmap& bitmap, const std::optional<std::pair<TRGB, TRGB>>& background)
{
    constexpr int LightGray = 200;
    const TIEGrayWeights gray;
    if (bitmap.PixelFormat() == ie24RGB && background) {
        return MaskOf(bitmap, [from = background->first, to = background->second](TRGB c) {
            return c.r < from.r || c.r > to.r || c.g < from.g || c.g > to.g || c.b < from.b || c.b > to.b;
        });
    }
    const int threshold = bitmap.PixelFormat() == ie24RGB ? gray(IECalcAverageRGBAll(bitmap)) : LightGray;
    return MaskOf(bitmap, [=](TRGB color) { return gray(color) >= threshold; });
}

} // namespace

std::vector<QRect> IESeparateObjects(const TIEBitmap& bitmap, int quality, bool mergeCommonAreas, int minSize,
    std::optional<std::pair<TRGB, TRGB>> background)
{
    const auto takesIn = [&](const QRect& box, const QRect& other) {
        return mergeCommonAreas ? box.intersects(other) : box.contains(other);
    };
    const TIEMask mask = ObjectsOf(bitmap, background);
    const QRect whole(0, 0, mask.Width(), mask.Height());
    std::vector<QRect> boxes;
    for (const QPolygon& outline : IEMaskToPolygons(mask, whole, quality)) {
        const QRect box = outline.boundingRect();
        if (outline.size() <= 3 || box == whole)
            continue;
        const auto known = std::ranges::find_if(boxes, [&](const QRect& other) { return takesIn(box, other); });
        if (known == boxes.end())
            boxes.push_back(box);
        else
            *known |= box;
    }
    for (auto box = boxes.begin(); box != boxes.end();) {
        const auto later = std::find_if(box + 1, boxes.end(), [&](const QRect& other) { return takesIn(*box, other); });
        if (later == boxes.end()) {
            ++box;
        } else {
            *box |= *later;
            boxes.erase(later);
        }
    }
    std::erase_if(boxes, [&](const QRect& box) {
        return std::min(box.width(), box.height()) <= 2 || std::max(box.width(), box.height()) <= minSize;
    });
    for (QRect& box : boxes)
        box.adjust(0, 0, -2, -2);
    return boxes;
}
