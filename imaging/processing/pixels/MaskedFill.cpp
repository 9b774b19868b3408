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

void IEFillMaskedRegion(TIEBitmap& bitmap, const TIEMask& mask, TColor color)
{
    if (mask.IsEmpty())
        return;
    TIEBitmap filled = IECopyOfArea(bitmap, BoxOf(mask), bitmap.PixelFormat() == ie32RGB);
    filled.Fill(color);
    filled.CopyPaletteTo(bitmap); // the colour may have got an entry of its own
    mask.CopyIEBitmap(bitmap, filled, false, true, false);
}

void IEFillMaskedAlpha(TIEBitmap& bitmap, const TIEMask& mask, uint8_t alpha)
{
    if (!mask.IsEmpty())
        IEEditAlpha(
            bitmap, [&](TIEBitmap& plane) { IEFillMaskedRegion(plane, mask, IEMakeColor(alpha, alpha, alpha)); });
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

void IECropToMask(TIEBitmap& bitmap, const TIEMask& mask, TColor background, TColor fill)
{
    const TIEArea box = BoxOf(mask).ClippedTo(bitmap);
    if (box.IsEmpty())
        return;
    TIEBitmap result = IECopyOfArea(bitmap, box, true);
    TIEMask outside;
    if (!outside.AllocateBits(box.Width(), box.Height(), 1))
        IERaiseNoMemory();
    IEEditAlpha(result, [&](TIEBitmap& plane) {
        for (int y = 0; y < box.Height(); ++y)
            for (int x = 0; x < box.Width(); ++x) {
                const int strength = Strength(mask, box.x1 + x, box.y1 + y);
                plane.Scanline(y)[x] = uint8_t(plane.Scanline(y)[x] * strength / 255);
                if (strength == 0)
                    outside.SetPixel(x, y, 1);
            }
    });
    IEFillMaskedRegion(result, outside, background);
    if (fill != clNone || !result.HasAlphaChannel(true))
        result.RemoveAlphaChannel(true, fill);
    bitmap.SwitchTo(result);
}
