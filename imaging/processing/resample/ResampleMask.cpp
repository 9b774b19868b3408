#include "imaging/processing/resample/ResampleMask.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Exception.h"
#include "imaging/bitmap/Mask.h"
#include "imaging/processing/resample/Resample.h"

void IEResampleMask(TIEMask& mask, int width, int height, TResampleFilter filter)
{
    if (mask.BitsPerPixel() == 8 && filter != rfNone) {
        TIEBitmap plane, resampled(width, height, ie8g);
        mask.CopyToAlpha(plane);
        if (plane.IsEmpty() || resampled.IsEmpty())
            throw EIEException("Not enough memory for the mask");
        IEResampleGray8(plane, resampled, filter);
        mask.CopyFromAlpha(resampled);
        return;
    }
    TIEMask resampled;
    if (!resampled.AllocateBits(width, height, mask.BitsPerPixel()))
        throw EIEException("Not enough memory for the mask");
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            if (const int value =
                    mask.GetPixel(int(int64_t(x) * mask.Width() / width), int(int64_t(y) * mask.Height() / height)))
                resampled.SetPixel(x, y, value);
    mask = std::move(resampled);
}
