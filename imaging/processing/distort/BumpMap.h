#pragma once

#include "imaging/bitmap/Pixels.h"
#include "imaging/processing/pixels/Area.h"

// Lights an ie24RGB image as a relief of its own gray levels. The lamp stands at (lightX, lightY) and reaches lampX and
// lampY pixels far; `keptPercent` of the image's colour stays.
void IEBumpMapping(TIEBitmap& bitmap, int lightX, int lightY, int lampX, int lampY, int keptPercent, TRGB color,
    const TIEArea& area, const TIEProgressEvent& onProgress = {});
