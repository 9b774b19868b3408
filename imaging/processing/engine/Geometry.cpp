// Operations that mirror and turn.
#include "imaging/processing/engine/Proc.h"

#include "imaging/processing/geometry/Flip.h"
#include "imaging/processing/geometry/Rotate.h"

#include <cmath>

void TZidarUdProc::Flip(TFlipDir direction)
{
    const QString name = direction == fdHorizontal ? "Flip Horizontal" : direction == fdVertical ? "Flip Vertical" : "";
    ProcessWholeImage(name, direction == fdHorizontal ? ieopFlipHorizontal : ieopFlipVertical, ietUnknown,
        [direction](TIEBitmap& bitmap) { IEFlipBitmap(bitmap, direction); });
}

void TZidarUdProc::Rotate(double angle)
{
    Rotate(angle, ierFast);
}

void TZidarUdProc::Rotate(double angle, TIEAntialiasMode mode, TColor background)
{
    if (angle == 0)
        return;
    // Users read a turn to the right as positive, from -180 to 180.
    const double shown = std::remainder(-angle, 360);
    const QString name = QStringLiteral("Rotate %1°").arg(int(shown));
    ProcessWholeImage(name, ieopRotate, ietRotating,
        [&](TIEBitmap& bitmap) { IERotateEx(bitmap, angle, mode, OrBackground(background), OnProgress); });
}
