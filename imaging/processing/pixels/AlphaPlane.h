// Alpha as a plane, whether the bitmap keeps it so or in the fourth byte of its pixels.
#pragma once

#include "imaging/processing/pixels/PixelMaps.h"

#include <algorithm>
#include <functional>
#include <vector>

// Which pixels of a bitmap can be seen.
class TIEVisible
{
public:
    explicit TIEVisible(const TIEBitmap& bitmap)
        : fTransparent(bitmap.HasAlphaChannel(true) ? &bitmap : nullptr)
    { }

    bool All() const { return !fTransparent; }

    // `visit(first, end)` for each run of visible pixels of row y between x1 and x2.
    template <typename Visit> void ForRuns(int y, int x1, int x2, const Visit& visit) const
    {
        if (All())
            return visit(x1, x2);
        std::vector<uint8_t> alpha(size_t(fTransparent->Width()));
        fTransparent->CopyAlphaRow(y, alpha.data());
        const auto end = alpha.begin() + x2;
        for (auto first = alpha.begin() + x1; first < end;) {
            first = std::find_if(first, end, std::identity());
            const auto next = std::find(first, end, 0);
            if (first < next)
                visit(int(first - alpha.begin()), int(next - alpha.begin()));
            first = next;
        }
    }

private:
    const TIEBitmap* fTransparent;
};

// The bitmap as it looks on paper of this colour: itself where it is opaque, else `copy`, made from it.
inline const TIEBitmap& IELaidOn(const TIEBitmap& bitmap, TColor paper, TIEBitmap& copy)
{
    if (!bitmap.HasAlphaChannel(true))
        return bitmap;
    copy.AssignEx(bitmap);
    copy.RemoveAlphaChannel(true, paper);
    return copy;
}

inline const TIEBitmap& IEOnWhite(const TIEBitmap& bitmap, TIEBitmap& copy)
{
    return IELaidOn(bitmap, clWhite, copy);
}

// The area as ie32RGB, for filters that look at colour and alpha together.
inline TIEBitmap IEColorsWithAlpha(const TIEBitmap& bitmap, const TIEArea& area)
{
    TIEBitmap copy = IECopyOfArea(bitmap, area, true);
    IECheckMemory(copy.SetPixelFormat(ie32RGB));
    return copy;
}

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
