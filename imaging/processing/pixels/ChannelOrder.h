// Exchanges red and blue: many formats store red first, the bitmap blue first.
#pragma once

#include "imaging/bitmap/Pixels.h"

#include <cstddef>

void IESwapRedBlue(void* pixels, size_t count); // 3-byte pixels, in place
void IECopySwapRedBlue(void* dest, const void* source, size_t count); // the two may be the same
void IESwapRedBlueTriples(TRGB* palette, size_t count);
void IESwapRedBlue48(void* pixels, size_t count); // pixels of three 16-bit words, in place
