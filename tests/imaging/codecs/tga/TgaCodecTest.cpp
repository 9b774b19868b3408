#include "tests/support/Codecs.h"

#include "imaging/codecs/tga/TgaCodec.h"
#include "imaging/codecs/tga/TgaHeader.h"

#include <gtest/gtest.h>

namespace {

QByteArray File(const TIETGAHeader& header, const QByteArray& rest)
{
    QByteArray file(TIETGAHeader::Size, '\0');
    header.Write(reinterpret_cast<uint8_t*>(file.data()));
    return file + rest;
}

TIETGAHeader Header(int width, int height, int depth)
{
    TIETGAHeader header;
    header.Width = width;
    header.Height = height;
    header.Depth = depth;
    return header;
}

} // namespace

TEST(TgaCodec, WhatItWritesComesBack)
{
    struct TDepth
    {
        int BitsPerSample, SamplesPerPixel, Colors;
        bool Compressed;
    };
    for (const TDepth depth :
        { TDepth { 1, 1, 2, true }, { 4, 1, 16, false }, { 8, 1, 256, true }, { 8, 3, 999, true } })
        for (const bool compressed : { true, false }) {
            SCOPED_TRACE(depth.Colors);
            TIEBitmap source(301, 30), back;
            for (int i = 0; i < 301 * 30; ++i) {
                const int color = i / (i % 301 < 150 ? 200 : 1) % depth.Colors;
                source.SetPixels(i % 301, i / 301, { uint8_t(color * 255 / (depth.Colors - 1)), uint8_t(color), 0 });
            }
            if (depth.Colors == 2)
                source.SetPixelFormat(ie1g);
            TIOParams params;
            params.BitsPerSample = depth.BitsPerSample;
            params.SamplesPerPixel = depth.SamplesPerPixel;
            params.TGA_Compressed = compressed;
            ASSERT_TRUE(ReadWith(ReadTGAStream, WriteWith(WriteTGAStream, source, params), back, params));
            EXPECT_EQ(CountDifferent(back, source), 0);
            EXPECT_EQ(params.TGA_Compressed, compressed && depth.Compressed);
        }
}

TEST(TgaCodec, AlphaAndTextsStayWithTheImage)
{
    TIEBitmap source = Rainbow(20, 10), back;
    source.AlphaChannel().SetPixels(3, 4, { 77, 77, 77 });
    source.AlphaChannel().SetFull(false);
    TIOParams params, read;
    params.TGA_Author = QByteArray(60, 'a');
    params.TGA_ImageName = "job";
    params.TGA_Descriptor = QByteArray(300, 'd');
    params.TGA_Date = QDateTime(QDate(1999, 12, 31), QTime(23, 59, 58));
    params.TGA_Background = { 1, 2, 3 };
    params.TGA_AspectRatio = 12.5;
    const QByteArray file = WriteWith(WriteTGAStream, source, params);
    ASSERT_TRUE(ReadWith(ReadTGAStream, file, back, read));
    EXPECT_EQ(CountDifferent(back, source), 0);
    EXPECT_EQ(read.TGA_Author, QByteArray(40, 'a'));
    EXPECT_EQ(read.TGA_ImageName, "job");
    EXPECT_EQ(read.TGA_Descriptor, QByteArray(254, 'd'));
    EXPECT_EQ(read.TGA_Date, params.TGA_Date);
    EXPECT_EQ(read.TGA_Background, params.TGA_Background);
    EXPECT_EQ(read.TGA_AspectRatio, 12.5);
    EXPECT_EQ(read.TGA_Gamma, 2.2);
}

TEST(TgaCodec, RowsRunInAnyDirection)
{
    // b g r and alpha, so that a row turned round by bytes would show.
    for (int i = 0; i < 4; ++i) {
        TIETGAHeader header = Header(2, 2, 32);
        header.TopDown = i & 1;
        header.RightToLeft = i & 2;
        TIEBitmap bitmap;
        TIOParams params;
        ASSERT_TRUE(ReadWith(ReadTGAStream,
            File(header,
                "012\x11"
                "345\x12"
                "678\x13"
                "9ab\x14"),
            bitmap, params));
        const int x = header.RightToLeft ? 1 : 0, y = header.TopDown ? 0 : 1;
        EXPECT_EQ(bitmap.GetPixels(x, y), (TRGB { '0', '1', '2' })) << i;
        EXPECT_EQ(bitmap.GetPixels(1 - x, 1 - y), (TRGB { '9', 'a', 'b' })) << i;
        EXPECT_EQ(bitmap.AlphaChannel().Scanline(y)[x], 0x11) << i;
    }
}

