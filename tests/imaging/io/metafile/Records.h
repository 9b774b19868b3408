// Small metafiles, made record by record.
#pragma once

#include "platform/ByteReader.h"

#include <QByteArray>
#include <QList>

using TNumbers = QList<int64_t>;

constexpr int Red = 0x0000FF, Blue = 0xFF0000;

template <typename Number> QByteArray BytesOf(const TNumbers& numbers)
{
    QByteArray bytes(numbers.size() * qsizetype(sizeof(Number)), 0);
    for (qsizetype i = 0; i < numbers.size(); ++i)
        IEStore(bytes.data() + i * qsizetype(sizeof(Number)), Number(numbers[i]), std::endian::little);
    return bytes;
}

// A record is its type, then its parameters.
inline QByteArray Wmf(int width, int height, const QList<TNumbers>& records, bool isPlaceable = true)
{
    QByteArray file =
        isPlaceable ? BytesOf<uint16_t>({ 0xCDD7, 0x9AC6, 0, 0, 0, width, height, 96, 0, 0, 0 }) : QByteArray();
    file += BytesOf<uint16_t>({ 1, 9, 0x300, 0, 0, 0, 0, 0, 0 });
    for (const TNumbers& record : records + QList<TNumbers> { { 0 } })
        file += BytesOf<uint32_t>({ record.size() + 2 }) + BytesOf<uint16_t>(record);
    return file;
}

// For a device of 4 pixels a millimetre.
inline QByteArray Emf(int width, int height, const QList<TNumbers>& records)
{
    const TNumbers header = { 1, 0, 0, 0, 0, 0, 0, width * 25, height * 25, 0x464D4520, 0x10000, 0, 0, 0, 0, 0, 0, 400,
        400, 100, 100 };
    QByteArray file;
    for (TNumbers record : QList<TNumbers> { header } + records + QList<TNumbers> { { 14, 0, 0, 0 } }) {
        record.insert(1, record.size() * 4 + 4);
        file += BytesOf<uint32_t>(record);
    }
    return file;
}
