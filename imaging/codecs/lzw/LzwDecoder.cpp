#include "imaging/codecs/lzw/Lzw.h"

#include "platform/ByteReader.h"

#include <QByteArray>

#include <algorithm>
#include <vector>

namespace {

constexpr int TableSize = 4096;

// The bits of a code stream, held in a 64-bit window.
class TLowFirstBits
{
public:
    static constexpr bool EarlyWidening = false;

    explicit TLowFirstBits(QByteArrayView codes)
        : fNext(reinterpret_cast<const uint8_t*>(codes.data()))
        , fEnd(fNext + codes.size())
    { }

    int Next(int width) // -1 at the end
    {
        if (fCount < width) {
            if (fEnd - fNext >= 8) {
                fWindow |= IELoadLE64(fNext) << fCount;
                fNext += (63 - fCount) >> 3;
                fCount |= 56;
            } else {
                for (; fNext < fEnd && fCount <= 56; fCount += 8)
                    fWindow |= uint64_t(*fNext++) << fCount;
            }
            if (fCount < width)
                return -1;
        }
        const int code = int(fWindow & ((1u << width) - 1));
        fWindow >>= width;
        fCount -= width;
        return code;
    }
    bool AtEnd() const { return fNext == fEnd && fCount < 8; }

private:
    const uint8_t* fNext;
    const uint8_t* fEnd;
    uint64_t fWindow = 0;
    int fCount = 0;
};

class THighFirstBits
{
public:
    static constexpr bool EarlyWidening = true;

    explicit THighFirstBits(QByteArrayView codes)
        : fNext(reinterpret_cast<const uint8_t*>(codes.data()))
        , fEnd(fNext + codes.size())
    { }

    int Next(int width)
    {
        if (fCount < width) {
            if (fEnd - fNext >= 8) {
                fWindow |= IELoadBE64(fNext) >> fCount;
                fNext += (63 - fCount) >> 3;
                fCount |= 56;
            } else {
                for (; fNext < fEnd && fCount <= 56; fCount += 8)
                    fWindow |= uint64_t(*fNext++) << (56 - fCount);
            }
            if (fCount < width)
                return -1;
        }
        const int code = int(fWindow >> (64 - width));
        fWindow <<= width;
        fCount -= width;
        return code;
    }
    bool AtEnd() const { return fNext == fEnd && fCount < 8; }

private:
    const uint8_t* fNext;
    const uint8_t* fEnd;
    uint64_t fWindow = 0;
    int fCount = 0;
};

// Every string but the single bytes is a piece of what was decoded before: the table only tells where it stands.
template <typename TBits> class TDecoder
{
public:
    TDecoder(QByteArrayView codes, int symbolBits, std::span<uint8_t> output)
        : fBits(codes)
        , fSymbolBits(symbolBits)
        , fClearCode(1 << symbolBits)
        , fBegin(output.data())
        , fOut(output.data())
        , fEnd(output.data() + output.size())
    {
        for (int i = 0; i < fClearCode; i++) {
            fSymbols[size_t(i)] = uint8_t(i);
            fStart[size_t(i)] = &fSymbols[size_t(i)];
            fLength[size_t(i)] = 1;
        }
        Clear();
    }

    bool Decode()
    {
        const int endCode = fClearCode + 1;
        const uint8_t* previous = nullptr;
        size_t previousLength = 0;
        while (fOut < fEnd) {
            int code = fBits.Next(fWidth);
            if (code < 0)
                return true;
            if (code == fClearCode) {
                Clear();
                previous = nullptr;
                continue;
            }
            if (code == endCode)
                return previous || fBits.AtEnd();
            if (!previous) {
                if (code >= fNextCode) {
                    if (TBits::EarlyWidening)
                        return false;
                    code = 0;
                }
            } else {
                if (code > fNextCode)
                    return false;
                if (fNextCode < TableSize)
                    AddString(previous, previousLength + 1);
                else if (TBits::EarlyWidening)
                    return false;
            }
            previous = fOut;
            previousLength = fLength[size_t(code)];
            Copy(fStart[size_t(code)], previousLength);
        }
        return true;
    }

    size_t Decoded() const { return size_t(fOut - fBegin); }

private:
    void Clear()
    {
        fNextCode = fClearCode + 2;
        fWidth = fSymbolBits + 1;
    }

    void AddString(const uint8_t* start, size_t length)
    {
        fStart[size_t(fNextCode)] = start;
        fLength[size_t(fNextCode)] = uint16_t(length);
        ++fNextCode;
        if (fNextCode == (1 << fWidth) - TBits::EarlyWidening && fWidth < 12)
            ++fWidth;
    }

    void Copy(const uint8_t* from, size_t length)
    {
        const size_t room = size_t(fEnd - fOut);
        if (length == 1) {
            *fOut++ = *from;
            return;
        }
        if (from + length > fOut && from <= fOut) { // it ends with the first byte of its own copy
            length = std::min(length, room);
            for (size_t i = 0; i < length; i++)
                fOut[i] = from[i];
        } else if (length + sizeof(uint64_t) <= room) {
            for (size_t i = 0; i < length; i += sizeof(uint64_t)) {
                uint64_t piece; // may hold more than the string, which the next one overwrites
                std::memcpy(&piece, from + i, sizeof piece);
                std::memcpy(fOut + i, &piece, sizeof piece);
            }
        } else {
            length = std::min(length, room);
            std::memcpy(fOut, from, length);
        }
        fOut += length;
    }

    TBits fBits;
    const int fSymbolBits;
    const int fClearCode;
    uint8_t* const fBegin;
    uint8_t* fOut;
    uint8_t* const fEnd;
    int fNextCode = 0;
    int fWidth = 0;
    std::array<const uint8_t*, TableSize> fStart;
    std::array<uint16_t, TableSize> fLength;
    std::array<uint8_t, 2048> fSymbols;
};

QByteArray WithReversedBits(QByteArrayView bytes)
{
    static constexpr auto Reversed = [] {
        std::array<uint8_t, 256> table = {};
        for (unsigned i = 0; i < 256; i++)
            for (unsigned bit = 0; bit < 8; bit++)
                table[i] = uint8_t(table[i] | (i >> bit & 1) << (7 - bit));
        return table;
    }();
    QByteArray result(bytes.size(), Qt::Uninitialized);
    std::ranges::transform(bytes, result.begin(), [](char byte) { return char(Reversed[uint8_t(byte)]); });
    return result;
}

// Early writers of TIFF files used the GIF dialect.
bool IsOldStyle(QByteArrayView strip)
{
    return strip.size() > 1 && strip[0] == 0 && (strip[1] & 1);
}

} // namespace

bool IEGIFLZWDecompress(QByteArrayView codes, int minimumCodeSize, std::span<uint8_t> pixels)
{
    // Some writers take more bits than a pixel has.
    if (minimumCodeSize < 1 || minimumCodeSize > 11)
        return false;
    return TDecoder<TLowFirstBits>(codes, minimumCodeSize, pixels).Decode();
}

size_t IELZWDecompress(QByteArrayView strip, std::span<uint8_t> rows, int fillOrder)
{
    QByteArray reversed;
    if (fillOrder == 2) {
        reversed = WithReversedBits(strip);
        strip = reversed;
    }
    if (IsOldStyle(strip)) {
        TDecoder<TLowFirstBits> decoder(strip, 8, rows);
        decoder.Decode();
        return decoder.Decoded();
    }
    TDecoder<THighFirstBits> decoder(strip, 8, rows);
    decoder.Decode();
    return decoder.Decoded();
}