TEST(TgaCodec, PacketsGoOnInTheNextRow)
{
    TIETGAHeader header = Header(3, 2, 8);
    header.Type = TIETGAHeader::Gray;
    header.RunLength = true;
    TIEBitmap bitmap;
    TIOParams params;
    ASSERT_TRUE(ReadWith(ReadTGAStream,
        File(header,
            QByteArray("\x00"
                       "a\x83"
                       "b\x00"
                       "c",
                6)),
        bitmap, params));
    EXPECT_EQ(bitmap.GetPixels(2, 0).r, 'b');
    EXPECT_EQ(bitmap.GetPixels(1, 1).r, 'b');
    EXPECT_EQ(bitmap.GetPixels(2, 1).r, 'c');
    EXPECT_TRUE(params.TGA_GrayLevel);
}

TEST(TgaCodec, DamageIsNoticed)
{
    TIOParams params;
    TIEBitmap bitmap;
    EXPECT_FALSE(ReadWith(ReadTGAStream, {}, bitmap, params));
    EXPECT_FALSE(ReadWith(ReadTGAStream, File(Header(1, 1, 7), "abcd"), bitmap, params));
    EXPECT_FALSE(ReadWith(ReadTGAStream, File(Header(65535, 65535, 24), "abcd"), bitmap, params));
    EXPECT_TRUE(bitmap.IsEmpty());
    EXPECT_FALSE(ReadWith(ReadTGAStream, File(Header(1, 2, 24), "abcd"), bitmap, params));
    EXPECT_EQ(bitmap.GetPixels(0, 0).b, 'a') << "what is there stays";

    TIETGAHeader mapped = Header(2, 1, 8); // with more colours than there can be
    mapped.Type = TIETGAHeader::Mapped;
    mapped.HasColorMap = true;
    mapped.FirstColor = 255;
    mapped.ColorCount = 60000;
    mapped.ColorBits = 24;
    QByteArray rest(60000 * 3, 'c');
    EXPECT_TRUE(ReadWith(ReadTGAStream, File(mapped, rest + "\xFF\x01"), bitmap, params));
    EXPECT_EQ(bitmap.GetPixels(0, 0).r, 'c');

    TIETGAHeader bits = Header(60000, 1, 1); // one bit a pixel, with alpha in a colour map that isn't there
    bits.ColorBits = 32;
    ReadWith(ReadTGAStream, File(bits, QByteArray(7500, 'c')), bitmap, params);

    const TIEBitmap invisible = [&] {
        TIEBitmap result;
        EXPECT_TRUE(ReadWith(ReadTGAStream, File(Header(1, 1, 32), QByteArray("abc\0", 4)), result, params));
        return result;
    }();
    EXPECT_FALSE(invisible.HasAlphaChannel());
}

TEST(TgaCodec, TwoDarkColoursStayApartInOneBit)
{
    TIEBitmap source(2, 1), back;
    source.SetPixels(1, 0, { 40, 0, 0 });
    TIOParams params;
    params.BitsPerSample = params.SamplesPerPixel = 1;
    ASSERT_TRUE(ReadWith(ReadTGAStream, WriteWith(WriteTGAStream, source, params), back, params));
    EXPECT_NE(back.GetPixels(0, 0), back.GetPixels(1, 0));
    EXPECT_EQ(WriteWith(WriteTGAStream, source, params)[16], 8); // other programs read no single bits
}

TEST(TgaCodec, IndexesBeyondTheColorMapShowAColorCube)
{
    TIETGAHeader header = Header(1, 1, 8);
    header.Type = TIETGAHeader::Mapped;
    header.HasColorMap = true;
    header.ColorCount = 1;
    header.ColorBits = 24;
    TIEBitmap bitmap;
    TIOParams params;
    ASSERT_TRUE(ReadWith(ReadTGAStream, File(header, "\1\2\3\xE5"), bitmap, params));
    EXPECT_EQ(bitmap.GetPixels(0, 0), (TRGB { 124, 60, 252 }));
}
