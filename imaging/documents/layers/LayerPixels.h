// The pixels of an image layer or a thumbnail.
#pragma once

#include "imaging/documents/layers/RecordStream.h"

class TIEBitmap;
class TIOParams;

// Any other compression code is a file type. With IENOnlyWithAlpha added it holds for images that have transparent
// pixels, and the others become JPEG.
constexpr int IENZlib = -1;
constexpr int IENRaw = -2;
constexpr int IENOnlyWithAlpha = 10000;

int IENEffectiveCompression(int code, const TIEBitmap& bitmap);
// An image file takes along what the record tells of the picture.
void IENWritePixels(
    TIENStream& stream, const TIEBitmap& bitmap, int compression, int jpegQuality, const TIOParams* record = nullptr);
// An image file may take all that the stream has left.
void IENReadPixels(TIENStream& stream, TIEBitmap& bitmap, int compression, bool nativePixelFormat);
