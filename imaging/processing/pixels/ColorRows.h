// Rows of any pixel format as colours or gray levels.
#pragma once

#include "imaging/bitmap/Pixels.h"
#include "imaging/bitmap/Progress.h"

class QImage;
class TIEBitmap;

TRGB IEResolvedRGB(TColor color); // of a system colour too

// The bitmap's own row where it is ie24RGB (copied into `buffer` too with `copyRow`), else `buffer`, filled. Gray
// levels are stretched between the bitmap's black and white values.
const TRGB* IEGetRowAs24(const TIEBitmap& bitmap, int row, TRGB* buffer, bool copyRow = false);

// The stored levels, whatever the black and white values; `buffer` is room for a row of colours.
void IEGetRowAsGray(const TIEBitmap& bitmap, int row, TRGB* buffer, uint8_t* levels);

// The bitmap itself where it is ie24RGB, else `copy`, made from it.
const TIEBitmap& IEBitmapAs24(const TIEBitmap& bitmap, TIEBitmap& copy);

// Of 1-bit images; alpha is carried over.
void IEConvert1To24(const TIEBitmap& source, TIEBitmap& dest, const TIEProgressEvent& onProgress = {});
void IEConvertTBitmap1To24(const QImage& source, QImage& dest, const TIEProgressEvent& onProgress = {});

// The colour table in which entry i is the gray level i. An image without a table counts as gray.
void IESetGrayPalette(QImage& image);
bool IEIsGrayPalette(const QImage& image);
