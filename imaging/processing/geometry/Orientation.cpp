#include "imaging/processing/geometry/Orientation.h"

#include "imaging/processing/geometry/Flip.h"
#include "imaging/processing/geometry/Rotate.h"

void IEApplyEXIFOrientation(TIEBitmap& bitmap, int orientation)
{
    struct TSteps
    {
        int Quarters; // counter-clockwise
        TFlipDir Flip; // after the turn
    };
    static constexpr TSteps Steps[] = {
        { 0, fdNone },
        { 0, fdNone },
        { 0, fdHorizontal },
        { 2, fdNone },
        { 0, fdVertical },
        { 3, fdHorizontal }, // transposed: rows become columns
        { 3, fdNone },
        { 1, fdHorizontal }, // across the other diagonal
        { 1, fdNone },
    };
    if (orientation < 1 || orientation > 8)
        return;
    if (Steps[orientation].Quarters)
        IETurnBitmap(bitmap, Steps[orientation].Quarters);
    if (Steps[orientation].Flip != fdNone)
        IEFlipBitmap(bitmap, Steps[orientation].Flip);
}

void IERevertEXIFOrientation(TIEBitmap& bitmap, int orientation)
{
    // All but the two quarter turns undo themselves.
    IEApplyEXIFOrientation(bitmap, orientation == 6 || orientation == 8 ? 14 - orientation : orientation);
}
