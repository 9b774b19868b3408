#include "imaging/bitmap/Bitmap.h"
#include "imaging/codecs/png/PngCodec.h"
#include "imaging/io/params/IOParams.h"
#include "tests/imaging/codecs/png/PngFile.h"

#include <QBuffer>

#include <gtest/gtest.h>

namespace {

struct TLoaded
{
    TIEBitmap Bitmap;
    TIOParams Params;
    bool Aborted = false;
};

std::unique_ptr<TLoaded> Load(const QByteArray& file, bool native = false, bool paramsOnly = false)
{
    auto loaded = std::make_unique<TLoaded>();
    loaded->Params.NativePixelFormat = native;
    QBuffer stream;
    stream.setData(file);
    stream.open(QIODevice::ReadOnly);
    std::atomic<bool> aborting = false;
    TProgressRec progress(aborting);
    ReadPNGStream(stream, loaded->Bitmap, loaded->Params, progress, paramsOnly);
    loaded->Aborted = aborting;
    return loaded;
}

QByteArray Hex(const char* digits)
{
    return QByteArray::fromHex(digits);
}

const QByteArray TwoColors = Hex("102030 405060"); // palette

} // namespace

// Every file is two pixels wide and one high.
TEST(PngReader, GivesTheFormatAndTransparencyOfEveryKind)
{
    struct TCase
    {
        int ColorType, Depth;
        const char* Row;
        const char* Transparency; // tRNS chunk
        bool Native;
        TIEPixelFormat Format;
        TRGB First, Second;
        int FirstAlpha, SecondAlpha;
        int BitsPerSample, SamplesPerPixel;
    };
    constexpr TRGB First = { 0x30, 0x20, 0x10 }, Second = { 0x60, 0x50, 0x40 };
    constexpr TRGB Black = { 0, 0, 0 }, White = { 255, 255, 255 };
    constexpr TRGB Dark = { 0x12, 0x12, 0x12 }, Light = { 0xFE, 0xFE, 0xFE };
    const TCase cases[] = {
        { 0, 1, "40", "", false, ie1g, Black, White, 255, 255, 1, 1 },
        { 0, 1, "40", "0001", false, ie1g, Black, White, 255, 0, 1, 1 },
        { 0, 2, "30", "", false, ie24RGB, Black, White, 255, 255, 2, 1 },
        { 0, 8, "12FE", "", false, ie24RGB, Dark, Light, 255, 255, 8, 1 },
        { 0, 8, "12FE", "0012", true, ie8g, Dark, Light, 0, 255, 8, 1 },
        { 0, 16, "1234FE00", "1234", false, ie24RGB, Dark, Light, 0, 255, 16, 1 },
        { 0, 16, "1234FE00", "1234", true, ie16g, Dark, Light, 0, 255, 16, 1 },
        { 2, 8, "102030405060", "", false, ie24RGB, First, Second, 255, 255, 8, 3 },
        { 2, 8, "102030405060", "004000500060", false, ie24RGB, First, Second, 255, 0, 8, 3 },
        { 2, 16, "100020003000400050006000", "", false, ie24RGB, First, Second, 255, 255, 16, 3 },
        { 3, 1, "40", "", false, ie24RGB, First, Second, 255, 255, 8, 1 },
        { 3, 1, "40", "80", true, ie24RGB, First, Second, 0x80, 255, 8, 1 },
        { 3, 8, "0001", "0780", false, ie24RGB, First, Second, 7, 0x80, 8, 1 },
        { 3, 8, "0001", "07", true, ie8p, First, Second, 7, 255, 8, 1 },
        { 4, 8, "120AFE14", "", true, ie24RGB, Dark, Light, 10, 20, 8, 2 },
        { 6, 8, "1020300A40506014", "", false, ie24RGB, First, Second, 10, 20, 8, 4 },
    };
    for (const TCase& c : cases) {
        SCOPED_TRACE(testing::Message() << "colour type " << c.ColorType << ", depth " << c.Depth << ", tRNS "
                                        << c.Transparency << ", native " << c.Native);
        TPngFile file;
        file.Header(2, 1, c.Depth, c.ColorType);
        if (c.ColorType == 3)
            file.Chunk("PLTE", TwoColors);
        if (*c.Transparency)
            file.Chunk("tRNS", Hex(c.Transparency));
        file.Rows('\0' + Hex(c.Row));

        const auto image = Load(file.Bytes, c.Native);
        ASSERT_FALSE(image->Aborted);
        EXPECT_EQ(image->Bitmap.PixelFormat(), c.Format);
        EXPECT_EQ(image->Bitmap.GetPixels(0, 0), c.First);
        EXPECT_EQ(image->Bitmap.GetPixels(1, 0), c.Second);
        uint8_t alpha[2] = {};
        image->Bitmap.CopyAlphaRow(0, alpha);
        EXPECT_EQ(alpha[0], c.FirstAlpha);
        EXPECT_EQ(alpha[1], c.SecondAlpha);
        EXPECT_EQ(image->Params.BitsPerSample, c.BitsPerSample);
        EXPECT_EQ(image->Params.SamplesPerPixel, c.SamplesPerPixel);
    }
}

