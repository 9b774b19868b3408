// The edge detector of Shen and Castan, "An optimal linear operator for step edge detection" (1992).
#pragma once

#include "imaging/bitmap/Progress.h"

class TIEBitmap;

// From an ie24RGB image to an ie1g one, black where an edge is; `dest` may be `source`. `ratio` is the share of the
// pixels that pass the high threshold, `smooth` lies between 0 and 1, and of a chain every `thinFactor`th pixel stays.
void IEShenCastan(const TIEBitmap& source, TIEBitmap& dest, int windowSize, double ratio, double smooth, int thinFactor,
    bool doHysteresis, const TIEProgressEvent& onProgress = {});

// Its last step: follows the chains of an ie32f gradient image that start above `high`. Answers an ie8g image with 1
// for an edge, else 0. The outermost pixels of `gradient` are 0.
[[nodiscard]] TIEBitmap IETraceEdges(const TIEBitmap& gradient, double high, double low, int thinFactor);
