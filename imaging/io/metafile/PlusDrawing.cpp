// The EMF+ records that draw shapes and images. Follows [MS-EMFPLUS] 2.3.4.
#include "imaging/io/metafile/Outlines.h"
#include "imaging/io/metafile/PlusPlayer.h"

#include <QtMath>

namespace {

double ScaleOf(const QTransform& transform)
{
    return std::sqrt(std::abs(transform.determinant()));
}

// Angles are those of rays from the centre, clockwise.
QPainterPath ReadArc(TIEPlusReader& record, bool isPie)
{
    const double start = std::fmod(record.Float(), 360), sweep = std::clamp(record.Float(), -360.0, 360.0);
    const QRectF box = record.Rect();
    const auto onCircle = [&](double degrees) {
        const double ray = qDegreesToRadians(degrees);
        const double stretched = std::atan2(std::sin(ray) * box.width(), std::cos(ray) * box.height());
        return -degrees - qRadiansToDegrees(std::remainder(stretched - ray, 2 * M_PI));
    };
    QPainterPath arc(box.center());
    if (!isPie)
        arc.arcMoveTo(box, onCircle(start));
    arc.arcTo(box, onCircle(start), onCircle(start + sweep) - onCircle(start));
    if (isPie)
        arc.closeSubpath();
    return arc;
}

// A cardinal spline through the points.
QPainterPath ReadCurve(TIEPlusReader& record, bool isClosed)
{
    const double pull = record.Float() / 3;
    const qsizetype first = isClosed ? 0 : record.Word(), segments = isClosed ? INT_MAX : record.Word();
    const QPolygonF points = record.Points(record.Word());
    const qsizetype count = points.size();
    if (first >= count)
        return {};
    const auto at = [&](qsizetype i) {
        return points[isClosed ? (i + count) % count : std::clamp<qsizetype>(i, 0, count - 1)];
    };
    QPainterPath curve(at(first));
    for (qsizetype i = first; i < std::min(first + segments, count - !isClosed); ++i)
        curve.cubicTo(at(i) + (at(i + 1) - at(i - 1)) * pull, at(i + 1) - (at(i + 2) - at(i)) * pull, at(i + 1));
    if (isClosed)
        curve.closeSubpath();
    curve.setFillRule(record.Flags & record.Variant ? Qt::WindingFill : Qt::OddEvenFill);
    return curve;
}

QPainterPath ReadBeziers(TIEPlusReader& record)
{
    const QPolygonF points = record.Points(record.Word());
    QPainterPath curve(points.value(0));
    for (qsizetype i = 1; i + 2 < points.size(); i += 3)
        curve.cubicTo(points[i], points[i + 1], points[i + 2]);
    return curve;
}

QPainterPath PlacedCap(const QPainterPath& cap, QPointF end, QPointF before, double width)
{
    const QPointF way = QLineF(QPointF(), end - before).unitVector().p2() * width;
    return end == before ? QPainterPath() : QTransform(way.y(), -way.x(), way.x(), way.y(), end.x(), end.y()).map(cap);
}

} // namespace

QBrush TIEPlusPlayer::InPixels(const TIEPlusBrush& brush) const
{
    QBrush placed = brush.Brush;
    if (brush.IsOfPixels || placed.style() == Qt::SolidPattern)
        return placed;
    const QTransform toPixels = placed.transform() * ToPixels();
    const QPainterPath square = IERectPath({ 0, 0, 1, 1 });
    if (!toPixels.isInvertible() || !IEIsWithinReach(toPixels.map(square))
        || !IEIsWithinReach(toPixels.inverted().map(square)))
        return {};
    placed.setTransform(toPixels);
    return placed;
}

QBrush TIEPlusPlayer::ReadBrush(TIEPlusReader& record) const
{
    if (record.Flags & record.BrushIsColor)
        return record.Color();
    const auto* const brush = Find<TIEPlusBrush>(record.Word());
    return brush ? InPixels(*brush) : QBrush();
}

QPainterPath TIEPlusPlayer::ReadOutline(TIEPlusReader& record) const
{
    using enum TIEPlusRecord;
    QPainterPath outline;
    switch (record.Kind) {
    case FillRects:
    case DrawRects:
        outline.setFillRule(Qt::WindingFill);
        for (uint32_t left = record.Word(); left > 0 && !record.AtEnd(); --left)
            outline.addRect(record.Rect().normalized());
        break;
    case FillPolygon:
    case DrawLines:
        outline.addPolygon(record.Points(record.Word()));
        if (record.Kind == FillPolygon || record.Flags & record.Variant)
            outline.closeSubpath();
        break;
    case FillEllipse:
    case DrawEllipse:
        outline.addEllipse(record.Rect());
        break;
    case FillPie:
    case DrawPie:
    case DrawArc:
        return ReadArc(record, record.Kind != DrawArc);
    case FillClosedCurve:
    case DrawClosedCurve:
    case DrawCurve:
        return ReadCurve(record, record.Kind != DrawCurve);
    case DrawBeziers:
        return ReadBeziers(record);
    default:
        if (const auto* path = Find<QPainterPath>(record.Id());
            path && fSurface.Claim(path->elementCount() * IECostOfPoint))
            return *path;
    }
    return outline;
}

