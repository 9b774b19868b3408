// Takes pixels out of a selection, and puts others into it. An empty mask selects everything.
#pragma once

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Mask.h"

QRect IESelectedBox(const TIEBitmap& bitmap, const TIEMask& mask);

// The pixels of `box`; those that aren't selected have the colour `fill` and are transparent.
TIEBitmap IECopySelected(const TIEBitmap& bitmap, const TIEMask& mask, const QRect& box, TColor fill);

// `at` is the corner of the mask's bounding box, where it has one. With `mergeAlpha` the picture is laid over what is
// there; else it takes its place, with its alpha.
void IEPasteSelected(TIEBitmap& bitmap, const TIEMask& mask, const TIEBitmap& picture, QPoint at, bool mergeAlpha);
