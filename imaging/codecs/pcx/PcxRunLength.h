// The run-length coding of PCX images: a byte of 192 or more says how often the next one is repeated.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

class QByteArray;
class TIEBufferedReadStream;

class TIEPCXRunLengthDecoder
{
public:
    explicit TIEPCXRunLengthDecoder(TIEBufferedReadStream& input)
        : fInput(input)
    { }

    // Answers how many bytes were filled: fewer than asked for at the end of the data. A run may go on in the next
    // call.
    size_t Decode(std::span<uint8_t> output);

private:
    void FillRun(uint8_t*& to, uint8_t* end);

    TIEBufferedReadStream& fInput;
    int fRunLeft = 0;
    uint8_t fRunValue = 0;
};

// Lines of an odd length get one byte more.
void IEEncodePCXLine(std::span<const uint8_t> line, QByteArray& output);
