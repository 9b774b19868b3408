#include "imaging/layers/Layer.h"

#include "imaging/bitmap/Rounding.h"
#include "imaging/drawing/Canvas.h"
#include "imaging/layers/AngleLayer.h"
#include "imaging/layers/ImageLayer.h"
#include "imaging/layers/LineLayer.h"
#include "imaging/layers/PolylineLayer.h"
#include "imaging/layers/ShapeLayer.h"
#include "imaging/layers/TextLayer.h"

#include <cstring>

std::unique_ptr<TIELayer> TIELayer::Make(TIELayerKind kind)
{
    switch (kind) {
    case ielkShape:
        return std::make_unique<TIEShapeLayer>();
    case ielkLine:
        return std::make_unique<TIELineLayer>();
    case ielkPolyline:
        return std::make_unique<TIEPolylineLayer>();
    case ielkText:
        return std::make_unique<TIETextLayer>();
    case ielkAngle:
        return std::make_unique<TIEAngleLayer>();
    default:
        return std::make_unique<TIEImageLayer>();
    }
}

uint64_t TIELayer::Id() const
{
    constexpr uint64_t Scatter = 0x9E3779B97F4A7C15;
    uint64_t halves[2];
    std::memcpy(halves, &Guid, sizeof halves);
    return std::max<uint64_t>(halves[0] ^ halves[1] * Scatter, 1);
}

void TIELayer::SetRect(const QRectF& rect)
{
    rect.normalized().getRect(&PosX, &PosY, &ResizedWidth, &ResizedHeight);
}

int TIELayer::Width() const
{
    return IERound(Rect().width());
}

int TIELayer::Height() const
{
    return IERound(Rect().height());
}

QTransform TIELayer::Transform(double zoom) const
{
    const QRectF rect = Rect();
    const auto about = [](QPointF point, const QTransform& transform) {
        return QTransform::fromTranslate(-point.x(), -point.y()) * transform
            * QTransform::fromTranslate(point.x(), point.y());
    };
    const double size = ScaleLocking & ieslSize ? 1 / zoom : 1;
    const QPointF pivot = rect.topLeft() + QPointF(rect.width() * RotateCenterX, rect.height() * RotateCenterY);
    return about(rect.center(), QTransform::fromScale(Flip == fdHorizontal ? -1 : 1, Flip == fdVertical ? -1 : 1))
        * about(pivot, QTransform().rotate(-Rotate).scale(size, size));
}

QRectF TIELayer::ContentBounds(double zoom) const
{
    return Transform(zoom).mapRect(Rect());
}

QRectF TIELayer::Bounds(double zoom) const
{
    const QRectF content = ContentBounds(zoom);
    if (!SoftShadow.Enabled || IsMask || content.isEmpty())
        return content;
    const double reach = 3 * SoftShadow.Radius;
    return content | content.translated(SoftShadow.OffsetX, SoftShadow.OffsetY).adjusted(-reach, -reach, reach, reach);
}

void TIELayer::RestoreAspectRatio()
{
    const double ratio = PreferredAspectRatio();
    const QRectF rect = Rect();
    if (ratio <= 0 || rect.isEmpty())
        return;
    const QSize size = QSizeF(ratio, 1).scaled(rect.size(), Qt::KeepAspectRatio).toSize().expandedTo({ 1, 1 });
    if (size != rect.size()) // a size of its own would stay when the picture gets another
        SetRect({ (rect.center() - QRectF({}, size).center()).toPoint(), size });
}

void TIELayer::Draw(QPainter& painter, const TIELayerScene& scene) const
{
    painter.translate(scene.Shift);
    TIECanvas canvas(painter, AntiAlias);
    canvas.Transform = Transform(scene.Zoom);
    canvas.Pen = BorderPen(scene.Zoom);
    canvas.Brush = FillBrush();
    DrawContent(canvas, scene);
    painter.translate(-scene.Shift);
}

TIEPen TIELayer::BorderPen(double zoom) const
{
    return { BorderColor, ShownWidth(BorderWidth, zoom) };
}

TIEBrush TIELayer::FillBrush() const
{
    const int transparency = IERound(FillOpacity * 255);
    return { FillColor, transparency, FillGradient, FillColor2, transparency };
}

double TIELayer::ShownWidth(double lineWidth, double zoom) const
{
    return (ScaleLocking & (ieslBorder | ieslSize)) == ieslBorder ? lineWidth / zoom : lineWidth;
}

TFont TIELayer::ShownFont(TFont font, double zoom) const
{
    if ((ScaleLocking & (ieslFont | ieslSize)) == ieslFont)
        font.Height = std::max(IERound(std::abs(font.Height / zoom)), 1) * (font.Height < 0 ? -1 : 1);
    return font;
}

QString TIELayer::RulerText(double pixels) const
{
    struct TUnit
    {
        const char* Sign;
        double PerInch;
    };
    constexpr TUnit Units[] = { { "px", 0 }, { "in", 1 }, { "km", 2.54e-5 }, { "m", 0.0254 }, { "cm", 2.54 },
        { "mm", 25.4 }, { "µm", 25400 }, { "nm", 2.54e7 }, { "ft", 1.0 / 12 }, { "yd", 1.0 / 36 },
        { "mi", 1.0 / 63360 } };
    const TUnit& unit = Units[RulerUnits];
    const double length = RulerUnits == ieuPixels ? pixels : pixels / std::max(RulerDpi, 1) * unit.PerInch;
    return QString::number(length, 'f', RulerUnits == ieuPixels ? 0 : 2) + u' ' + QString::fromUtf8(unit.Sign);
}
