#include "imaging/view/SelectedPixels.h"

#include "imaging/bitmap/Blend.h"
#include "imaging/processing/pixels/PixelMaps.h"

#include <vector>

namespace {

TIEBitmap CopyOf(const TIEBitmap& bitmap, const QRect& box)
{
    return IECopyOfArea(bitmap, { box.x(), box.y(), box.right() + 1, box.bottom() + 1 }, true);
}

} // namespace

QRect IESelectedBox(const TIEBitmap& bitmap, const TIEMask& mask)
{
    const QRect all(0, 0, bitmap.Width(), bitmap.Height());
    return mask.IsEmpty() ? all : mask.Bounds() & all;
}

TIEBitmap IECopySelected(const TIEBitmap& bitmap, const TIEMask& mask, const QRect& box, TColor fill)
{
    TIEBitmap part = CopyOf(bitmap, box);
    if (mask.IsEmpty())
        return part;
    std::vector<uint8_t> spare, alpha(size_t(box.width()));
    for (int y = 0; y < box.height(); ++y) {
        const std::span weights(mask.Weights(box.y() + y, spare) + box.x(), alpha.size());
        if (std::ranges::all_of(weights, [](uint8_t weight) { return weight == 255; }))
            continue;
        part.CopyAlphaRow(y, alpha.data());
        for (auto gap = weights.begin(); (gap = std::find(gap, weights.end(), 0)) != weights.end();) {
            const auto end = std::find_if(gap, weights.end(), std::identity());
            part.FillRect(int(gap - weights.begin()), y, int(end - weights.begin()) - 1, y, fill);
            gap = end;
        }
        std::ranges::transform(
            alpha, weights, alpha.begin(), [](int a, int weight) { return uint8_t(a * weight / 255); });
        part.SetAlphaRow(y, alpha.data());
    }
    return part;
}

void IEPasteSelected(TIEBitmap& bitmap, const TIEMask& mask, const TIEBitmap& picture, QPoint at, bool mergeAlpha)
{
    const auto put = [&](TIEBitmap& target, QPoint place) {
        if (mergeAlpha && picture.HasAlphaChannel(true))
            target.MergeWithAlpha(picture, place.x(), place.y(), 255, ielNormal);
        else
            picture.CopyRectTo(target, 0, 0, place.x(), place.y(), picture.Width(), picture.Height(),
                picture.HasAlphaChannel(true) || target.HasAlphaChannel());
    };
    if (mask.IsEmpty()) {
        put(bitmap, at);
        return;
    }
    TIEBitmap part = CopyOf(bitmap, IESelectedBox(bitmap, mask));
    put(part, {});
    part.CopyPaletteTo(bitmap); // it may have grown
    mask.CopyIEBitmap(bitmap, part, false, true, true);
}
