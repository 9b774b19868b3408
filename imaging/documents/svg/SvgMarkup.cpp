#include "imaging/documents/svg/SvgMarkup.h"

#include "imaging/bitmap/Exception.h"
#include "imaging/drawing/TextBlock.h"
#include "imaging/io/hub/IO.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/layers/PolylineLayer.h"

#include <QBuffer>
#include <QFontInfo>

namespace {

constexpr double PointsPerPixel = 0.75;

QString Attribute(const char* name, const QString& value)
{
    return QStringLiteral(" %1=\"%2\"").arg(QLatin1StringView(name), value);
}

QString Coordinate(double pixels)
{
    return IESVGNumber(std::abs(pixels) < 0.005 ? 0 : pixels);
}

QString Length(const char* name, double pixels)
{
    return Attribute(name, Coordinate(pixels) + QStringLiteral("px"));
}

QString BoxAttributes(const QRectF& box)
{
    return Length("x", box.x()) + Length("y", box.y()) + Length("width", box.width()) + Length("height", box.height());
}

QString PointText(QPointF point)
{
    return Coordinate(point.x()) + u',' + Coordinate(point.y()) + u' ';
}

QString ColorText(TColor color)
{
    return color == clNone ? QStringLiteral("none") : IEQColor(color).name().toUpper();
}

QString StrokeAttributes(const TIEPen& pen)
{
    return Attribute("stroke", ColorText(pen.Color)) + Length("stroke-width", pen.Width);
}

// Only where they differ from what SVG assumes.
QString LineAttributes(const TIEPen& pen, bool hasCorners)
{
    if (!pen.IsVisible())
        return {};
    QStringList dashes;
    for (const double length : pen.ToQPen().dashPattern())
        dashes += IESVGNumber(length * pen.Width);
    return (dashes.isEmpty() ? QString() : Attribute("stroke-dasharray", dashes.join(u' ')))
        + (hasCorners && pen.LineJoin == ieljRound ? Attribute("stroke-linejoin", QStringLiteral("round")) : QString());
}

QString LookAttributes(const TIESVGLook& look, bool hasCorners = false)
{
    const bool isFaded = look.Brush.Color != clNone && look.Brush.Transparency < 255;
    return StrokeAttributes(look.Pen) + Attribute("fill", ColorText(look.Brush.Color))
        + (isFaded ? Attribute("fill-opacity", IESVGNumber(look.Brush.Transparency / 255.0)) : QString())
        + LineAttributes(look.Pen, hasCorners);
}

// Of a transform that turns about `center`, mirrors, or both.
QString IESVGRotateAttribute(const QTransform& transform, QPointF center)
{
    if (transform.isIdentity())
        return {};
    if (transform.determinant() > 0 && QLineF(center, transform.map(center)).length() < 0.01) {
        const double clockwise = std::remainder(-QLineF(0, 0, transform.m11(), transform.m12()).angle(), 360);
        return Attribute("transform",
            QStringLiteral("rotate(%1 %2 %3)")
                .arg(IESVGNumber(clockwise), Coordinate(center.x()), Coordinate(center.y())));
    }
    QStringList numbers;
    for (const double number :
        { transform.m11(), transform.m12(), transform.m21(), transform.m22(), transform.dx(), transform.dy() })
        numbers += QString::number(number, 'g', 8);
    return Attribute("transform", QStringLiteral("matrix(%1)").arg(numbers.join(u' ')));
}

QString Element(const char* name, const QString& attributes, const TIESVGMarks& marks, const QString& content = {},
    const QString& last = {})
{
    const QString id = marks.Name.isEmpty() ? QString() : Attribute("id", IESVGEncodeText(marks.Name));
    const QString opacity = marks.Opacity >= 1 ? QString() : Attribute("opacity", IESVGNumber(marks.Opacity));
    return QStringLiteral("<%1%2%3%4%5>%6%7</%1>")
        .arg(QLatin1StringView(name), id, attributes, opacity, last, content, IESVGTitleTag(marks.Hint));
}

bool Shows(const TIESVGLook& look)
{
    return look.Pen.IsVisible() || look.Brush.Color != clNone;
}

QString FillRuleAttribute(const TIESVGLook& look)
{
    return look.Brush.Color != clNone && look.Brush.FillMode == iefmFillModeAlternate
        ? Attribute("fill-rule", QStringLiteral("evenodd"))
        : QString();
}

QString SegmentText(const TIEPointFormat& format, QPointF to)
{
    const QString first = PointText({ format.CurveX1, format.CurveY1 });
    switch (format.Action) {
    case iepaMoveTo:
        return QStringLiteral("M ") + PointText(to);
    case iepaBezierCurveTo:
        return QStringLiteral("C ") + first + PointText({ format.CurveX2, format.CurveY2 }) + PointText(to);
    case iepaQuadraticCurveTo:
        return QStringLiteral("Q ") + first + PointText(to);
    case iepaArcTo:
        return QStringLiteral("A %1%2 %3 %4 %5")
            .arg(first, Coordinate(format.CurveX2))
            .arg(int(format.ArcLarge))
            .arg(int(format.ArcSweepCW))
            .arg(PointText(to).trimmed());
    default:
        return QStringLiteral("L ") + PointText(to);
    }
}

QString FontAttributes(const QFont& font, TColor color)
{
    // Other programs don't know the desktop's names for its standard fonts.
    const bool isStandard =
        font.family() == u"Sans Serif" || font.family() == u"Serif" || font.family() == u"Monospace";
    const QString name = IESVGEncodeText(isStandard ? QFontInfo(font).family() : font.family());
    const QString lines = (font.underline() ? QStringLiteral("underline ") : QString())
        + (font.strikeOut() ? QStringLiteral("line-through") : QString());
    return Attribute("font-family",
               (name.contains(u' ') ? u'\'' + name + u'\'' : name) + QStringLiteral(", Arial, Helvetica"))
        + Attribute("font-size", IESVGNumber(font.pixelSize() * PointsPerPixel) + QStringLiteral("pt"))
        + Attribute("fill", ColorText(color))
        + (font.italic() ? Attribute("font-style", QStringLiteral("italic")) : QString())
        + (font.bold() ? Attribute("font-weight", QStringLiteral("bold")) : QString())
        + (lines.isEmpty() ? QString() : Attribute("text-decoration", lines.trimmed()));
}

// Always on its base line: many programs know no other.
QString IESVGTextLine(
    TIETextBlock::TLine line, TIEAlignment alignment, const QString& attributes, const TIESVGMarks& marks)
{
    while (!line.Text.isEmpty() && line.Text.back().isSpace())
        line.Text.chop(1);
    if (line.Text.isEmpty())
        return {};
    const auto [anchor, share] = alignment == iejLeft ? std::pair(QStringLiteral("start"), 0.0)
        : alignment == iejRight                       ? std::pair(QStringLiteral("end"), 1.0)
                                                      : std::pair(QStringLiteral("middle"), 0.5);
    return Element("text",
        Length("x", line.Start.x() + line.Width * share) + Length("y", line.Start.y())
            + Attribute("text-anchor", anchor) + Attribute("dominant-baseline", QStringLiteral("baseline")) + attributes
            + (line.Text == line.Text.simplified() ? QString() : Attribute("xml:space", QStringLiteral("preserve"))),
        marks, IESVGEncodeText(line.Text));
}

} // namespace

