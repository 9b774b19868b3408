#include "imaging/layers/LayerRendering.h"

#include "imaging/bitmap/Rounding.h"
#include "imaging/processing/filters/GaussianBlur.h"
#include "imaging/processing/pixels/PixelMaps.h"

#include <QPainter>

#include <cmath>

namespace {

constexpr double Farthest = 5e8; // so that widths stay within int
constexpr double SharpestReduced = 4; // a blur wider than this is made on a smaller picture

QImage NewImage(QSize size, QImage::Format format, uint fill)
{
    QImage image(size, format);
    IECheckMemory(!image.isNull());
    image.fill(fill);
    return image;
}

// `corner` is where the image's first pixel lies.
QImage Drawn(const TIELayer& layer, QPointF corner, QSize size, double scale, const TIELayerScene& scene)
{
    QImage image = NewImage(size, QImage::Format_ARGB32_Premultiplied, 0);
    QPainter painter(&image);
    painter.translate(-corner);
    painter.scale(scale, scale);
    layer.Draw(painter, scene);
    return image;
}

// How much the layer covers, moved and blurred by so many pixels of the page. Format_Alpha8.
QImage BlurredCover(
    const TIELayer& layer, const QRect& part, double scale, const TIELayerScene& scene, double radius, QPointF offset)
{
    const double reduction = std::max(1.0, std::floor(radius * scale / SharpestReduced));
    const double small = scale / reduction, blur = std::max(radius, 0.0) * small;
    const int rim = IETrunc(3 * blur) + 2;
    const QRect area = IEPixelBounds(part, 1 / reduction).adjusted(-rim, -rim, rim, rim);
    QImage cover =
        Drawn(layer, area.topLeft() - offset * small, area.size(), small, scene).convertToFormat(QImage::Format_Alpha8);
    IECheckMemory(!cover.isNull());
    cover.reinterpretAsFormat(QImage::Format_Grayscale8);
    TIEBitmap plane(cover);
    IEGaussianBlur(plane, blur);
    QImage blurred = plane.PixelsAsQImage();
    blurred.reinterpretAsFormat(QImage::Format_Alpha8);

    QImage result = NewImage(part.size(), QImage::Format_Alpha8, 0);
    QPainter painter(&result);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.translate(-part.topLeft());
    painter.scale(reduction, reduction);
    painter.drawImage(area.topLeft(), blurred);
    return result;
}

template <typename Map> QImage Mapped(QImage cover, Map map)
{
    const TIELevelTable table = IEMakeLevelTable(map);
    for (uint8_t& value : std::span(cover.bits(), size_t(cover.sizeInBytes())))
        value = table[value];
    return cover;
}

void Compose(QImage& image, const QImage& other, QPainter::CompositionMode mode)
{
    QPainter painter(&image);
    painter.setCompositionMode(mode);
    painter.drawImage(0, 0, other);
}

QImage Tinted(const QImage& cover, const TIEVSoftShadow& shadow)
{
    const TRGB color = shadow.ShadowColor;
    const int alpha = std::clamp(shadow.Intensity, 0, 100) * 255 / 100;
    QImage image = NewImage(
        cover.size(), QImage::Format_ARGB32_Premultiplied, qPremultiply(qRgba(color.r, color.g, color.b, alpha)));
    Compose(image, cover, QPainter::CompositionMode_DestinationIn);
    return image;
}

void ResetDecoration(TIELayerProperties& layer, bool withShadow)
{
    layer.Rotate = 0;
    layer.Flip = fdNone;
    layer.BorderColor = layer.FillColor = clNone;
    if (withShadow || layer.IsMask)
        layer.AlphaEdgeFeathering = 0;
    layer.InnerGlow.Enabled = layer.MaskInverted = false;
    layer.SoftShadow.Enabled &= !withShadow;
    layer.ScaleLocking = 0;
}

QImage CoverOf(
    const TIEVSoftShadow& shadow, const TIELayer& layer, const QRect& part, double scale, const TIELayerScene& scene)
{
    return BlurredCover(layer, part, scale, scene, shadow.Radius, { shadow.OffsetX, shadow.OffsetY });
}

// Before its edge fades. That is what casts the shadow.
QImage Content(const TIELayer& layer, const QRect& part, double scale, const TIELayerScene& scene)
{
    QImage image = Drawn(layer, part.topLeft(), part.size(), scale, scene);
    if (layer.InnerGlow.Enabled) {
        const QImage rim =
            Mapped(CoverOf(layer.InnerGlow, layer, part, scale, scene), [](int cover) { return 2 * (255 - cover); });
        Compose(image, Tinted(rim, layer.InnerGlow), QPainter::CompositionMode_SourceAtop);
    }
    return image;
}

QImage Faded(const TIELayer& layer, const QRect& part, double scale, const TIELayerScene& scene)
{
    QImage image = Content(layer, part, scale, scene);
    if (layer.AlphaEdgeFeathering > 0) { // at the edge the blurred cover is a half
        const QImage cover = BlurredCover(layer, part, scale, scene, layer.AlphaEdgeFeathering / 2.0, {});
        Compose(
            image, Mapped(cover, [](int value) { return 2 * value - 255; }), QPainter::CompositionMode_DestinationIn);
    }
    return image;
}

} // namespace

