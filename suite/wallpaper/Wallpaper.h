// The desktop shows a copy of the picture, so that the file itself may move or change.
#pragma once

#include "platform/desktop/DesktopWallpaper.h"

class QWidget;

QString WallpaperCopy(); // its path

// Makes the copy, upright. After a failure the older one is as it was. Answers why it failed; from any thread.
[[nodiscard]] QString SaveWallpaperBitmap(const QString& picture, const std::function<bool()>& stopped = {});

// Keeps the values and gives them to the desktop; when that doesn't take them it calls `refused` and tells the user. An
// empty path: none.
void WriteDesktopWallpaper(
    QWidget& window, const QString& path, TWallpaperStyle style, const std::function<void()>& refused = {});
