#pragma once

#include "imaging/bitmap/ResampleFilter.h"

class TIEMask;

// The selection for an image of another size. Edges of an 8-bit mask are filtered, a 1-bit mask takes the nearest
// pixel.
void IEResampleMask(TIEMask& mask, int width, int height, TResampleFilter filter = rfFastLinear);
