#include "controls/layers/LayerGrips.h"

#include "controls/layers/LayerEditing.h"
#include "imaging/layers/AngleLayer.h"
#include "imaging/layers/LineLayer.h"
#include "imaging/layers/PolylineLayer.h"

#include <cmath>

namespace {

constexpr double TurnGripAway = 26; // in the view
constexpr double LeastSideWithGrip = 36;

TIEDPointArray PointsOf(const TIELayer& layer)
{
    const auto listed = [](const auto& points) { return TIEDPointArray(points.begin(), points.end()); };
    if (const auto* line = dynamic_cast<const TIELineLayer*>(&layer))
        return listed(line->Points());
    if (const auto* angle = dynamic_cast<const TIEAngleLayer*>(&layer))
        return listed(angle->Points());
    if (const auto* polyline = dynamic_cast<const TIEPolylineLayer*>(&layer))
        return IETransformed(polyline->Points(), layer.Transform()).Points;
    return {};
}

void SetPoints(TIELayer& layer, const TIEDPointArray& points)
{
    if (auto* line = dynamic_cast<TIELineLayer*>(&layer))
        line->SetPoints(points[0], points[1]);
    if (auto* angle = dynamic_cast<TIEAngleLayer*>(&layer))
        angle->SetPoints(points[0], points[1], points[2]);
    if (auto* polyline = dynamic_cast<TIEPolylineLayer*>(&layer)) {
        polyline->FixRotation();
        polyline->SetPoints({ points, polyline->UnplacedPoints.Formats });
    }
}

bool IsAllPoints(const TIELayer& layer)
{
    return layer.Kind() == ielkLine || layer.Kind() == ielkAngle;
}

QPointF PlaceIn(const QRectF& rect, QPointF share)
{
    return rect.topLeft() + QPointF(rect.width() * share.x(), rect.height() * share.y());
}

} // namespace

std::vector<TIELayerGrip> IELayerGrips(const TIELayer& layer, const QTransform& pageToView, uint32_t interact)
{
    std::vector<TIELayerGrip> grips;
    if (IsAllPoints(layer) ? interact & (mlResizeLayers | mlRotateLayers | mlEditLayerPoints)
                           : interact & mlEditLayerPoints) {
        const TIEDPointArray points = PointsOf(layer);
        for (size_t i = 0; i < points.size(); ++i)
            if (!IEIsBreakPoint(points[i]))
                grips.push_back({ TIELayerGrip::Point, pageToView.map(points[i].ToQPointF()), {}, i });
    }
    if (!grips.empty())
        return grips;
    const QTransform toView = layer.Transform() * pageToView;
    const auto inView = [&](QPoint side) {
        return toView.map(PlaceIn(layer.Rect(), QPointF(side + QPoint(1, 1)) / 2));
    };
    for (const QPoint side :
        { QPoint(1, 1), { -1, 1 }, { 1, -1 }, { -1, -1 }, { 1, 0 }, { 0, 1 }, { -1, 0 }, { 0, -1 } }) {
        const bool isCorner = side.x() != 0 && side.y() != 0;
        const double length = QLineF(inView(side.transposed()), inView(-side.transposed())).length();
        if ((interact & mlResizeLayers) && (isCorner || length >= LeastSideWithGrip))
            grips.push_back({ TIELayerGrip::Edge, inView(side), side });
    }
    if (interact & mlRotateLayers) {
        const QPointF up = QLineF::fromPolar(TurnGripAway, 90 + layer.Rotate).p2();
        grips.push_back({ TIELayerGrip::Turn, inView({ 0, layer.Flip == fdVertical ? 1 : -1 }) + up });
    }
    return grips;
}

QPainterPath IELayerBox(const TIELayer& layer, const QTransform& pageToView)
{
    QPainterPath box;
    box.addRect(layer.Rect());
    return (layer.Transform() * pageToView).map(box);
}

