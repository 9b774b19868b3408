// Ways to find the rectangle of an image that holds its content. Right and bottom are its last column and row.
#pragma once

#include "imaging/bitmap/Pixels.h"

#include <QRect>

class TIEBitmap;

// The mean of the pixels at the corners and in the middle of the edges.
[[nodiscard]] TRGB IEEstimateBackgroundColor(const TIEBitmap& bitmap);

// From outside inwards, to where the share `cropThreshold` of a line differs from the background by more than
// `tolerance` in some channel. A blank image is kept whole.
[[nodiscard]] QRect IEAutoCropRect(const TIEBitmap& bitmap, int tolerance, TRGB background, double cropThreshold = 0);

// Peels lines off all sides while more than the share `cropThreshold` of them is background.
[[nodiscard]] QRect IEInnerCropRect(const TIEBitmap& bitmap, int tolerance, TRGB background, double cropThreshold);

// To where two lines in a row are as bright as the average, within its `borderRate`th part. Not valid when there are
// no such lines.
[[nodiscard]] QRect IEAutoCrop2Rect(const TIEBitmap& bitmap, double borderRate);

// Around the pixels whose alpha is above `threshold`; from (width, height) to (-1, -1) when there are none.
[[nodiscard]] QRect IEFindAlphaBounds(const TIEBitmap& bitmap, int threshold);
