// The forms in which the library keeps its own objects in streams: little-endian numbers, blocks behind their length.
// Whatever can't be read or written raises EIEException.
#pragma once

#include "platform/ByteReader.h"

#include <QByteArray>

class QIODevice;

class TIEFormReader
{
public:
    explicit TIEFormReader(QIODevice& stream)
        : Stream(stream)
    { }
    QIODevice& Stream;

    template <TIENumber T> T Number()
    {
        char bytes[sizeof(T)];
        Read(bytes, sizeof(T));
        return IELoad<T>(bytes, std::endian::little);
    }
    uint8_t Ordinal(uint8_t last);
    int Count(int leastSizeOfEach = 1); // an int32, for which enough bytes are left
    QByteArray Bytes(int64_t count);
    QByteArray Block() { return Bytes(Count()); }

    [[noreturn]] static void Fail(); // "Stream read error"

private:
    void Read(char* bytes, int64_t count);
};

class TIEFormWriter
{
public:
    explicit TIEFormWriter(QIODevice& stream)
        : Stream(stream)
    { }
    QIODevice& Stream;

    template <TIENumber T> void Number(T value)
    {
        char bytes[sizeof(T)];
        IEStore(bytes, value, std::endian::little);
        Bytes({ bytes, sizeof(T) });
    }
    void Count(int64_t count);
    void Bytes(QByteArrayView bytes);
    void Block(QByteArrayView bytes);

    [[noreturn]] static void Fail(); // "Stream write error"
};
