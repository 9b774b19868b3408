// The start of a file, and how pixels are stored in each kind of it.
#pragma once

#include "imaging/bitmap/Pixels.h"

#include <cstddef>

enum TPSDMode : uint16_t {
    iepsdBitmap,
    iepsdGray,
    iepsdIndexed,
    iepsdRGB,
    iepsdCMYK,
    iepsdMultichannel = 7,
    iepsdDuotone, // shown as gray
    iepsdLab
};

struct TPSDHeader
{
    static constexpr int Size = 26;

    int Version = 1; // 2: lengths have 64 bits and counts of packed bytes 32
    int Channels = 0;
    int Rows = 0;
    int Columns = 0;
    int Depth = 8; // bits of a channel
    int Mode = iepsdRGB;

    bool Read(const uint8_t* bytes); // false: not such a file
    void Write(uint8_t* bytes) const;
    bool IsLarge() const { return Version == 2; }
    size_t RowBytes(int width) const { return (size_t(width) * size_t(Depth) + 7) / 8; }
};

// Rows of single channels become a row of pixels.
using TPSDStoreRow = void (*)(const uint8_t* const* channels, void* pixels, int width);

struct TPSDPixelKind
{
    int Depth;
    int Mode;
    TIEPixelFormat Format;
    int Colors; // channels that make the colour; transparency follows them
    bool HasAlpha;
    TPSDStoreRow Store;
};

const TPSDPixelKind* IEPSDPixelKind(const TPSDHeader& header); // nullptr: can't be decoded

// The row of a single channel as 8-bit values, for transparency and masks.
void IEStorePSDAlpha(const uint8_t* channel, int depth, uint8_t* values, int width);
