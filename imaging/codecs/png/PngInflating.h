// The pixels of a PNG file, inflated at once in half the time that it takes row by row. The library reads them as
// chunks that hold the same stream uncompressed.
#pragma once

#include "imaging/bitmap/PixelStore.h"

#include <array>
#include <span>
#include <vector>

class QIODevice;

class TInflatedPng
{
public:
    // From behind the head of the first chunk with pixels, to where the others end. They have to inflate to `size`
    // bytes. False, and the stream is where it was: what is damaged or huge is better read step by step.
    bool Take(QIODevice& stream, size_t size);

    // What the chunks would hold, but for their checksums. Fewer bytes at the end, from where the stream has the rest.
    size_t Read(uint8_t* to, size_t size);

private:
    using TBlockHead = std::array<uint8_t, 5>;

    bool Inflate(QIODevice& stream, size_t size);
    bool Store(size_t firstChunk);
    void Add(std::span<const uint8_t> part);
    void Release(const uint8_t* place);

    TIEPixelStore fPixels;
    size_t fReleased = 0; // of their memory
    std::vector<TBlockHead> fBlockHeads;
    std::array<uint8_t, 12> fSecondHead = {}; // with the checksum of the first chunk before it
    size_t fLeftInFirst = 0;
    std::vector<std::span<const uint8_t>> fParts; // in their order
    size_t fNext = 0;
};
