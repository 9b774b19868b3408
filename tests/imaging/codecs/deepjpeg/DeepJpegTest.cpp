#include "imaging/codecs/deepjpeg/DeepJpeg.h"

#include "imaging/codecs/jpeg/JpegCodec.h"
#include "imaging/io/blocks/MarkerList.h"
#include "tests/support/Codecs.h"
#include "tests/support/DeepJpegFiles.h"

#include <gtest/gtest.h>

#include <cmath>

TEST(DeepJpeg, LosslessGivesEverySampleBack)
{
    std::vector<TDeepJpegFile> files = { { .Precision = 2 }, { .Precision = 16, .Predictor = 4, .RestartRows = 2 },
        { .Components = 3, .Precision = 8, .Predictor = 6, .RestartRows = 1 },
        { .Components = 3, .Predictor = 7, .PointTransform = 3, .ScanForEach = true } };
    for (int predictor = 1; predictor <= 7; ++predictor)
        files.push_back({ .Predictor = predictor });
    for (const TDeepJpegFile& file : files) {
        const QByteArray data = file.Lossless();
        TProgressRec progress;
        TDeepJpegDecoder decoder(data, progress);
        ASSERT_TRUE(decoder.ReadHeader() && decoder.Decode()) << &file - files.data();
        for (int c = 0; c < file.Components; ++c)
            for (int y = 0; y < file.Height; ++y)
                for (int x = 0; x < file.Width; ++x)
                    ASSERT_EQ(decoder.Row(c, y)[x], file.Sample(x, y, c)) << &file - files.data();
    }
}

TEST(DeepJpeg, TwelveBitsFollowTheCosine)
{
    TIEBitmap bitmap;
    TIOParams params;
    params.NativePixelFormat = true;
    ASSERT_TRUE(ReadWith(ReadJpegStream, TDeepJpegFile { .Width = 8, .Height = 8 }.Block(-300, 500), bitmap, params));
    ASSERT_EQ(bitmap.PixelFormat(), ie16g);
    EXPECT_EQ(params.BitsPerSample, 12);
    for (int x = 0; x < 8; ++x)
        EXPECT_NEAR(
            bitmap.Scanline<uint16_t>(5)[x] >> 4, 1748 + 500 * M_SQRT2 * std::cos((2 * x + 1) * M_PI / 16), 0.6);
}

TEST(DeepJpeg, OrdinaryFilesOpenAndCutOnesSaySo)
{
    const TDeepJpegFile file = { .Components = 3, .Precision = 8 };
    const QByteArray data = file.Lossless().insert(2, QByteArrayView("\xFF\xFE\0\6note", 8));
    TIEBitmap bitmap;
    TIOParams params;
    ASSERT_TRUE(ReadWith(ReadJpegStream, data, bitmap, params));
    EXPECT_EQ(TRGB2TColor(bitmap.GetPixels(4, 3)),
        IEMakeColor(file.Sample(4, 3, 0), file.Sample(4, 3, 1), file.Sample(4, 3, 2)));
    ASSERT_EQ(params.JPEG_MarkerList->Count(), 1);
    for (qsizetype size = 0; size < data.size() - 2; size += 7)
        EXPECT_FALSE(ReadWith(ReadJpegStream, data.first(size), bitmap, params)) << size;
}
