#include "suite/application/Activation.h"

#include <QAbstractNativeEventFilter>
#include <QApplication>
#include <QPointer>
#include <QTimer>
#include <QWidget>
#include <QWindow>

#include <cstdlib>
#include <memory>
#include <qpa/qplatformnativeinterface.h>
#include <string_view>
#include <unistd.h>
#include <xcb/xcb.h>
#include <xdg-activation.h>

namespace {

wl_seat* Seat = nullptr;
wl_keyboard* Keyboard = nullptr; // while there is one
xdg_activation_v1* Activation = nullptr;
uint32_t HasKeysSince = 0; // the number of that event
QPointer<QWindow> Activated; // until the desktop was told

wl_surface* SurfaceOf(QWindow* window)
{
    if (!window || !window->handle())
        return nullptr;
    return static_cast<wl_surface*>(qApp->platformNativeInterface()->nativeResourceForWindow("surface", window));
}

int Hear(const void*, void* sender, uint32_t, const wl_message* event, wl_argument* values);

template <typename T> T* Listen(T* object)
{
    wl_proxy_add_dispatcher(reinterpret_cast<wl_proxy*>(object), Hear, nullptr, nullptr);
    return object;
}

void AskFor(xdg_activation_token_v1* token, wl_surface* focused)
{
    xdg_activation_token_v1_set_serial(token, HasKeysSince, Seat);
    xdg_activation_token_v1_set_surface(token, focused);
    xdg_activation_token_v1_commit(token);
}

void AskForToken(wl_surface* focused)
{
    if (focused)
        AskFor(Listen(xdg_activation_v1_get_activation_token(Activation)), focused);
}

wl_display* Desktop()
{
    return static_cast<wl_display*>(qApp->platformNativeInterface()->nativeResourceForIntegration("wl_display"));
}

void Bind(wl_registry* registry, uint32_t number, std::string_view interface)
{
    const auto bind = [=](const wl_interface& wanted) { return wl_registry_bind(registry, number, &wanted, 1); };
    if (interface == xdg_activation_v1_interface.name)
        Activation = static_cast<xdg_activation_v1*>(bind(xdg_activation_v1_interface));
    else if (interface == wl_seat_interface.name && !Seat)
        Seat = Listen(static_cast<wl_seat*>(bind(wl_seat_interface)));
}

int Hear(const void*, void* sender, uint32_t, const wl_message* event, wl_argument* values)
{
    const std::string_view name = event->name;
    if (name == "global") {
        Bind(static_cast<wl_registry*>(sender), values[0].u, values[1].s);
    } else if (name == "capabilities") { // a keyboard that was away tells nothing more, but a new one does
        if (Keyboard)
            wl_keyboard_destroy(Keyboard);
        Keyboard = values[0].u & WL_SEAT_CAPABILITY_KEYBOARD ? Listen(wl_seat_get_keyboard(Seat)) : nullptr;
    } else if (name == "keymap") {
        close(values[1].h);
    } else if (name == "enter") {
        HasKeysSince = values[0].u;
        if (Activated)
            AskForToken(reinterpret_cast<wl_surface*>(values[1].o));
    } else if (name == "done") {
        if (wl_surface* const surface = SurfaceOf(Activated))
            xdg_activation_v1_activate(Activation, values[0].s, surface);
        Activated = nullptr;
        xdg_activation_token_v1_destroy(static_cast<xdg_activation_token_v1*>(sender));
    }
    return 0;
}

// ---- X

xcb_connection_t* Link()
{
    return qApp->nativeInterface<QNativeInterface::QX11Application>()->connection();
}

xcb_atom_t NumberOf(std::string_view name)
{
    const std::unique_ptr<xcb_intern_atom_reply_t, decltype(&std::free)> answer(
        xcb_intern_atom_reply(Link(), xcb_intern_atom(Link(), false, name.size(), name.data()), nullptr), &std::free);
    return answer ? answer->atom : xcb_atom_t(XCB_ATOM_NONE);
}

// Where Viewer's full view is minimised, some desktops give the keys to the window that it blocks. Qt would hand them
// on at once, and so bring it back.
class TKeysOfBlocked : public QAbstractNativeEventFilter
{
public:
    bool nativeEventFilter(const QByteArray&, void* message, qintptr*) override
    {
        constexpr int Kind = 0x7f; // else it tells who has sent the event
        const int kind = static_cast<const xcb_generic_event_t*>(message)->response_type & Kind;
        const auto& order = *static_cast<const xcb_client_message_event_t*>(message);
        const auto& focus = *static_cast<const xcb_focus_in_event_t*>(message);
        if (kind == XCB_CLIENT_MESSAGE && order.data.data32[0] == fTakeFocus)
            return HandOnLater(order.window);
        return (kind == XCB_FOCUS_IN && HandOnLater(focus.event))
            || (kind == XCB_FOCUS_OUT && FullViewOver(focus.event));
    }

private:
    static QWidget* FullViewOver(WId id)
    {
        QWidget* const modal = QApplication::activeModalWidget();
        const QWidget* const window = QWidget::find(id);
        const bool isBlocked = modal && window && window->windowHandle()->isAncestorOf(modal->windowHandle());
        return isBlocked && modal->windowType() == Qt::Window ? modal : nullptr; // a dialog can't be minimised
    }

