// Filters that go by the quartiles and the median of the luma around each pixel.
#pragma once

#include "imaging/processing/pixels/Area.h"

enum TIEMedFilType : uint8_t {
    mfMedianFilter, // replaces pixels that stand out by the most typical of their neighbours
    mfSharpen,
    mfEdgeExtract // black lines on white
};

struct TIEMedianOptions
{
    int WindowX = 5, WindowY = 5;
    int Brightness = 50, Contrast = 50, Multiplier = 1, Threshold = 50; // 0 to 100
    TIEMedFilType Type = mfMedianFilter;
};

// For ie24RGB. The area's border, where no window fits, stays as it is; with mfEdgeExtract it becomes white.
void IEMedianFilter(
    TIEBitmap& bitmap, const TIEArea& area, const TIEMedianOptions& options, const TIEProgressEvent& onProgress = {});
