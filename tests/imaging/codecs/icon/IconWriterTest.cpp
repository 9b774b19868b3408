#include "imaging/bitmap/Bitmap.h"
#include "imaging/codecs/icon/IconCodec.h"
#include "imaging/io/params/IOParams.h"
#include "platform/Streams.h"

#include <gtest/gtest.h>

namespace {

// A disc of one colour; outside it is transparent.
TIEBitmap Disc(int size)
{
    TIEBitmap bitmap(size, size);
    bitmap.Fill(IEMakeColor(250, 120, 10));
    TIEBitmap& alpha = bitmap.AlphaChannel();
    alpha.SetFull(false);
    for (int y = 0; y < size; y++)
        for (int x = 0; x < size; x++)
            if (std::hypot(x - size / 2, y - size / 2) > size / 2)
                alpha.Scanline(y)[x] = 0;
    return bitmap;
}

void Read(const QByteArray& file, int index, TIEBitmap& bitmap, TIOParams& params)
{
    TIEBlockStream stream(file);
    std::atomic<bool> aborting = false;
    TProgressRec progress(aborting);
    params.ICO_ImageIndex = index;
    ReadICOStream(stream, bitmap, params, progress);
    EXPECT_FALSE(aborting);
}

int Alpha(const TIEBitmap& bitmap, int x, int y)
{
    std::vector<uint8_t> row(size_t(bitmap.Width()));
    bitmap.CopyAlphaRow(y, row.data());
    return row[size_t(x)];
}

} // namespace

TEST(IconWriter, MakesAllSizesAndDepthsOfOneImage)
{
    constexpr int Sizes[] = { 15, 32, 48, 64, 256 };
    constexpr int Bits[] = { 4, 8, 32, 24, 32 };
    for (const TIOICOFormat format : { ieifICO, ieifPNG }) {
        TIOParams params;
        params.ICO_Format = format;
        for (size_t i = 0; i < 5; i++) {
            params.ICO_Sizes[i] = QSize(Sizes[i], Sizes[i]);
            params.ICO_BitCount[i] = Bits[i];
        }
        TIEMemoryStream stream;
        stream.write("before");
        std::atomic<bool> aborting = false;
        TProgressRec progress(aborting);
        WriteICOStream(stream, Disc(256), params, progress);
        EXPECT_FALSE(aborting);

        const QByteArray file = stream.data().mid(6);
        EXPECT_EQ(uint8_t(file[6 + 2]), 16);
        EXPECT_EQ(uint8_t(file[22 + 2]), 255);
        EXPECT_EQ(uint8_t(file[6 + 4 * 16]), 0);
        for (int i = 0; i < 5; i++) {
            SCOPED_TRACE(testing::Message() << "format " << int(format) << ", image " << i);
            TIEBitmap read;
            TIOParams readParams;
            Read(file, i, read, readParams);
            EXPECT_EQ(readParams.ImageCount, 5);
            EXPECT_EQ(readParams.ICO_Format, format);
            ASSERT_EQ(read.Width(), Sizes[i]);
            ASSERT_EQ(read.Height(), Sizes[i]);
            EXPECT_EQ(read.GetPixels(Sizes[i] / 2, Sizes[i] / 2), (TRGB { 10, 120, 250 }));
            EXPECT_EQ(Alpha(read, Sizes[i] / 2, Sizes[i] / 2), 255);
            EXPECT_EQ(Alpha(read, 0, 0), 0);
        }
    }
}

TEST(IconWriter, APictureOfOtherProportionsGetsTransparentMargins)
{
    TIEBitmap wide(64, 32), read;
    wide.Fill(IEMakeColor(250, 120, 10));
    TIOParams params;
    params.ICO_Sizes[0] = QSize(32, 32);
    params.ICO_BitCount[0] = 32;
    TIEMemoryStream stream;
    std::atomic<bool> aborting = false;
    TProgressRec progress(aborting);
    WriteICOStream(stream, wide, params, progress);
    Read(stream.data(), 0, read, params);
    ASSERT_EQ(QSize(read.Width(), read.Height()), QSize(32, 32));
    for (const auto& [y, alpha] : { std::pair(0, 0), { 7, 0 }, { 8, 255 }, { 23, 255 }, { 24, 0 } })
        EXPECT_EQ(Alpha(read, 16, y), alpha) << y;
    EXPECT_EQ(read.GetPixels(0, 16), (TRGB { 10, 120, 250 }));
}

TEST(IconWriter, TakesTheImageItselfWithoutSizes)
{
    TIOParams params;
    TIEMemoryStream stream;
    std::atomic<bool> aborting = false;
    TProgressRec progress(aborting);
    TIEBitmap bits(200, 20, ie1g);
    bits.SetPixels(199, 19, { 255, 255, 255 });
    WriteICOStream(stream, bits, params, progress);
    TIEBitmap read;
    TIOParams readParams;
    Read(stream.data(), 0, read, readParams);
    EXPECT_EQ(read.Width(), 200);
    EXPECT_EQ(read.Height(), 20);
    EXPECT_EQ(read.PixelFormat(), ie1g);
    EXPECT_EQ(read.GetPixels(199, 19).r, 255);
    EXPECT_EQ(read.GetPixels(198, 19).r, 0);

    TIEMemoryStream soft;
    TIEBitmap disc = Disc(20);
    disc.AlphaChannel().Scanline(9)[9] = 99;
    WriteICOStream(soft, disc, params, progress);
    Read(soft.data(), 0, read, readParams);
    EXPECT_EQ(Alpha(read, 9, 9), 99);

    TIEMemoryStream large;
    WriteICOStream(large, TIEBitmap(640, 480), params, progress);
    Read(large.data(), 0, read, readParams);
    EXPECT_EQ(read.Width(), 256); // the most that an icon can say of itself
    EXPECT_EQ(read.Height(), 192);
}

TEST(IconWriter, JoinsSeveralImages)
{
    TIEBitmap large = Disc(300), gray(20, 10, ie8g);
    large.AlphaChannel().Scanline(150)[150] = 99;
    gray.Fill(IEMakeColor(77, 77, 77));
    TIOParams largeParams, grayParams;
    grayParams.SamplesPerPixel = 1;
    const TIEIconImage images[] = { { &large, &largeParams }, { &gray, &grayParams } };
    TIEMemoryStream stream;
    std::atomic<bool> aborting = false;
    TProgressRec progress(aborting);
    WriteICOImagesStream(stream, images, progress);
    EXPECT_FALSE(aborting);

    TIEBitmap read;
    TIOParams readParams;
    Read(stream.data(), 0, read, readParams);
    EXPECT_EQ(read.Width(), 300);
    EXPECT_EQ(Alpha(read, 150, 150), 99);
    Read(stream.data(), 1, read, readParams);
    EXPECT_EQ(read.Height(), 10);
    EXPECT_EQ(readParams.BitsPerSample * readParams.SamplesPerPixel, 8);
    EXPECT_NEAR(read.GetPixels(3, 3).r, 77, 1);
}
