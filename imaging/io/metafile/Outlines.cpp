#include "imaging/io/metafile/Outlines.h"

#include <QLineF>
#include <QPolygonF>
#include <QTransform>

#include <cmath>

namespace {

// One step of Sutherland and Hodgman: keeps the side where `depth` isn't negative.
template <typename Depth> QPolygonF CutAtEdge(const QPolygonF& polygon, Depth depth)
{
    QPolygonF kept;
    for (qsizetype i = 0; i < polygon.size(); ++i) {
        const QPointF from = polygon[i], to = polygon[(i + 1) % polygon.size()];
        const double a = depth(from), b = depth(to);
        if (a >= 0)
            kept << from;
        if ((a >= 0) != (b >= 0))
            kept << from + (to - from) * (a / (a - b));
    }
    return kept;
}

} // namespace

bool IEIsWithinReach(const QPainterPath& path)
{
    constexpr double Farthest = 1e8;
    for (int i = 0; i < path.elementCount(); ++i)
        if (!(QPointF(path.elementAt(i)).manhattanLength() < Farthest))
            return false;
    return true;
}

bool IEIsRectilinear(const QPainterPath& path)
{
    for (int i = 1; i < path.elementCount(); ++i) {
        const QPainterPath::Element from = path.elementAt(i - 1), to = path.elementAt(i);
        if (to.isCurveTo() || (to.isLineTo() && std::abs(from.x - to.x) > 1e-6 && std::abs(from.y - to.y) > 1e-6))
            return false;
    }
    return true;
}

QPainterPath IERectPath(const QRectF& rect)
{
    QPainterPath path;
    path.addRect(rect);
    return path;
}

QPainterPath IESnappedPath(QPainterPath path, double offset, QSize size)
{
    const auto snapped = [offset](double value, int side) {
        const double corner = std::floor(value + 0.5);
        return corner == side ? corner - offset : corner + offset;
    };
    for (int i = 0; i < path.elementCount(); ++i) {
        const QPointF point = path.elementAt(i);
        path.setElementPositionAt(i, snapped(point.x(), size.width()), snapped(point.y(), size.height()));
    }
    return path;
}

QPainterPath IECutPath(const QPainterPath& path, const QRectF& box)
{
    QPainterPath cut;
    cut.setFillRule(path.fillRule());
    for (QPolygonF polygon : path.toSubpathPolygons()) {
        polygon = CutAtEdge(polygon, [&](QPointF p) { return p.x() - box.left(); });
        polygon = CutAtEdge(polygon, [&](QPointF p) { return box.right() - p.x(); });
        polygon = CutAtEdge(polygon, [&](QPointF p) { return p.y() - box.top(); });
        polygon = CutAtEdge(polygon, [&](QPointF p) { return box.bottom() - p.y(); });
        cut.addPolygon(polygon);
        cut.closeSubpath();
    }
    return cut;
}
