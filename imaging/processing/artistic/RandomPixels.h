#pragma once

#include "imaging/processing/pixels/Area.h"

// Replaces the pixels by Gaussian noise, each channel by itself; 1 is white. For ie1g, ie8g, ie24RGB and ie32RGB.
void IERandomPixels(TIEBitmap& bitmap, const TIEArea& area, double mean, double standardDeviation);
