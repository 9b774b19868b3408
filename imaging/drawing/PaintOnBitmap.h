#pragma once

#include <functional>

class QPainter;
class QRect;
class TIEBitmap;

// Lets `draw` paint on an area of a bitmap of any format, in the bitmap's coordinates. What a painter can't reach in
// place goes through 32-bit copies, tile by tile, of which only the pixels that changed are converted back.
void IEPaintOnBitmap(TIEBitmap& bitmap, const QRect& area, bool writeAlpha, const std::function<void(QPainter&)>& draw);
