// Filters that take away noise and small detail. For ie24RGB; beyond the edge the edge's pixels are repeated.
#pragma once

#include "imaging/bitmap/Progress.h"

class TIEBitmap;

// The mean and the median of each channel in a square window, whose side is one longer when it is even.
void IEBoxBlur(TIEBitmap& bitmap, int side, const TIEProgressEvent& onProgress = {});
void IEMedianBlur(TIEBitmap& bitmap, int side, const TIEProgressEvent& onProgress = {});

// The mean of the near pixels, which count the less the more their colour differs; edges stay sharp.
void IEBilateralFilter(TIEBitmap& bitmap, double colorDeviation, const TIEProgressEvent& onProgress = {});

// Non-local means: the mean of the pixels around whose own surroundings look alike. `strength` is the difference in
// levels up to which they do. Several hundred times the work of a blur.
void IEDenoise(TIEBitmap& bitmap, double strength, const TIEProgressEvent& onProgress = {});
