#pragma once

#include "imaging/bitmap/Pixels.h"
#include "imaging/bitmap/Progress.h"

class TIEBitmap;

constexpr TIEPixelFormats IEWaveFormats = { ie8g, ie24RGB, ieCMYK, ie32RGB };

// Rings around the middle of the image. They shift pixels by up to `amplitude`, or when `reflective` scale the picture
// by up to that factor. `phase` is in degrees.
void IEWave(TIEBitmap& bitmap, int amplitude, int waveLength, int phase, bool reflective,
    const TIEProgressEvent& onProgress = {});
