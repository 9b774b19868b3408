#include "controls/dialogs/previews/EffectTools.h"

#include "imaging/bitmap/Rounding.h"
#include "imaging/bitmap/SavedSelection.h"
#include "imaging/processing/effects/ApplyEffect.h"
#include "platform/Streams.h"

#include <QPainter>
#include <QPainterPath>

namespace {

using E = TIEImageEffect;

// ---- A lens or a lamp: a middle and a size, which the dialog chooses until the user does

struct TSpot
{
    int E::*Left, E::*Top, E::*Width, E::*Height;
    bool E::*Auto;
};
constexpr TSpot Lens = { &E::Lens_Left, &E::Lens_Top, &E::Lens_Width, &E::Lens_Height, &E::Lens_Auto };
constexpr TSpot Lamp = { &E::BumpMap_Left, &E::BumpMap_Top, &E::BumpMap_Width, &E::BumpMap_Height, &E::BumpMap_Auto };

void SettleSpot(const TSpot& spot, E& e, const E& before, QSize image, QSize size)
{
    for (const auto field : { spot.Left, spot.Top, spot.Width, spot.Height })
        if (e.*field != before.*field)
            e.*spot.Auto = false;
    if (e.*spot.Auto)
        std::tie(e.*spot.Left, e.*spot.Top, e.*spot.Width, e.*spot.Height) =
            std::tuple(image.width() / 2, image.height() / 2, size.width(), size.height());
}

// ---- Resize

void SettleResize(E& e, const E& before, QSize image)
{
    const QSizeF whole = e.Resize_ByPercent ? QSizeF(100, 100) : QSizeF(image);
    if (e.Resize_ByPercent != before.Resize_ByPercent) {
        const QSizeF wholeBefore = e.Resize_ByPercent ? QSizeF(image) : QSizeF(100, 100);
        e.Resize_Width *= whole.width() / wholeBefore.width();
        e.Resize_Height *= whole.height() / wholeBefore.height();
    } else if (e.Resize_MaintainAR && e.Resize_Height != before.Resize_Height) {
        e.Resize_Width = e.Resize_Height * whole.width() / whole.height();
    } else if (e.Resize_MaintainAR && (e.Resize_Width != before.Resize_Width || !before.Resize_MaintainAR)) {
        e.Resize_Height = e.Resize_Width * whole.height() / whole.width();
    }
    // Rounded down, the side that follows would make the fitted image smaller than the one that was set.
    if (e.Resize_MaintainAR && !e.Resize_ByPercent) {
        e.Resize_Width = std::ceil(e.Resize_Width - 1e-6);
        e.Resize_Height = std::ceil(e.Resize_Height - 1e-6);
    }
    e.Resize_Width = std::max(e.Resize_Width, 1.0);
    e.Resize_Height = std::max(e.Resize_Height, 1.0);
}

// ---- Crop

void SetCrop(E& e, const QRect& rect, QSize image)
{
    e.Crop_Left = rect.left();
    e.Crop_Top = rect.top();
    e.Crop_Right = image.width() - 1 - rect.right();
    e.Crop_Bottom = image.height() - 1 - rect.bottom();
}

QRect MovedInto(QRect rect, QSize image)
{
    rect.moveTo(
        std::clamp(rect.x(), 0, image.width() - rect.width()), std::clamp(rect.y(), 0, image.height() - rect.height()));
    return rect;
}

// Of two opposite margins, the one that was changed leaves at least a pixel.
void KeepApart(int& first, int& second, bool firstChanged, int side)
{
    int &changed = firstChanged ? first : second, &other = firstChanged ? second : first;
    other = std::min(other, side - 1);
    changed = std::min(changed, side - 1 - std::max(other, 0));
}

void SettleCrop(E& e, const E& before, QSize image)
{
    KeepApart(e.Crop_Left, e.Crop_Right, e.Crop_Left != before.Crop_Left, image.width());
    KeepApart(e.Crop_Top, e.Crop_Bottom, e.Crop_Top != before.Crop_Top, image.height());
    if (e.Crop_Shape == iesRectangle && e.Crop_BackgroundColor == clNone)
        e.Crop_BackgroundColor = clBlack;
    const double ratio = e.Crop_LockAspectRatio;
    const QRect rect = IECroppedRect(e, image), was = IECroppedRect(before, image);
    const bool newRatio = ratio != before.Crop_LockAspectRatio;
    if (ratio <= 0 || (!newRatio && rect.size() == was.size()))
        return;
    const QSize room = newRatio ? rect.size() : image;
    const double wanted = newRatio || rect.width() != was.width() ? rect.width() : rect.height() * ratio;
    const double width = std::min({ wanted, double(room.width()), room.height() * ratio });
    QRect locked(rect.topLeft(), QSize(IERound(width), IERound(width / ratio)).expandedTo({ 1, 1 }));
    if (newRatio)
        locked.moveCenter(rect.center());
    if (rect.left() != was.left() && rect.right() == was.right())
        locked.moveRight(rect.right());
    if (rect.top() != was.top() && rect.bottom() == was.bottom())
        locked.moveBottom(rect.bottom());
    SetCrop(e, MovedInto(locked, image), image);
}

// Edges that are hit move; else the whole frame does, or outside it a new one is drawn.
void DragCrop(E& e, QSize image, const TPaneDrag& drag)
{
    const QRect rect = IECroppedRect(e, image);
    const bool inside = rect.adjusted(-drag.Reach, -drag.Reach, drag.Reach, drag.Reach).contains(drag.From);
    const auto follow = [&](int edge, int from, int to) {
        return inside && std::abs(edge - from) <= drag.Reach ? to : edge;
    };
    const auto dragged = [&](QPoint to) {
        return QRect::span({ follow(rect.left(), drag.From.x(), to.x()), follow(rect.top(), drag.From.y(), to.y()) },
            { follow(rect.right(), drag.From.x(), to.x()), follow(rect.bottom(), drag.From.y(), to.y()) });
    };
    if (drag.From == drag.To)
        return;
    if (dragged({ -1, -1 }) != rect)
        SetCrop(e, dragged(drag.To), image);
    else if (inside && rect.size() != image)
        SetCrop(e, MovedInto(rect.translated(drag.To - drag.From), image), image);
    else
        SetCrop(e, QRect::span(drag.From, drag.To), image);
}

// ---- Frequencies

void DragZone(E& e, QSize image, const TPaneDrag& drag)
{
    TIESavedSelection zones = { true, {}, IEFrequencyZone(e, image) };
    const bool adds = drag.Adds && !zones.Mask.IsEmpty();
    const QRect rect = drag.From == drag.To ? QRect(-1, -1, 1, 1) : QRect::span(drag.From, drag.To);
    e.SetFFT_Left(rect.left());
    e.SetFFT_Top(rect.top());
    e.SetFFT_Right(rect.right());
    e.SetFFT_Bottom(rect.bottom());
    if (!adds)
        return;
    zones.Mask.DrawRectangle(rect, zones.Mask.BitsPerPixel() == 1 ? 1 : 255);
    TIEMemoryStream stream;
    zones.SaveToStream(stream);
    e.FFT_Selection = stream.data();
}

void PaintZone(QPainter& painter, const TIEMask& zone)
{
    if (zone.IsEmpty())
        return;
    const bool bits = zone.BitsPerPixel() == 1;
    QImage image(zone.Scanline(0), zone.Width(), zone.Height(), qsizetype(zone.RowLen()),
        bits ? QImage::Format_Mono : QImage::Format_Indexed8);
    QList<QRgb> colors(bits ? 2 : 256, qRgba(255, 60, 40, 150));
    colors[0] = 0;
    image.setColorTable(colors);
    painter.drawImage(zone.Bounds().topLeft(), image.copy(zone.Bounds()));
}

// ---- Marks, white on black to show on any picture

void Stroke(QPainter& painter, const QPainterPath& path)
{
    painter.setRenderHint(QPainter::Antialiasing);
    for (const auto& [color, width] : { std::pair(QColor(0, 0, 0, 140), 3), { QColor(Qt::white), 1 } }) {
        QPen pen(color, width * painter.device()->devicePixelRatioF());
        pen.setCosmetic(true);
        painter.strokePath(path, pen);
    }
}

void PaintSpot(QPainter& painter, QPointF middle, double radiusX, double radiusY)
{
    const double arm = 6 / painter.transform().m11();
    QPainterPath path;
    path.addEllipse(middle, radiusX, radiusY);
    for (const QPointF half : { QPointF(arm, 0), QPointF(0, arm) }) {
        path.moveTo(middle - half);
        path.lineTo(middle + half);
    }
    Stroke(painter, path);
}

void PaintCrop(QPainter& painter, const QRectF& kept, QSize image)
{
    const double grip = 2 / painter.transform().m11();
    QPainterPath frame;
    frame.addRect(kept);
    QPainterPath outside = frame;
    outside.addRect(QRectF({}, image));
    painter.fillPath(outside, QColor(0, 0, 0, 130));
    for (const QPointF corner : { kept.topLeft(), kept.topRight(), kept.bottomLeft(), kept.bottomRight() })
        frame.addEllipse(corner, grip, grip);
    Stroke(painter, frame);
}

void PaintSwirl(QPainter& painter, const E& e, QSizeF image)
{
    const double x = e.Swirl_Left == -1 ? image.width() / 2 : e.Swirl_Left,
                 y = e.Swirl_Top == -1 ? image.height() / 2 : e.Swirl_Top;
    const double radius =
        std::min({ e.Swirl_Radius == -1 ? x : e.Swirl_Radius, x, y, image.width() - x, image.height() - y });
    PaintSpot(painter, { x, y }, radius, radius);
}

bool IsSwirl(const E& e)
{
    return e.Operation == peOtherEffects && e.OtherEffect_Method == ieomSwirl;
}

} // namespace

