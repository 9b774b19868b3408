#include "imaging/layers/LineLayer.h"

#include <cmath>

namespace {

QPointF DirectionOf(const QLineF& line)
{
    return line.length() > 0 ? (line.p2() - line.p1()) / line.length() : QPointF(1, 0);
}

QPointF LeftOf(QPointF way)
{
    return { way.y(), -way.x() };
}

} // namespace

QTransform TIELineLayer::TParts::LabelTransform() const
{
    const QPointF middle = LabelBox.center();
    return QTransform::fromTranslate(middle.x(), middle.y()).rotate(LabelAngle).translate(-middle.x(), -middle.y());
}

TIELineLayer::TIELineLayer()
    : TIELayerWith(ielkLine)
{
    SetPoints({ 0, 0 }, { 100, 100 });
}

TIEPen TIELineLayer::LinePen(double zoom) const
{
    return { LineColor, ShownWidth(LineWidth, zoom), 255, LineStyle, ieljRound };
}

TColor TIELineLayer::EndColor() const
{
    return LineFillColor != clNone ? LineFillColor : FillColor != clNone ? FillColor : LineColor;
}

TIELineLayer::TParts TIELineLayer::Parts(double zoom) const
{
    const auto [first, last] = Ends.OnPage(*this, zoom);
    const QLineF chord(first.ToQPointF(), last.ToQPointF());
    const QPointF bow = LeftOf(chord.p2() - chord.p1()) * Curve, control = chord.center() + 2 * bow;
    const double size = ShownWidth(ShapeSize, zoom);
    TParts parts = { {}, { StartShape, control, chord.p1(), size }, { EndShape, control, chord.p2(), size },
        LabelPosition == ielpHide    ? QString()
            : RulerMode == iermLabel ? RulerText(QLineF(Points()[0].ToQPointF(), Points()[1].ToQPointF()).length())
                                     : LabelText };
    parts.Line.moveTo(parts.Start.LineStop);
    if (Curve == 0)
        parts.Line.lineTo(parts.End.LineStop);
    else
        parts.Line.quadTo(control, parts.End.LineStop);
    if (!parts.Label.isEmpty())
        PlaceLabel(parts, chord, chord.center() + bow, zoom);
    return parts;
}

void TIELineLayer::PlaceLabel(TParts& parts, const QLineF& chord, QPointF middle, double zoom) const
{
    const bool isAlong = LabelPosition >= ielpAbove;
    parts.LabelFrame = { .TextAlign = LabelAlignment,
        .TextLayout = ielCenter,
        .Styling = TextStyling,
        .Margin = { LabelHorzMargin, LabelVertMargin },
        .AutoShrink = TextOverflow == ietoShrink };
    if (!isAlong) {
        parts.LabelFrame.Shape = LabelShape;
        parts.LabelFrame.Border = BorderPen(zoom);
        parts.LabelFrame.Fill = FillBrush();
    }
    TIECanvas measure;
    measure.Font = ShownFont(Font, zoom);
    QSizeF size = measure.AdvancedDrawText(parts.Label, {}, parts.LabelFrame, true);
    QPointF way = DirectionOf(chord), center;
    if (isAlong) {
        if (TextOverflow != ietoOverflow)
            size.setWidth(std::min(size.width(), std::max(chord.length(), 1.0)));
        if (LabelPosition >= ielpAutoAbove && way.x() < 0)
            way = -way;
        const double side = LabelPosition == ielpAbove || LabelPosition == ielpAutoAbove ? 1 : -1;
        center = middle + LeftOf(way) * side * (size.height() + LinePen(zoom).Width) / 2;
        parts.LabelAngle = -QLineF({}, way).angle();
    } else { // beyond the end, just touching it
        const bool atStart = LabelPosition == ielpAtStart;
        const QPointF end = atStart ? chord.p1() : chord.p2();
        const double across = way.x() / size.width(), down = way.y() / size.height();
        const double toEdge =
            0.5 / (LabelShape == iesEllipse ? std::hypot(across, down) : std::max(std::abs(across), std::abs(down)));
        center = end + way * (atStart ? -toEdge : toEdge);
    }
    parts.LabelBox = { center - QRectF({}, size).center(), size };
}

QRectF TIELineLayer::ContentBounds(double zoom) const
{
    const TParts parts = Parts(zoom);
    QPainterPath all = parts.Line;
    all.addPath(parts.Start.Path());
    all.addPath(parts.End.Path());
    const double reach = LinePen(zoom).Reach() / 2;
    return all.boundingRect().adjusted(-reach, -reach, reach, reach) | parts.LabelTransform().mapRect(parts.LabelBox);
}

void TIELineLayer::DrawContent(TIECanvas& canvas, const TIELayerScene& scene) const
{
    const TParts parts = Parts(scene.Zoom);
    canvas.Transform = {};
    canvas.Pen = LinePen(scene.Zoom);
    canvas.Brush = { .Color = EndColor() };
    canvas.StrokePath(parts.Line);
    canvas.DrawLineEnd(parts.Start);
    canvas.DrawLineEnd(parts.End);
    if (parts.Label.isEmpty())
        return;
    canvas.Transform = parts.LabelTransform();
    canvas.Font = ShownFont(Font, scene.Zoom);
    canvas.AdvancedDrawText(parts.Label, parts.LabelBox, parts.LabelFrame);
}
