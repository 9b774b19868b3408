#include "imaging/codecs/png/PngInflating.h"

#include "imaging/codecs/png/PngEngine.h"

#include <QIODevice>

#include <isa-l/igzip_lib.h>
#include <libdeflate.h>

#include <cstring>
#include <system_error>
#include <utility>

namespace {

constexpr char PixelChunk[] = "IDAT";
constexpr int ChunkHead = 8;
constexpr size_t CompressedAtOnce = 128 << 10;

// A stream without compression: its head, blocks with their heads, an empty last one, its checksum.
constexpr uint8_t StreamHead[] = { 0x78, 0x01 };
constexpr size_t BlockHead = 5, LargestBlock = 65535, Checksum = 4;
constexpr size_t PixelsAtOnce = 6 * LargestBlock; // all places together fill a large page
// Where the pixels are damaged the library gives up too: one byte, until which it ends the row before, and no block.
constexpr std::array<uint8_t, 1024> Damage = [] {
    std::array<uint8_t, 1024> bytes = { 0, 1, 0, 0xFE, 0xFF };
    std::fill(bytes.begin() + BlockHead, bytes.end(), uint8_t(0xFF));
    return bytes;
}();

uint32_t ChecksumOfHead()
{
    return libdeflate_crc32(0, PixelChunk, 4);
}

} // namespace

std::unique_ptr<TPngInflater> TPngInflater::Create(QIODevice& stream, size_t size)
{
    constexpr size_t WorthTheMemory = 256 << 10, WorthAThread = 2 << 20;
    char head[ChunkHead];
    if (size < WorthTheMemory || !stream.seek(stream.pos() - ChunkHead) || stream.read(head, ChunkHead) != ChunkHead)
        return nullptr;
    const size_t firstChunk = IELoadBE32(head);
    const size_t blocks = (size + LargestBlock - 1) / LargestBlock;
    const size_t stored = sizeof StreamHead + blocks * BlockHead + size + BlockHead + Checksum;
    if (stored <= firstChunk || stored - firstChunk > INT32_MAX)
        return nullptr;
    std::unique_ptr<TPngInflater> made(new TPngInflater(stream, size, firstChunk));
    IEStoreBE32(&made->fSecondHead[Checksum], uint32_t(stored - firstChunk));
    if (!made->TakeMemory(size < WorthAThread ? 1 : made->fPixels.Places.size()))
        return nullptr;
    made->fIsBeside = size >= WorthAThread;
    if (made->fIsBeside)
        try {
            made->fThread = std::jthread([&self = *made](const std::stop_token& stop) { self.MakeAll(stop); });
        } catch (const std::system_error&) {
            made->fIsBeside = false;
        }
    return made;
}

TPngInflater::TPngInflater(QIODevice& stream, size_t size, size_t firstChunk)
    : fInput(std::make_unique<TIEBufferedReadStream>(stream, CompressedAtOnce))
    , fLeftInChunk(firstChunk)
    , fChecksum(ChecksumOfHead())
    , fPieceLeft(StreamHead)
    , fLeftInFirst(firstChunk)
    , fState(std::make_unique_for_overwrite<inflate_state>())
    , fLeft(size)
{
    std::memcpy(&fSecondHead[2 * Checksum], PixelChunk, 4);
    isal_inflate_init(fState.get());
    fState->crc_flag = ISAL_ZLIB;
}

// For so many places in each queue. In one piece it has large pages.
bool TPngInflater::TakeMemory(size_t places)
{
    constexpr size_t LargePage = 2 << 20;
    const size_t pixelsSize = std::min(PixelsAtOnce, fLeft + 1);
    fCompressedSize = std::min(CompressedAtOnce, size_t(fInput->Left()) + 1);
    const size_t size = places * (pixelsSize + fCompressedSize);
    if (!fMemory.Allocate(places > 1 ? std::max(size, LargePage) : size, ieMemory))
        return false;
    uint8_t* next = fMemory.Data();
    for (size_t i = 0; i < places; i++) {
        fPixels.Places[i] = { next, 0 };
        fCompressed.Places[i] = { next + pixelsSize, 0 };
        next += pixelsSize + fCompressedSize;
    }
    return true;
}

TPngInflater::~TPngInflater() = default;

size_t TPngInflater::Read(uint8_t* to, size_t size)
{
    size_t done = 0;
    while (done < size) {
        if (fPart.empty())
            fPart = NextPart();
        if (fPart.empty())
            break;
        const size_t count = std::min(size - done, fPart.size());
        std::copy_n(fPart.data(), count, to + done);
        fPart = fPart.subspan(count);
        done += count;
    }
    return done;
}

std::span<const uint8_t> TPngInflater::NextPart()
{
    if (fLeftInFirst == 0) {
        fLeftInFirst = SIZE_MAX;
        return fSecondHead;
    }
    if (fPieceLeft.empty())
        fPieceLeft = NextPiece();
    const auto part = fPieceLeft.first(std::min(fPieceLeft.size(), fLeftInFirst));
    fPieceLeft = fPieceLeft.subspan(part.size());
    fLeftInFirst -= part.size();
    return part;
}

// The head of a block, then its pixels.
std::span<const uint8_t> TPngInflater::NextPiece()
{
    if (!fBlock.empty())
        return std::exchange(fBlock, {});
    if (fPixelsLeft.empty())
        fPixelsLeft = NextPixels();
    if (fPixelsLeft.empty())
        return End();
    fBlock = fPixelsLeft.first(std::min(fPixelsLeft.size(), LargestBlock));
    fPixelsLeft = fPixelsLeft.subspan(fBlock.size());
    IEStoreLE16(&fBlockHead[1], uint16_t(fBlock.size()));
    IEStoreLE16(&fBlockHead[3], uint16_t(~fBlock.size()));
    return fBlockHead;
}

