// Black and white by a threshold that follows the brightness around each pixel, for unevenly lit pages.
#pragma once

#include "imaging/bitmap/Progress.h"

#include <cstdint>

class TIEBitmap;

enum TIEThreshMode : uint8_t { ietMean, ietMedian, ietMeanMinMax };

// `dest` becomes ie1g and may be `source`. A pixel turns black when it is more than `offset` darker than its window,
// whose side is even: it has one more row and column after the pixel than before it.
void IEConvertToBWLocalThreshold(const TIEBitmap& source, TIEBitmap& dest, int winSize, TIEThreshMode mode, int offset,
    bool allowAlpha, const TIEProgressEvent& onProgress = {});
