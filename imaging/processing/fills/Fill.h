// Fills a rectangle of a bitmap of any format. Its right and bottom edge are excluded.
#pragma once

#include "imaging/bitmap/Pixels.h"
#include "imaging/processing/pixels/Area.h"

enum TIEGradientDir : uint8_t { gdHorizontal, gdVertical };

// Which part of a gradient takes more than its share of the way.
enum TIEWeighting : uint8_t { iewLinear, iewStartAndEnd, iewStart, iewEnd, iewMiddle };

// ---- The alpha stays. In a 1-bit image every colour with some red is white.
void IEFillRectColor(
    TIEBitmap& bitmap, int x1, int y1, int x2, int y2, TRGB color, const TIEProgressEvent& onProgress = {});
void IEGradientFillRect(
    TIEBitmap& bitmap, const TIEArea& area, TColor start, TColor end, TIEGradientDir direction, TIEWeighting weighting);

// ---- The colours stay
void IEAlphaGradientRect(
    TIEBitmap& bitmap, const TIEArea& area, int start, int end, TIEGradientDir direction, TIEWeighting weighting);
