#include "imaging/drawing/Points.h"

#include <QTransform>

#include <algorithm>
#include <limits>

QRectF IEPointsBounds(std::span<const TDPoint> points)
{
    constexpr double Far = std::numeric_limits<double>::infinity();
    double left = Far, top = Far, right = -Far, bottom = -Far;
    for (const TDPoint point : points) {
        if (IEIsBreakPoint(point))
            continue;
        left = std::min(left, point.X);
        top = std::min(top, point.Y);
        right = std::max(right, point.X);
        bottom = std::max(bottom, point.Y);
    }
    return left > right ? QRectF() : QRectF(QPointF(left, top), QPointF(right, bottom));
}

void IETransformPoints(std::span<TDPoint> points, const QTransform& transform)
{
    for (TDPoint& point : points)
        if (!IEIsBreakPoint(point))
            point = TDPoint::Of(transform.map(point.ToQPointF()));
}

void IERotatePoints(std::span<TDPoint> points, double degreesClockwise, QPointF center)
{
    IETransformPoints(points,
        QTransform().translate(center.x(), center.y()).rotate(degreesClockwise).translate(-center.x(), -center.y()));
}

QTransform IEFitTransform(const QRectF& bounds, const QRectF& target, bool keepAspect)
{
    const auto scaleOf = [](double extent, double size) { return extent == 0 || size == 0 ? 1 : size / extent; };
    double scaleX = scaleOf(bounds.width(), target.width()), scaleY = scaleOf(bounds.height(), target.height());
    QPointF corner = target.topLeft();
    if (keepAspect) {
        scaleX = scaleY = std::min(scaleX, scaleY);
        corner = target.center() - QPointF(bounds.width(), bounds.height()) * scaleX / 2;
    }
    return { scaleX, 0, 0, scaleY, corner.x() - bounds.left() * scaleX, corner.y() - bounds.top() * scaleY };
}

void IEFitPoints(std::span<TDPoint> points, const QRectF& target, bool keepAspect)
{
    IETransformPoints(points, IEFitTransform(IEPointsBounds(points), target, keepAspect));
}
