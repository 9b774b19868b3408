// Filling along a selection.
#pragma once

#include "imaging/bitmap/Pixels.h"

class TIEBitmap;
class TIEMask;

// An empty mask changes nothing in any of them.
void IEFillMaskedRegion(TIEBitmap& bitmap, const TIEMask& mask, TColor color); // alpha stays
void IEFillMaskedAlpha(TIEBitmap& bitmap, const TIEMask& mask, uint8_t alpha);
void IEMaskToAlpha(TIEBitmap& bitmap, const TIEMask& mask); // what isn't selected becomes transparent
