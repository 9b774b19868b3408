// Resampling along the rows and then along the columns, as two axes say.
#pragma once

#include "imaging/bitmap/Progress.h"
#include "imaging/processing/resample/ResampleAxis.h"

#include <QRect>

class TIEBitmap;

// From any format to ie24RGB, for the target's pixels inside `area`.
void IEResampleColors(const TIEBitmap& source, TIEBitmap& target, const TIEResampleAxis& columns,
    const TIEResampleAxis& rows, const QRect& area, const TIEProgressEvent& onProgress);

// From ie1g, ie8g, ie16g or ie48RGB; the target has the source's format, or is ie24RGB for ie1g.
void IEResampleLevels(const TIEBitmap& source, TIEBitmap& target, const TIEResampleAxis& columns,
    const TIEResampleAxis& rows, const QRect& area, const TIEProgressEvent& onProgress = {});
