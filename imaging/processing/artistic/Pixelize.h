#pragma once

#include "imaging/processing/pixels/Area.h"

class TIEMask;

// For ie24RGB. The area's pixels that `mask` chooses (all without one) get the mean colour of their square block. The
// blocks start at the area's corner; the last ones take their mean beyond it.
void IEPixelize(TIEBitmap& bitmap, const TIEMask* mask, int blockSize, const TIEArea& area,
    const TIEProgressEvent& onProgress = {});
