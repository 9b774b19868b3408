// Writes Scalable Vector Graphics 1.1, with the record's SVG_Title and SVG_ImageCompression.
#pragma once

#include "imaging/bitmap/Progress.h"
#include "imaging/layers/Layer.h"

void WriteSVGStream(QIODevice& stream, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress);
// The visible ones, a line for each.
void WriteSVGLayers(
    QIODevice& stream, const TIEBitmap& merged, TIOParams& params, TProgressRec& progress, const TIELayerList& layers);
