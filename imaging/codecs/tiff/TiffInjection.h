// Metadata into existing TIFF files.
#pragma once

#include "imaging/bitmap/Progress.h"

class TIOParams;

// Copies a file from the streams' positions on, with the EXIF group of the record in page `pageIndex`. What the record
// never had stays in the page, and everything but the changed directories keeps its place. False, and the output is of
// no use, when there is no such page or the file is cut short.
bool IEInjectTIFFEXIF(
    QIODevice& input, QIODevice& output, const TIOParams& params, int pageIndex, const TProgressRec& progress);
