#include "imaging/drawing/shapes/Outline.h"

#include "imaging/bitmap/Exception.h"
#include "imaging/bitmap/GlobalSettings.h"

#include <QtMath>

namespace IEShapes {

TDPoint Towards(TDPoint from, double angle, double radiusX, double radiusY)
{
    const double radians = qDegreesToRadians(angle);
    return { from.X + radiusX * std::cos(radians), from.Y - radiusY * std::sin(radians) };
}

int Segments(int least, int degrees)
{
    return std::max(least, degrees / std::max(1, IEGlobalSettings().LayerCurveQuality));
}

TOutline::TOutline(int pointCount, int arcSegments)
    : fPointCount(pointCount)
    , fSegments(arcSegments)
{
    fPoints.reserve(size_t(pointCount));
}

void TOutline::IEAppendArc(int segments, double diameterX, double diameterY, double sweep, double start)
{
    if (sweep == 0 || sweep > 360)
        throw EIEException("Unexpected SweepAngle");
    const TDPoint center = Towards(fPoints.back(), start - 180, diameterX / 2, diameterY / 2);
    for (int i = 1; i <= segments; ++i)
        IEAppendPoint(Towards(center, start + i * sweep / segments, diameterX / 2, diameterY / 2));
}

void TOutline::IEAppendBulgeArc(int segments, TDPoint to, double bulge)
{
    const QLineF chord(fPoints.back().ToQPointF(), to.ToQPointF());
    const double size = std::abs(bulge);
    const double shift = size < 1 ? (1 / size - 1) * 5 / 8 : 1 - size; // of the centre towards the bow, in half chords
    const double halfSweep = std::copysign(90 + qRadiansToDegrees(std::atan(shift)), bulge);
    const double diameter = chord.length() * std::hypot(1, shift);
    IEAppendArc(segments, diameter, diameter, 2 * halfSweep, chord.angle() - std::copysign(90, bulge) - halfSweep);
    fPoints.back() = to;
}

TOutline& TOutline::To(double x, double y)
{
    IEAppendPoint({ x, y });
    return *this;
}

TOutline& TOutline::Through(std::initializer_list<TDPoint> points)
{
    for (const TDPoint point : points)
        IEAppendPoint(point);
    return *this;
}

TOutline& TOutline::Arc(double diameterX, double diameterY, double sweep, double start)
{
    IEAppendArc(fSegments, diameterX, diameterY, sweep, start);
    return *this;
}

TOutline& TOutline::Bulge(double bulge, double x, double y)
{
    IEAppendBulgeArc(fSegments, { x, y }, bulge);
    return *this;
}

TIEDPointArray TOutline::Finish()
{
    if (int(fPoints.size()) != fPointCount)
        throw EIEException(
            QString::asprintf("Unexpected point count (%d<>%d)", int(fPoints.size()), fPointCount).toStdString());
    return std::move(fPoints);
}

} // namespace IEShapes
