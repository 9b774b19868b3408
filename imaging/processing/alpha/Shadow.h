// Shadows that an image casts by its alpha plane. Radii are those of the Gaussian blur.
#pragma once

#include "imaging/bitmap/Pixels.h"
#include "imaging/bitmap/Progress.h"

class TIEBitmap;

enum TIEShadowPosition : uint8_t { iespTopLeft, iespTopRight, iespBottomLeft, iespBottomRight, iespAll, iespInner };

// By how much width and height grow to hold a shadow.
int IEShadowMargin(int offsetX, int offsetY, double radius);

// Behind the visible pixels of an ie1g or ie24RGB image. `intensity` is 0 to 100; alpha values below
// `bgAlphaThreshold` cast a shadow but count as background themselves.
void IEAddSoftShadow(TIEBitmap& bitmap, double radius, int offsetX, int offsetY, int intensity, bool adaptSize,
    TRGB shadowColor, int bgAlphaThreshold = 0, const TIEProgressEvent& onProgress = {});

// Tints an ie24RGB image along its transparent parts and its border.
void IEAddInnerShadow(TIEBitmap& bitmap, double radius, int offsetX, int offsetY, TRGB shadowColor,
    const TIEProgressEvent& onProgress = {});
