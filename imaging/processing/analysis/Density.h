// How bright the rows and the columns of a page are. For ie1g, ie24RGB and ie32RGB.
#pragma once

#include "imaging/bitmap/Pixels.h"
#include "imaging/processing/pixels/Area.h"

#include <vector>

constexpr TIEPixelFormats IEDensityFormats = { ie1g, ie24RGB, ie32RGB };

struct TIEDensityHistogram
{
    std::vector<int> VertHist; // one value for each row
    std::vector<int> HorzHist; // one for each column
};

// The sums of the gray levels, scaled so that the largest is `vertMax` or `horzMax`.
[[nodiscard]] TIEDensityHistogram IECalcDensityHistogram(
    const TIEBitmap& bitmap, const TIEArea& area, int vertMax, int horzMax, const TIEProgressEvent& onProgress = {});

// 0 when lines of text run across the page, 90 when they run down it.
[[nodiscard]] int IECalcOrientation(const TIEBitmap& bitmap, const TIEProgressEvent& onProgress = {});

// How sharply the rows differ from their neighbours: most where lines of text are level.
[[nodiscard]] int IERowStepEnergy(const TIEBitmap& bitmap);
