// Stepping, turning and zooming, the same in every window that shows a picture of a list.
#pragma once

#include "controls/commands/Commands.h"

class TPictureView;

struct TPictureSteps
{
    std::function<void(int direction)> Step; // -1 or 1
    TCondition Enabled = {};
    QList<QKeySequence> FurtherPreviousKeys = {}, FurtherNextKeys = {}; // besides Up and Down
};

// Adds the commands of PictureBar, and the menus of PictureMenus with theirs.
void AddPictureCommands(TCommands& commands, TPictureView& view, const TPictureSteps& steps);

inline const TCommandNames PictureBar = { "PreviousImage1", "NextImage1", "", "RotateCW1", "RotateCCW1", "", "Fit1",
    "GaugeBar1" };
inline const TCommandNames PictureMenus = { "Display1", "Rotate1", "Zoom1" };
