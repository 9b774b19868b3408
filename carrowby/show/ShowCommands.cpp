#include "carrowby/show/ShowCommands.h"

#include "carrowby/show/Show.h"
#include "controls/commands/Translate.h"

#include <QMenu>
#include <QToolBar>
#include <QToolButton>

namespace {

void AddStepCommands(TCommands& commands, TShow& show)
{
    const TCondition listed = [&show] { return show.List().Count() > 0; };
    commands.Add({
        { "StartShowAction", tr("Start Show"), "media-playback-start", { Qt::CTRL | Qt::Key_S }, [&] { show.Start(); },
            [&show, listed] { return listed() && !show.Running(); } },
        { "StopShow", tr("Stop Show"), "media-playback-stop", {}, [&] { show.Stop(); }, [&] { return show.Running(); },
            {}, Always, tr("Stop Show (Esc)") },
        { "ChangePreviousImage", tr("Previous Image"), "media-seek-backward", { Qt::Key_Left, Qt::Key_PageUp },
            [&] { show.ChangePreviousImage(); }, listed },
        { "ChangeNextImage", tr("Next Image"), "media-seek-forward", { Qt::Key_Right, Qt::Key_PageDown },
            [&] { show.ChangeNextImage(); }, listed },
        { "BackToStart1", tr("&Back to Start"), "go-first", { Qt::Key_Home }, [&] { show.BackToStart(); }, listed },
        { "Skip21", tr("Skip 1 Image"), "", {}, [&] { show.ChangePreviousImage(1); }, listed },
        { "Skip51", tr("Skip 4 Images"), "", {}, [&] { show.ChangePreviousImage(4); }, listed },
        { "Skip22", tr("Skip 1 Image"), "", {}, [&] { show.ChangeNextImage(1); }, listed },
        { "Skip52", tr("Skip 4 Images"), "", {}, [&] { show.ChangeNextImage(4); }, listed },
    });
    commands.RepeatWhileHeld({ "ChangePreviousImage", "ChangeNextImage" });
    commands.AddMenu({ "SkipPrevious", tr("Previous Image"), "media-seek-backward", { "Skip21", "Skip51" } });
    commands.AddMenu({ "SkipNext", tr("Next Image"), "media-seek-forward", { "Skip22", "Skip52" } });
    commands.AddMenu({ "Skip1", tr("Skip"), "media-skip-forward", { "SkipPrevious", "SkipNext" }, listed });
}

void AddRotateCommands(TCommands& commands, TShow& show)
{
    const TCondition turnable = [&show] { return show.Running() && show.HasImage(); };
    commands.Add({
        { "RotateZero", tr("Rotate Back to &Original"), "edit-undo", { Qt::CTRL | Qt::Key_O },
            [&show] { show.Turn(show.UsualTurn()); }, turnable },
        { "RotateCW1", tr("Rotate &CW"), "object-rotate-right", { Qt::CTRL | Qt::Key_Period },
            [&show] { show.Rotate(3); }, turnable },
        { "RotateCCW1", tr("Rotate CC&W"), "object-rotate-left", { Qt::CTRL | Qt::Key_Comma },
            [&show] { show.Rotate(1); }, turnable },
        { "RotatebyEXIFOrientation1", tr("Rotate by EXIF Orientation"), "camera-photo", { Qt::CTRL | Qt::Key_N },
            [&show] { show.Turn({ .Upright = true }); }, turnable },
    });
    commands.AddMenu({ "Rotate1", tr("&Rotate"), "transform-rotate",
        { "RotateZero", "RotateCW1", "RotateCCW1", "RotatebyEXIFOrientation1" }, turnable, Always,
        tr("Rotate CW/CCW") });
}

void AddDirectionButton(QToolBar& bar, TCommands& commands, const TShow& show, const QByteArray& name,
    const TCommandNames& skips, const QString& forward, const QString& backward)
{
    const QAction& command = commands[name];
    auto* button = new QToolButton;
    button->setIcon(command.icon());
    button->setIconSize(bar.iconSize());
    button->setToolTip(command.toolTip());
    button->setAccessibleName(command.text());
    const bool captionIsArrow = forward.contains(u'<') || forward.contains(u'>');
    button->setToolButtonStyle(captionIsArrow ? Qt::ToolButtonTextOnly : bar.toolButtonStyle());
    button->setAutoRaise(true);
    button->setFocusPolicy(Qt::NoFocus);
    button->setPopupMode(QToolButton::MenuButtonPopup);
    button->setMenu(new QMenu(button));
    commands.Fill(*button->menu(), skips + TCommandNames { "", "JumpToSpecificImage1" });
    QObject::connect(button, &QToolButton::clicked, &command, &QAction::trigger);
    QObject::connect(&command, &QAction::enabledChanged, button, &QWidget::setEnabled);

    int widest = 0;
    for (const QString& caption : { backward, forward }) {
        button->setText(caption);
        widest = std::max(widest, button->sizeHint().width());
    }
    button->setMinimumWidth(widest);
    const auto mark = [=, &show] { button->setText(show.Forward() ? forward : backward); };
    QObject::connect(&show, &TShow::Changed, button, mark);
    mark();
    bar.addWidget(button);
    button->setEnabled(command.isEnabled());
}

} // namespace

void AddOptionCommand(TCommands& commands, TCheckOption& option, const TCondition& enabled)
{
    commands.Add({ option.Name.toLatin1(), option.Caption, "", {}, [&option] { option = !option.Value(); }, enabled,
        [&option] { return option.Value(); }, Always, option.Hint,
        dynamic_cast<TRadioOption*>(&option) ? "ChangeSet" : "" });
}

void AddShowCommands(TCommands& commands, TShow& show, TCarrowbyOptions& options)
{
    AddStepCommands(commands, show);
    AddRotateCommands(commands, show);
    AddOptionCommand(commands, options.Auto);
    for (TRadioOption* order :
        { &options.TurnChangeSet, &options.RandomChangeSet, &options.ShuffleChangeSet, &options.ReverseChangeSet })
        AddOptionCommand(commands, *order);
    QObject::connect(&show, &TShow::Changed, &commands, &TCommands::UpdateSoon);
    QObject::connect(&options, &TOptionGroup::Changed, &commands, &TCommands::UpdateSoon);
}

void AddShowButtons(QToolBar& bar, TCommands& commands, const TShow& show, const QStringList& captions)
{
    bar.setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    AddDirectionButton(bar, commands, show, "ChangePreviousImage", { "Skip21", "Skip51" }, captions[0], captions[2]);
    commands.Fill(bar, { "", "StartShowAction", "StopShow", "" }); // else the arrows seem to belong to these
    AddDirectionButton(bar, commands, show, "ChangeNextImage", { "Skip22", "Skip52" }, captions[1], captions[3]);
}
