#include "carrowby/show/PlayerOptions.h"

#include "carrowby/options/Options.h"
#include "carrowby/player/TransitionPlayer.h"
#include "controls/commands/Messages.h"
#include "imaging/io/hub/IO.h"

namespace {

QColor BlackByDefault(const TColorOption& option)
{
    return option == clDefault ? QColor(Qt::black) : option.Color();
}

TBackgroundMode BackgroundModeOf(const TCarrowbyOptions& options)
{
    constexpr TBackgroundMode Modes[] = { bmCentered, bmStretched, bmTiled };
    return options.UseBackground ? Modes[options.BackgroundMode] : bmNone;
}

void LoadBackground(TTransitionPlayer& player, const TCarrowbyOptions& options)
{
    const QString path = options.BackgroundPicture;
    player.SetBgPicture({});
    if (!options.UseBackground || path.isEmpty() || path == options.NoBackground)
        return;
    TZidarUdIO io;
    if (io.LoadFromFile(path, true))
        return player.SetBgPicture(io.IEBitmap()->ToQImage().copy());
    QTimer::singleShot(0, &player, [&player, reason = io.Error()] {
        ShowWarning(player.window(), QObject::tr("Background"),
            QObject::tr("The background picture could not be loaded."), reason);
    });
}

} // namespace

void BindPlayer(TTransitionPlayer& player, const TCarrowbyOptions& options)
{
    player.SetCenter(true);
    player.SetProportional(true);
    options.Watch(&player, [&] {
        player.SetStyle(options.Style);
        player.SetStep(options.Step);
        player.SetDelay(options.Delay);
        player.SetExactTiming(options.ExactTiming);
        player.SetReverse(options.ReverseStyle);
        player.SetOverDraw(!options.ClearOldImage);
        player.SetColor(BlackByDefault(options.BackgroundColor));
        player.SetFrameColor(BlackByDefault(options.FrameColor));
        player.SetFrameWidth(options.FrameWidth);
        player.SetBgMode(BackgroundModeOf(options));
    });
    options.UseBackground.Watch(&player, [&] { LoadBackground(player, options); });
    OnChangeOf(options.BackgroundPicture, &player, [&] { LoadBackground(player, options); });
}
