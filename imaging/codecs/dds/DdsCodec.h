// DDS textures: block-compressed (BC1 to BC7) and plain. Arrays, cubes and volumes hold several pictures. For a scaled
// load the reader takes one of the reduced pictures that textures carry.
// Follows Microsoft's Programming Guide for DDS, and the Khronos Data Format 1.3 for the blocks.
#pragma once

#include "imaging/bitmap/Progress.h"

class TIEBitmap;
class TIOParams;

void ReadDDSStream(
    QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, bool paramsOnly = false);
// Without loss: 32 plain bits a pixel, one level.
void WriteDDSStream(QIODevice& stream, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress);
bool IsDDSStream(QIODevice& stream);
int IEDDSFrameCount(QIODevice& stream);
