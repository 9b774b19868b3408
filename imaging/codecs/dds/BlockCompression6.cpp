// BC6H: half floats, in fourteen layouts that scatter the bits of the end points over the block.
#include "imaging/codecs/dds/BlockCompression.h"
#include "imaging/codecs/dds/BlockPartitions.h"

#include <QFloat16>

#include <bit>

namespace {

struct TBC6Layout
{
    int Number; // in the lowest bits of the block
    int Subsets;
    bool Differences; // the end points behind the first are stored as differences to it
    int Bits; // of the first end point
    int OtherBits[3]; // of the others: red, green, blue
    const char* Order; // the end points r0 to b3 with the bits that follow each other in the block
};

constexpr TBC6Layout BC6Layouts[] = {
    { 0, 2, true, 10, { 5, 5, 5 },
        "g2:4 b2:4 b3:4 r0:0-9 g0:0-9 b0:0-9 r1:0-4 g3:4 g2:0-3 g1:0-4 b3:0 g3:0-3 b1:0-4 b3:1 b2:0-3 r2:0-4 b3:2 "
        "r3:0-4 b3:3" },
    { 1, 2, true, 7, { 6, 6, 6 },
        "g2:5 g3:4 g3:5 r0:0-6 b3:0 b3:1 b2:4 g0:0-6 b2:5 b3:2 g2:4 b0:0-6 b3:3 b3:5 b3:4 r1:0-5 g2:0-3 g1:0-5 g3:0-3 "
        "b1:0-5 b2:0-3 r2:0-5 r3:0-5" },
    { 2, 2, true, 11, { 5, 4, 4 },
        "r0:0-9 g0:0-9 b0:0-9 r1:0-4 r0:10 g2:0-3 g1:0-3 g0:10 b3:0 g3:0-3 b1:0-3 b0:10 b3:1 b2:0-3 r2:0-4 b3:2 "
        "r3:0-4 b3:3" },
    { 6, 2, true, 11, { 4, 5, 4 },
        "r0:0-9 g0:0-9 b0:0-9 r1:0-3 r0:10 g3:4 g2:0-3 g1:0-4 g0:10 g3:0-3 b1:0-3 b0:10 b3:1 b2:0-3 r2:0-3 b3:0 b3:2 "
        "r3:0-3 g2:4 b3:3" },
    { 10, 2, true, 11, { 4, 4, 5 },
        "r0:0-9 g0:0-9 b0:0-9 r1:0-3 r0:10 b2:4 g2:0-3 g1:0-3 g0:10 b3:0 g3:0-3 b1:0-4 b0:10 b2:0-3 r2:0-3 b3:1 b3:2 "
        "r3:0-3 b3:4 b3:3" },
    { 14, 2, true, 9, { 5, 5, 5 },
        "r0:0-8 b2:4 g0:0-8 g2:4 b0:0-8 b3:4 r1:0-4 g3:4 g2:0-3 g1:0-4 b3:0 g3:0-3 b1:0-4 b3:1 b2:0-3 r2:0-4 b3:2 "
        "r3:0-4 b3:3" },
    { 18, 2, true, 8, { 6, 5, 5 },
        "r0:0-7 g3:4 b2:4 g0:0-7 b3:2 g2:4 b0:0-7 b3:3 b3:4 r1:0-5 g2:0-3 g1:0-4 b3:0 g3:0-3 b1:0-4 b3:1 b2:0-3 "
        "r2:0-5 r3:0-5" },
    { 22, 2, true, 8, { 5, 6, 5 },
        "r0:0-7 b3:0 b2:4 g0:0-7 g2:5 g2:4 b0:0-7 g3:5 b3:4 r1:0-4 g3:4 g2:0-3 g1:0-5 g3:0-3 b1:0-4 b3:1 b2:0-3 "
        "r2:0-4 b3:2 r3:0-4 b3:3" },
    { 26, 2, true, 8, { 5, 5, 6 },
        "r0:0-7 b3:1 b2:4 g0:0-7 b2:5 g2:4 b0:0-7 b3:5 b3:4 r1:0-4 g3:4 g2:0-3 g1:0-4 b3:0 g3:0-3 b1:0-5 b2:0-3 "
        "r2:0-4 b3:2 r3:0-4 b3:3" },
    { 30, 2, false, 6, { 6, 6, 6 },
        "r0:0-5 g3:4 b3:0 b3:1 b2:4 g0:0-5 g2:5 b2:5 b3:2 g2:4 b0:0-5 g3:5 b3:3 b3:5 b3:4 r1:0-5 g2:0-3 g1:0-5 g3:0-3 "
        "b1:0-5 b2:0-3 r2:0-5 r3:0-5" },
    { 3, 1, false, 10, { 10, 10, 10 }, "r0:0-9 g0:0-9 b0:0-9 r1:0-9 g1:0-9 b1:0-9" },
    { 7, 1, true, 11, { 9, 9, 9 }, "r0:0-9 g0:0-9 b0:0-9 r1:0-8 r0:10 g1:0-8 g0:10 b1:0-8 b0:10" },
    { 11, 1, true, 12, { 8, 8, 8 }, "r0:0-9 g0:0-9 b0:0-9 r1:0-7 r0:11 r0:10 g1:0-7 g0:11 g0:10 b1:0-7 b0:11 b0:10" },
    { 15, 1, true, 16, { 4, 4, 4 },
        "r0:0-9 g0:0-9 b0:0-9 r1:0-3 r0:15 r0:14 r0:13 r0:12 r0:11 r0:10 g1:0-3 g0:15 g0:14 g0:13 g0:12 g0:11 g0:10 "
        "b1:0-3 b0:15 b0:14 b0:13 b0:12 b0:11 b0:10" },
};

// A run of bits of one end point.
struct TPart
{
    uint8_t Point;
    uint8_t Channel;
    uint8_t Shift;
    uint8_t Count;
};

std::vector<TPart> ParseOrder(const char* order)
{
    std::vector<TPart> parts;
    const auto number = [&order] {
        int value = 0;
        while (*order >= '0' && *order <= '9')
            value = value * 10 + (*order++ - '0');
        return value;
    };
    while (*order) {
        const int channel = *order == 'r' ? 0 : *order == 'g' ? 1 : 2;
        order++;
        const int point = number();
        order++; // ':'
        const int first = number();
        int last = first;
        if (*order == '-') {
            order++;
            last = number();
        }
        parts.push_back({ uint8_t(point), uint8_t(channel), uint8_t(first), uint8_t(last - first + 1) });
        order += *order == ' ';
    }
    return parts;
}

struct TOrders
{
    std::vector<TPart> Parts[std::size(BC6Layouts)];
    int8_t LayoutOfNumber[32];

