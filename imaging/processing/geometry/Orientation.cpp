#include "imaging/processing/geometry/Orientation.h"

#include "imaging/processing/geometry/Flip.h"
#include "imaging/processing/geometry/Rotate.h"
#include "imaging/processing/geometry/TurnedPlace.h"

namespace {

struct TSteps
{
    int Quarters; // counter-clockwise
    TFlipDir Flip; // after the turn
};

constexpr TSteps StepsOf(int orientation)
{
    constexpr TSteps Steps[] = {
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
    return Steps[orientation < 1 || orientation > 8 ? 1 : orientation];
}

} // namespace

void IEApplyEXIFOrientation(TIEBitmap& bitmap, int orientation)
{
    const TSteps steps = StepsOf(orientation);
    if (steps.Quarters)
        IETurnBitmap(bitmap, steps.Quarters);
    if (steps.Flip != fdNone)
        IEFlipBitmap(bitmap, steps.Flip);
}

void IERevertEXIFOrientation(TIEBitmap& bitmap, int orientation)
{
    // All but the two quarter turns undo themselves.
    IEApplyEXIFOrientation(bitmap, orientation == 6 || orientation == 8 ? 14 - orientation : orientation);
}

QTransform IETurnedPlaces(int quarters, QSize image)
{
    QTransform places;
    for (int i = 0; i < quarters; ++i) {
        places *= QTransform(0, -1, 1, 0, 0, image.width()); // (x, y) goes to (y, width - x)
        image.transpose();
    }
    return places;
}

QTransform IEOrientedPlaces(int orientation, QSize image)
{
    const TSteps steps = StepsOf(orientation);
    const QTransform turn = IETurnedPlaces(steps.Quarters, image);
    const QSize turned = steps.Quarters % 2 ? image.transposed() : image;
    return turn * IEMirroredPlaces(steps.Flip, turned);
}
