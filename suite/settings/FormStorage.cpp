#include "suite/settings/FormStorage.h"

#include "platform/IniStore.h"

#include <QGuiApplication>
#include <QScreen>
#include <QWidget>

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

} // namespace

void SaveForm(const QWidget& window, TIniStore& store, const QString& section)
{
    const QRect place = window.isMaximized() || window.isFullScreen() ? window.normalGeometry() : window.geometry();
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
    if (place.width() < window.minimumSizeHint().width() || place.height() < 100) {
        window.resize(OnScreen(window.geometry()).size());
        return false;
    }
    window.setGeometry(OnScreen(place));
    return true;
}

QRect ReachablePlace(const QRect& window)
{
    return QGuiApplication::screenAt(window.center()) ? window : OnScreen(window);
}
