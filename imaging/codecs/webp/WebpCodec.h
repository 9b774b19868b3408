// WebP images, still and animated.
// Follows RFC 9649.
//
// A reader gives ie24RGB, or ie32RGB where the picture is transparent. Of an animation it gives the whole picture at
// frame params.ImageIndex. While reading, pictures can be reduced to params.LoadToWidth x LoadToHeight.
#pragma once

#include "imaging/bitmap/Progress.h"

class TIEBitmap;
class TIOParams;

void ReadWebPStream(
    QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, bool paramsOnly = false);
void WriteWebPStream(QIODevice& stream, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress);
bool IsWebPStream(QIODevice& stream);
int IEWebPFrameCount(QIODevice& stream);
