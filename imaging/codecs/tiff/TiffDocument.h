// Images as the pages of TIFF files.
#pragma once

#include "imaging/io/registry/CodecSlots.h"

// Each page is written by itself and then joins the file, so that only one is held at a time.
std::unique_ptr<TIEFrameWriter> IEMakeTIFFFrameWriter(QIODevice& stream, const TIEFramesToWrite& frames);

// Copies a file with the bitmap as page TIFF_ImageIndex, at the end when there are fewer. The count of pages then.
int IEPutTIFFPage(QIODevice& input, QIODevice& output, const TIEBitmap& bitmap, TIOParams& params,
    TProgressRec& progress, bool replace);
