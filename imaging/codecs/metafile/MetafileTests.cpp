#include "imaging/codecs/metafile/MetafileTests.h"

#include "platform/ByteReader.h"

#include <QIODevice>

bool IsEMFStream(QIODevice& stream)
{
    constexpr uint32_t headerRecord = 1;
    constexpr uint32_t signature = 0x464D4520; // " EMF"
    const QByteArray bytes = stream.peek(44);
    TByteReader header(bytes);
    return header.LE<uint32_t>() == headerRecord && header.Seek(40) && header.LE<uint32_t>() == signature;
}

bool IsWMFStream(QIODevice& stream)
{
    constexpr uint32_t placeableKey = 0x9AC6CDD7;
    constexpr int placeableSize = 22;
    constexpr int headerSize = 18;
    const QByteArray bytes = stream.peek(placeableSize + headerSize);
    TByteReader header(bytes);
    if (header.LE<uint32_t>() == placeableKey)
        header.Seek(placeableSize);
    else
        header.Seek(0);
    const int type = header.LE<uint16_t>();
    const int sizeInWords = header.LE<uint16_t>();
    header.Skip(12);
    const int parameters = header.LE<uint16_t>();
    return !header.Failed() && type == 1 && sizeInWords == headerSize / 2 && parameters == 0;
}
