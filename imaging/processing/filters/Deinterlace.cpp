#include "imaging/processing/filters/Deinterlace.h"

#include "imaging/processing/pixels/GrayPlane.h"

namespace {

constexpr int64_t CombedAbove = 5; // levels of difference between the fields, for each pixel of the image

bool IsCombed(const TIEBitmap& bitmap)
{
    const TIEBitmap gray = IEGrayPlane(bitmap);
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
        std::copy_n(bitmap.Scanline<TRGB>(y), bitmap.Width(), bitmap.Scanline<TRGB>(y - 1));
}