void TIEPlusPlayer::Stroke(const QPainterPath& outline, const TIEPlusPen& pen) const
{
    const double width = pen.Unit == ieunPixel ? pen.Width * ScaleOf(fDevice.DeviceToPixels)
                                               : InWorld(pen.Width, pen.Unit) * ScaleOf(ToPixels());
    QPen placed = pen.Pen;
    placed.setWidthF(std::min(std::max(1.0, width), 3e4));
    placed.setBrush(InPixels(pen.Brush));
    const QPainterPath pixels = ToPixels().map(outline);
    Clipped().Stroke(pixels, placed, IEMixCopy);

    const int last = pixels.elementCount() - 1;
    if (last < 1 || pixels.elementAt(0) == pixels.elementAt(last))
        return;
    const double capSize = std::max(placed.widthF(), 2 * ScaleOf(fDevice.DeviceToPixels));
    fSurface.Fill(PlacedCap(pen.StartCap, pixels.elementAt(0), pixels.elementAt(1), capSize), placed.brush());
    fSurface.Fill(PlacedCap(pen.EndCap, pixels.elementAt(last), pixels.elementAt(last - 1), capSize), placed.brush());
}

bool TIEPlusPlayer::Draw(TIEPlusReader& record)
{
    using enum TIEPlusRecord;
    switch (record.Kind) {
    case Clear:
        Clipped().Fill(IERectPath(fSurface.Rect()), record.Color());
        break;
    case FillRects:
    case FillPolygon:
    case FillEllipse:
    case FillPie:
    case FillPath:
    case FillClosedCurve: {
        const QBrush brush = ReadBrush(record);
        Clipped().FillSharp(ToPixels().map(ReadOutline(record)), brush, IEMixCopy);
        break;
    }
    case FillRegion:
        if (const auto* region = Find<TIEPlusRegion>(record.Id())) {
            QPainterPath area;
            area.addRegion(IEPlusRegionPixels(*region, ToPixels(), fSurface));
            Clipped().Fill(area, ReadBrush(record));
        }
        break;
    case DrawRects:
    case DrawLines:
    case DrawEllipse:
    case DrawPie:
    case DrawArc:
    case DrawPath:
    case DrawClosedCurve:
    case DrawCurve:
    case DrawBeziers:
        if (const auto* pen = Find<TIEPlusPen>(record.Kind == DrawPath ? record.Word() : record.Id()))
            Stroke(ReadOutline(record), *pen);
        break;
    case DrawImage:
    case DrawImagePoints:
        this->DrawImage(record);
        break;
    case DrawString:
        this->DrawString(record);
        break;
    case DrawDriverString:
        DrawGlyphs(record);
        break;
    default:
        return false;
    }
    return true;
}

void TIEPlusPlayer::DrawImage(TIEPlusReader& record) const
{
    using enum TIEPlusRecord;
    record.Skip(8); // its attributes, and the unit, which is always the pixel
    const QRectF from = record.RealRect();
    QPolygonF corners; // top left, top right, bottom left
    if (record.Kind == DrawImagePoints) {
        corners = record.Points(record.Word());
    } else {
        const QRectF to = record.Rect();
        corners << to.topLeft() << to.topRight() << to.bottomLeft();
    }
    const auto* const image = Find<TIEPlusImage>(record.Id());
    if (!image || corners.size() != 3 || from.width() == 0 || from.height() == 0)
        return;
    const QPointF across = corners[1] - corners[0], down = corners[2] - corners[0];
    QTransform place =
        QTransform(across.x(), across.y(), down.x(), down.y(), corners[0].x(), corners[0].y()) * ToPixels();
    if (!image->Metafile.isEmpty())
        return DrawMetafile(image->Metafile, from, place);

    const QImage& whole = image->Picture;
    const QRect part = (from.normalized() & QRectF(whole.rect())).toAlignedRect() & whole.rect();
    place.scale(1 / from.width(), 1 / from.height()).translate(part.x() - from.x(), part.y() - from.y());
    if (!part.isEmpty() && fSurface.Claim(double(part.width()) * part.height() / 4))
        Clipped().Draw(part == whole.rect() ? whole : whole.copy(part), place);
}

void TIEPlusPlayer::DrawMetafile(QByteArrayView file, const QRectF& from, const QTransform& squareToPixels) const
{
    constexpr int Deepest = 4;
    constexpr double CostOfByte = 64, CostOfPlayer = 65536;
    TProgressRec silent = fSurface.Progress().Silent();
    if (fDevice.Depth == Deepest || !fSurface.Claim(double(file.size()) * CostOfByte + CostOfPlayer))
        return;
    // The part that is wanted is told in units of an EMF's device; a WMF has none, and is drawn whole.
    const bool isEnhanced = IEIsEnhancedMetafile(file);
    const std::optional<TIEMetaFrame> frame = (isEnhanced ? IEReadEMFFrame : IEReadWMFFrame)(file, silent);
    if (!frame || frame->Device.isEmpty())
        return;
    const QRectF part = isEnhanced ? from : frame->Device;
    TIEMetaDevice inner(fSurface,
        QTransform(squareToPixels).scale(1 / part.width(), 1 / part.height()).translate(-part.x(), -part.y()));
    inner.Depth = fDevice.Depth + 1;
    const QRegion box = fSurface.RegionOf(squareToPixels.map(IERectPath({ 0, 0, 1, 1 })));
    inner.State.OuterClip = IECombinePlusRegions(fState.Clip & box, fState.ContainerClip, iepcIntersect, fSurface);
    if (IEIsWithinReach(inner.DeviceToPixels.map(IERectPath(frame->Device))))
        (isEnhanced ? IEPlayEMF : IEPlayWMF)(file, inner, silent);
}
