#include "controls/dialogs/previews/PreviewPane.h"

#include "controls/widgets/ColorButton.h"
#include "controls/widgets/PreviewWork.h"

#include <QMouseEvent>
#include <QPainter>

#include <cmath>

namespace {

constexpr double LargestZoom = 3200;

QBrush Chessboard(int square)
{
    QImage squares(2, 2, QImage::Format_RGB32);
    squares.fill(Qt::white);
    squares.setPixel(1, 0, 0xFFCCCCCC);
    squares.setPixel(0, 1, 0xFFCCCCCC);
    return squares.scaled(2 * square, 2 * square);
}

} // namespace

TShownPicture::TShownPicture(std::shared_ptr<const TIEBitmap> bitmap, double expectedScale)
    : Bitmap(std::move(bitmap))
    , Display(*Bitmap)
{
    QImage pixel(1, 1, QImage::Format_ARGB32_Premultiplied);
    Display.Draw(pixel, {}, pixel.rect(), expectedScale, rfFastLinear, false); // makes the reduced copy
}

TPreviewPane::TPreviewPane(QWidget* parent)
    : QWidget(parent)
{
    setAttribute(Qt::WA_OpaquePaintEvent);
    setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Expanding);
    SetPlace({});
}

void TPreviewPane::SetPicture(std::shared_ptr<TShownPicture> picture)
{
    fPicture = std::move(picture);
    fDraft = {};
    SetPictureSize({ fPicture->Bitmap->Width(), fPicture->Bitmap->Height() });
}

void TPreviewPane::SetDraft(QImage draft, const QRect& place, QSize pictureSize)
{
    if (pictureSize != fGeometry.ImageSize() || place.size() == pictureSize)
        fPicture.reset();
    fDraft = std::move(draft);
    fDraftPlace = place;
    SetPictureSize(pictureSize);
}

void TPreviewPane::SetPictureSize(QSize size)
{
    fMessage.clear();
    fGeometry.SetImageSize(size);
    SetPlace(fPlace);
}

void TPreviewPane::SetMessage(const QString& message)
{
    fPicture.reset();
    fDraft = {};
    fMessage = message;
    update();
}

void TPreviewPane::SetProgress(int percent)
{
    if (std::exchange(fProgress, percent) != percent)
        update();
}

void TPreviewPane::SetTool(bool used)
{
    fTool = used;
    setCursor(fTool ? Qt::CrossCursor : fGeometry.MaxPlace().isNull() ? Qt::ArrowCursor : Qt::OpenHandCursor);
}

// ---- Zoom and place

void TPreviewPane::SetPlace(const TPanePlace& place)
{
    fPlace = place;
    const QSize picture = fGeometry.ImageSize();
    if (place.Zoom == 0) {
        fGeometry.SetMode(TIEViewGeometry::Shrink);
    } else {
        fGeometry.ZoomAt({}, place.Zoom);
        fGeometry.CenterOn({ place.Middle.x() * picture.width(), place.Middle.y() * picture.height() });
    }
    SetTool(fTool);
    update();
}

void TPreviewPane::ZoomTo(double percent)
{
    ZoomAt(QRectF({}, fGeometry.ViewSize()).center(), percent);
}

void TPreviewPane::ZoomAt(QPointF point, double percent)
{
    TIEViewGeometry fitted = fGeometry;
    fitted.SetMode(TIEViewGeometry::Shrink);
    if (percent <= fitted.Zoom() * 1.001)
        fGeometry = fitted;
    else
        fGeometry.ZoomAt(point, std::min(percent, LargestZoom));
    TellPlace();
}

void TPreviewPane::TellPlace()
{
    const QSizeF picture = fGeometry.ImageSize().expandedTo({ 1, 1 });
    const QPointF middle = fGeometry.ToImage(QRectF({}, fGeometry.ViewSize()).center());
    SetPlace({ fGeometry.Mode() == TIEViewGeometry::Free ? fGeometry.Zoom() : 0,
        { middle.x() / picture.width(), middle.y() / picture.height() } });
    Q_EMIT PlaceChange(fPlace);
}

QRect TPreviewPane::VisibleRect() const
{
    const QRectF view({}, fGeometry.ViewSize());
    return QRectF(fGeometry.ToImage(view.topLeft()), fGeometry.ToImage(view.bottomRight())).toAlignedRect()
        & QRect({}, fGeometry.ImageSize());
}

void TPreviewPane::resizeEvent(QResizeEvent*)
{
    fGeometry.SetViewSize(size() * devicePixelRatioF());
    SetPlace(fPlace);
    Q_EMIT Resized();
}

// ---- Painting

