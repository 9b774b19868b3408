// Where the points of a picture are after it was turned or mirrored.
#pragma once

#include "imaging/processing/geometry/Flip.h"

#include <QSize>
#include <QTransform>

// About its middle, which stays the image's.
inline QTransform IETurnOf(double angle, QSize before, QSize after)
{
    return QTransform()
        .translate(after.width() / 2.0, after.height() / 2.0)
        .rotate(-angle)
        .translate(-before.width() / 2.0, -before.height() / 2.0);
}

inline QTransform IEMirroredPlaces(TFlipDir direction, QSize image)
{
    if (direction == fdHorizontal)
        return { -1, 0, 0, 1, double(image.width()), 0 };
    return direction == fdVertical ? QTransform(1, 0, 0, -1, 0, image.height()) : QTransform();
}
