// The records of a CRW file as one list.
#pragma once

#include <bit>
#include <cstdint>
#include <vector>

class QIODevice;

struct TCrwRecord
{
    int Code; // data type and identifier
    int64_t Position; // of the data, in the file
    int64_t Size;
};

struct TCrwHeap
{
    std::endian Order = std::endian::little;
    std::vector<TCrwRecord> Records; // in the order of the file, those of inner heaps in place of the heap

    bool Read(QIODevice& stream); // false: not a CRW file
};
