// Alpha as a plane, whether the bitmap keeps it so or in the fourth byte of its pixels.
#pragma once

#include "imaging/processing/pixels/PixelMaps.h"

// `edit(plane)` changes the plane, which is made where there is none.
template <typename Edit> void IEEditAlpha(TIEBitmap& bitmap, const Edit& edit)
{
    if (bitmap.IsEmpty())
        return;
    bitmap.SynchronizeRGBA(true);
    TIEBitmap& plane = bitmap.AlphaChannel();
    edit(plane);
    plane.SyncFull();
    bitmap.SynchronizeRGBA(false);
}

// Between images of one size; nothing where the source has no alpha.
inline void IECarryAlpha(const TIEBitmap& source, TIEBitmap& dest)
{
    if (!source.HasAlphaChannel(source.PixelFormat() == ie32RGB))
        return;
    IEEditAlpha(dest, [&](TIEBitmap& plane) {
        for (int y = 0; y < source.Height(); ++y)
            source.CopyAlphaRow(y, plane.Scanline(y));
    });
}
