#include "imaging/view/MarkLayers.h"

#include "imaging/bitmap/Rounding.h"
#include "imaging/io/settings/IOSettings.h"
#include "imaging/layers/ImageLayer.h"
#include "imaging/layers/LineLayer.h"
#include "imaging/layers/PolylineLayer.h"
#include "imaging/layers/ShapeLayer.h"
#include "imaging/layers/TextLayer.h"
#include "platform/TextFile.h"

namespace {

constexpr int Highlighter = 127; // the transparency of its lines
constexpr int Bold = 700, Regular = 400;
constexpr double TextScale = IEImagingTextScaling / 1000.0;
constexpr int32_t AllPermissions = 1046591;

// ---- To layers

QRectF BoundsOf(const TIEImagingObject& mark)
{
    const auto& bounds = mark.attrib.lrBounds;
    return { QPointF(bounds.left, bounds.top), QPointF(bounds.right, bounds.bottom) };
}

TIEDPointArray PointsOf(const TIEImagingObject& mark)
{
    TIEDPointArray points;
    for (const QPoint& point : mark.points)
        points.push_back(TDPoint::Of(BoundsOf(mark).topLeft() + point));
    return points;
}

void SetPlain(TIELayer& layer, TColor border, int borderWidth, TColor fill)
{
    layer.BorderColor = border;
    layer.BorderWidth = border == clNone ? 0 : std::max(borderWidth, 0);
    layer.FillColor = fill;
}

std::unique_ptr<TIELayer> LineLayer(const TIEImagingObject& mark, TColor color)
{
    const TIEDPointArray points = PointsOf(mark);
    std::unique_ptr<TIELayer> layer;
    if (mark.attrib.uType == iemkFreehandLine) {
        auto polyline = std::make_unique<TIEPolylineLayer>();
        SetPlain(*polyline, color, mark.attrib.uLineSize, clNone);
        polyline->SetPoints({ points });
        layer = std::move(polyline);
    } else {
        auto line = std::make_unique<TIELineLayer>();
        line->LineColor = color;
        line->LineWidth = std::max(mark.attrib.uLineSize, 0);
        line->SetPoints(points[0], points[1]);
        layer = std::move(line);
    }
    layer->Transparency = mark.attrib.bHighlighting ? Highlighter : 255;
    return layer;
}

std::unique_ptr<TIELayer> RectangleLayer(const TIEImagingObject& mark, TColor color)
{
    auto layer = std::make_unique<TIEShapeLayer>();
    const bool isFilled = mark.attrib.uType == iemkFilledRectangle;
    layer->Shape = iesRectangle;
    SetPlain(*layer, isFilled ? clNone : color, mark.attrib.uLineSize, isFilled ? color : clNone);
    layer->Opacity = mark.attrib.bHighlighting ? 0.5 : 1;
    return layer;
}

std::unique_ptr<TIELayer> TextLayer(const TIEImagingObject& mark, TColor color)
{
    auto layer = std::make_unique<TIETextLayer>();
    const bool isNote = mark.attrib.uType == iemkNote;
    const auto& font = mark.attrib.lfFont;
    SetPlain(*layer, clNone, 0, isNote ? color : clNone);
    layer->Font.Color = isNote ? TRGB2TColor(mark.attrib.rgbColor2.Color) : color;
    layer->Font.Height = IETrunc(-(font.lfHeight / TextScale));
    layer->Font.Name = IEDecode8Bit({ font.lfFaceName, qsizetype(qstrnlen(font.lfFaceName, sizeof(font.lfFaceName))) });
    layer->Font.Style = TFontStyles((font.lfWeight >= Bold ? fsBold : 0) | (font.lfItalic ? fsItalic : 0)
        | (font.lfUnderline ? fsUnderline : 0) | (font.lfStrikeOut ? fsStrikeOut : 0));
    layer->Alignment = iejLeft;
    layer->Text = mark.text.isEmpty() ? QStringLiteral(" ") : IEDecode8Bit(mark.text).replace("\r\n", "\n");
    return layer;
}

// ---- To marks

void SetBounds(TIEImagingObject& mark, const QRectF& rect)
{
    const QRectF bounds = rect.normalized();
    mark.attrib.lrBounds = { IERound(bounds.left()), IERound(bounds.top()), IERound(bounds.right()),
        IERound(bounds.bottom()) };
}

void SetKind(TIEImagingObject& mark, TIEImagingMark kind, TColor color, int lineSize = 0)
{
    mark.attrib.uType = kind;
    mark.attrib.rgbColor1.Color = TColor2TRGB(color);
    mark.attrib.uLineSize = lineSize;
}

void TakePoints(TIEImagingObject& mark, const TIELayer& layer, std::span<const TDPoint> points)
{
    SetBounds(mark, IEPointsBounds(points));
    const auto& bounds = mark.attrib.lrBounds;
    for (const TDPoint& point : points)
        if (!IEIsBreakPoint(point))
            mark.points.emplace_back(IERound(point.X - bounds.left), IERound(point.Y - bounds.top));
    mark.attrib.bHighlighting = layer.Transparency < 200 ? -1 : 0;
}

void TakeText(TIEImagingObject& mark, const TIETextLayer& layer)
{
    const bool isNote = layer.FillColor != clNone;
    SetKind(mark, isNote ? iemkNote : iemkTypedText, isNote ? layer.FillColor : layer.Font.Color);
    if (isNote)
        mark.attrib.rgbColor2.Color = TColor2TRGB(layer.Font.Color);
    auto& font = mark.attrib.lfFont;
    // Away from zero, so that the height is the same when it is read again.
    const double height = -TextScale * layer.Font.Height;
    font.lfHeight = IETrunc(height + std::copysign(0.5, height));
    qstrncpy(font.lfFaceName, layer.Font.Name.toUtf8().constData(), sizeof(font.lfFaceName));
    font.lfWeight = layer.Font.Style & fsBold ? Bold : Regular;
    font.lfItalic = (layer.Font.Style & fsItalic) != 0;
    font.lfUnderline = (layer.Font.Style & fsUnderline) != 0;
    font.lfStrikeOut = (layer.Font.Style & fsStrikeOut) != 0;
    const QString text = QString(layer.Text).replace("\r\n", "\n").replace("\n", "\r\n");
    mark.text = IEIOSettings().UTF8EncodeImagingAnnot ? text.toUtf8() : text.toLatin1();
}

} // namespace

