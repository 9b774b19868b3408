#include "imaging/documents/svg/SvgElements.h"

#include "imaging/bitmap/Exception.h"
#include "imaging/documents/svg/SvgPathData.h"

namespace {

constexpr double LargestSquareCorner = 3;

QStringView RequiredPoints(const TIESVGElement& element, QStringView attribute)
{
    const QStringView points = element.Node.Attribute(attribute);
    if (points.isEmpty())
        throw EIEException("Points not found");
    return points;
}

QSizeF ReadRadii(const TIESVGElement& element) // one that is missing is as the other
{
    const double x = element.Horizontal(u"rx", -1), y = element.Vertical(u"ry", -1);
    return QSizeF(x < 0 ? y : x, y < 0 ? x : y).expandedTo({ 0, 0 });
}

QTransform SizeTransform(QSizeF size, QSizeF forced)
{
    const auto factor = [](double extent, double wanted) { return extent > 0 && wanted > 0 ? wanted / extent : 1; };
    return QTransform::fromScale(factor(size.width(), forced.width()), factor(size.height(), forced.height()));
}

QPainterPath OutlineOf(const TIESVGShape& shape)
{
    QPainterPath path;
    if (shape.Box.isEmpty())
        return path;
    if (shape.Shape == iesEllipse)
        path.addEllipse(shape.Box);
    else
        path.addRoundedRect(shape.Box, shape.CornerRadii.width(), shape.CornerRadii.height());
    path.closeSubpath();
    return path;
}

} // namespace

double TIESVGElement::Horizontal(QStringView attribute, double fallback) const
{
    return IESVGReadLength(Node.Attribute(attribute), Reference.width(), fallback);
}

double TIESVGElement::Vertical(QStringView attribute, double fallback) const
{
    return IESVGReadLength(Node.Attribute(attribute), Reference.height(), fallback);
}

double TIESVGElement::StrokeWidth() const
{
    const double width = IESVGReadLength(Style[iespStrokeWidth], Reference.width(), 1);
    const double factor = IESVGStrokeFactor(Transform);
    const double least = Context.Nesting == 0 ? 1 : 0; // a picture is as a rule shrunk
    return width > 0 && factor > 0 ? std::max(width, least / factor) : 0;
}

QString TIESVGElement::Title() const
{
    for (const TIESVGTagType type : { iestTitle, iestDesc })
        if (const TIESVGNode* child = Node.Child(type))
            if (const QString text = child->InnerText().trimmed(); !text.isEmpty())
                return text;
    return {};
}

QRectF IESVGReadBox(const TIESVGElement& element)
{
    return { element.Horizontal(u"x"), element.Vertical(u"y"), element.Horizontal(u"width"),
        element.Vertical(u"height") };
}

TIESVGShape IESVGReadShape(const TIESVGElement& element)
{
    const double radius = element.Horizontal(u"r");
    const QSizeF radii = element.Node.Type == iestCircle ? QSizeF(radius, radius) : ReadRadii(element);
    TIESVGShape shape;
    if (element.Node.Type == iestRect)
        shape = { radii.width() > LargestSquareCorner ? iesRoundRect : iesRectangle, IESVGReadBox(element), radii };
    else
        shape = { iesEllipse,
            { QPointF(element.Horizontal(u"cx") - radii.width(), element.Vertical(u"cy") - radii.height()),
                2 * radii } };
    if (element.ForcedSize.width() > 0)
        shape.Box.setWidth(element.ForcedSize.width());
    if (element.ForcedSize.height() > 0)
        shape.Box.setHeight(element.ForcedSize.height());
    return shape;
}

QLineF IESVGReadLine(const TIESVGElement& element)
{
    return { element.Horizontal(u"x1"), element.Vertical(u"y1"), element.Horizontal(u"x2"), element.Vertical(u"y2") };
}

TIEDPointsList IESVGReadPath(const TIESVGElement& element)
{
    TIEDPointsList path = IESVGReadPathData(RequiredPoints(element, u"d"));
    if (element.ForcedSize.isNull())
        return path;
    const QTransform toForcedSize = SizeTransform(IEPointsBounds(path.Points).size(), element.ForcedSize);
    return IETransformed(std::move(path), toForcedSize);
}

TIEDPointsList IESVGReadPoly(const TIESVGElement& element, bool& closed)
{
    const QStringView text = RequiredPoints(element, u"points");
    const std::vector<double> numbers = IESVGReadNumbers(text);
    if (numbers.size() % 2 != 0)
        throw EIEException("Invalid params for command (Index: " + std::to_string(text.size() + 1) + ")");
    TIEDPointArray points;
    for (size_t i = 1; i < numbers.size(); i += 2)
        points.push_back({ numbers[i - 1], numbers[i] });
    if (points.size() < 2)
        throw EIEException("Points not found");
    closed = element.Node.Type == iestPolygon || (points.size() > 2 && points.front() == points.back());
    return { std::move(points) };
}

QPainterPath IESVGReadOutline(const TIESVGElement& element)
{
    switch (element.Node.Type) {
    case iestPath: {
        const TIEDPointsList path = IESVGReadPath(element);
        return IEPathOf(path.Points, path.Formats);
    }
    case iestPolygon:
    case iestPolyline: {
        bool closed = false;
        const TIEDPointsList poly = IESVGReadPoly(element, closed);
        return IEPathOf(poly.Points, closed);
    }
    case iestLine: {
        const QLineF line = IESVGReadLine(element);
        return IEPathOf(std::array { TDPoint::Of(line.p1()), TDPoint::Of(line.p2()) }, false);
    }
    default:
        return OutlineOf(IESVGReadShape(element));
    }
}
