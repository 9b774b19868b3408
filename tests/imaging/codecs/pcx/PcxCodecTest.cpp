#include "tests/support/Codecs.h"

#include "imaging/codecs/pcx/PcxCodec.h"
#include "imaging/codecs/pcx/PcxHeader.h"
#include "imaging/codecs/pcx/PcxRunLength.h"
#include "imaging/io/hub/IO.h"

#include <QFile>
#include <QTemporaryDir>

#include <gtest/gtest.h>

namespace {

QByteArray EncodedLine(const QByteArray& line)
{
    QByteArray output;
    IEEncodePCXLine({ reinterpret_cast<const uint8_t*>(line.constData()), size_t(line.size()) }, output);
    return output;
}

QByteArray File(const TIEPCXHeader& header, const QByteArray& pixels)
{
    QByteArray file(TIEPCXHeader::Size, '\0');
    header.Write(reinterpret_cast<uint8_t*>(file.data()));
    return file + pixels;
}

TIEPCXHeader Header(int width, int height, int bits, int planes)
{
    TIEPCXHeader header;
    header.Width = width;
    header.Height = height;
    header.Bits = bits;
    header.Planes = planes;
    header.LineSize = (width * bits + 7) / 8;
    header.RunLength = false;
    for (size_t i = 0; i < header.Palette.size(); i++)
        header.Palette[i] = { 0, 0, uint8_t(i) };
    return header;
}

std::vector<int> Reds(const QByteArray& file)
{
    TIEBitmap bitmap;
    TIOParams params;
    std::vector<int> reds;
    if (!ReadWith(ReadPCXStream, file, bitmap, params))
        reds.push_back(-1);
    for (int x = 0; x < bitmap.Width(); ++x)
        reds.push_back(bitmap.GetPixels(x, 0).r);
    return reds;
}

} // namespace

TEST(PcxCodec, WhatItWritesComesBack)
{
    struct TDepth
    {
        int BitsPerSample, SamplesPerPixel, Colors;
    };
    for (const TDepth depth : { TDepth { 1, 1, 2 }, { 4, 1, 16 }, { 8, 1, 256 }, { 8, 3, 999 }, { 8, 4, 999 } })
        for (const TIOPCXCompression compression : { ioPCX_RLE, ioPCX_UNCOMPRESSED }) {
            SCOPED_TRACE(depth.Colors);
            TIEBitmap source(71, 30), back;
            for (int i = 0; i < 71 * 30; ++i) {
                const int color = i / 3 % depth.Colors;
                source.SetPixels(i % 71, i / 71, { uint8_t(color * 255 / (depth.Colors - 1)), uint8_t(color), 0 });
            }
            if (depth.Colors == 2)
                source.SetPixelFormat(ie1g);
            TIOParams params;
            params.BitsPerSample = depth.BitsPerSample;
            params.SamplesPerPixel = depth.SamplesPerPixel;
            params.PCX_Compression = compression;
            params.DpiX = 72;
            ASSERT_TRUE(ReadWith(ReadPCXStream, WriteWith(WritePCXStream, source, params), back, params));
            EXPECT_EQ(CountDifferent(back, source), 0);
            EXPECT_EQ(params.BitsPerSample, depth.BitsPerSample);
            EXPECT_EQ(params.SamplesPerPixel, std::min(depth.SamplesPerPixel, 3));
            EXPECT_EQ(params.DpiX, 72);
            EXPECT_EQ(params.PCX_Compression, compression);
        }
}

