#pragma once

#include "imaging/bitmap/Pixels.h"

#include <functional>
#include <span>

// Converts one row between 1, 4, 8, 24 and 32 bits a pixel and answers the length of the destination row in bytes (0
// for a depth it doesn't write). Bit rows begin with the most significant bit, 4-bit rows with the high nibble.
// `paletteIndex` serves the way from colours to 4 and 8 bits. Palette entries that are missing count as black.
int IEConvertRowBitDepth(const uint8_t* source, uint8_t* dest, int sourceBits, int destBits, int width,
    std::span<const TRGB> palette, const std::function<int(TRGB)>& paletteIndex = {});