    TOrders()
    {
        std::fill(std::begin(LayoutOfNumber), std::end(LayoutOfNumber), int8_t(-1));
        for (size_t i = 0; i < std::size(BC6Layouts); i++) {
            Parts[i] = ParseOrder(BC6Layouts[i].Order);
            const int step = BC6Layouts[i].Number < 2 ? 4 : 32; // two bits name the first two
            for (int number = BC6Layouts[i].Number; number < 32; number += step)
                LayoutOfNumber[number] = int8_t(i);
        }
    }
};

int ExtendSign(int value, int bits)
{
    const int shift = 32 - bits;
    return int(uint32_t(value) << shift) >> shift;
}

int UnpackUnsigned(int value, int bits)
{
    if (bits >= 15 || value == 0)
        return value;
    return value == (1 << bits) - 1 ? 0xFFFF : ((value << 16) + 0x8000) >> bits;
}

int UnpackSigned(int value, int bits)
{
    if (bits >= 16 || value == 0)
        return value;
    const int size = std::abs(value);
    const int unpacked = size >= (1 << (bits - 1)) - 1 ? 0x7FFF : ((size << 15) + 0x4000) >> (bits - 1);
    return value < 0 ? -unpacked : unpacked;
}

// The bits of a half float.
uint8_t ToLevel(int bits)
{
    if (bits & 0x8000)
        return 0;
    const float light = std::bit_cast<qfloat16>(uint16_t(bits));
    return uint8_t(std::min(light, 1.0f) * 255 + 0.5f);
}

void Decode(const uint8_t* block, TRGBA* pixels, bool isSigned)
{
    static const TOrders orders;
    const int index = orders.LayoutOfNumber[block[0] & 31];
    if (index < 0) { // reserved
        std::fill_n(pixels, 16, TRGBA { 0, 0, 0, 255 });
        return;
    }
    const TBC6Layout& layout = BC6Layouts[index];
    TBlockBits bits(block);
    bits.Take(layout.Number < 2 ? 2 : 5);
    int points[4][3] = {};
    for (const TPart& part : orders.Parts[index])
        points[part.Point][part.Channel] |= bits.Take(part.Count) << part.Shift;
    const int partition = layout.Subsets == 2 ? bits.Take(5) : 0;

    for (int channel = 0; channel < 3; channel++) {
        const int first = points[0][channel];
        for (int i = 0; i < 2 * layout.Subsets; i++) {
            int& value = points[i][channel];
            if (i > 0 && layout.Differences)
                value = (first + ExtendSign(value, layout.OtherBits[channel])) & ((1 << layout.Bits) - 1);
            value = isSigned ? UnpackSigned(ExtendSign(value, layout.Bits), layout.Bits)
                             : UnpackUnsigned(value, layout.Bits);
        }
    }

    const uint32_t subsets = PartitionOf(layout.Subsets, partition);
    const int indexBits = layout.Subsets == 2 ? 3 : 4;
    for (int i = 0; i < 16; i++) {
        const int subset = subsets >> (2 * i) & 3;
        const bool isAnchor = i == AnchorOf(layout.Subsets, partition, subset);
        const int weight = WeightOf(indexBits, bits.Take(indexBits - isAnchor));
        uint8_t levels[3];
        for (int channel = 0; channel < 3; channel++) {
            const int value =
                (points[2 * subset][channel] * (64 - weight) + points[2 * subset + 1][channel] * weight + 32) >> 6;
            // Scaled so that the greatest value is the greatest half float.
            levels[channel] = ToLevel(!isSigned ? value * 31 >> 6 : value < 0 ? 0x8000 : value * 31 >> 5);
        }
        pixels[i] = { levels[2], levels[1], levels[0], 255 };
    }
}

} // namespace

void DecodeBC6H(const uint8_t* block, TRGBA* pixels)
{
    Decode(block, pixels, false);
}

void DecodeBC6HSigned(const uint8_t* block, TRGBA* pixels)
{
    Decode(block, pixels, true);
}
