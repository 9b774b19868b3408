// The 128 bytes before every PCX image.
#pragma once

#include "imaging/bitmap/Pixels.h"

#include <array>

struct TIEPCXHeader
{
    static constexpr int Size = 128;

    int Version = 5;
    bool RunLength = true;
    int Bits = 8; // of a pixel, in each plane
    int Planes = 1;
    int Width = 0, Height = 0;
    int DpiX = 0, DpiY = 0;
    std::array<TRGB, 16> Palette;
    int LineSize = 0; // of one plane, in bytes
    int PaletteInfo = 1; // 2: gray levels

    int BitsOfPixel() const { return Bits * Planes; }
    bool Read(const uint8_t* bytes); // false: this is no PCX image, or none that can be decoded
    void Write(uint8_t* bytes) const;
};
