// What stands before the pixels of a TGA image.
#pragma once

#include <cstddef>
#include <cstdint>

struct TIETGAHeader
{
    static constexpr int Size = 18;
    enum TType : uint8_t { Mapped = 1, Colors = 2, Gray = 3 };

    int TextLength = 0; // of the text behind the header
    bool HasColorMap = false;
    TType Type = Colors;
    bool RunLength = false;
    int FirstColor = 0, ColorCount = 0, ColorBits = 0; // of the colour map
    int X = 0, Y = 0;
    int Width = 0, Height = 0;
    int Depth = 0; // bits of a pixel
    bool TopDown = true;
    bool RightToLeft = false;
    int AlphaBits = 0;

    bool Read(const uint8_t* bytes); // false: this is no TGA image
    void Write(uint8_t* bytes) const;

    int BytesOfColor() const { return (ColorBits + 7) / 8; }
    size_t BytesOfRow() const { return (size_t(Width) * size_t(Depth) + 7) / 8; }
    // What a run repeats.
    size_t BytesOfUnit() const { return size_t(Depth + 7) / 8; }
};
