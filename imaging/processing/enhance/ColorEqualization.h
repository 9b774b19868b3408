// Automatic colour equalisation, after Rizzi, Gatta and Marini: each level follows from how its pixel compares with
// all others, the near ones counting most. That is found on a small copy and carried back to the full size.
#pragma once

#include "imaging/bitmap/Progress.h"

class TIEBitmap;

// For ie24RGB. The copy is about `subsampledSize` wide. Differences rise at `slope` degrees up to `cut` percent of the
// range; a level is looked for up to `neighbour` columns of the copy away. A channel without differences stays.
void IEEqualizeColors(
    TIEBitmap& bitmap, int subsampledSize, int slope, int cut, int neighbour, const TIEProgressEvent& onProgress = {});
