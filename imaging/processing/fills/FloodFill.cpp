#include "imaging/processing/fills/FloodFill.h"

#include "imaging/bitmap/Mask.h"
#include "imaging/processing/alpha/AlphaLevels.h"
#include "imaging/processing/analysis/MagicWand.h"
#include "imaging/processing/pixels/ColorRows.h"
#include "imaging/processing/pixels/PixelMaps.h"

void IEFloodFill(
    TIEBitmap& bitmap, const TIEFloodSeed& seed, TColor color, int alpha, const TIEProgressEvent& onProgress)
{
    if (bitmap.IsEmpty() || (color != clNone && !bitmap.CheckFormat_Exception(IEColorFormats, 6060026)))
        return;
    TIEMask region;
    IECheckMemory(region.AllocateBits(bitmap.Width(), bitmap.Height(), 8));
    IEMagicWandFill(bitmap, seed.X, seed.Y, seed.MaxFilter, seed.Tolerance, region, 255, seed.SampleSize);
    if (region.IsEmpty())
        return;
    const TIEArea box = { region.X1(), region.Y1(), region.X2() + 1, region.Y2() + 1 };
    if (alpha >= 0) {
        IEChangeAlpha(bitmap, [&](TIEBitmap& plane) {
            IEForRows(box, color == clNone ? onProgress : nullptr, [&](int y) {
                uint8_t* values = plane.Scanline(y) + box.x1;
                std::transform(values, values + box.Width(), region.Scanline(y) + box.x1, values,
                    [value = IELimit255(alpha)](uint8_t old, uint8_t inside) { return inside ? value : old; });
            });
        });
    }
    if (color == clNone)
        return;
    IEForColorRows(bitmap, box, onProgress, [&](auto* pixels, int count, int y) {
        const uint8_t* inside = region.Scanline(y) + box.x1;
        const TRGB fill = IEResolvedRGB(color);
        for (int x = 0; x < count; ++x) {
            if (inside[x]) {
                pixels[x].b = fill.b;
                pixels[x].g = fill.g;
                pixels[x].r = fill.r;
            }
        }
    });
}

void IEFloodFillRGBA(TIEBitmap& bitmap, const TIEFloodSeed& seed, TRGBA value, const TIEProgressEvent& onProgress)
{
    if (bitmap.CheckFormat_Exception(ie32RGB, 6060107))
        IEFloodFill(bitmap, seed, IEMakeColor(value.r, value.g, value.b), value.a, onProgress);
}
