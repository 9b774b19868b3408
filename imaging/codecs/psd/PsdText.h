// Texts as files hold them: the count of UTF-16 units, and the units.
#pragma once

#include "platform/ByteReader.h"

#include <QString>

inline QString IEReadPSDText(TByteReader& reader)
{
    const auto count = reader.BE<uint32_t>();
    const QByteArrayView units = count <= reader.Left() / 2 ? reader.Bytes(size_t(count) * 2) : QByteArrayView();
    QString text;
    for (qsizetype i = 0; i + 1 < units.size(); i += 2)
        text += QChar(IELoadBE16(units.data() + i));
    while (text.endsWith(QChar(0)))
        text.chop(1);
    return text;
}

inline void IEAppendPSDText(QByteArray& data, QStringView text)
{
    IEAppendBE(data, uint32_t(text.size()));
    for (const QChar c : text)
        IEAppendBE(data, uint16_t(c.unicode()));
}
