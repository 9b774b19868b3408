// How faces looked when their photo was read, by which a later save knows whom somebody has made unrecognisable.
#pragma once

#include <QRectF>
#include <QSize>

#include <vector>

class TIEBitmap;
struct TIEPictureChange;

using TIELook = std::vector<float>;

// Of what was in that area before the change, in a picture of that size, which the bitmap may show smaller. Empty when
// it is too small to show anybody.
TIELook IELookOf(const QRectF& area, const TIEPictureChange& change, QSize size, const TIEBitmap& picture);

// Blurred, in squares, or covered, be it only at the eyes. Not so: in other colours, sharper, a little softer,
// retouched, smaller, or partly cut away. What was done to the whole picture alike is taken for a correction unless
// hardly anything is left.
bool IEIsUnrecognisable(const TIELook& before, const TIELook& now, bool isChangedPart);
