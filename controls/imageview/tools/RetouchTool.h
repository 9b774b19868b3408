// The retouch brush. With Ctrl it works the other way, where its mode has one.
#pragma once

#include "controls/imageview/tools/BrushTool.h"
#include "imaging/processing/retouch/Retouch.h"

class TIERetouchTool : public TIEBrushTool
{
public:
    using TIEBrushTool::TIEBrushTool;

    TIERetouch Retouch;
    QString Caption() const override { return IERetouchModeToStr(Retouch.Mode); }

private:
    std::unique_ptr<TIEBrushStroke> MakeStroke(const TIEPointer& at) override;
};
