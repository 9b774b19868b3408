// Rows of single bits: pixel n is bit 7 - n % 8 of byte n / 8.
#pragma once

#include <cstddef>
#include <cstdint>

class TIEBitmap;

inline bool IEGetBit(const void* row, size_t n)
{
    return static_cast<const uint8_t*>(row)[n >> 3] & (0x80 >> (n & 7));
}

inline void IESetBit(void* row, size_t n, bool value)
{
    uint8_t& byte = static_cast<uint8_t*>(row)[n >> 3];
    const uint8_t mask = uint8_t(0x80 >> (n & 7));
    byte = value ? byte | mask : byte & ~mask;
}

// Copies `count` bits; neighbouring bits of the destination stay.
void IECopyBits(void* dest, const void* source, int destBit, int sourceBit, int count);
// The same by whole bytes, reading no further than `sourceBytes`; bits beyond them count as 0.
void IECopyBitsEx(void* dest, const void* source, int destBit, int sourceBit, int bitCount, int sourceBytes);

// Complements every bit of every row, whatever the format.
void IEInvertGray16(TIEBitmap& bitmap);
