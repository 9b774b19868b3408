#include "editor/clipboard/ClipboardManager.h"

#include "imaging/view/Clipboard.h"

#include <QClipboard>
#include <QEventLoop>
#include <QGuiApplication>
#include <QSocketNotifier>
#include <QTimer>

#include <xcb/xcb.h>

namespace {

// A connection of its own, so that the other one can answer the manager.
class TManager
{
public:
    TManager()
        : fServer(xcb_connect(nullptr, nullptr), xcb_disconnect)
    { }

    bool IsThere() const
    {
        if (xcb_connection_has_error(fServer.get()))
            return false;
        const auto question = xcb_get_selection_owner(fServer.get(), Atom("CLIPBOARD_MANAGER"));
        const TAnswer<xcb_get_selection_owner_reply_t> answer(
            xcb_get_selection_owner_reply(fServer.get(), question, nullptr), free);
        return answer && answer->owner != XCB_NONE;
    }

    void Save(const QStringList& formats) const
    {
        xcb_connection_t* const server = fServer.get();
        const xcb_window_t window = xcb_generate_id(server);
        xcb_create_window(server, 0, window, xcb_setup_roots_iterator(xcb_get_setup(server)).data->root, 0, 0, 1, 1, 0,
            XCB_WINDOW_CLASS_INPUT_ONLY, XCB_COPY_FROM_PARENT, 0, nullptr);
        std::vector<xcb_atom_t> targets;
        for (const QString& format : formats)
            targets.push_back(Atom(format.toLatin1()));
        const xcb_atom_t list = Atom("FORMATS_TO_SAVE");
        xcb_change_property(
            server, XCB_PROP_MODE_REPLACE, window, list, XCB_ATOM_ATOM, 32, uint32_t(targets.size()), targets.data());
        xcb_convert_selection(server, window, Atom("CLIPBOARD_MANAGER"), Atom("SAVE_TARGETS"), list, XCB_CURRENT_TIME);
        xcb_flush(server);
    }

    int Handle() const { return xcb_get_file_descriptor(fServer.get()); } // has something to read when it is done

private:
    template <typename T> using TAnswer = std::unique_ptr<T, decltype(&free)>;

    xcb_atom_t Atom(const QByteArray& name) const
    {
        const auto question = xcb_intern_atom(fServer.get(), false, uint16_t(name.size()), name.constData());
        const TAnswer<xcb_intern_atom_reply_t> answer(xcb_intern_atom_reply(fServer.get(), question, nullptr), free);
        return answer ? answer->atom : xcb_atom_t(XCB_NONE);
    }

    const std::unique_ptr<xcb_connection_t, decltype(&xcb_disconnect)> fServer;
};

} // namespace

void HandToClipboardManager()
{
    constexpr int Patience = 10'000, UntilItIsTheOwner = 500; // milliseconds
    const QClipboard& clipboard = *QGuiApplication::clipboard();
    if (QGuiApplication::platformName() != "xcb" || !clipboard.ownsClipboard())
        return;
    const auto* const data = dynamic_cast<const TIELazyMimeData*>(clipboard.mimeData());
    const TManager manager;
    if (!data || !manager.IsThere())
        return;
    const auto wait = [](auto* sender, auto signal, int most) {
        QEventLoop loop;
        QObject::connect(sender, signal, &loop, &QEventLoop::quit);
        QTimer::singleShot(most, &loop, &QEventLoop::quit);
        loop.exec(QEventLoop::ExcludeUserInputEvents);
    };
    manager.Save(data->FormatsToKeep());
    QSocketNotifier answer(manager.Handle(), QSocketNotifier::Read);
    wait(&answer, &QSocketNotifier::activated, Patience);
    if (clipboard.ownsClipboard())
        wait(&clipboard, &QClipboard::dataChanged, UntilItIsTheOwner);
}
