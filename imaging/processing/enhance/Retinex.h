// The multi-scale retinex with colour restoration of Jobson, Rahman and Woodell: evens out the lighting by comparing
// each pixel with blurs of several widths.
#pragma once

#include "imaging/bitmap/Progress.h"

class TIEBitmap;

// For ie24RGB and ie32RGB. There are `scaleCount` blurs (none: nothing changes) with a sigma up to `scaleHigh`; the
// curve crowds them at the small end (0), at the large end (1) or spreads them evenly (2). The result spans `variance`
// standard deviations on each side of its mean. With `luminance` the colours keep their chroma.
void IERetinex(TIEBitmap& bitmap, int scaleCount, int scaleCurve, double variance, int scaleHigh, bool luminance,
    const TIEProgressEvent& onProgress = {});