bool IELayerContains(const TIELayer& layer, QPointF point, double tolerance)
{
    const auto* const polyline = dynamic_cast<const TIEPolylineLayer*>(&layer);
    if (!polyline && !IsAllPoints(layer))
        return layer.Rect().contains(layer.Transform().inverted().map(point));
    if (!layer.ContentBounds().adjusted(-tolerance, -tolerance, tolerance, tolerance).contains(point))
        return false;
    const auto* const line = dynamic_cast<const TIELineLayer*>(&layer);
    const QPainterPath path = polyline ? layer.Transform().map(polyline->Path())
        : line                         ? line->Parts().Line
                                       : IEPathOf(PointsOf(layer), false);
    QPainterPathStroker stroker;
    stroker.setWidth((line ? line->LineWidth : layer.BorderWidth) + 2 * tolerance);
    return stroker.createStroke(path).contains(point)
        || (polyline && (polyline->PolylineClosed || layer.FillColor != clNone) && path.contains(point));
}

QRectF IEDraggedShare(const TIELayer& layer, QPoint side, QPointF by, bool keepAspect, bool aboutMiddle)
{
    const QTransform toOwn = layer.Transform().inverted();
    const QPointF moved = (toOwn.map(by) - toOwn.map(QPointF())) * (aboutMiddle ? 2 : 1);
    const QSizeF size = layer.Rect().size().expandedTo({ 1, 1 });
    QSizeF factor(1 + moved.x() * side.x() / size.width(), 1 + moved.y() * side.y() / size.height());
    if (keepAspect) { // as far as the pointer has come along the diagonal
        const QPointF diagonal(size.width() * side.x(), size.height() * side.y());
        const double along = 1 + QPointF::dotProduct(moved, diagonal) / QPointF::dotProduct(diagonal, diagonal);
        factor = QSizeF(1, 1) * std::max(along, 1 / std::min(size.width(), size.height()));
    }
    factor = factor.expandedTo({ 1 / size.width(), 1 / size.height() });
    const auto start = [&](int direction, double length) {
        return (1 - length) * (aboutMiddle ? 1 : 1 - direction) / 2;
    };
    return { { start(side.x(), factor.width()), start(side.y(), factor.height()) }, factor };
}

void IEResizeLayer(TIELayer& layer, const QRectF& share)
{
    const QRectF before = layer.Rect();
    const auto place = [&](QPointF part) {
        return before.topLeft() + (PlaceIn(before, part) - before.topLeft()).toPoint();
    };
    const QPointF corner = place(share.topLeft()), extent = place(share.bottomRight()) - corner;
    const QRectF rect(corner, QSizeF(extent.x(), extent.y()).expandedTo(before.size().boundedTo({ 1, 1 })));
    // It turns about a point that moves with its size.
    const QPointF wanted = layer.Transform().map(rect.center());
    layer.SetRect(rect);
    layer.SetRect(rect.translated(wanted - layer.Transform().map(rect.center())));
}

QPointF IELayerPivot(const TIELayer& layer)
{
    return PlaceIn(layer.Rect(), { layer.RotateCenterX, layer.RotateCenterY });
}

void IEMoveLayerPoint(TIELayer& layer, size_t index, QPointF by, bool snap)
{
    TIEDPointArray points = PointsOf(layer);
    const QPointF to = points[index].ToQPointF() + by;
    const TDPoint neighbour = points[index > 0 ? index - 1 : std::min<size_t>(1, points.size() - 1)];
    const QPointF exact = snap && !IEIsBreakPoint(neighbour) ? IESnappedToAngle(neighbour.ToQPointF(), to) : to;
    points[index] = TDPoint::Of(QPointF(exact.toPoint())); // as files and undo keep it
    SetPoints(layer, points);
}

QPointF IESnappedToAngle(QPointF from, QPointF to)
{
    QLineF line(from, to);
    line.setAngle(std::round(line.angle() / IEAngleStep) * IEAngleStep);
    return line.p2();
}
