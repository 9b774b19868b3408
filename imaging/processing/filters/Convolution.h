// Weighted sums of a pixel's neighbours. Those outside the area are read too; beyond the bitmap its edge is repeated.
#pragma once

#include "imaging/processing/pixels/Area.h"

#include <span>

struct TGraphFilter;

struct TIEKernel
{
    std::span<const double> Values; // row by row from the top
    int Width, Height;
    double Factor; // for the sum

    void Check() const; // raises unless both sizes are odd and the values are all there
};

// For ie24RGB and ie32RGB. A factor of 0 changes nothing.
void IEConvolve(
    TIEBitmap& bitmap, const TIEArea& area, const TIEKernel& kernel, const TIEProgressEvent& onProgress = {});

// For ie24RGB. A negative sum counts by its size.
void IEApplyFilter(
    TIEBitmap& bitmap, const TIEArea& area, const TGraphFilter& filter, const TIEProgressEvent& onProgress = {});