// None when all are complete, or the next ones are damaged.
std::span<const uint8_t> TPngInflater::NextPixels()
{
    if (!fIsBeside) {
        if (fIsComplete)
            return {};
        MakePixels(fPixels.Places[0], {});
        fIsComplete = fLeft == 0 || fIsDamaged;
        return fPixels.Places[0];
    }
    std::unique_lock lock(fMutex);
    fPixels.Used++;
    fChanged.notify_one();
    while (fPixels.IsEmpty() || (!fIsAllRead && fCompressed.HasRoom())) {
        if (!fIsAllRead && fCompressed.HasRoom()) {
            lock.unlock();
            ReadChunks(fCompressed.Next());
            lock.lock();
            fCompressed.Filled++;
            fChanged.notify_one();
        } else if (!fIsComplete) {
            fChanged.wait(lock);
        } else {
            fPixels.Used--; // nothing follows it
            return {};
        }
    }
    return fPixels.Oldest();
}

// What follows all blocks. The stream is put where the next chunk begins.
std::span<const uint8_t> TPngInflater::End()
{
    if (fLeft > 0)
        return Damage;
    if (!std::exchange(fHasStreamEnd, true)) {
        IEStoreBE32(&fStreamEnd[BlockHead], fSum);
        return std::span(fStreamEnd).first(fStreamEnd.size() - (fIsDamaged ? Checksum : 0));
    }
    if (fIsDamaged)
        throw EIEPngException("A checksum is wrong"); // by now the last row has been made
    if (fInput && !fHasEnded)
        fInput->Skip(int64_t(fLeftInChunk + Checksum));
    fInput.reset();
    return {};
}

void TPngInflater::ReadChunks(TBytes& compressed)
{
    compressed = { compressed.data(), fCompressedSize };
    size_t size = 0;
    while (size < compressed.size() && !fHasEnded) {
        const size_t wanted = std::min(compressed.size() - size, fLeftInChunk);
        const auto got = size_t(fInput->Read(&compressed[size], int64_t(wanted)));
        fChecksum = libdeflate_crc32(fChecksum, &compressed[size], got);
        size += got;
        fLeftInChunk -= got;
        fHasEnded = got < wanted;
        if (fLeftInChunk == 0 && fInput->BE<uint32_t>() != fChecksum) {
            size -= std::min(size, Checksum); // without its own checksum the stream counts as damaged
            fHasEnded = true;
        } else if (fLeftInChunk == 0) {
            fHasEnded = !BeginChunk();
        }
    }
    compressed = compressed.first(size);
    fIsAllRead = size == 0;
}

bool TPngInflater::BeginChunk()
{
    char head[ChunkHead];
    if (fInput->Read(head, ChunkHead) != ChunkHead)
        return false;
    fLeftInChunk = IELoadBE32(head);
    fChecksum = ChecksumOfHead();
    const bool hasPixels = std::memcmp(head + 4, PixelChunk, 4) == 0;
    if (!hasPixels)
        fInput->Skip(-ChunkHead);
    return hasPixels;
}

void TPngInflater::MakeAll(const std::stop_token& stop)
{
    std::unique_lock lock(fMutex);
    while (!fIsComplete && fChanged.wait(lock, stop, [this] { return fPixels.HasRoom(); })) {
        lock.unlock();
        MakePixels(fPixels.Next(), stop);
        lock.lock();
        fPixels.Filled++;
        fIsComplete = fLeft == 0 || fIsDamaged;
        fChanged.notify_one();
    }
}

void TPngInflater::MakePixels(TBytes& pixels, const std::stop_token& stop)
{
    const size_t wanted = std::min(fLeft, PixelsAtOnce);
    const size_t room = std::min(fLeft + 1, PixelsAtOnce); // to look at the end of the stream too
    const size_t inflated = Inflate({ pixels.data(), room }, stop);
    const size_t size = std::min(inflated, wanted);
    fIsDamaged |= inflated < room && (size < wanted || fState->block_state != ISAL_BLOCK_FINISH);
    fLeft -= size;
    pixels = { pixels.data(), size };
    fSum = libdeflate_adler32(fSum, pixels.data(), size);
}

size_t TPngInflater::Inflate(std::span<uint8_t> to, const std::stop_token& stop)
{
    fState->next_out = to.data();
    fState->avail_out = uint32_t(to.size());
    while (fState->avail_out > 0 && fState->block_state != ISAL_BLOCK_FINISH && !fIsDamaged) {
        const bool hasInput = fState->avail_in > 0 || TakeCompressed(stop);
        const uint32_t room = fState->avail_out;
        fIsDamaged = isal_inflate(fState.get()) != ISAL_DECOMP_OK;
        if (!hasInput && fState->avail_out == room)
            break;
    }
    return to.size() - fState->avail_out;
}

bool TPngInflater::TakeCompressed(const std::stop_token& stop)
{
    if (!fHasInput)
        return false;
    if (fIsBeside) {
        std::unique_lock lock(fMutex);
        fCompressed.Used++;
        fChanged.notify_one();
        fHasInput = fChanged.wait(lock, stop, [this] { return !fCompressed.IsEmpty(); });
    } else {
        ReadChunks(fCompressed.Oldest());
    }
    fHasInput = fHasInput && !fCompressed.Oldest().empty();
    if (fHasInput) {
        fState->next_in = fCompressed.Oldest().data();
        fState->avail_in = uint32_t(fCompressed.Oldest().size());
    }
    return fHasInput;
}
