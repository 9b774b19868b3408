// Runs the operation that a description names.
#pragma once

#include "imaging/bitmap/Mask.h"
#include "imaging/processing/effects/ImageEffect.h"

// On the whole bitmap, and on any thread. False: nothing was applied, as for peAll, a crop without margins, and the
// ways of smoothing that need a vision plug-in.
[[nodiscard]] bool IEApplyEffect(
    TIEBitmap& bitmap, const TIEImageEffect& effect, const TIEProgressEvent& onProgress = {});
