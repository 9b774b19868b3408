// The menu "ScreenMode1" with the two full-screen modes, and with it which bars and panels the frame shows.
#pragma once

#include "editor/tools/ToolSwitch.h"

class TScreenModes : public QObject
{
    Q_OBJECT
public:
    // `bars` give way in "Full Screen with Menu". So does `panel`, which besides shows only for tools that want it.
    TScreenModes(TWorkspace& workspace, const TToolSwitch& tools, const QList<QWidget*>& bars, QWidget& panel);

private:
    enum TMode : uint8_t { Windowed, WithTools, WithMenu };

    void Toggle(TMode mode);
    void ShowPanel();

    TWorkspace& fWorkspace;
    const TToolSwitch& fTools;
    QList<QWidget*> fBars;
    QWidget& fPanel;
    TMode fMode = Windowed;
};
