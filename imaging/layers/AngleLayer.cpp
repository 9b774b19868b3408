#include "imaging/layers/AngleLayer.h"

#include "imaging/drawing/Canvas.h"

#include <cmath>

namespace {

constexpr double ArcShare = 0.35; // of the shorter leg

QLineF Leg(const std::array<TDPoint, 3>& points, size_t end)
{
    return { points[1].ToQPointF(), points[end].ToQPointF() };
}

} // namespace

TIEAngleLayer::TIEAngleLayer()
    : TIELayerWith(ielkAngle)
{
    SetPoints({ 100, 100 }, { 0, 100 }, { 100, 0 });
    BorderColor = clBlack;
    BorderWidth = 2;
}

double TIEAngleLayer::SignedSweep() const
{
    const double counterClockwise = Leg(Points(), 0).angleTo(Leg(Points(), 2));
    const bool isClockwise =
        AngleMode == ieamSmaller ? counterClockwise > 180 : AngleMode == ieamClockwise && counterClockwise > 0;
    return isClockwise ? counterClockwise - 360 : counterClockwise;
}

double TIEAngleLayer::SweepAngle() const
{
    return std::abs(SignedSweep());
}

QString TIEAngleLayer::Label() const
{
    QString number = QString::number(SweepAngle(), 'f', std::clamp(LabelDecimalPlaces, 0, 10));
    while (number.contains(u'.') && (number.endsWith(u'0') || number.endsWith(u'.')))
        number.chop(1);
    return QString(LabelText).replace(QStringLiteral("%s"), number);
}

TIEAngleLayer::TParts TIEAngleLayer::Parts(double zoom) const
{
    const auto points = Corners.OnPage(*this, zoom);
    const QLineF first = Leg(points, 0);
    const QPointF vertex = first.p1();
    const double radius = ArcShare * std::min(first.length(), Leg(points, 2).length()), sweep = SignedSweep();
    const QRectF circle(vertex - QPointF(radius, radius), QSizeF(2 * radius, 2 * radius));

    TParts parts;
    parts.Legs = IEPathOf(points, false);
    parts.Arc.arcMoveTo(circle, first.angle());
    parts.Arc.arcTo(circle, first.angle(), sweep);
    parts.Wedge = parts.Arc;
    parts.Wedge.lineTo(vertex);

    TIECanvas measure;
    measure.Font = ShownFont(Font, zoom);
    const QRectF text({}, measure.TextExtent(Label()));
    const double distance = radius + BorderPen(zoom).Width + std::hypot(text.width(), text.height()) / 2;
    parts.LabelBox =
        text.translated(vertex + QLineF::fromPolar(distance, first.angle() + sweep / 2).p2() - text.center());
    return parts;
}

TIEPen TIEAngleLayer::BorderPen(double zoom) const
{
    return { BorderColor, ShownWidth(BorderWidth, zoom), 255, iepsSolid, ieljRound };
}

QRectF TIEAngleLayer::ContentBounds(double zoom) const
{
    const TParts parts = Parts(zoom);
    const double reach = BorderPen(zoom).Reach() / 2;
    return (parts.Legs.boundingRect() | parts.Arc.boundingRect() | parts.LabelBox)
        .adjusted(-reach, -reach, reach, reach);
}

void TIEAngleLayer::DrawContent(TIECanvas& canvas, const TIELayerScene& scene) const
{
    const TParts parts = Parts(scene.Zoom);
    canvas.Transform = {};
    const TIEPen pen = std::exchange(canvas.Pen, { .Color = clNone });
    canvas.DrawPath(parts.Wedge);
    canvas.Pen = pen;
    canvas.StrokePath(parts.Legs);
    canvas.Pen.Width /= 2;
    canvas.StrokePath(parts.Arc);
    canvas.Font = ShownFont(Font, scene.Zoom);
    canvas.AdvancedDrawText(Label(), { parts.LabelBox.topLeft(), QSizeF() }, { .Styling = TextStyling, .Clip = false });
}
