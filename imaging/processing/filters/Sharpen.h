// Sharpening: each pixel is pushed away from what surrounds it.
#pragma once

#include "imaging/processing/pixels/Area.h"

#include <array>

// Away from the mean of the window around it, without the pixel's own row and column, by intensity / 10 of the
// difference. For ie24RGB and ie32RGB; the window reaches beyond the area, but not beyond the bitmap.
void IESharpen(
    TIEBitmap& bitmap, const TIEArea& area, int intensity, int neighbourhood, const TIEProgressEvent& onProgress = {});

// The same all over the bitmap, each pixel by the factor for its level in `map`, an ie8g image of the same size. The
// factors lie within a million of 0.
void IESharpenByMap(TIEBitmap& bitmap, const TIEBitmap& map, const std::array<double, 256>& factorOfLevel,
    int neighbourhood, const TIEProgressEvent& onProgress = {});

// Away from a Gaussian blur, where the two differ by at least half of `threshold` (0 to 1). For ie24RGB.
void IEUnsharpMask(TIEBitmap& bitmap, const TIEArea& area, double radius, double amount, double threshold,
    const TIEProgressEvent& onProgress = {});