TEST(PcxCodec, RunsAreCodedAsOthersExpect)
{
    EXPECT_EQ(EncodedLine(QByteArray(300, 'a')),
        "\xFF"
        "a\xFF"
        "a\xFF"
        "a\xFF"
        "a\xF0"
        "a");
    EXPECT_EQ(EncodedLine("\xC5 "), "\xC1\xC5 ");
    EXPECT_EQ(EncodedLine("abc"), QByteArray("abc\0", 4));

    // Runs that go on in the next line, and in the next piece of the file.
    TIEPCXHeader header = Header(3, 200, 8, 1);
    header.RunLength = true;
    QByteArray pixels;
    for (int i = 0; i < 150; ++i)
        pixels += "\xC3\x07\x09";
    TIEBitmap bitmap;
    TIOParams params;
    QByteArray file = File(header, pixels) + '\x0C';
    for (int i = 0; i < 256; ++i)
        file.append(char(i)).append(2, '\0');
    ASSERT_TRUE(ReadWith(ReadPCXStream, file, bitmap, params));
    for (int i = 0; i < 600; ++i)
        ASSERT_EQ(bitmap.GetPixels(i % 3, i / 3).r, i % 4 == 3 ? 9 : 7) << i;
}

TEST(PcxCodec, ReadsPlanesAndPackedPixels)
{
    EXPECT_EQ(Reds(File(Header(2, 1, 1, 4), "\x80\x40\x80\xC0")), (std::vector<int> { 13, 10 }));
    EXPECT_EQ(Reds(File(Header(2, 1, 1, 3), "\x80\x40\x80")), (std::vector<int> { 5, 2 }));
    EXPECT_EQ(Reds(File(Header(3, 1, 2, 1), "\x1B")), (std::vector<int> { 0, 1, 2 }));
    EXPECT_EQ(Reds(File(Header(3, 1, 4, 1), "\x1B\x70")), (std::vector<int> { 1, 11, 7 }));
}

TEST(PcxCodec, DamageIsNoticed)
{
    TIEPCXHeader shortLines = Header(100, 1, 8, 3);
    shortLines.LineSize = 50;
    EXPECT_EQ(Reds(File(shortLines, QByteArray(900, 'x'))), std::vector<int> { -1 });
    EXPECT_EQ(Reds(File(Header(1, 1, 8, 2), "abc")), std::vector<int> { -1 });
    EXPECT_EQ(Reds(File(Header(60000, 60000, 8, 3), "abc")), std::vector<int> { -1 });
    EXPECT_EQ(Reds("\x0A"), std::vector<int> { -1 });
    EXPECT_EQ(Reds(File(Header(2, 2, 8, 3), "abcdefgh")), (std::vector<int> { -1, 'a', 'b' })) << "what is there stays";

    // The size of a screen in place of a resolution.
    TIEPCXHeader header = Header(64, 1, 1, 1);
    header.DpiX = 64;
    header.DpiY = 48;
    TIOParams params;
    TIEBitmap bitmap;
    EXPECT_TRUE(ReadWith(ReadPCXStream, File(header, QByteArray(8, '\0')), bitmap, params));
    EXPECT_EQ(params.DpiX, 300);
}

TEST(DcxCodec, PagesAreInsertedAndRead)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath("a.dcx");
    const auto content = [&] {
        QFile file(path);
        file.open(QIODevice::ReadOnly);
        return file.readAll();
    };
    const auto insert = [&](int index, int width) {
        TIEBitmap page = Rainbow(width, 5);
        TZidarUdIO io(page);
        io.Params().ImageIndex = index;
        return io.InsertToFileDCX(path);
    };
    TIOParams params;
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(WriteWith(WriteDCXStream, Rainbow(10, 5), params));
    file.close();
    EXPECT_EQ(insert(0, 20), 2);
    EXPECT_EQ(insert(1, 30), 3);
    EXPECT_EQ(insert(99, 40), 4);
    const int widths[] = { 20, 30, 10, 40, 40 };
    for (int i = 0; i < 5; ++i) {
        TIEBitmap bitmap;
        params.ImageIndex = i;
        EXPECT_TRUE(ReadWith(ReadDCXStream, content(), bitmap, params));
        EXPECT_EQ(CountDifferent(bitmap, Rainbow(widths[i], 5)), 0) << i;
        EXPECT_EQ(params.ImageIndex, std::min(i, 3));
        EXPECT_EQ(params.ImageCount, 4);
    }
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write("something else");
    file.close();
    EXPECT_EQ(insert(0, 20), 0);
    EXPECT_EQ(content(), "something else");
}
