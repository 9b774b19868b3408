#pragma once

#include "imaging/layers/Layer.h"

// The elements of one layer, with embedded pictures in the given file type. A layer whose look they can't express
// (shadow, gradient, mask, blending, …) becomes a picture of that look.
QString IESVGOfLayer(TIELayerSpan layers, size_t index, int imageCompression);
