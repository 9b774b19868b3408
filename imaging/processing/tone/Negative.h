#pragma once

#include "imaging/bitmap/Progress.h"
#include "imaging/processing/pixels/Area.h"

class TIEBitmap;

// Inverts the colours inside the rectangle, its right and bottom edge excluded. Gray formats have no channels to
// choose from; of ie8p the whole palette is inverted. Alpha stays.
void IENegative(TIEBitmap& bitmap, int x1, int y1, int x2, int y2, TIEChannels channels = 0,
    const TIEProgressEvent& onProgress = {});
