#include "imaging/codecs/lzw/Lzw.h"

#include <QIODevice>

#include <algorithm>

namespace {

constexpr uint32_t NoString = 0xFFFFFFFF;
constexpr int LongestCode = 12;

} // namespace

TIELZWEncoder::TIELZWEncoder(QIODevice& stream, const TProgressRec& progress, TIELZWDialect dialect, int bitsPerPixel)
    : fStream(stream)
    , fProgress(progress)
    , fIsGIF(dialect == ielzwGIF)
    , fClearCode(1 << (fIsGIF ? std::clamp(bitsPerPixel, 2, 8) : 8))
{
    if (fIsGIF) {
        const auto minimumCodeSize = uint8_t(std::clamp(bitsPerPixel, 2, 8));
        IECheckedWrite(fStream, &minimumCodeSize, 1, fProgress);
    }
    Clear();
    PutCode(fClearCode);
}

void TIELZWEncoder::Clear()
{
    fStrings.fill(NoString);
    fNextCode = fClearCode + 2;
    fWidth = std::countr_zero(unsigned(fClearCode)) + 1;
}

void TIELZWEncoder::Encode(std::span<const uint8_t> data)
{
    const int lastCode = fIsGIF ? 4095 : 4093;
    auto next = data.begin();
    if (fPrefix < 0 && next != data.end())
        fPrefix = *next++;
    for (; next != data.end(); ++next) {
        const uint32_t string = uint32_t(fPrefix) << 8 | *next;
        size_t place = (string * 0x9E3779B1u) >> 19;
        while (fStrings[place] != NoString && fStrings[place] >> LongestCode != string)
            place = (place + 1) % Places;
        if (fStrings[place] != NoString) {
            fPrefix = int(fStrings[place] & ((1u << LongestCode) - 1));
            continue;
        }
        PutCode(fPrefix);
        if (fNextCode <= lastCode) {
            fStrings[place] = string << LongestCode | uint32_t(fNextCode++);
        } else {
            PutCode(fClearCode);
            Clear();
        }
        fPrefix = *next;
    }
}

void TIELZWEncoder::Finish()
{
    if (fPrefix >= 0)
        PutCode(fPrefix);
    PutCode(fClearCode + 1);
    if (fPendingBits > 0)
        PutByte(uint8_t(fIsGIF ? fPending : fPending << (8 - fPendingBits)));
    PutBlock();
    constexpr uint8_t EndOfBlocks = 0;
    if (fIsGIF)
        IECheckedWrite(fStream, &EndOfBlocks, 1, fProgress);
}

void TIELZWEncoder::PutCode(int code)
{
    if (fIsGIF) {
        fPending |= uint32_t(code) << fPendingBits;
        for (fPendingBits += fWidth; fPendingBits >= 8; fPendingBits -= 8) {
            PutByte(uint8_t(fPending));
            fPending >>= 8;
        }
    } else {
        fPending = fPending << fWidth | uint32_t(code);
        for (fPendingBits += fWidth; fPendingBits >= 8; fPendingBits -= 8)
            PutByte(uint8_t(fPending >> (fPendingBits - 8)));
    }
    const int lastOfWidth = (1 << fWidth) - (fIsGIF ? 1 : 2);
    if (fNextCode > lastOfWidth && fWidth < LongestCode)
        ++fWidth;
}

void TIELZWEncoder::PutByte(uint8_t byte)
{
    constexpr int LongestBlock = 254;
    fBlock[size_t(++fBlockSize)] = byte;
    if (fBlockSize == LongestBlock)
        PutBlock();
}

void TIELZWEncoder::PutBlock()
{
    if (fBlockSize == 0)
        return;
    fBlock[0] = uint8_t(fBlockSize);
    const int begin = fIsGIF ? 0 : 1;
    IECheckedWrite(fStream, &fBlock[size_t(begin)], fBlockSize + 1 - begin, fProgress);
    fBlockSize = 0;
}
