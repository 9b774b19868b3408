#include "tests/support/Codecs.h"

#include "imaging/codecs/pnm/PnmCodec.h"

#include <gtest/gtest.h>

namespace {

// The levels of the first row, or what went wrong.
std::vector<int> Reds(const QByteArray& file, TIOParams& params)
{
    TIEBitmap bitmap;
    std::vector<int> reds;
    if (!ReadWith(ReadPXMStream, file, bitmap, params))
        reds.push_back(-1);
    for (int x = 0; x < bitmap.Width(); ++x)
        reds.push_back(bitmap.GetPixels(x, 0).r);
    return reds;
}

} // namespace

TEST(PnmCodec, ReadsEveryKind)
{
    struct TCase
    {
        QByteArray File;
        std::vector<int> Reds;
        int Bits, Samples;
    };
    const TCase cases[] = {
        { "P1 3 1\n0 1\n0", { 255, 0, 255 }, 1, 1 },
        { "P1 3 1 010", { 255, 0, 255 }, 1, 1 },
        { "P4 3 1\n\x40", { 255, 0, 255 }, 1, 1 },
        { "P2 3 1 15\n0 5 15", { 0, 85, 255 }, 8, 1 },
        { "P2 2 1 1000\n500 1000", { 127, 255 }, 16, 1 },
        { "P3 2 1 255 9 8 7 6 5 4", { 9, 6 }, 8, 3 },
        { QByteArray("P5 2 1 15\n\x05\x0F"), { 85, 255 }, 8, 1 },
        { QByteArray("P5 2 1 65535\n\x80\x00\xFF\xFF", 17), { 127, 255 }, 16, 1 },
        { "P6 1 1 255\n\x01\x02\x03", { 1 }, 8, 3 },
        { "P6 1 1 100\n\x64\x02\x03", { 255 }, 8, 3 },
        { QByteArray("P6 1 1 65535\n\x12\x34\x00\x00\x00\x00", 19), { 18 }, 16, 3 },
    };
    for (const TCase& test : cases) {
        SCOPED_TRACE(test.File.toStdString());
        TIOParams params;
        EXPECT_EQ(Reds(test.File, params), test.Reds);
        EXPECT_EQ(params.BitsPerSample, test.Bits);
        EXPECT_EQ(params.SamplesPerPixel, test.Samples);
        params.NativePixelFormat = true;
        EXPECT_EQ(Reds(test.File, params).size(), test.Reds.size());
    }
}

TEST(PnmCodec, CommentsStayWithTheImage)
{
    TIOParams params;
    EXPECT_EQ(Reds("P5 # one\n#two \n 2 1 # three\n255\n\x05\x0F", params), (std::vector<int> { 5, 15 }));
    const QStringList comments = { "one", "two", "three" };
    EXPECT_EQ(params.PXM_Comments, comments);
    const QByteArray file = WriteWith(WritePXMStream, Rainbow(2, 2), params);
    params.PXM_Comments.clear();
    EXPECT_EQ(Reds(file, params).size(), 2u);
    EXPECT_EQ(params.PXM_Comments, comments);
}

TEST(PnmCodec, WhatItWritesComesBack)
{
    for (const TIEPixelFormat format : { ie1g, ie24RGB, ie48RGB }) {
        TIEBitmap source = Rainbow(37, 11), back;
        source.SetPixelFormat(format);
        TIOParams params;
        params.UpdateBitDepth(format, ioPXM);
        params.NativePixelFormat = true;
        ASSERT_TRUE(ReadWith(ReadPXMStream, WriteWith(WritePXMStream, source, params), back, params));
        EXPECT_EQ(back.PixelFormat(), format);
        EXPECT_EQ(CountDifferent(back, source), 0);
    }
    TIOParams params;
    params.BitsPerSample = 16;
    EXPECT_TRUE(WriteWith(WritePXMStream, Rainbow(1, 1), params).startsWith("P6 1 1 65535\n"));
    params.BitsPerSample = 8;
    params.SamplesPerPixel = 1;
    EXPECT_TRUE(WriteWith(WritePXMStream, Rainbow(1, 1), params).startsWith("P5 1 1 255\n"));
}

TEST(PnmCodec, DamageIsNoticed)
{
    TIOParams params;
    for (const char* file : { "", "P", "P5", "P5 0 1 255\n", "P5 1 1 0\n1", "P5 1 1 70000\n123", "P7 1 1 255\n1",
             "P4 2000000000 2000000000\n12", "P6 99999999999 9 255\n1" })
        EXPECT_EQ(Reds(file, params), std::vector<int> { -1 }) << file;
    EXPECT_EQ(Reds("P2 2 2 9 9", params), (std::vector<int> { -1, 255, 0 })) << "what is there stays";
    EXPECT_EQ(Reds("P6 1 2 255\nabcde", params), (std::vector<int> { -1, 'a' }));

    QByteArray file = "xP6 # c\n1 2 255\nabcde";
    QBuffer stream(&file);
    stream.open(QIODevice::ReadOnly);
    EXPECT_FALSE(IsPXMStream(stream));
    stream.seek(1);
    EXPECT_TRUE(IsPXMStream(stream));
    EXPECT_EQ(stream.pos(), 1);
}
