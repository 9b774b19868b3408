// Makes colours transparent, and softens the edges of what is transparent.
#pragma once

#include "imaging/processing/colour/ColorRanges.h"

// For ie24RGB and ie32RGB. Of ie1g the white pixels get the alpha where the range's lowest red isn't 0, else the black.
void IESetTransparentColors(TIEBitmap& bitmap, const TIEArea& area, TIEColorRange range, uint8_t alpha,
    const TIEProgressEvent& onProgress = {});

// Alpha rises by at most 256 / depth from pixel to pixel; `smooth`, or a depth of 0, then mixes it with its neighbours.
// Nothing happens to a bitmap without alpha.
void IEFeatherAlphaEdges(TIEBitmap& bitmap, const TIEArea& area, int depth, bool smooth);
