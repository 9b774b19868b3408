// Changes to the transparency that an image already has.
#pragma once

#include "imaging/processing/pixels/Area.h"

// Runs `change` on the image's alpha plane, also where the values live in the pixels. Not at all without alpha.
void IEChangeAlpha(TIEBitmap& bitmap, const std::function<void(TIEBitmap& alpha)>& change);

// In a plane of 8 bits, the values from `beginAlpha` to `endAlpha` become `castAlpha`, and the others `outerValue`
// unless that is negative.
void IEAlphaRangeCast(TIEBitmap& alpha, const TIEArea& area, int beginAlpha, int endAlpha, int castAlpha,
    int outerValue, const TIEProgressEvent& onProgress = {});
