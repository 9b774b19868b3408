// Lines, shapes, paths, regions and bitmaps.
#include "imaging/io/metafile/Device.h"
#include "imaging/io/metafile/Outlines.h"
#include "imaging/io/streams/DecodingBudget.h"

#include <QtMath>

namespace {

// Where the ray from the centre through the point meets the ellipse, in degrees of the circle that it is stretched
// from.
double AngleTowards(const QRectF& box, QPointF point)
{
    const QPointF ray = point - box.center();
    return qRadiansToDegrees(std::atan2(-ray.y() * box.width(), ray.x() * box.height()));
}

QPainterPath Closed(const QPainterPath& path)
{
    QPainterPath closed;
    closed.setFillRule(path.fillRule());
    for (int i = 0; i < path.elementCount(); ++i) {
        const QPainterPath::Element element = path.elementAt(i);
        if (element.isMoveTo()) {
            closed.closeSubpath();
            closed.moveTo(element);
        } else if (element.isLineTo()) {
            closed.lineTo(element);
        } else if (element.isCurveTo()) {
            closed.cubicTo(element, path.elementAt(i + 1), path.elementAt(i + 2));
        }
    }
    closed.closeSubpath();
    return closed;
}

int DistanceOf(QRgb a, QRgb b)
{
    return std::abs(qRed(a) - qRed(b)) + std::abs(qGreen(a) - qGreen(b)) + std::abs(qBlue(a) - qBlue(b));
}

} // namespace

bool TIEMetaDevice::Record(const QPainterPath& pixels, bool connect)
{
    if (!fIsPathOpen
        || !IEClaimDecoded(double(pixels.elementCount()) * sizeof(QPainterPath::Element), Surface.Progress())
        || !IEIsWithinReach(pixels))
        return fIsPathOpen;
    const int last = fPath.elementCount() - 1;
    if (connect && last >= 0 && !fPath.elementAt(last).isMoveTo()) // connecting would drop a move
        fPath.connectPath(pixels);
    else
        fPath.addPath(pixels);
    return true;
}

void TIEMetaDevice::Paint(QPainterPath pixels, bool fill, bool stroke)
{
    pixels.setFillRule(State.FillRule);
    // Boxes tile and bands make up gradients; other polygons keep their exact edges.
    constexpr double WidestBand = 8;
    const QRectF bounds = pixels.controlPointRect();
    const bool isBoxOrBand = pixels.elementCount() <= 5 || std::min(bounds.width(), bounds.height()) <= WidestBand;
    if (fill && isBoxOrBand)
        Clipped().FillSharp(pixels, BrushOf(State.Brush), State.Mix);
    else if (fill)
        Clipped().Fill(pixels, BrushOf(State.Brush), State.Mix);
    if (stroke)
        Clipped().Stroke(pixels, Pen(), State.Mix);
}

void TIEMetaDevice::MoveTo(QPointF point)
{
    State.Position = point;
    if (fIsPathOpen)
        fPath.moveTo(ToPixels().map(point));
}

void TIEMetaDevice::Continue(const QPainterPath& line)
{
    const QPainterPath pixels = ToPixels().map(line);
    State.Position = line.currentPosition();
    if (!Record(pixels, true))
        Paint(pixels, false, true);
}

void TIEMetaDevice::LineTo(QPointF point)
{
    QPainterPath line(State.Position);
    line.lineTo(point);
    Continue(line);
}

void TIEMetaDevice::Line(const QPainterPath& line)
{
    if (const QPainterPath pixels = ToPixels().map(line); !Record(pixels))
        Paint(pixels, false, true);
}

void TIEMetaDevice::Shape(const QPainterPath& outline)
{
    if (const QPainterPath pixels = ToPixels().map(outline); !Record(pixels))
        Paint(pixels, true, true);
}

QRectF TIEMetaDevice::InsideFrame(const QRectF& box) const
{
    const QRectF whole = box.normalized();
    const double width = State.Pen.Kind() == TIEMetaPen::InsideFrame ? State.Pen.Width : 0;
    const double inset = std::min({ width, whole.width(), whole.height() }) / 2;
    return whole.adjusted(inset, inset, -inset, -inset);
}

void TIEMetaDevice::Rectangle(const QRectF& box, QSizeF corner)
{
    QPainterPath outline;
    outline.addRoundedRect(InsideFrame(box), std::abs(corner.width()) / 2, std::abs(corner.height()) / 2);
    Shape(outline);
}

void TIEMetaDevice::Ellipse(const QRectF& box)
{
    QPainterPath outline;
    outline.addEllipse(InsideFrame(box));
    Shape(outline);
}

void TIEMetaDevice::Arc(const QRectF& box, QPointF from, QPointF to, TIEArcKind kind)
{
    const QRectF ellipse = InsideFrame(box);
    const QTransform page = State.Mapping.Page();
    const bool isClockwise = State.IsClockwise != (page.m11() * page.m22() < 0); // the direction is the device's
    const double start = AngleTowards(ellipse, from);
    double sweep = std::fmod(AngleTowards(ellipse, to) - start + 360, 360);
    if (isClockwise)
        sweep -= 360;
    else if (sweep == 0)
        sweep = 360;

    QPainterPath arc(kind == ieakPie ? ellipse.center() : State.Position);
    if (kind == ieakOpen || kind == ieakChord)
        arc.arcMoveTo(ellipse, start);
    arc.arcTo(ellipse, start, sweep);
    if (kind == ieakOpen)
        Line(arc);
    else if (kind == ieakFromPosition)
        Continue(arc);
    else
        Shape(Closed(arc));
}

