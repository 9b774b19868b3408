// The shown pictures as the wallpaper: each of a show, or one by the menu "SetWallpaper1".
#pragma once

#include "carrowby/show/Show.h"
#include "controls/commands/Commands.h"
#include "platform/desktop/DesktopWallpaper.h"

struct TWallpaperChoice
{
    TWallpaperStyle Style;
    bool FitToScreen = false; // else the picture keeps its size

    bool operator==(const TWallpaperChoice&) const = default;
};

std::optional<TWallpaperChoice> SmartWallpaper(QSize image, QSize screen); // none: the wallpaper stays

class TDesktopMode : public QObject
{
    Q_OBJECT
public:
    TDesktopMode(TCommands& commands, TCarrowbyOptions& options, TShow& show);

private:
    void ApplyDesktopWallpaper(const TSlide& slide);

    QWidget& fWindow;
    TCarrowbyOptions& fOptions;
    TBackgroundWork fCopying;
    std::optional<TSlide> fWaiting; // came up while the one before was being copied
};
