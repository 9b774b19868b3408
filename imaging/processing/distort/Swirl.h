#pragma once

#include "imaging/bitmap/Progress.h"

class TIEBitmap;

// For ie24RGB. Turns the middle of a circle by `twists` whole turns, and less toward its rim. -1 for a coordinate is
// the bitmap's middle; the radius is at most what fits into the bitmap, and that with -1.
void IESwirl(TIEBitmap& bitmap, float centerX, float centerY, float radius, float twists,
    const TIEProgressEvent& onProgress = {});
