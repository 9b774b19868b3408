#include "editor/view/ScreenModes.h"

#include <QMainWindow>
#include <QStatusBar>
#include <QToolBar>

TScreenModes::TScreenModes(TEditorFrame& frame)
    : QObject(&frame)
    , fFrame(frame)
{
    const auto add = [this](const char* name, const QString& text, const QKeySequence& key, TMode mode) {
        fFrame.Commands().Add({ name, text, "", { key }, [this, mode] { Toggle(mode); },
            [this, mode] { return fMode == Windowed || fMode == mode; }, [this, mode] { return fMode == mode; } });
    };
    add("FullScreenwithTools1", tr("Full Screen with Tools"), Qt::CTRL | Qt::Key_F11, WithTools);
    add("FullScreenwithMenu1", tr("Full Screen with Menu"), Qt::Key_F11, WithMenu);
    frame.Commands().AddMenu(
        { "ScreenMode1", tr("Screen Mode"), "view-fullscreen", { "FullScreenwithTools1", "FullScreenwithMenu1" } });
}

void TScreenModes::Toggle(TMode mode)
{
    fMode = fMode == mode ? Windowed : mode;
    for (QWidget* bar : fFrame.ToolBars() + QList<QWidget*> { fFrame.Window().statusBar() })
        bar->setVisible(fMode != WithMenu);
    TToolSwitch::Of(fFrame).AllowPanel(fMode != WithMenu);
    fFrame.Window().setWindowState(fMode == Windowed ? Qt::WindowMaximized : Qt::WindowFullScreen);
}
