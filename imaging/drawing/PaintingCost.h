// What painting counts in the decoding budget: as many bytes as are decoded in the same time.
#pragma once

#include <QPainterPath>

constexpr double IECostOfFilledPixel = 1.0 / 4;
constexpr double IECostOfOutlinePixel = 2;

double IEOutlineLength(const QPainterPath& path); // no less than the true one

// Of a fill that is seen only within `seen`. A path that is the outline of a line covers no more than the line's width
// along it.
double IECostOfFill(const QPainterPath& path, const QRectF& seen, double lineWidth = 1e9);
