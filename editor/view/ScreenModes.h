// The menu "ScreenMode1" with the two full-screen modes, and with it which bars and panels the frame shows.
#pragma once

#include "editor/tools/ToolSwitch.h"

class TScreenModes : public QObject
{
    Q_OBJECT
public:
    explicit TScreenModes(TEditorFrame& frame); // the frame owns it

private:
    enum TMode : uint8_t { Windowed, WithTools, WithMenu };

    void Toggle(TMode mode);

    TEditorFrame& fFrame;
    TMode fMode = Windowed;
};
