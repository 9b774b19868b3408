// Reads another stream in large pieces, so that parsers fetch single bytes and numbers at no cost.
// It can count positions from where the other stream stands, for an image that lies inside something else.
//
//     TIEBufferedReadStream input(stream);
//     if (input.BE<uint32_t>() != 0x89504E47) ...
#pragma once

#include "platform/ByteReader.h"

#include <QByteArray>
#include <QByteArrayView>

#include <vector>

class QIODevice;

enum TIESeekOrigin : uint8_t { soBeginning, soCurrent, soEnd };

class TIEBufferedReadStream
{
public:
    // The size of inputStream is taken once. Its position belongs to this object, until the destructor puts it behind
    // the bytes that were read here.
    explicit TIEBufferedReadStream(QIODevice& inputStream, int bufferSize = 8192, bool useRelativePosition = false);
    ~TIEBufferedReadStream();

    TIEBufferedReadStream(const TIEBufferedReadStream&) = delete;
    TIEBufferedReadStream& operator=(const TIEBufferedReadStream&) = delete;

    int64_t Position() const { return fPosition + (fNext - fBegin) - fRelativePosition; }
    int64_t Size() const { return fSize - fRelativePosition; }
    int64_t Left() const { return Size() - Position(); }
    // Whether the last read or seek ran past the end: the file is cut off. A seek to the very end counts too.
    bool OverPosition() const { return fOverPosition; }

    // Stays within the stream and gives the new position. The sign of an offset from the end doesn't matter.
    int64_t Seek(int64_t offset, TIESeekOrigin origin = soBeginning);
    void Skip(int64_t count) { Seek(count, soCurrent); }

    // The bytes that there are, up to count.
    int64_t Read(void* buffer, int64_t count)
    {
        if (count < 0 || count > fEnd - fNext)
            return ReadOn(static_cast<uint8_t*>(buffer), count);
        std::memcpy(buffer, fNext, size_t(count));
        fNext += count;
        fOverPosition = false;
        return count;
    }
    QByteArray Bytes(int64_t count); // takes memory only for what is there

    // -1 at the end.
    int Byte()
    {
        uint8_t value;
        return Read(&value, 1) == 1 ? value : -1;
    }
    // 0 when the stream ends before.
    template <TIENumber T> T LE() { return Number<T>(std::endian::little); }
    template <TIENumber T> T BE() { return Number<T>(std::endian::big); }
    template <TIENumber T> T Number(std::endian order)
    {
        uint8_t bytes[sizeof(T)];
        return Read(bytes, sizeof(T)) == sizeof(T) ? IELoad<T>(bytes, order) : T(0);
    }

    // For decoders that take their input in blocks: the bytes at hand from the position on, none only at the end.
    // Valid until the next call; Skip() what was used.
    QByteArrayView Peek();

    // The other stream, put at this position, for a codec that reads on by itself. Seek() before reading here again.
    QIODevice& Device();

private:
    void MoveTo(int64_t position);
    bool Fill();
    int64_t ReadOn(uint8_t* buffer, int64_t count);

    QIODevice& fStream;
    std::vector<uint8_t> fMemory;
    // What is known of fStream from fPosition on: [fBegin, fEnd), of which [fBegin, fNext) was read.
    const uint8_t* fBegin = nullptr;
    const uint8_t* fNext = nullptr;
    const uint8_t* fEnd = nullptr;
    int64_t fPosition = 0;
    int64_t fSize = 0;
    int64_t fRelativePosition = 0;
    bool fOverPosition = false;
};
