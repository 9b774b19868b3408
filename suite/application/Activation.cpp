#include "suite/application/Activation.h"

#include <QGuiApplication>
#include <QPointer>
#include <QWidget>
#include <QWindow>

#include <qpa/qplatformnativeinterface.h>
#include <string_view>
#include <unistd.h>
#include <xdg-activation.h>

namespace {

wl_seat* Seat = nullptr;
wl_keyboard* Keyboard = nullptr; // while there is one
xdg_activation_v1* Activation = nullptr;
uint32_t HasKeysSince = 0; // the number of that event
QPointer<QWidget> Activated; // until the desktop was told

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

void AskForToken(wl_surface* focused)
{
    if (!focused)
        return;
    xdg_activation_token_v1* const token = Listen(xdg_activation_v1_get_activation_token(Activation));
    xdg_activation_token_v1_set_serial(token, HasKeysSince, Seat);
    xdg_activation_token_v1_set_surface(token, focused);
    xdg_activation_token_v1_commit(token);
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
        if (wl_surface* const surface = Activated ? SurfaceOf(Activated->windowHandle()) : nullptr)
            xdg_activation_v1_activate(Activation, values[0].s, surface);
        Activated = nullptr;
        xdg_activation_token_v1_destroy(static_cast<xdg_activation_token_v1*>(sender));
    }
    return 0;
}

// On X some desktops, as Cinnamon, keep a window back whose program knows of nothing later than they do.
void TakeTimeOfX()
{
    QPlatformNativeInterface* const system = qApp->platformNativeInterface();
    QScreen* const screen = QGuiApplication::primaryScreen();
    auto* const set = reinterpret_cast<void*>(system->nativeResourceFunctionForScreen("setapptime"));
    if (set)
        reinterpret_cast<void (*)(QScreen*, uint32_t)>(set)(
            screen, uint32_t(quintptr(system->nativeResourceForScreen("gettimestamp", screen))));
}

} // namespace

void FollowWaylandKeys()
{
    void* const display = qApp->platformNativeInterface()->nativeResourceForIntegration("wl_display");
    Listen(wl_display_get_registry(static_cast<wl_display*>(display)));
}

void Activate(QWidget& window)
{
    if (!Activation || !Keyboard || QGuiApplication::applicationState() != Qt::ApplicationActive) {
        TakeTimeOfX();
        return window.activateWindow();
    }
    Activated = &window;
    AskForToken(SurfaceOf(QGuiApplication::focusWindow())); // a menu that has closed has none: the keys are coming back
}
