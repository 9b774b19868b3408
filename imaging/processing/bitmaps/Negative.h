#pragma once

#include "imaging/bitmap/Progress.h"

class TIEBitmap;

enum TIEChannel : uint8_t { iecRed = 1, iecGreen = 2, iecBlue = 4 };
using TIEChannels = uint8_t; // a set of them; none means all three

// Inverts the colours inside the rectangle, its right and bottom edge excluded. Gray formats have no channels to
// choose from; of ie8p the whole palette is inverted. Alpha stays.
void IENegative(TIEBitmap& bitmap, int x1, int y1, int x2, int y2, TIEChannels channels = 0,
    const TIEProgressEvent& onProgress = {});
