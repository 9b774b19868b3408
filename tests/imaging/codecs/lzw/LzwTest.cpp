#include "imaging/codecs/lzw/Lzw.h"

#include <QBuffer>

#include <gtest/gtest.h>

#include <random>

namespace {

using TBytes = std::vector<uint8_t>;

QByteArray Encode(const TBytes& data, TIELZWDialect dialect, int bits = 8, size_t piece = 1000)
{
    QBuffer stream;
    stream.open(QIODevice::WriteOnly);
    const TProgressRec progress;
    TIELZWEncoder encoder(stream, progress, dialect, bits);
    for (size_t i = 0; i < data.size(); i += piece)
        encoder.Encode(std::span(data).subspan(i, std::min(piece, data.size() - i)));
    encoder.Finish();
    return stream.data();
}

// The data blocks of a GIF image in one piece, without the minimum code size before them.
QByteArray JoinBlocks(const QByteArray& image)
{
    QByteArray codes;
    qsizetype i = 1;
    for (; image[i] != 0; i += 1 + uint8_t(image[i]))
        codes += image.sliced(i + 1, uint8_t(image[i]));
    EXPECT_EQ(i, image.size() - 1);
    return codes;
}

// Codes of one width, the first in the lowest or in the highest bits.
QByteArray Pack(const std::vector<int>& codes, int width, bool highFirst)
{
    QByteArray bytes((qsizetype(codes.size()) * width + 7) / 8, '\0');
    int position = 0;
    for (const int code : codes)
        for (int i = 0; i < width; ++i, ++position) {
            const int bit = code >> (highFirst ? width - 1 - i : i) & 1;
            bytes[position / 8] = char(bytes[position / 8] | bit << (highFirst ? 7 - position % 8 : position % 8));
        }
    return bytes;
}

char ReverseBits(char byte)
{
    int reversed = 0;
    for (int i = 0; i < 8; ++i)
        reversed |= (byte >> i & 1) << (7 - i);
    return char(reversed);
}

// Long runs, repeated pieces and noise, enough to fill the table several times.
TBytes Pixels(int bits)
{
    std::mt19937 random(7);
    TBytes data(100'000, 0);
    for (size_t i = 10'000; i < data.size(); ++i)
        data[i] = i < 50'000 ? uint8_t(random() & ((1u << bits) - 1)) : data[i - 17 - i / 10'000];
    return data;
}

} // namespace

TEST(Lzw, EveryDepthComesBack)
{
    for (const int bits : { 1, 2, 4, 7, 8 }) {
        const TBytes data = Pixels(bits);
        const QByteArray image = Encode(data, ielzwGIF, bits);
        EXPECT_EQ(image[0], std::max(bits, 2));
        TBytes back(data.size());
        EXPECT_TRUE(IEGIFLZWDecompress(JoinBlocks(image), image[0], back));
        EXPECT_EQ(back, data) << bits;
    }
    for (const size_t piece : { size_t(1), size_t(777), size_t(100'000) }) {
        const TBytes data = Pixels(8);
        TBytes back(data.size());
        EXPECT_EQ(IELZWDecompress(Encode(data, ielzwTIFF, 8, piece), back), data.size());
        EXPECT_EQ(back, data) << piece;
    }
}

TEST(Lzw, WritesTheCodesThatOthersRead)
{
    EXPECT_EQ(Encode({ 7, 7, 7 }, ielzwTIFF), Pack({ 256, 7, 258, 257 }, 9, true));
    const QByteArray codes = Pack({ 4, 1, 6, 5 }, 3, false);
    EXPECT_EQ(Encode({ 1, 1, 1 }, ielzwGIF, 1), "\x02\x02" + codes + '\0');
}

TEST(Lzw, ReadsWhatOthersWrite)
{
    const TBytes expected = { 1, 1, 1, 2 };
    const auto decode = [](const std::vector<int>& codes) {
        TBytes pixels(4, 9);
        EXPECT_TRUE(IEGIFLZWDecompress(Pack(codes, 3, false), 2, pixels));
        return pixels;
    };
    EXPECT_EQ(decode({ 4, 1, 6, 2, 5 }), expected);
    EXPECT_EQ(decode({ 1, 6, 2, 5 }), expected) << "without a clear code";
    EXPECT_EQ(decode({ 4, 4, 1, 6, 4, 2, 5 }), expected) << "with more clear codes than needed";
    EXPECT_EQ(decode({ 1, 6 }), (TBytes { 1, 1, 1, 9 })) << "cut off";

    TBytes row(3);
    EXPECT_EQ(IELZWDecompress(Pack({ 256, 7, 258, 257 }, 9, false), row), 3u) << "the early dialect of TIFF files";
    EXPECT_EQ(row, (TBytes { 7, 7, 7 }));
    QByteArray reversed = Encode({ 1, 2, 3 }, ielzwTIFF);
    for (char& byte : reversed)
        byte = ReverseBits(byte);
    EXPECT_EQ(IELZWDecompress(reversed, row, 2), 3u);
    EXPECT_EQ(row, (TBytes { 1, 2, 3 }));
}

TEST(Lzw, DamageIsNoticed)
{
    TBytes pixels(100, 9);
    EXPECT_FALSE(IEGIFLZWDecompress(Pack({ 4, 1, 7, 5 }, 3, false), 2, pixels)) << "a code that isn't there yet";
    EXPECT_EQ(pixels[0], 1);
    EXPECT_EQ(pixels[1], 9);
    EXPECT_FALSE(IEGIFLZWDecompress(Pack({ 4, 5, 1, 1, 1, 1, 1 }, 3, false), 2, pixels)) << "an end before the image";
    EXPECT_FALSE(IEGIFLZWDecompress("\x01\x02", 0, pixels));
    EXPECT_FALSE(IEGIFLZWDecompress("\x01\x02", 12, pixels));
    EXPECT_EQ(IELZWDecompress(Pack({ 256, 300, 1 }, 9, true), pixels), 0u);
    EXPECT_EQ(IELZWDecompress(Pack({ 256, 257 }, 9, true), pixels), 0u);
    EXPECT_EQ(IELZWDecompress({}, pixels), 0u);

    std::mt19937 random(3);
    for (int i = 0; i < 2000; ++i) {
        QByteArray noise(200, '\0');
        for (char& byte : noise)
            byte = char(random());
        noise[0] = char(0x80);
        IEGIFLZWDecompress(noise, 2 + i % 8, pixels);
        IELZWDecompress(noise, pixels);
    }
}
