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

xcb_connection_t* Link()
{
    return qGuiApp->nativeInterface<QNativeInterface::QX11Application>()->connection();
}

// Under a name from Extended Window Manager Hints; elsewhere than on X none.
QList<xcb_window_t> ListedWindows(std::string_view name)
{
    constexpr uint32_t Most = 10'000;
    if (QGuiApplication::platformName() != "xcb")
        return {};
    const xcb_window_t root = xcb_setup_roots_iterator(xcb_get_setup(Link())).data->root;
    const auto list = Owned(xcb_get_property_reply(
        Link(), xcb_get_property(Link(), 0, root, NumberOnX(name), XCB_ATOM_WINDOW, 0, Most), nullptr));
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

uint32_t NumberOnX(std::string_view name)
{
    const auto atom =
        Owned(xcb_intern_atom_reply(Link(), xcb_intern_atom(Link(), 0, name.size(), name.data()), nullptr));
    return atom ? atom->atom : xcb_atom_t(XCB_ATOM_NONE);
}

TKeys WhereKeysAre()
{
    const QList<xcb_window_t> active = ActiveWindow();
    if (active.isEmpty())
        return TKeys::Here;
    // The desktop may still name a window that has just closed.
    const xcb_setup_t& program = *xcb_get_setup(Link());
    const bool isOwn = (active[0] & ~program.resource_id_mask) == program.resource_id_base;
    return isOwn ? TKeys::Here : active[0] == XCB_WINDOW_NONE ? TKeys::OnTheirWay : TKeys::Elsewhere;
}

bool NewestWindowHasKeys()
{
    const QList<xcb_window_t> oldestFirst = ListedWindows("_NET_CLIENT_LIST");
    return oldestFirst.isEmpty() || ActiveWindow().contains(oldestFirst.last());
}
