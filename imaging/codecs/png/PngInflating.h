// The pixels of a large PNG file, inflated in half the time that libpng takes, as a rule on a thread of their own. It
// reads them as chunks that hold the same stream uncompressed, and makes the rows meanwhile.
#pragma once

#include "imaging/bitmap/PixelStore.h"
#include "imaging/io/streams/BufferedReadStream.h"

#include <array>
#include <condition_variable>
#include <memory>
#include <span>
#include <thread>

struct inflate_state;

class TPngInflater
{
public:
    // From behind the head of the first chunk with pixels, which inflate to `size` bytes. Null where they are few or
    // hardly compressed, and without memory.
    static std::unique_ptr<TPngInflater> Create(QIODevice& stream, size_t size);
    ~TPngInflater();

    // What the chunks would hold, but for their checksums. Fewer bytes at the end, from where the stream has the rest.
    size_t Read(uint8_t* to, size_t size);

private:
    using TBytes = std::span<uint8_t>;

    // From one thread to the other. The oldest stays in its place while it is used; the first is nothing yet.
    struct TQueue
    {
        std::array<TBytes, 4> Places;
        size_t Filled = 1, Used = 0;

        bool IsEmpty() const { return Filled == Used; }
        bool HasRoom() const { return Filled - Used < Places.size(); }
        TBytes& Oldest() { return Places[Used % Places.size()]; }
        TBytes& Next() { return Places[Filled % Places.size()]; }
    };

    TPngInflater(QIODevice& stream, size_t size, size_t firstChunk);
    bool TakeMemory(size_t places);

    // On the caller's thread
    std::span<const uint8_t> NextPart();
    std::span<const uint8_t> NextPiece();
    std::span<const uint8_t> NextPixels();
    void ReadChunks(TBytes& compressed);
    bool BeginChunk();
    std::span<const uint8_t> End();

    std::unique_ptr<TIEBufferedReadStream> fInput; // until all is inflated
    size_t fLeftInChunk;
    uint32_t fChecksum;
    bool fHasEnded = false; // no chunk with pixels follows, or this one is damaged
    bool fIsAllRead = false;
    std::span<const uint8_t> fPixelsLeft; // of the oldest, not yet in a block
    std::span<const uint8_t> fBlock; // whose head comes first
    std::array<uint8_t, 5> fBlockHead = {};
    std::span<const uint8_t> fPieceLeft; // of the stream without compression
    std::span<const uint8_t> fPart; // that is read now
    bool fHasStreamEnd = false;
    std::array<uint8_t, 13> fStreamEnd = { 1, 0, 0, 0xFF, 0xFF }; // an empty block, the checksums of stream and chunk
    // Of the library's first chunk, whose length it knows already: the rest follows in a second one.
    size_t fLeftInFirst;
    std::array<uint8_t, 12> fSecondHead = {}; // with the checksum of the first chunk before it

    // On the other thread
    void MakeAll(const std::stop_token& stop);
    void MakePixels(TBytes& pixels, const std::stop_token& stop);
    size_t Inflate(std::span<uint8_t> to, const std::stop_token& stop);
    bool TakeCompressed(const std::stop_token& stop);

    const std::unique_ptr<inflate_state> fState;
    size_t fLeft; // to inflate
    bool fHasInput = true;
    bool fIsDamaged = false; // for both, once it is complete
    uint32_t fSum = 1; // of the pixels; so is this

    // Between them
    bool fIsBeside = false; // else all is done on the caller's thread
    TIEPixelStore fMemory;
    size_t fCompressedSize = 0; // is read at once
    std::mutex fMutex;
    std::condition_variable_any fChanged;
    TQueue fCompressed; // an empty one is the end
    TQueue fPixels;
    bool fIsComplete = false;

    std::jthread fThread; // the last member, which ends before the others
};
