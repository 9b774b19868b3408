#include "panoptra/screens/ScreenForm.h"

#include "panoptra/options/Options.h"
#include "suite/settings/FormStorage.h"

#include <QBoxLayout>
#include <QScreen>
#include <QWindow>

TScreenForm::TScreenForm()
{
    setAttribute(Qt::WA_ShowWithoutActivating);
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(&fPicture);
    fPicture.SetBackground(clBlack);
    fOptions.MouseWheel = mwopNextPreviousImage; // which nobody hears: the view zooms by its own steps
    Options().UseColorManagementSystem.Watch(&fPicture, [this] { fPicture.ReadAgain(); });
    resize(778, 553);
    move(QGuiApplication::primaryScreen()->geometry().topLeft());
}

void TScreenForm::SetNumber(int number)
{
    setObjectName(QStringLiteral("Screen%1Form").arg(number));
    setWindowTitle(tr("Image Window %1").arg(number));
}

void TScreenForm::Show(bool fullScreen)
{
    if (isHidden())
        fOptions.MouseInteract = Options().MouseInteractForPreview == 0 ? miopScroll : miopSelectionZoom;
    fPicture.MouseWheelParams.Action = iemwZoom;
    fWasShown = true;
    setWindowState(windowState() & ~Qt::WindowMinimized);
    const QRect lost = std::exchange(fLostPlace, {});
    QScreen* const monitor = lost.isEmpty() ? nullptr : QGuiApplication::screenAt(lost.center());
    if (monitor) {
        setScreen(monitor); // the system has given it to another one
        SetPlacement(lost);
    }
    show();
    raise();
    if (monitor)
        SetFullScreen(fullScreen);
}

void TScreenForm::LoseMonitor()
{
    if (isHidden())
        return;
    fLostPlace = Placement();
    if (!isFullScreen())
        fFrame = Frame(); // which the desktop takes off a hidden window
    hide();
    SetFullScreen(false);
}

void TScreenForm::SetFullScreen(bool fullScreen)
{
    if (fullScreen == isFullScreen())
        return;
    windowHandle()->setFlag(Qt::WindowStaysOnTopHint, fullScreen); // the widget's own flag would hide it
    if (fullScreen) {
        fState = windowState() & Qt::WindowMaximized;
        fFrame = Frame();
        fBefore = fAfter = Placement();
        fRecorded = fState ? screen()->geometry() : fBefore;
        setWindowState(fState | Qt::WindowFullScreen);
        return;
    }
    if (fAfter != fBefore || ReachablePlace(fAfter) != fAfter)
        SetBounds(fAfter);
    LeaveFullScreen(*this, fState);
}

QRect TScreenForm::Placement() const
{
    return isFullScreen() ? fAfter : frameGeometry();
}

void TScreenForm::SetPlacement(QRect bounds)
{
    const QSize now = Placement().size();
    bounds.setSize(
        { bounds.width() > 0 ? bounds.width() : now.width(), bounds.height() > 0 ? bounds.height() : now.height() });
    if (isFullScreen()) {
        fAfter = bounds;
        return;
    }
    if (isVisible())
        fFrame = Frame();
    SetBounds(bounds);
}

void TScreenForm::SetBounds(const QRect& bounds)
{
    const QRect place = ReachablePlace(bounds);
    setWindowState(Qt::WindowNoState);
    setGeometry(place.marginsRemoved(fFrame)); // after full screen the window manager gives the frame back later
}

QMargins TScreenForm::Frame() const
{
    const QRect outer = frameGeometry(), inner = geometry();
    return { inner.left() - outer.left(), inner.top() - outer.top(), outer.right() - inner.right(),
        outer.bottom() - inner.bottom() };
}

void TScreenForm::closeEvent(QCloseEvent*)
{
    if (isFullScreen()) {
        const QRect normal = normalGeometry();
        SetFullScreen(false);
        if (fAfter == fBefore) { // the desktop would give that back too late, to a hidden window
            setWindowState(Qt::WindowNoState);
            setGeometry(normal);
            setWindowState(fState);
        }
    }
    Q_EMIT Closed();
}

void TScreenForm::resizeEvent(QResizeEvent*)
{
    fPicture.SetAutoShrink(true);
}
