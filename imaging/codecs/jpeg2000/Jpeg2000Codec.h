// JPEG 2000 images: JP2 files and bare code streams.
// Follows ITU-T T.800 (ISO/IEC 15444-1).
//
// A reader gives ie1g, ie8g or ie16g for gray pictures and ie24RGB for others (with NativePixelFormat ie48RGB where
// there are more than 8 bits); transparency becomes the bitmap's alpha plane. With J2000_Reduce it decodes a smaller
// version, which costs a fraction of the time.
#pragma once

#include "imaging/bitmap/Progress.h"

class TIEBitmap;
class TIOParams;

enum TIEJPEG2000Format : uint8_t { iej2JP2, iej2CodeStream };

void ReadJPEG2000Stream(
    QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, bool paramsOnly = false);
void WriteJPEG2000Stream(QIODevice& stream, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress,
    TIEJPEG2000Format format = iej2JP2);
bool IsJP2Stream(QIODevice& stream);
bool IsJ2KStream(QIODevice& stream);