void TPreviewPane::paintEvent(QPaintEvent*)
{
    if (fGeometry.ViewSize() != size() * devicePixelRatioF()) // another screen
        resizeEvent(nullptr);
    QPainter painter(this);
    const QColor background = ShownColor(Background);
    painter.fillRect(rect(), background);
    if (fPicture || !fDraft.isNull()) {
        painter.save();
        painter.scale(1 / devicePixelRatioF(), 1 / devicePixelRatioF());
        PaintPicture(painter);
        painter.restore();
    } else {
        painter.setPen(background.lightness() < 128 ? Qt::lightGray : Qt::darkGray);
        painter.drawText(rect().adjusted(12, 12, -12, -12), Qt::AlignCenter | Qt::TextWordWrap, fMessage);
    }
    painter.setPen(QColor(128, 128, 128));
    painter.drawRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5));
    PaintPreviewProgress(painter, *this, fProgress);
}

void TPreviewPane::PaintPicture(QPainter& painter)
{
    const QRect whole = fGeometry.ShownRect(), shown = whole & QRect({}, fGeometry.ViewSize());
    const double scale = fGeometry.Scale();
    const QTransform toScreen(scale, 0, 0, scale, whole.x(), whole.y());
    const QRectF draft = fDraft.isNull() ? QRectF() : toScreen.mapRect(QRectF(fDraftPlace));
    const QBrush chessboard = Chessboard(int(8 * devicePixelRatioF()));
    painter.setClipRect(shown);
    painter.setBrushOrigin(whole.topLeft());
    if (fPicture && !draft.contains(shown)) {
        QImage part(shown.size(), QImage::Format_ARGB32_Premultiplied);
        fPicture->Display.Draw(
            part, {}, shown.translated(-whole.topLeft()), scale, scale > 1 ? rfNone : rfFastLinear, false);
        if (fPicture->Display.HasAlpha())
            painter.fillRect(shown, chessboard);
        painter.drawImage(shown.topLeft(), part);
    }
    if (!fDraft.isNull()) {
        if (fDraft.hasAlphaChannel())
            painter.fillRect(draft, chessboard);
        painter.setRenderHint(QPainter::SmoothPixmapTransform, fDraft.size() != fDraftPlace.size());
        painter.drawImage(QRectF(draft.toRect()), fDraft);
    }
    if (PaintMarks) {
        painter.setClipping(false);
        painter.setTransform(toScreen, true);
        PaintMarks(painter);
    }
}

// ---- The mouse

QPointF TPreviewPane::OnScreen(const QSinglePointEvent& event) const
{
    return event.position() * devicePixelRatioF();
}

QPoint TPreviewPane::InPicture(const QSinglePointEvent& event) const
{
    const QPointF point = fGeometry.ToImage(OnScreen(event));
    const QSize picture = fGeometry.ImageSize().expandedTo({ 1, 1 });
    return { int(std::clamp(point.x(), 0.0, picture.width() - 1.0)),
        int(std::clamp(point.y(), 0.0, picture.height() - 1.0)) };
}

void TPreviewPane::wheelEvent(QWheelEvent* event)
{
    const double notches = event->angleDelta().y() / (MouseWheelParams.InvertDirection ? -120.0 : 120.0);
    if (MouseWheelParams.Action == iemwVScroll && !(event->modifiers() & Qt::ControlModifier)) {
        fGeometry.ScrollTo(
            fGeometry.Place() - QPoint(0, int(notches * MouseWheelParams.Variation * devicePixelRatioF())));
        TellPlace();
    } else {
        ZoomAt(OnScreen(*event), fGeometry.Zoom() * std::pow(1 + MouseWheelParams.Variation / 100.0, notches));
    }
}

void TPreviewPane::mousePressEvent(QMouseEvent* event)
{
    fScrollStart = OnScreen(*event) + fGeometry.Place();
    fToolStart = InPicture(*event);
    if (fTool && event->button() == Qt::LeftButton) {
        Q_EMIT ToolBegin();
        mouseMoveEvent(event);
    }
}

void TPreviewPane::mouseMoveEvent(QMouseEvent* event)
{
    constexpr double Reach = 6; // logical pixels
    if (fTool && (event->buttons() & Qt::LeftButton)) {
        Q_EMIT ToolDrag({ fToolStart, InPicture(*event), int(Reach * devicePixelRatioF() / fGeometry.Scale()),
            event->modifiers().testFlag(Qt::ShiftModifier) });
    } else if (event->buttons() && !fGeometry.MaxPlace().isNull()) {
        fGeometry.ScrollTo((fScrollStart - OnScreen(*event)).toPoint());
        TellPlace();
    }
}

void TPreviewPane::mouseDoubleClickEvent(QMouseEvent* event)
{
    if (!fTool)
        ZoomAt(OnScreen(*event), fPlace.Zoom == 0 ? 100 : 0);
    mousePressEvent(event);
}
