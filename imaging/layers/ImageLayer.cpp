#include "imaging/layers/ImageLayer.h"

#include "imaging/bitmap/Rounding.h"
#include "imaging/drawing/Canvas.h"
#include "imaging/processing/pixels/PixelMaps.h"
#include "imaging/processing/resample/Resample.h"

#include <QPainter>

#include <cmath>

namespace {

constexpr double SmallestUnfiltered = 0.75; // below this scale the painter's interpolation skips pixels

// The pixels of the bitmap that reach the painter's device, and a rim for interpolating.
QRect VisiblePart(const TIEBitmap& bitmap, const QPainter& painter, double scale)
{
    const double rim = 2 / std::min(scale, 1.0);
    const QRectF seen = painter.transform().inverted().mapRect(QRectF(painter.viewport()));
    return (seen.adjusted(-rim, -rim, rim, rim) & QRectF(0, 0, bitmap.Width(), bitmap.Height())).toAlignedRect();
}

// As a quarter turn or a mirror does: smoothing would only make them darker.
bool MapsPixelsToPixels(const QTransform& transform)
{
    constexpr double Unnoticeable = 1e-6;
    const auto isWhole = [](double value) { return std::abs(value - std::nearbyint(value)) < Unnoticeable; };
    return std::abs(std::abs(transform.determinant()) - 1) < Unnoticeable
        && std::ranges::all_of(std::array { transform.m11(), transform.m12(), transform.m21(), transform.m22(),
                                   transform.dx(), transform.dy() },
            isWhole);
}

// The nearest pixels, without reading the others.
QImage PickedPixels(const TIEBitmap& bitmap, const QRect& part, QSize size)
{
    const auto nearest = [](int index, int count, int of) { return int((2 * int64_t(index) + 1) * of / count / 2); };
    std::vector<int> columns;
    for (int x = 0; x < size.width(); ++x)
        columns.push_back(part.x() + nearest(x, size.width(), part.width()));
    QImage image(size, QImage::Format_ARGB32_Premultiplied);
    IECheckMemory(!image.isNull());
    for (int y = 0; y < size.height(); ++y) {
        const int row = part.y() + nearest(y, size.height(), part.height());
        const TRGB* const colors = bitmap.Scanline<TRGB>(row);
        const uint8_t* const alpha = bitmap.AlphaChannelOpt() ? bitmap.AlphaChannelOpt()->Scanline(row) : nullptr;
        std::ranges::transform(columns, reinterpret_cast<QRgb*>(image.scanLine(y)), [=](int x) {
            const QRgb color = qRgba(colors[x].r, colors[x].g, colors[x].b, alpha ? alpha[x] : 255);
            return alpha ? qPremultiply(color) : color;
        });
    }
    return image;
}

QImage ImageOfPart(const TIEBitmap& bitmap, const QRect& part, QSize size, TResampleFilter filter)
{
    if (filter == rfNearest && bitmap.PixelFormat() == ie24RGB)
        return PickedPixels(bitmap, part, size);
    const bool isAll = part.size() == QSize(bitmap.Width(), bitmap.Height());
    const TIEBitmap cut =
        isAll ? TIEBitmap() : IECopyOfArea(bitmap, { part.x(), part.y(), part.right() + 1, part.bottom() + 1 }, true);
    const TIEBitmap& source = isAll ? bitmap : cut;
    const auto premultiplied = [](const TIEBitmap& pixels) {
        return pixels.ToQImage().convertToFormat(QImage::Format_ARGB32_Premultiplied);
    };
    if (size == part.size())
        return premultiplied(source);
    if (source.HasAlphaChannel(true)) // the colours of invisible pixels must not mix in
        return premultiplied(source).scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    TIEBitmap resized = IEWorkBitmapLike(source, size.width(), size.height());
    IEResampleBitmapInto(source, resized, filter);
    return premultiplied(resized);
}

} // namespace

TIEImageLayer::TIEImageLayer(TIEBitmap bitmap)
    : TIELayerWith(ielkImage)
    , fBitmap(std::move(bitmap))
{ }

std::unique_ptr<TIELayer> TIEImageLayer::Clone(bool withPixels) const
{
    auto clone = std::make_unique<TIEImageLayer>(withPixels ? fBitmap : TIEBitmap());
    static_cast<TIELayerProperties&>(*clone) = *this;
    static_cast<TIEImageLayerContent&>(*clone) = *this;
    clone->Guid = Guid;
    return clone;
}

void TIEImageLayer::TakeOver(TIEImageLayer& other)
{
    static_cast<TIELayerProperties&>(*this) = other;
    static_cast<TIEImageLayerContent&>(*this) = other;
    fBitmap.SwitchTo(other.fBitmap);
    fBitmap.TakeMeaningOf(other.fBitmap);
}

