// What painting counts as the work of a load, in units of about 4 ns.
#pragma once

#include <QPainterPath>

constexpr double IECostOfFilledPixel = 1.0 / 4;
constexpr double IECostOfOutlinePixel = 10;
constexpr double IECostOfDrawnPixel = 2.5; // of a picture

double IEOutlineLength(const QPainterPath& path); // no less than the true one

// Of a fill that is seen only within `seen`. A path that is the outline of a line covers no more than the line's width
// along it.
double IECostOfFill(const QPainterPath& path, const QRectF& seen, double lineWidth = 1e9);
