// Puts images next to each other.
#pragma once

#include "imaging/bitmap/Pixels.h"
#include "imaging/bitmap/Progress.h"

class TIEBitmap;

// How the strip is found in which the end of one image repeats the start of the next.
struct TIEOverlapSearch
{
    double MinEquality = 0.99; // of the two strips, 0 to 1
    bool Exhaustive = false; // the best strip, not the first that is good enough
    double Coverage = 1; // the share of the pixels that is compared
    double MinOverlap = 0, MaxOverlap = 0.5; // shares of the shorter image
};

// The first left of the second or above it, centred on each other, in the first one's format; either may be `dest`.
// With a search the repeated strip shows once; answers its breadth.
int IEJoinBitmaps(TIEBitmap& dest, const TIEBitmap& source1, const TIEBitmap& source2, bool joinVertically,
    TColor background, const TIEOverlapSearch* stripOverlap = nullptr, const TIEProgressEvent& onProgress = {});

// Repeats the image in a grid.
void IEMakeTile(TIEBitmap& bitmap, int columns, int rows);
