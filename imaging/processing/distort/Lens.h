// Distortions of lenses, for ie24RGB. Alpha moves with the pixels.
#pragma once

#include "imaging/bitmap/Progress.h"

#include <QPointF>

class TIEBitmap;

// An ellipsoid of glass around (cx, cy). A positive index of refraction magnifies, a negative one shrinks; between -1
// and 1 nothing happens.
void IELens(TIEBitmap& bitmap, int cx, int cy, int width, int height, double refraction,
    const TIEProgressEvent& onProgress = {});

// What is seen at (px, py) inside a lens of these radii, both counted from its middle.
[[nodiscard]] QPointF IELensRefract(double refraction, double rx, double ry, double px, double py);

// A pixel at the distance r from the middle, in halves of the shorter side, comes from A r³ + B r² + C r + D times as
// far out.
struct TIERadialPolynomial
{
    double A = 0, B = 0, C = 0, D = 1;
};
void IERadialStretch(TIEBitmap& bitmap, const TIERadialPolynomial& red, const TIERadialPolynomial& green,
    const TIERadialPolynomial& blue, const TIEProgressEvent& onProgress = {});
