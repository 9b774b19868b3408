#include "suite/settings/FormStorage.h"

#include "platform/IniStore.h"

#include <QEvent>
#include <QGuiApplication>
#include <QPointer>
#include <QScreen>
#include <QTimer>
#include <QWidget>
#include <QWindow>

#include <qpa/qplatformnativeinterface.h>
#include <wayland-client.h>

namespace {

constexpr int TitleBar = 24; // about; the desktop tells only once the window is shown

// Moved and shrunk until all of it can be seen.
QRect OnScreen(QRect window)
{
    const QScreen* screen = QGuiApplication::screenAt(window.center());
    const QRect area =
        (screen ? screen : QGuiApplication::primaryScreen())->availableGeometry().adjusted(0, TitleBar, 0, 0);
    window.setSize(window.size().boundedTo(area.size()));
    window.moveLeft(std::clamp(window.left(), area.left(), area.right() + 1 - window.width()));
    window.moveTop(std::clamp(window.top(), area.top(), area.bottom() + 1 - window.height()));
    return window;
}

bool IsNormal(const QWidget& window)
{
    return !window.isMaximized() && !window.isFullScreen() && !window.isMinimized();
}

// Window managers tell a new size before the state that it belongs to, so that Qt takes that of a maximised window for
// its normal one now and then. This waits for both.
class TNormalPlace : public QTimer
{
public:
    explicit TNormalPlace(QWidget& window)
        : QTimer(&window)
        , Place(window.geometry())
    {
        constexpr int Settles = 300; // milliseconds
        setSingleShot(true);
        setInterval(Settles);
        callOnTimeout(this, [this, &window] {
            if (window.isVisible() && IsNormal(window))
                Place = window.geometry();
        });
        window.installEventFilter(this);
    }

    QRect Place;

protected:
    bool eventFilter(QObject*, QEvent* event) override
    {
        if (event->type() == QEvent::Move || event->type() == QEvent::Resize
            || event->type() == QEvent::WindowStateChange)
            start();
        return false;
    }
};

TNormalPlace* PlaceOf(const QWidget& window)
{
    for (QObject* child : window.children())
        if (auto* place = dynamic_cast<TNormalPlace*>(child))
            return place;
    return nullptr;
}

// Runs something when the desktop has given a window the state that it was asked for. Newer versions of Qt send their
// signal before, and none then.
class TStateAnswer : public QObject
{
public:
    TStateAnswer(QWidget& window, std::function<void()> then)
        : QObject(&window)
        , fThen(std::move(then))
    {
        window.windowHandle()->installEventFilter(this);
    }

protected:
    bool eventFilter(QObject* window, QEvent* event) override
    {
        if (event->type() == QEvent::WindowStateChange) {
            window->removeEventFilter(this);
            QMetaObject::invokeMethod(parent(), fThen, Qt::QueuedConnection);
            deleteLater();
        }
        return false;
    }

private:
    std::function<void()> fThen;
};

// Qt tells the desktop of it only when a tool window is shown; but shown anew, that would take the keys.
void TieTools(const QWidget& window, QWindow* owner)
{
    constexpr uint32_t SetParent = 1; // the number of that request
    const auto onDesktop = [](QWindow* shown) {
        return static_cast<wl_proxy*>(
            QGuiApplication::platformNativeInterface()->nativeResourceForWindow("xdg_toplevel", shown));
    };
    for (const QWidget* tool : window.findChildren<QWidget*>(Qt::FindDirectChildrenOnly)) {
        if (tool->windowType() != Qt::Tool || !tool->windowHandle())
            continue;
        tool->windowHandle()->setTransientParent(owner);
        if (wl_proxy* const shown = owner && tool->isVisible() ? onDesktop(tool->windowHandle()) : nullptr)
            wl_proxy_marshal(shown, SetParent, onDesktop(owner));
    }
}

} // namespace

bool PlacesWindows()
{
    return !QGuiApplication::platformName().startsWith(u"wayland");
}

// Wayland lets only a window choose that becomes full screen. One that leaves it for that gets another size from GNOME
// each time, where monitors differ in scale; so it is a new one.
void ShowFullScreenOn(QScreen& monitor, QWidget& window)
{
    struct TRenewed : QWidget
    {
        using QWidget::destroy; // or Qt goes on painting with the scale of the monitor before
    };
    TieTools(window, nullptr); // or Qt closes them with its native window
    const QSize size = window.normalGeometry().size();
    QWindow* const behind = window.windowHandle()->transientParent();
    window.windowHandle()->setTransientParent(nullptr); // which doesn't get the keys
    window.hide();
    window.setWindowState(Qt::WindowNoState);
    (window.*&TRenewed::destroy)(true, true);
    window.setScreen(&monitor);
    window.setGeometry({ monitor.geometry().topLeft(), size });
    window.winId();
    window.windowHandle()->setTransientParent(behind);
    window.showFullScreen();
    QObject::connect(
        window.windowHandle(), &QWindow::activeChanged, &window, [&window] { TieTools(window, window.windowHandle()); },
        Qt::SingleShotConnection);
}

void LeaveFullScreen(QWidget& window, Qt::WindowStates state)
{
    if (PlacesWindows() || state == Qt::WindowNoState)
        return window.setWindowState(state);
    window.setWindowState(Qt::WindowNoState); // else some desktops give it the size of one monitor on another
    new TStateAnswer(window, [&window, state] { window.setWindowState(state); });
}

QRect NormalPlace(const QWidget& window)
{
    const TNormalPlace* const place = PlaceOf(window);
    if (IsNormal(window) || !place)
        return window.geometry();
    const QScreen* const before = QGuiApplication::screenAt(place->Place.center());
    const QScreen* const now = QGuiApplication::screenAt(window.geometry().center());
    if (!before || !now || before == now || window.isMinimized())
        return place->Place;
    const QPoint way = now->availableGeometry().topLeft() - before->availableGeometry().topLeft();
    return OnScreen(place->Place.translated(way));
}

void SaveForm(const QWidget& window, TIniStore& store, const QString& section)
{
    const QRect place = NormalPlace(window);
    if (place.isEmpty())
        return;
    store.WriteInteger(section, u"Left", place.left());
    store.WriteInteger(section, u"Top", place.top());
    store.WriteInteger(section, u"Width", place.width());
    store.WriteInteger(section, u"Height", place.height());
}

bool RestoreForm(QWidget& window, TIniStore& store, const QString& section)
{
    const QRect place(store.ReadInteger(section, u"Left", 0), store.ReadInteger(section, u"Top", 0),
        store.ReadInteger(section, u"Width", 0), store.ReadInteger(section, u"Height", 0));
    const bool isStored = place.width() >= window.minimumSizeHint().width() && place.height() >= 100;
    if (isStored)
        window.setGeometry(OnScreen(place));
    else
        window.resize(OnScreen(window.geometry()).size());
    new TNormalPlace(window);
    return isStored;
}

QRect ReachablePlace(const QRect& window)
{
    return QGuiApplication::screenAt(window.center()) ? window : OnScreen(window);
}
