// LZW coding in its two dialects: GIF images (least significant bit first) and TIFF strips, which PDF reads too (most
// significant bit first, codes widen one earlier).
// Follows GIF89a, appendix F, and TIFF 6.0, section 13.
#pragma once

#include "imaging/bitmap/Progress.h"

#include <QByteArrayView>

#include <array>
#include <cstdint>
#include <memory>
#include <span>

// ---- Decoding. What is more than `pixels` or `rows` hold is left out; what is missing stays as it was there.

// The data blocks of one image, joined. False when they are damaged; what came before the damage is decoded.
bool IEGIFLZWDecompress(QByteArrayView codes, int minimumCodeSize, std::span<uint8_t> pixels);

// One strip. Answers how many bytes were decoded: fewer than asked for when it is damaged or cut off. Fill order 2: the
// bits of each byte are stored in reverse.
size_t IELZWDecompress(QByteArrayView strip, std::span<uint8_t> rows, int fillOrder = 1);

// ---- Encoding. Feed it the data in pieces of any size, then Finish().

enum TIELZWDialect : uint8_t {
    ielzwGIF, // the minimum code size, then data blocks and their end
    ielzwTIFF // codes only
};

class TIELZWEncoder
{
public:
    TIELZWEncoder(QIODevice& stream, const TProgressRec& progress, TIELZWDialect dialect, int bitsPerPixel = 8);

    void Encode(std::span<const uint8_t> data);
    void Finish();

private:
    static constexpr size_t Places = 1 << 13;

    void Clear();
    void PutCode(int code);
    void PutByte(uint8_t byte);
    void PutBlock();

    QIODevice& fStream;
    const TProgressRec& fProgress;
    const bool fIsGIF;
    const int fClearCode;

    std::array<uint32_t, Places> fStrings; // prefix (12 bits), last byte (8 bits), code (12 bits)
    int fNextCode = 0;
    int fWidth = 0; // bits of a code
    int fPrefix = -1; // code of the string so far

    uint32_t fPending = 0; // bits that don't fill a byte yet
    int fPendingBits = 0;
    std::array<uint8_t, 255> fBlock; // the first byte is its length in a GIF file
    int fBlockSize = 0;
};
