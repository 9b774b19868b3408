#include "imaging/codecs/jpeg2000/Jpeg2000Codec.h"

#include "imaging/io/icc/IccProfile.h"
#include "platform/ByteReader.h"
#include "tests/imaging/codecs/CodecFixture.h"

TEST(Jpeg2000Codec, UsualOptionsKeepEveryFormatWithoutLoss)
{
    for (const TIEJPEG2000Format container : { iej2JP2, iej2CodeStream })
        for (const TIEPixelFormat format : { ie1g, ie8g, ie16g, ie24RGB }) {
            SCOPED_TRACE(IEPixelFormatName(format));
            const TIEBitmap picture = SmoothPicture(67, 45, format);
            TIOParams params;
            const auto write = [=](auto&... arguments) { WriteJPEG2000Stream(arguments..., container); };
            QByteArray file = WriteToMemory(write, picture, params);
            QBuffer stream(&file);
            stream.open(QIODevice::ReadOnly);
            EXPECT_EQ(IsJP2Stream(stream), container == iej2JP2);
            EXPECT_EQ(IsJ2KStream(stream), container == iej2CodeStream);
            TIEBitmap loaded;
            ASSERT_TRUE(ReadWith(ReadJPEG2000Stream, file, loaded, params));
            EXPECT_EQ(loaded.PixelFormat(), format);
            EXPECT_EQ(params.BitsPerSample, format == ie24RGB ? 8 : IEBitsPerPixel(format));
            EXPECT_EQ(GreatestDifference(loaded, picture), 0);
        }
}

TEST(Jpeg2000Codec, PureColorsStay)
{
    TIEBitmap flag(200, 150), loaded;
    flag.Fill(IEMakeColor(0, 0, 255));
    flag.FillRect(0, 0, 23, 19, IEMakeColor(0, 255, 0));
    flag.FillRect(24, 0, 47, 19, IEMakeColor(255, 0, 255));
    TIOParams params;
    const auto write = [](auto&... arguments) { WriteJPEG2000Stream(arguments...); };
    ASSERT_TRUE(ReadWith(ReadJPEG2000Stream, WriteToMemory(write, flag, params), loaded, params));
    EXPECT_EQ(GreatestDifference(loaded, flag), 0);
}

TEST(Jpeg2000Codec, AFileKeepsResolutionProfileAndMetadata)
{
    TIOParams params, loaded;
    params.UpdateDpi(350, 96);
    params.InputICCProfile().Assign_AdobeRGB1998();
    const QByteArray profile = params.InputICCProfile().Raw();
    params.XMP_Info = "<x:xmpmeta/>";
    const auto write = [](auto&... arguments) { WriteJPEG2000Stream(arguments...); };
    TIEBitmap bitmap;
    ASSERT_TRUE(ReadWith(ReadJPEG2000Stream, WriteToMemory(write, SmoothPicture(40, 30), params), bitmap, loaded));
    EXPECT_EQ(loaded.DpiX, 350);
    EXPECT_EQ(loaded.DpiY, 96);
    EXPECT_EQ(loaded.InputICCProfile().Raw(), profile);
    EXPECT_EQ(loaded.XMP_Info, params.XMP_Info);
    EXPECT_FALSE(loaded.EXIF_HasEXIFData);

    params.EXIF_HasEXIFData = true;
    params.EXIF_Artist = "Somebody";
    const QByteArray file = WriteToMemory(write, SmoothPicture(40, 30), params);
    EXPECT_GT(file.indexOf("Somebody"), file.indexOf("jp2c")); // some programs look for the picture near the start
    ASSERT_TRUE(ReadWith(ReadJPEG2000Stream, file, bitmap, loaded));
    EXPECT_EQ(loaded.EXIF_Artist, "Somebody");
    EXPECT_EQ(loaded.DpiX, 350);
}

TEST(Jpeg2000Codec, TransparencyIsLaidOnWhite)
{
    const TIEBitmap picture = SmoothPicture(64, 64, ie24RGB, true);
    TIOParams params;
    const auto write = [](auto&... arguments) { WriteJPEG2000Stream(arguments...); };
    const QByteArray file = WriteToMemory(write, picture, params);
    EXPECT_TRUE(picture.HasAlphaChannel(true));
    TIEBitmap expected = picture, loaded;
    expected.RemoveAlphaChannel(true, clWhite);
    ASSERT_TRUE(ReadWith(ReadJPEG2000Stream, file, loaded, params));
    EXPECT_EQ(GreatestDifference(loaded, expected), 0);
}

