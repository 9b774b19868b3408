// Decoders of the block compressions BC1 to BC7: each turns one block into 4 x 4 pixels, row by row.
#pragma once

#include "imaging/bitmap/Pixels.h"

using TBlockDecoder = void (*)(const uint8_t* block, TRGBA* pixels);

// ---- 8 bytes for a block
void DecodeBC1(const uint8_t* block, TRGBA* pixels);
void DecodeBC4(const uint8_t* block, TRGBA* pixels); // one channel, shown as gray
void DecodeBC4Signed(const uint8_t* block, TRGBA* pixels);

// ---- 16 bytes
void DecodeBC2(const uint8_t* block, TRGBA* pixels);
void DecodeBC3(const uint8_t* block, TRGBA* pixels);
void DecodeBC5(const uint8_t* block, TRGBA* pixels); // red and green
void DecodeBC5Signed(const uint8_t* block, TRGBA* pixels);
void DecodeBC6H(const uint8_t* block, TRGBA* pixels); // light from 0 to 1; what is brighter becomes white
void DecodeBC6HSigned(const uint8_t* block, TRGBA* pixels);
void DecodeBC7(const uint8_t* block, TRGBA* pixels);
