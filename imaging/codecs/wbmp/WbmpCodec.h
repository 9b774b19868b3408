// Bitmaps for wireless devices: one bit for each pixel, type 0.
// Follows WAP-237, Wireless Application Environment Defined Media Types.
#pragma once

#include "imaging/bitmap/Progress.h"

class TIEBitmap;
class TIOParams;

void ReadWBMPStream(
    QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, bool paramsOnly = false);
// An image of more than 255 pixels on a side is written at a size that such devices can show.
void WriteWBMPStream(QIODevice& stream, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress);
