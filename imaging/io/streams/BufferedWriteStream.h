// Collects small writes for another stream.
#pragma once

#include "platform/ByteReader.h"

#include <QIODevice>

#include <vector>

class TIEBufferedWriteStream final : public QIODevice
{
public:
    explicit TIEBufferedWriteStream(QIODevice& outputStream, int bufferSize = 8192);
    ~TIEBufferedWriteStream() override; // flushes; call Flush() before where the result matters

    // The count that was taken. Once the other stream has failed nothing more is.
    qint64 Write(const void* buffer, qint64 count)
    {
        if (count < 0 || count > fEnd - fNext)
            return WriteOn(buffer, count);
        std::memcpy(fNext, buffer, size_t(count));
        fNext += count;
        return count;
    }
    bool Byte(uint8_t value) { return Write(&value, 1) == 1; }
    template <TIENumber T> bool LE(T value) { return Number(value, std::endian::little); }
    template <TIENumber T> bool BE(T value) { return Number(value, std::endian::big); }
    template <TIENumber T> bool Number(T value, std::endian order)
    {
        uint8_t bytes[sizeof(T)];
        IEStore(bytes, value, order);
        return Write(bytes, sizeof(T)) == sizeof(T);
    }

    bool Flush(); // false if this or any earlier write failed
    bool Failed() const { return fFailed; }

    // Positions are those of the other stream.
    bool isSequential() const override { return false; }
    qint64 pos() const override;
    qint64 size() const override;
    bool seek(qint64 position) override;

protected:
    qint64 readData(char*, qint64) override; // raises EIEException
    qint64 writeData(const char* data, qint64 size) override { return Write(data, size); }

private:
    qint64 WriteOn(const void* buffer, qint64 count);

    QIODevice& fStream;
    std::vector<uint8_t> fMemory;
    uint8_t* fNext = nullptr;
    uint8_t* fEnd = nullptr; // fNext when failed, so that every write ends in WriteOn
    bool fFailed = false;
};
