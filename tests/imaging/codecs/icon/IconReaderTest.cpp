#include "imaging/bitmap/Bitmap.h"
#include "imaging/codecs/icon/IconCodec.h"
#include "imaging/io/params/IOParams.h"
#include "platform/Streams.h"
#include "tests/imaging/codecs/bmp/BmpFile.h"
#include "tests/imaging/codecs/png/PngFile.h"

#include <gtest/gtest.h>

namespace {

struct TImage
{
    int Width, Height, ColorCount, First, Second; // as the directory has them
    QByteArray Data;
};

QByteArray IconFile(const std::vector<TImage>& images, int kind = 1)
{
    QByteArray directory = LittleEndian<uint16_t>(0) + LittleEndian<uint16_t>(uint16_t(kind))
        + LittleEndian<uint16_t>(uint16_t(images.size()));
    QByteArray data;
    for (const TImage& image : images) {
        directory += QByteArray(1, char(image.Width)) + char(image.Height) + char(image.ColorCount) + '\0'
            + LittleEndian<uint16_t>(uint16_t(image.First)) + LittleEndian<uint16_t>(uint16_t(image.Second))
            + LittleEndian<uint32_t>(uint32_t(image.Data.size()))
            + LittleEndian<uint32_t>(uint32_t(6 + images.size() * 16) + uint32_t(data.size()));
        data += image.Data;
    }
    return directory + data;
}

struct TLoaded
{
    TIEBitmap Bitmap;
    TIOParams Params;
    bool Aborted = false;

    void Load(const QByteArray& file, bool paramsOnly = false, bool cursor = false)
    {
        TIEBlockStream stream(file);
        std::atomic<bool> aborting = false;
        TProgressRec progress(aborting);
        (cursor ? ReadCURStream : ReadICOStream)(stream, Bitmap, Params, progress, paramsOnly);
        Aborted = aborting;
    }
    int Alpha(int x, int y) const
    {
        std::vector<uint8_t> row(size_t(Bitmap.Width()));
        Bitmap.CopyAlphaRow(y, row.data());
        return row[size_t(x)];
    }
};

QByteArray Hex(const char* digits)
{
    return QByteArray::fromHex(digits);
}

constexpr TRGB Red = { 0, 0, 255 }, White = { 255, 255, 255 }, Black = { 0, 0, 0 };

// Two pixels wide, one high; the second is transparent.
QByteArray TwoPixels(int bits, const char* palette, const char* colors, const char* mask = "40000000")
{
    return BmpInfoHeader(2, 2, bits) + Hex(palette).leftJustified(bits <= 8 ? 4 << bits : 0, '\0') + Hex(colors)
        + Hex(mask);
}

} // namespace

TEST(IconReader, DecodesEveryDepthWithItsMask)
{
    struct TCase
    {
        const char* Name;
        QByteArray Image;
        TRGB First, Second;
        int FirstAlpha, SecondAlpha;
    };
    constexpr char BlackRed[] = "00000000 0000FF00";
    const TCase cases[] = {
        { "1 bit, on white", TwoPixels(1, "00000000 FFFFFF00", "80000000"), White, White, 255, 0 },
        { "1 bit, coloured", TwoPixels(1, BlackRed, "80000000"), Red, White, 255, 0 },
        { "4 bits", TwoPixels(4, BlackRed, "10000000"), Red, White, 255, 0 },
        { "8 bits", TwoPixels(8, BlackRed, "01000000"), Red, White, 255, 0 },
        { "24 bits", TwoPixels(24, "", "0000FF 000000 0000"), Red, Black, 255, 0 },
        { "24 bits without mask", TwoPixels(24, "", "0000FF 000000 0000", ""), Red, Black, 255, 255 },
        { "32 bits", TwoPixels(32, "", "0000FF07 00000009"), Red, Black, 7, 9 },
        { "32 bits, no alpha but a mask", TwoPixels(32, "", "0000FF00 00000000"), Red, Black, 255, 0 },
    };
    for (const TCase& c : cases) {
        SCOPED_TRACE(c.Name);
        TLoaded icon;
        icon.Load(IconFile({ { 2, 1, 0, 0, 0, c.Image } }));
        ASSERT_FALSE(icon.Aborted);
        ASSERT_EQ(icon.Bitmap.Width(), 2);
        ASSERT_EQ(icon.Bitmap.Height(), 1);
        EXPECT_EQ(icon.Bitmap.GetPixels(0, 0), c.First);
        EXPECT_EQ(icon.Bitmap.GetPixels(1, 0), c.Second);
        EXPECT_EQ(icon.Alpha(0, 0), c.FirstAlpha);
        EXPECT_EQ(icon.Alpha(1, 0), c.SecondAlpha);
    }
}

