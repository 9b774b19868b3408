#include "imaging/codecs/deepjpeg/JpegEntropy.h"

#include <algorithm>
#include <numeric>

bool TJpegHuffmanTable::Read(TByteReader& segment)
{
    *this = {};
    uint8_t counts[16] = {};
    segment.Bytes(counts, sizeof(counts));
    const size_t total = std::accumulate(std::begin(counts), std::end(counts), size_t(0));
    if (segment.Failed() || total > fSymbols.size() || !segment.Bytes(fSymbols.data(), total))
        return false;
    int code = 0, index = 0;
    for (int length = 1; length <= 16; ++length, code *= 2) {
        fToIndex[size_t(length)] = index - code;
        fEnd[size_t(length)] = code + counts[length - 1];
        if (fEnd[size_t(length)] > 1 << length)
            return false;
        for (; code < fEnd[size_t(length)]; ++code, ++index)
            if (const int free = ShortBits - length; free >= 0)
                std::fill_n(
                    &fShortCodes[size_t(code << free)], 1 << free, TCode { uint8_t(length), fSymbols[size_t(index)] });
    }
    return fIsDefined = true;
}

TJpegHuffmanTable::TCode TJpegHuffmanTable::FindLong(uint32_t next16Bits) const
{
    for (size_t length = ShortBits + 1; length <= 16; ++length)
        if (const int code = int(next16Bits >> (16 - length)); code < fEnd[length])
            return { uint8_t(length), fSymbols[size_t(code + fToIndex[length])] };
    return {};
}

const uint8_t* TJpegBitReader::NextMarker() const
{
    for (const uint8_t* at = fNext; fEnd - at >= 2; ++at)
        if (at[0] == 0xFF && at[1] != 0 && at[1] != 0xFF)
            return at;
    return fEnd;
}

void TJpegBitReader::Restart()
{
    const uint8_t* marker = NextMarker();
    const bool isRestart = marker != fEnd && (marker[1] & 0xF8) == 0xD0;
    const bool failed = Failed() || !isRestart;
    *this = TJpegBitReader(isRestart ? marker + 2 : marker, fEnd);
    fIsBad = failed;
}
