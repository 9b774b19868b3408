#include "suite/application/Activation.h"

#include "platform/desktop/ActiveWindow.h"

#include <QApplication>
#include <QPointer>
#include <QWindow>

#include <qpa/qplatformnativeinterface.h>
#include <string_view>
#include <unistd.h>
#include <xcb/xcb.h>
#include <xdg-activation.h>

wl_surface* SurfaceOf(QWindow& window)
{
    return window.handle()
        ? static_cast<wl_surface*>(qApp->platformNativeInterface()->nativeResourceForWindow("surface", &window))
        : nullptr;
}

namespace {

// ---- Wayland gives leave to come to the front only to the program that has the keys. All is asked when it is needed,
// on a queue of its own so that nothing else happens meanwhile.

wl_event_queue* Queue = nullptr;
wl_seat* Seat = nullptr;
xdg_activation_v1* Activation = nullptr;
bool HasKeyboard = false;
QPointer<QWindow> InUse; // without its menus

struct TAnswer
{
    wl_surface* Focused = nullptr; // of this program
    uint32_t Since = 0; // the number of that event
    QByteArray Token;
} Answer;

wl_display* Desktop()
{
    return static_cast<wl_display*>(qApp->platformNativeInterface()->nativeResourceForIntegration("wl_display"));
}

int Hear(const void*, void* sender, uint32_t, const wl_message* event, wl_argument* values);

template <typename T> T* Listen(T* object)
{
    wl_proxy_add_dispatcher(reinterpret_cast<wl_proxy*>(object), Hear, nullptr, nullptr);
    return object;
}

void Bind(wl_registry* registry, uint32_t number, std::string_view interface)
{
    constexpr uint32_t CanRelease = 3; // its keyboards
    const auto bind = [=](const wl_interface& wanted, uint32_t version) {
        return wl_registry_bind(registry, number, &wanted, version);
    };
    if (interface == xdg_activation_v1_interface.name)
        Activation = static_cast<xdg_activation_v1*>(bind(xdg_activation_v1_interface, 1));
    else if (interface == wl_seat_interface.name && !Seat)
        Seat = Listen(static_cast<wl_seat*>(bind(wl_seat_interface, CanRelease)));
}

int Hear(const void*, void* sender, uint32_t, const wl_message* event, wl_argument* values)
{
    const std::string_view name = event->name;
    if (name == "global")
        Bind(static_cast<wl_registry*>(sender), values[0].u, values[1].s);
    else if (name == "capabilities")
        HasKeyboard = values[0].u & WL_SEAT_CAPABILITY_KEYBOARD;
    else if (name == "keymap")
        close(values[1].h);
    else if (name == "enter")
        Answer = { reinterpret_cast<wl_surface*>(values[1].o), values[0].u, {} };
    else if (name == "done")
        Answer.Token = values[0].s;
    return 0;
}

void HearAnswers()
{
    wl_display_roundtrip_queue(Desktop(), Queue);
}

// ---- X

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
        .type = NumberOnX("_NET_ACTIVE_WINDOW"),
        .data = { .data32 = { OfPerson, about("gettimestamp") } } };
    xcb_connection_t* const link = qApp->nativeInterface<QNativeInterface::QX11Application>()->connection();
    xcb_send_event(link, false, about("rootwindow"),
        XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT | XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY,
        reinterpret_cast<const char*>(&event));
    xcb_flush(link);
}

} // namespace

void PrepareActivation()
{
    if (!QGuiApplication::platformName().startsWith("wayland"))
        return;
    QObject::connect(qApp, &QGuiApplication::focusWindowChanged, qApp, [](QWindow* focused) {
        if (!focused || focused->type() != Qt::Popup)
            InUse = focused;
    });
    Queue = wl_display_create_queue(Desktop());
    auto* const display = static_cast<wl_display*>(wl_proxy_create_wrapper(Desktop()));
    wl_proxy_set_queue(reinterpret_cast<wl_proxy*>(display), Queue);
    Listen(wl_display_get_registry(display));
    wl_proxy_wrapper_destroy(display);
    HearAnswers();
}

// GNOME asks since when the program has the keys, and Qt would name the last click. A new keyboard is told so at once.
QByteArray LeaveOfDesktop()
{
    Answer = {};
    if (!Queue || !InUse)
        return {};
    HearAnswers(); // whether there is a keyboard now
    if (!Activation || !HasKeyboard)
        return {};
    wl_keyboard* const keyboard = Listen(wl_seat_get_keyboard(Seat));
    HearAnswers();
    if (!Answer.Focused) // KDE gives them back a little after a menu has closed
        Answer.Focused = SurfaceOf(*InUse);
    if (Answer.Focused) {
        xdg_activation_token_v1* const token = Listen(xdg_activation_v1_get_activation_token(Activation));
        xdg_activation_token_v1_set_serial(token, Answer.Since, Seat);
        xdg_activation_token_v1_set_surface(token, Answer.Focused);
        xdg_activation_token_v1_commit(token);
        HearAnswers();
        xdg_activation_token_v1_destroy(token);
    }
    wl_keyboard_release(keyboard);
    return Answer.Token;
}

void Activate(QWindow& window)
{
    const QByteArray leave = LeaveOfDesktop();
    if (wl_surface* const surface = leave.isEmpty() ? nullptr : SurfaceOf(window))
        return xdg_activation_v1_activate(Activation, leave.constData(), surface);
    window.requestActivate();
    if (QGuiApplication::platformName() == "xcb")
        ActivateOnX(window);
}
