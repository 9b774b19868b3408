#pragma once

#include <QSize>
#include <QTransform>

class TIEBitmap;

constexpr bool IELiesOnItsSide(int orientation)
{
    return orientation >= 5 && orientation <= 8;
}

// Turns an image upright by its EXIF orientation, 1 to 8; other values change nothing.
void IEApplyEXIFOrientation(TIEBitmap& bitmap, int orientation);
// The other way: from an upright image to the one that is stored beside the orientation.
void IERevertEXIFOrientation(TIEBitmap& bitmap, int orientation);

// Where places of an image of this size come to lie by that, and by quarter turns counter-clockwise.
QTransform IEOrientedPlaces(int orientation, QSize image);
QTransform IETurnedPlaces(int quarters, QSize image);
