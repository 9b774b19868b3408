#include "imaging/processing/transitions/Shapes.h"

#include "imaging/bitmap/Rounding.h"

#include <cmath>
#include <numbers>

namespace {

using enum TDirection;
using enum TEdge;
using std::numbers::pi;

TComplexRegion PolygonRegion(const TEffectFrame& frame, std::initializer_list<TEffectPolygon> polygons)
{
    TComplexRegion region(frame);
    for (const TEffectPolygon& polygon : polygons)
        region.AddPolygon(polygon);
    return region;
}

TComplexRegion RoundRectRegion(const TEffectFrame& frame, const QRect& rect, QSize cornerEllipse)
{
    TComplexRegion region(frame);
    region.AddRoundRect(rect, cornerEllipse);
    return region;
}

TComplexRegion Outside(TComplexRegion region)
{
    region.Invert();
    return region;
}

QPoint Centre(const TEffectFrame& frame)
{
    return { frame.W / 2, frame.H / 2 };
}

QRect Around(QPoint centre, QSize radii)
{
    return { centre - QPoint(radii.width(), radii.height()), 2 * radii };
}

// Of a shape that ends at twice the picture's size, or begins there and closes.
QSize Radii(const TEffectFrame& frame, TGrowth growth)
{
    return growth == TGrowth::Outward ? QSize(frame.X, frame.Y)
                                      : QSize(frame.W / 2 * 2 - frame.X, frame.H / 2 * 2 - frame.Y);
}

TEffectPolygon Diamond(QPoint centre, QSize radii)
{
    const QPoint dx(radii.width(), 0), dy(0, radii.height());
    return { centre - dx, centre - dy, centre + dx, centre + dy };
}

// A triangle that stands on the middle of an edge.
TEffectPolygon Wedge(const TEffectAxis& axis, TEdge edge, int depth, int halfBase)
{
    const int base = axis.From(edge, 0), middle = axis.Breadth / 2;
    return { axis.Point(base, middle - halfBase), axis.Point(axis.From(edge, depth), middle),
        axis.Point(base, middle + halfBase) };
}

TComplexRegion FourWedges(const TEffectFrame& frame, int a, int b)
{
    const TEffectAxis x = frame.Axis(Horizontal), y = frame.Axis(Vertical);
    return PolygonRegion(
        frame, { Wedge(x, Near, a, b), Wedge(x, Far, a, b), Wedge(y, Near, b, a), Wedge(y, Far, b, a) });
}

// Clockwise on the screen.
void RotatePoints(TEffectPolygon& points, QPoint centre, double angle)
{
    const double sine = std::sin(angle), cosine = std::cos(angle);
    for (QPoint& point : points) {
        const QPoint d = point - centre;
        point = centre + QPoint(IERound(d.x() * cosine - d.y() * sine), IERound(d.x() * sine + d.y() * cosine));
    }
}

// One full turn over the transition.
TComplexRegion TurnedRegion(const TEffectFrame& frame, TEffectPolygon points, QPoint pivot)
{
    RotatePoints(points, pivot, (frame.Seed % 2 ? -1 : 1) * frame.Progress * pi / 50);
    return PolygonRegion(frame, { points });
}

// Clockwise from the top left.
TEffectPolygon GrowingBox(const TEffectFrame& frame)
{
    const int m = frame.W / 2, n = frame.H / 2, a = frame.X / 2, b = frame.Y / 2;
    return { { m - a, n - b }, { m + a, n - b }, { m + a, n + b }, { m - a, n + b } };
}

} // namespace

TComplexRegion CreateCurveRegion(const TEffectFrame& frame, TDirection direction, TEdge edge)
{
    const TEffectAxis axis = frame.Axis(direction);
    const auto [from, to] = std::minmax({ axis.From(edge, -2 * axis.Length), axis.From(edge, 2 * axis.Extent) });
    return RoundRectRegion(frame, axis.Rect(from, to, 0, axis.Breadth + 1), { 2 * axis.Length, 2 * axis.Length });
}

TComplexRegion CreateCornerCurveRegion(const TEffectFrame& frame, TEdge xEdge, TEdge yEdge)
{
    const auto span = [](const TEffectAxis& axis, TEdge edge) {
        return std::minmax({ axis.From(edge, -axis.Length), axis.From(edge, 3 * axis.Extent / 2) });
    };
    const auto [left, right] = span(frame.Axis(Horizontal), xEdge);
    const auto [top, bottom] = span(frame.Axis(Vertical), yEdge);
    return RoundRectRegion(frame, { left, top, right - left, bottom - top }, { 2 * frame.W, 2 * frame.H });
}

TComplexRegion CreateEllipseRegion(const TEffectFrame& frame, TGrowth growth)
{
    const QRect box = Around(Centre(frame), Radii(frame, growth));
    if (growth == TGrowth::Outward)
        return RoundRectRegion(frame, box, { 9 * frame.X / 5, 9 * frame.Y / 5 });
    return Outside(RoundRectRegion(frame, box, { 9 * (frame.W - frame.X) / 5, 9 * (frame.H - frame.Y) / 5 }));
}

TComplexRegion CreateClosingBoxRegion(const TEffectFrame& frame)
{
    TComplexRegion box(frame);
    box.AddRect(frame.X / 2, frame.Y / 2, frame.W - frame.X / 2, frame.H - frame.Y / 2);
    return Outside(std::move(box));
}

