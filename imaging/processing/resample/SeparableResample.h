// Resampling along the rows and then along the columns, as two axes say.
#pragma once

#include "imaging/bitmap/Progress.h"
#include "imaging/processing/resample/ResampleAxis.h"

#include <QRect>

class TIEBitmap;

// From any format to ie24RGB, for the target's pixels inside `area`.
void IEResampleColors(const TIEBitmap& source, TIEBitmap& target, const TIEResampleAxis& columns,
    const TIEResampleAxis& rows, const QRect& area, const TIEProgressEvent& onProgress);

// From ie1g, ie8g or ie16g; the target has the source's format, or is ie24RGB for ie1g.
void IEResampleGrayLevels(const TIEBitmap& source, TIEBitmap& target, const TIEResampleAxis& columns,
    const TIEResampleAxis& rows, const QRect& area);
