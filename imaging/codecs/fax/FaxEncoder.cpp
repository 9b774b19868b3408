#include "imaging/codecs/fax/Fax.h"
#include "imaging/codecs/fax/FaxCodes.h"

#include "platform/ByteReader.h"

#include <algorithm>
#include <array>
#include <bit>

namespace {

constexpr int EncoderSentinels = 4;
constexpr qsizetype FlushSize = 1 << 16;

// Where the colour of a row changes, beginning with 0.
void FindChanges(const uint8_t* row, int width, std::vector<int>& changes)
{
    changes.clear();
    uint64_t last = 0; // the pixel before, in the lowest bit
    for (int x = 0; x < width; x += 64) {
        uint64_t pixels = 0;
        const int left = std::min(width - x, 64);
        if (left == 64)
            pixels = IELoadBE64(row + x / 8);
        else
            for (int i = 0; i < left; i += 8)
                pixels |= uint64_t(row[(x + i) / 8]) << (56 - i);
        uint64_t change = pixels ^ (pixels >> 1 | last << 63);
        last = pixels & 1;
        while (change) {
            const int i = std::countl_zero(change);
            if (i >= left)
                break;
            changes.push_back(x + i);
            change &= ~(uint64_t(1) << 63 >> i);
        }
    }
    changes.insert(changes.end(), EncoderSentinels, width);
}

} // namespace

TIECCITTEncoder::TIECCITTEncoder(
    QIODevice& stream, const TProgressRec& progress, int width, TIECCITTCoding coding, int fillOrder)
    : fStream(stream)
    , fProgress(progress)
    , fWidth(width)
    , fCoding(coding)
    , fFillOrder(fillOrder)
    , fChanges(EncoderSentinels, width) // the row above the first is white
{ }

void TIECCITTEncoder::EncodeRow(const uint8_t* row)
{
    std::swap(fAbove, fChanges);
    FindChanges(row, fWidth, fChanges);
    switch (fCoding) {
    case ieccRLE:
        EncodeAlone();
        PadToByte();
        break;
    case ieccG31D:
        PutEOL();
        EncodeAlone();
        break;
    case ieccG32D:
        PutEOL();
        PutBits(fIsFirst, 1);
        if (fIsFirst)
            EncodeAlone();
        else
            EncodeByDifference();
        break;
    case ieccG4:
        EncodeByDifference();
        break;
    }
    fIsFirst = false;
    if (fOutput.size() >= FlushSize)
        Flush();
}

void TIECCITTEncoder::Finish()
{
    if (fCoding != ieccRLE)
        PutEOL();
    if (fCoding == ieccG4)
        PutEOL();
    PadToByte();
    Flush();
}

void TIECCITTEncoder::EncodeAlone()
{
    bool black = false;
    int position = 0;
    for (const int change : fChanges) {
        PutRun(change - position, black);
        position = change;
        black = !black;
        if (position == fWidth)
            return;
    }
}

void TIECCITTEncoder::EncodeByDifference()
{
    const auto put = [this](TIECCITTCode code) { PutBits(code.Bits, code.Length); };
    const int* next = fChanges.data(); // in this row
    const int* above = fAbove.data(); // the next change to the same colour in the row above
    int position = 0;
    bool black = false;
    while (position < fWidth) {
        const int difference = *next - *above;
        if (above[1] < *next) {
            put(IECCITTPassCode);
            position = above[1];
        } else if (std::abs(difference) <= 3) {
            put(IECCITTVerticalCodes[difference + 3]);
            position = *next++;
            black = !black;
            above += above == fAbove.data() || difference >= 0 ? 1 : -1;
        } else {
            put(IECCITTHorizontalCode);
            PutRun(next[0] - position, black);
            PutRun(next[1] - next[0], !black);
            position = next[1];
            next += 2;
        }
        while (*above <= position && *above < fWidth)
            above += 2;
    }
}

void TIECCITTEncoder::PutRun(int length, bool black)
{
    const std::span<const TIECCITTCode> codes = IECCITTRunCodes(black);
    const auto put = [this](TIECCITTCode code) { PutBits(code.Bits, code.Length); };
    for (; length > IECCITTLongestRun; length -= IECCITTLongestRun)
        put(codes[63 + IECCITTLongestRun / 64]);
    if (length >= 64)
        put(codes[size_t(63 + length / 64)]);
    put(codes[size_t(length % 64)]);
}

void TIECCITTEncoder::PutBits(unsigned bits, int count)
{
    fPending = fPending << count | bits;
    fPendingBits += count;
    if (fPendingBits < 32)
        return;
    fPendingBits -= 32;
    char bytes[4];
    IEStoreBE32(bytes, uint32_t(fPending >> fPendingBits));
    fOutput.append(bytes, 4);
}

void TIECCITTEncoder::PadToByte()
{
    if (fPendingBits & 7)
        PutBits(0, 8 - (fPendingBits & 7));
    for (; fPendingBits > 0; fPendingBits -= 8)
        fOutput.append(char(fPending >> (fPendingBits - 8)));
}

void TIECCITTEncoder::Flush()
{
    if (fFillOrder == 2)
        IEReverseBits(fOutput.data(), size_t(fOutput.size()));
    IECheckedWrite(fStream, fOutput.constData(), fOutput.size(), fProgress);
    fOutput.resize(0);
}

void IEReverseBits(void* bytes, size_t count)
{
    const auto swap = [](uint8_t byte, int distance, int mask) {
        return uint8_t((byte & mask) << distance | (byte >> distance & mask));
    };
    auto* next = static_cast<uint8_t*>(bytes);
    for (size_t i = 0; i < count; ++i)
        next[i] = swap(swap(swap(next[i], 4, 0x0F), 2, 0x33), 1, 0x55);
}
