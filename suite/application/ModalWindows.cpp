#include "suite/application/ModalWindows.h"

#include "platform/desktop/ActiveWindow.h"
#include "suite/application/Activation.h"
#include "suite/application/SuiteApplication.h"

#include <QAbstractNativeEventFilter>
#include <QTimer>
#include <QWidget>
#include <QWindow>

#include <xcb/xcb.h>

namespace {

// Properties of a window
constexpr char IsFollowed[] = "isFollowed"; // since it has had the keys
constexpr char IsAway[] = "isAway"; // a modal one: minimised, with those that it blocks
constexpr char WasMaximized[] = "wasMaximized"; // until then: Qt's own title bar forgets it

constexpr int Settles = 300; // milliseconds: X tells in them what is minimised, and who gets the keys then

bool IsX()
{
    return QGuiApplication::platformName() == "xcb";
}

void MinimizeBlocked(QWindow& modal)
{
    for (QWindow* blocked = modal.transientParent(); blocked; blocked = blocked->transientParent())
        if (blocked->isVisible())
            blocked->setWindowStates(blocked->windowStates() | Qt::WindowMinimized);
    QTimer::singleShot(IsX() ? 0 : Settles, &modal, [&modal] { modal.setProperty(IsAway, true); }); // X has settled
}

void ComeBack(QWidget& modal)
{
    QWindow& window = *modal.windowHandle();
    window.setProperty(IsAway, false);
    for (QWindow* blocked = window.transientParent(); blocked; blocked = blocked->transientParent())
        blocked->setWindowStates(blocked->windowStates() & ~Qt::WindowMinimized);
    if (window.property(WasMaximized).toBool())
        window.setWindowStates(Qt::WindowMaximized);
    window.setProperty(WasMaximized, false);
    TSuiteApplication::BringToFront(modal); // the others may cover it
}

bool IsMinimized(const QWindow& window)
{
    return window.windowStates().testFlag(Qt::WindowMinimized);
}

// Somebody comes back to it, or the desktop gives it the keys of the modal one, which was just minimised. This shows
// only a little later.
void BlockedHasKeys(QWidget& modal)
{
    const int told = IsX() ? Settles : 1100; // Wayland just stops painting it, GNOME when it has shrunk
    const bool wasAway = modal.windowHandle()->property(IsAway).toBool();
    if (wasAway && !IsX()) // Wayland doesn't tell more
        return TSuiteApplication::BringToFront(modal);
    QTimer::singleShot(told / 2, &modal, [&modal] { modal.update(); });
    QTimer::singleShot(told, &modal, [&modal, wasAway] {
        QWindow* const window = modal.isVisible() ? modal.windowHandle() : nullptr;
        if (!window || modal.isActiveWindow()) // closed, or back already
            return;
        const QWindow* const blocked = window->transientParent();
        const bool isInSight = window->isExposed() && !IsMinimized(*window);
        if (isInSight || (wasAway && blocked && !IsMinimized(*blocked)))
            TSuiteApplication::BringToFront(modal);
        else
            MinimizeBlocked(*window);
    });
}

// Whether the window that closes takes the program's keys with it. Until the desktop tells more, Qt leaves them to the
// one that closed before, as a question does in a dialog.
bool ClosesWithKeys()
{
    const QWindow* const focused = QGuiApplication::focusWindow();
    return QGuiApplication::applicationState() == Qt::ApplicationActive && !(focused && focused->isVisible())
        && WhereKeysAre() != TKeys::Elsewhere;
}

// On X, the window behind takes no keys while it is blocked. Later somebody may have gone to another program.
class TActivateWhenHidden : public QObject
{
public:
    TActivateWhenHidden(QWindow& closing, QWindow& behind)
        : QObject(&behind)
        , fBehind(behind)
    {
        closing.installEventFilter(this);
    }

protected:
    bool eventFilter(QObject*, QEvent* event) override
    {
        if (event->type() == QEvent::Hide) {
            Activate(fBehind);
            deleteLater();
        }
        return false;
    }

private:
    QWindow& fBehind;
};

void FollowWindow(QWindow& window)
{
    QObject::connect(&window, &QWindow::windowStateChanged, &window, [&window](Qt::WindowState state) {
        const QWidget* const modal = QApplication::activeModalWidget();
        if (state != Qt::WindowMinimized || !modal || modal->windowHandle() != &window)
            return;
        window.setProperty(WasMaximized, modal->isMaximized());
        if (!IsX())
            return MinimizeBlocked(window);
        QTimer::singleShot(Settles, &window, [&window] { // one that comes back may be called minimised once more
            if (IsMinimized(window))
                MinimizeBlocked(window);
        });
    });
    // Else the desktop may give the keys to the program that somebody came from.
    QObject::connect(&window, &QWindow::visibleChanged, &window, [&window](bool isVisible) {
        QWindow* const behind = window.transientParent();
        if (isVisible || !behind || IsMinimized(*behind) || !ClosesWithKeys())
            return;
        if (IsX())
            new TActivateWhenHidden(window, *behind);
        else // while this one still has the keys to give
            Activate(*behind);
    });
}

void FollowFocus(QWindow* focused)
{
    static bool wasLeft = false; // for another program
    const bool comesBack = std::exchange(wasLeft, !focused);
    if (!focused || focused->type() == Qt::Popup)
        return;
    if (!focused->property(IsFollowed).isValid()) {
        focused->setProperty(IsFollowed, true);
        FollowWindow(*focused);
    }
    QWidget* const widget = QApplication::activeModalWidget();
    QWindow* const modal = widget ? widget->windowHandle() : nullptr;
    if (!modal || !modal->property(IsFollowed).isValid())
        return;
    if (focused->isAncestorOf(modal) && comesBack && widget->windowType() == Qt::Dialog) // it has no such button
        TSuiteApplication::BringToFront(*widget);
    else if (focused->isAncestorOf(modal))
        BlockedHasKeys(*widget);
    else if (focused == modal && modal->property(IsAway).toBool())
        ComeBack(*widget);
}

// On X, Qt hands the keys of a blocked window on at once, and so would bring back a full view that was just minimised.
class TKeysOfBlocked : public QAbstractNativeEventFilter
{
public:
    bool nativeEventFilter(const QByteArray&, void* message, qintptr*) override
    {
        constexpr int Kind = 0x7f; // else it tells who has sent the event
        const int kind = static_cast<const xcb_generic_event_t*>(message)->response_type & Kind;
        const auto& order = *static_cast<const xcb_client_message_event_t*>(message);
        const auto& focus = *static_cast<const xcb_focus_in_event_t*>(message);
        const bool isAsked = kind == XCB_CLIENT_MESSAGE && order.data.data32[0] == fTakeFocus;
        QWidget* const modal = QApplication::activeModalWidget();
        const QWidget* const window = isAsked               ? QWidget::find(order.window)
            : kind == XCB_FOCUS_IN || kind == XCB_FOCUS_OUT ? QWidget::find(focus.event)
                                                            : nullptr;
        if (!modal || modal->windowType() != Qt::Window // a dialog can't be minimised
            || !window || !window->windowHandle()->isAncestorOf(modal->windowHandle()))
            return false;
        if (kind != XCB_FOCUS_OUT)
            BlockedHasKeys(*modal);
        return true;
    }

private:
    const uint32_t fTakeFocus = NumberOnX("WM_TAKE_FOCUS");
};

} // namespace

void KeepModalWindowsInSight(QApplication& application)
{
    QObject::connect(&application, &QGuiApplication::focusWindowChanged, &application, FollowFocus);
    if (IsX()) {
        static TKeysOfBlocked keys;
        application.installNativeEventFilter(&keys);
    }
}
