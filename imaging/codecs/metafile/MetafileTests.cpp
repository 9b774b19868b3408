#include "imaging/codecs/metafile/MetafileTests.h"

#include "platform/ByteReader.h"

#include <QIODevice>

bool IsEMFStream(QIODevice& stream)
{
    constexpr uint32_t HeaderRecord = 1;
    constexpr uint32_t Signature = 0x464D4520; // " EMF"
    const QByteArray bytes = stream.peek(44);
    TByteReader header(bytes);
    return header.LE<uint32_t>() == HeaderRecord && header.Seek(40) && header.LE<uint32_t>() == Signature;
}

bool IsWMFStream(QIODevice& stream)
{
    constexpr uint32_t PlaceableKey = 0x9AC6CDD7;
    constexpr int PlaceableSize = 22;
    constexpr int HeaderSize = 18;
    const QByteArray bytes = stream.peek(PlaceableSize + HeaderSize);
    TByteReader header(bytes);
    if (header.LE<uint32_t>() == PlaceableKey)
        header.Seek(PlaceableSize);
    else
        header.Seek(0);
    const int type = header.LE<uint16_t>();
    const int sizeInWords = header.LE<uint16_t>();
    header.Skip(12);
    const int parameters = header.LE<uint16_t>();
    return !header.Failed() && type == 1 && sizeInWords == HeaderSize / 2 && parameters == 0;
}
