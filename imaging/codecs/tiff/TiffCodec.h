// Reads and writes the pages of TIFF files.
// Follows TIFF 6.0 with Technical Note 2, and BigTIFF.
#pragma once

#include "imaging/bitmap/Progress.h"

#include <bit>

class TIEBitmap;
class TIOParams;

// Page TIFF_ImageIndex, or its sub-image TIFF_SubIndex, or of either the tile TIFF_GetTile.
void ReadTIFFStream(
    QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, bool paramsOnly = false);
// A file of one page; imaging/io/tiff/TiffHandler.h puts it into others.
void WriteTIFFStream(QIODevice& stream, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress);
void WriteTIFFPage(
    QIODevice& stream, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, std::endian order);

int IETIFFGetPageCount(QIODevice& stream); // 0: not TIFF

// By the content. Both keep the stream's position and never throw.
bool IsTIFFStream(QIODevice& stream);
bool IsTIFFRawStream(QIODevice& stream); // TIFF in form, with the raw data of a camera
bool IsHDPStream(QIODevice& stream);
