// PCX images, and DCX files, which hold several of them.
// Follows ZSoft's PCX Technical Reference Manual, revision 5.
#pragma once

#include "imaging/io/registry/CodecSlots.h"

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
std::unique_ptr<TIEFrameWriter> IEMakeDCXFrameWriter(QIODevice& stream, const TIEFramesToWrite& frames);
// Copies a file with the bitmap as page params.ImageIndex, at the end when there are fewer. The count of pages then; 0
// after a failure.
int IEPutDCXPage(QIODevice& input, QIODevice& output, const TIEBitmap& bitmap, TIOParams& params,
    TProgressRec& progress, bool replace);
