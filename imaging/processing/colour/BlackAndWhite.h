// Makes 1-bit images.
#pragma once

#include "imaging/bitmap/Progress.h"

class TIEBitmap;

// In place of a level:
constexpr int IEThresholdByAverage = -1; // the gray of the average colour
constexpr int IEThresholdByEntropy = -2; // the level that leaves most information on both sides

// Pixels from the threshold on become white. `dest` is ie1g and has the source's size. Answers the threshold that was
// used; -1 for a 1-bit source, which is copied.
int IEThresholdToBitmap1Bit(
    const TIEBitmap& source, TIEBitmap& dest, int threshold, bool copyAlpha, const TIEProgressEvent& onProgress = {});
int IEConvertToBWThreshold(TIEBitmap& bitmap, int threshold, bool allowAlpha, const TIEProgressEvent& onProgress = {});

void IEConvertToBWOrdered(TIEBitmap& bitmap, bool allowAlpha, const TIEProgressEvent& onProgress = {});

// The turn of cell (x, y) in Bayer's pattern of size x size cells; the size is a power of 2.
constexpr int IEBayerRank(int x, int y, int size)
{
    int rank = 0;
    for (int bit = 1; bit < size; bit *= 2)
        rank = rank * 4 + ((x ^ y) & bit ? 2 : 0) + (x & bit ? 1 : 0);
    return rank;
}
