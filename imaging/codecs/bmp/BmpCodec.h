// Windows bitmap files, and bare bitmaps as they stand in resources, on the clipboard and inside icons.
// Follows [MS-WMF] 2.2.2.9, DeviceIndependentBitmap, and the OS/2 forms.
//
// A reader gives ie24RGB, with an alpha plane where the file has a real one, or ie1g for black and white; with
// NativePixelFormat also ie8p, ie16g and ie32RGB.
#pragma once

#include "imaging/bitmap/Progress.h"

class TIEBitmap;
class TIOParams;

void ReadBMPStream(
    QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, bool paramsOnly = false);

struct TIEBMPSource
{
    qint64 BlockSize = 0; // bytes that the bitmap occupies from the stream's position on; 0: not known
    bool IsDIB = false; // there is no file header
    bool IgnoreAlpha = false;
};
void ReadBMPStream(QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, bool paramsOnly,
    const TIEBMPSource& source);

// BMP_HandleTransparency decides between 32 bits with alpha and an image laid over white.
void WriteBMPStream(QIODevice& stream, const TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress);

bool IsBMPStream(QIODevice& stream);
