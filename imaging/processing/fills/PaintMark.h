#pragma once

#include "imaging/bitmap/Pixels.h"
#include "imaging/processing/pixels/Area.h"

// A grid of dots on an ie24RGB image, from the area's top left pixel on, with `frequency` pixels between them.
void IEPaintMark(
    TIEBitmap& bitmap, const TIEArea& area, int frequency, TRGB color, const TIEProgressEvent& onProgress = {});