QString IESVGNumber(double number)
{
    QString text = QString::number(std::isfinite(number) ? number : 0, 'f', std::abs(number) < 1 ? 10 : 2);
    if (std::abs(number) < 1)
        text.truncate(std::ranges::find_if(text, [](QChar c) { return c > u'0'; }) - text.begin()
            + (text.contains(u"1.") ? 4 : 2));
    while (text.contains(u'.') && (text.endsWith(u'0') || text.endsWith(u'.')))
        text.chop(1);
    return text == u"-0" ? QStringLiteral("0") : text;
}

QString IESVGEncodeText(QStringView text)
{
    constexpr std::pair<uint, QStringView> Named[] = { { '"', u"&quot;" }, { '<', u"&lt;" }, { '>', u"&gt;" },
        { '\'', u"&apos;" }, { '&', u"&amp;" }, { 176, u"&#176;" } };
    QString encoded;
    for (const uint code : text.toUcs4()) {
        const auto named = std::ranges::find(Named, code, &std::pair<uint, QStringView>::first);
        const bool isForbidden =
            (code < ' ' && code != '\t' && code != '\n' && code != '\r') || code == 0xFFFE || code == 0xFFFF;
        if (named != std::end(Named))
            encoded += named->second;
        else if (!isForbidden)
            encoded += code < 256 ? QString(QChar(code)) : QString::asprintf("&#x%04X;", code);
    }
    return encoded;
}

QString IESVGTitleTag(const QString& hint)
{
    return hint.isEmpty() ? QString() : QStringLiteral("<title>%1</title>").arg(IESVGEncodeText(hint));
}

QString IESVGLink(const QString& elements, const QString& url)
{
    return elements.isEmpty() || url.isEmpty() ? elements
                                               : Element("a", Attribute("href", IESVGEncodeText(url)), {}, elements);
}

QString IESVGLine(const QLineF& line, const TIEPen& pen, const TIESVGMarks& marks)
{
    return Element("line",
        Attribute("x1", Coordinate(line.x1())) + Attribute("y1", Coordinate(line.y1()))
            + Attribute("x2", Coordinate(line.x2())) + Attribute("y2", Coordinate(line.y2())) + StrokeAttributes(pen)
            + LineAttributes(pen, false),
        marks);
}

QString IESVGEllipse(const QRectF& box, const TIESVGLook& look, const TIESVGMarks& marks)
{
    return Element("ellipse",
        Length("cx", box.center().x()) + Length("cy", box.center().y()) + Length("rx", box.width() / 2)
            + Length("ry", box.height() / 2) + LookAttributes(look),
        marks);
}

