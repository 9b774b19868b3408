// PNG files made chunk by chunk, for what no writer would make.
#pragma once

#include "platform/ByteReader.h"

#include <QByteArray>

#include <zlib.h>

struct TPngFile
{
    QByteArray Bytes = QByteArray("\x89PNG\r\n\x1A\n", 8);

    TPngFile& Chunk(const char* type, const QByteArray& data)
    {
        QByteArray number(4, '\0');
        IEStore<uint32_t>(number.data(), uint32_t(data.size()), std::endian::big);
        const QByteArray body = type + data;
        Bytes += number + body;
        const uLong crc = crc32(0, reinterpret_cast<const Bytef*>(body.constData()), uInt(body.size()));
        IEStore<uint32_t>(number.data(), uint32_t(crc), std::endian::big);
        Bytes += number;
        return *this;
    }

    TPngFile& Header(int width, int height, int depth, int colorType)
    {
        QByteArray data(13, '\0');
        IEStore<uint32_t>(data.data(), uint32_t(width), std::endian::big);
        IEStore<uint32_t>(data.data() + 4, uint32_t(height), std::endian::big);
        data[8] = char(depth);
        data[9] = char(colorType);
        return Chunk("IHDR", data);
    }

    // Each row begins with its filter type.
    TPngFile& Rows(const QByteArray& rows) { return Chunk("IDAT", Deflated(rows)).Chunk("IEND", {}); }

    static QByteArray Deflated(const QByteArray& data) { return qCompress(data).mid(4); }
};
