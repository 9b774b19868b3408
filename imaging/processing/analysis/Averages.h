// The average colour of an image, and how far its pixels stray from it.
#pragma once

#include "imaging/bitmap/Pixels.h"
#include "imaging/processing/analysis/Selected.h"
#include "imaging/processing/pixels/Area.h"

// Of any format: the average of the rows' averages, each without its fraction; of the visible pixels where some are
// transparent. Mid gray for an empty bitmap.
[[nodiscard]] TRGB IECalcAverageRGBAll(const TIEBitmap& bitmap);

// Of ie24RGB and ie32RGB; black where no pixel counts.
[[nodiscard]] TRGB IEAverageRGB(const TIEBitmap& bitmap, const TIEArea& area, const TIESelected& selected = {});

// Of the four corners and the middles of the four edges.
[[nodiscard]] TRGB IEBorderAverageRGB(const TIEBitmap& bitmap);

struct TIESampledColor
{
    TRGB Color;
    int HueSpread = 0; // the largest hue less the smallest
};

// Of a grid of about so many samples, at least 5 x 5. Where all is selected, `elliptic` leaves out the corners.
[[nodiscard]] TIESampledColor IESampleAverageRGB(
    const TIEBitmap& bitmap, const TIESelected& selected, const TIEArea& area, int sampleCount, bool elliptic = false);

// The mean of the three channels' standard deviations, around the means of the whole bitmap.
[[nodiscard]] double IECalcStdDev(const TIEBitmap& bitmap, const TIEArea& area, const TIESelected& selected = {});
