#include "carrowby/desktop/DesktopMode.h"

#include "controls/commands/Messages.h"
#include "imaging/io/hub/IO.h"
#include "suite/wallpaper/Wallpaper.h"
#include "suite/wallpaper/WallpaperForm.h"

#include <QGuiApplication>
#include <QScreen>

namespace {

std::optional<TWallpaperChoice> ChooseWallpaper(const TCarrowbyOptions& options, QSize image, QSize screen)
{
    const std::pair<bool, TWallpaperStyle> styles[] = { { options.TiledButton, wsTiled },
        { options.CenteredButton, wsCentered }, { options.StretchedButton, wsStretched },
        { options.FittedButton, wsFitted }, { options.FilledButton, wsFilled } };
    for (const auto& [checked, style] : styles)
        if (checked)
            return TWallpaperChoice { style };
    return options.SmartButton ? SmartWallpaper(image, screen) : std::nullopt;
}

// Answers why it failed.
QString PrepareDesktopCopy(const TSlideWish& shown, QSize screen, const std::atomic<bool>& stop)
{
    const TSlide copy = PrepareSlide(
        { .Path = shown.Path, .Target = { screen, screen }, .Turn = shown.Turn, .IsForDesktop = true }, stop);
    if (copy.Picture.isNull())
        return copy.Failure;
    TIEBitmap bitmap(copy.Picture.convertToFormat(QImage::Format_RGB32));
    TZidarUdIO io(bitmap);
    return io.SaveToFile(WallpaperCopy()) ? QString() : io.Error();
}

void AddWallpaperMenu(TCommands& commands, const TShow& show)
{
    QWidget& window = commands.Window();
    TCommandNames names;
    for (const char* caption : { "&Tiled", "&Centered", "&Stretched", "&Fitted", "F&illed" }) {
        const QString mode = QString(caption).remove(u'&');
        names += mode.toLatin1() + '1';
        commands.Add({ names.last(), QObject::tr(caption), "", {}, [&window, &show, mode] {
                          GetWallpaperForm(window).Prepare(show.ShownImage(), mode);
                          GetWallpaperForm(window).show();
                      } });
    }
    commands.Add({ "ClearWallpaper1", QObject::tr("&Clear Wallpaper"), "", {}, [&window] {
                      GetWallpaperForm(window).Prepare({}, "Clear Wallpaper");
                      GetWallpaperForm(window).SetWallpaperButtonClick();
                  } });
    commands.AddMenu({ "SetWallpaper1", QObject::tr("Set &Wallpaper"), "games-config-background",
        names + TCommandNames { "", "ClearWallpaper1" }, [&show] { return show.HasImage(); } });
}

} // namespace

std::optional<TWallpaperChoice> SmartWallpaper(QSize image, QSize screen)
{
    constexpr int SmallestUntiled = 400;
    const double width = double(image.width()) / screen.width(), height = double(image.height()) / screen.height();
    const double scalingFactor = 1 / std::max(width, height);
    const bool small = std::min(image.width(), image.height()) < SmallestUntiled;
    if (scalingFactor < 2.1 || (width >= 0.9 && height <= 1))
        return TWallpaperChoice { wsCentered, !small };
    return small ? std::optional(TWallpaperChoice { wsTiled }) : std::nullopt;
}

TDesktopMode::TDesktopMode(TCommands& commands, TCarrowbyOptions& options, TShow& show)
    : fWindow(commands.Window())
    , fOptions(options)
{
    AddWallpaperMenu(commands, show);
    OnChangeOf(options.SetDesktopMode, this, [&show] { show.Stop(); });
    connect(&show, &TShow::SlideComesUp, this, &TDesktopMode::ApplyDesktopWallpaper);
}

void TDesktopMode::ApplyDesktopWallpaper(const TSlide& slide)
{
    const QScreen* primary = QGuiApplication::primaryScreen();
    const QSize screen = primary->size() * primary->devicePixelRatio();
    const std::optional<TWallpaperChoice> choice = ChooseWallpaper(fOptions, slide.Size, screen);
    if (!fOptions.SetDesktopMode || !choice)
        return;
    if (fCopying.Running()) {
        fWaiting = slide;
        return;
    }
    fCopying.Start(
        [wish = slide.Wish, fit = choice->FitToScreen, screen](TWorker& worker) {
            return fit ? PrepareDesktopCopy(wish, screen, worker.StopFlag())
                       : SaveWallpaperBitmap(wish.Path, [&worker] { return worker.Stopped(); });
        },
        [this, style = choice->Style](const QString& error) {
            const std::optional<TSlide> next = std::exchange(fWaiting, std::nullopt);
            if (!error.isEmpty())
                return ShowWarning(&fWindow, tr("Desktop Mode"), tr("Sorry, cannot save image"), error);
            WriteDesktopWallpaper(fWindow, WallpaperCopy(), style,
                [this] { fOptions.SetDesktopMode = false; }); // else each picture would bring the message
            if (next)
                ApplyDesktopWallpaper(*next);
        });
}
