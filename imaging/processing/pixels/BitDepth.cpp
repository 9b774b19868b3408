#include "imaging/processing/pixels/BitDepth.h"

#include "imaging/processing/pixels/BitRows.h"

#include <cstring>

namespace {

int IndexAt(const uint8_t* row, int bits, int x)
{
    switch (bits) {
    case 1:
        return IEGetBit(row, size_t(x));
    case 4:
        return x % 2 ? row[x / 2] & 15 : row[x / 2] >> 4;
    default:
        return row[x];
    }
}

void PutIndex(uint8_t* row, int bits, int x, int index)
{
    switch (bits) {
    case 1:
        IESetBit(row, size_t(x), index & 1);
        break;
    case 4:
        row[x / 2] = x % 2 ? uint8_t((row[x / 2] & 0xF0) | (index & 15)) : uint8_t(index << 4);
        break;
    default:
        row[x] = uint8_t(index);
    }
}

int RowBytes(int bits, int width)
{
    return bits == 1 || bits == 4 || bits == 8 || bits == 24 ? (width * bits + 7) / 8 : 0;
}

} // namespace

int IEConvertRowBitDepth(const uint8_t* source, uint8_t* dest, int sourceBits, int destBits, int width,
    std::span<const TRGB> palette, const std::function<int(TRGB)>& paletteIndex)
{
    const int bytes = RowBytes(destBits, width);
    auto* colors = reinterpret_cast<TRGB*>(dest);
    if (sourceBits == destBits) {
        std::memcpy(dest, source, size_t(bytes));
    } else if (sourceBits == 32 && destBits == 24) {
        for (int x = 0; x < width; ++x)
            colors[x] = { source[x * 4], source[x * 4 + 1], source[x * 4 + 2] };
    } else if (sourceBits == 24 && (destBits == 4 || destBits == 8) && paletteIndex) {
        for (int x = 0; x < width; ++x)
            PutIndex(dest, destBits, x, paletteIndex({ source[x * 3], source[x * 3 + 1], source[x * 3 + 2] }));
    } else if (sourceBits <= 8 && destBits == 24) {
        for (int x = 0; x < width; ++x) {
            const size_t index = size_t(IndexAt(source, sourceBits, x));
            colors[x] = index < palette.size() ? palette[index] : TRGB {};
        }
    } else if (sourceBits < destBits && destBits <= 8) {
        for (int x = 0; x < width; ++x)
            PutIndex(dest, destBits, x, IndexAt(source, sourceBits, x));
    } else if (sourceBits == 8 && destBits == 1) {
        std::memset(dest, 0, size_t(bytes));
        for (int x = 0; x < width; ++x)
            PutIndex(dest, 1, x, source[x]);
    }
    return bytes;
}
