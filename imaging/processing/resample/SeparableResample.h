// Resampling along the rows and then along the columns, as two axes say.
#pragma once

#include "imaging/bitmap/Progress.h"
#include "imaging/processing/resample/ResampleAxis.h"

#include <QRect>

class TIEBitmap;

// From any format to ie24RGB, for the target's pixels inside `area`.
void IEResampleColors(const TIEBitmap& source, TIEBitmap& target, const TIEResampleAxis& columns,
    const TIEResampleAxis& rows, const QRect& area, const TIEProgressEvent& onProgress);

// From ie1g or ie8g; the target is ie24RGB for the one and ie8g for the other.
void IEResampleGray(const TIEBitmap& source, TIEBitmap& target, const TIEResampleAxis& columns,
    const TIEResampleAxis& rows, const QRect& area, const TIEProgressEvent& onProgress);

// In full precision, and with colours that count as far as they show. The target has the source's format, or is ie24RGB
// where that has 8 bits a channel. `alpha` gets the new alpha, unless it is nullptr.
void IEResampleWeighed(const TIEBitmap& source, TIEBitmap& target, TIEBitmap* alpha, const TIEResampleAxis& columns,
    const TIEResampleAxis& rows, const QRect& area, const TIEProgressEvent& onProgress);
