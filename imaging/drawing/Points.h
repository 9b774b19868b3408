// Lists of points that describe outlines. X grows to the right, Y downwards.
#pragma once

#include <QPainterPath>
#include <QRectF>

#include <span>
#include <vector>

struct TDPoint
{
    double X = 0, Y = 0;
    constexpr bool operator==(const TDPoint&) const = default;
    constexpr QPointF ToQPointF() const { return { X, Y }; }
    static constexpr TDPoint Of(QPointF point) { return { point.x(), point.y() }; }
};

using TIEDPointArray = std::vector<TDPoint>;

// Markers that stand between two outlines of one list.
constexpr TDPoint IEClosingBreak = { 1048558, 1048558 }; // the outline before it is closed
constexpr TDPoint IEOpenBreak = { 1048575, 1048575 };

constexpr bool IEIsBreakPoint(TDPoint point)
{
    return point == IEClosingBreak || point.X == IEOpenBreak.X || point.Y == IEOpenBreak.Y;
}

// The ordinals are stored in files.
enum TIEPathAction : uint8_t { iepaMoveTo, iepaLineTo, iepaBezierCurveTo, iepaQuadraticCurveTo, iepaArcTo };

// How the point of the same index is reached. Of an arc, CurveX1 and CurveY1 are the radii and CurveX2 is the turn of
// its x axis in degrees; of a curve, they are the control points.
struct TIEPointFormat
{
    TIEPathAction Action = iepaLineTo;
    bool ClosePath = false;
    double CurveX1 = 0, CurveY1 = 0, CurveX2 = 0, CurveY2 = 0;
    bool ArcLarge = false;
    bool ArcSweepCW = false;
    bool operator==(const TIEPointFormat&) const = default;
};

// ---- None of these counts or moves a break marker
QRectF IEPointsBounds(std::span<const TDPoint> points);
void IETransformPoints(std::span<TDPoint> points, const QTransform& transform);
void IERotatePoints(std::span<TDPoint> points, double degreesClockwise, QPointF center);
// Maps the bounds onto `target`. An axis without extent, on either side, isn't scaled.
void IEFitPoints(std::span<TDPoint> points, const QRectF& target, bool keepAspect = false);
QTransform IEFitTransform(const QRectF& bounds, const QRectF& target, bool keepAspect = false);

// A sub-path for each outline.
QPainterPath IEPathOf(std::span<const TDPoint> points, bool closed);
QPainterPath IEPathOf(std::span<const TDPoint> points, std::span<const TIEPointFormat> formats);
// The same with each corner cut off by a curve that begins `percent` of the way to the middle of its sides.
QPainterPath IECurvedPathOf(std::span<const TDPoint> points, bool closed, int percent);
