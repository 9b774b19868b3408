#pragma once

#include "imaging/bitmap/Progress.h"

class TIEBitmap;

// For ie24RGB. Adds the mirror image below, `percentage` as opaque at the seam and fading downward; its alpha stays
// within the two bounds.
void IEReflection(
    TIEBitmap& bitmap, int minAlpha, int maxAlpha, int percentage, const TIEProgressEvent& onProgress = {});
