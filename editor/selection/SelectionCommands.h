// The commands of the Select menu, the selection tools, "DeselectButton", and for the context menu "SelectAll1",
// "Deselect1" and "InvertSelection1".
#pragma once

#include "editor/selection/SelectionRatio.h"
#include "editor/tools/ToolSwitch.h"

class TCustomSelectedAreaForm1;

class TSelectionCommands : public QObject
{
    Q_OBJECT
public:
    explicit TSelectionCommands(TEditorFrame& frame); // the frame owns it

private:
    void AddTools();
    void AddCommands();
    void DeselectButtonClick();
    void MagicWandTolerance1Click();
    void CustomSelection1Click();

    TEditorFrame& fFrame;
    TToolSwitch& fTools;
    TSelectionRatio fRatio;
    TCustomSelectedAreaForm1* fCustomArea = nullptr;
};
