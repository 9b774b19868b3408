#pragma once

#include "imaging/bitmap/Mask.h"

enum TIEShape : uint8_t;

// An 8-bit mask for an image of `size` that chooses a shape of the catalogue, turned clockwise within `box`.
[[nodiscard]] TIEMask IEShapeMask(
    QSize size, QRect box, TIEShape shape, bool adjustAspectRatio, int angle, int shapeModifier, bool antiAlias);
