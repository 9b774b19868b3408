// The run-length coding of TGA images: packets of up to 128 equal or different pixels.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

class QByteArray;
class TIEBufferedReadStream;

class TIETGARunLengthDecoder
{
public:
    TIETGARunLengthDecoder(TIEBufferedReadStream& input, size_t bytesOfPixel)
        : fInput(input)
        , fPixelSize(bytesOfPixel)
    { }

    // Answers how many bytes were filled: fewer than asked for at the end of the data. A packet may go on in the next
    // call.
    size_t Decode(std::span<uint8_t> output);

private:
    template <size_t PixelSize> size_t DecodePixels(std::span<uint8_t> output);

    TIEBufferedReadStream& fInput;
    const size_t fPixelSize;
    size_t fLeft = 0; // pixels of the packet
    bool fIsRun = false;
    uint8_t fPixel[4] = {}; // that the run repeats
};

void IEEncodeTGARow(std::span<const uint8_t> row, size_t bytesOfPixel, QByteArray& output);
