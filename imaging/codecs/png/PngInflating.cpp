#include "imaging/codecs/png/PngInflating.h"

#include "imaging/io/streams/BufferedReadStream.h"
#include "imaging/io/streams/StreamHelpers.h"

#include <QIODevice>

#include <libdeflate.h>
#include <optional>

#include <cstring>
#include <sys/mman.h>

namespace {

constexpr char PixelChunk[] = "IDAT";
constexpr size_t Checksum = 4;
constexpr uint8_t StreamHead[] = { 0x78, 0x01 }, NoChecksum[Checksum] = {};

} // namespace

bool TInflatedPng::Take(QIODevice& stream, size_t size)
{
    constexpr size_t Largest = 256 << 20; // takes half a second, in which nobody can stop it
    const qint64 start = stream.pos();
    return (size <= Largest && Inflate(stream, size)) || (stream.seek(start) && false);
}

bool TInflatedPng::Inflate(QIODevice& stream, size_t size)
{
    constexpr int ChunkHead = 8, BufferSize = 256 << 10;
    stream.seek(stream.pos() - ChunkHead);
    TIEBufferedReadStream input(stream, BufferSize);
    const size_t room = std::min(size_t(input.Left()), size + BufferSize);
    TIEPixelStore compressed;
    if (!compressed.Allocate(room, ieMemory))
        return false;
    size_t known = 0;
    std::optional<size_t> firstChunk;
    for (char head[ChunkHead]; input.Read(head, ChunkHead) == ChunkHead && std::memcmp(head + 4, PixelChunk, 4) == 0;) {
        const size_t length = IELoadBE32(head);
        uint8_t* const data = compressed.Data() + known;
        if (length > room - known || input.Read(data, int64_t(length)) != int64_t(length)
            || input.BE<uint32_t>() != libdeflate_crc32(libdeflate_crc32(0, PixelChunk, 4), data, length))
            return false;
        known += length;
        firstChunk = firstChunk.value_or(length);
    }
    input.Skip(-ChunkHead);
    return fPixels.Allocate(size, ieMemory)
        && IEZDecompressWhole({ compressed.Data(), qsizetype(known) }, { fPixels.Data(), size }) == size
        && Store(firstChunk.value_or(0));
}

// The length of the first chunk has been read already: what doesn't go into it follows in a second one.
bool TInflatedPng::Store(size_t firstChunk)
{
    constexpr size_t LargestBlock = 65535;
    const std::span<const uint8_t> pixels(fPixels.Data(), fPixels.Size());
    fBlockHeads.resize((pixels.size() + LargestBlock - 1) / LargestBlock);
    const size_t size = sizeof StreamHead + fBlockHeads.size() * sizeof(TBlockHead) + pixels.size() + sizeof NoChecksum;
    if (size <= firstChunk)
        return false;
    IEStoreBE32(&fSecondHead[Checksum], uint32_t(size - firstChunk));
    std::memcpy(&fSecondHead[Checksum + 4], PixelChunk, 4);
    fLeftInFirst = firstChunk;
    Add(StreamHead);
    for (size_t i = 0; i < fBlockHeads.size(); i++) {
        const std::span<const uint8_t> block =
            pixels.subspan(i * LargestBlock, std::min(LargestBlock, pixels.size() - i * LargestBlock));
        fBlockHeads[i][0] = i + 1 == fBlockHeads.size(); // the last
        IEStoreLE16(&fBlockHeads[i][1], uint16_t(block.size()));
        IEStoreLE16(&fBlockHeads[i][3], uint16_t(~block.size()));
        Add(fBlockHeads[i]);
        Add(block);
    }
    Add(NoChecksum); // the stream's
    Add(NoChecksum); // the chunk's
    return true;
}

void TInflatedPng::Add(std::span<const uint8_t> part)
{
    if (part.size() > fLeftInFirst) {
        fParts.push_back(part.first(fLeftInFirst));
        fParts.push_back(fSecondHead);
        part = part.subspan(fLeftInFirst);
        fLeftInFirst = SIZE_MAX;
    }
    fParts.push_back(part);
    fLeftInFirst -= part.size();
}

size_t TInflatedPng::Read(uint8_t* to, size_t size)
{
    size_t done = 0;
    while (done < size && fNext < fParts.size()) {
        std::span<const uint8_t>& part = fParts[fNext];
        const size_t count = std::min(size - done, part.size());
        std::copy_n(part.data(), count, to + done);
        Release(part.data());
        part = part.subspan(count);
        done += count;
        if (part.empty())
            fNext++;
    }
    return done;
}

// The memory before this place is given back, since the rows need as much.
void TInflatedPng::Release(const uint8_t* place)
{
    constexpr size_t Step = 4 << 20; // whole large pages
    const size_t read = reinterpret_cast<uintptr_t>(place) - reinterpret_cast<uintptr_t>(fPixels.Data());
    if (read < fPixels.Size() && read >= fReleased + Step) {
        madvise(fPixels.Data() + fReleased, Step, MADV_DONTNEED);
        fReleased += Step;
    }
}
