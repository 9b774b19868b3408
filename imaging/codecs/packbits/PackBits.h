// The PackBits run-length coding of byte rows, as layered images have it. Every row is packed by itself.
// Follows TIFF 6.0, section 9.
#pragma once

#include <QByteArray>
#include <QByteArrayView>

#include <cstdint>
#include <span>

// Never writes past the row, and reads no packet that isn't all there. The count of bytes that the row received.
size_t IEUnpackBits(QByteArrayView packed, std::span<uint8_t> row);

void IEPackBits(std::span<const uint8_t> row, QByteArray& packed, size_t shortestRun = 4); // appends
