#include "carrowby/show/PlayerOptions.h"

#include "carrowby/options/Options.h"
#include "carrowby/player/TransitionPlayer.h"
#include "controls/commands/Messages.h"
#include "controls/widgets/ColorButton.h"
#include "imaging/io/hub/IO.h"

namespace {

QColor BlackByDefault(int32_t color)
{
    return color == clDefault ? QColor(Qt::black) : ShownColor(color);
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
    io.Params().SetEnableAdjustOrientation(true);
    if (io.LoadFromFile(path, true))
        return player.SetBgPicture(io.IEBitmap()->ToQImage().copy());
    QTimer::singleShot(0, &player, [&player, reason = io.Error()] {
        ShowWarning(player.window(), QObject::tr("Background"),
            QObject::tr("The background picture could not be loaded."), reason);
    });
}

} // namespace

void ApplyPlayerOptions(TTransitionPlayer& player, const TCarrowbyOptions& options, const TShowSettings& settings)
{
    player.SetStyle(options.SetTransitionMode ? settings.Style : TTransitionPlayer::CustomStyle);
    player.SetStep(settings.Step);
    player.SetDelay(settings.Delay);
    player.SetExactTiming(options.ExactTiming);
    player.SetReverse(options.ReverseStyle);
    player.SetOverDraw(!options.ClearOldImage);
    player.SetColor(BlackByDefault(settings.BackgroundColor));
    player.SetFrameColor(BlackByDefault(settings.FrameColor));
    player.SetFrameWidth(settings.FrameWidth);
    player.SetBgMode(BackgroundModeOf(options));
}

void BindBackground(TTransitionPlayer& player, const TCarrowbyOptions& options)
{
    options.UseBackground.Watch(&player, [&] { LoadBackground(player, options); });
    OnChangeOf(options.BackgroundPicture, &player, [&] { LoadBackground(player, options); });
}
