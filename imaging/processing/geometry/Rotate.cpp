#include "imaging/processing/geometry/Rotate.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/processing/pixels/ColorRows.h"

#include <cmath>

namespace {

void RotatePixels(
    TIEBitmap& bitmap, double angle, TIEAntialiasMode mode, TColor background, const TIEProgressEvent& onProgress)
{
    const TIEPixelFormat format = bitmap.PixelFormat();
    if (mode == ierNone || (format != ie24RGB && format != ie1g))
        IERotateNearest(bitmap, angle, background, onProgress);
    else if (mode == ierFast || format == ie1g)
        IERotateBitmap(bitmap, angle, true, IEResolvedRGB(background), onProgress);
    else
        IERotateInterpolated(bitmap, angle, background, mode, onProgress);
}

// With the same worker as the pixels, so that both get the same size.
void RotateAlpha(TIEBitmap& alpha, double angle, TIEAntialiasMode mode, TIEPixelFormat format)
{
    if (mode == ierNone || (format != ie24RGB && format != ie1g))
        IERotateNearest(alpha, angle, clBlack);
    else if (format == ie1g)
        IERotateGray8Nearest(alpha, angle, 0);
    else if (mode == ierFast)
        IERotateGray8(alpha, angle, true, 0);
    else
        IERotateAlphaInterpolated(alpha, angle, 0, mode);
}

} // namespace

void IERotateEx(
    TIEBitmap& bitmap, double angle, TIEAntialiasMode mode, TColor background, const TIEProgressEvent& onProgress)
{
    if (angle == 0 || bitmap.IsEmpty())
        return;
    const TIEPixelFormat format = bitmap.PixelFormat();
    const bool hasAlpha = background == clNone || bitmap.HasAlphaChannel(format == ie32RGB);
    if (std::fmod(angle, 90) == 0) {
        if (hasAlpha)
            bitmap.AlphaChannel();
        IETurnBitmap(bitmap, int(std::fmod(angle, 360) / 90));
        if (onProgress)
            onProgress(100);
    } else if (!hasAlpha) {
        RotatePixels(bitmap, angle, mode, background, onProgress);
    } else {
        TIEBitmap alpha;
        alpha.SwitchTo(bitmap.AlphaChannel());
        bitmap.RemoveAlphaChannel();
        RotateAlpha(alpha, angle, mode, format);
        RotatePixels(bitmap, angle, mode, background, onProgress);
        if (format == ie32RGB) {
            for (int y = 0; y < bitmap.Height(); ++y)
                bitmap.SetAlphaRow(y, alpha.Scanline(y));
        } else {
            bitmap.AlphaChannel().SwitchTo(alpha);
            bitmap.AlphaChannel().SyncFull();
        }
    }
    bitmap.Changed();
}
