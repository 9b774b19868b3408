// Removes specks: connected groups of at most `pixelsCount` equal pixels that reach into the area.
#pragma once

#include "imaging/processing/pixels/Area.h"

// Groups of `noiseBit` in an ie1g image get the other value.
void IERemoveIsolatedPixels1g(TIEBitmap& bitmap, const TIEArea& area, bool noiseBit, int pixelsCount,
    bool checkDiagonals, const TIEProgressEvent& onProgress = {});

// Groups of any colour in an ie24RGB or ie32RGB image take the most similar of the nearest other colours.
void IERemoveIsolatedPixelsRGB(TIEBitmap& bitmap, const TIEArea& area, int pixelsCount, bool checkDiagonals,
    const TIEProgressEvent& onProgress = {});