TComplexRegion CreateDiagonalRegion(const TEffectFrame& frame, TEdge xEdge, TEdge yEdge)
{
    const auto point = [&](int x, int y) {
        return QPoint(frame.Axis(Horizontal).From(xEdge, x), frame.Axis(Vertical).From(yEdge, y));
    };
    return PolygonRegion(frame, { { point(0, 0), point(2 * frame.X, 0), point(0, 2 * frame.Y) } });
}

TComplexRegion CreateWedgeRegion(const TEffectFrame& frame, TDirection direction, TEdge edge)
{
    const TEffectAxis axis = frame.Axis(direction);
    return PolygonRegion(frame, { Wedge(axis, edge, 2 * axis.Extent, axis.CrossExtent) });
}

TComplexRegion CreateBowTieRegion(const TEffectFrame& frame, TDirection direction)
{
    const TEffectAxis axis = frame.Axis(direction);
    const int depth = direction == Horizontal ? frame.X : 2 * frame.Y;
    return PolygonRegion(
        frame, { Wedge(axis, Near, depth, axis.CrossExtent), Wedge(axis, Far, depth, axis.CrossExtent) });
}

TComplexRegion CreateCrossRegion(const TEffectFrame& frame, TGrowth growth)
{
    if (growth == TGrowth::Inward)
        return FourWedges(frame, frame.X / 2, frame.Y / 2);
    return Outside(FourWedges(frame, (frame.W - frame.X) / 2, (frame.H - frame.Y) / 2));
}

TComplexRegion CreateDiamondRegion(const TEffectFrame& frame, TGrowth growth)
{
    TComplexRegion diamond = PolygonRegion(frame, { Diamond(Centre(frame), Radii(frame, growth)) });
    if (growth == TGrowth::Inward)
        diamond.Invert();
    return diamond;
}

TComplexRegion CreateDiamondRingRegion(const TEffectFrame& frame)
{
    const QSize middle(frame.W / 2, frame.H / 2), width(frame.X / 2, frame.Y / 2);
    TComplexRegion ring = PolygonRegion(frame, { Diamond(Centre(frame), middle + width) });
    ring.Intersect(Outside(PolygonRegion(frame, { Diamond(Centre(frame), middle - width) })));
    return ring;
}

TComplexRegion CreateZigzagRegion(const TEffectFrame& frame, TDirection direction)
{
    constexpr int Corners = 12; // of each edge of the band
    const TEffectAxis axis = frame.Axis(direction);
    const int swing = axis.Breadth / 10, half = MulDiv(swing, frame.Progress, 100) + axis.CrossExtent / 2;
    TEffectPolygon band(2 * Corners);
    for (int k = 0; k < Corners; ++k) {
        const int along = k * (axis.Length / 10), middle = axis.Breadth / 2 + (k % 2 ? -swing : swing);
        band[k] = axis.Point(along, middle - half);
        band[2 * Corners - 1 - k] = axis.Point(along, middle + half);
    }
    return PolygonRegion(frame, { band });
}

TComplexRegion CreateCornerSweepRegion(const TEffectFrame& frame, TTurn turn)
{
    const TEffectAxis axis = frame.Axis(turn == TTurn::Clockwise ? Vertical : Horizontal);
    const auto fan = [&](TEdge edge, int pivot, int opposite) -> TEffectPolygon {
        const int side = axis.From(edge, 0);
        return { axis.Point(side, pivot), axis.Point(side, opposite),
            axis.Point(axis.From(edge, axis.Extent), opposite) };
    };
    return PolygonRegion(frame, { fan(Near, 0, axis.Breadth), fan(Far, axis.Breadth, 0) });
}

TComplexRegion CreateStarburstRegion(const TEffectFrame& frame, TTurn turn)
{
    const int w = frame.W, h = frame.H, x = frame.X, y = frame.Y;
    const auto ray = [&](QPoint corner, QPoint clockwise, QPoint anticlockwise) -> TEffectPolygon {
        return { Centre(frame), corner, turn == TTurn::Clockwise ? clockwise : anticlockwise };
    };
    return PolygonRegion(frame,
        { ray({ 0, 0 }, { x, 0 }, { 0, y }), ray({ w, 0 }, { w, y }, { w - x, 0 }),
            ray({ w, h }, { w - x, h }, { w, h - y }), ray({ 0, h }, { 0, h - y }, { x, h }) });
}

TComplexRegion CreatePieRegion(const TEffectFrame& frame, TTurn turn)
{
    const double radius = std::ceil(float(std::hypot(frame.H / 2, frame.W / 2)));
    const double step = (turn == TTurn::Clockwise ? pi : -pi) / 50;
    TEffectPolygon pie = { Centre(frame) };
    for (int i = 0; i < frame.Progress; ++i) {
        const double angle = i * step - pi / 2;
        pie.push_back(Centre(frame) + QPoint(IERound(radius * std::cos(angle)), IERound(radius * std::sin(angle))));
    }
    return PolygonRegion(frame, { pie });
}

TComplexRegion CreateTurningBoxRegion(const TEffectFrame& frame)
{
    return TurnedRegion(frame, GrowingBox(frame), Centre(frame));
}

TComplexRegion CreateTurningStarRegion(const TEffectFrame& frame)
{
    const TEffectPolygon tips = Diamond(Centre(frame), { 2 * frame.X, 2 * frame.Y }), box = GrowingBox(frame);
    return TurnedRegion(frame, { tips[0], box[0], tips[1], box[1], tips[2], box[2], tips[3], box[3] }, Centre(frame));
}

TComplexRegion CreateSpiralBoxRegion(const TEffectFrame& frame)
{
    return TurnedRegion(frame, GrowingBox(frame), { frame.X, frame.Y });
}