TEST(Jpeg2000Codec, AFourthComponentIsWhatTheFileCallsIt)
{
    // 2 x 2 pixels, whose last component is 0.
    const QByteArray plain = QByteArray::fromBase64(
        "AAAADGpQICANCocKAAAAFGZ0eXBqcDIgAAAAAGpwMiAAAAAtanAyaAAAABZpaGRyAAAAAgAAAAIABAcHAAAAAAAPY29scgEAAAAAABAAAACjan"
        "Ay"
        "Y/9P/1EAMgAAAAAAAgAAAAIAAAAAAAAAAAAAAAIAAAACAAAAAAAAAAAABAcBAQcBAQcBAQcBAf9SAAwAAAABAAEEBAAB/1wAB0BASEhQ/"
        "2QAJQAB"
        "Q3JlYXRlZCBieSBPcGVuSlBFRyB2ZXJzaW9uIDIuNS4w/5AACgAAAAAAJQAB/5PPtAgJl8+0CAgfz7QICJ/fgAgHgICAgP/Z");
    const qsizetype header = plain.indexOf("jp2h") - 4, end = header + 0x2D;
    const auto isTransparent = [](const QByteArray& file) {
        TIEBitmap bitmap;
        TIOParams params;
        EXPECT_TRUE(ReadWith(ReadJPEG2000Stream, file, bitmap, params));
        EXPECT_EQ(bitmap.GetPixels(0, 0), (TRGB { 30, 20, 10 }));
        return bitmap.HasAlphaChannel(true);
    };
    EXPECT_TRUE(isTransparent(plain));
    for (const char* type : { "\0\1", "\0\2", "\xFF\xFF" }) {
        QByteArray file = plain;
        file.insert(end,
            QByteArray("\0\0\0\x22"
                       "cdef\0\4\0\0\0\0\0\1\0\1\0\0\0\2\0\2\0\0\0\3\0\3",
                30)
                + QByteArray(type, 2) + QByteArray(2, '\0'));
        file[header + 3] = 0x2D + 0x22;
        EXPECT_EQ(isTransparent(file), *type == 0);
    }
}

TEST(Jpeg2000Codec, ASmallerRateGivesASmallerFile)
{
    TIEBitmap picture(256, 256);
    uint32_t noise = 1;
    for (int y = 0; y < 256; y++)
        for (int x = 0; x < 256 * 3; x++)
            picture.Scanline(y)[x] = uint8_t((noise = noise * 1664525 + 1013904223) >> 24);
    const auto size = [&](double rate, double quality) {
        TIOParams params;
        params.J2000_Rate = rate;
        params.J2000_Quality = quality;
        return WriteToMemory([](auto&... arguments) { WriteJPEG2000Stream(arguments...); }, picture, params).size();
    };
    constexpr double Uncompressed = 256 * 256 * 3;
    EXPECT_NEAR(double(size(0.1, 100)) / Uncompressed, 0.1, 0.01);
    EXPECT_NEAR(double(size(0.95, 20)) / Uncompressed, 0.2, 0.02);
}

TEST(Jpeg2000Codec, DecodesSmallerVersions)
{
    TIOParams params;
    const auto write = [](auto&... arguments) { WriteJPEG2000Stream(arguments...); };
    const QByteArray file = WriteToMemory(write, SmoothPicture(400, 200), params);
    struct TCase
    {
        int Reduce, LoadTo, Width;
    };
    for (const auto [reduce, loadTo, width] : { TCase { 1, 0, 200 }, { -1, 100, 100 }, { -1, 90, 100 }, { -1, 0, 400 },
             { 20, 0, 13 } }) { // as far as the file goes
        params.J2000_Reduce = reduce;
        params.LoadToWidth = params.LoadToHeight = loadTo;
        TIEBitmap bitmap;
        ASSERT_TRUE(ReadWith(ReadJPEG2000Stream, file, bitmap, params));
        EXPECT_EQ(bitmap.Width(), width);
        EXPECT_EQ(params.OriginalWidth, 400);
        if (width >= 100) {
            EXPECT_LE(GreatestDifference(bitmap, SmoothPicture(bitmap.Width(), bitmap.Height())), 12);
        }
    }
}

