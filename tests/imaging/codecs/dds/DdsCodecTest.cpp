#include "imaging/codecs/dds/DdsCodec.h"

#include "imaging/codecs/dds/BlockCompression.h"
#include "platform/ByteReader.h"
#include "tests/imaging/codecs/CodecFixture.h"

namespace {

// Builds a block from its lowest bit on.
class TBlock
{
public:
    TBlock& Add(int value, int bits)
    {
        for (int i = 0; i < bits; i++, fPosition++)
            Bytes[fPosition / 8] |= uint8_t((value >> i & 1) << (fPosition % 8));
        return *this;
    }
    uint8_t Bytes[16] = {};

private:
    int fPosition = 0;
};

QByteArray Header(int width, int height, const char* fourCC, int levels = 1)
{
    QByteArray header(128, '\0');
    header.replace(0, 4, "DDS ");
    IEStoreLE32(header.data() + 12, uint32_t(height));
    IEStoreLE32(header.data() + 16, uint32_t(width));
    IEStoreLE32(header.data() + 28, uint32_t(levels));
    IEStoreLE32(header.data() + 80, fourCC ? 4 : 0x41);
    if (fourCC)
        header.replace(84, 4, fourCC);
    return header;
}

QByteArray PlainHeader(int width, int height, uint32_t bits, std::array<uint32_t, 4> masks)
{
    QByteArray header = Header(width, height, nullptr);
    IEStoreLE32(header.data() + 88, bits);
    for (size_t i = 0; i < 4; i++)
        IEStoreLE32(header.data() + 92 + 4 * i, masks[i]);
    return header;
}

// End points red and blue; the first row of pixels takes the four steps between them.
const QByteArray RedToBlue = QByteArray::fromHex("00f81f00e4000000");

} // namespace

TEST(DdsBlocks, SimpleCompressions)
{
    const auto decode = [](TBlockDecoder decoder, const char* hex) {
        std::array<TRGBA, 16> pixels;
        decoder(reinterpret_cast<const uint8_t*>(QByteArray::fromHex(hex).constData()), pixels.data());
        return pixels;
    };
    auto pixels = decode(DecodeBC1, "00f81f00e4000000");
    EXPECT_EQ(pixels[0], (TRGBA { 0, 0, 255, 255 }));
    EXPECT_EQ(pixels[1], (TRGBA { 255, 0, 0, 255 }));
    EXPECT_EQ(pixels[2], (TRGBA { 85, 0, 170, 255 }));
    EXPECT_EQ(pixels[3], (TRGBA { 170, 0, 85, 255 }));
    pixels = decode(DecodeBC1, "1f0000f8e4000000"); // the other order: a middle colour and transparency
    EXPECT_EQ(pixels[2], (TRGBA { 127, 0, 127, 255 }));
    EXPECT_EQ(pixels[3], (TRGBA { 0, 0, 0, 0 }));
    pixels = decode(DecodeBC2,
        "f008000000000000"
        "1f0000f8e4000000");
    EXPECT_EQ(pixels[0].a, 0);
    EXPECT_EQ(pixels[1].a, 255);
    EXPECT_EQ(pixels[2].a, 136);
    pixels = decode(DecodeBC3,
        "ff00880e00000000"
        "1f0000f8e4000000"); // indexes 0, 1, 2, 7
    EXPECT_EQ(pixels[0].a, 255);
    EXPECT_EQ(pixels[1].a, 0);
    EXPECT_EQ(pixels[2].a, 218);
    EXPECT_EQ(pixels[3].a, 36);
    pixels = decode(DecodeBC4, "00ff880f00000000"); // indexes 0, 1, 6, 7
    EXPECT_EQ(pixels[2].g, 0);
    EXPECT_EQ(pixels[3].g, 255);
    pixels = decode(DecodeBC5,
        "4000000000000000"
        "8000000000000000");
    EXPECT_EQ(pixels[5], (TRGBA { 0, 128, 64, 255 }));
}

