// HEIF and AVIF images.
// Follows ISO/IEC 23008-12, and the AV1 Image File Format 1.0.
//
// A reader gives ie24RGB, or ie32RGB where the picture is transparent, already turned upright; with NativePixelFormat
// ie48RGB for more than 8 bits. For a scaled load it takes the file's own thumbnail when that is large enough.
#pragma once

#include "imaging/bitmap/Progress.h"

class TIEBitmap;
class TIOParams;

void ReadHeifStream(
    QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, bool paramsOnly = false);
// HEVC-compressed (HEIC), or AV1-compressed (AVIF) where params.HEIF_HEVCCompression is off.
void WriteHeifStream(QIODevice& stream, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress);
bool IsHeifStream(QIODevice& stream);
int IEHeifFrameCount(QIODevice& stream);
