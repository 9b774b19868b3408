#include "imaging/processing/pixels/BitRows.h"

#include "imaging/bitmap/Bitmap.h"

void IECopyBits(void* dest, const void* source, int destBit, int sourceBit, int count)
{
    for (int i = 0; i < count; ++i)
        IESetBit(dest, size_t(destBit) + i, IEGetBit(source, size_t(sourceBit) + i));
}

void IECopyBitsEx(void* dest, const void* source, int destBit, int sourceBit, int bitCount, int sourceBytes)
{
    if (bitCount < 1 || destBit < 0 || sourceBit < 0)
        return;
    auto* to = static_cast<uint8_t*>(dest) + destBit / 8;
    auto* from = static_cast<const uint8_t*>(source) + sourceBit / 8;
    const int available = sourceBytes - sourceBit / 8;
    const int destShift = destBit % 8;
    const int sourceShift = sourceBit % 8;

    // The eight bits of the source that start at any bit position, the first destination byte's before its shift.
    const auto byteAt = [&](int bit) {
        const int index = bit >> 3;
        const int high = index >= 0 && index < available ? from[index] : 0;
        const int low = index + 1 >= 0 && index + 1 < available ? from[index + 1] : 0;
        return uint8_t((high << 8 | low) >> (8 - (bit & 7)));
    };

    const int bytes = (bitCount + destShift + 7) / 8;
    const uint8_t firstMask = uint8_t(0xFF >> destShift);
    const uint8_t lastMask = uint8_t(0xFF << (bytes * 8 - destShift - bitCount));
    for (int i = 0; i < bytes; ++i) {
        uint8_t mask = 0xFF;
        if (i == 0)
            mask &= firstMask;
        if (i == bytes - 1)
            mask &= lastMask;
        to[i] = uint8_t((to[i] & ~mask) | (byteAt(sourceShift - destShift + i * 8) & mask));
    }
}

void IEInvertGray16(TIEBitmap& bitmap)
{
    for (int y = 0; y < bitmap.Height(); ++y) {
        auto* words = bitmap.Scanline<uint16_t>(y);
        for (size_t i = 0; i < bitmap.RowLen() / 2; ++i)
            words[i] = uint16_t(~words[i]);
    }
}
