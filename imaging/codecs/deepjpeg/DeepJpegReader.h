// Lossless and 12-bit JPEG images as pictures. No metadata is read.
#pragma once

#include "imaging/bitmap/Progress.h"

class TIEBitmap;
class TIOParams;

// Empty unless the stream holds one of the two. Else its bytes with the frame header of an image of 8 bits, from which
// the JPEG library reads the markers. Keeps the position.
QByteArray IEDeepJpegAsOrdinary(QIODevice& stream);

// With `nativePixelFormat` into ie16g, ie48RGB or ieCMYK, the samples scaled to fill them; else into ie24RGB. The
// number of rows decoded.
int ReadDeepJpegStream(QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, bool nativePixelFormat,
    TProgressRec& progress, bool paramsOnly = false);

inline int ReadJpeg12Stream(
    QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, bool nativePixelFormat, TProgressRec& progress)
{
    return ReadDeepJpegStream(stream, bitmap, params, nativePixelFormat, progress);
}
constexpr auto ReadJpegLosslessStream = ReadJpeg12Stream; // the frame header tells them apart