void SettleEffect(TIEImageEffect& e, const TIEImageEffect& before, QSize image)
{
    const int shorter = std::min(image.width(), image.height());
    switch (e.Operation) {
    case peLens:
        return SettleSpot(Lens, e, before, image, QSize(shorter, shorter) * 0.75);
    case peBumpMap:
        return SettleSpot(Lamp, e, before, image, image * 0.75);
    case peResize:
        return SettleResize(e, before, image);
    case peCrop:
        return SettleCrop(e, before, image);
    case peLevels:
        if (e.Levels_Shadow >= e.Levels_Highlight && e.Levels_Shadow != before.Levels_Shadow)
            e.Levels_Highlight = IELimit255(e.Levels_Shadow + 1);
        else if (e.Levels_Shadow >= e.Levels_Highlight)
            e.Levels_Shadow = IELimit255(e.Levels_Highlight - 1);
        return;
    case peTransparency:
        e.Transparency_OriginX = std::min(e.Transparency_OriginX, image.width() - 1);
        e.Transparency_OriginY = std::min(e.Transparency_OriginY, image.height() - 1);
        return;
    default:
        return;
    }
}

bool HasTool(const TIEImageEffect& e)
{
    return IsSwirl(e) || TPreviewEffects(peLens, peBumpMap, peCrop, peFFT, peTransparency).Contains(e.Operation);
}

