// Portable bitmaps, graymaps and pixmaps (PBM, PGM, PPM).
// Follows the Netpbm manual pages pbm(5), pgm(5) and ppm(5).
//
// A reader gives ie1g for bitmaps and else ie24RGB; with NativePixelFormat ie16g and ie48RGB for samples of 16 bits.
#pragma once

#include "imaging/bitmap/Progress.h"

class TIEBitmap;
class TIOParams;

void ReadPXMStream(
    QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, bool paramsOnly = false);
void WritePXMStream(QIODevice& stream, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress);
bool IsPXMStream(QIODevice& stream);
