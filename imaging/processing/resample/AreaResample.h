// Every destination pixel is the mean over the area that it covers in the source, where pieces of pixels take
// interpolated values.
#pragma once

#include "imaging/bitmap/Progress.h"

class TIEBitmap;

// Both images have the same format, one of ie8g, ie24RGB, ie32RGB, ie16g and ie48RGB. The alpha plane of the source
// keeps colours of more transparent pixels out of the bilinear interpolation of ie24RGB.
void IEAreaResample(const TIEBitmap& source, TIEBitmap& target, bool bicubic, const TIEBitmap* sourceAlpha = nullptr,
    const TIEProgressEvent& onProgress = {});
