#include "imaging/codecs/fax/Fax.h"

#include <QBuffer>

#include <gtest/gtest.h>

#include <random>

namespace {

using TRows = std::vector<std::vector<uint8_t>>;

// Rows that resemble the one above, with runs of all lengths; the bits behind the width are 0.
TRows MakeRows(int width, int height, unsigned seed)
{
    std::mt19937 random(seed);
    TRows rows;
    std::vector<int> changes;
    for (int y = 0; y < height; ++y) {
        if (y % 4 == 0) {
            changes.clear();
            for (int x = int(random() % 3); x < width; x += int(1 + random() % (random() % 5 == 0 ? 4000 : 20)))
                changes.push_back(x);
        } else {
            for (int& change : changes)
                change += int(random() % 11) - 5;
        }
        std::vector<uint8_t> row(size_t(width + 7) / 8);
        for (size_t i = 0; i < changes.size(); i += 2)
            for (int x = std::max(changes[i], 0); x < (i + 1 < changes.size() ? changes[i + 1] : width); ++x)
                if (x < width)
                    row[size_t(x / 8)] |= uint8_t(0x80 >> x % 8);
        rows.push_back(row);
    }
    return rows;
}

QByteArray Encode(const TRows& rows, int width, TIECCITTCoding coding, int fillOrder = 1)
{
    QBuffer stream;
    stream.open(QIODevice::WriteOnly);
    const TProgressRec progress;
    TIECCITTEncoder encoder(stream, progress, width, coding, fillOrder);
    for (const auto& row : rows)
        encoder.EncodeRow(row.data());
    encoder.Finish();
    return stream.data();
}

QByteArray FromBits(QByteArrayView text)
{
    QByteArray bytes;
    int count = 0;
    for (const char c : text) {
        if (c == ' ')
            continue;
        if (count % 8 == 0)
            bytes.append('\0');
        bytes.back() = char(bytes.back() | (c - '0') << (7 - count % 8));
        ++count;
    }
    return bytes;
}

TEST(Fax, RowsComeBack)
{
    for (const TIECCITTCoding coding : { ieccRLE, ieccG31D, ieccG32D, ieccG4 })
        for (const int width : { 1, 7, 64, 65, 1728, 9001 })
            for (const int fillOrder : { 1, 2 }) {
                SCOPED_TRACE(::testing::Message() << "coding " << int(coding) << " width " << width);
                const TRows rows = MakeRows(width, 40, unsigned(width));
                QByteArray codes = Encode(rows, width, coding, fillOrder);
                if (fillOrder == 2)
                    IEReverseBits(codes.data(), size_t(codes.size()));
                TIECCITTDecoder decoder(codes, width, coding);
                std::vector<uint8_t> row(rows[0].size());
                for (const auto& expected : rows) {
                    decoder.DecodeRow(row.data());
                    for (uint8_t& byte : row)
                        byte = uint8_t(~byte); // decoded rows have white as 1
                    ASSERT_EQ(row, expected);
                }
                decoder.DecodeRow(row.data());
                EXPECT_EQ(row[0], 0xFF) << "rows behind the last one are white";
            }
}

TEST(Fax, CodesOfTheStandard)
{
    const auto black = [](int width) { return std::vector<uint8_t>(size_t(width) / 8, 0xFF); };
    const auto white = [](int width) { return std::vector<uint8_t>(size_t(width) / 8); };
    EXPECT_EQ(Encode({ white(1728) }, 1728, ieccRLE), FromBits("010011011 00110101"));
    EXPECT_EQ(Encode({ black(16) }, 16, ieccRLE), FromBits("00110101 0000010111"));
    EXPECT_EQ(Encode({ white(3000) }, 3000, ieccRLE), FromBits("000000011111 00110111 01011001"));
    EXPECT_EQ(Encode({ white(8) }, 8, ieccG31D), FromBits("000000000001 10011 000000000001"));
    EXPECT_EQ(
        Encode({ white(8), white(8) }, 8, ieccG32D), FromBits("000000000001 1 10011 000000000001 0 1 000000000001"));
    EXPECT_EQ(Encode({ white(8), white(8) }, 8, ieccG4), FromBits("1 1 000000000001 000000000001"));
}

TEST(Fax, PixelsWithoutCompression)
{
    // Two black pixels by their runs, then white, black, 5 white, and out again with white to the row's end.
    const QByteArray codes = FromBits("001 00110101 11 0000001111 01 000001 00000010 1 0000001");
    TIECCITTDecoder decoder(codes, 16, ieccG4);
    uint8_t row[2];
    decoder.DecodeRow(row);
    EXPECT_EQ(row[0], 0b00101111);
    EXPECT_EQ(row[1], 0b11111111);
}

TEST(Fax, DamagedDataStaysInTheRow)
{
    std::mt19937 random(5);
    for (int round = 0; round < 2000; ++round) {
        QByteArray codes(qsizetype(random() % 60), '\0');
        for (char& byte : codes)
            byte = char(random() & random()); // many zeros, as the rare codes have
        const int width = 1 + int(random() % 100);
        TIECCITTDecoder decoder(codes, width, TIECCITTCoding(round % 4));
        std::vector<uint8_t> row(size_t(width + 7) / 8);
        for (int y = 0; y < 40; ++y)
            decoder.DecodeRow(row.data());
    }
}

} // namespace
