#include "suite/application/ModalWindows.h"

#include "suite/application/SuiteApplication.h"

#include <QTimer>
#include <QWidget>
#include <QWindow>

#include <utility>
#include <xcb/xcb.h>

namespace {

// Properties of a modal window
constexpr char IsFollowed[] = "isFollowed"; // it has had the keys
constexpr char WasMaximized[] = "wasMaximized"; // until it was minimised

bool IsLeft = false; // the modal one: minimised, or the one that it blocks got its keys
bool IsBlockedMinimized = false; // perhaps still: some desktops bring only the modal one back

void MinimizeBlocked(const QWindow& modal)
{
    IsLeft = IsBlockedMinimized = true;
    for (QWindow* blocked = modal.transientParent(); blocked; blocked = blocked->transientParent())
        blocked->setWindowStates(blocked->windowStates() | Qt::WindowMinimized);
}

// Somebody comes back to it, or the desktop gives it the keys of the modal one. Wayland doesn't say that this was
// minimised, but paints it no more.
void BlockedHasFocus(QWidget& modal)
{
    constexpr int Shrunk = 600, Painted = 1100; // milliseconds: GNOME paints it while it shrinks
    if (std::exchange(IsLeft, true))
        return TSuiteApplication::BringToFront(modal);
    auto* const stay = new QObject(&modal); // ends when the keys go elsewhere
    QObject::connect(qApp, &QGuiApplication::focusWindowChanged, stay, [stay] { delete stay; });
    QTimer::singleShot(Shrunk, stay, [&modal] { modal.update(); });
    QTimer::singleShot(Painted, stay, [&modal] {
        const QWindow* const window = modal.isVisible() ? modal.windowHandle() : nullptr;
        if (!window)
            return;
        if (window->isExposed())
            TSuiteApplication::BringToFront(modal);
        else
            MinimizeBlocked(*window);
    });
}

// GNOME may bring it back beneath the window that it blocks. A new window has it put all in order.
void PutOnTop(QWidget& modal)
{
    auto* const unseen = new QWidget(&modal, Qt::ToolTip);
    unseen->setAttribute(Qt::WA_TranslucentBackground);
    unseen->setGeometry({ modal.mapToGlobal(QPoint()), QSize(1, 1) });
    unseen->show();
    QTimer::singleShot(100, unseen, &QObject::deleteLater);
}

xcb_connection_t* XServer() // null: there is none
{
    const auto* const x11 = qApp->nativeInterface<QNativeInterface::QX11Application>();
    return x11 ? x11->connection() : nullptr;
}

// Qt tells X only of dialogs whose they are. Most desktops then do all the rest.
void TellWhoseItIs(const QWindow& modal)
{
    xcb_connection_t* const server = XServer();
    if (!server || !modal.transientParent())
        return;
    const auto owner = xcb_window_t(modal.transientParent()->winId());
    xcb_change_property(server, XCB_PROP_MODE_REPLACE, xcb_window_t(modal.winId()), XCB_ATOM_WM_TRANSIENT_FOR,
        XCB_ATOM_WINDOW, 32, 1, &owner);
}

void BlockedComesBack(const QWindow& modal)
{
    QWidget* const widget = QApplication::activeModalWidget();
    if (widget && widget->windowHandle() == &modal && widget->isMinimized())
        TSuiteApplication::BringToFront(*widget);
}

void FollowStates(QWindow& modal)
{
    QObject::connect(&modal, &QWindow::windowStateChanged, &modal, [&modal](Qt::WindowState state) {
        if (state != Qt::WindowMinimized) // by the button in Qt's own title bar, which forgets that it was maximised
            return;
        const QWidget* const widget = QApplication::activeModalWidget();
        modal.setProperty(WasMaximized, widget && widget->isMaximized());
        MinimizeBlocked(modal);
    });
    QObject::connect(&modal, &QWindow::visibleChanged, &modal, [&modal](bool isVisible) {
        if (!isVisible && std::exchange(IsBlockedMinimized, false) && modal.transientParent())
            modal.transientParent()->requestActivate();
    });
    if (!XServer()) // Wayland tells only who has the keys
        return;
    for (QWindow* blocked = modal.transientParent(); blocked; blocked = blocked->transientParent())
        QObject::connect(blocked, &QWindow::windowStateChanged, &modal, [&modal](Qt::WindowState state) {
            if (state != Qt::WindowMinimized)
                BlockedComesBack(modal);
        });
}

void FollowFocus(QWindow* focused)
{
    QWidget* const widget = QApplication::activeModalWidget();
    QWindow* const modal = widget ? widget->windowHandle() : nullptr;
    if (!modal || !focused)
        return;
    const bool isFollowed = modal->property(IsFollowed).isValid();
    if (focused->isAncestorOf(modal))
        return isFollowed ? BlockedHasFocus(*widget) : void();
    if (focused != modal)
        return;
    TellWhoseItIs(*modal);
    if (std::exchange(IsLeft, false))
        PutOnTop(*widget);
    if (modal->property(WasMaximized).toBool()) {
        modal->setProperty(WasMaximized, false);
        modal->setWindowStates(Qt::WindowMaximized);
    }
    if (isFollowed)
        return;
    modal->setProperty(IsFollowed, true);
    FollowStates(*modal);
}

} // namespace

void KeepModalWindowsInSight(QApplication& application)
{
    QObject::connect(&application, &QGuiApplication::focusWindowChanged, &application, FollowFocus);
}
