// The records that draw lines, shapes, paths, regions and text. Follows [MS-EMF] 2.3.5 and 2.3.10.
#include "imaging/io/metafile/CharacterSets.h"
#include "imaging/io/metafile/EmfRecords.h"

namespace {

// Moves, lines and curves in one record.
template <typename Number> void DrawMixed(TIEEMFReader& record, TIEMetaDevice& device)
{
    constexpr uint8_t Closes = 1, Line = 2, Curve = 4;
    const QPolygonF points = IEReadMetaPoints<Number>(record, record.Word());
    const QByteArrayView kinds = record.Bytes(size_t(points.size()));
    QPainterPath path(device.State.Position);
    for (qsizetype i = 0; i < kinds.size(); ++i) {
        const int kind = kinds[i] & ~Closes;
        if (kind == Line) {
            path.lineTo(points[i]);
        } else if (kind == Curve && i + 2 < kinds.size()) {
            path.cubicTo(points[i], points[i + 1], points[i + 2]);
            i += 2;
        } else {
            device.Continue(path);
            device.MoveTo(points[i]);
            path = QPainterPath(points[i]);
        }
        if (kinds[i] & Closes)
            path.closeSubpath();
    }
    device.Continue(path);
}

template <typename Number> void DrawCurves(TIEEMFReader& record, TIEMetaDevice& device, bool fromPosition)
{
    const QPolygonF points = IEReadMetaPoints<Number>(record, record.Word());
    QPainterPath path(fromPosition ? device.State.Position : points.value(0));
    for (qsizetype i = fromPosition ? 0 : 1; i + 2 < points.size(); i += 3)
        path.cubicTo(points[i], points[i + 1], points[i + 2]);
    if (fromPosition)
        device.Continue(path);
    else
        device.Line(path);
}

// `type` is that of the record's form with 32 bits.
template <typename Number> void DrawPoints(TIEEMFRecord type, TIEEMFReader& record, TIEMetaDevice& device)
{
    using enum TIEEMFRecord;
    record.SkipBounds();
    switch (type) {
    case PolyBezier:
    case PolyBezierTo:
        return DrawCurves<Number>(record, device, type == PolyBezierTo);
    case Polygon:
        return device.Shape(IEReadMetaFigures<uint32_t, Number>(record, 1, true));
    case Polyline:
        return device.Line(IEReadMetaFigures<uint32_t, Number>(record, 1, false));
    case PolylineTo: {
        QPainterPath path(device.State.Position);
        for (const QPointF point : IEReadMetaPoints<Number>(record, record.Word()))
            path.lineTo(point);
        return device.Continue(path);
    }
    case PolyPolyline:
    case PolyPolygon: {
        const size_t figures = record.Word();
        record.Skip(4);
        const QPainterPath path = IEReadMetaFigures<uint32_t, Number>(record, figures, type == PolyPolygon);
        return type == PolyPolygon ? device.Shape(path) : device.Line(path);
    }
    default:
        return DrawMixed<Number>(record, device);
    }
}

void DrawArc(TIEEMFReader& record, TIEMetaDevice& device, TIEArcKind kind)
{
    const QRectF box = record.Corners();
    const QPointF from = record.Point(), to = record.Point();
    device.Arc(box, from, to, kind);
}

void DrawRegion(TIEEMFReader& record, TIEMetaDevice& device)
{
    using enum TIEEMFRecord;
    record.SkipBounds();
    const size_t size = record.Word();
    const bool namesBrush = record.Type == FillRgn || record.Type == FrameRgn;
    const TIEMetaBrush selected = device.State.Brush;
    if (namesBrush)
        IESelectEMFObject(record.Word(), device);
    const TIEMetaBrush brush = std::exchange(device.State.Brush, selected);
    const QSizeF thickness = record.Type == FrameRgn ? record.Extent() : QSizeF();
    const QPainterPath region = IEReadEMFRegion(record.Next(size));
    if (record.Type == FrameRgn)
        device.FrameRegion(region, brush, thickness);
    else if (record.Type == InvertRgn)
        device.FillRegion(region, {}, IEMixInvert);
    else
        device.FillRegion(region, brush, device.State.Mix);
}

void DrawGradients(TIEEMFReader& record, TIEMetaDevice& device)
{
    enum : uint32_t { Level, Upright, Triangles };
    constexpr size_t VertexSize = 16;
    record.SkipBounds();
    const size_t vertexCount = record.Word(), count = record.Word();
    const uint32_t mode = record.Word();
    const TByteReader vertices = record.Next(vertexCount * VertexSize);
    const auto vertex = [&] {
        TByteReader in = vertices.Range(record.Word() * VertexSize, VertexSize);
        return TIEMetaVertex { IEReadMetaPoint<int32_t>(in),
            QColor { in.LE<uint16_t>() >> 8, in.LE<uint16_t>() >> 8, in.LE<uint16_t>() >> 8 } };
    };
    for (size_t i = 0; i < count && !record.AtEnd(); ++i) {
        const TIEMetaVertex first = vertex(), second = vertex();
        if (mode == Triangles)
            device.Shade({ first, second, vertex() });
        else
            device.Gradient(first, second, mode == Upright);
    }
}

bool UsePath(TIEEMFRecord type, TIEMetaDevice& device)
{
    using enum TIEEMFRecord;
    switch (type) {
    case BeginPath:
        device.BeginPath();
        break;
    case EndPath:
        device.EndPath();
        break;
    case CloseFigure:
        device.CloseFigure();
        break;
    case WidenPath:
        device.WidenPath();
        break;
    case AbortPath:
        device.TakePath();
        break;
    case FillPath:
    case StrokePath:
    case StrokeAndFillPath:
        device.PaintPath(type != StrokePath, type != FillPath);
        break;
    default:
        return false;
    }
    return true;
}

// [MS-EMF] 2.2.5, EmrText
void DrawText(TIEEMFReader& record, TIEMetaDevice& device, bool isWide)
{
    TIEMetaText text = { record.Point() };
    const size_t length = record.Word();
    TByteReader characters = record.From(record.Word());
    text.Options = record.Word();
    if (!(text.Options & TIEMetaText::NoRect))
        text.Box = record.Corners();
    if (!device.Surface.Claim(
            double(std::min(length, characters.Size())))) // the texts of a record may share their bytes
        return;
    if (const size_t offset = record.Word()) {
        TByteReader advances = record.From(offset);
        text.Advances = IEReadMetaAdvances<int32_t>(advances, length, text.Options);
    }
    if (text.Options & TIEMetaText::GlyphIndex)
        text.Text = IEFromGlyphIndices(IEReadEMFString(characters, length));
    else if (isWide)
        text.Text = IEReadEMFString(characters, length);
    else
        IEDecodeMetaText(characters.Bytes(length), device.State.Font, text);
    device.Text(text);
}

void DrawSmallText(TIEEMFReader& record, TIEMetaDevice& device)
{
    TIEMetaText text = { record.Point() };
    const size_t length = record.Word();
    text.Options = record.Word();
    record.Skip(12);
    if (!(text.Options & TIEMetaText::NoRect))
        text.Box = record.Corners();
    text.Text = text.Options & TIEMetaText::SmallChars ? QString::fromLatin1(record.Bytes(length))
                                                       : IEReadEMFString(record, length);
    if (text.Options & TIEMetaText::GlyphIndex)
        text.Text = IEFromGlyphIndices(text.Text);
    device.Text(text);
}

} // namespace

