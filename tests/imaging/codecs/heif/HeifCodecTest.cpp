#include "imaging/codecs/heif/HeifCodec.h"
#include "imaging/codecs/heif/HeifParts.h"

#include "imaging/io/icc/IccProfile.h"
#include "platform/ByteReader.h"
#include "tests/imaging/codecs/CodecFixture.h"

TEST(HeifCodec, WritesAndReadsBothCompressions)
{
    for (const bool hevc : { true, false })
        for (const bool alpha : { false, true }) {
            SCOPED_TRACE(hevc ? "HEVC" : "AV1");
            const TIEBitmap picture = SmoothPicture(130, 71, ie24RGB, alpha);
            TIOParams params;
            params.HEIF_HEVCCompression = hevc;
            params.ImageQuality = 0.9;
            QByteArray file = WriteToMemory(WriteHeifStream, picture, params);
            EXPECT_EQ(file.contains("avif"), !hevc);
            QBuffer stream(&file);
            stream.open(QIODevice::ReadOnly);
            EXPECT_TRUE(IsHeifStream(stream));
            EXPECT_EQ(IEHeifFrameCount(stream), 1);
            TIEBitmap loaded;
            ASSERT_TRUE(ReadWith(ReadHeifStream, file, loaded, params));
            EXPECT_EQ(loaded.PixelFormat(), alpha ? ie32RGB : ie24RGB);
            EXPECT_LE(GreatestDifference(loaded, picture), 16);
        }
}

TEST(HeifCodec, LosslessKeepsEveryPixel)
{
    const TIEBitmap picture = SmoothPicture(64, 64);
    TIOParams params;
    params.Lossless = true;
    const QByteArray file = WriteToMemory(WriteHeifStream, picture, params);
    TIEBitmap loaded;
    ASSERT_TRUE(ReadWith(ReadHeifStream, file, loaded, params));
    EXPECT_EQ(GreatestDifference(loaded, picture), 0);
}

TEST(HeifCodec, KeepsMetadataAndGivesTheTurnToTheFile)
{
    TIOParams params;
    params.EXIF_HasEXIFData = true;
    params.EXIF_Make = "Maker";
    params.SetOrientation(6);
    params.XMP_Info = "<x:xmpmeta/>";
    params.InputICCProfile().Assign_AdobeRGB1998();
    const QByteArray profile = params.InputICCProfile().Raw();
    const QByteArray file = WriteToMemory(WriteHeifStream, SmoothPicture(128, 64), params);

    TIOParams loaded;
    TIEBitmap bitmap;
    ASSERT_TRUE(ReadWith(ReadHeifStream, file, bitmap, loaded));
    EXPECT_EQ(bitmap.Width(), 64); // upright
    EXPECT_EQ(loaded.OriginalHeight, 128);
    EXPECT_EQ(loaded.EXIF_Make, "Maker");
    EXPECT_EQ(loaded.EXIF_Orientation, 1);
    EXPECT_EQ(loaded.XMP_Info, params.XMP_Info);
    EXPECT_EQ(loaded.InputICCProfile().Raw(), profile);
}

TEST(HeifCodec, ASmallViewTakesTheThumbnail)
{
    for (const bool alpha : { false, true }) {
        TIOParams params;
        params.SetOrientation(6);
        params.EXIF_HasEXIFData = true;
        const QByteArray file = WriteToMemory(WriteHeifStream, SmoothPicture(800, 400, ie24RGB, alpha), params);
        for (const int wanted : { 200, 500 }) {
            TIEBitmap bitmap;
            params.OptimizeLoadingParams(wanted, wanted);
            ASSERT_TRUE(ReadWith(ReadHeifStream, file, bitmap, params));
            EXPECT_EQ(bitmap.Height(), wanted == 200 ? 320 : 800);
            EXPECT_EQ(bitmap.Width(), bitmap.Height() / 2);
            EXPECT_EQ(bitmap.HasAlphaChannel(true), alpha);
            EXPECT_EQ(params.OriginalHeight, 800);
        }
    }
}

TEST(HeifCodec, DoesNotWriteWhatNobodyCanOpen)
{
    TIOParams params;
    EXPECT_TRUE(WriteWith(WriteHeifStream, TIEBitmap(32'769, 1, ie24RGB), params).isEmpty());
}

TEST(HeifCodec, DamagedFilesFail)
{
    TIOParams params;
    const QByteArray file = WriteToMemory(WriteHeifStream, SmoothPicture(128, 128), params);
    for (const qsizetype size : { qsizetype(0), qsizetype(12), qsizetype(200), file.size() - 20 }) {
        TIEBitmap bitmap;
        EXPECT_FALSE(ReadWith(ReadHeifStream, file.first(size), bitmap, params)) << size;
    }
}

TEST(HeifCodec, FilesThatWouldTakeTheLibraryMinutesAreLeftAlone)
{
    const auto number = [](int value, int size) {
        QByteArray bytes;
        IEAppendBE(bytes, value);
        return bytes.last(size);
    };
    const auto box = [&](const char* type, const QByteArray& content) {
        return number(int(content.size()) + 8, 4) + type + content;
    };
    const auto fullBox = [&](const char* type, const QByteArray& content) { return box(type, number(0, 4) + content); };
    const auto made = [&](int from, int to, int times = 1) {
        return box("dimg", number(from, 2) + number(times, 2) + number(to, 2).repeated(times));
    };
    const auto chain = [&](int length) {
        QByteArray references;
        for (int i = 0; i < length; ++i)
            references += made(i, i + 1);
        return fullBox("iref", references);
    };
    const auto items = [&](int count) { return fullBox("iinf", number(count, 2) + box("infe", "").repeated(count)); };
    const auto places = [&](int megabytes) {
        return fullBox("iloc",
            number(0x44000001, 4) + number(1, 2) + number(0, 2) + number(1, 2) + number(0, 4)
                + number(megabytes << 20, 4));
    };
    const std::pair<QByteArray, bool> cases[] = { { items(1000) + places(0) + chain(10), true }, { items(6000), false },
        { places(100), false }, { chain(50), false }, { fullBox("iref", made(1, 2) + made(2, 1)), false },
        { fullBox("iref", made(1, 2, 100)), true }, { fullBox("iref", made(1, 2, 100) + made(2, 3, 100)), false } };
    for (const auto& [content, isSound] : cases) {
        QByteArray file = box("ftyp", "heic") + fullBox("meta", content);
        QBuffer stream(&file);
        stream.open(QIODevice::ReadOnly);
        EXPECT_EQ(IEHasFewHeifParts(stream), isSound) << content.size();
        EXPECT_EQ(stream.pos(), 0);
    }
}
