#include "imaging/io/metafile/PlusObjects.h"

#include "imaging/io/metafile/Bitmaps.h"
#include "imaging/io/metafile/Outlines.h"
#include "imaging/io/streams/DecodingBudget.h"

double TIEPlusReader::Coordinate()
{
    if (!(Flags & Relative))
        return Flags & Compressed ? LE<int16_t>() : Float();
    const int first = Byte(); // 7 bits or, with the high bit, 15
    return first & 0x80 ? int16_t((first << 8 | Byte()) << 1) / 2 : int8_t(first << 1) / 2;
}

QRectF TIEPlusReader::Rect()
{
    const auto number = [this] { return Flags & Compressed ? LE<int16_t>() : Float(); };
    return QRectF { number(), number(), number(), number() };
}

QPolygonF TIEPlusReader::Points(size_t count)
{
    QPolygonF points;
    for (QPointF last; size_t(points.size()) < count && !AtEnd(); points << last)
        last = QPointF { Coordinate(), Coordinate() } + (Flags & Relative ? last : QPointF());
    return points;
}

namespace {

constexpr double CostOfRegionRect = 32;

// ---- Paths and regions

QByteArray ReadPointKinds(TIEPlusReader& data, qsizetype count)
{
    constexpr uint32_t InRuns = 0x1000;
    if (!(data.Flags & InRuns))
        return data.Bytes(size_t(count)).toByteArray();
    QByteArray kinds;
    while (kinds.size() < count && !data.AtEnd()) {
        const int run = data.Byte() & 0x3F;
        kinds.append(run, char(data.Byte()));
    }
    return kinds.left(count);
}

QPainterPath ReadPath(TIEPlusReader data)
{
    constexpr uint8_t Start = 0, Curve = 3, Closes = 0x80;
    data.Skip(4);
    const size_t count = data.Word();
    data.Flags = data.Word();
    const QPolygonF points = data.Points(count);
    const QByteArray kinds = ReadPointKinds(data, points.size());
    QPainterPath path;
    path.setFillRule(data.Flags & TIEPlusReader::Variant ? Qt::WindingFill : Qt::OddEvenFill);
    for (qsizetype i = 0; i < kinds.size(); ++i) {
        if (const int kind = kinds[i] & 7; kind == Start || i == 0) {
            path.moveTo(points[i]);
        } else if (kind == Curve && i + 2 < kinds.size()) {
            path.cubicTo(points[i], points[i + 1], points[i + 2]);
            i += 2;
        } else {
            path.lineTo(points[i]);
        }
        if (kinds[i] & Closes)
            path.closeSubpath();
    }
    return path;
}

QRegion NodePixels(TIEPlusReader& nodes, const QTransform& toPixels, const TIEMetaSurface& surface, int depth)
{
    enum : uint32_t { Rect = 0x10000000, Path, Empty, Infinite };
    constexpr int Deepest = 256;
    const uint32_t kind = nodes.Word();
    if (kind == Rect)
        return surface.RegionOf(toPixels.map(IERectPath(nodes.RealRect())));
    if (kind == Path)
        return surface.RegionOf(toPixels.map(ReadPath(nodes.Part(nodes.Word()))));
    if (kind < iepcIntersect || kind > iepcComplement || depth == Deepest)
        return kind == Empty ? QRegion() : surface.Rect();
    const QRegion first = NodePixels(nodes, toPixels, surface, depth + 1);
    return IECombinePlusRegions(first, NodePixels(nodes, toPixels, surface, depth + 1), kind, surface);
}

// ---- Images

QImage ReadIndexedRows(TIEPlusReader& data, QSize size, int64_t stride, int depth)
{
    data.Skip(4);
    QList<QRgb> palette;
    for (TByteReader entries = data.Next(size_t(data.Word()) * 4); !entries.AtEnd();)
        palette << entries.LE<uint32_t>();
    if (size.height() > int64_t(data.Left()) / stride)
        return {};
    QImage image(size, QImage::Format_ARGB32);
    for (int y = 0; y < image.height(); ++y) {
        const QByteArrayView row = data.Bytes(size_t(stride));
        for (int64_t x = 0; x < image.width(); ++x) {
            const int index = uint8_t(row[x * depth / 8]) >> (8 - depth - x * depth % 8) & ((1 << depth) - 1);
            reinterpret_cast<QRgb*>(image.scanLine(y))[x] = palette.value(index);
        }
    }
    return image;
}

QImage ReadBitmap(TIEPlusReader& data, const TProgressRec& progress)
{
    // By the low byte of the pixel format, [MS-EMFPLUS] 2.1.1.25.
    constexpr std::pair<uint32_t, QImage::Format> Formats[] = { { 4, QImage::Format_Grayscale16 },
        { 5, QImage::Format_RGB555 }, { 6, QImage::Format_RGB16 }, { 8, QImage::Format_BGR888 },
        { 9, QImage::Format_RGBX8888 }, { 10, QImage::Format_ARGB32 }, { 11, QImage::Format_ARGB32_Premultiplied } };
    constexpr uint32_t Indexed = 0x10000;
    const QSize size { data.LE<int32_t>(), data.LE<int32_t>() };
    const int64_t stride = data.LE<int32_t>();
    const uint32_t format = data.Word();
    if (const bool isFile = data.Word(); isFile)
        return IEReadEmbeddedImage(data.Bytes(data.Left()), progress);

    const int depth = format >> 8 & 0xFF;
    if (size.isEmpty() || depth == 0 || stride * 8 < int64_t(size.width()) * depth
        || size.height() > int64_t(data.Left()) / stride || !IEClaimDecoded(size.width(), size.height(), 64, progress))
        return {};
    if (format & Indexed)
        return 8 % depth == 0 ? ReadIndexedRows(data, size, stride, depth) : QImage();
    const auto known = std::ranges::find(Formats, format & 0xFF, &std::pair<uint32_t, QImage::Format>::first);
    if (known == std::end(Formats) || QImage::toPixelFormat(known->second).bitsPerPixel() != depth)
        return {};
    QImage image(size, known->second);
    for (int y = 0; y < image.height(); ++y)
        std::memcpy(image.scanLine(y), data.Bytes(size_t(stride)).data(), size_t(size.width()) * size_t(depth / 8));
    return known->second == QImage::Format_RGBX8888 ? image.rgbSwapped() : image; // its fourth byte means nothing
}

TIEPlusImage ReadImage(TIEPlusReader data, const TProgressRec& progress)
{
    constexpr uint32_t Bitmap = 1, PlaceableWMF = 2;
    constexpr qsizetype PlaceableSize = 22;
    data.Skip(4);
    if (data.Word() == Bitmap)
        return { ReadBitmap(data, progress).convertToFormat(QImage::Format_ARGB32_Premultiplied), {} };
    const uint32_t kind = data.Word();
    data.Skip(4);
    QByteArray file = data.Bytes(data.Left()).toByteArray();
    // The placeable header is padded to whole words of 32 bits; the next one states its 9 words in its second.
    if (kind == PlaceableWMF && TByteReader(file).Range(PlaceableSize + 4, 2).LE<uint16_t>() == 9)
        file.remove(PlaceableSize, 2);
    return { {}, file };
}

// ---- Brushes

enum TBrushData : uint32_t { HasPath = 1, HasTransform = 2, HasColors = 4, HasFactors = 8 };

QColor Mixed(const QColor& from, const QColor& to, double share)
{
    const auto mixed = [part = std::clamp(share, 0.0, 1.0)](int a, int b) { return qRound(a + (b - a) * part); };
    return { mixed(from.red(), to.red()), mixed(from.green(), to.green()), mixed(from.blue(), to.blue()),
        mixed(from.alpha(), to.alpha()) };
}

QTransform ReadBrushTransform(TIEPlusReader& data, uint32_t flags)
{
    return flags & HasTransform ? data.Transform() : QTransform();
}

QGradientStops ReadStops(TIEPlusReader& data, uint32_t flags, const QColor& from, const QColor& to)
{
    constexpr size_t MostStops = 1024;
    const size_t count = flags & (HasColors | HasFactors) ? data.Word() : 0;
    if (count < 2 || count > MostStops)
        return { { 0, from }, { 1, to } };
    QGradientStops stops;
    for (TIEPlusReader places = data.Part(count * 4); !places.AtEnd();) {
        // Two colours in one place are an edge.
        const double place = std::max(places.Float(), stops.isEmpty() ? 0 : stops.last().first + 1e-6);
        stops.append({ std::min(place, 1.0), flags & HasColors ? data.Color() : Mixed(from, to, data.Float()) });
    }
    return stops;
}

QBrush ReadLinearGradient(TIEPlusReader& data)
{
    constexpr QGradient::Spread Spreads[] = { QGradient::RepeatSpread, QGradient::ReflectSpread,
        QGradient::RepeatSpread, QGradient::ReflectSpread, QGradient::PadSpread };
    const uint32_t flags = data.Word(), wrap = data.Word();
    const QRectF box = data.RealRect();
    const QColor from = data.Color(), to = data.Color();
    data.Skip(8);
    const QTransform place = QTransform(box.width(), 0, 0, 1, box.x(), box.y()) * ReadBrushTransform(data, flags);
    QLinearGradient gradient(0, 0, 1, 0);
    gradient.setSpread(Spreads[std::min(wrap, 4u)]);
    gradient.setStops(ReadStops(data, flags, from, to));
    QBrush brush(gradient);
    brush.setTransform(place);
    return brush;
}

// The colours run from the ellipse within the boundary's box, not from the boundary itself.
QBrush ReadPathGradient(TIEPlusReader& data)
{
    const uint32_t flags = data.Word();
    data.Skip(4);
    const QColor inner = data.Color();
    const QPointF centre = data.RealPoint();
    const QColor outer = data.Part(size_t(data.Word()) * 4).Color();
    const size_t length = data.Word();
    const QRectF box =
        flags & HasPath ? ReadPath(data.Part(length)).boundingRect() : data.Points(length).boundingRect();
    const QTransform fromCircle(box.width() / 2, 0, 0, box.height() / 2, box.center().x(), box.center().y());
    const QTransform place = fromCircle * ReadBrushTransform(data, flags);
    const QPointF focus = fromCircle.inverted().map(centre);
    QRadialGradient gradient({}, 1, focus.manhattanLength() < 2 ? focus : QPointF());
    for (const auto& [share, color] : ReadStops(data, flags, outer, inner))
        gradient.setColorAt(1 - share, color);
    QBrush brush(gradient);
    brush.setTransform(place);
    return brush;
}

// Those that EMF doesn't have become the tone which they give from afar.
QBrush ReadHatching(TIEPlusReader& data)
{
    constexpr uint32_t Lines = 6;
    constexpr int Percentages[] = { 5, 10, 20, 25, 30, 40, 50, 60, 70, 75, 80, 90, 25, 25, 50, 50, 38, 38, 25, 25, 50,
        50, 50, 50 };
    const uint32_t style = data.Word();
    const QColor line = data.Color(), back = data.Color();
    if (style < Lines)
        return IEHatchTile(style, line, back);
    return Mixed(back, line, (style - Lines < std::size(Percentages) ? Percentages[style - Lines] : 33) / 100.0);
}

QBrush ReadTexture(TIEPlusReader& data, const TProgressRec& progress)
{
    const uint32_t flags = data.Word();
    data.Skip(4);
    const QTransform place = ReadBrushTransform(data, flags);
    QBrush brush(ReadImage(data, progress).Picture);
    brush.setTransform(place);
    return brush.textureImage().isNull() ? QBrush() : brush;
}

TIEPlusBrush ReadBrush(TIEPlusReader data, const TProgressRec& progress)
{
    enum : uint32_t { Solid, Hatched, Texture, PathGradient, LinearGradient };
    data.Skip(4);
    switch (data.Word()) {
    case Solid:
        return { data.Color() };
    case Hatched:
        return { ReadHatching(data), true };
    case Texture:
        return { ReadTexture(data, progress) };
    case PathGradient:
        return { ReadPathGradient(data) };
    case LinearGradient:
        return { ReadLinearGradient(data) };
    }
    return {};
}

// ---- Pens

QPainterPath ArrowHead(double width, double length, double inset = 0)
{
    QPainterPath head;
    head.addPolygon(QPolygonF({ { 0, 0 }, { width / 2, -length }, { 0, inset - length }, { -width / 2, -length } }));
    return head;
}

QPainterPath AnchorOf(uint32_t cap)
{
    enum : uint32_t { Square = 0x11, Round, Diamond, Arrow };
    QPainterPath anchor;
    if (cap == Square)
        anchor.addRect(-0.7, -0.7, 1.4, 1.4);
    else if (cap == Round)
        anchor.addEllipse(QPointF(), 1, 1);
    else if (cap == Diamond)
        anchor.addPolygon(QPolygonF({ { 0, 1 }, { 1, 0 }, { 0, -1 }, { -1, 0 } }));
    return cap == Arrow ? ArrowHead(2, 1.73).translated(0, 1) : anchor;
}

QPainterPath ReadCustomCap(TIEPlusReader data)
{
    constexpr uint32_t Arrow = 1;
    data.Skip(4);
    if (data.Word() == Arrow) {
        const double width = data.Float(), length = data.Float();
        return ArrowHead(width, length, data.Float());
    }
    data.Skip(48);
    return ReadPath(data.Part(data.Word()));
}

QList<double> ReadDashes(TIEPlusReader& data)
{
    constexpr qsizetype MostDashes = 16;
    QList<double> dashes;
    for (TIEPlusReader lengths = data.Part(size_t(data.Word()) * 4); !lengths.AtEnd() && dashes.size() < MostDashes;)
        dashes << std::clamp(lengths.Float(), 0.01, 1e6);
    return dashes.size() % 2 ? dashes + dashes : dashes;
}

TIEPlusPen ReadPen(TIEPlusReader data, const TProgressRec& progress)
{
    constexpr Qt::PenCapStyle Caps[] = { Qt::FlatCap, Qt::SquareCap, Qt::RoundCap, Qt::RoundCap };
    constexpr Qt::PenJoinStyle Joins[] = { Qt::SvgMiterJoin, Qt::BevelJoin, Qt::RoundJoin, Qt::SvgMiterJoin };
    const QList<QList<double>> styles = { {}, { 3, 1 }, { 1, 1 }, { 3, 1, 1, 1 }, { 3, 1, 1, 1, 1, 1 } };
    data.Skip(8);
    // One bit for each of the fields that follow, in their order.
    auto has = [flags = data.Word()]() mutable { return std::exchange(flags, flags >> 1) & 1; };
    const auto word = [&] { return has() ? data.Word() : 0; };

    TIEPlusPen pen;
    pen.Unit = data.Word();
    pen.Width = std::abs(data.Float());
    if (has())
        pen.Width *= std::sqrt(std::abs(data.Transform().determinant()));
    const uint32_t startCap = word(), endCap = word();
    pen.StartCap = AnchorOf(startCap);
    pen.EndCap = AnchorOf(endCap);
    pen.Pen.setCapStyle(endCap < std::size(Caps) ? Caps[endCap] : Qt::FlatCap);
    pen.Pen.setJoinStyle(Joins[word() & 3]);
    pen.Pen.setMiterLimit(has() ? std::clamp(data.Float(), 1.0, 100.0) : 10);
    QList<double> dashes = styles.value(word());
    word(); // the ends of dashes
    const double dashOffset = has() ? std::clamp(data.Float(), -1e6, 1e6) : 0;
    if (has())
        dashes = ReadDashes(data);
    if (!dashes.isEmpty()) {
        pen.Pen.setDashPattern(dashes);
        pen.Pen.setDashOffset(dashOffset);
    }
    word(); // whether it lies inside a shape
    data.Skip(size_t(word()) * 4); // the stripes of a double line
    for (QPainterPath* cap : { &pen.StartCap, &pen.EndCap })
        if (has())
            *cap = ReadCustomCap(data.Part(data.Word()));
    pen.Brush = ReadBrush(data, progress);
    return pen;
}

// ---- Text

TIEPlusFont ReadFont(TIEPlusReader data)
{
    data.Skip(4);
    TIEPlusFont font = { { .Height = data.Float() }, data.Word() };
    const uint32_t style = data.Word();
    font.Font.Weight = style & 1 ? 700 : 400;
    font.Font.Italic = style & 2;
    font.Font.Underline = style & 4;
    font.Font.StrikeOut = style & 8;
    data.Skip(4);
    font.Font.Face = IEReadEMFString(data, std::min(data.Word(), 64u));
    return font;
}

TIEPlusFormat ReadFormat(TIEPlusReader data)
{
    constexpr uint32_t Vertical = 2, NoWrap = 0x1000;
    data.Skip(4);
    const uint32_t flags = data.Word();
    data.Skip(4);
    const double across = std::min(data.Word(), 2u) / 2.0, down = std::min(data.Word(), 2u) / 2.0;
    data.Skip(16);
    return { across, down, data.Float(), !(flags & NoWrap), bool(flags & Vertical) };
}

} // namespace

