#include "editor/tools/ToolSwitch.h"

#include "controls/commands/Messages.h"

#include <QMainWindow>
#include <QScopedValueRollback>
#include <QToolBar>
#include <QToolButton>

TToolSwitch::TToolSwitch(TEditorFrame& frame)
    : QObject(&frame)
    , fFrame(frame)
{
    connect(&frame, &TEditorFrame::DocumentActivated, this,
        [this] { RunGuarded(&fFrame.Window(), Chosen().Text, [this] { Apply(); }); });
}

TToolSwitch& TToolSwitch::Of(TEditorFrame& frame)
{
    auto* const known = frame.findChild<TToolSwitch*>({}, Qt::FindDirectChildrenOnly);
    return known ? *known : *new TToolSwitch(frame);
}

void TToolSwitch::Add(const TEditorTool& tool)
{
    fTools.emplace(tool.Name, tool);
    fFrame.Commands().Add({ .Name = tool.Name,
        .Text = tool.Text,
        .Icon = tool.Icon,
        .Run = [this, name = tool.Name] { Choose(name); },
        .Enabled = fFrame.HasDocument,
        .Checked = [this, name = tool.Name] { return IsChosen(name); },
        .Hint = tool.Hint });
}

void TToolSwitch::AttachMenus() const
{
    TCommands& commands = fFrame.Commands();
    for (const auto& [name, tool] : fTools)
        for (QToolBar* bar : { &fFrame.LeftToolBar(), &fFrame.LayerToolBar() })
            if (!tool.Menu.isEmpty() && bar->actions().contains(&commands[name]))
                commands.SetPopupMenu(commands.Button(*bar, name), tool.Menu);
}

void TToolSwitch::AllowPanel(bool allowed)
{
    fAllowsPanel = allowed;
    ShowPanel();
}

void TToolSwitch::ShowPanel()
{
    if (fPanel)
        fPanel->setVisible(fAllowsPanel && fFrame.HasDocument() && Chosen().ShowsPanel);
}

void TToolSwitch::Choose(const QByteArray& name)
{
    if (fUpdating)
        return;
    fChosen = fTools.at(name).Name;
    if (Chosen().Begin && fFrame.HasDocument()) {
        const QScopedValueRollback updating(fUpdating, true);
        fFrame.Document().EndEditing();
        Chosen().Begin(fFrame.View());
    }
    Apply();
}

void TToolSwitch::ShowLayers()
{
    if (!Chosen().ShowsPanel)
        Choose(SelectLayersButton);
}

void TToolSwitch::Apply()
{
    if (fUpdating)
        return;
    if (TZidarUdView* view = fFrame.ActiveView()) {
        const QScopedValueRollback updating(fUpdating, true);
        fFrame.Document().EndEditing();
        view->setContextMenuPolicy(Chosen().PopsUp ? Qt::CustomContextMenu : Qt::PreventContextMenu);
        Chosen().Apply(*view);
    }
    ShowPanel();
    fFrame.Commands().UpdateSoon();
    Q_EMIT Applied();
}
