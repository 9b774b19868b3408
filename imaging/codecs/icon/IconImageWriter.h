// One image of an icon file.
#pragma once

#include "imaging/bitmap/Progress.h"

class TIEBitmap;
class TIOParams;

struct TIEIconImageForm
{
    int Bits = 24; // 1, 4, 8, 24 or 32
    bool AsPng = false;
    bool ReserveIndex = false; // entry 0 of a new palette is for the transparent pixels
};

// At the stream's position. The record gives the resolution.
void IEWriteIconImage(QIODevice& stream, const TIEBitmap& bitmap, const TIEIconImageForm& form, const TIOParams& params,
    TProgressRec& progress);
