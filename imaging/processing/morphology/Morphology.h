// Gives each pixel the brightest or the darkest one of the square around it: colours move, and never mix.
#pragma once

#include "imaging/processing/pixels/Area.h"

enum TIEMorphology : uint8_t {
    iemoMaximum,
    iemoMinimum,
    iemoOpening, // minimum, then maximum
    iemoClosing // maximum, then minimum
};

// For ie1g and ie24RGB. `windowSize` is the square's radius; it sees nothing outside the area.
void IEMorphology(TIEBitmap& bitmap, int windowSize, TIEMorphology operation, const TIEArea& area,
    const TIEProgressEvent& onProgress = {});
