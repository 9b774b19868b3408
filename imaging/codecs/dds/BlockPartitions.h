// What BC6H and BC7 share: the ways to divide a block among several pairs of end points, and the steps between these.
#pragma once

#include "platform/ByteReader.h"

#include <cstdint>

// Of each pixel the subset it belongs to, two bits for each, the first pixel lowest.
uint32_t PartitionOf(int subsets, int number);
// The first pixel of a subset, whose index has one bit less.
int AnchorOf(int subsets, int number, int subset);

// The part of the second end point in 64ths, for an index of 2, 3 or 4 bits.
int WeightOf(int bits, int index);

// The bits of a block from the lowest on.
class TBlockBits
{
public:
    explicit TBlockBits(const uint8_t* block)
        : fLow(IELoadLE64(block))
        , fHigh(IELoadLE64(block + 8))
    { }

    int Take(int count)
    {
        if (count == 0)
            return 0;
        const int value = int(fLow & ((1u << count) - 1));
        fLow = fLow >> count | fHigh << (64 - count);
        fHigh >>= count;
        return value;
    }

private:
    uint64_t fLow;
    uint64_t fHigh;
};
