#include "imaging/processing/pixels/Dib.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/processing/pixels/VideoPixels.h"

#include <QtEndian>

namespace {

QByteArray Header(int width, int height, int bits, uint32_t compression = 0, int colorsUsed = 0)
{
    QByteArray header(40, '\0');
    qToLittleEndian<quint32>(40, header.data());
    qToLittleEndian<qint32>(width, header.data() + 4);
    qToLittleEndian<qint32>(height, header.data() + 8);
    qToLittleEndian<quint16>(quint16(bits), header.data() + 14);
    qToLittleEndian<quint32>(compression, header.data() + 16);
    qToLittleEndian<qint32>(colorsUsed, header.data() + 32);
    return header;
}

} // namespace

TEST(Dib, BringsPartsOfImagesThereAndBack)
{
    for (const TIEPixelFormat format : { ie1g, ie8p, ie8g, ie24RGB, ie32RGB }) {
        TIEBitmap bitmap(29, 11, format);
        bitmap.SetPaletteUsed(0);
        bitmap.Fill(clWhite);
        for (int i = 0; i < 11; ++i)
            bitmap.SetPixels(9 + i, i, {});
        const QByteArray dib = IECopyBitmapToDIB(bitmap, 8, 2, 0, 9, 300, 300);
        EXPECT_EQ(qFromLittleEndian<qint32>(dib.constData() + 24), 11811);
        TIEBitmap copy;
        EXPECT_EQ(IECopyDIBToBitmap(dib, copy), format == ie32RGB ? 24 : bitmap.BitCount());
        ASSERT_EQ(copy.Width(), 21);
        ASSERT_EQ(copy.Height(), 7);
        for (int y = 0; y < 7; ++y)
            for (int x = 0; x < 21; ++x)
                ASSERT_EQ(copy.GetPixels(x, y), bitmap.GetPixels(x + 8, y + 2)) << IEPixelFormatName(format);
    }
}

TEST(Dib, ReadsEveryDepthAndBothDirections)
{
    TIEBitmap bitmap;
    const QByteArray table("\x01\x02\x03\0\x04\x05\x06\0", 8);
    EXPECT_EQ(IECopyDIBToBitmap(Header(3, 1, 4, 0, 2) + table + QByteArray("\x01\x10\0\0", 4), bitmap), 4);
    EXPECT_EQ(bitmap.GetPixels(1, 0), (TRGB { 4, 5, 6 }));
    EXPECT_EQ(bitmap.GetPixels(2, 0), (TRGB { 4, 5, 6 }));
    EXPECT_EQ(IECopyDIBToBitmap(Header(1, 1, 16) + QByteArray("\x1F\x7C\0\0", 4), bitmap), 16);
    EXPECT_EQ(bitmap.GetPixels(0, 0), (TRGB { 248, 0, 248 }));
    const QByteArray fields("\0\xF8\0\0\xE0\x07\0\0\x1F\0\0\0", 12);
    EXPECT_EQ(IECopyDIBToBitmap(Header(1, 1, 16, 3) + fields + QByteArray("\xE0\x07\0\0", 4), bitmap), 16);
    EXPECT_EQ(bitmap.GetPixels(0, 0), (TRGB { 0, 252, 0 }));
    const QByteArray rows("\x09\x08\x07\0\x06\x05\x04\0", 8);
    EXPECT_EQ(IECopyDIBToBitmap(Header(1, 2, 32) + rows, bitmap), 32);
    EXPECT_EQ(bitmap.GetPixels(0, 1), (TRGB { 9, 8, 7 }));
    EXPECT_EQ(IECopyDIBToBitmap(Header(1, -2, 24), bitmap, rows), 24);
    EXPECT_EQ(bitmap.GetPixels(0, 0), (TRGB { 9, 8, 7 }));
    const QByteArray whiteFirst("\xFF\xFF\xFF\0\0\0\0\0", 8);
    EXPECT_EQ(IECopyDIBToBitmap(Header(2, 1, 1) + whiteFirst + QByteArray("\x40\0\0\0", 4), bitmap), 1);
    EXPECT_EQ(bitmap.GetPixels(0, 0).r, 255);
    EXPECT_EQ(bitmap.GetPixels(1, 0).r, 0);
}

TEST(Dib, RefusesWhatTheDataCannotHold)
{
    TIEBitmap bitmap(5, 5);
    for (const QByteArray& dib : { QByteArray(), QByteArray(39, '\1'), Header(0, 1, 24), Header(100, 100, 24),
             Header(INT_MAX, INT_MAX, 32), Header(4, INT_MIN, 8), Header(4, 4, 8, 0, 300) + QByteArray(4000, '\0'),
             Header(4, 4, 8, 1) + QByteArray(4000, '\0'), Header(4, 4, 5) + QByteArray(4000, '\0'),
             Header(4000, 4000, 16, IEFourCC("YUY2")) + QByteArray(100, '\0'), Header(1, 1, 16, 3) }) {
        EXPECT_EQ(IECopyDIBToBitmap(dib, bitmap), 0);
        EXPECT_EQ(bitmap.Width(), 5);
    }
}

TEST(Dib, ReadsVideoLayouts)
{
    struct Case
    {
        const char (&code)[5];
        int width, height, bytes;
        uint8_t bright; // the byte that makes the last pixel white
    };
    const Case cases[] = { { "YUY2", 2, 1, 4, 2 }, { "UYVY", 2, 1, 4, 3 }, { "YVYU", 2, 1, 4, 2 },
        { "Y41P", 8, 1, 12, 11 }, { "IYU1", 4, 1, 6, 5 }, { "IYU2", 1, 1, 3, 1 }, { "I420", 2, 2, 6, 3 },
        { "YV12", 2, 2, 6, 3 } };
    for (const Case& c : cases) {
        QByteArray pixels(c.bytes, char(128));
        pixels[c.bright] = char(235);
        TIEBitmap bitmap;
        ASSERT_GT(IECopyDIBToBitmap(Header(c.width, c.height, 16, IEFourCC(c.code)), bitmap, pixels), 0) << c.code;
        EXPECT_EQ(bitmap.GetPixels(c.width - 1, c.height - 1), (TRGB { 255, 255, 255 })) << c.code;
        if (c.width > 1) {
            EXPECT_LT(bitmap.GetPixels(0, 0).g, 140) << c.code;
        }
    }
}

TEST(Dib, GammaChangesWholePicturesOnly)
{
    TIEBitmap bitmap;
    EXPECT_TRUE(bitmap.Allocate(3, 2, ie24RGB, 0x808080));
    QByteArray dib = IECopyBitmapToDIB(bitmap), cut = dib.chopped(1);
    IEApplyGammaToDIB(cut, 2.2);
    EXPECT_EQ(cut, dib.chopped(1));
    IEApplyGammaToDIB(dib, 2.2);
    IECopyDIBToBitmap(dib, bitmap);
    EXPECT_EQ(bitmap.GetPixels(2, 0).r, 186);
}
