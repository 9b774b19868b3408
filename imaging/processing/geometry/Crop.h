// Replaces an image by a part of it. Rectangles name their last column and row, and may reach outside.
#pragma once

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Pixels.h"
#include "imaging/processing/geometry/Homography.h"
#include "imaging/processing/geometry/Rotate.h"

#include <QRect>

class TIEMask;

// What lies outside the image becomes `fillColor`; with clNone black, and transparent where the image has alpha.
void IECropRect(TIEBitmap& bitmap, const QRect& rect, TColor fillColor);

// The corner of an image of one size on a canvas of another.
[[nodiscard]] inline QPoint IEPlaceOnCanvas(QSize image, QSize canvas, TIEHAlign horizontal, TIEVAlign vertical)
{
    const QSize margin = canvas - image;
    return { margin.width() * int(horizontal) / 2, margin.height() * int(vertical) / 2 };
}

// The rectangle is turned about its middle, counter-clockwise, and comes out upright. Outside is transparent.
void IECropRotatedRect(TIEBitmap& bitmap, const QRect& rect, TIEAntialiasMode mode, double rotation);

// Rectifies a rectangle that the image shows in perspective, and gives it its true proportions. Corners that span no
// area change nothing.
constexpr TIEPixelFormats IEPerspectiveCropFormats = { ie8g, ie24RGB, ieCMYK, ieCIELab, ie32RGB };
void IEPerspectiveCrop(TIEBitmap& bitmap, const TIEQuadrilateral& corners);

// Around the mask's box; what it leaves out becomes `fillColor`, or with clNone transparent `background`.
void IECropToMask(TIEBitmap& bitmap, const TIEMask& mask, TColor background, TColor fillColor);

enum TIECropAlgorithm : uint8_t {
    iecaSkewedDocument, // the image is the box around a tilted page
    iecaAngledPhoto // the image is full to its corners, and keeps its proportions
};

// What is worth keeping of an image of `size` after it was turned by `angle`, -180 to 180. At 45 degrees the box says
// nothing of the page's proportions, and `rate`, its width by its height, is used. Empty when no page fits the box.
[[nodiscard]] QSize IESizeAfterStraightening(QSize size, double angle, double rate, TIECropAlgorithm algorithm);