TEST(DdsBlocks, CompressionsWithLayouts)
{
    std::array<TRGBA, 16> pixels;
    TBlock smooth;
    smooth.Add(1 << 6, 7);
    for (const int value : { 127, 0, 0, 127, 64, 64, 127, 0 }) // red, green, blue, alpha: from, to
        smooth.Add(value, 7);
    smooth.Add(1, 1).Add(0, 1).Add(0, 3).Add(15, 4).Add(8, 4);
    DecodeBC7(smooth.Bytes, pixels.data());
    EXPECT_EQ(pixels[0], (TRGBA { 129, 1, 255, 255 }));
    EXPECT_EQ(pixels[1], (TRGBA { 128, 254, 0, 0 }));
    EXPECT_EQ(pixels[2], (TRGBA { 128, 135, 120, 120 }));

    TBlock light;
    light.Add(3, 5);
    for (const int value : { 495, 462, 0, 495, 462, 0 }) // red, green and blue of both ends: 1, 0.5, 0
        light.Add(value, 10);
    DecodeBC6H(light.Bytes, pixels.data());
    EXPECT_EQ(pixels[9], (TRGBA { 0, 128, 255, 255 }));
}

TEST(DdsCodec, ReadsBlocksThatReachOverTheEdge)
{
    TIOParams params;
    TIEBitmap bitmap;
    ASSERT_TRUE(ReadWith(ReadDDSStream, Header(5, 3, "DXT1") + RedToBlue + RedToBlue, bitmap, params));
    EXPECT_EQ(bitmap.PixelFormat(), ie24RGB);
    EXPECT_EQ(bitmap.Width(), 5);
    EXPECT_EQ(bitmap.GetPixels(4, 0), (TRGB { 0, 0, 255 }));
    EXPECT_EQ(bitmap.GetPixels(1, 0), (TRGB { 255, 0, 0 }));
}

TEST(DdsCodec, ReadsPlainPixelsByTheirMasks)
{
    TIOParams params;
    TIEBitmap bitmap;
    const QByteArray fiveBits =
        PlainHeader(2, 1, 16, { 0x7C00, 0x3E0, 0x1F, 0x8000 }) + QByteArray::fromHex("007c1f80");
    ASSERT_TRUE(ReadWith(ReadDDSStream, fiveBits, bitmap, params));
    EXPECT_EQ(bitmap.PixelFormat(), ie32RGB);
    EXPECT_EQ(bitmap.Scanline<TRGBA>(0)[0], (TRGBA { 0, 0, 255, 0 }));
    EXPECT_EQ(bitmap.Scanline<TRGBA>(0)[1], (TRGBA { 255, 0, 0, 255 }));
}

TEST(DdsCodec, TakesAReducedPictureForASmallView)
{
    QByteArray file = Header(8, 8, "DXT1", 4) + QByteArray(4 * 8, '\0') + RedToBlue + RedToBlue + RedToBlue;
    TIOParams params;
    params.OptimizeLoadingParams(4, 4);
    TIEBitmap bitmap;
    ASSERT_TRUE(ReadWith(ReadDDSStream, file, bitmap, params));
    EXPECT_EQ(bitmap.Width(), 4);
    EXPECT_EQ(params.OriginalWidth, 8);
    EXPECT_EQ(bitmap.GetPixels(0, 0), (TRGB { 0, 0, 255 }));
}

TEST(DdsCodec, RefusesWhatIsNotThere)
{
    TIOParams params;
    const QByteArray files[] = { Header(4, 4, "DXT1"), Header(1 << 30, 1 << 30, "DXT1") + RedToBlue,
        Header(4, 4, "ABCD") + RedToBlue, Header(0, 4, "DXT1") + RedToBlue, QByteArray("DDS "),
        PlainHeader(1, 1, 24, {}) + QByteArray(3, '\0') };
    for (const QByteArray& file : files) {
        TIEBitmap bitmap;
        EXPECT_FALSE(ReadWith(ReadDDSStream, file, bitmap, params)) << file.size();
        EXPECT_TRUE(bitmap.IsEmpty());
    }
}
