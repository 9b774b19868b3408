#pragma once

#include "imaging/processing/pixels/Area.h"

// Darkens strongly red pixels toward neutral. For ie24RGB.
void IERemoveRedEyes(TIEBitmap& bitmap, const TIEArea& area, const TIEProgressEvent& onProgress = {});
