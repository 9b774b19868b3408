// Operations that mirror and turn.
#include "imaging/processing/engine/Proc.h"

#include "imaging/bitmap/Rounding.h"
#include "imaging/processing/geometry/Crop.h"
#include "imaging/processing/geometry/Flip.h"
#include "imaging/processing/geometry/Rotate.h"
#include "imaging/processing/geometry/TurnedPlace.h"
#include "imaging/processing/pixels/PixelMaps.h"

#include <cmath>

namespace {

// Users read a turn to the right as positive, from -180 to 180.
QString TurnCaption(const QString& name, double angle)
{
    return QStringLiteral("%1 %2°").arg(name).arg(IETrunc(std::remainder(-angle, 360)));
}

} // namespace

void TZidarUdProc::Flip(TFlipDir direction)
{
    const QString name = direction == fdHorizontal ? "Flip Horizontal" : direction == fdVertical ? "Flip Vertical" : "";
    ProcessWholeImage(
        name, direction == fdHorizontal ? ieopFlipHorizontal : ieopFlipVertical, ietUnknown, [&](TIEBitmap& bitmap) {
            IEFlipBitmap(bitmap, direction);
            TellPictureMoved(IEMirroredPlaces(direction, { bitmap.Width(), bitmap.Height() }));
        });
}

void TZidarUdProc::Rotate(double angle)
{
    Rotate(angle, ierFast);
}

void TZidarUdProc::Rotate(double angle, TIEAntialiasMode mode, TColor background)
{
    if (angle == 0)
        return;
    ProcessWholeImage(TurnCaption("Rotate", angle), ieopRotate, ietRotating, [&](TIEBitmap& bitmap) {
        const QSize before(bitmap.Width(), bitmap.Height());
        IERotateEx(bitmap, angle, mode, OrBackground(background), OnProgress);
        TellPictureMoved(IETurnOf(angle, before, { bitmap.Width(), bitmap.Height() }));
    });
}

void TZidarUdProc::Rotate(double angle, bool antiAlias, TIEAntialiasMode mode, TColor background)
{
    Rotate(angle, antiAlias ? mode : ierNone, background);
}

void TZidarUdProc::RotateAndCrop(double angle, TIEAntialiasMode mode, double rate, TIECropAlgorithm algorithm)
{
    ProcessWholeImage(TurnCaption("Rotate and Crop", angle), ieopRotateAndCrop, ietRotating, [&](TIEBitmap& bitmap) {
        const double turn = std::remainder(angle, 360);
        const QSize before(bitmap.Width(), bitmap.Height());
        const QSize kept = IESizeAfterStraightening(before, turn, rate, algorithm);
        IERotateEx(bitmap, turn, mode, Background(), OnProgress);
        if (!kept.isEmpty())
            IECheckMemory(bitmap.Resize(kept.width(), kept.height(), Background(), 255, iehCenter, ievCenter));
        TellPictureMoved(IETurnOf(turn, before, { bitmap.Width(), bitmap.Height() }));
    });
}

void TZidarUdProc::RotateAndCrop(double angle, bool antiAlias, TIEAntialiasMode mode, double rate)
{
    RotateAndCrop(angle, antiAlias ? mode : ierNone, rate, iecaSkewedDocument);
}
