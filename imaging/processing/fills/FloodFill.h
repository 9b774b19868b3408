// Fills the region of like colour around a seed, as the magic wand finds it.
#pragma once

#include "imaging/bitmap/Pixels.h"
#include "imaging/bitmap/Progress.h"

class TIEBitmap;

struct TIEFloodSeed
{
    int X = 0, Y = 0;
    int Tolerance = 0;
    int SampleSize = 1;
    bool MaxFilter = false; // one pixel more all around
};

// A colour needs ie24RGB or ie32RGB; with clNone any format will do. A negative alpha leaves the image's as it is, and
// an image without alpha gets none.
void IEFloodFill(
    TIEBitmap& bitmap, const TIEFloodSeed& seed, TColor color, int alpha, const TIEProgressEvent& onProgress = {});

// Whole pixels of ie32RGB.
void IEFloodFillRGBA(TIEBitmap& bitmap, const TIEFloodSeed& seed, TRGBA value, const TIEProgressEvent& onProgress = {});
