#include "imaging/processing/filters/Deinterlace.h"

#include "imaging/processing/pixels/AlphaPlane.h"
#include "imaging/processing/pixels/GrayPlane.h"

namespace {

constexpr int64_t CombedAbove = 5; // levels of difference between the fields, for each pixel of the image

bool IsCombed(const TIEBitmap& bitmap)
{
    TIEBitmap copy;
    const TIEBitmap gray = IEGrayPlane(IEOnWhite(bitmap, copy));
    int64_t difference = 0;
    for (int y = 0; y < gray.Height() - 2; y += 2) {
        const uint8_t *upper = gray.Scanline(y), *lower = gray.Scanline(y + 1);
        for (int x = 0; x < gray.Width(); ++x)
            difference += std::abs(upper[x] - lower[x]);
    }
    return difference > CombedAbove * gray.Width() * gray.Height();
}

} // namespace

void IEDeinterlace(TIEBitmap& bitmap, TIEDeinterlaceMode mode)
{
    if (!bitmap.CheckFormat_Exception(ie24RGB) || (mode == iedIntelliMerge && !IsCombed(bitmap)))
        return;
    for (int y = bitmap.Height() - 1; y >= 1; y -= 2)
        bitmap.CopyRectTo(bitmap, 0, y, 0, y - 1, bitmap.Width(), 1);
}
