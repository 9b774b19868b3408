// Pixel formats, pixel records and colours.
#pragma once

#include <algorithm>
#include <cstdint>

// The ordinals are stored in files and settings.
enum TIEPixelFormat : uint8_t {
    ieNull,
    ie1g, // one bit, most significant first; 1 is white
    ie8p, // index into the bitmap's palette
    ie8g,
    ie16g,
    ie24RGB, // bytes blue, green, red
    ie32f, // gray, 0 to 1
    ieCMYK, // bytes c, m, y, k, stored inverted: 255 is no ink
    ie48RGB, // words red, green, blue
    ieCIELab, // byte L, signed bytes a and b
    ie32RGB // bytes blue, green, red, alpha
};

constexpr int IEPixelFormatCount = 11;

constexpr int IEBitsPerPixel(TIEPixelFormat format)
{
    constexpr int Bits[IEPixelFormatCount] = { 0, 1, 8, 8, 16, 24, 32, 32, 48, 24, 32 };
    return Bits[format];
}

constexpr int IEChannelCount(TIEPixelFormat format)
{
    constexpr int Channels[IEPixelFormatCount] = { 0, 1, 1, 1, 1, 3, 1, 4, 3, 3, 4 };
    return Channels[format];
}

constexpr bool IEIsGrayFormat(TIEPixelFormat format)
{
    return format == ie1g || format == ie8g || format == ie16g || format == ie32f;
}

const char* IEPixelFormatName(TIEPixelFormat format); // "ie24RGB"

// The row formats between which decoded colours are converted.
enum TIECMSColorSpace : uint8_t {
    iecmsRGB, // bytes red, green, blue
    iecmsBGR, // as ie24RGB
    iecmsCMYK, // as ieCMYK
    iecmsCMYK6, // 6 bytes, the first four c, m, y, k as amounts of ink
    iecmsCIELab, // as ieCIELab
    iecmsGray8,
    iecmsGray16,
    iecmsRGB48, // as ie48RGB
    iecmsRGB48_SE, // big-endian words
    iecmsYCBCR // bytes y, cb, cr
};

// A set of pixel formats. An empty set accepts every format.
class TIEPixelFormats
{
public:
    constexpr TIEPixelFormats() = default;
    template <typename... Formats>
    constexpr TIEPixelFormats(TIEPixelFormat first, Formats... others)
        : fBits((1u << first) | (0u | ... | (1u << others)))
    { }
    constexpr bool IsEmpty() const { return fBits == 0; }
    constexpr bool Contains(TIEPixelFormat format) const { return fBits & (1u << format); }
    constexpr bool Accepts(TIEPixelFormat format) const { return IsEmpty() || Contains(format); }

private:
    uint32_t fBits = 0;
};

struct TRGB
{
    uint8_t b = 0, g = 0, r = 0;
    constexpr bool operator==(const TRGB&) const = default;
};

struct TRGBA
{
    uint8_t b = 0, g = 0, r = 0, a = 255;
    constexpr bool operator==(const TRGBA&) const = default;
};

struct TRGB48
{
    uint16_t r = 0, g = 0, b = 0;
    constexpr bool operator==(const TRGB48&) const = default;
};

struct TCMYK
{
    uint8_t c = 255, m = 255, y = 255, k = 255;
    constexpr bool operator==(const TCMYK&) const = default;
};

struct TCIELab
{
    uint8_t l = 0;
    int8_t a = 0, b = 0;
    constexpr bool operator==(const TCIELab&) const = default;
};

static_assert(
    sizeof(TRGB) == 3 && sizeof(TRGBA) == 4 && sizeof(TRGB48) == 6 && sizeof(TCMYK) == 4 && sizeof(TCIELab) == 3);

// A colour as settings and stored files hold it: red in bits 0 to 7, green, blue.
using TColor = int32_t;

constexpr TColor clBlack = 0x000000;
constexpr TColor clWhite = 0xFFFFFF;
constexpr TColor clNone = 0x1FFFFFFF; // no colour: transparency

constexpr TColor IEMakeColor(int r, int g, int b)
{
    return r | (g << 8) | (b << 16);
}
constexpr TRGB TColor2TRGB(TColor c)
{
    return { uint8_t(c >> 16), uint8_t(c >> 8), uint8_t(c) };
}
constexpr TColor TRGB2TColor(TRGB c)
{
    return IEMakeColor(c.r, c.g, c.b);
}

constexpr uint8_t IELimit255(int v)
{
    return uint8_t(std::clamp(v, 0, 255));
}
