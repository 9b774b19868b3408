// Reductions to 1 bit that keep thin strokes: a pixel takes the winning colour when any pixel of its block has it.
#pragma once

#include "imaging/bitmap/Progress.h"

class TIEBitmap;

// From ie1g or ie24RGB; the target becomes ie1g.
void IEProjectResample(
    const TIEBitmap& source, TIEBitmap& target, bool whiteWins, const TIEProgressEvent& onProgress = {});
