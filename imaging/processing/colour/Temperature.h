#pragma once

#include "imaging/processing/pixels/Area.h"

// White becomes the colour of a black body at 1000 to 40000 kelvin. For ie24RGB and ie32RGB.
void IEAdjustTemperature(TIEBitmap& bitmap, const TIEArea& area, int kelvin, const TIEProgressEvent& onProgress = {});