QString HintFor(const TIEImageEffect& e)
{
    switch (e.Operation) {
    case peLens:
        return "Drag on the source to place the lens.";
    case peBumpMap:
        return "Drag on the source to place the light.";
    case peCrop:
        return "Drag a frame on the source. Negative margins add a border.";
    case peFFT:
        return "Drag over the frequencies to remove. Shift adds another zone, a click clears them.";
    case peTransparency:
        return "Click on the source to pick what becomes transparent.";
    case peColorCurve:
        return "Click to add a point, drag to move it, right-click to remove it.";
    case peSharpen:
    case peSmoothing:
    case peMorph:
        return "Best judged at 100 %: double-click a picture.";
    default:
        return IsSwirl(e) ? "Drag on the source to place the swirl." : "";
    }
}

void DragTool(TIEImageEffect& e, const TIEBitmap& source, const TPaneDrag& drag)
{
    const QSize image(source.Width(), source.Height());
    const auto place = [&](int& x, int& y) { std::tie(x, y) = std::pair(drag.To.x(), drag.To.y()); };
    if (e.Operation == peCrop)
        DragCrop(e, image, drag);
    else if (e.Operation == peFFT)
        DragZone(e, image, drag);
    else if (e.Operation == peLens)
        place(e.Lens_Left, e.Lens_Top);
    else if (e.Operation == peBumpMap)
        place(e.BumpMap_Left, e.BumpMap_Top);
    else if (IsSwirl(e))
        place(e.Swirl_Left, e.Swirl_Top);
    else if (e.Operation == peTransparency) {
        place(e.Transparency_OriginX, e.Transparency_OriginY);
        e.Transparency_SourceColor = TRGB2TColor(source.GetPixels(drag.To.x(), drag.To.y()));
    }
}

void PaintTool(QPainter& painter, const TIEImageEffect& e, QSize image)
{
    if (e.Operation == peCrop)
        PaintCrop(painter, IECroppedRect(e, image), image);
    else if (e.Operation == peFFT)
        PaintZone(painter, IEFrequencyZone(e, image));
    else if (e.Operation == peLens)
        PaintSpot(painter, QPointF(e.Lens_Left, e.Lens_Top), e.Lens_Width / 2.0, e.Lens_Height / 2.0);
    else if (e.Operation == peBumpMap)
        PaintSpot(painter, QPointF(e.BumpMap_Left, e.BumpMap_Top), e.BumpMap_Width, e.BumpMap_Height);
    else if (IsSwirl(e))
        PaintSwirl(painter, e, image);
    else if (e.Operation == peTransparency && e.Transparency_Method != ietmColor)
        PaintSpot(painter, QPointF(e.Transparency_OriginX + 0.5, e.Transparency_OriginY + 0.5), 0, 0);
}
