// BC1 to BC5: two end points for a block, and for each pixel a step between them.
#include "imaging/codecs/dds/BlockCompression.h"

#include "platform/ByteReader.h"

namespace {

constexpr int BlockPixels = 16;

TRGBA FromRGB565(int color)
{
    const int r = color >> 11, g = color >> 5 & 63, b = color & 31;
    return { uint8_t(b << 3 | b >> 2), uint8_t(g << 2 | g >> 4), uint8_t(r << 3 | r >> 2), 255 };
}

TRGBA Mix(TRGBA a, int partA, TRGBA b, int partB)
{
    const auto mix = [=](int x, int y) { return uint8_t((x * partA + y * partB) / (partA + partB)); };
    return { mix(a.b, b.b), mix(a.g, b.g), mix(a.r, b.r), 255 };
}

void DecodeColors(const uint8_t* block, TRGBA* pixels, bool canBeTransparent)
{
    const int first = IELoadLE16(block), second = IELoadLE16(block + 2);
    TRGBA colors[4] = { FromRGB565(first), FromRGB565(second) };
    if (first > second || !canBeTransparent) {
        colors[2] = Mix(colors[0], 2, colors[1], 1);
        colors[3] = Mix(colors[0], 1, colors[1], 2);
    } else {
        colors[2] = Mix(colors[0], 1, colors[1], 1);
        colors[3] = { 0, 0, 0, 0 };
    }
    const uint32_t steps = IELoadLE32(block + 4);
    for (int i = 0; i < BlockPixels; i++)
        pixels[i] = colors[steps >> (2 * i) & 3];
}

// Eight levels between two values; or six, and the lowest and highest of all.
template <typename Value> void DecodeLevels(const uint8_t* block, uint8_t* levels, int lowest, int highest)
{
    const int first = Value(block[0]), second = Value(block[1]);
    int values[8] = { first, second };
    const int steps = first > second ? 7 : 5;
    for (int i = 1; i < steps; i++)
        values[i + 1] = (first * (steps - i) + second * i) / steps;
    if (steps == 5) {
        values[6] = lowest;
        values[7] = highest;
    }
    const uint64_t indexes = IELoadLE64(block) >> 16;
    for (int i = 0; i < BlockPixels; i++)
        levels[i] = IELimit255(values[indexes >> (3 * i) & 7] + (lowest < 0 ? 128 : 0));
}

void DecodeUnsigned(const uint8_t* block, uint8_t* levels)
{
    DecodeLevels<uint8_t>(block, levels, 0, 255);
}

void DecodeSigned(const uint8_t* block, uint8_t* levels)
{
    DecodeLevels<int8_t>(block, levels, -127, 127);
}

template <typename Decoder> void DecodeGray(const uint8_t* block, TRGBA* pixels, Decoder decode)
{
    uint8_t levels[BlockPixels];
    decode(block, levels);
    for (int i = 0; i < BlockPixels; i++)
        pixels[i] = { levels[i], levels[i], levels[i], 255 };
}

template <typename Decoder> void DecodeRedGreen(const uint8_t* block, TRGBA* pixels, Decoder decode)
{
    uint8_t red[BlockPixels], green[BlockPixels];
    decode(block, red);
    decode(block + 8, green);
    for (int i = 0; i < BlockPixels; i++)
        pixels[i] = { 0, green[i], red[i], 255 };
}

} // namespace

void DecodeBC1(const uint8_t* block, TRGBA* pixels)
{
    DecodeColors(block, pixels, true);
}

void DecodeBC2(const uint8_t* block, TRGBA* pixels)
{
    DecodeColors(block + 8, pixels, false);
    const uint64_t alpha = IELoadLE64(block);
    for (int i = 0; i < BlockPixels; i++)
        pixels[i].a = uint8_t((alpha >> (4 * i) & 15) * 17);
}

void DecodeBC3(const uint8_t* block, TRGBA* pixels)
{
    uint8_t alpha[BlockPixels];
    DecodeUnsigned(block, alpha);
    DecodeColors(block + 8, pixels, false);
    for (int i = 0; i < BlockPixels; i++)
        pixels[i].a = alpha[i];
}

void DecodeBC4(const uint8_t* block, TRGBA* pixels)
{
    DecodeGray(block, pixels, DecodeUnsigned);
}

void DecodeBC4Signed(const uint8_t* block, TRGBA* pixels)
{
    DecodeGray(block, pixels, DecodeSigned);
}

void DecodeBC5(const uint8_t* block, TRGBA* pixels)
{
    DecodeRedGreen(block, pixels, DecodeUnsigned);
}

void DecodeBC5Signed(const uint8_t* block, TRGBA* pixels)
{
    DecodeRedGreen(block, pixels, DecodeSigned);
}
