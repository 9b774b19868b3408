#include "carrowby/main/SettingsPages.h"

#include "carrowby/options/Controls.h"
#include "carrowby/options/Options.h"
#include "carrowby/player/TransitionPlayer.h"
#include "carrowby/show/Overlay.h"
#include "carrowby/window/Monitors.h"
#include "controls/commands/Messages.h"
#include "controls/dialogs/files/ImageFileDialogs.h"
#include "controls/widgets/ColorButton.h"

#include <QComboBox>
#include <QGridLayout>
#include <QGuiApplication>
#include <QLabel>
#include <QPushButton>
#include <QSpinBox>

namespace {

template <typename... TOptions> TWidgets ControlsOf(TOptions&... options)
{
    return { MakeControl(options)... };
}

QWidget* NeedsTwoMonitors(QWidget* control)
{
    const auto follow = [control] { control->setEnabled(MonitorCount() > 1); };
    QObject::connect(qGuiApp, &QGuiApplication::screenAdded, control, follow);
    QObject::connect(qGuiApp, &QGuiApplication::screenRemoved, control, follow, Qt::QueuedConnection);
    follow();
    return control;
}

QWidget* MakeStyleBox(TNumberOption& style)
{
    QSpinBox* box = MakeControl(style);
    auto* name = new QLabel;
    style.Watch(box, [box, name, &style] {
        name->setText(TTransitionPlayer::GetStyleNames().value(style - 1, QObject::tr("Custom")));
        box->setToolTip(name->text());
    });
    name->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    name->setMinimumWidth(320);
    return MakeRow({ new QLabel(style.Caption), box, name });
}

QWidget* MakeBackgroundRow(TCarrowbyOptions& o)
{
    QWidget* use = MakeControl(o.UseBackground);
    o.BackgroundPicture.Watch(use, [use, &o] { use->setToolTip(PlainToolTip(o.BackgroundPicture)); });
    QWidget* browse = MakeButton("BrowseBackground", QObject::tr("Browse"), [use, &o] {
        const QString patterns = "*.cur;*.pcx;*.ani;*.gif;*.png;*.jpg;*.jpeg;*.bmp;*.tif;*.tiff;*.ico;*.emf;*.wmf";
        TOpenZidarUdDialog dialog;
        dialog.Filter = QObject::tr("All (%1)|%1").arg(patterns);
        if (dialog.Execute(use->window()))
            o.BackgroundPicture = dialog.FileName;
    });
    browse->setToolTip(QObject::tr("Browse Folder what Contains Images"));
    return MakeRow({ use, EnabledWhile(MakeRow({ MakeControl(o.BackgroundMode), browse }), o, [&o] {
                        return o.UseBackground.Value();
                    }) });
}

} // namespace

QWidget* MakeChangePage(TCarrowbyOptions& o)
{
    return MakeSettingsPage({
        MakeColumn({ MakeControl(o.Auto), MakeRow({ Labelled(o.ShowPause), MakeTimeButton(o.TimeButton) }),
            MakeRow(ControlsOf(o.TurnChangeSet, o.RandomChangeSet, o.ShuffleChangeSet, o.ReverseChangeSet)) }),
        MakeColumn({ EnabledWhile(MakeControl(o.NonStop), o, [&o] { return !o.RandomChangeSet; }),
            MakeControl(o.AllowDirectionChange), MakeControl(o.ClearOldImage) }),
        MakeColumn({ EnabledWhile(MakeControl(o.AutoFitSmallImage), o, [&o] { return !o.AutoFillSmallImage; }),
            EnabledWhile(MakeControl(o.AutoFillSmallImage), o, [&o] { return !o.AutoFitSmallImage; }),
            NeedsTwoMonitors(MakeControl(o.ResizeImagetoFullScreen)) }),
    });
}

QWidget* MakeTransitionPage(TCarrowbyOptions& o)
{
    return MakeSwitchedPage(o.SetTransitionMode, QObject::tr("Lets one picture pass into the next"),
        MakeColumn({ MakeRow(ControlsOf(o.TurnStyle, o.RandomStyle, o.ManualStyle, o.CustomStyle)),
            MakeStyleBox(o.Style),
            MakeRow(
                { Labelled(o.Step), Labelled(o.Delay), MakeControl(o.ExactTiming), MakeControl(o.ReverseStyle) }) }));
}

