#include "imaging/io/streams/BufferedWriteStream.h"

#include "imaging/bitmap/Exception.h"

TIEBufferedWriteStream::TIEBufferedWriteStream(QIODevice& outputStream, int bufferSize)
    : fStream(outputStream)
    , fMemory(size_t(std::max(bufferSize, 1)))
    , fNext(fMemory.data())
    , fEnd(fNext + fMemory.size())
{
    open(QIODevice::WriteOnly | QIODevice::Unbuffered);
}

TIEBufferedWriteStream::~TIEBufferedWriteStream()
{
    Flush();
}

bool TIEBufferedWriteStream::Flush()
{
    const qint64 waiting = fNext - fMemory.data();
    if (!fFailed && waiting > 0)
        fFailed = fStream.write(reinterpret_cast<const char*>(fMemory.data()), waiting) != waiting;
    fNext = fMemory.data();
    fEnd = fFailed ? fNext : fNext + fMemory.size();
    return !fFailed;
}

qint64 TIEBufferedWriteStream::WriteOn(const void* buffer, qint64 count)
{
    const auto* bytes = static_cast<const uint8_t*>(buffer);
    if (count <= 0 || !Flush())
        return 0;
    if (count < fEnd - fNext) {
        std::memcpy(fNext, bytes, size_t(count));
        fNext += count;
        return count;
    }
    const qint64 written = fStream.write(reinterpret_cast<const char*>(bytes), count);
    fFailed = written != count;
    if (fFailed)
        fEnd = fNext;
    return std::max<qint64>(written, 0);
}

qint64 TIEBufferedWriteStream::pos() const
{
    return fStream.pos() + (fNext - fMemory.data());
}

qint64 TIEBufferedWriteStream::size() const
{
    return std::max(fStream.size(), pos());
}

bool TIEBufferedWriteStream::seek(qint64 position)
{
    const bool flushed = Flush();
    return fStream.seek(position) && QIODevice::seek(position) && flushed;
}

qint64 TIEBufferedWriteStream::readData(char*, qint64)
{
    throw EIEException("TIEBufferedWriteStream cannot read");
}