QPainterPath IEReadEMFRegion(TByteReader data)
{
    constexpr size_t HeaderSize = 32, RectSize = 16;
    QPainterPath region;
    for (data.Skip(HeaderSize); data.Left() >= RectSize;)
        region.addRect(IEReadMetaRect<int32_t>(data));
    return region;
}

QString IEReadEMFString(TByteReader& record, size_t length)
{
    QString text;
    for (TByteReader units = record.Next(length * 2); !units.AtEnd();)
        text += QChar(units.LE<uint16_t>());
    return text;
}

bool IEPlayEMFShape(TIEEMFReader& record, TIEMetaDevice& device)
{
    using enum TIEEMFRecord;
    const TIEEMFRecord type = record.Type;
    if ((type >= PolyBezier && type <= PolyPolygon) || type == PolyDraw) {
        DrawPoints<int32_t>(type, record, device);
        return true;
    }
    if (type >= PolyBezier16 && type <= PolyDraw16) { // in the same order
        DrawPoints<int16_t>(type == PolyDraw16
                ? PolyDraw
                : TIEEMFRecord(uint32_t(type) - uint32_t(PolyBezier16) + uint32_t(PolyBezier)),
            record, device);
        return true;
    }
    switch (type) {
    case MoveTo:
        device.MoveTo(record.Point());
        break;
    case LineTo:
        device.LineTo(record.Point());
        break;
    case Rectangle:
    case RoundRect: {
        const QRectF box = record.Corners();
        device.Rectangle(box, type == RoundRect ? record.Extent() : QSizeF(0, 0));
        break;
    }
    case Ellipse:
        device.Ellipse(record.Corners());
        break;
    case Arc:
        DrawArc(record, device, ieakOpen);
        break;
    case ArcTo:
        DrawArc(record, device, ieakFromPosition);
        break;
    case Chord:
        DrawArc(record, device, ieakChord);
        break;
    case Pie:
        DrawArc(record, device, ieakPie);
        break;
    case AngleArc: {
        const QPointF centre = record.Point();
        const double radius = record.Word(), start = record.Float(), sweep = record.Float();
        device.AngleArc(centre, radius, start, sweep);
        break;
    }
    case SetPixel: {
        const QPointF point = record.Point();
        device.SetPixel(point, record.Word());
        break;
    }
    case ExtFloodFill: {
        const QPointF point = record.Point();
        const TIEColorRef color = record.Word();
        device.FloodFill(point, color, record.Word() == 1);
        break;
    }
    case FillRgn:
    case FrameRgn:
    case InvertRgn:
    case PaintRgn:
        DrawRegion(record, device);
        break;
    case GradientFill:
        DrawGradients(record, device);
        break;
    default:
        return UsePath(type, device);
    }
    return true;
}

bool IEPlayEMFText(TIEEMFReader& record, TIEMetaDevice& device)
{
    using enum TIEEMFRecord;
    constexpr size_t BoundsModeAndScales = 28;
    switch (record.Type) {
    case ExtTextOutA:
    case ExtTextOutW:
        record.Skip(BoundsModeAndScales);
        DrawText(record, device, record.Type == ExtTextOutW);
        break;
    case PolyTextOutA:
    case PolyTextOutW:
        record.Skip(BoundsModeAndScales);
        for (uint32_t left = record.Word(); left > 0 && !record.AtEnd() && !device.Surface.Progress().Aborted(); --left)
            DrawText(record, device, record.Type == PolyTextOutW);
        break;
    case SmallTextOut:
        DrawSmallText(record, device);
        break;
    default:
        return false;
    }
    return true;
}
