// Filters and compresses the pixels of a PNG file in stripes of rows, side by side. They join to one stream.
#pragma once

#include "imaging/codecs/png/PngEngine.h"

struct libdeflate_compressor;

struct TPngCoding
{
    int Width = 0, Height = 0;
    int PixelBits = 0;
    int Filters = 0; // the library's flags
    int Level = 0;

    size_t RowBytes() const { return (size_t(Width) * size_t(PixelBits) + 7) / 8; }
    int PixelBytes() const { return std::max(PixelBits / 8, 1); }
    int RowsOfStripe() const
    {
        constexpr size_t Size = 512 << 10; // so large that hardly anything is lost by beginning anew
        return int(std::max<size_t>(Size / (1 + RowBytes()), 1));
    }
};

struct TPngStripe
{
    std::vector<uint8_t> Compressed; // without the stream's head and checksum
    uint32_t Checksum = 0; // of the filtered rows
    size_t Size = 0; // theirs
};

// Makes some of them, one after the other.
class TPngCompressor
{
public:
    TPngCompressor(const TPngCoding& coding, const TIEPNGRows& rows);
    TPngStripe Compress(int first, int end);

private:
    void Filter(int first, int end);
    void LoadRow(int y);
    void FilterRow(uint8_t* to);
    size_t LetGoOn(size_t size);

    const TPngCoding& fCoding;
    const TIEPNGRows& fRows;
    const size_t fRowSize;
    const std::unique_ptr<libdeflate_compressor, void (*)(libdeflate_compressor*)> fCompressor;
    TIEPNGRowMemory fMemory;
    std::vector<uint8_t> fRow, fAbove, fRest, fFiltered, fCompressed, fInflated;
};