QRect IEPixelBounds(const QRectF& onPage, double scale)
{
    constexpr double Noise = 1e-6;
    const auto low = [&](double value) {
        return IETrunc(std::floor(std::clamp(value * scale + Noise, -Farthest, Farthest)));
    };
    const auto high = [&](double value) { return -low(-value); };
    if (onPage.isEmpty())
        return {};
    return { QPoint(low(onPage.left()), low(onPage.top())),
        QPoint(high(onPage.right()) - 1, high(onPage.bottom()) - 1) };
}

QImage IERenderLayer(const TIELayer& layer, const QRect& part, double scale, const TIELayerScene& scene)
{
    QImage image = Faded(layer, part, scale, scene);
    if (layer.SoftShadow.Enabled)
        Compose(image, Tinted(CoverOf(layer.SoftShadow, layer, part, scale, scene), layer.SoftShadow),
            QPainter::CompositionMode_DestinationOver);
    return image;
}

QImage IERenderMask(const TIELayer& mask, const QRect& part, double scale, const TIELayerScene& scene)
{
    const QImage drawn = Faded(mask, part, scale, scene);
    QImage values = NewImage(part.size(), QImage::Format_Alpha8, 0);
    const bool byGray = mask.Bitmap() != nullptr;
    const int outside = mask.MaskOutside, invert = mask.MaskInverted ? 255 : 0;
    for (int y = 0; y < part.height(); ++y) {
        const auto* in = reinterpret_cast<const QRgb*>(drawn.constScanLine(y));
        uint8_t* out = values.scanLine(y);
        for (int x = 0; x < part.width(); ++x)
            out[x] =
                uint8_t(((byGray ? qGray(in[x]) : qAlpha(in[x])) + outside * (255 - qAlpha(in[x])) / 255) ^ invert);
    }
    return values;
}

std::unique_ptr<TIEImageLayer> IERasterizeLayer(
    const TIELayer& layer, double quality, bool drawShadow, const TIELayerScene& scene)
{
    const QRect box = IEPixelBounds(drawShadow ? layer.Bounds() : layer.ContentBounds());
    const QRect part = IEPixelBounds(box, quality);
    TIEBitmap pixels;
    if (!part.isEmpty()) {
        const auto render = layer.IsMask ? IERenderMask : drawShadow ? IERenderLayer : Content;
        QImage image = render(layer, part, quality, scene);
        if (layer.IsMask)
            image.reinterpretAsFormat(QImage::Format_Grayscale8);
        pixels.FromQImage(image);
        IECheckMemory(!pixels.IsEmpty() && pixels.SetPixelFormat(layer.IsMask ? ie8g : ie24RGB));
    }
    auto result = std::make_unique<TIEImageLayer>(std::move(pixels));
    static_cast<TIELayerProperties&>(*result) = layer;
    result->Guid = layer.Guid;
    result->SetRect({ box.topLeft(), quality == 1 ? QSize(0, 0) : box.size() });
    result->MaskOutside ^= layer.MaskInverted ? 255 : 0;
    ResetDecoration(*result, drawShadow);
    return result;
}
