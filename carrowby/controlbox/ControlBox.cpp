#include "carrowby/controlbox/ControlBox.h"

#include "carrowby/show/Show.h"
#include "carrowby/show/ShowCommands.h"
#include "controls/commands/InnerLoop.h"
#include "controls/commands/Messages.h"
#include "controls/commands/StatusPanel.h"
#include "platform/PlainDigits.h"

#include <QInputDialog>
#include <QMenu>
#include <QScreen>
#include <QToolBar>
#include <QToolButton>
#include <QVBoxLayout>

TControlBoxForm::TControlBoxForm(TCommands& commands, TCarrowbyOptions& options, const TShow& show)
    : QWidget(&commands.Window(), Qt::Tool | Qt::WindowStaysOnTopHint)
    , fOptions(options)
    , fStatus(new TStatusPanel)
{
    setObjectName("ControlBoxForm");
    setWindowTitle(tr("Control Box"));
    AddMoreMenu(commands, show);
    QToolBar* bar = MakeToolBar("ControlBoxBar", windowTitle());
    AddShowButtons(*bar, commands, show, { "<<", ">> *", "* <<", ">>" });
    commands.Fill(*bar, { "ControlBoxMenu" });
    commands.SetPopupMenu(*this, "ControlBoxMenu");
    addAction({}, Qt::CTRL | Qt::Key_Down, &commands.Button(*bar, "ControlBoxMenu"), &QToolButton::showMenu);

    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(3, 3, 3, 3);
    layout->setSpacing(0);
    layout->setSizeConstraint(QLayout::SetFixedSize);
    layout->addWidget(bar);
    layout->addWidget(fStatus);
    fStatus->setMinimumWidth(460);
}

void TControlBoxForm::AddMoreMenu(TCommands& commands, const TShow& show)
{
    QAction& pause = commands.Add({ "ShowtheNextImageAfter1", {}, "", {}, [this] { ShowtheNextImageAfter1Click(); } });
    fOptions.Watch(&pause, [this, &pause] {
        pause.setText(tr("Show The Next Image After: %1 %2")
                          .arg(QString::number(fOptions.ShowPause), MenuText(fOptions.TimeButton)));
    });
    commands.AddMenu({ "ImageChangeSettings1", tr("Image Change Settings"), "",
        { "Auto", "", "TurnChangeSet", "RandomChangeSet", "ShuffleChangeSet", "ReverseChangeSet", "",
            "ShowtheNextImageAfter1" } });
    commands.AddMenu({ "Browse1", tr("Browse"), "folder-open",
        { "SubFolders", "SelectFolder", "ReloadFolders", "AppendToCurrentFolders" },
        [&show] { return !show.Running(); } });
    commands.AddMenu(
        { "CustomShow1", tr("Custom Show"), "view-media-playlist", { "LoadCustomShow1", "ClearCustomShow1" } });
    commands.AddMenu({ "ControlBoxMenu", tr("More"), "application-menu",
        { "ImageChangeSettings1", "", "MarkImage1", "Rotate1", "", "Browse1", "CustomShow1", "BackToStart1", "",
            "BorderOnlyView", "FullScreenView", "NormalView", "ZoomView", "GoTo1", "Cursor1", "Desktop1", "",
            "Exit1" } });
}

void TControlBoxForm::Toggle()
{
    if (!testAttribute(Qt::WA_Moved)) {
        adjustSize();
        move(parentWidget()->frameGeometry().center() - rect().center());
    }
    setVisible(!isVisible());
    (isVisible() ? this : parentWidget())->activateWindow();
}

void TControlBoxForm::SetStatus(const QString& text, const QString& hint)
{
    fStatus->SetText(text);
    setToolTip(PlainToolTip(hint));
}

void TControlBoxForm::ShowtheNextImageAfter1Click()
{
    if (QString text; InputBoxAboveControlBox(tr("Show the Next Image After"), tr("(default 5):"), text))
        fOptions.ShowPause = text.isEmpty() ? fOptions.ShowPause.Default : InPlainDigits(text).toInt();
}

bool TControlBoxForm::InputBoxAboveControlBox(const QString& caption, const QString& prompt, QString& text)
{
    constexpr int Gap = 20, TitleBar = 30;
    QInputDialog box(this);
    box.setWindowTitle(caption);
    box.setLabelText(prompt);
    box.setTextValue(text);
    box.resize(box.sizeHint().expandedTo({ 315, 0 }));
    box.move(x() + (width() - box.width()) / 2,
        std::max(y() - box.height() - TitleBar - Gap, screen()->availableGeometry().top()));
    if (WaitForAnswer(box) != QDialog::Accepted)
        return false;
    text = box.textValue();
    return true;
}
