#include "suite/wallpaper/Wallpaper.h"

#include "controls/commands/Messages.h"
#include "imaging/io/hub/IO.h"
#include "platform/IniStore.h"
#include "platform/SettingsFolders.h"

#include <QWidget>

QString WallpaperCopy()
{
    return LocalFolder() + "/Viewer.bmp";
}

QString SaveWallpaperBitmap(const QString& picture, const std::function<bool()>& stopped)
{
    TZidarUdIO io;
    io.OnProgress = [&](int) {
        if (stopped && stopped())
            io.Abort();
    };
    io.Params().SetEnableAdjustOrientation(true); // the copy can't say how it is to be turned
    io.AutoAdjustDPI = true;
    if (io.LoadFromFile(picture) && io.SaveToFile(WallpaperCopy()))
        return {};
    return io.Error().isEmpty() ? QObject::tr("The picture could not be read.") : io.Error();
}

void WriteDesktopWallpaper(
    QWidget& window, const QString& path, TWallpaperStyle style, const std::function<void()>& refused)
{
    constexpr char16_t Key[] = u"HKEY_CURRENT_USER\\Control Panel\\Desktop";
    if (path.isEmpty() && IsPortable())
        QFile::remove(WallpaperCopy()); // only one in use stays on the machine
    TIniStore& registry = Registry();
    registry.WriteString(Key, u"Wallpaper", path);
    registry.WriteInteger(Key, u"TileWallpaper", style == wsTiled ? 1 : 0);
    registry.WriteInteger(Key, u"WallpaperStyle", style == wsCentered ? 0 : int(style));
    ApplyDesktopWallpaper(path, style, &window, [&window, path, refused] {
        if (refused)
            refused();
        ShowWarning(&window, QObject::tr("Set Wallpaper"),
            QObject::tr("This desktop doesn't let programs set its wallpaper."),
            path.isEmpty() ? path : QObject::tr("You can choose the picture in its settings:\n%1").arg(path));
    });
}
