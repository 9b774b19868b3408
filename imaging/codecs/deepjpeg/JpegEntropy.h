// Huffman-coded data of ITU-T T.81, annexes C and F.2.2.
#pragma once

#include "platform/ByteReader.h"

#include <array>

class TJpegHuffmanTable
{
public:
    [[nodiscard]] bool Read(TByteReader& segment); // the counts of the 16 lengths, then the symbols
    bool IsDefined() const { return fIsDefined; }

    struct TCode
    {
        uint8_t Length; // 0: there is no such code
        uint8_t Symbol;
    };
    TCode Find(uint32_t next16Bits) const
    {
        const TCode code = fShortCodes[next16Bits >> (16 - ShortBits)];
        return code.Length ? code : FindLong(next16Bits);
    }

private:
    static constexpr int ShortBits = 10;
    TCode FindLong(uint32_t next16Bits) const;

    bool fIsDefined = false;
    std::array<TCode, 1 << ShortBits> fShortCodes = {};
    std::array<int, 17> fEnd = {}; // by length: the first code that isn't used
    std::array<int, 17> fToIndex = {}; // by length: from a code to the place of its symbol
    std::array<uint8_t, 256> fSymbols = {};
};

// Gives zeros from the next marker on, and remembers when they were used.
class TJpegBitReader
{
public:
    TJpegBitReader(const uint8_t* data, const uint8_t* end)
        : fNext(data)
        , fEnd(end)
    { }

    // Leaves at least 16 bits at hand for Signed().
    int Symbol(const TJpegHuffmanTable& table)
    {
        if (fCount < 32)
            Fill();
        const auto code = table.Find(uint32_t(fBits >> 48));
        fIsBad |= code.Length == 0;
        Drop(code.Length);
        return code.Symbol;
    }

    // The value of a category from 0 to 15.
    int Signed(int category)
    {
        const int value = int(fBits >> 1 >> (63 - category));
        const int negative = int(fBits >> 63) - 1;
        Drop(category);
        return value + (negative & (1 - (1 << category)));
    }

    // Category 16 has no further bits.
    int Difference(const TJpegHuffmanTable& table)
    {
        const int category = Symbol(table);
        fIsBad |= category > 16;
        return category >= 16 ? 32768 : Signed(category);
    }

    void Restart(); // goes on behind the next restart marker
    bool Failed() const { return fIsBad || fCount < fPadding; }
    const uint8_t* NextMarker() const;

private:
    void Drop(int count)
    {
        fBits <<= count;
        fCount -= count;
    }

    void Fill()
    {
        for (; fCount <= 56; fCount += 8) {
            if (fNext < fEnd && *fNext != 0xFF) {
                fBits |= uint64_t(*fNext++) << (56 - fCount);
            } else if (fEnd - fNext >= 2 && fNext[1] == 0) {
                fBits |= uint64_t(0xFF) << (56 - fCount);
                fNext += 2;
            } else {
                fPadding += 8;
            }
        }
    }

    const uint8_t* fNext;
    const uint8_t* fEnd;
    uint64_t fBits = 0; // from the top
    int fCount = 0;
    int fPadding = 0;
    bool fIsBad = false;
};
