// The part of a record that belongs to its kind of layer.
#include "imaging/documents/layers/LayerFields.h"

#include "imaging/layers/AngleLayer.h"
#include "imaging/layers/ImageLayer.h"
#include "imaging/layers/LineLayer.h"
#include "imaging/layers/PolylineLayer.h"
#include "imaging/layers/ShapeLayer.h"
#include "imaging/layers/TextLayer.h"

#include <cmath>

namespace {

constexpr int OffsetBoxSize = 16; // the room that a layer takes around its points; it is worked out anew
constexpr int LargestSize = 100000;

void TransferFont(TIENStream& stream, TFont& font)
{
    stream.Text(font.Name);
    stream.Byte(font.Charset);
    stream.Int(font.Color);
    stream.Int(font.Height);
    stream.Byte(font.Style);
}

void TransferShape(TIENStream& stream, TIEShape& shape)
{
    if (!stream.Reads() && stream.Version < 13000 && shape >= iesChevronLeft)
        shape = iesRectangle;
    stream.Ordinal(shape, iesPan);
}

void TransferPoint(TIENStream& stream, TDPoint& point)
{
    stream.Real(point.X);
    stream.Real(point.Y);
}

void TransferOldRuler(TIENStream& stream, TIELayer& layer, int firstVersion)
{
    if (stream.Version < firstVersion || stream.Version >= 10101)
        return;
    bool isRuler = layer.RulerMode != iermNone;
    stream.Bool(isRuler);
    layer.RulerMode = isRuler ? iermLabel : iermNone;
    stream.Ordinal(layer.RulerUnits, ieuMiles);
}

void Transfer(TIENStream& stream, TIEImageLayer& layer)
{
    TIELayerMagnification& magnify = layer.Magnify;
    stream.Bool(magnify.Enabled);
    stream.Padding(7);
    stream.Real(magnify.Rate);
    stream.Ordinal(magnify.Style, iemEllipse);
    stream.Ordinal(magnify.Source, iemCanvas);
    if (stream.Version >= 15000) {
        stream.Ordinal(magnify.OriginLock, ieolAlways);
        stream.Padding(1);
        stream.Int(magnify.OriginX);
        stream.Int(magnify.OriginY);
        stream.Padding(4);
    } else {
        stream.Padding(6);
        magnify.OriginLock = ieolAutoInactive;
    }
    stream.Ordinal(layer.ResampleFilter, rfWICCubicHQ);
    stream.Bool(layer.UseResampleFilter);
}

void Transfer(TIENStream& stream, TIEShapeLayer& layer)
{
    TransferShape(stream, layer.Shape);
    stream.Int(layer.ShapeModifier);
    if (stream.Version >= 13100)
        stream.Int(layer.AutoCurving);
}

// Old lines run through the middle of their rectangle, at the layer's angle, from edge to edge.
std::array<TDPoint, 2> LineInRect(const QRectF& rect, double angle)
{
    if (rect.isEmpty())
        return { TDPoint::Of(rect.topLeft()), TDPoint::Of(rect.bottomRight()) };
    const QPointF way = QLineF::fromPolar(1, std::nearbyint(angle)).p2();
    const QPointF half = way * 0.5 / std::max(std::abs(way.x()) / rect.width(), std::abs(way.y()) / rect.height());
    return { TDPoint::Of(rect.center() - half), TDPoint::Of(rect.center() + half) };
}

void Transfer(TIENStream& stream, TIELineLayer& layer)
{
    const int version = stream.Version;
    stream.Int(layer.LineColor);
    stream.Int(layer.LineWidth, 0, LargestSize);
    if (version >= 12200)
        stream.Ordinal(layer.LineStyle, iepsDashDotDot);
    stream.Int(layer.LineFillColor);
    TransferFont(stream, layer.Font);
    stream.Text(layer.LabelText);
    stream.Ordinal(layer.LabelAlignment, iejJustify);
    stream.Ordinal(layer.LabelPosition, ielpAutoBelow);
    TransferShape(stream, layer.LabelShape);
    stream.Bool(layer.ReadOnly);
    stream.Int(layer.ShapeSize, 0, LargestSize);
    stream.Ordinal(layer.StartShape, ieesDecorative);
    stream.Ordinal(layer.EndShape, ieesDecorative);
    if (version >= 9000)
        stream.Real(layer.Curve, -100, 100);
    else
        stream.Padding((version <= 7001 ? 16 : 8) + (version >= 7001));
    TransferOldRuler(stream, layer, 7004);
    if (version >= 8000) {
        stream.Real(layer.LabelHorzMargin);
        stream.Real(layer.LabelVertMargin);
        stream.Ordinal(layer.TextOverflow, ietoOverflow);
    }
    std::array<TDPoint, 2> ends = version >= 9000 ? layer.Points() : LineInRect(layer.Rect(), layer.Rotate);
    if (version >= 9000) {
        for (TDPoint& end : ends)
            TransferPoint(stream, end);
        stream.Padding(OffsetBoxSize);
    }
    layer.SetPoints(ends[0], ends[1]);
}

void TransferFormat(TIENStream& stream, TIEPointFormat& format)
{
    stream.Ordinal(format.Action, iepaArcTo);
    stream.Bool(format.ClosePath);
    stream.Padding(6);
    for (double* value : { &format.CurveX1, &format.CurveY1, &format.CurveX2, &format.CurveY2 })
        stream.Real(*value);
    stream.Bool(format.ArcLarge);
    stream.Bool(format.ArcSweepCW);
    stream.Padding(6);
}

// For files that know no formats: the curves as many short lines.
TIEDPointArray Flattened(const QPainterPath& path)
{
    TIEDPointArray points;
    for (const QPolygonF& outline : path.toSubpathPolygons()) {
        if (!points.empty())
            points.push_back(IEOpenBreak);
        for (const QPointF point : outline)
            points.push_back(TDPoint::Of(point));
    }
    return points;
}

void Transfer(TIENStream& stream, TIEPolylineLayer& layer)
{
    const bool inThousandths = stream.Version <= 8005;
    TIEDPointsList list = stream.Reads() ? TIEDPointsList() : layer.Points();
    if (stream.Version < 13500 && !list.Formats.empty())
        list = { Flattened(layer.Path()) };
    list.Points.resize(size_t(stream.Count(list.Points.size(), inThousandths ? 8 : 16)));
    for (TDPoint& point : list.Points) {
        if (!inThousandths) {
            TransferPoint(stream, point);
            continue;
        }
        stream.Rounded(point.X);
        stream.Rounded(point.Y);
        if (!IEIsBreakPoint(point))
            point = { point.X / 1000 * std::max(layer.ResizedWidth, 1.0) + layer.PosX,
                point.Y / 1000 * std::max(layer.ResizedHeight, 1.0) + layer.PosY };
    }
    bool hasFormats = !list.Formats.empty();
    if (stream.Version >= 13500)
        stream.Bool(hasFormats);
    list.Formats.resize(hasFormats ? list.Points.size() : 0);
    for (TIEPointFormat& format : list.Formats)
        TransferFormat(stream, format);
    layer.SetPoints(std::move(list));

    stream.Bool(layer.PolylineClosed);
    if (stream.Version >= 8000)
        stream.Bool(layer.AutoSize);
    if (stream.Version >= 12200)
        stream.Ordinal(layer.LineStyle, iepsDashDotDot);
    if (stream.Version >= 13100)
        stream.Int(layer.AutoCurving);
}

void Transfer(TIENStream& stream, TIETextLayer& layer)
{
    const int version = stream.Version;
    stream.Text(layer.Text);
    if (version >= 8006) {
        stream.Text(layer.RichText);
        stream.Bool(layer.EnableFormatting);
    }
    TransferShape(stream, layer.BorderShape);
    TransferFont(stream, layer.Font);
    stream.Bool(layer.AutoSize);
    stream.Bool(layer.ReadOnly);
    stream.Ordinal(layer.Alignment, iejJustify);
    stream.Ordinal(layer.Layout, ielCenter);
    if (version >= 8000) {
        stream.Bool(layer.WordWrap);
        stream.Real(layer.HorzMargin);
        stream.Real(layer.VertMargin);
        stream.Ordinal(layer.TextOverflow, ietoOverflow);
    }
    TransferOldRuler(stream, layer, 8000);
    if (version >= 8002)
        stream.Real(layer.BorderRotate);
    if (version >= 9025) {
        stream.Real(layer.TextOffsetX);
        stream.Real(layer.TextOffsetY);
    }
    if (version >= 13600)
        stream.Int(layer.MaxWidth);
}

void Transfer(TIENStream& stream, TIEAngleLayer& layer)
{
    if (stream.Version < 8005)
        stream.Raise(QStringLiteral("Unexpected version"));
    TransferFont(stream, layer.Font);
    stream.Text(layer.LabelText);
    stream.Int(layer.LabelDecimalPlaces);
    stream.Ordinal(layer.AngleMode, ieamCounterClockwise);
    std::array<TDPoint, 3> points = layer.Points();
    for (TDPoint& point : points) {
        stream.Rounded(point.X);
        stream.Rounded(point.Y);
    }
    layer.SetPoints(points[0], points[1], points[2]);
    // All the rest follows from the points.
    for (double value : { layer.PosX, layer.PosY, layer.ResizedWidth, layer.ResizedHeight, layer.Rotate })
        stream.Real(value);
    stream.Padding(OffsetBoxSize);
    if (double sweep = layer.SweepAngle(); stream.Version >= 10210)
        stream.Real(sweep);
}

} // namespace

void IENTransferContent(TIENStream& stream, TIELayer& layer)
{
    switch (layer.Kind()) {
    case ielkImage:
        return Transfer(stream, static_cast<TIEImageLayer&>(layer));
    case ielkShape:
        return Transfer(stream, static_cast<TIEShapeLayer&>(layer));
    case ielkLine:
        return Transfer(stream, static_cast<TIELineLayer&>(layer));
    case ielkPolyline:
        return Transfer(stream, static_cast<TIEPolylineLayer&>(layer));
    case ielkText:
        return Transfer(stream, static_cast<TIETextLayer&>(layer));
    case ielkAngle:
        return Transfer(stream, static_cast<TIEAngleLayer&>(layer));
    }
}
