// Builds an outline step by step. Angles are degrees: 0 points right, 90 up.
#pragma once

#include "imaging/drawing/Points.h"

namespace IEShapes {

constexpr TDPoint Center = { 0.5, 0.5 };

TDPoint Towards(TDPoint from, double angle, double radiusX, double radiusY);
int Segments(int least, int degrees); // of a curve, by the global curve quality

class TOutline
{
public:
    explicit TOutline(int pointCount, int arcSegments = 1);

    void IEAppendPoint(TDPoint point) { fPoints.push_back(point); }
    // Along the ellipse on which the last point lies at the angle `start`; a positive sweep is counter-clockwise.
    void IEAppendArc(int segments, double diameterX, double diameterY, double sweep, double start);
    // Along a circle that bows to the right of the way, or with a negative bulge to the left. 1 is a half circle,
    // and the larger the flatter.
    void IEAppendBulgeArc(int segments, TDPoint to, double bulge);

    // The same for chains of steps, with the outline's own count of segments.
    TOutline& To(double x, double y);
    TOutline& Through(std::initializer_list<TDPoint> points);
    TOutline& Arc(double diameterX, double diameterY, double sweep, double start);
    TOutline& Bulge(double bulge, double x, double y);

    TIEDPointArray Finish(); // raises when there aren't as many points as were announced

private:
    TIEDPointArray fPoints;
    int fPointCount;
    int fSegments;
};

} // namespace IEShapes
