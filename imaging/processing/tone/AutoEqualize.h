#pragma once

#include "imaging/processing/pixels/Area.h"

// Evens out the histogram of an ie24RGB image. A level so frequent that it has to fill several is shared among them by
// the average of each pixel's neighbourhood.
void IEHistAutoEqualize(TIEBitmap& bitmap, const TIEArea& area, const TIEProgressEvent& onProgress = {});
