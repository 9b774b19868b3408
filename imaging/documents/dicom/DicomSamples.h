// From the bytes of one frame to its samples as they are stored: in ie1g, ie8g, ie16g, ie24RGB (red in the place of
// the first component) or, bit for bit, in ie32f. All answer false after they have aborted the progress record.
#pragma once

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Progress.h"
#include "imaging/documents/dicom/DicomImage.h"

struct TDicomFrame
{
    TDicomImage Image; // a decoder corrects what it knows better
    TIEBitmap& Bitmap;
    TProgressRec& Progress;

    [[nodiscard]] bool Allocate();
};

int64_t IEDicomFrameBits(const TDicomImage& image); // without compression

// Little-endian words. Samples of 1 and 12 bits can begin within the first byte.
bool IEUnpackDicomNative(QByteArrayView data, int firstBit, TDicomFrame& frame);
bool IEDecodeDicomRLE(QByteArrayView data, TDicomFrame& frame);
bool IEDecodeDicomJpeg(QByteArrayView data, TDicomFrame& frame);
bool IEDecodeDicomLosslessJpeg(QByteArrayView data, TDicomFrame& frame);
bool IEDecodeDicomJpeg2000(QByteArrayView data, TDicomFrame& frame);
