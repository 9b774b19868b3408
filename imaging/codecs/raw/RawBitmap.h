// Pixels without any header: the bitmap's size and format and the BMPRAW fields of the record say what they are.
#pragma once

#include "imaging/bitmap/Progress.h"

class TIEBitmap;
class TIOParams;

void ReadBMPRAWStream(QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress,
    bool paramsOnly = false); // into the bitmap as it is allocated
void WriteBMPRAWStream(QIODevice& stream, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress);
