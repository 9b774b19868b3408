#pragma once

#include <cstdint>

class TIEBitmap;

enum TFlipDir : uint8_t {
    fdHorizontal, // left becomes right
    fdVertical, // top becomes bottom
    fdNone
};

// Mirrors an image of any format in place, with its alpha plane.
void IEFlipBitmap(TIEBitmap& bitmap, TFlipDir direction);
