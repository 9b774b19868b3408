// The player as a widget: placement, painting and the mouse.
#include "carrowby/player/TransitionPlayer.h"

#include "imaging/processing/transitions/EffectFrame.h"

#include <QMouseEvent>
#include <QPainter>

namespace {

QSize FittedInto(QSize size, QSize room)
{
    if (double(room.height()) / size.height() > double(room.width()) / size.width())
        return { room.width(), MulDiv(size.height(), room.width(), size.width()) };
    return { MulDiv(size.width(), room.height(), size.height()), room.height() };
}

} // namespace

void TTransitionPlayer::SetFrameWidth(int width)
{
    SetLayoutValue(fFrameWidth, std::max(width, 0));
    SetAutoSize(fAutoSize);
}

void TTransitionPlayer::SetFrameColor(const QColor& color)
{
    if (std::exchange(fFrameColor, color) != color)
        update();
}

void TTransitionPlayer::SetAutoSize(bool autoSize)
{
    fAutoSize = autoSize;
    if (autoSize && !Empty()) {
        resize(sizeHint());
        updateGeometry();
    }
}

QSize TTransitionPlayer::sizeHint() const
{
    if (!fAutoSize || Empty())
        return { 100, 100 };
    return fPicture.deviceIndependentSize().toSize() + 2 * QSize(fFrameWidth, fFrameWidth);
}

void TTransitionPlayer::UpdateDisplayRect()
{
    const QSize room = size() - 2 * QSize(fFrameWidth, fFrameWidth);
    QSize shown = fPicSize;
    if (fProportional && !shown.isEmpty() && (fStretch || shown.boundedTo(room) != shown))
        shown = FittedInto(shown, room);
    else if (fStretch)
        shown = room;
    const QSize rest = fCenter ? room - shown : QSize(0, 0);
    const QPoint corner(fFrameWidth + rest.width() / 2, fFrameWidth + rest.height() / 2);
    fDisplayRect = fPicSize.isEmpty() ? QRect() : QRect(corner, shown);
    BackgroundChanged();
}

void TTransitionPlayer::BackgroundChanged()
{
    if (fBusy && fDynamicOldPic) {
        PaintOldPicBackground();
        RenderManualFrame();
    }
    update();
}

void TTransitionPlayer::PaintOldPicBackground()
{
    std::lock_guard lock(fRenderLock);
    if (fDisplayRect.isEmpty() || !rect().contains(fDisplayRect))
        fOldPic.fill(Color());
    if (fDisplayRect.isEmpty())
        return;
    const QSizeF size = fOldPic.deviceIndependentSize();
    QPainter painter(&fOldPic);
    painter.scale(size.width() / fDisplayRect.width(), size.height() / fDisplayRect.height());
    painter.translate(-fDisplayRect.topLeft());
    fBackground.Paint(painter, rect());
}

void TTransitionPlayer::paintEvent(QPaintEvent* event)
{
    QPainter painter(this);
    if (const QRegion around = event->region() - fDisplayRect; !around.isEmpty()) {
        painter.save();
        painter.setClipRegion(around);
        fBackground.Paint(painter, rect());
        if (!fDisplayRect.isEmpty())
            painter.fillRect(fDisplayRect + QMargins(1, 1, 1, 1) * fFrameWidth, fFrameColor);
        painter.restore();
    }
    PaintDisplay(painter);
    // Tab has led here, in a window where it also leads to other things.
    if (hasFocus() && window()->testAttribute(Qt::WA_KeyboardFocusChange) && size() != window()->size()) {
        painter.setPen(QPen(palette().highlight(), 2));
        painter.drawRect(rect().adjusted(1, 1, -1, -1));
    }
}

void TTransitionPlayer::PaintDisplay(QPainter& painter)
{
    if (fDisplayRect.isEmpty())
        return;
    std::lock_guard lock(fDisplayLock);
    // On a scaled screen the rectangle may be a pixel off the picture's size, which is no reason to stretch it.
    const bool unscaled = fDisplayRect.size() == fPicSize;
    if (!unscaled || fDisplay.deviceIndependentSize() != QSizeF(fPicSize))
        painter.drawImage(fDisplayRect, fDisplay);
    if (unscaled)
        painter.drawImage(fDisplayRect.topLeft(), fDisplay);
}

bool TTransitionPlayer::event(QEvent* event)
{
    if (event->type() == QEvent::Resize)
        UpdateDisplayRect();
    else if (isEnabled())
        TellOfMouse(event);
    return QWidget::event(event);
}

void TTransitionPlayer::TellOfMouse(QEvent* event)
{
    const auto mouse = [event] { return static_cast<QMouseEvent*>(event); };
    switch (event->type()) {
    case QEvent::MouseButtonPress:
        fPressed = mouse()->button() == Qt::LeftButton;
        Q_EMIT OnMouseDown(mouse());
        break;
    case QEvent::MouseButtonRelease:
        if (std::exchange(fPressed, false) && rect().contains(mouse()->pos()))
            Q_EMIT OnClick();
        break;
    case QEvent::MouseButtonDblClick:
        if (mouse()->button() == Qt::LeftButton)
            Q_EMIT OnDblClick();
        break;
    case QEvent::MouseMove:
        Q_EMIT OnMouseMove(mouse());
        break;
    case QEvent::Enter:
        Q_EMIT OnMouseEnter();
        break;
    case QEvent::Leave:
        Q_EMIT OnMouseLeave();
        break;
    default:
        break;
    }
}
