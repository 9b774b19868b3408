#include "imaging/drawing/PaintingCost.h"

#include <cmath>

namespace {

// Each pixel of the inside lies in one of the triangles between a side and the centre.
double CoveredArea(const QPainterPath& path)
{
    const QPointF centre = path.controlPointRect().center();
    const auto triangle = [centre](QPointF from, QPointF to) {
        from -= centre;
        to -= centre;
        return std::abs(from.x() * to.y() - from.y() * to.x()) / 2;
    };
    double area = 0;
    QPointF start, last;
    for (int i = 0; i < path.elementCount(); ++i) {
        const QPainterPath::Element element = path.elementAt(i);
        if (element.isMoveTo()) {
            area += triangle(last, start);
            start = element;
        } else {
            area += triangle(last, element);
        }
        last = element;
    }
    return area + triangle(last, start);
}

} // namespace

double IEOutlineLength(const QPainterPath& path)
{
    double length = 0;
    for (int i = 1; i < path.elementCount(); ++i)
        if (!path.elementAt(i).isMoveTo())
            length += (QPointF(path.elementAt(i)) - path.elementAt(i - 1)).manhattanLength();
    return length;
}

double IECostOfFill(const QPainterPath& path, const QRectF& seen, double lineWidth)
{
    const QRectF box = path.controlPointRect() & seen;
    const double length = std::min(IEOutlineLength(path), (box.width() + box.height()) * path.elementCount());
    const double area = std::min({ box.width() * box.height(), CoveredArea(path), length * lineWidth / 2 });
    // The painter searches among the lines that lie across a row, longer in large paths; IEFillPath doesn't leave it
    // those of dense ones, and goes through all pixels of their box instead.
    constexpr double Dense = 100, CostOfDensePixel = 4, CostOfSearch = 1.0 / 20;
    const double across = std::min(length / std::max(box.height(), 1.0), double(path.elementCount()));
    if (across > Dense)
        return box.width() * box.height() * IECostOfDrawnPixel + length * CostOfDensePixel;
    const double search = across * std::pow(box.width() * box.height(), 0.25) * CostOfSearch;
    return area * IECostOfFilledPixel + length * (IECostOfOutlinePixel + search);
}
