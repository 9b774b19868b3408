#include "imaging/processing/alpha/Reflection.h"

#include "imaging/bitmap/Rounding.h"
#include "imaging/processing/pixels/PixelMaps.h"

void IEReflection(TIEBitmap& bitmap, int minAlpha, int maxAlpha, int percentage, const TIEProgressEvent& onProgress)
{
    if (!bitmap.CheckFormat_Exception(ie24RGB, 6060123) || bitmap.IsEmpty())
        return;
    const TIEArea upper = TIEArea::Of(bitmap);
    IECheckMemory(bitmap.Resize(0, 0, 0, upper.y2, clBlack));
    TIEBitmap& alpha = bitmap.AlphaChannel();
    IEForRows(upper, onProgress, [&](int y) {
        const int mirrored = 2 * upper.y2 - 1 - y;
        const double strength = double(y) / upper.y2 - (100.0 - percentage) / 100;
        const TIELevelTable faded = IEMakeLevelTable([&](int own) {
            return std::max(minAlpha, std::min({ maxAlpha, own, IETrunc(own * strength) }));
        });
        std::copy_n(bitmap.Scanline<TRGB>(y), upper.x2, bitmap.Scanline<TRGB>(mirrored));
        std::transform(alpha.Scanline(y), alpha.Scanline(y) + upper.x2, alpha.Scanline(mirrored),
            [&](uint8_t own) { return faded[own]; });
    });
    alpha.SetFull(false);
}
