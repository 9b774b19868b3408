// Windows bitmaps put together by hand.
#pragma once

#include "platform/ByteReader.h"

#include <QByteArray>

template <TIENumber T> QByteArray LittleEndian(T value)
{
    QByteArray bytes(sizeof(T), '\0');
    IEStore(bytes.data(), value, std::endian::little);
    return bytes;
}

// `size` bytes in all; what lies beyond the first 40 is `rest`, filled up with zeros.
inline QByteArray BmpInfoHeader(
    int width, int height, int bits, int coding = 0, uint32_t size = 40, const QByteArray& rest = {}, int colors = 0)
{
    const QByteArray header = LittleEndian<uint32_t>(size) + LittleEndian<int32_t>(width)
        + LittleEndian<int32_t>(height) + LittleEndian<uint16_t>(1) + LittleEndian<uint16_t>(uint16_t(bits))
        + LittleEndian<int32_t>(coding) + QByteArray(12, '\0') + LittleEndian<int32_t>(colors) + QByteArray(4, '\0')
        + rest;
    return header.leftJustified(qsizetype(size), '\0');
}

// `beforePixels`: palette or masks behind the header.
inline QByteArray BmpFile(const QByteArray& header, const QByteArray& beforePixels, const QByteArray& pixels)
{
    const uint32_t offset = uint32_t(14 + header.size() + beforePixels.size());
    return "BM" + LittleEndian<uint32_t>(offset + uint32_t(pixels.size())) + QByteArray(4, '\0')
        + LittleEndian<uint32_t>(offset) + header + beforePixels + pixels;
}
