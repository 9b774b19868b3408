// For filters that mix neighbours: alpha makes a difference only where it changes within their reach.
#pragma once

#include "imaging/processing/pixels/Area.h"

struct TIEReach
{
    int X, Y;
};

// `mix` changes the whole area and doesn't look at alpha. What that gets wrong is done anew in blocks: `weigh` changes
// the rectangle `block` of a part of the picture, around which lies what is within reach and in `seen`. Hidden pixels
// are mixed as if they showed.
void IEMixByAlpha(TIEBitmap& bitmap, const TIEArea& area, const TIEArea& seen, TIEReach reach,
    const TIEProgressEvent& onProgress, const std::function<void(TIEBitmap& part, const TIEArea& block)>& weigh,
    const std::function<void(const TIEProgressEvent&)>& mix);
