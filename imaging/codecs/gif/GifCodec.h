// GIF images and animations.
// Follows Graphics Interchange Format, version 89a (CompuServe, 1990).
#pragma once

#include "imaging/bitmap/Progress.h"

class TIEBitmap;
class TIOParams;

// The picture at frame params.ImageIndex: the frame drawn over what those before it left on the screen. With
// GIF_RAWLoad the frame alone, as it is stored. ie24RGB or, for black and white, ie1g; with NativePixelFormat also
// ie8p.
void ReadGIFStream(
    QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, bool paramsOnly = false);
bool IsGIFStream(QIODevice& stream);
int IEGIFFrameCount(QIODevice& stream);

// One frame, in a file of its own.
void WriteGIFStream(QIODevice& stream, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress);

// ---- Frames of an existing file. The others stay as they are, byte for byte; after a failure so does the file.

// Puts the bitmap in as frame params.ImageIndex, at the end when there are fewer, and makes the screen large enough for
// it. The count of frames then, 0 after a failure.
int IEInsertToFileGIF(const QString& fileName, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress);
int IEInsertToStreamGIF(QIODevice& stream, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress);
int IEPutGIFFrame(QIODevice& input, QIODevice& output, const TIEBitmap& bitmap, TIOParams& params,
    TProgressRec& progress, bool replace); // into a copy

// The count of frames that are left, 0 after a failure.
int IEDeleteGIFFrameFile(const QString& fileName, int index);
int IEDeleteGIFFrameStream(QIODevice& stream, int index);

// Makes the screen at least that large and the animation run `loopCount` times; 0 is for ever.
bool IEUpdateGIFFileHeader(const QString& fileName, int loopCount, int width, int height);
