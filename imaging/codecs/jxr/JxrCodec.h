// JPEG XR images, also known as HD Photo.
// Follows ITU-T T.832 (ISO/IEC 29199-2).
//
// A reader gives ie24RGB, ie8g for gray pictures, and ie32RGB where the picture is transparent; with NativePixelFormat
// also ie16g and ie48RGB. IsHDPStream() is with the other tests of TIFF structured files.
#pragma once

#include "imaging/bitmap/Progress.h"

class TIEBitmap;
class TIOParams;

void ReadHDPStream(
    QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, bool paramsOnly = false);
void WriteHDPStream(QIODevice& stream, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress);
int IEHDPFrameCount(QIODevice& stream);
