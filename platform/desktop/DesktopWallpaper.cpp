#include "platform/desktop/DesktopWallpaper.h"

#include "platform/desktop/Portal.h"
#include "platform/desktop/Processes.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusUnixFileDescriptor>
#include <QFile>
#include <QUrl>

namespace {

struct TStyleNames
{
    TWallpaperStyle Style;
    const char* Gnome;
    int Plasma, Xfce;
};
constexpr TStyleNames Styles[] = { { wsTiled, "wallpaper", 3, 2 }, { wsCentered, "centered", 6, 1 },
    { wsStretched, "stretched", 0, 3 }, { wsFitted, "scaled", 1, 4 }, { wsFilled, "zoom", 2, 5 } };

// Holds no quote and no backslash, so it can stand in a quoted text of any of the desktops.
QString AddressOf(const QString& path)
{
    return path.isEmpty() ? path : "file://" + QString::fromLatin1(QUrl::toPercentEncoding(path, "/"));
}

// For GNOME and those that began as it
bool SetByGsettings(
    const char* schema, const char* key, QString picture, const TStyleNames& style, const char* noPicture = "none")
{
    const auto set = [schema](const char* name, const QString& value) {
        return RunTool("gsettings", { "set", schema, name, '\'' + value + '\'' }).has_value();
    };
    picture.replace('\\', "\\\\").replace('\'', "\\'");
    return set("picture-options", picture.isEmpty() ? noPicture : style.Gnome) && set(key, picture);
}

bool SetOnGnome(const QString& path, const TStyleNames& style)
{
    constexpr char Schema[] = "org.gnome.desktop.background";
    if (!SetByGsettings(Schema, "picture-uri", AddressOf(path), style))
        return false;
    SetByGsettings(Schema, "picture-uri-dark", AddressOf(path), style); // older versions don't have it
    return true;
}

bool SetOnCinnamon(const QString& path, const TStyleNames& style)
{
    return SetByGsettings("org.cinnamon.desktop.background", "picture-uri", AddressOf(path), style);
}

bool SetOnMate(const QString& path, const TStyleNames& style)
{
    return SetByGsettings("org.mate.background", "picture-filename", path, style, style.Gnome); // it has no "none"
}

// Plasma and Xfce don't read a file again whose name they have already, so they get none first.
bool SetOnPlasma(const QString& path, const TStyleNames& style)
{
    constexpr int Patience = 5000; // milliseconds
    const auto set = [&](const QString& address) {
        QDBusMessage message = QDBusMessage::createMethodCall(
            "org.kde.plasmashell", "/PlasmaShell", "org.kde.PlasmaShell", "evaluateScript");
        message << QStringLiteral("desktops().forEach(function(d) { d.wallpaperPlugin = '%1';"
                                  " d.currentConfigGroup = ['Wallpaper', 'org.kde.image', 'General'];"
                                  " d.writeConfig('FillMode', %2); d.writeConfig('Image', '%3'); })")
                       .arg(path.isEmpty() ? "org.kde.color" : "org.kde.image", QString::number(style.Plasma), address);
        return QDBusConnection::sessionBus().call(message, QDBus::Block, Patience).type() == QDBusMessage::ReplyMessage;
    };
    return set({}) && set(AddressOf(path));
}

bool SetOnXfce(const QString& path, const TStyleNames& style)
{
    const auto set = [](const QString& property, const char* type, const QString& value) {
        return RunTool("xfconf-query", { "-c", "xfce4-desktop", "-p", property, "-n", "-t", type, "-s", value })
            .has_value();
    };
    bool any = false;
    for (const QString& image : RunTool("xfconf-query", { "-c", "xfce4-desktop", "-l" }).value_or("").split('\n')) {
        if (!image.endsWith("/last-image")) // one for each monitor and workspace
            continue;
        const QString place = image.section('/', 0, -2);
        if (!set(place + "/image-style", "int", QString::number(path.isEmpty() ? 0 : style.Xfce))
            || !set(image, "string", "") || !set(image, "string", path))
            return false;
        any = true;
    }
    return any;
}

bool SetByOwnMeans(const QString& path, TWallpaperStyle style)
{
    constexpr std::pair<const char*, bool (*)(const QString&, const TStyleNames&)> Desktops[] = {
        { "GNOME", SetOnGnome }, { "Unity", SetOnGnome }, { "X-Cinnamon", SetOnCinnamon }, { "MATE", SetOnMate },
        { "KDE", SetOnPlasma }, { "XFCE", SetOnXfce }
    };
    const QStringList running = qEnvironmentVariable("XDG_CURRENT_DESKTOP").split(':');
    for (const auto& [desktop, set] : Desktops)
        if (running.contains(QLatin1String(desktop), Qt::CaseInsensitive))
            for (const TStyleNames& names : Styles)
                if (names.Style == style)
                    return set(path, names);
    return false;
}

} // namespace

void ApplyDesktopWallpaper(
    const QString& path, TWallpaperStyle style, QObject* context, const std::function<void()>& failed)
{
    if (SetByOwnMeans(path, style))
        return;
    if (QFile file(path); !path.isEmpty() && file.open(QIODevice::ReadOnly))
        AskPortal("Wallpaper", "SetWallpaperFile", { QVariant::fromValue(QDBusUnixFileDescriptor(file.handle())) },
            { { "set-on", "background" } }, context, failed);
    else
        failed();
}
