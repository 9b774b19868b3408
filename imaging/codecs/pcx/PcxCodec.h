// PCX images, and DCX files, which hold several of them.
#pragma once

#include "imaging/bitmap/Progress.h"

class QString;
class TIEBitmap;
class TIOParams;

// ie24RGB, or ie1g for one bit and one plane.
void ReadPCXStream(
    QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, bool paramsOnly = false);
// With 1, 4, 8 or 24 bits for each pixel, as the record says.
void WritePCXStream(QIODevice& stream, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress);

// The page params.ImageIndex, or the last one when there are fewer.
void ReadDCXStream(
    QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, bool paramsOnly = false);
void WriteDCXStream(QIODevice& stream, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress); // one page
bool IsDCXStream(QIODevice& stream);
int IEDCXGetPageCount(QIODevice& stream);
// Puts the bitmap into an existing file as page params.ImageIndex, at the end when there are fewer. The count of pages
// then; 0, and the file as it was, after a failure.
int IEInsertToFileDCX(const QString& fileName, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress);
