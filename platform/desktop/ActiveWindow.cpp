#include "platform/desktop/ActiveWindow.h"

#include <QGuiApplication>
#include <QWindow>

#include <cstdlib>
#include <memory>
#include <string_view>
#include <xcb/xcb.h>

namespace {

template <typename T> std::unique_ptr<T, decltype(&std::free)> Owned(T* reply)
{
    return { reply, &std::free };
}

// Under a name from Extended Window Manager Hints; elsewhere than on X none.
QList<xcb_window_t> ListedWindows(std::string_view name)
{
    constexpr uint32_t Most = 10'000;
    if (QGuiApplication::platformName() != "xcb")
        return {};
    xcb_connection_t* const link = qGuiApp->nativeInterface<QNativeInterface::QX11Application>()->connection();
    const auto atom = Owned(xcb_intern_atom_reply(link, xcb_intern_atom(link, 0, name.size(), name.data()), nullptr));
    if (!atom)
        return {};
    const xcb_window_t root = xcb_setup_roots_iterator(xcb_get_setup(link)).data->root;
    const auto list = Owned(
        xcb_get_property_reply(link, xcb_get_property(link, 0, root, atom->atom, XCB_ATOM_WINDOW, 0, Most), nullptr));
    if (!list)
        return {};
    const auto* const first = static_cast<const xcb_window_t*>(xcb_get_property_value(list.get()));
    return { first, first + list->value_len };
}

QList<xcb_window_t> ActiveWindow()
{
    return ListedWindows("_NET_ACTIVE_WINDOW");
}

} // namespace

TKeys WhereKeysAre()
{
    const QList<xcb_window_t> active = ActiveWindow();
    const bool isHere = active.isEmpty() || std::ranges::any_of(QGuiApplication::allWindows(), [&](QWindow* window) {
        return window->handle() && window->winId() == active[0];
    });
    return isHere ? TKeys::Here : active[0] == XCB_WINDOW_NONE ? TKeys::OnTheirWay : TKeys::Elsewhere;
}

bool NewestWindowHasKeys()
{
    const QList<xcb_window_t> oldestFirst = ListedWindows("_NET_CLIENT_LIST");
    return oldestFirst.isEmpty() || ActiveWindow().contains(oldestFirst.last());
}
