#include "editor/tools/ToolSwitch.h"

#include "controls/commands/Messages.h"
#include "controls/imageview/ImageView.h"

#include <QScopedValueRollback>
#include <QToolBar>
#include <QToolButton>

TToolSwitch::TToolSwitch(TWorkspace& workspace)
    : fWorkspace(workspace)
{
    connect(&workspace, &TWorkspace::ActiveChange, this,
        [this] { RunGuarded(&fWorkspace.Frame(), Chosen().Text, [this] { Apply(); }); });
}

void TToolSwitch::Add(const TEditorTool& tool)
{
    fTools.emplace(tool.Name, tool);
    fWorkspace.Commands().Add({ .Name = tool.Name,
        .Text = tool.Text,
        .Icon = tool.Icon,
        .Run = [this, name = tool.Name] { Choose(name); },
        .Enabled = fWorkspace.HasDocument(),
        .Checked = [this, name = tool.Name] { return IsChosen(name); },
        .Hint = tool.Hint });
}

void TToolSwitch::Fill(QToolBar& bar, const TCommandNames& names) const
{
    TCommands& commands = fWorkspace.Commands();
    commands.Fill(bar, names);
    for (const auto& [name, tool] : fTools)
        if (!tool.Menu.isEmpty() && names.contains(name))
            commands.SetPopupMenu(commands.Button(bar, name), tool.Menu);
}

void TToolSwitch::Choose(const QByteArray& name)
{
    if (fUpdating)
        return;
    fChosen = fTools.at(name).Name;
    Apply();
}

void TToolSwitch::Apply()
{
    if (fUpdating)
        return;
    if (TZidarUdView* view = fWorkspace.ActiveView()) {
        const QScopedValueRollback updating(fUpdating, true);
        view->CancelTool();
        view->setContextMenuPolicy(Chosen().PopsUp ? Qt::CustomContextMenu : Qt::PreventContextMenu);
        Chosen().Apply(*view);
    }
    fWorkspace.Commands().UpdateSoon();
    Q_EMIT Applied();
}
