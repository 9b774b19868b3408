#include "controls/imageview/tools/MagicWandTool.h"

#include "controls/imageview/ImageView.h"
#include "controls/imageview/tools/Cursors.h"
#include "imaging/processing/analysis/MagicWand.h"

bool TIEMagicWandTool::Press(const TIEPointer& at)
{
    fView.SetVisibleSelection(true);
    fView.ChangeSelection(at.Modifiers & Qt::ShiftModifier, [&](TIEMask& mask) {
        IEMagicWandFill(
            fView.CurrentBitmap(), at.Pixel().x(), at.Pixel().y(), false, fView.MagicWandTolerance, mask, 255);
    });
    return true;
}

std::optional<QCursor> TIEMagicWandTool::Cursor(const TIEPointer& at) const
{
    return IEToolCursor(iecMagicWand, (at.Modifiers & Qt::ShiftModifier) && fView.Selected());
}