std::unique_ptr<TIELayer> IELayerOfMark(const TIEImagingObject& mark)
{
    const TColor color = TRGB2TColor(mark.attrib.rgbColor1.Color);
    const int kind = mark.attrib.uType;
    if (mark.IsLine())
        return mark.points.size() >= 2 ? LineLayer(mark, color) : nullptr;
    std::unique_ptr<TIELayer> layer;
    if (mark.IsText())
        layer = TextLayer(mark, color);
    else if (kind == iemkHollowRectangle || kind == iemkFilledRectangle)
        layer = RectangleLayer(mark, color);
    else if (kind == iemkPicture)
        layer = std::make_unique<TIEImageLayer>(mark.image);
    if (layer)
        layer->SetRect(BoundsOf(mark).normalized());
    return layer;
}

std::optional<TIEImagingObject> IEMarkOfLayer(const TIELayer& layer)
{
    TIEImagingObject mark;
    mark.attrib.dwReserved4 = AllPermissions;
    mark.attrib.bVisible = -1;
    SetBounds(mark, layer.Rect());
    switch (layer.Kind()) {
    case ielkImage:
        mark.attrib.uType = iemkPicture;
        mark.image.AssignEx(*layer.Bitmap());
        return mark;
    case ielkShape:
        if (layer.FillColor != clNone)
            SetKind(mark, iemkFilledRectangle, layer.FillColor);
        else
            SetKind(mark, iemkHollowRectangle, layer.BorderColor, layer.BorderWidth);
        mark.attrib.bHighlighting = layer.Opacity <= 0.5 ? -1 : 0;
        return mark;
    case ielkLine: {
        const auto& line = static_cast<const TIELineLayer&>(layer);
        SetKind(mark, iemkLine, line.LineColor, line.LineWidth);
        TakePoints(mark, layer, line.Points());
        return mark;
    }
    case ielkPolyline: {
        TIEPolylineLayer polyline = static_cast<const TIEPolylineLayer&>(layer);
        polyline.FixRotation();
        SetKind(mark, iemkFreehandLine, layer.BorderColor, layer.BorderWidth);
        TakePoints(mark, layer, polyline.Points().Points);
        return mark;
    }
    case ielkText:
        TakeText(mark, static_cast<const TIETextLayer&>(layer));
        return mark;
    default:
        return {};
    }
}
