// Where the points of a picture are after it was turned.
#pragma once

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
