#include "platform/ByteReader.h"

#include <gtest/gtest.h>

TEST(ByteReader, ReadsBothByteOrders)
{
    const uint8_t block[] = { 0x12, 0x34, 0x56, 0x78, 0xFE, 0xFF, 0xFF, 0xFF, 0x3F, 0x80, 0, 0, 1, 2, 3, 4, 5, 6, 7,
        8 };
    TByteReader reader(block, sizeof(block), std::endian::big);
    EXPECT_EQ(reader.Byte(), 0x12);
    EXPECT_EQ(reader.LE<uint16_t>(), 0x5634);
    EXPECT_TRUE(reader.Seek(0));
    EXPECT_EQ(reader.Number<uint32_t>(), 0x12345678u);
    EXPECT_EQ(reader.LE<int32_t>(), -2);
    EXPECT_EQ(reader.BE<float>(), 1.0f);
    EXPECT_EQ(reader.BE<uint64_t>(), 0x0102030405060708u);
    EXPECT_TRUE(reader.AtEnd());
    EXPECT_FALSE(reader.Failed());
}

TEST(ByteReader, NeverLeavesItsBlock)
{
    const uint8_t block[] = { 1, 2, 3, 4, 5 };
    const TByteReader whole(block, sizeof(block));

    TByteReader number = whole;
    number.Skip(2);
    EXPECT_EQ(number.LE<uint32_t>(), 0u);
    EXPECT_TRUE(number.Failed());
    EXPECT_EQ(number.Byte(), 0);
    EXPECT_TRUE(number.Seek(0));
    EXPECT_EQ(number.Byte(), 1);
    EXPECT_TRUE(number.Failed());

    TByteReader bytes = whole;
    EXPECT_EQ(bytes.Bytes(5).size(), 5);
    EXPECT_FALSE(bytes.Failed());
    EXPECT_TRUE(bytes.Bytes(1).isEmpty());
    EXPECT_TRUE(bytes.Failed());

    EXPECT_EQ(whole.Range(3, 2).Number<uint16_t>(), 0x0504);
    EXPECT_TRUE(whole.Range(3, 3).Failed());
    EXPECT_TRUE(whole.Range(SIZE_MAX, 2).Failed());
    EXPECT_TRUE(whole.Range(2, size_t(-1)).Failed());

    TByteReader chunks = whole;
    TByteReader first = chunks.Next(2);
    EXPECT_EQ(first.Size(), 2u);
    EXPECT_EQ(chunks.Byte(), 3);
    EXPECT_TRUE(chunks.Next(3).Failed());
    EXPECT_TRUE(chunks.Failed());
}