TEST(IconReader, SelectsAnImageAndListsAll)
{
    TPngFile png;
    png.Header(1, 1, 8, 2).Rows(Hex("00FF0000"));
    const QByteArray file = IconFile({
        { 2, 1, 16, 0, 0, TwoPixels(4, "", "10000000") },
        { 0, 0, 0, 1, 32, png.Bytes },
        { 3, 3, 0, 1, 32, BmpInfoHeader(4, 8, 32) + QByteArray(4 * 16 + 4 * 4, '\xFF') },
    });
    TLoaded icon;
    icon.Params.ICO_ImageIndex = 1;
    icon.Load(file, true);
    EXPECT_FALSE(icon.Aborted);
    EXPECT_TRUE(icon.Bitmap.IsEmpty());
    EXPECT_EQ(icon.Params.ImageCount, 3);
    EXPECT_EQ(icon.Params.ICO_Format, ieifPNG);
    EXPECT_EQ(icon.Params.ICO_Sizes[1], QSize(256, 256));
    EXPECT_EQ(icon.Params.ICO_Sizes[3].width(), 0);
    EXPECT_EQ(icon.Params.ICO_BitCount[0], 4);
    EXPECT_EQ(icon.Params.ICO_BitCount[2], 32);

    icon.Load(file);
    EXPECT_EQ(icon.Bitmap.GetPixels(0, 0), Red);
    EXPECT_EQ(icon.Params.ImageCount, 3);

    icon.Params.ICO_ImageIndex = 2;
    icon.Load(file);
    EXPECT_EQ(icon.Params.ICO_Format, ieifICO);
    EXPECT_EQ(icon.Bitmap.Width(), 4) << "the image's own header knows better";
    EXPECT_EQ(icon.Bitmap.Height(), 4);

    icon.Params.ICO_ImageIndex = 3;
    icon.Load(file);
    EXPECT_TRUE(icon.Aborted);
}

TEST(IconReader, ReadsBitmapsThatAreCalledIcons)
{
    TLoaded icon;
    icon.Load(BmpFile(BmpInfoHeader(1, 1, 24), {}, Hex("0000FF00")));
    EXPECT_FALSE(icon.Aborted);
    EXPECT_EQ(icon.Bitmap.GetPixels(0, 0), Red);
}

TEST(IconReader, KnowsTheHotSpotOfACursor)
{
    const QByteArray image = TwoPixels(4, "00000000 0000FF00", "10000000");
    TLoaded cursor;
    cursor.Params.CUR_Background = { 1, 2, 3 };
    cursor.Load(IconFile({ { 2, 1, 16, 5, 7, image } }, 2), false, true);
    EXPECT_FALSE(cursor.Aborted);
    EXPECT_EQ(cursor.Params.CUR_XHotSpot, 5);
    EXPECT_EQ(cursor.Params.CUR_YHotSpot, 7);
    EXPECT_EQ(cursor.Bitmap.GetPixels(0, 0), Red);
    EXPECT_EQ(cursor.Bitmap.GetPixels(1, 0), (TRGB { 1, 2, 3 }));

    TLoaded resource;
    resource.Params.IsResource = true;
    resource.Load(Hex("0300 0400") + image, false, true);
    EXPECT_FALSE(resource.Aborted);
    EXPECT_EQ(resource.Params.CUR_YHotSpot, 4);
    EXPECT_EQ(resource.Bitmap.Height(), 1);
}

TEST(IconReader, TellsIconsAndCursorsApart)
{
    const QByteArray image = TwoPixels(4, "", "10000000");
    const QByteArray icon = IconFile({ { 2, 1, 16, 0, 0, image }, { 2, 1, 16, 0, 0, image } });
    const QByteArray cursor = IconFile({ { 2, 1, 16, 0, 0, image } }, 2);
    QByteArray broken = icon;
    broken[6 + 12] = 0; // the image would lie in the directory
    struct TCase
    {
        QByteArray File;
        bool IsIcon;
        int CursorImages;
    };
    const TCase cases[] = { { icon, true, -1 }, { cursor, false, 1 }, { broken, false, -1 },
        { icon.left(22), false, -1 }, { QByteArray(100, '\0'), false, -1 }, { {}, false, -1 } };
    for (const TCase& c : cases) {
        TIEBlockStream stream(c.File);
        EXPECT_EQ(IsICOStream(stream), c.IsIcon);
        EXPECT_EQ(IECURFindEntry(stream), c.CursorImages);
        EXPECT_EQ(stream.pos(), 0);
    }
    TIEBlockStream stream(icon);
    EXPECT_EQ(IEICOGetImageCount(stream), 2);
}

TEST(IconReader, RefusesDamagedImages)
{
    const QByteArray images[] = {
        BmpInfoHeader(0x7FFFFFFF, 0x7FFFFFFF, 32) + QByteArray(64, 'x'),
        BmpInfoHeader(-2, 2, 32) + QByteArray(64, 'x'),
        BmpInfoHeader(2, 2, 32) + QByteArray(3, 'x'),
        BmpInfoHeader(2, 2, 17) + QByteArray(64, 'x'),
        QByteArray(41, '\0'),
    };
    for (const QByteArray& image : images) {
        TLoaded icon;
        icon.Load(IconFile({ { 2, 1, 0, 0, 0, image } }));
        EXPECT_TRUE(icon.Aborted) << image.toHex().toStdString();
    }
}

TEST(IconReader, ACursorMayStoreFewerColours)
{
    const QByteArray few = BmpInfoHeader(2, 2, 4) + Hex("00000000 0000FF00 10000000 40000000");
    for (const QByteArray& image : { few, TwoPixels(4, "00000000 0000FF00", "10000000") }) {
        TLoaded loaded;
        loaded.Load(IconFile({ { 2, 1, 2, 0, 0, image } }, 2), false, true);
        ASSERT_FALSE(loaded.Aborted);
        EXPECT_EQ(loaded.Bitmap.GetPixels(0, 0), Red);
        EXPECT_EQ(loaded.Alpha(1, 0), 0);
    }
}
