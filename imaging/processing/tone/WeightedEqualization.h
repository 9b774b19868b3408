// Histogram equalisation in HSV, softened by an exponent for the counts: 1 equalises fully, 0 hardly changes anything.
// For ie24RGB and ie32RGB.
#pragma once

#include "imaging/bitmap/Progress.h"

class TIEBitmap;

void IEEqualizeValue(TIEBitmap& bitmap, double exponent, const TIEProgressEvent& onProgress = {});
void IEEqualizeSaturationAndValue(
    TIEBitmap& bitmap, double saturationExponent, double valueExponent, const TIEProgressEvent& onProgress = {});
