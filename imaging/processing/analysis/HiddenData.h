// Bytes hidden in the lowest bits of an ie24RGB image: row by row, each byte's lowest bit first, behind a header of
// four zero bytes and the length (32 bits, little-endian). Nothing is enciphered, and any change of the pixels ends it.
#pragma once

#include <QByteArray>

class TIEBitmap;

int IEHiddenDataSpace(const TIEBitmap& bitmap); // by its size alone
bool IECanHide(const TIEBitmap& bitmap, qsizetype count); // the header too has to fit

void IEWriteHiddenData(TIEBitmap& bitmap, QByteArrayView data); // nothing, if it doesn't fit
void IESpoilHiddenHeader(TIEBitmap& bitmap);

int IEHiddenDataLength(const TIEBitmap& bitmap); // 0 without a valid header
[[nodiscard]] QByteArray IEReadHiddenData(const TIEBitmap& bitmap, int atMost);
