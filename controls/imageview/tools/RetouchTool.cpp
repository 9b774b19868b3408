#include "controls/imageview/tools/RetouchTool.h"

#include "controls/imageview/ImageView.h"

std::unique_ptr<TIEBrushStroke> TIERetouchTool::MakeStroke(const TIEPointer& at)
{
    TIERetouch retouch = Retouch;
    retouch.Reverse ^= at.Modifiers.testFlag(Qt::ControlModifier);
    return IEMakeRetouchStroke(fView.CurrentBitmap(), fView.SelectionMask(), Tip, retouch);
}
