#include "imaging/documents/svg/SvgLayerMarkup.h"

#include "imaging/documents/svg/SvgMarkup.h"
#include "imaging/io/registry/ParamTypes.h"
#include "imaging/layers/AngleLayer.h"
#include "imaging/layers/LayerMerging.h"
#include "imaging/layers/LayerRendering.h"
#include "imaging/layers/LineLayer.h"
#include "imaging/layers/PolylineLayer.h"
#include "imaging/layers/ShapeLayer.h"
#include "imaging/layers/TextLayer.h"

namespace {

TIESVGMarks AllMarks(const TIELayer& layer)
{
    return { layer.Name, layer.Hint, layer.TotalOpacity() };
}

TIESVGMarks TitleOnly(const TIELayer& layer)
{
    return { {}, layer.Hint, layer.TotalOpacity() };
}

TIESVGMarks Unmarked(const TIELayer& layer)
{
    return { .Opacity = layer.TotalOpacity() };
}

TIESVGLook LookOf(const TIELayer& layer)
{
    return { layer.BorderPen(), layer.FillBrush() };
}

QString AsSVG(const TIEImageLayer& layer, int imageCompression)
{
    const TIEBitmap& bitmap = *layer.Bitmap();
    const auto rectangle = [&](const TIESVGLook& look, const TIESVGMarks& marks) {
        return IESVGShape(iesRectangle, layer.Rect(), layer.Transform(), look, marks);
    };
    const TIEPen noPen = { clNone, 0 };
    const bool isOneColor = !bitmap.IsEmpty() && layer.Rotate == 0 && !bitmap.HasAlphaChannel(true) && bitmap.IsBlank();
    return rectangle({ noPen, layer.FillBrush() }, Unmarked(layer))
        + (isOneColor ? rectangle({ noPen, { .Color = TRGB2TColor(bitmap.GetPixels(0, 0)) } }, AllMarks(layer))
                      : IESVGImage(bitmap, imageCompression, layer.Rect(), layer.Transform(), AllMarks(layer)))
        + rectangle({ layer.BorderPen() }, Unmarked(layer));
}

QString AsSVG(const TIEShapeLayer& layer)
{
    return IESVGShape(layer.Shape, layer.Rect(), layer.Transform(), LookOf(layer), AllMarks(layer), layer.ShapeModifier,
        layer.AutoCurving);
}

QString EndShape(const TIELineLayer& layer, const TIELineEnd& end)
{
    TIESVGLook look = { layer.LinePen() };
    look.Pen.Style = iepsSolid;
    if (end.Closed)
        look.Brush.Color = layer.EndColor();
    return end.Points.empty() && !end.Ellipse.isEmpty() ? IESVGEllipse(end.Ellipse, look, Unmarked(layer))
                                                        : IESVGPolygon(end.Path(), look, Unmarked(layer));
}

QString AsSVG(const TIELineLayer& layer)
{
    const TIELineLayer::TParts parts = layer.Parts();
    QString elements = layer.Curve == 0
        ? IESVGLine({ parts.Start.LineStop, parts.End.LineStop }, layer.LinePen(), AllMarks(layer))
        : IESVGPolygon(parts.Line, { layer.LinePen() }, AllMarks(layer));
    elements += EndShape(layer, parts.Start) + EndShape(layer, parts.End);
    if (parts.Label.isEmpty())
        return elements;
    const TIETextFrame& frame = parts.LabelFrame;
    return elements
        + IESVGShape(
            frame.Shape, parts.LabelBox, parts.LabelTransform(), { frame.Border, frame.Fill }, TitleOnly(layer))
        + IESVGText(parts.Label, layer.Font, parts.LabelBox, frame, parts.LabelTransform(), Unmarked(layer));
}

QString AsSVG(const TIEPolylineLayer& layer)
{
    TIESVGLook look = LookOf(layer);
    look.Brush.FillMode = iefmFillModeWinding;
    if (layer.UnplacedPoints.Formats.empty())
        return IESVGPolygon(layer.Transform().map(layer.Path()), look, AllMarks(layer));
    return IESVGPath(IETransformed(layer.Points(), layer.Transform()), look, AllMarks(layer));
}

QString AsSVG(const TIETextLayer& layer)
{
    if (layer.Rect().isEmpty())
        return {};
    return IESVGShape(layer.BorderShape, layer.Rect(), layer.BorderTransform(), LookOf(layer), TitleOnly(layer))
        + IESVGText(
            layer.ShownText(), layer.Font, layer.Rect(), layer.InnerFrame(), layer.Transform(), AllMarks(layer));
}

QString AsSVG(const TIEAngleLayer& layer)
{
    const TIEAngleLayer::TParts parts = layer.Parts();
    const auto points = layer.Points();
    const auto leg = [&](size_t end) {
        return IESVGLine({ points[1].ToQPointF(), points[end].ToQPointF() }, layer.BorderPen(), TitleOnly(layer));
    };
    TIEPen thin = layer.BorderPen();
    thin.Width /= 2;
    return IESVGPolygon(parts.Wedge, { { clNone, 0 }, layer.FillBrush() }, Unmarked(layer)) + leg(0) + leg(2)
        + IESVGPolygon(parts.Arc, { thin }, Unmarked(layer))
        + IESVGText(
            layer.Label(), layer.Font, { parts.LabelBox.topLeft(), QSizeF() }, { .Clip = false }, {}, AllMarks(layer));
}

bool IsMagnifier(const TIELayer& layer)
{
    return IEAsImageLayer(layer) && IEAsImageLayer(layer)->Magnify.Enabled;
}

bool NeedsPixels(TIELayerSpan layers, size_t index)
{
    const TIELayer& layer = *layers[index];
    const TIECanvasTextStyling& letters = layer.TextStyling;
    return layer.SoftShadow.Enabled || layer.InnerGlow.Enabled || layer.AlphaEdgeFeathering > 0
        || layer.Operation != ielNormal
        || (layer.FillGradient != gpgNone && layer.FillColor != clNone && layer.FillColor2 != clNone)
        || letters.BorderWidth > 0 || letters.FillGradient != gpgNone || letters.FillTransparency1 < 255
        || IsMagnifier(layer) || IEMaskOf(layers, index);
}

QString AsPicture(TIELayerSpan layers, size_t index)
{
    const TIELayer& layer = *layers[index];
    const QRect area = IEPixelBounds(layer.Bounds()) & IELayersRect(layers);
    TIEBitmap picture;
    if (area.isEmpty())
        return {};
    if (!picture.Allocate(area.width(), area.height(), ie24RGB, clWhite, 0))
        throw std::bad_alloc();
    IEDrawLayers(layers, layer.Operation == ielNormal ? index : 0, index + 1, picture, area.topLeft());
    return IESVGImage(picture, ioPNG, area, {}, { layer.Name, layer.Hint });
}

QString AsElements(const TIELayer& layer, int imageCompression)
{
    switch (layer.Kind()) {
    case ielkShape:
        return AsSVG(static_cast<const TIEShapeLayer&>(layer));
    case ielkLine:
        return AsSVG(static_cast<const TIELineLayer&>(layer));
    case ielkPolyline:
        return AsSVG(static_cast<const TIEPolylineLayer&>(layer));
    case ielkText:
        return AsSVG(static_cast<const TIETextLayer&>(layer));
    case ielkAngle:
        return AsSVG(static_cast<const TIEAngleLayer&>(layer));
    default:
        return AsSVG(static_cast<const TIEImageLayer&>(layer), imageCompression);
    }
}

} // namespace

QString IESVGOfLayer(TIELayerSpan layers, size_t index, int imageCompression)
{
    const TIELayer& layer = *layers[index];
    return IESVGLink(
        NeedsPixels(layers, index) ? AsPicture(layers, index) : AsElements(layer, imageCompression), layer.URL);
}
