#include "suite/application/ModalWindows.h"

#include "platform/desktop/ActiveWindow.h"
#include "suite/application/Activation.h"
#include "suite/application/SuiteApplication.h"

#include <QPointer>
#include <QTimer>
#include <QWidget>
#include <QWindow>

#include <utility>

namespace {

// Properties of a window
constexpr char IsFollowed[] = "isFollowed"; // since it has had the keys
constexpr char WasMaximized[] = "wasMaximized"; // of a modal one, until it was minimised

bool IsLeft = false; // the modal one: minimised, or the one that it blocks got its keys

// Whether the window that closes takes the program's keys with it. Until the desktop tells more, Qt leaves them to the
// one that closed before, as a question does in a dialog.
bool ClosesWithKeys()
{
    const QWindow* const focused = QGuiApplication::focusWindow();
    return QGuiApplication::applicationState() == Qt::ApplicationActive && !(focused && focused->isVisible());
}

void MinimizeBlocked(const QWindow& modal)
{
    IsLeft = true;
    for (QWindow* blocked = modal.transientParent(); blocked; blocked = blocked->transientParent())
        if (blocked->isVisible())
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

void FollowWindow(QWindow& window)
{
    QObject::connect(&window, &QWindow::windowStateChanged, &window, [&window](Qt::WindowState state) {
        const QWidget* const modal = QApplication::activeModalWidget();
        if (state != Qt::WindowMinimized || !modal || modal->windowHandle() != &window)
            return;
        window.setProperty(WasMaximized, modal->isMaximized()); // Qt's own title bar forgets it
        MinimizeBlocked(window);
    });
    // Else KDE gives the keys to the program that somebody came from.
    QObject::connect(&window, &QWindow::visibleChanged, &window, [&window](bool isVisible) {
        if (!isVisible && ClosesWithKeys())
            GoOnBehind(window);
    });
}

void FollowFocus(QWindow* focused)
{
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
    if (focused->isAncestorOf(modal))
        return BlockedHasFocus(*widget);
    if (focused != modal)
        return;
    if (std::exchange(IsLeft, false))
        PutOnTop(*widget);
    if (modal->property(WasMaximized).toBool()) {
        modal->setProperty(WasMaximized, false);
        modal->setWindowStates(Qt::WindowMaximized);
    }
}

// ---- X tells what has been minimised and what comes back, though also that of what is on another workspace

constexpr int Settles = 300; // milliseconds: some desktops bring the modal one back at once

bool IsMinimized(const QWindow& window)
{
    return window.isVisible() && window.windowStates().testFlag(Qt::WindowMinimized);
}

void ComeBack(QWindow& window)
{
    window.setWindowStates(window.windowStates() & ~Qt::WindowMinimized);
    window.raise();
    window.requestActivate();
}

void KeepTogether(QWindow& modal, QWindow& changed)
{
    QTimer::singleShot(Settles, &modal, [&modal, changed = QPointer(&changed)] {
        const QWidget* const widget = QApplication::activeModalWidget();
        if (!changed || !widget || widget->windowHandle() != &modal)
            return;
        if (IsMinimized(modal) && changed == &modal)
            return MinimizeBlocked(modal);
        if (!IsMinimized(modal) || IsMinimized(*changed))
            return;
        for (QWindow* each = modal.transientParent(); each && each != changed; each = each->transientParent())
            ComeBack(*each);
        ComeBack(modal);
    });
}

void FollowStates(QWindow* focused)
{
    if (!focused || focused->type() == Qt::Popup || focused->property(IsFollowed).isValid())
        return;
    focused->setProperty(IsFollowed, true);
    for (QWindow* each = focused; each; each = each->transientParent())
        QObject::connect(
            each, &QWindow::windowStateChanged, focused, [focused, each] { KeepTogether(*focused, *each); });
    const QWidget* const modal = QApplication::activeModalWidget();
    const bool isProgress = modal && modal->testAttribute(Qt::WA_ShowWithoutActivating);
    QObject::connect(focused, &QWindow::visibleChanged, focused, [focused, isProgress](bool isVisible) {
        QWindow* const behind = focused->transientParent();
        if (isVisible || !behind || !ClosesWithKeys() || WhereKeysAre() == TKeys::Elsewhere)
            return;
        if (!IsMinimized(*behind)) {
            ComeBack(*behind); // else the program that somebody came from gets the keys, or covers it
            QMetaObject::invokeMethod( // KDE may have given them to the one that closes
                behind, [behind] { behind->requestActivate(); }, Qt::QueuedConnection);
        } else if (!isProgress)
            QTimer::singleShot(Settles, behind, [behind] { ComeBack(*behind); }); // it may still have the keys
    });
}

} // namespace

void KeepModalWindowsInSight(QApplication& application)
{
    const bool isX = QGuiApplication::platformName() == "xcb";
    QObject::connect(
        &application, &QGuiApplication::focusWindowChanged, &application, isX ? FollowStates : FollowFocus);
}
