// Changes of a pixel's colour as a whole. For ie24RGB and ie32RGB.
#pragma once

#include "imaging/processing/pixels/Area.h"

// The hue in degrees, the others in hundredths. Gray pixels stay gray unless the hue is turned.
void IEHSLvar(TIEBitmap& bitmap, const TIEArea& area, int hue, int saturation, int lightness,
    const TIEProgressEvent& onProgress = {});
void IEHSVvar(TIEBitmap& bitmap, const TIEArea& area, int hue, int saturation, int value,
    const TIEProgressEvent& onProgress = {});

void IEConvertToGray(TIEBitmap& bitmap, const TIEArea& area, const TIEProgressEvent& onProgress = {});
void IEConvertToSepia(TIEBitmap& bitmap, const TIEArea& area, int depth, const TIEProgressEvent& onProgress = {});
