// Photos as the sensor saw them, in the many formats of camera makers.
// Follows TIFF/EP (ISO 12234-2) and Adobe's Digital Negative 1.4 where a maker keeps to them; decoded by LibRaw.
//
// A reader develops the sensor data with the RAW options of the record: ie24RGB, ie8g for sensors without colours, and
// with NativePixelFormat 16 bits. Where the embedded JPEG will do, it takes that, in a small part of the time.
#pragma once

#include "imaging/bitmap/Progress.h"

class TIEBitmap;
class TIOParams;

void ReadRawStream(
    QIODevice& stream, TIEBitmap& bitmap, TIOParams& params, TProgressRec& progress, bool paramsOnly = false);
bool IsRawStream(QIODevice& stream);
