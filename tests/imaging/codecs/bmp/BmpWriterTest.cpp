#include "imaging/bitmap/Bitmap.h"
#include "imaging/codecs/bmp/BmpCodec.h"
#include "imaging/io/params/IOParams.h"
#include "platform/ByteReader.h"
#include "platform/Streams.h"

#include <gtest/gtest.h>

namespace {

constexpr int Width = 301, Height = 7;

// Runs of all lengths, and pixels that change at every step.
TIEBitmap Picture(TIEPixelFormat format, int colors)
{
    TIEBitmap bitmap(Width, Height, ie24RGB);
    for (int y = 0; y < Height; y++)
        for (int x = 0; x < Width; x++) {
            const int step = y == 0 ? x : x / (y * y * y);
            const uint8_t level = uint8_t(step % colors * (255 / (colors - 1)));
            bitmap.SetPixels(
                x, y, format == ie8g || format == ie1g ? TRGB { level, level, level } : TRGB { level, 9, 1 });
        }
    bitmap.SetPixelFormat(format);
    return bitmap;
}

QByteArray Write(const TIEBitmap& bitmap, TIOParams& params)
{
    TIEMemoryStream stream;
    stream.write("before");
    std::atomic<bool> aborting = false;
    TProgressRec progress(aborting);
    WriteBMPStream(stream, bitmap, params, progress);
    EXPECT_FALSE(aborting);
    EXPECT_TRUE(stream.atEnd());
    return stream.data().mid(6);
}

void ExpectSamePicture(const TIEBitmap& expected, const QByteArray& file)
{
    TIEBitmap read;
    TIOParams params;
    TIEBlockStream stream(file);
    std::atomic<bool> aborting = false;
    TProgressRec progress(aborting);
    ReadBMPStream(stream, read, params, progress);
    ASSERT_FALSE(aborting);
    ASSERT_EQ(read.Width(), Width);
    ASSERT_EQ(read.Height(), Height);
    for (int y = 0; y < Height; y++) {
        uint8_t alphas[2][Width];
        expected.CopyAlphaRow(y, alphas[0]);
        read.CopyAlphaRow(y, alphas[1]);
        for (int x = 0; x < Width; x++) {
            ASSERT_EQ(read.GetPixels(x, y), expected.GetPixels(x, y)) << x << ", " << y;
            ASSERT_EQ(alphas[1][x], alphas[0][x]) << x << ", " << y;
        }
    }
}

} // namespace

TEST(BmpWriter, KeepsPixelsInEveryForm)
{
    struct TCase
    {
        TIEPixelFormat Format;
        int Colors;
        int BitsPerSample, SamplesPerPixel;
        TIOBMPVersion Version;
        TIOBMPCompression Compression;
        int Bits, Coding; // in the file
    };
    const TCase cases[] = {
        { ie1g, 2, 1, 1, ioBMP_BM3, ioBMP_UNCOMPRESSED, 1, 0 },
        { ie24RGB, 2, 1, 1, ioBMP_BM3, ioBMP_RLE, 1, 0 },
        { ie24RGB, 16, 4, 1, ioBMP_BM3, ioBMP_UNCOMPRESSED, 4, 0 },
        { ie24RGB, 16, 4, 1, ioBMP_BM3, ioBMP_RLE, 4, 2 },
        { ie8p, 16, 4, 1, ioBMP_BMOS2V2, ioBMP_RLE, 4, 2 },
        { ie8p, 256, 8, 1, ioBMP_BM3, ioBMP_RLE, 8, 1 },
        { ie8g, 256, 8, 1, ioBMP_V5, ioBMP_RLE, 8, 1 },
        { ie8g, 256, 8, 1, ioBMP_BMOS2V1, ioBMP_RLE, 8, 0 },
        { ie24RGB, 2, 8, 1, ioBMP_BM3, ioBMP_UNCOMPRESSED, 8, 0 },
        { ie24RGB, 256, 8, 3, ioBMP_BM3, ioBMP_RLE, 24, 0 },
        { ie32RGB, 256, 8, 4, ioBMP_BMOS2V1, ioBMP_UNCOMPRESSED, 24, 0 },
    };
    for (const TCase& c : cases) {
        SCOPED_TRACE(testing::Message() << IEPixelFormatName(c.Format) << " as " << c.Bits << " bits, version "
                                        << int(c.Version) << ", coding " << c.Coding);
        const TIEBitmap picture = Picture(c.Format, c.Colors);
        TIOParams params;
        params.BitsPerSample = c.BitsPerSample;
        params.SamplesPerPixel = c.SamplesPerPixel;
        params.BMP_Version = c.Version;
        params.BMP_Compression = c.Compression;
        const QByteArray file = Write(picture, params);
        const bool core = c.Version == ioBMP_BMOS2V1;
        EXPECT_EQ(int(file[core ? 24 : 28]), c.Bits);
        if (!core) {
            EXPECT_EQ(int(file[30]), c.Coding);
        }
        EXPECT_EQ(IELoadLE32(file.constData() + 2), uint32_t(file.size()));
        ExpectSamePicture(picture, file);
    }
}

TEST(BmpWriter, KeepsOrFlattensTransparency)
{
    TIEBitmap picture = Picture(ie24RGB, 256);
    TIEBitmap& alpha = picture.AlphaChannel();
    alpha.SetFull(false);
    alpha.Scanline(1)[1] = 0;
    picture.SetPixels(1, 1, { 255, 255, 255 }); // which others see there
    alpha.Scanline(2)[2] = 100;
    TIOParams params;
    params.BMP_HandleTransparency = true;
    const QByteArray kept = Write(picture, params);
    EXPECT_EQ(int(kept[28]), 32);
    ExpectSamePicture(picture, kept);

    params.BMP_HandleTransparency = false;
    const QByteArray flat = Write(picture, params);
    EXPECT_EQ(int(flat[28]), 24);
    EXPECT_EQ(alpha.Scanline(1)[1], 0);
    TIEBitmap onWhite = picture;
    onWhite.RemoveAlphaChannel(true, clWhite);
    ExpectSamePicture(onWhite, flat);
}

TEST(BmpWriter, LeavesNoValidFileWhenStopped)
{
    TIEMemoryStream stream;
    std::atomic<bool> aborting = false;
    TProgressRec progress(aborting, [&](int percent) { aborting = percent > 50; });
    TIOParams params;
    WriteBMPStream(stream, Picture(ie24RGB, 256), params, progress);
    EXPECT_TRUE(aborting);
    EXPECT_EQ(IELoadLE32(stream.data().constData() + 2), 0u);
}
