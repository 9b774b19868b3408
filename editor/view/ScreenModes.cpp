#include "editor/view/ScreenModes.h"

#include <QWidget>

TScreenModes::TScreenModes(TWorkspace& workspace, const TToolSwitch& tools, const QList<QWidget*>& bars, QWidget& panel)
    : fWorkspace(workspace)
    , fTools(tools)
    , fBars(bars)
    , fPanel(panel)
{
    const auto add = [this](const char* name, const QString& text, const QKeySequence& key, TMode mode) {
        fWorkspace.Commands().Add({ name, text, "", { key }, [this, mode] { Toggle(mode); },
            [this, mode] { return fMode == Windowed || fMode == mode; }, [this, mode] { return fMode == mode; } });
    };
    add("FullScreenwithTools1", tr("Full Screen with Tools"), Qt::CTRL | Qt::Key_F11, WithTools);
    add("FullScreenwithMenu1", tr("Full Screen with Menu"), Qt::Key_F11, WithMenu);
    workspace.Commands().AddMenu(
        { "ScreenMode1", tr("Screen Mode"), "view-fullscreen", { "FullScreenwithTools1", "FullScreenwithMenu1" } });
    connect(&tools, &TToolSwitch::Applied, this, &TScreenModes::ShowPanel);
    panel.hide();
}

void TScreenModes::Toggle(TMode mode)
{
    fMode = fMode == mode ? Windowed : mode;
    for (QWidget* bar : fBars)
        bar->setVisible(fMode != WithMenu);
    ShowPanel();
    fWorkspace.Frame().setWindowState(fMode == Windowed ? Qt::WindowMaximized : Qt::WindowFullScreen);
}

void TScreenModes::ShowPanel()
{
    fPanel.setVisible(fMode != WithMenu && fWorkspace.ActiveView() && fTools.Chosen().ShowsPanel);
}
