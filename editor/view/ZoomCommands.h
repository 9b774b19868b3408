// "ZoomIn1", "ZoomOut1", "FitonScreen1", "ActualPixels1", the menu of levels "Zoom1", and the tools "HandButton" and
// "ZoomButton".
#pragma once

#include "editor/tools/ToolSwitch.h"

class QKeyEvent;

class TEditorZoomCommands : public QObject
{
    Q_OBJECT
public:
    explicit TEditorZoomCommands(TEditorFrame& frame); // the frame owns it

private:
    TCommandNames AddLevels();
    void SetZoom(double percent);
    void Step(double factor);
    void FitonScreen1Click();
    void ViewKeyPress(const TZidarUdView& view, QKeyEvent& event);

    TEditorFrame& fFrame;
};