QWidget* MakeLayoutPage(TCarrowbyOptions& o)
{
    return MakeSettingsPage({ MakeColumn({
        MakeRow({ Labelled(o.BackgroundColor),
            MakeRow(ControlsOf(o.UseManualColor, o.UseAverageColor, o.UseDominantColor)) }),
        MakeRow({ Labelled(o.FrameColor), Labelled(o.FrameWidth) }),
        MakeBackgroundRow(o),
    }) });
}

QWidget* MakeRotatePage(TCarrowbyOptions& o)
{
    auto* panel = new QWidget;
    auto* grid = new QGridLayout(panel);
    grid->setContentsMargins({});
    grid->setVerticalSpacing(4);
    grid->setHorizontalSpacing(16);
    grid->addWidget(MakeControl(o.RotatebyEXIFOrientation), 0, 0);
    grid->addWidget(MakeControl(o.RotatePortraitLandscape), 1, 0);
    grid->addWidget(MakeRow({ Labelled(o.RotatePortraitBy), Labelled(o.RotateLandscapeBy) }), 1, 1);
    grid->addWidget(NeedsTwoMonitors(MakeControl(o.AutoMonitorSwitch)), 2, 0);
    grid->addWidget(
        NeedsTwoMonitors(MakeRow({ Labelled(o.AutoMonitorSwitchMonitor1), Labelled(o.AutoMonitorSwitchMonitor2) })), 2,
        1);
    grid->setRowStretch(3, 1);
    return MakeSwitchedPage(o.SetAutoRotate, QObject::tr("Turns photos upright"), panel);
}

QWidget* MakeImageInfoPage(TCarrowbyOptions& o)
{
    return MakeSwitchedPage(o.SetImageInfo, QObject::tr("Writes names, dates or other data onto the pictures"),
        MakeColumn({ MakeRow({ Labelled(o.FontSize), MakeControl(o.ImageInfoPosition), Labelled(o.FontColor),
                         MakeControl(o.FontTransparent) }),
            Labelled(o.ImageInfoMask.Caption, MakeMaskEditor(o)) }));
}

QWidget* MakeDesktopModePage(TCarrowbyOptions& o)
{
    return MakeSwitchedPage(o.SetDesktopMode, QObject::tr("Makes each picture the wallpaper too"),
        MakeColumn({ MakeRow(ControlsOf(
            o.TiledButton, o.CenteredButton, o.StretchedButton, o.FittedButton, o.FilledButton, o.SmartButton)) }));
}

QWidget* MakeOptionsPage(TCarrowbyOptions& o, QWidget& window)
{
    const auto framed = [&o] { return !o.LaunchInBorderOnlyView; };
    const auto closeProgram = [&window] { QMetaObject::invokeMethod(&window, &QWidget::close, Qt::QueuedConnection); };
    return MakeSettingsPage({
        MakeColumn({ EnabledWhile(MakeControl(o.LaunchAsMaximized), o, framed),
            EnabledWhile(MakeControl(o.LaunchInFullScreenView), o, framed),
            EnabledWhile(MakeControl(o.LaunchInBorderOnlyView), o,
                [&o] { return !o.LaunchAsMaximized && !o.LaunchInFullScreenView; }),
            MakeControl(o.ShowTrayIcon) }),
        MakeColumn(
            ControlsOf(o.AutoStartShow, o.StartfromLastImage, o.AutoRunwhenWindowsStarts, o.StopCarrowbyIfInActive)),
        MakeColumn(ControlsOf(o.HideCursorInFullScreenView, o.HideDesktopInFullScreenView, o.SuppressNoImagesFound,
            o.SuppressImageLoadingWarnings)),
        MakeColumn({ MakeControl(o.UseColorManagementSystem), Labelled(o.MouseInteractForZoomView),
            Labelled(o.StyleComboBox.Caption, MakeControl(o.StyleComboBox, closeProgram)) }),
    });
}
