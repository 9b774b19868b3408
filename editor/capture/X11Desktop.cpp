// Follows the X11 core protocol, its extensions RandR, XFixes, Composite and XTEST, and Extended Window Manager Hints.
#include "editor/capture/X11Desktop.h"

#include "platform/TextFile.h"

#include <QPainter>

#include <xcb/composite.h>
#include <xcb/randr.h>
#include <xcb/xfixes.h>
#include <xcb/xtest.h>

namespace {

constexpr int LongestText = 15999;
constexpr int DeepestTree = 64;
constexpr uint32_t WidestShadow = 1000;

template <typename T> using TReply = std::unique_ptr<T, decltype([](T* reply) { std::free(reply); })>;

// The answer to a request, or null after an error.
#define ASK(request, ...)                                                                                              \
    TReply<request##_reply_t>(request##_reply(fLink, request(fLink __VA_OPT__(, ) __VA_ARGS__), nullptr))

QImage::Format FormatOfDepth(int depth)
{
    switch (depth) {
    case 16:
        return QImage::Format_RGB16;
    case 24:
        return QImage::Format_RGB32;
    case 32:
        return QImage::Format_ARGB32_Premultiplied;
    case 30:
        return QImage::Format_RGB30;
    }
    throw std::runtime_error("A display with so few colours can't be captured.");
}

class TX11Desktop : public TDesktop
{
public:
    explicit TX11Desktop(const char* display)
    {
        int number = 0;
        fLink = xcb_connect(display, &number);
        if (xcb_connection_has_error(fLink)) {
            xcb_disconnect(fLink);
            throw std::runtime_error("The display can't be reached.");
        }
        xcb_screen_iterator_t screens = xcb_setup_roots_iterator(xcb_get_setup(fLink));
        while (number-- > 0)
            xcb_screen_next(&screens);
        fRoot = screens.data->root;
    }
    ~TX11Desktop() override { xcb_disconnect(fLink); }

    QImage Grab(const QRect& area) override
    {
        const QRect seen = area & RectOf(fRoot);
        return Pixels(fRoot, seen.isEmpty() ? QRect(0, 0, 1, 1) : seen)
            .copy(area.translated(seen.isEmpty() ? QPoint() : -seen.topLeft()));
    }
    QPoint Pointer() override
    {
        const auto pointer = ASK(xcb_query_pointer, fRoot);
        return pointer ? QPoint(pointer->root_x, pointer->root_y) : QPoint();
    }
    void MovePointer(QPoint place) override
    {
        xcb_warp_pointer(fLink, XCB_NONE, fRoot, 0, 0, 0, 0, int16_t(place.x()), int16_t(place.y()));
        Sync();
    }
    QList<QRect> Monitors() const
    {
        QList<QRect> rects;
        const auto monitors = Has(xcb_randr_id) && ASK(xcb_randr_query_version, 1, 5)
            ? ASK(xcb_randr_get_monitors, fRoot, true)
            : nullptr;
        if (monitors)
            for (auto each = xcb_randr_get_monitors_monitors_iterator(monitors.get()); each.rem > 0;
                 xcb_randr_monitor_info_next(&each))
                rects += QRect(each.data->x, each.data->y, each.data->width, each.data->height);
        return rects;
    }
    TPointerImage PointerImage() override
    {
        const auto cursor =
            Has(xcb_xfixes_id) && ASK(xcb_xfixes_query_version, 4, 0) ? ASK(xcb_xfixes_get_cursor_image) : nullptr;
        if (!cursor)
            return {};
        const auto* bits = reinterpret_cast<const uchar*>(xcb_xfixes_get_cursor_image_cursor_image(cursor.get()));
        return { QImage(bits, cursor->width, cursor->height, QImage::Format_ARGB32_Premultiplied).copy(),
            { cursor->xhot, cursor->yhot } };
    }

