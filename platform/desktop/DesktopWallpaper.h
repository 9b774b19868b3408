// The picture on the desktop: set by the means of the desktops that have their own, else through the portal, which
// knows no styles.
#pragma once

#include <QString>

#include <functional>

class QObject;

enum TWallpaperStyle : uint8_t { wsTiled = 0, wsCentered = 1, wsStretched = 2, wsFitted = 6, wsFilled = 10 };

// An empty path takes the picture away. `failed` may run later, as long as `context` lives.
void ApplyDesktopWallpaper(
    const QString& path, TWallpaperStyle style, QObject* context, const std::function<void()>& failed);
