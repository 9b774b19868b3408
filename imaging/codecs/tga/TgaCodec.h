// TGA images with the extension area of version 2.
// Follows Truevision TGA File Format, version 2.0.
#pragma once

#include "imaging/bitmap/Progress.h"

class TIEBitmap;
class TIOParams;

// ie24RGB, or ie1g for one bit; alpha as a plane.
void ReadTGAStream(
    QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, bool paramsOnly = false);
// One sample of 1, 4 or 8 bits for each pixel where the record says so, else colours, with alpha where there is any.
void WriteTGAStream(QIODevice& stream, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress);
bool IsTGAStream(QIODevice& stream);