QRectF TIEImageLayer::Rect() const
{
    const auto place = [this](double at) { return Rotate == 0 ? std::trunc(at) : at; }; // between pixels when turned
    return { place(PosX), place(PosY), ResizedWidth > 0 ? std::max(std::nearbyint(ResizedWidth), 1.0) : fBitmap.Width(),
        ResizedHeight > 0 ? std::max(std::nearbyint(ResizedHeight), 1.0) : fBitmap.Height() };
}

double TIEImageLayer::PreferredAspectRatio() const
{
    return fBitmap.IsEmpty() ? OriginalAspectRatio : double(fBitmap.Width()) / fBitmap.Height();
}

QTransform TIEImageLayer::BitmapTransform() const
{
    return IEFitTransform(QRectF(0, 0, fBitmap.Width(), fBitmap.Height()), Rect()) * Transform();
}

bool TIEImageLayer::IsUpright() const
{
    return Rotate == 0 && Flip == fdNone && !Magnify.Enabled && !BorderPen().IsVisible() && FillColor == clNone
        && !SoftShadow.Enabled && !InnerGlow.Enabled && AlphaEdgeFeathering <= 0 && !(ScaleLocking & ieslSize);
}

bool TIEImageLayer::IsPlain() const
{
    return IsUpright() && Width() == fBitmap.Width() && Height() == fBitmap.Height();
}

void TIEImageLayer::DrawContent(TIECanvas& canvas, const TIELayerScene& scene) const
{
    const TIEShape outline = Magnify.Enabled && Magnify.Style == iemEllipse ? iesEllipse : iesRectangle;
    const TIEPen border = std::exchange(canvas.Pen, { .Color = clNone });
    if (FillColor != clNone && !IsMask)
        canvas.DrawShape(outline, Rect());
    if (Magnify.Enabled) {
        canvas.Paint(Rect(), [&](QPainter& painter) {
            painter.setClipPath(IEShapePath(outline, Rect()), Qt::IntersectClip);
            DrawMagnified(painter, scene.Below);
        });
    } else if (!fBitmap.IsEmpty()) {
        canvas.Paint(Rect(), [&](QPainter& painter) { DrawPixels(painter); });
    }
    canvas.Pen = border;
    canvas.Brush.Color = clNone;
    if (border.IsVisible())
        canvas.DrawShape(outline, Rect());
}

void TIEImageLayer::DrawPixels(QPainter& painter) const
{
    painter.setTransform(IEFitTransform(QRectF(0, 0, fBitmap.Width(), fBitmap.Height()), Rect()), true);
    const QTransform toDevice = painter.transform();
    const double scaleX = std::hypot(toDevice.m11(), toDevice.m12()),
                 scaleY = std::hypot(toDevice.m21(), toDevice.m22());
    const QRect part = VisiblePart(fBitmap, painter, std::min(scaleX, scaleY));
    if (part.isEmpty())
        return;
    const bool isSmooth = UseResampleFilter ? ResampleFilter != rfNone && ResampleFilter != rfNearest : AntiAlias;
    const bool picks = UseResampleFilter && ResampleFilter == rfNearest && fBitmap.PixelFormat() == ie24RGB;
    const auto reduced = [&](int side, double scale) {
        return (isSmooth || picks) && scale < SmallestUnfiltered ? std::max(IERound(side * scale), 1) : side;
    };
    const QSize size(reduced(part.width(), scaleX), reduced(part.height(), scaleY));
    painter.setRenderHint(QPainter::SmoothPixmapTransform, isSmooth && !MapsPixelsToPixels(toDevice));
    painter.setRenderHint(QPainter::Antialiasing, AntiAlias && toDevice.isRotating());
    painter.drawImage(
        QRectF(part), ImageOfPart(fBitmap, part, size, UseResampleFilter ? ResampleFilter : rfFastLinear));
}

void TIEImageLayer::DrawMagnified(QPainter& painter, TIELayerSpan below) const
{
    const QPointF middle = Rect().center();
    const QPointF origin = Magnify.OriginLock >= ieolAutoActive ? QPointF(Magnify.OriginX, Magnify.OriginY) : middle;
    const double rate = std::clamp(Magnify.Rate, 0.1, 100.0);
    painter.translate(middle);
    painter.scale(rate, rate);
    painter.translate(-origin);
    for (const auto& layer : below.first(Magnify.Source == iemCanvas || below.empty() ? below.size() : 1)) {
        painter.setOpacity(layer->TotalOpacity());
        if (layer->Visible && !layer->IsMask)
            layer->Draw(painter);
    }
}
