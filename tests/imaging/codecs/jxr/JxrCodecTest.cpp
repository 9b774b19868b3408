#include "imaging/codecs/jxr/JxrCodec.h"

#include "imaging/io/icc/IccProfile.h"
#include "tests/imaging/codecs/CodecFixture.h"

TEST(JxrCodec, LosslessKeepsEveryFormat)
{
    struct TCase
    {
        TIEPixelFormat Format;
        bool Alpha;
        TIEPixelFormat Loaded, LoadedNative;
    };
    const TCase cases[] = {
        { ie24RGB, false, ie24RGB, ie24RGB },
        { ie24RGB, true, ie32RGB, ie32RGB },
        { ie8g, false, ie8g, ie8g },
        { ie16g, false, ie8g, ie16g },
        { ie48RGB, false, ie24RGB, ie48RGB },
        { ie1g, false, ie8g, ie8g },
    };
    for (const auto& [format, alpha, loadedFormat, nativeFormat] : cases)
        for (const bool native : { false, true }) {
            SCOPED_TRACE(IEPixelFormatName(format));
            const TIEBitmap picture = SmoothPicture(67, 45, format, alpha);
            TIOParams params;
            params.Lossless = true;
            params.NativePixelFormat = native;
            const QByteArray file = WriteToMemory(WriteHDPStream, picture, params);
            TIEBitmap loaded;
            ASSERT_TRUE(ReadWith(ReadHDPStream, file, loaded, params));
            EXPECT_EQ(loaded.PixelFormat(), native ? nativeFormat : loadedFormat);
            EXPECT_LE(GreatestDifference(loaded, picture), 0);
        }
}

TEST(JxrCodec, QualityDecidesTheSize)
{
    const TIEBitmap picture = SmoothPicture(300, 200);
    const auto save = [&](double quality) {
        TIOParams params;
        params.ImageQuality = quality;
        const QByteArray file = WriteToMemory(WriteHDPStream, picture, params);
        TIEBitmap loaded;
        EXPECT_TRUE(ReadWith(ReadHDPStream, file, loaded, params));
        EXPECT_LE(GreatestDifference(loaded, picture), 40) << quality;
        return file.size();
    };
    EXPECT_LT(save(0.2), save(0.8));
    EXPECT_LT(save(0.8), save(1));
}

TEST(JxrCodec, KeepsMetadata)
{
    TIOParams params;
    params.EXIF_HasEXIFData = true;
    params.EXIF_Make = "Maker";
    params.EXIF_DateTimeOriginal = "2024:01:31 15:45:00";
    params.SetOrientation(6);
    params.XMP_Info = "<x:xmpmeta/>";
    params.InputICCProfile().Assign_AdobeRGB1998();
    const QByteArray profile = params.InputICCProfile().Raw();
    const TIEBitmap picture = SmoothPicture(40, 20);
    params.Lossless = true;
    const QByteArray file = WriteToMemory(WriteHDPStream, picture, params);

    TIOParams loaded;
    TIEBitmap bitmap;
    ASSERT_TRUE(ReadWith(ReadHDPStream, file, bitmap, loaded));
    EXPECT_EQ(GreatestDifference(bitmap, picture), 0);
    EXPECT_EQ(loaded.EXIF_Make, "Maker");
    EXPECT_EQ(loaded.EXIF_DateTimeOriginal, params.EXIF_DateTimeOriginal);
    EXPECT_EQ(loaded.EXIF_Orientation, 6);
    EXPECT_EQ(loaded.XMP_Info, params.XMP_Info);
    EXPECT_EQ(loaded.InputICCProfile().Raw(), profile);
}

TEST(JxrCodec, CutOffFilesFail)
{
    TIOParams params;
    const QByteArray file = WriteToMemory(WriteHDPStream, SmoothPicture(300, 300), params);
    for (qsizetype size = 0; size < file.size() * 3 / 4; size += file.size() / 50) {
        TIEBitmap bitmap;
        EXPECT_FALSE(ReadWith(ReadHDPStream, file.first(size), bitmap, params)) << size;
    }
}

// The library itself doesn't survive all of them.
TEST(JxrCodec, DamagedFilesDoNoHarm)
{
    TIOParams params;
    const QByteArray file = WriteToMemory(WriteHDPStream, SmoothPicture(128, 128), params);
    uint32_t noise = 1;
    const auto next = [&noise](qsizetype end) {
        noise = noise * 1664525 + 1013904223;
        return qsizetype(noise >> 8) % end;
    };
    for (int i = 0; i < 60; i++) {
        QByteArray damaged = file;
        for (int k = 0; k < 4; k++)
            damaged[next(file.size())] = char(next(256));
        TIEBitmap bitmap;
        ReadWith(ReadHDPStream, damaged, bitmap, params);
    }
}
