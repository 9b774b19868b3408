// The shadows that a view paints on its background, around the picture. What lies outside `image` is left out.
#pragma once

#include "imaging/bitmap/Pixels.h"

class QImage;

// Darkens the columns x1 to x2, or the rows y1 to y2, most at the first. The two bands meet in a slanted joint.
void IEDrawShadowBandRight(QImage& image, int x1, int y1, int x2, int y2);
void IEDrawShadowBandBottom(QImage& image, int x1, int y1, int x2, int y2);

// A blurred edge, `radius` wide, around a rectangle that itself stays as it is; longer by dx and dy to the right and
// downwards.
void IEDrawSoftRectShadow(
    QImage& image, int left, int top, int right, int bottom, int radius, int dx, int dy, TColor color);
