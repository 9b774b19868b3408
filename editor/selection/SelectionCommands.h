// The menu "Select1", the selection tools, "DeselectButton", and for the context menu "SelectAll1", "Deselect1" and
// "InvertSelection1".
#pragma once

#include "editor/selection/SelectionRatio.h"
#include "editor/tools/ToolSwitch.h"

class QKeyEvent;
class TCustomSelectedAreaForm1;

class TSelectionCommands : public QObject
{
    Q_OBJECT
public:
    TSelectionCommands(TWorkspace& workspace, TToolSwitch& tools);

    TSelectionRatio Ratio;

private:
    void AddTools();
    void AddCommands();
    void DeselectButtonClick();
    void MagicWandTolerance1Click();
    void CustomSelection1Click();

    TWorkspace& fWorkspace;
    TToolSwitch& fTools;
    TCustomSelectedAreaForm1* fCustomArea = nullptr;
};
