#include "imaging/processing/pixels/MaskedFill.h"

#include "imaging/bitmap/Mask.h"
#include "imaging/processing/pixels/AlphaPlane.h"

namespace {

TIEArea BoxOf(const TIEMask& mask)
{
    return { mask.X1(), mask.Y1(), mask.X2() + 1, mask.Y2() + 1 };
}

int Strength(const TIEMask& mask, int x, int y)
{
    return mask.GetPixel(x, y) * (mask.BitsPerPixel() == 1 ? 255 : 1);
}

} // namespace

void IEFillMaskedRegion(TIEBitmap& bitmap, const TIEMask& mask, TColor color, std::optional<uint8_t> alpha)
{
    if (mask.IsEmpty())
        return;
    TIEBitmap filled = IECopyOfArea(bitmap, BoxOf(mask), bitmap.PixelFormat() == ie32RGB);
    filled.Fill(color);
    if (alpha)
        filled.AlphaFillRect(0, 0, filled.Width() - 1, filled.Height() - 1, *alpha);
    mask.CopyIEBitmap(bitmap, filled, false, true, alpha.has_value());
    if (alpha)
        bitmap.AlphaChannel().SyncFull();
}

void IEMaskToAlpha(TIEBitmap& bitmap, const TIEMask& mask)
{
    if (mask.IsEmpty())
        return;
    IEEditAlpha(bitmap, [&](TIEBitmap& plane) {
        IEForRows(TIEArea::Of(plane), {}, [&](int y) {
            for (int x = 0; x < plane.Width(); ++x)
                plane.Scanline(y)[x] = uint8_t(Strength(mask, x, y));
        });
    });
}