    bool SeesWindows() const override { return true; }
    TWindowHandle ActiveWindow() override
    {
        TWindowHandle window = 0;
        if (const QByteArray active = Property(fRoot, "_NET_ACTIVE_WINDOW"); active.size() >= 4)
            std::memcpy(&window, active.constData(), 4);
        else if (const auto focus = ASK(xcb_get_input_focus); focus && focus->focus > XCB_INPUT_FOCUS_POINTER_ROOT)
            window = focus->focus;
        return window;
    }
    TWindowHandle WindowAt(QPoint place) override
    {
        xcb_window_t window = fRoot;
        for (int depth = 0; depth < DeepestTree; ++depth) {
            const auto inside = ASK(xcb_translate_coordinates, fRoot, window, int16_t(place.x()), int16_t(place.y()));
            if (!inside || !inside->child)
                break;
            window = inside->child;
        }
        return window;
    }
    std::optional<TWindowFacts> FactsOf(TWindowHandle window) override
    {
        const QRect client = RectOf(window);
        if (client.isEmpty())
            return {};
        const QByteArray title = Property(window, "_NET_WM_NAME");
        return TWindowFacts { BoundsOf(window), client,
            IEDecode8Bit(title.isEmpty() ? Property(window, "WM_NAME") : title).left(LongestText),
            IEDecode8Bit(Property(window, "WM_CLASS").split('\0').value(1)) };
    }
    // With a store of its own, it is asked to paint what others cover.
    QImage GrabWindow(TWindowHandle window) override
    {
        constexpr int TimeToPaint = 250;
        const xcb_window_t frame = FrameOf(window), pixmap = xcb_generate_id(fLink);
        QImage image;
        if (frame != fRoot && Has(xcb_composite_id) && ASK(xcb_composite_query_version, 0, 2)) {
            xcb_composite_redirect_window(fLink, frame, XCB_COMPOSITE_REDIRECT_AUTOMATIC);
            Sync();
            Pause(TimeToPaint);
            xcb_composite_name_window_pixmap(fLink, frame, pixmap);
            if (const auto geometry = ASK(xcb_get_geometry, frame))
                image = Pixels(
                    pixmap, { geometry->border_width, geometry->border_width, geometry->width, geometry->height });
            xcb_free_pixmap(fLink, pixmap);
            xcb_composite_unredirect_window(fLink, frame, XCB_COMPOSITE_REDIRECT_AUTOMATIC);
            Sync();
        }
        const QRect bounds = BoundsOf(window);
        return image.isNull() && !bounds.isEmpty() ? Grab(bounds)
                                                   : image.copy(bounds.translated(-RectOf(frame).topLeft()));
    }
    void Activate(TWindowHandle window) override
    {
        constexpr uint32_t ByTheUser = 2;
        xcb_client_message_event_t request = { XCB_CLIENT_MESSAGE, 32, 0, window, Atom("_NET_ACTIVE_WINDOW"), {} };
        request.data.data32[0] = ByTheUser;
        xcb_send_event(fLink, false, fRoot, XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT | XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY,
            reinterpret_cast<const char*>(&request));
        xcb_set_input_focus(fLink, XCB_INPUT_FOCUS_PARENT, window, XCB_CURRENT_TIME);
        Sync();
    }
    void Scroll(TDesktopInput input, Qt::Orientation orientation, int steps) override
    {
        // Back and forth: up, down, left, right.
        constexpr uint8_t Buttons[] = { 4, 5, 6, 7 };
        constexpr xcb_keysym_t Arrows[] = { 0xFF52, 0xFF54, 0xFF51, 0xFF53 },
                               Pages[] = { 0xFF55, 0xFF56, 0xFF51, 0xFF53 };
        const int way = (orientation == Qt::Horizontal ? 2 : 0) + (steps > 0);
        const uint8_t code = input == diWheel ? Buttons[way] : KeyOf(input == diPage ? Pages[way] : Arrows[way]);
        const uint8_t press = input == diWheel ? XCB_BUTTON_PRESS : XCB_KEY_PRESS;
        for (int i = 0; i < std::abs(steps) * 2 && code && Has(xcb_test_id); ++i)
            xcb_test_fake_input(fLink, uint8_t(press + i % 2), code, XCB_CURRENT_TIME, XCB_NONE, 0, 0, 0);
        Sync();
    }

private:
    bool Has(xcb_extension_t& extension) const
    {
        const xcb_query_extension_reply_t* facts = xcb_get_extension_data(fLink, &extension);
        return facts && facts->present;
    }
    // Waits until the server has done all, and drops its complaints about windows that have gone.
    void Sync() const
    {
        ASK(xcb_get_input_focus);
        while (xcb_generic_event_t* error = xcb_poll_for_event(fLink))
            std::free(error);
    }
    xcb_atom_t Atom(QByteArrayView name) const
    {
        const auto atom = ASK(xcb_intern_atom, false, uint16_t(name.size()), name.data());
        return atom ? atom->atom : 0;
    }
    QByteArray Property(xcb_window_t window, QByteArrayView name) const
    {
        const auto value = ASK(xcb_get_property, false, window, Atom(name), XCB_GET_PROPERTY_TYPE_ANY, 0, LongestText);
        return value ? QByteArray(static_cast<const char*>(xcb_get_property_value(value.get())),
                   xcb_get_property_value_length(value.get()))
                     : QByteArray();
    }
    QRect RectOf(xcb_window_t window) const
    {
        const auto size = ASK(xcb_get_geometry, window);
        const auto place = ASK(xcb_translate_coordinates, window, fRoot, 0, 0);
        return size && place ? QRect(place->dst_x, place->dst_y, size->width, size->height) : QRect();
    }
    // A window manager puts the windows that it has given a state into frames of its own.
    xcb_window_t FrameOf(xcb_window_t window) const
    {
        const bool isManaged = !Property(window, "WM_STATE").isEmpty();
        for (int depth = 0; isManaged && depth < DeepestTree; ++depth) {
            const auto tree = ASK(xcb_query_tree, window);
            if (!tree || tree->parent == fRoot)
                break;
            window = tree->parent;
        }
        return window;
    }
    // Windows that draw their own title bars hold their shadow too, and tell how wide it is: left, right, top, bottom.
    QRect BoundsOf(xcb_window_t window) const
    {
        const QByteArray extents = Property(window, "_GTK_FRAME_EXTENTS");
        std::array<uint32_t, 4> shadow {};
        if (extents.size() == sizeof(shadow))
            std::memcpy(shadow.data(), extents.constData(), sizeof(shadow));
        const QRect client = RectOf(window);
        const bool isSound = std::ranges::all_of(shadow, [](uint32_t width) { return width < WidestShadow; });
        const QRect seen =
            client.marginsRemoved(QMargins(int(shadow[0]), int(shadow[2]), int(shadow[1]), int(shadow[3])));
        return seen == client || !isSound || seen.isEmpty() ? RectOf(FrameOf(window)) : seen;
    }
    uint8_t KeyOf(xcb_keysym_t symbol) const
    {
        const xcb_setup_t& setup = *xcb_get_setup(fLink);
        const auto count = uint8_t(setup.max_keycode - setup.min_keycode + 1);
        if (const auto keys = ASK(xcb_get_keyboard_mapping, setup.min_keycode, count))
            for (int key = 0; key < count; ++key)
                if (xcb_get_keyboard_mapping_keysyms(keys.get())[key * keys->keysyms_per_keycode] == symbol)
                    return uint8_t(setup.min_keycode + key);
        return 0;
    }
    QImage Pixels(xcb_drawable_t source, const QRect& area) const
    {
        const auto reply = ASK(xcb_get_image, XCB_IMAGE_FORMAT_Z_PIXMAP, source, int16_t(area.x()), int16_t(area.y()),
            uint16_t(area.width()), uint16_t(area.height()), ~0u);
        if (!reply)
            return {};
        const QImage pixels(xcb_get_image_data(reply.get()), area.width(), area.height(),
            xcb_get_image_data_length(reply.get()) / area.height(), FormatOfDepth(reply->depth));
        QImage image(area.size(), QImage::Format_RGB888); // since a fourth byte may hold anything
        image.fill(Qt::white); // behind round corners
        QPainter(&image).drawImage(0, 0, pixels);
        return image.convertToFormat(QImage::Format_RGB32);
    }

    xcb_connection_t* fLink;
    xcb_window_t fRoot;
};

} // namespace

QList<QRect> X11Monitors()
{
    return TX11Desktop(nullptr).Monitors();
}

std::unique_ptr<TDesktop> MakeX11Desktop(const char* display)
{
    return std::make_unique<TX11Desktop>(display);
}