QString IESVGPolygon(const QPainterPath& outline, const TIESVGLook& look, const TIESVGMarks& marks)
{
    const TIEDPointsList list = IEPointsListOf(outline);
    if (list.Points.size() < 2
        || std::ranges::count(list.Formats, iepaLineTo, &TIEPointFormat::Action) + 1 < std::ssize(list.Formats))
        return IESVGPath(list, look, marks);
    const bool isClosed = list.Formats.back().ClosePath;
    QString points;
    for (const TDPoint point : std::span(list.Points).first(list.Points.size() - isClosed))
        points += PointText(point.ToQPointF());
    const QString attributes =
        Attribute("points", points.trimmed()) + LookAttributes(look, true) + FillRuleAttribute(look);
    return Shows(look) ? Element(isClosed ? "polygon" : "polyline", attributes, marks) : QString();
}

QString IESVGPath(const TIEDPointsList& path, const TIESVGLook& look, const TIESVGMarks& marks)
{
    if (path.Points.size() < 2 || !Shows(look))
        return {};
    QString data;
    bool begins = true;
    for (size_t i = 0; i < path.Points.size(); ++i) {
        const bool isBreak = IEIsBreakPoint(path.Points[i]);
        if (!isBreak)
            data += SegmentText(begins ? TIEPointFormat { iepaMoveTo } : path.Formats[i], path.Points[i].ToQPointF());
        if (isBreak ? path.Points[i] == IEClosingBreak && !begins : path.Formats[i].ClosePath)
            data += u"Z ";
        begins = isBreak;
    }
    return Element(
        "path", Attribute("d", data.trimmed()) + LookAttributes(look, true) + FillRuleAttribute(look), marks);
}

QString IESVGShape(TIEShape shape, const QRectF& box, const QTransform& transform, TIESVGLook look,
    const TIESVGMarks& marks, int modifier, int curving)
{
    if (!Shows(look) || box.isEmpty())
        return {};
    look.Pen = IEPenInsideShape(look.Pen, shape, box);
    const double inset = look.Pen.IsVisible() ? look.Pen.Width / 2 : 0;
    const QRectF inner = box.adjusted(inset, inset, -inset, -inset);
    if (transform.isIdentity() && shape == iesEllipse)
        return IESVGEllipse(inner, look, marks);
    if (!transform.isIdentity() || curving > 0 || (shape != iesRectangle && shape != iesRoundRect))
        return IESVGPolygon(transform.map(IEShapePath(shape, inner, modifier, curving)), look, marks);
    const double radius = IEShapePath(shape, inner).elementAt(0).x - inner.x(); // the outline begins after a corner
    const QString corners = shape == iesRoundRect ? Length("rx", radius) + Length("ry", radius) : QString();
    return Element("rect", BoxAttributes(inner) + corners + LookAttributes(look), marks);
}

QString IESVGImage(
    const TIEBitmap& bitmap, int fileType, const QRectF& box, const QTransform& transform, const TIESVGMarks& marks)
{
    if (bitmap.IsEmpty())
        return {};
    if (fileType <= 0 || fileType == ioSVG)
        fileType = bitmap.HasAlphaChannel(true) ? ioPNG : ioJPEG;
    TZidarUdIO io;
    io.IEBitmap()->AssignEx(bitmap);
    QBuffer file;
    file.open(QIODevice::ReadWrite);
    if (!io.SaveToStream(file, fileType))
        throw EIEException(io.Error().toStdString());
    const QString data = QStringLiteral("data:image/%1;base64,%2")
                             .arg(IEFileFormatExt(fileType, 0).toLower(), QLatin1StringView(file.data().toBase64()));
    const bool isStretched = !qFuzzyCompare(box.width() * bitmap.Height(), box.height() * bitmap.Width());
    return Element("image",
        BoxAttributes(box) + Attribute("xlink:href", data)
            + (isStretched ? Attribute("preserveAspectRatio", QStringLiteral("none")) : QString())
            + IESVGRotateAttribute(transform, box.center()),
        marks, {}, Attribute("alt", IESVGEncodeText(marks.Hint)));
}

QString IESVGText(const QString& text, const TFont& font, const QRectF& box, const TIETextFrame& frame,
    const QTransform& transform, TIESVGMarks marks)
{
    TIECanvas canvas;
    canvas.Font = font;
    QString elements;
    canvas.LayOutText(text, box, frame, [&](const TIETextBlock& block, const QTransform& place, const QRectF& whole) {
        const QString attributes =
            FontAttributes(block.Font(), font.Color) + IESVGRotateAttribute(transform, whole.center());
        for (TIETextBlock::TLine line : block.Lines()) {
            line.Start = place.map(line.Start);
            const double middle = line.Start.y() - block.Font().pixelSize() / 3.0;
            if (frame.Clip && (middle < whole.top() || middle > whole.bottom()))
                continue;
            elements += IESVGTextLine(line, frame.TextAlign, attributes, marks);
            if (!elements.isEmpty())
                marks.Name.clear(); // an id names one element
        }
    });
    return elements;
}
