// BC7: eight layouts of a block. The position of the first bit that is set names the layout.
#include "imaging/codecs/dds/BlockCompression.h"
#include "imaging/codecs/dds/BlockPartitions.h"

#include <bit>

namespace {

struct TBC7Layout
{
    int Subsets;
    int PartitionBits;
    int RotationBits; // another channel changes places with alpha
    int SelectionBits; // colours and alpha exchange their indexes
    int ColorBits;
    int AlphaBits;
    int LowBits; // lowest bits of the end points that are stored apart: for each one or for each subset
    int IndexBits;
    int SecondIndexBits; // of alpha, where it has indexes of its own
};

constexpr TBC7Layout BC7Layouts[8] = {
    { 3, 4, 0, 0, 4, 0, 6, 3, 0 },
    { 2, 6, 0, 0, 6, 0, 2, 3, 0 },
    { 3, 6, 0, 0, 5, 0, 0, 2, 0 },
    { 2, 6, 0, 0, 7, 0, 4, 2, 0 },
    { 1, 0, 2, 1, 5, 6, 0, 2, 3 },
    { 1, 0, 2, 0, 7, 8, 0, 2, 2 },
    { 1, 0, 0, 0, 7, 7, 2, 4, 0 },
    { 2, 6, 0, 0, 5, 5, 4, 2, 0 },
};

struct TEndPoints
{
    int Values[6][4] = {}; // two for each subset: red, green, blue, alpha
};

int Widen(int value, int bits)
{
    value <<= 8 - bits;
    return value | value >> bits;
}

TEndPoints TakeEndPoints(const TBC7Layout& layout, TBlockBits& bits)
{
    TEndPoints points;
    const int count = 2 * layout.Subsets;
    for (int channel = 0; channel < 4; channel++)
        for (int i = 0; i < count; i++)
            points.Values[i][channel] = bits.Take(channel == 3 ? layout.AlphaBits : layout.ColorBits);
    for (int i = 0; i < layout.LowBits; i++) {
        const int bit = bits.Take(1), share = count / layout.LowBits;
        for (int point = i * share; point < (i + 1) * share; point++)
            for (int& value : points.Values[point])
                value = value << 1 | bit;
    }
    const int more = layout.LowBits > 0;
    for (int i = 0; i < count; i++) {
        for (int channel = 0; channel < 3; channel++)
            points.Values[i][channel] = Widen(points.Values[i][channel], layout.ColorBits + more);
        points.Values[i][3] = layout.AlphaBits ? Widen(points.Values[i][3], layout.AlphaBits + more) : 255;
    }
    return points;
}

} // namespace

void DecodeBC7(const uint8_t* block, TRGBA* pixels)
{
    const int number = std::countr_zero(block[0]);
    if (number == 8) { // reserved
        std::fill_n(pixels, 16, TRGBA { 0, 0, 0, 0 });
        return;
    }
    const TBC7Layout& layout = BC7Layouts[number];
    TBlockBits bits(block);
    bits.Take(number + 1);
    const int partition = bits.Take(layout.PartitionBits);
    const int rotation = bits.Take(layout.RotationBits);
    const bool exchanged = bits.Take(layout.SelectionBits);
    const TEndPoints points = TakeEndPoints(layout, bits);

    const uint32_t subsets = PartitionOf(layout.Subsets, partition);
    int weights[2][16];
    for (int i = 0; i < 16; i++) {
        const int subset = subsets >> (2 * i) & 3;
        const bool isAnchor = i == AnchorOf(layout.Subsets, partition, subset);
        weights[0][i] = WeightOf(layout.IndexBits, bits.Take(layout.IndexBits - isAnchor));
    }
    for (int i = 0; i < 16; i++)
        weights[1][i] = layout.SecondIndexBits
            ? WeightOf(layout.SecondIndexBits, bits.Take(layout.SecondIndexBits - (i == 0)))
            : weights[0][i];

    for (int i = 0; i < 16; i++) {
        const int subset = subsets >> (2 * i) & 3;
        const int* first = points.Values[2 * subset];
        const int* second = points.Values[2 * subset + 1];
        uint8_t values[4];
        for (int channel = 0; channel < 4; channel++) {
            const int weight = weights[exchanged != (channel == 3)][i];
            values[channel] = uint8_t((first[channel] * (64 - weight) + second[channel] * weight + 32) >> 6);
        }
        if (rotation)
            std::swap(values[3], values[rotation - 1]);
        pixels[i] = { values[2], values[1], values[0], values[3] };
    }
}
