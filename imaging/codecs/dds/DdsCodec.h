// DDS textures: block-compressed (BC1 to BC7) and plain. Of several pictures in a file the first is read. For a scaled
// load the reader takes one of the reduced pictures that textures carry.
#pragma once

#include "imaging/bitmap/Progress.h"

class TIEBitmap;
class TIOParams;

void ReadDDSStream(
    QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, bool paramsOnly = false);
bool IsDDSStream(QIODevice& stream);
