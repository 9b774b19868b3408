#pragma once

#include "imaging/bitmap/Progress.h"

class TIEBitmap;

// Any image becomes an ie8g one: a quarter of the length of its gradient, inside a black frame of one pixel.
void IESobel(TIEBitmap& bitmap, const TIEProgressEvent& onProgress = {});
