#include "imaging/processing/pixels/BitRows.h"
#include "imaging/processing/pixels/BitDepth.h"

#include <random>
#include <vector>

TEST(BitRows, CopiesRunsAtEveryOffsetAndKeepsTheNeighbours)
{
    std::mt19937 random(7);
    std::vector<uint8_t> source(7), before(8);
    for (auto* bytes : { &source, &before })
        for (auto& byte : *bytes)
            byte = uint8_t(random());
    for (int destBit = 0; destBit < 20; ++destBit)
        for (int sourceBit = 0; sourceBit < 20; ++sourceBit)
            for (int count = 0; count <= 33; ++count) {
                auto expected = before;
                IECopyBits(expected.data(), source.data(), destBit, sourceBit, count);
                auto actual = before;
                IECopyBitsEx(actual.data(), source.data(), destBit, sourceBit, count, int(source.size()));
                ASSERT_EQ(actual, expected) << destBit << ' ' << sourceBit << ' ' << count;
                for (int i = 0; i < int(before.size()) * 8; ++i) {
                    const bool copied = i >= destBit && i < destBit + count;
                    ASSERT_EQ(IEGetBit(actual.data(), size_t(i)),
                        copied ? IEGetBit(source.data(), size_t(i - destBit + sourceBit))
                               : IEGetBit(before.data(), size_t(i)));
                }
            }
}

TEST(BitRows, ConvertsBetweenDepths)
{
    const std::vector<TRGB> palette = { { 1, 2, 3 }, { 4, 5, 6 }, { 7, 8, 9 } };
    struct Case
    {
        int from, to, width;
        std::vector<uint8_t> source, expected;
    };
    const Case cases[] = {
        { 1, 8, 3, { 0xA0 }, { 1, 0, 1 } },
        { 1, 4, 3, { 0xA0 }, { 0x10, 0x10 } },
        { 1, 24, 2, { 0x40 }, { 1, 2, 3, 4, 5, 6 } },
        { 4, 8, 3, { 0x12, 0x30 }, { 1, 2, 3 } },
        { 4, 24, 2, { 0x2F }, { 7, 8, 9, 0, 0, 0 } }, // a missing entry is black
        { 8, 1, 9, { 1, 0, 1, 0, 0, 0, 0, 0, 1 }, { 0xA0, 0x80 } },
        { 8, 24, 1, { 1 }, { 4, 5, 6 } },
        { 24, 4, 3, { 1, 0, 0, 2, 0, 0, 3, 0, 0 }, { 0x12, 0x30 } },
        { 32, 24, 2, { 1, 2, 3, 4, 5, 6, 7, 8 }, { 1, 2, 3, 5, 6, 7 } },
    };
    for (const auto& c : cases) {
        std::vector<uint8_t> dest(c.expected.size());
        EXPECT_EQ(IEConvertRowBitDepth(
                      c.source.data(), dest.data(), c.from, c.to, c.width, palette, [](TRGB color) { return color.b; }),
            int(c.expected.size()));
        EXPECT_EQ(dest, c.expected) << c.from << " to " << c.to;
    }
    EXPECT_EQ(IEConvertRowBitDepth(nullptr, nullptr, 24, 16, 5, palette), 0);
}
