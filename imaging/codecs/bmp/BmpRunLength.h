// The run-length codes of Windows bitmaps, on rows of one palette index a byte.
#pragma once

#include <QByteArrayView>

#include <cstdint>
#include <functional>
#include <span>

// Gives the rows in stored order, each valid during the call only; pixels that the codes leave out have index 0.
// storeRow answers false to stop. False when the codes end before the last row without saying so.
using TIEBMPStoreRow = std::function<bool(int row, std::span<const uint8_t> indexes)>;
bool IEDecodeBMPRunLength(QByteArrayView codes, int bits, int width, int height, const TIEBMPStoreRow& storeRow);

// The codes of one row, with its end.
QByteArray IEEncodeBMPRunLength(std::span<const uint8_t> indexes, int bits);
