// Removes the comb that movement leaves in the two fields of a video frame.
#pragma once

#include <cstdint>

class TIEBitmap;

enum TIEDeinterlaceMode : uint8_t {
    iedDiscard, // the field of the last row replaces the other
    iedIntelliMerge // the same, but only where the two fields differ much
};

void IEDeinterlace(TIEBitmap& bitmap, TIEDeinterlaceMode mode); // for ie24RGB