TEST(PngReader, TakesTheHeaderWithoutThePixels)
{
    TPngFile file;
    file.Header(3, 5, 8, 3).Chunk("PLTE", TwoColors);
    file.Chunk("bKGD", Hex("01")).Chunk("pHYs", Hex("00000B13 00000B13 01"));
    file.Chunk("IDAT", "no pixels at all");
    const auto image = Load(file.Bytes, false, true);
    EXPECT_FALSE(image->Aborted);
    EXPECT_TRUE(image->Bitmap.IsEmpty());
    EXPECT_EQ(image->Params.Width, 3);
    EXPECT_EQ(image->Params.OriginalHeight, 5);
    EXPECT_EQ(image->Params.DpiX, 72);
    EXPECT_EQ(image->Params.PNG_Background, (TRGB { 0x60, 0x50, 0x40 }));
    ASSERT_EQ(image->Params.ColorMap.size(), 2u);
    EXPECT_EQ(image->Params.ColorMap[0], (TRGB { 0x30, 0x20, 0x10 }));
}

TEST(PngReader, ScalesTheBackgroundFromTheDepthOfTheSamples)
{
    struct TCase
    {
        int ColorType, Depth;
        const char* Background;
        TRGB Expected;
    };
    const TCase cases[] = {
        { 2, 8, "00FF 0080 0001", { 1, 0x80, 255 } },
        { 2, 16, "FFFF 8080 0000", { 0, 0x80, 255 } },
        { 0, 4, "000F", { 255, 255, 255 } },
    };
    for (const TCase& c : cases) {
        TPngFile file;
        file.Header(1, 1, c.Depth, c.ColorType).Chunk("bKGD", Hex(c.Background)).Chunk("IDAT", {});
        EXPECT_EQ(Load(file.Bytes, false, true)->Params.PNG_Background, c.Expected) << c.Background;
    }
}

TEST(PngReader, KeepsWhatADamagedFileStillHas)
{
    TPngFile whole;
    const QByteArray row = '\0' + QByteArray(30, '\x55');
    whole.Header(10, 100, 8, 2).Rows(row.repeated(100));

    // The second half is missing: stored without compression, so that it really is half of the rows.
    const QByteArray stored = qCompress(row.repeated(100), 0).mid(4);
    TPngFile cut;
    cut.Header(10, 100, 8, 2).Chunk("IDAT", stored.left(stored.size() / 2));
    const auto half = Load(cut.Bytes);
    EXPECT_TRUE(half->Aborted);
    EXPECT_EQ(half->Bitmap.GetPixels(9, 40), (TRGB { 0x55, 0x55, 0x55 }));
    EXPECT_EQ(half->Bitmap.GetPixels(9, 60), (TRGB { 0, 0, 0 }));

    TPngFile stopped; // as by a download, within its chunk
    stopped.Header(10, 100, 8, 2).Chunk("IDAT", stored);
    EXPECT_EQ(Load(stopped.Bytes.first(stopped.Bytes.size() / 2))->Bitmap.GetPixels(9, 44).r, 0x55);

    TPngFile surplus;
    surplus.Header(10, 100, 8, 2).Rows(row.repeated(103));
    EXPECT_FALSE(Load(surplus.Bytes)->Aborted);

    EXPECT_FALSE(Load(whole.Bytes.chopped(12))->Aborted) << "only the end chunk is missing";
    EXPECT_TRUE(Load(whole.Bytes.left(20))->Aborted);
    EXPECT_TRUE(Load({})->Aborted);

    TPngFile huge;
    huge.Header(1000000, 1000000, 8, 2).Rows(row);
    EXPECT_TRUE(Load(huge.Bytes)->Aborted);
}

TEST(PngReader, PixelsMayBeCutIntoAnyChunks)
{
    constexpr int Width = 1000, Height = 1000; // more than is inflated ahead
    QByteArray rows;
    for (int y = 0; y < Height; y++)
        rows += '\0' + QByteArray(3 * Width, char(y));
    const QByteArray pixels = TPngFile::Deflated(rows);
    for (const qsizetype first : { 0, 1, 2, 7, 80 })
        for (const bool isDamaged : { false, true }) {
            TPngFile file;
            file.Header(Width, Height, 8, 2).Chunk("IDAT", pixels.first(first)).Chunk("IDAT", {});
            file.Chunk("IDAT", pixels.sliced(first)).Chunk("tEXt", "behind").Chunk("IEND", {});
            if (isDamaged)
                file.Bytes[file.Bytes.indexOf("tEXt") - 5] ^= 1; // the checksum of the last chunk
            const auto image = Load(file.Bytes);
            EXPECT_EQ(image->Aborted, isDamaged) << first;
            for (int y = 0; y < Height; y++)
                ASSERT_EQ(image->Bitmap.GetPixels(Width - 1, y).r, uint8_t(y)) << first;
        }
}

TEST(PngReader, StopsWhenTheUserDoes)
{
    TPngFile file;
    file.Header(1, 100, 8, 0).Rows(QByteArray("\0\x77", 2).repeated(100));
    QBuffer stream(&file.Bytes);
    stream.open(QIODevice::ReadOnly);
    std::atomic<bool> aborting = false;
    TProgressRec progress(aborting, [&](int percent) { aborting = percent >= 50; });
    TIEBitmap bitmap;
    TIOParams params;
    ReadPNGStream(stream, bitmap, params, progress);
    EXPECT_EQ(bitmap.GetPixels(0, 40).r, 0x77);
    EXPECT_EQ(bitmap.GetPixels(0, 60).r, 0);
}

TEST(PngReader, RecognisesItsFilesWhereverTheyStart)
{
    QByteArray data = "before" + TPngFile().Bytes;
    QBuffer stream(&data);
    stream.open(QIODevice::ReadOnly);
    EXPECT_FALSE(IsPNGStream(stream));
    stream.seek(6);
    EXPECT_TRUE(IsPNGStream(stream));
    EXPECT_EQ(stream.pos(), 6);
}
