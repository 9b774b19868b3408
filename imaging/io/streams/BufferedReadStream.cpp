#include "imaging/io/streams/BufferedReadStream.h"

#include <QBuffer>

#include <cstdlib>

TIEBufferedReadStream::TIEBufferedReadStream(QIODevice& inputStream, int bufferSize, bool useRelativePosition)
    : fStream(inputStream)
    , fPosition(inputStream.pos())
    , fSize(inputStream.size())
    , fRelativePosition(useRelativePosition ? fPosition : 0)
{
    const auto* memory = qobject_cast<const QBuffer*>(&inputStream);
    if (memory && !memory->isWritable()) {
        // Everything is at hand already.
        fBegin = reinterpret_cast<const uint8_t*>(memory->data().constData());
        fNext = fBegin + fPosition;
        fEnd = fBegin + fSize;
        fPosition = 0;
    } else {
        fMemory.resize(size_t(std::max(bufferSize, 1)));
        fBegin = fNext = fEnd = fMemory.data();
    }
}

TIEBufferedReadStream::~TIEBufferedReadStream()
{
    Device();
}

QIODevice& TIEBufferedReadStream::Device()
{
    fStream.seek(Position() + fRelativePosition);
    return fStream;
}

void TIEBufferedReadStream::MoveTo(int64_t position)
{
    const int64_t offset = position - fPosition;
    if (offset >= 0 && offset <= fEnd - fBegin) {
        fNext = fBegin + offset;
    } else {
        fPosition = position;
        fBegin = fNext = fEnd = fMemory.data();
    }
}

int64_t TIEBufferedReadStream::Seek(int64_t offset, TIESeekOrigin origin)
{
    const int64_t current = Position() + fRelativePosition;
    const int64_t base = origin == soBeginning ? fRelativePosition : origin == soCurrent ? current : fSize;
    int64_t target = 0;
    if (origin == soEnd && offset > 0)
        offset = -offset;
    if (__builtin_add_overflow(base, offset, &target))
        target = offset < 0 ? 0 : fSize;
    fOverPosition = target >= fSize;
    MoveTo(std::clamp(target, std::min(fRelativePosition, fSize), fSize));
    return Position();
}

bool TIEBufferedReadStream::Fill()
{
    if (fMemory.empty())
        return false;
    const int64_t position = fPosition + (fNext - fBegin);
    const int64_t wanted = std::min<int64_t>(fSize - position, int64_t(fMemory.size()));
    const int64_t got =
        wanted > 0 && fStream.seek(position) ? fStream.read(reinterpret_cast<char*>(fMemory.data()), wanted) : 0;
    fPosition = position;
    fBegin = fNext = fMemory.data();
    fEnd = fBegin + std::max<int64_t>(got, 0);
    return got > 0;
}

int64_t TIEBufferedReadStream::ReadOn(uint8_t* buffer, int64_t count)
{
    fOverPosition = count > Left();
    if (fOverPosition)
        count = Left();
    int64_t done = 0;
    while (done < count) {
        const int64_t left = count - done;
        if (fNext < fEnd) {
            const int64_t part = std::min<int64_t>(left, fEnd - fNext);
            std::memcpy(buffer + done, fNext, size_t(part));
            fNext += part;
            done += part;
        } else if (left >= int64_t(fMemory.size())) {
            // What doesn't fit into the buffer needn't go through it.
            const int64_t position = fPosition + (fNext - fBegin);
            const int64_t got = fStream.seek(position) ? fStream.read(reinterpret_cast<char*>(buffer + done), left) : 0;
            if (got <= 0)
                break;
            MoveTo(position + got);
            done += got;
        } else if (!Fill()) {
            break;
        }
    }
    if (done < count)
        fOverPosition = true; // the other stream got shorter or failed
    return done;
}

QByteArray TIEBufferedReadStream::Bytes(int64_t count)
{
    fOverPosition = count > Left();
    const bool over = fOverPosition;
    QByteArray bytes(qsizetype(std::clamp<int64_t>(count, 0, Left())), Qt::Uninitialized);
    bytes.truncate(Read(bytes.data(), bytes.size()));
    fOverPosition |= over;
    return bytes;
}

QByteArrayView TIEBufferedReadStream::Peek()
{
    if (fNext == fEnd)
        Fill();
    return QByteArrayView(fNext, fEnd - fNext);
}
