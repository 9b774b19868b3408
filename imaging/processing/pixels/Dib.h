// Device-independent bitmaps: a header of 40 bytes or more, a colour table, and rows from the bottom up. They come from
// the clipboard, from video frames and from scanners.
#pragma once

#include <QByteArray>

class QImage;
class QSize;
class TIEBitmap;

// The columns x1 to x2 - 1 of the rows y1 to y2 - 1; 0 for x2 or y2 means up to the edge. Empty when there is nothing
// to copy.
QByteArray IECopyBitmapToDIB(
    const TIEBitmap& bitmap, int x1 = 0, int y1 = 0, int x2 = 0, int y2 = 0, int dpiX = 0, int dpiY = 0);

// Answers the bits a pixel has in the source; 0, and the bitmap as it was, when the header makes no sense, the pixels
// are missing or their compression isn't known. `pixels`, where given, holds the rows instead of `dib`.
// The bitmap becomes ie1g or ie24RGB; `dpi` takes each resolution that the header states.
int IECopyDIBToBitmap(const QByteArray& dib, TIEBitmap& bitmap, const QByteArray& pixels = {}, QSize* dpi = nullptr);
int IEDIBToDibbitmap(const QByteArray& dib, QImage& image, const QByteArray& pixels = {});

// Brightens the middle tones for a gamma above 1. Only whole, uncompressed pictures of 24 bits are changed.
void IEApplyGammaToDIB(QByteArray& dib, double gamma);
