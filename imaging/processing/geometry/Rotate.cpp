#include "imaging/processing/geometry/Rotate.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/processing/geometry/TurnedPlace.h"
#include "imaging/processing/pixels/ColorRows.h"
#include "imaging/processing/pixels/PixelMaps.h"

#include <cmath>

namespace {

void RotatePixels(
    TIEBitmap& bitmap, double angle, TIEAntialiasMode mode, TColor background, const TIEProgressEvent& onProgress)
{
    if (mode == ierNone || bitmap.PixelFormat() != ie24RGB)
        IERotateNearest(bitmap, angle, background, onProgress);
    else if (mode == ierFast)
        IERotateBitmap(bitmap, angle, true, IEResolvedRGB(background), onProgress);
    else
        IERotateInterpolated(bitmap, angle, background, mode, onProgress);
}

// Colours and alpha in one, so that hidden colours don't mix with the others.
void RotateWeighed(
    TIEBitmap& bitmap, double angle, TIEAntialiasMode mode, TColor background, const TIEProgressEvent& onProgress)
{
    IECheckMemory(bitmap.SetPixelFormat(ie32RGB));
    IERotateInterpolated(bitmap, angle, background, mode == ierBicubic ? ierBicubic : ierBilinear, onProgress);
}

} // namespace

void IERotateEx(
    TIEBitmap& bitmap, double angle, TIEAntialiasMode mode, TColor background, const TIEProgressEvent& onProgress)
{
    if (angle == 0 || bitmap.IsEmpty())
        return;
    TIEPictureChange change = bitmap.Change;
    const QSize before(bitmap.Width(), bitmap.Height());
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
    } else if (mode != ierNone && (format == ie24RGB || format == ie32RGB)) {
        RotateWeighed(bitmap, angle, mode, background, onProgress);
        IECheckMemory(bitmap.SetPixelFormat(format));
    } else {
        TIEBitmap alpha;
        alpha.SwitchTo(bitmap.AlphaChannel());
        bitmap.RemoveAlphaChannel();
        IERotateNearest(alpha, angle, clBlack);
        IERotateNearest(bitmap, angle, background, onProgress);
        if (format == ie32RGB) {
            for (int y = 0; y < bitmap.Height(); ++y)
                bitmap.SetAlphaRow(y, alpha.Scanline(y));
        } else {
            bitmap.AlphaChannel().SwitchTo(alpha);
            bitmap.AlphaChannel().SyncFull();
        }
    }
    bitmap.Changed();
    const QSize after(bitmap.Width(), bitmap.Height());
    change.Moved(IETurnOf(angle, before, after), before, after);
    bitmap.Change = change;
}
