#include "imaging/layers/PolylineLayer.h"

#include "imaging/drawing/Canvas.h"

#include <cmath>

namespace {

QRectF BoundsOf(const TIEDPointsList& list)
{
    return list.Formats.empty() ? IEPointsBounds(list.Points) : IEPathOf(list.Points, list.Formats).boundingRect();
}

// The image of an ellipse is an ellipse: its axes are those of the matrix's singular values.
void TransformArc(TIEPointFormat& arc, const QTransform& transform)
{
    const QTransform m = QTransform().rotate(arc.CurveX2).scale(arc.CurveX1, arc.CurveY1) * transform;
    const QLineF turn({}, QPointF(m.m11() + m.m22(), m.m21() - m.m12()) / 2);
    const QLineF mirror({}, QPointF(m.m11() - m.m22(), -m.m12() - m.m21()) / 2);
    arc.CurveX1 = turn.length() + mirror.length();
    arc.CurveY1 = std::abs(turn.length() - mirror.length());
    arc.CurveX2 = (turn.angle() + mirror.angle()) / 2;
    arc.ArcSweepCW ^= transform.determinant() < 0;
}

} // namespace

TIEDPointsList IETransformed(TIEDPointsList list, const QTransform& transform)
{
    IETransformPoints(list.Points, transform);
    for (TIEPointFormat& format : list.Formats) {
        if (format.Action == iepaBezierCurveTo || format.Action == iepaQuadraticCurveTo)
            transform.map(format.CurveX1, format.CurveY1, &format.CurveX1, &format.CurveY1);
        if (format.Action == iepaBezierCurveTo)
            transform.map(format.CurveX2, format.CurveY2, &format.CurveX2, &format.CurveY2);
        if (format.Action == iepaArcTo && transform.isScaling())
            TransformArc(format, transform);
    }
    return list;
}

TIEDPointsList IEPointsListOf(const QPainterPath& outline)
{
    TIEDPointsList list;
    QPointF start;
    for (int i = 0; i < outline.elementCount(); ++i) {
        const QPainterPath::Element first = outline.elementAt(i);
        TIEPointFormat format = { first.isMoveTo() ? iepaMoveTo : iepaLineTo };
        if (first.isCurveTo()) {
            format = { iepaBezierCurveTo, false, first.x, first.y, outline.elementAt(i + 1).x,
                outline.elementAt(i + 1).y };
            i += 2;
        }
        const QPointF point = outline.elementAt(i);
        if (first.isMoveTo())
            start = point;
        format.ClosePath = !first.isMoveTo() && point == start
            && (i + 1 == outline.elementCount() || outline.elementAt(i + 1).isMoveTo());
        list.Points.push_back(TDPoint::Of(point));
        list.Formats.push_back(format);
    }
    return list;
}

TIEPolylineLayer::TIEPolylineLayer()
    : TIELayerWith(ielkPolyline)
{
    BorderColor = clBlack;
    BorderWidth = 2;
}

TIEDPointsList TIEPolylineLayer::Points() const
{
    const QRectF own = BoundsOf(UnplacedPoints);
    return own == Rect() ? UnplacedPoints : IETransformed(UnplacedPoints, IEFitTransform(own, Rect()));
}

void TIEPolylineLayer::SetPoints(TIEDPointsList points)
{
    UnplacedPoints = std::move(points);
    if (!UnplacedPoints.Formats.empty())
        UnplacedPoints.Formats.resize(UnplacedPoints.Points.size());
    SetRect(BoundsOf(UnplacedPoints));
}

void TIEPolylineLayer::AddPoint(TDPoint point)
{
    FixRotation();
    UnplacedPoints.Points.push_back(point);
    SetPoints(std::move(UnplacedPoints));
}

void TIEPolylineLayer::FixRotation()
{
    SetPoints(IETransformed(Points(), Transform()));
    Rotate = 0;
    Flip = fdNone;
}

QPainterPath TIEPolylineLayer::Path() const
{
    const TIEDPointsList list = Points();
    return list.Formats.empty() ? IECurvedPathOf(list.Points, PolylineClosed, AutoCurving)
                                : IEPathOf(list.Points, list.Formats);
}

TIEPen TIEPolylineLayer::BorderPen(double zoom) const
{
    return { BorderColor, ShownWidth(BorderWidth, zoom), 255, LineStyle, ieljRound };
}

QRectF TIEPolylineLayer::ContentBounds(double zoom) const
{
    const double reach = BorderPen(zoom).Reach() / 2;
    return UnplacedPoints.Points.empty() ? QRectF()
                                         : Transform(zoom).mapRect(Rect().adjusted(-reach, -reach, reach, reach));
}

double TIEPolylineLayer::PreferredAspectRatio() const
{
    const QRectF own = BoundsOf(UnplacedPoints);
    return OriginalAspectRatio > 0 || own.isEmpty() ? OriginalAspectRatio : own.width() / own.height();
}

void TIEPolylineLayer::DrawContent(TIECanvas& canvas, const TIELayerScene&) const
{
    canvas.Brush.FillMode = iefmFillModeWinding;
    canvas.DrawPath(Path());
}
