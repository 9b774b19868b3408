// PNG images.
// Follows ISO/IEC 15948 (W3C PNG, second edition).
//
// A reader gives ie24RGB, or ie1g for black and white; with NativePixelFormat also ie8p, ie8g and ie16g. Transparency
// becomes the bitmap's alpha plane.
#pragma once

#include "imaging/bitmap/Progress.h"

class TIEBitmap;
class TIOParams;

void ReadPNGStream(
    QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, bool paramsOnly = false);
void WritePNGStream(QIODevice& stream, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress);
bool IsPNGStream(QIODevice& stream);
int IEPNGFrameCount(QIODevice& stream); // of an animation, of which only the first picture is read; else 1