TIEPlusObject IEReadPlusObject(int objectType, TIEPlusReader data, const TProgressRec& progress)
{
    enum { Brush = 1, Pen, Path, Region, Image, Font, Format };
    switch (objectType) {
    case Brush:
        return ReadBrush(data, progress);
    case Pen:
        return ReadPen(data, progress);
    case Path:
        return ReadPath(data);
    case Region:
        data.Skip(8);
        return TIEPlusRegion { data.Bytes(data.Left()).toByteArray() };
    case Image:
        return ReadImage(data, progress);
    case Font:
        return ReadFont(data);
    case Format:
        return ReadFormat(data);
    }
    return {};
}

QRegion IEPlusRegionPixels(const TIEPlusRegion& region, const QTransform& toPixels, const TIEMetaSurface& surface)
{
    TIEPlusReader nodes = { { TByteReader(region.Nodes) } };
    return surface.Claim(double(region.Nodes.size()) * 8) ? NodePixels(nodes, toPixels, surface, 0) : QRegion();
}

QRegion IECombinePlusRegions(const QRegion& first, const QRegion& second, uint32_t mode, const TIEMetaSurface& surface)
{
    if (!surface.Claim((first.rectCount() + second.rectCount()) * CostOfRegionRect))
        return {};
    switch (mode) {
    case iepcIntersect:
        return first & second;
    case iepcUnion:
        return first | second;
    case iepcXor:
        return first ^ second;
    case iepcExclude:
        return first - second;
    case iepcComplement:
        return second - first;
    }
    return second;
}