TEST(Jpeg2000Codec, DamagedFilesFail)
{
    TIOParams params;
    const auto write = [](auto&... arguments) { WriteJPEG2000Stream(arguments...); };
    const QByteArray file = WriteToMemory(write, SmoothPicture(300, 300), params);
    const qsizetype data = file.indexOf(QByteArrayView("\xFF\x93", 2)) + 2;
    for (const qsizetype size : { qsizetype(0), qsizetype(12), qsizetype(90), data, file.size() / 2 }) {
        TIEBitmap bitmap;
        EXPECT_FALSE(ReadWith(ReadJPEG2000Stream, file.first(size), bitmap, params)) << size;
    }
}

TEST(Jpeg2000Codec, ACutFileGivesTheSamePictureEachTime)
{
    TIOParams params;
    const auto write = [](auto&... arguments) { WriteJPEG2000Stream(arguments...); };
    QByteArray file = WriteToMemory(write, SmoothPicture(900, 700), params);
    file.chop(file.size() / 3);
    TIEBitmap first;
    EXPECT_FALSE(ReadWith(ReadJPEG2000Stream, file, first, params));
    ASSERT_EQ(first.Width(), 900);
    for (int i = 0; i < 20; ++i) {
        TIEBitmap again;
        EXPECT_FALSE(ReadWith(ReadJPEG2000Stream, file, again, params));
        ASSERT_EQ(GreatestDifference(again, first), 0);
    }
}

TEST(Jpeg2000Codec, ATilePartIsReadOnlyAsFarAsTheBudgetAllows)
{
    TIOParams params;
    QByteArray file =
        WriteToMemory([](auto&... arguments) { WriteJPEG2000Stream(arguments...); }, SmoothPicture(64, 64), params);
    const qsizetype length = file.indexOf(QByteArrayView("\xFF\x90\0\x0A", 4)) + 6;
    for (const uint32_t claimed : { 100'000u, 3'000'000'000u }) {
        IEStoreBE32(file.data() + length, claimed);
        TIEBitmap bitmap;
        EXPECT_FALSE(ReadWith(ReadJPEG2000Stream, file, bitmap, params));
        EXPECT_EQ(bitmap.IsEmpty(), claimed > 100'000) << claimed;
    }
}

TEST(Jpeg2000Codec, TinyBlocksAreDecodedOnlyAsFarAsTheBudgetAllows)
{
    TIOParams params;
    const QByteArray plain =
        WriteToMemory([](auto&... arguments) { WriteJPEG2000Stream(arguments...); }, SmoothPicture(2000, 2000), params);
    const qsizetype style = plain.indexOf(QByteArrayView("\xFF\x52", 2)), afterStyle = style + 14;
    ASSERT_EQ(plain[style + 3], 12); // its length
    QByteArray tiny = plain.mid(style, 14) + QByteArray(plain[style + 9] + 1, '\x11'); // precincts of 2 x 2 samples
    tiny[3] = char(tiny.size() - 2);
    tiny[4] = char(tiny[4] | 1);
    const qsizetype data = plain.indexOf(QByteArrayView("\xFF\x93", 2));
    TIEBitmap bitmap;
    EXPECT_TRUE(ReadWith(ReadJPEG2000Stream, plain, bitmap, params));
    for (const QByteArray& file : { plain.first(style) + tiny + plain.mid(afterStyle, 1000),
             plain.first(data) + tiny + plain.mid(data, 1000) }) { // also in the header of a tile
        TIEBitmap none;
        EXPECT_FALSE(ReadWith(ReadJPEG2000Stream, file, none, params));
        EXPECT_TRUE(none.IsEmpty());
    }
}

TEST(Jpeg2000Codec, WritingIsStoppedFromItsProgress)
{
    std::atomic<bool> aborting = false;
    int last = 0;
    TProgressRec progress(aborting, [&](int percent) { aborting = (last = percent) >= 50; });
    QBuffer file;
    file.open(QIODevice::ReadWrite);
    TIOParams params;
    WriteJPEG2000Stream(file, SmoothPicture(20, 100), params, progress);
    EXPECT_EQ(last, 50);
}
