#include "imaging/io/metadata/ExifBlock.h"
#include "platform/ByteReader.h"

#include <QIODevice>

#include <optional>

namespace {

constexpr int64_t SearchedAtOnce = 128; // positions around a hint
constexpr int64_t ChunkSize = 128 << 10;
constexpr int64_t SearchedInAll = 128 << 20; // more than a photo takes; other files may be of any size
constexpr int64_t Overlap = 8; // a header or signature that a chunk's end cuts is seen in the next one
constexpr int TiffHeaderSize = 8;

// The byte order, when 4 bytes begin a header.
std::optional<std::endian> HeaderOrder(const char* bytes)
{
    if (bytes[0] != bytes[1] || (bytes[0] != 'I' && bytes[0] != 'M'))
        return {};
    const std::endian order = bytes[0] == 'I' ? std::endian::little : std::endian::big;
    const auto version = IELoad<uint16_t>(bytes + 2, order);
    const bool isKnown = version == 42 || version == 20306 || version == 21330; // the last two: a maker's camera files
    return isKnown ? std::optional(order) : std::nullopt;
}

bool IsHeaderAt(QIODevice& stream, int64_t position)
{
    char header[TiffHeaderSize];
    if (!stream.seek(position) || stream.read(header, TiffHeaderSize) != TiffHeaderSize)
        return false;
    const auto order = HeaderOrder(header);
    if (!order)
        return false;
    const int64_t directory = IELoad<uint32_t>(header + 4, *order);
    for (const int64_t place : { directory, position + directory }) {
        char count[2];
        if (directory < stream.size() && place < stream.size() && stream.seek(place) && stream.read(count, 2) == 2) {
            const auto entries = IELoad<uint16_t>(count, *order);
            if (entries >= 1 && entries < 8192)
                return true;
        }
    }
    return false;
}

int64_t SearchFrom(QIODevice& stream, int64_t start)
{
    if (!stream.seek(start))
        return -1;
    const QByteArray bytes = stream.read(SearchedAtOnce + 3);
    for (qsizetype i = 0; i + 4 <= bytes.size(); ++i)
        if (HeaderOrder(bytes.constData() + i) && IsHeaderAt(stream, start + i))
            return start + i;
    return -1;
}

int64_t SearchAll(QIODevice& stream, int64_t start)
{
    int64_t last = -1;
    const int64_t end = start + SearchedInAll;
    while (start < end && stream.seek(start)) {
        const QByteArray chunk = stream.read(ChunkSize);
        for (qsizetype i = 0; i + Overlap <= chunk.size(); ++i) {
            const char* bytes = chunk.constData() + i;
            if (*bytes == 'E' && std::memcmp(bytes, "Exif\0", 5) == 0) {
                if (const int64_t found = SearchFrom(stream, start + i); found >= 0)
                    return found;
            } else if (HeaderOrder(bytes) && IsHeaderAt(stream, start + i)) {
                last = start + i;
            }
        }
        if (chunk.size() < ChunkSize)
            break;
        start += ChunkSize - Overlap + 1;
    }
    return last;
}

} // namespace

int64_t IEFindTIFFHeader(QIODevice& stream)
{
    const qint64 start = stream.pos();
    int64_t found = SearchFrom(stream, start);
    if (found < 0)
        found = SearchAll(stream, start);
    stream.seek(start);
    return found;
}
