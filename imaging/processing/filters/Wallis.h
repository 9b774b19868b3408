// Wallis's filter: brings the lightness around each pixel towards one mean and one deviation.
#pragma once

#include "imaging/processing/pixels/Area.h"

struct TIEWallisOptions
{
    int WinWidth = 2, WinHeight = 2; // percent of the area's shorter side; at least 21 pixels
    int Mean = 50, StDev = 50, InGain = 50;
    int Edge = 10; // percent with which the wanted mean counts against the one that is there
    int Limit = 50;
    bool Thresholding = false; // black and white only
};

// For ie24RGB and ie32RGB. Beyond the area its pixels are mirrored.
void IEWallisFilter(
    TIEBitmap& bitmap, const TIEArea& area, const TIEWallisOptions& options, const TIEProgressEvent& onProgress = {});