void TIEMetaDevice::AngleArc(QPointF centre, double radius, double start, double sweep)
{
    QPainterPath arc(State.Position);
    arc.arcTo(centre.x() - radius, centre.y() - radius, 2 * radius, 2 * radius, std::fmod(start, 360),
        std::clamp(sweep, -360.0, 360.0));
    Continue(arc);
}

void TIEMetaDevice::BeginPath()
{
    fPath = {};
    fIsPathOpen = true;
}

void TIEMetaDevice::WidenPath()
{
    fPath = Surface.Widened(fPath, Pen());
}

QPainterPath TIEMetaDevice::TakePath()
{
    fIsPathOpen = false;
    if (fPath.fillRule() != Qt::WindingFill) // as a widened one must stay
        fPath.setFillRule(State.FillRule);
    return std::exchange(fPath, {});
}

void TIEMetaDevice::PaintPath(bool fill, bool stroke)
{
    const QPainterPath path = fill ? Closed(TakePath()) : TakePath();
    if (fill)
        Clipped().FillSharp(path, BrushOf(State.Brush), State.Mix);
    Paint(path, false, stroke);
}

void TIEMetaDevice::SetPixel(QPointF point, TIEColorRef color)
{
    const QRectF pixels = ToPixels().mapRect(QRectF(point, QSizeF(1, 1)));
    Clipped().FillSharp(
        IERectPath({ pixels.topLeft(), pixels.size().expandedTo({ 1, 1 }) }), ColorOf(color), IEMixCopy);
}

void TIEMetaDevice::FloodFill(QPointF point, TIEColorRef color, bool isSurface)
{
    const QPointF pixel = ToPixels().map(point);
    if (!QRectF(Surface.Rect()).contains(pixel))
        return;
    // A smoothed border has few pixels of exactly its colour: what is nearer to it than to the start belongs to it.
    const QRgb named = ColorOf(color).rgb();
    std::optional<QRgb> first;
    const auto isInside = [&](QRgb here) {
        first = first.value_or(here);
        return isSurface ? here == named : DistanceOf(here, named) > DistanceOf(here, *first);
    };
    Clipped().Fill(Surface.FloodArea({ int(pixel.x()), int(pixel.y()) }, isInside), BrushOf(State.Brush), State.Mix);
}

void TIEMetaDevice::FillRegion(const QPainterPath& region, const TIEMetaBrush& brush, int mix)
{
    Clipped().FillSharp(ToPixels().map(region), BrushOf(brush), mix);
}

void TIEMetaDevice::FrameRegion(const QPainterPath& region, const TIEMetaBrush& brush, QSizeF thickness)
{
    const QRegion whole = Surface.RegionOf(ToPixels().map(region));
    const QSize step =
        ToPixels().mapRect(QRectF({}, thickness)).size().boundedTo(Surface.Rect().size()).expandedTo({ 1, 1 }).toSize();
    QRegion inner = whole;
    for (const int side : { -1, 1 })
        inner &= whole.translated(side * step.width(), 0) & whole.translated(0, side * step.height());
    QPainterPath frame;
    frame.addRegion(whole - inner);
    Clipped().FillSharp(frame, BrushOf(brush), State.Mix);
}

void TIEMetaDevice::Gradient(const TIEMetaVertex& from, const TIEMetaVertex& to, bool isVertical)
{
    const QPointF end = isVertical ? QPointF(from.Place.x(), to.Place.y()) : QPointF(to.Place.x(), from.Place.y());
    QLinearGradient gradient(ToPixels().map(from.Place), ToPixels().map(end));
    gradient.setStops({ { 0, from.Color }, { 1, to.Color } });
    Clipped().FillSharp(ToPixels().map(IERectPath({ from.Place, to.Place })), gradient, IEMixCopy);
}

void TIEMetaDevice::Shade(std::array<TIEMetaVertex, 3> corners)
{
    for (TIEMetaVertex& corner : corners)
        corner.Place = ToPixels().map(corner.Place);
    Clipped().Shade(corners[0], corners[1], corners[2]);
}

void TIEMetaDevice::Blit(const QRectF& to, const QImage& source, const QRectF& from, uint8_t rop, double opacity)
{
    if (!IERopUsesSource(rop) && !source.hasAlphaChannel()) {
        const int mix = (rop & 3) | (rop >> 2 & 0xC);
        const bool usesPattern = (mix >> 2) != (mix & 3);
        return FillRegion(IERectPath(to), usesPattern ? State.Brush : TIEMetaBrush(), mix);
    }
    const QRect part = (from.normalized() & QRectF(source.rect())).toAlignedRect() & source.rect();
    if (part.isEmpty())
        return;
    QTransform place = ToPixels();
    place.translate(to.x(), to.y()).scale(to.width() / from.width(), to.height() / from.height());
    place.translate(part.x() - from.x(), part.y() - from.y());
    const QImage picture = part == source.rect() ? source : source.copy(part);
    if (opacity < 1)
        Clipped().Draw(picture, place, opacity);
    else
        Clipped().Combine(picture, place, BrushOf(State.Brush), rop);
}
