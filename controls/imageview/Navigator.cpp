#include "controls/imageview/Navigator.h"

#include <QMouseEvent>
#include <QPainter>
#include <QPainterPath>

TIENavigator::TIENavigator(QWidget* parent)
    : QWidget(parent)
{
    setMouseTracking(true);
    fFollow.setSingleShot(true);
    fFollow.setInterval(150);
    connect(&fFollow, &QTimer::timeout, this, &TIENavigator::Forget);
}

void TIENavigator::SetView(TZidarUdView* view)
{
    if (view == fView)
        return;
    if (fView)
        fView->disconnect(this);
    fView = view;
    Forget();
    if (!view)
        return;
    connect(view, &TZidarUdView::ViewChange, this, qOverload<>(&QWidget::update));
    connect(view, &QObject::destroyed, this, &TIENavigator::Forget);
    connect(view, &TZidarUdView::PictureChange, this, [this] {
        if (!fFollow.isActive())
            fFollow.start();
    });
}

void TIENavigator::SetSelectionColors(TColor first, TColor second)
{
    fOutline.SetStyle({ .Color1 = first, .Color2 = second });
    update();
}

void TIENavigator::Forget()
{
    fPictureScale = 0;
    update();
}

QTransform TIENavigator::FromPage() const
{
    constexpr int Margin = 3;
    const QSizeF page = fView->PageSize(), room = (size() - 2 * QSize(Margin, Margin)).expandedTo({ 1, 1 });
    const double scale = std::min(room.width() / page.width(), room.height() / page.height());
    const QSize spare = (size() - page * scale).toSize() / 2;
    return { scale, 0, 0, scale, double(spare.width()), double(spare.height()) };
}

QRectF TIENavigator::Frame() const
{
    return HasImage() ? FromPage().mapRect(fView->VisibleRect()) : QRectF();
}

void TIENavigator::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    if (!HasImage()) {
        painter.setPen(palette().color(QPalette::PlaceholderText));
        painter.drawText(rect(), Qt::AlignCenter, QObject::tr("No image"));
        return;
    }
    if (const double scale = FromPage().m11() * devicePixelRatioF(); scale != fPictureScale) {
        fPicture = fView->Overview(scale);
        fPicture.setDevicePixelRatio(devicePixelRatioF());
        fPictureScale = scale;
    }
    painter.drawImage(FromPage().map(QPointF()), fPicture);
    QPainterPath frame;
    frame.addRect(Frame().toRect().adjusted(0, 0, -1, -1));
    frame.addRect(Frame().toRect().adjusted(-1, -1, 0, 0));
    fOutline.PaintLine(painter, frame);
}

void TIENavigator::mousePressEvent(QMouseEvent* event)
{
    fGrabbed = Frame().contains(event->position()) ? Frame().center() - event->position() : QPointF();
    mouseMoveEvent(event);
}

void TIENavigator::mouseMoveEvent(QMouseEvent* event)
{
    if (HasImage() && (event->buttons() & Qt::LeftButton))
        fView->CenterOn(FromPage().inverted().map(event->position() + fGrabbed));
    setCursor(Frame().contains(event->position()) ? Qt::SizeAllCursor : Qt::ArrowCursor);
}

void TIENavigator::wheelEvent(QWheelEvent* event)
{
    if (HasImage() && event->angleDelta().y() != 0)
        fView->UserZoom(
            fView->Zoom() * std::pow(1 + fView->MouseWheelParams.Variation / 100.0, event->angleDelta().y() / 120.0));
}
