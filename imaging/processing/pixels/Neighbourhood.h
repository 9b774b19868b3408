// Filters that need a pixel's neighbours, worked in place: only the rows within reach are kept aside.
#pragma once

#include "imaging/processing/pixels/Area.h"

// `rows[dy]` points at the area's first pixel in the row `dy` below the one to be made, as it was before the filter,
// and may be read for `reachX` pixels beyond both ends. Beyond the bitmap its edge is repeated.
using TIERowFilter = std::function<void(const uint8_t* const* rows, uint8_t* result, int width)>;

// For formats of whole bytes. `result` is the bitmap's own row, and still holds the old pixels.
void IEFilterRows(TIEBitmap& bitmap, const TIEArea& area, int reachX, int reachY, const TIEProgressEvent& onProgress,
    const TIERowFilter& filter);
