#include "imaging/codecs/png/PngStripes.h"

#include "imaging/bitmap/Vectorise.h"

#include <libdeflate.h>
#include <png.h>
#include <zlib.h>

#include <algorithm>
#include <cstdlib>

namespace {

// ---- Filters: what is left of each byte when it is foretold from those before and above it, and how much that is.

using TFilter = uint32_t (*)(const uint8_t* row, const uint8_t* above, int pixel, int size, uint8_t* __restrict rest);

uint32_t Keep(uint8_t& rest, int value)
{
    rest = uint8_t(value);
    return uint32_t(std::abs(int8_t(rest)));
}

IE_VECTORISED uint32_t None(const uint8_t* row, const uint8_t*, int, int size, uint8_t* __restrict rest)
{
    uint32_t sum = 0;
    for (int i = 0; i < size; i++)
        sum += Keep(rest[i], row[i]);
    return sum;
}

IE_VECTORISED uint32_t Sub(const uint8_t* row, const uint8_t*, int pixel, int size, uint8_t* __restrict rest)
{
    uint32_t sum = 0;
    for (int i = 0; i < size; i++)
        sum += Keep(rest[i], row[i] - row[i - pixel]);
    return sum;
}

IE_VECTORISED uint32_t Up(const uint8_t* row, const uint8_t* above, int, int size, uint8_t* __restrict rest)
{
    uint32_t sum = 0;
    for (int i = 0; i < size; i++)
        sum += Keep(rest[i], row[i] - above[i]);
    return sum;
}

IE_VECTORISED uint32_t Average(const uint8_t* row, const uint8_t* above, int pixel, int size, uint8_t* __restrict rest)
{
    uint32_t sum = 0;
    for (int i = 0; i < size; i++)
        sum += Keep(rest[i], row[i] - (row[i - pixel] + above[i]) / 2);
    return sum;
}

IE_VECTORISED uint32_t Paeth(const uint8_t* row, const uint8_t* above, int pixel, int size, uint8_t* __restrict rest)
{
    uint32_t sum = 0;
    for (int i = 0; i < size; i++) {
        const int16_t left = row[i - pixel], up = above[i], corner = above[i - pixel];
        const int16_t fromLeft = int16_t(std::abs(up - corner)), fromUp = int16_t(std::abs(left - corner));
        const int16_t fromCorner = int16_t(std::abs(left + up - 2 * corner));
        const int16_t other = fromUp <= fromCorner ? up : corner;
        const bool isLeft = (fromLeft <= fromUp) & (fromLeft <= fromCorner);
        sum += Keep(rest[i], row[i] - (isLeft ? left : other));
    }
    return sum;
}

constexpr struct
{
    int Flag;
    TFilter Run;
} Filters[] = { { PNG_FILTER_NONE, None }, { PNG_FILTER_SUB, Sub }, { PNG_FILTER_UP, Up }, { PNG_FILTER_AVG, Average },
    { PNG_FILTER_PAETH, Paeth } }; // by their numbers in the file

constexpr size_t BeforeRow = 8; // zeros, which the first pixel has for its neighbours

void Grow(std::vector<uint8_t>& memory, size_t size)
{
    if (memory.size() < size)
        memory.resize(size);
}

} // namespace

TPngCompressor::TPngCompressor(const TPngCoding& coding, const TIEPNGRows& rows)
    : fCoding(coding)
    , fRows(rows)
    , fRowSize(coding.RowBytes())
    , fCompressor(libdeflate_alloc_compressor(coding.Level), libdeflate_free_compressor)
    , fRow(BeforeRow + fRowSize)
    , fAbove(BeforeRow + fRowSize)
    , fRest(fRowSize)
{
    if (!fCompressor)
        throw std::bad_alloc();
}

void TPngCompressor::LoadRow(int y)
{
    fRow.swap(fAbove);
    std::copy_n(fRows(y, fMemory), fRowSize, &fRow[BeforeRow]);
}

void TPngCompressor::FilterRow(uint8_t* to)
{
    uint32_t least = UINT32_MAX;
    for (size_t i = 0; i < std::size(Filters); i++) {
        if (!(fCoding.Filters & Filters[i].Flag))
            continue;
        const uint32_t sum =
            Filters[i].Run(&fRow[BeforeRow], &fAbove[BeforeRow], fCoding.PixelBytes(), int(fRowSize), fRest.data());
        if (sum < least) {
            least = sum;
            *to = uint8_t(i);
            std::copy_n(fRest.data(), fRowSize, to + 1);
        }
    }
}

// Each row has the number of its filter before it.
void TPngCompressor::Filter(int first, int end)
{
    Grow(fFiltered, size_t(end - first) * (1 + fRowSize));
    if (first > 0)
        LoadRow(first - 1);
    uint8_t* next = fFiltered.data();
    for (int y = first; y < end; y++, next += 1 + fRowSize) {
        LoadRow(y);
        FilterRow(next);
    }
}

// The library marks the last block of all that it compresses as the end of the stream. Where the stream goes on, that
// mark is taken away, and an empty block fills the last byte. The new size.
size_t TPngCompressor::LetGoOn(size_t size)
{
    constexpr int WithoutHead = -MAX_WBITS, UnusedBits = 7, IsInLastBlock = 64, IsBetweenBlocks = 128;
    Grow(fInflated, fFiltered.size());
    z_stream state = {};
    if (inflateInit2(&state, WithoutHead) != Z_OK)
        throw std::bad_alloc();
    const std::unique_ptr<z_stream, decltype(&inflateEnd)> guard(&state, &inflateEnd);
    state.next_in = fCompressed.data();
    state.avail_in = uInt(size);
    state.next_out = fInflated.data();
    state.avail_out = uInt(fInflated.size());
    size_t lastBlock = 0, end = 0; // in bits
    while (!(state.data_type & IsInLastBlock)) {
        lastBlock = end;
        if (inflate(&state, Z_BLOCK) != Z_OK || !(state.data_type & IsBetweenBlocks))
            throw EIEPngException("The pixels can't be compressed");
        end = state.total_in * 8 - size_t(state.data_type & UnusedBits);
    }
    constexpr uint8_t LengthOfEmptyBlock[] = { 0, 0, 0xFF, 0xFF };
    constexpr size_t BlockHead = 3;
    fCompressed[lastBlock / 8] &= uint8_t(~(1 << lastBlock % 8));
    size_t last = (end + BlockHead + 7) / 8;
    Grow(fCompressed, last + sizeof LengthOfEmptyBlock);
    if (last > size)
        fCompressed[size] = 0;
    std::ranges::copy(LengthOfEmptyBlock, &fCompressed[last]);
    return last + sizeof LengthOfEmptyBlock;
}

TPngStripe TPngCompressor::Compress(int first, int end)
{
    Filter(first, end);
    const size_t size = size_t(end - first) * (1 + fRowSize);
    Grow(fCompressed, libdeflate_deflate_compress_bound(fCompressor.get(), size));
    size_t compressed =
        libdeflate_deflate_compress(fCompressor.get(), fFiltered.data(), size, fCompressed.data(), fCompressed.size());
    if (end < fCoding.Height)
        compressed = LetGoOn(compressed);
    return { { fCompressed.data(), fCompressed.data() + compressed }, libdeflate_adler32(1, fFiltered.data(), size),
        size };
}
