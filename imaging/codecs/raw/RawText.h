// Samples written as decimal or hexadecimal numbers.
#pragma once

#include "imaging/io/registry/ParamTypes.h"

#include <QByteArray>

class TIEBufferedReadStream;

// The next number, whatever separates it from the one before. Empty at the end.
QByteArray IEReadRawNumber(TIEBufferedReadStream& input, TIOBMPRAWDataFormat format, bool isFloat);

// Samples of one byte, a 16-bit word or a 32-bit float.
void IEStoreRawNumber(const QByteArray& text, TIOBMPRAWDataFormat format, int sampleSize, uint8_t* sample);
QByteArray IERawNumberText(const uint8_t* sample, TIOBMPRAWDataFormat format, int sampleSize);
