// Filling along a selection.
#pragma once

#include "imaging/bitmap/Pixels.h"

#include <optional>

class TIEBitmap;
class TIEMask;

// An empty mask changes nothing in any of them.
// Without one given, alpha stays.
void IEFillMaskedRegion(
    TIEBitmap& bitmap, const TIEMask& mask, TColor color, std::optional<uint8_t> alpha = std::nullopt);
void IEMaskToAlpha(TIEBitmap& bitmap, const TIEMask& mask); // what isn't selected becomes transparent
