#include "imaging/documents/svg/SvgLayers.h"

#include "imaging/bitmap/Rounding.h"
#include "imaging/documents/svg/SvgImage.h"
#include "imaging/documents/svg/SvgRendering.h"
#include "imaging/layers/ImageLayer.h"
#include "imaging/layers/LineLayer.h"
#include "imaging/layers/ShapeLayer.h"
#include "imaging/layers/TextLayer.h"
#include "imaging/processing/geometry/Crop.h"

namespace {

int StrokePixels(const TIESVGElement& element)
{
    constexpr double Widest = 1e5;
    return IERound(std::min(element.StrokeWidth() * IESVGStrokeFactor(element.Transform), Widest));
}

// A layer has one opacity for all, and one more for its fill.
void TakePaint(TIELayer& layer, const TIESVGElement& element)
{
    const auto [fill, stroke] = element.Paint();
    const bool isStroked = stroke.Color != clNone && stroke.Opacity > 0 && element.StrokeWidth() > 0;
    layer.BorderColor = isStroked ? stroke.Color : clNone;
    layer.BorderWidth = isStroked ? StrokePixels(element) : 0;
    layer.FillColor = fill.Color;
    layer.Opacity = isStroked && fill.Color == clNone ? stroke.Opacity : 1;
    layer.FillOpacity = fill.Opacity;
}

// As near as a rectangle can come that is turned and flipped, but not skewed.
void Place(TIELayer& layer, const QRectF& box, const QTransform& transform)
{
    const QLineF across({}, QPointF(transform.m11(), transform.m12()));
    QRectF rect(0, 0, box.width() * across.length(), box.height() * std::hypot(transform.m21(), transform.m22()));
    rect.moveCenter(transform.map(box.center()));
    layer.SetRect(rect);
    layer.Flip = transform.determinant() < 0 ? fdVertical : fdNone;
    layer.SetRotation(across.angle());
}

// Of a picture that covers more than its box, as with "slice", only what lies inside.
void CutToBox(TIESVGImage& image)
{
    const QRectF inside = image.Place & image.Box;
    if (inside == image.Place || inside.isEmpty())
        return;
    const double scaleX = image.Picture.Width() / image.Place.width();
    const double scaleY = image.Picture.Height() / image.Place.height();
    const QRectF part = inside.translated(-image.Place.topLeft());
    const QRect pixels = QRectF(part.x() * scaleX, part.y() * scaleY, part.width() * scaleX, part.height() * scaleY)
                             .toRect()
                             .intersected({ 0, 0, image.Picture.Width(), image.Picture.Height() });
    if (pixels.isEmpty())
        return;
    IECropRect(image.Picture, pixels, clNone);
    image.Place = inside;
}

std::unique_ptr<TIELayer> ImageLayer(const TIESVGElement& element)
{
    std::optional<TIESVGImage> image = IESVGReadImage(element);
    if (!image)
        return {};
    CutToBox(*image);
    auto layer = std::make_unique<TIEImageLayer>(std::move(image->Picture));
    layer->AspectRatioLocked = element.Node.Attribute(u"preserveAspectRatio") != u"none";
    layer->Opacity = image->Opacity;
    Place(*layer, image->Place, element.Transform);
    return layer;
}

std::unique_ptr<TIELayer> ShapeLayer(const TIESVGElement& element)
{
    const TIESVGShape shape = IESVGReadShape(element);
    if (shape.Box.isEmpty())
        return {};
    auto layer = std::make_unique<TIEShapeLayer>();
    const bool isAllCorners = (2 * shape.CornerRadii).boundedTo(shape.Box.size()) == shape.Box.size();
    layer->Shape = isAllCorners ? iesEllipse : shape.Shape;
    TakePaint(*layer, element);
    Place(*layer, shape.Box, element.Transform);
    const double half = layer->BorderWidth / 2.0; // a layer's border lies inside
    layer->SetRect(layer->Rect().adjusted(-half, -half, half, half));
    return layer;
}

std::unique_ptr<TIELayer> LineLayer(const TIESVGElement& element)
{
    auto layer = std::make_unique<TIELineLayer>();
    const QLineF line = element.Transform.map(IESVGReadLine(element));
    const TIESVGColor stroke = element.Paint().Stroke;
    layer->SetPoints(TDPoint::Of(line.p1()), TDPoint::Of(line.p2()));
    layer->LineColor = stroke.Color;
    layer->LineWidth = StrokePixels(element);
    layer->Opacity = stroke.Opacity;
    return layer;
}

std::vector<QPainterPath> PiecesOf(const QPainterPath& outline)
{
    std::vector<QPainterPath> pieces;
    for (int i = 0; i < outline.elementCount(); ++i) {
        const QPainterPath::Element element = outline.elementAt(i);
        if (element.isMoveTo())
            pieces.emplace_back(element);
        else if (element.isLineTo())
            pieces.back().lineTo(element);
        else if (element.isCurveTo())
            pieces.back().cubicTo(element, outline.elementAt(i + 1), outline.elementAt(i + 2));
    }
    return pieces;
}

bool IsClockwise(const QPainterPath& piece)
{
    const QPolygonF corners = piece.toFillPolygon();
    double area = 0;
    for (qsizetype i = 1; i < corners.size(); ++i)
        area += corners[i - 1].x() * corners[i].y() - corners[i].x() * corners[i - 1].y();
    return area > 0;
}

// Layers are filled by winding. The holes of the even-odd rule stay open when each piece runs against the one around.
TIEDPointsList WoundForHoles(const TIEDPointsList& points)
{
    constexpr size_t MostPieces = 256; // each is held against all
    const std::vector<QPainterPath> pieces = PiecesOf(IEPathOf(points.Points, points.Formats));
    if (pieces.size() < 2 || pieces.size() > MostPieces)
        return points;
    QPainterPath wound;
    for (const QPainterPath& piece : pieces) {
        const auto depth = std::ranges::count_if(pieces, [&](const QPainterPath& other) {
            return &other != &piece && other.boundingRect().contains(piece.boundingRect())
                && other.contains(piece.elementAt(0));
        });
        wound.addPath(IsClockwise(piece) == (depth % 2 == 0) ? piece : piece.toReversed());
    }
    return IEPointsListOf(wound);
}

std::unique_ptr<TIELayer> PolylineLayer(const TIESVGElement& element)
{
    auto layer = std::make_unique<TIEPolylineLayer>();
    TIEDPointsList points =
        element.Node.Type == iestPath ? IESVGReadPath(element) : IESVGReadPoly(element, layer->PolylineClosed);
    if (points.Points.empty())
        return {};
    layer->SetPoints(IETransformed(std::move(points), element.Transform));
    if (element.Node.Type == iestPath && element.Style[iespFillRule] == u"evenodd" && IESVGIsWithinReach(layer->Rect()))
        layer->SetPoints(WoundForHoles(layer->Points()));
    TakePaint(*layer, element);
    return layer;
}

std::unique_ptr<TIELayer> TextLayer(const TIESVGElement& element)
{
    const TIESVGTextPiece& piece = *element.Piece;
    const double scale = IESVGStrokeFactor(element.Transform);
    const TIESVGColor fill = element.Paint().Fill;
    if (!std::isnormal(scale))
        return {};
    auto layer = std::make_unique<TIETextLayer>();
    layer->Text = piece.Text;
    layer->Font = IESVGFontStyle(piece.Style, piece.Style.FontSize * scale);
    layer->Font.Color = fill.Color;
    layer->Opacity = fill.Opacity;
    layer->WordWrap = false;
    layer->TextOverflow = ietoOverflow;
    layer->SizeToText();
    TIECanvas measure;
    measure.Font = layer->Font;
    Place(*layer, { piece.Start - QPointF(0, measure.TextAscent() / scale), layer->Rect().size() / scale },
        element.Transform);
    return layer;
}

} // namespace

std::unique_ptr<TIELayer> IESVGTagToLayer(const TIESVGElement& element)
{
    // From iestImage to iestText.
    constexpr decltype(&ImageLayer) Makers[] = { ImageLayer, PolylineLayer, ShapeLayer, ShapeLayer, ShapeLayer,
        LineLayer, PolylineLayer, PolylineLayer, TextLayer };
    std::unique_ptr<TIELayer> layer = Makers[element.Node.Type - iestImage](element);
    if (!layer || !IESVGIsWithinReach(layer->Rect()))
        return {};
    layer->Opacity *= element.Style.Opacity;
    layer->Visible = element.Style.IsVisible();
    layer->Name = element.Node.Attribute(u"id").toString();
    layer->Hint = element.Title();
    layer->URL = element.Link.toString();
    return layer;
}
