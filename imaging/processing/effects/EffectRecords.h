// What the stream records of descriptions and of chains are made of: little-endian numbers, and texts behind their
// length. Whatever can't be read or written raises EIEException.
#pragma once

#include "platform/ByteReader.h"

#include <QByteArray>

#include <functional>

class QIODevice;

constexpr int32_t IEEffectsEndMarker = 42;

[[noreturn]] void IERaiseCorruptEffects(); // "File stream is corrupt"

class TIEEffectsReader
{
public:
    explicit TIEEffectsReader(QIODevice& stream)
        : fStream(stream)
    { }

    template <TIENumber T = int32_t> T Number() { return IELoad<T>(Bytes(sizeof(T)).constData(), std::endian::little); }
    QByteArray Bytes(qint64 count);
    QByteArray Text() { return Bytes(Number()); }
    void ExpectTag(const QByteArray& tag, const char* error);
    void ExpectEnd();
    qint64 Left() const;

private:
    QIODevice& fStream;
};

class TIEEffectsWriter
{
public:
    explicit TIEEffectsWriter(QIODevice& stream)
        : fStream(stream)
    { }

    template <TIENumber T> void Number(T value)
    {
        char bytes[sizeof(T)];
        IEStore(bytes, value, std::endian::little);
        Bytes({ bytes, sizeof(T) });
    }
    void Bytes(QByteArrayView bytes);
    void Text(const QByteArray& text);

private:
    QIODevice& fStream;
};

void IEWriteEffectsFile(const QString& fileName, const std::function<void(QIODevice&)>& write);
void IEReadEffectsFile(const QString& fileName, const std::function<void(QIODevice&)>& read);
