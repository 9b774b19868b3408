// A click selects the region of like colour around it, by the view's tolerance; Shift adds it.
#pragma once

#include "controls/imageview/tools/MouseTool.h"

class TIEMagicWandTool : public TIEMouseTool
{
public:
    using TIEMouseTool::TIEMouseTool;

    bool Press(const TIEPointer& at) override;
    std::optional<QCursor> Cursor(const TIEPointer& at) const override;
    bool ScrollsAtEdges() const override { return false; }
};
