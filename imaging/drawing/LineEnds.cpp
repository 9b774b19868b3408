#include "imaging/drawing/LineEnds.h"

#include <QTransform>

namespace {

// In sizes, for a line that comes from the left and ends at the origin.
struct TEndForm
{
    const char* Name;
    double Stop = 0;
    TIEDPointArray Points = {};
    double CircleAt = 0, Radius = 0;
};

const TEndForm& FormOf(TIELineEndShape shape)
{
    static const TEndForm Forms[] = {
        { "None" }, { "Arrow", -1, { { 0, 0 }, { -1, 0.45 }, { -1, -0.45 } } }, { "Circle", -0.5, {}, 0, 0.5 },
        { "Diamond", -0.5, { { 0.5, 0 }, { 0, 0.5 }, { -0.5, 0 }, { 0, -0.5 } } },
        { "Arrow 2", 0, { { -0.8, 0.5 }, { 0, 0 }, { -0.8, -0.5 } } },
        { "Reverse Arrow", -0.8, { { -1, 0 }, { 0, -0.45 }, { 0, 0.45 } } }, { "Bar", 0, { { 0, -0.5 }, { 0, 0.5 } } },
        { "Dot", -0.5, {}, -0.25, 0.25 },
        { "Arrow Bar", -1, { { 0, 0 }, { -1, 0.45 }, { -1, -0.45 }, { 0, 0 }, { 0, -0.5 }, { 0, 0.5 } } },
        { "Decorative", 0, {}, 0.45, 0.3 }, // a bead beyond the end
    };
    return Forms[shape <= ieesDecorative ? shape : ieesNone];
}

} // namespace

TIELineEnd::TIELineEnd(TIELineEndShape shape, QPointF from, QPointF end, double size)
    : Points(FormOf(shape).Points)
    , Closed(shape != ieesArrow2)
{
    const TEndForm& form = FormOf(shape);
    const QTransform place =
        QTransform().translate(end.x(), end.y()).rotate(-QLineF(from, end).angle()).scale(size, size);
    IETransformPoints(Points, place);
    LineStop = place.map(QPointF(form.Stop, 0));
    if (form.Radius > 0) {
        const QPointF center = place.map(QPointF(form.CircleAt, 0)), radius = QPointF(size, size) * form.Radius;
        Ellipse = { center - radius, center + radius };
    }
}

QPainterPath TIELineEnd::Path() const
{
    QPainterPath path = IEPathOf(Points, Closed);
    if (!Ellipse.isEmpty())
        path.addEllipse(Ellipse);
    return path;
}

QString IELineEndShapeToStr(TIELineEndShape shape)
{
    return FormOf(shape).Name;
}