    static bool HandOnLater(WId id)
    {
        constexpr int Settles = 300; // milliseconds, until the desktop has told what is minimised
        QWidget* const modal = FullViewOver(id);
        if (modal)
            QTimer::singleShot(Settles, modal, [modal] {
                if (!modal->isMinimized())
                    modal->activateWindow();
            });
        return modal;
    }

    const xcb_atom_t fTakeFocus = NumberOf("WM_TAKE_FOCUS");
};

// As the wish of the person at the desktop, which each window manager fulfils. What a program wants by itself is kept
// back on some, and Qt doesn't even ask for a window that is out of sight.
void ActivateOnX(const QWindow& window)
{
    constexpr uint32_t OfPerson = 2;
    const auto about = [&](const char* what) {
        return uint32_t(quintptr(qApp->platformNativeInterface()->nativeResourceForScreen(what, window.screen())));
    };
    const xcb_client_message_event_t event { .response_type = XCB_CLIENT_MESSAGE,
        .format = 32,
        .sequence = 0,
        .window = xcb_window_t(window.winId()),
        .type = NumberOf("_NET_ACTIVE_WINDOW"),
        .data = { .data32 = { OfPerson, about("gettimestamp") } } };
    xcb_send_event(Link(), false, about("rootwindow"),
        XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT | XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY,
        reinterpret_cast<const char*>(&event));
    xcb_flush(Link());
}

} // namespace

void FollowWaylandKeys()
{
    Listen(wl_display_get_registry(Desktop()));
}

// Waits for the answer, on a queue of its own so that nothing else happens meanwhile.
QByteArray LeaveForNextProgram()
{
    static constexpr xdg_activation_token_v1_listener Listener {
        .done = [](void* to, xdg_activation_token_v1*, const char* given) { *static_cast<QByteArray*>(to) = given; }
    };
    QByteArray answer;
    wl_surface* const focused = SurfaceOf(QGuiApplication::focusWindow());
    if (!Activation || !Keyboard || !focused)
        return answer;
    wl_event_queue* const queue = wl_display_create_queue(Desktop());
    auto* const activation = static_cast<xdg_activation_v1*>(wl_proxy_create_wrapper(Activation));
    wl_proxy_set_queue(reinterpret_cast<wl_proxy*>(activation), queue);
    xdg_activation_token_v1* const token = xdg_activation_v1_get_activation_token(activation);
    xdg_activation_token_v1_add_listener(token, &Listener, &answer);
    AskFor(token, focused);
    wl_display_roundtrip_queue(Desktop(), queue);
    xdg_activation_token_v1_destroy(token);
    wl_proxy_wrapper_destroy(activation);
    wl_event_queue_destroy(queue);
    return answer;
}

void FollowKeysOfX()
{
    static TKeysOfBlocked keys;
    qApp->installNativeEventFilter(&keys);
}

void Activate(QWidget& window)
{
    if (!Activation || !Keyboard || QGuiApplication::applicationState() != Qt::ApplicationActive) {
        window.activateWindow();
        if (QGuiApplication::platformName() == "xcb")
            ActivateOnX(*window.windowHandle());
        return;
    }
    Activated = window.windowHandle();
    AskForToken(SurfaceOf(QGuiApplication::focusWindow())); // a menu that has closed has none: the keys are coming back
}

void GoOnBehind(QWindow& closing)
{
    QWindow* const behind = closing.transientParent();
    if (!behind)
        return;
    if (!Activation || !Keyboard)
        return behind->requestActivate();
    Activated = behind;
    AskForToken(SurfaceOf(&closing)); // Qt would ask for the menu that closed it, and so get no leave
}
