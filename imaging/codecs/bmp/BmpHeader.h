// What stands before the pixels of a Windows bitmap.
#pragma once

#include "imaging/bitmap/Pixels.h"
#include "imaging/io/registry/ParamTypes.h"

#include <array>
#include <cstdint>
#include <vector>

class TIEBufferedReadStream;

enum TIEBMPCoding : uint32_t {
    iebmpPlain = 0,
    iebmpRLE8 = 1,
    iebmpRLE4 = 2,
    iebmpBitFields = 3,
    iebmpJPEG = 4,
    iebmpPNG = 5,
    iebmpAlphaFields = 6
};

constexpr int64_t IEBMPRowLength(int64_t width, int bits)
{
    return (width * bits + 31) / 32 * 4;
}

struct TIEBMPHeader
{
    uint32_t Size = 0; // of the information header; it tells which one it is
    TIOBMPVersion Version = ioBMP_BM3;
    int64_t Width = 0;
    int64_t Height = 0;
    bool TopDown = false;
    int Bits = 0;
    uint32_t Coding = iebmpPlain;
    int XPixelsPerMeter = 0;
    int YPixelsPerMeter = 0;
    uint32_t ColorsUsed = 0;
    std::array<uint32_t, 4> Masks = {}; // red, green, blue, alpha; alpha 0: there is none

    std::vector<TRGB> Palette;
};

// Reads headers, palette and masks. `pixelOffset` is where the pixels begin, 0 if right behind them.
// False: this is no bitmap that could be decoded.
bool IEReadBMPHeader(TIEBufferedReadStream& input, int64_t pixelOffset, TIEBMPHeader& header);
