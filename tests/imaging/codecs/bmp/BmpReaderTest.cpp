#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/codecs/bmp/BmpCodec.h"
#include "imaging/io/params/IOParams.h"
#include "platform/Streams.h"
#include "tests/imaging/codecs/bmp/BmpFile.h"

#include <gtest/gtest.h>

namespace {

struct TLoaded
{
    TIEBitmap Bitmap;
    TIOParams Params;
    bool Aborted = false;

    explicit TLoaded(const QByteArray& file, bool native = false, const TIEBMPSource& source = {})
    {
        Params.NativePixelFormat = native;
        TIEBlockStream stream(file);
        std::atomic<bool> aborting = false;
        TProgressRec progress(aborting);
        ReadBMPStream(stream, Bitmap, Params, progress, false, source);
        Aborted = aborting;
    }

    // Colours as RRGGBB, transparency in brackets, rows divided by "/".
    std::string Picture() const
    {
        std::string text;
        std::vector<uint8_t> alpha(size_t(Bitmap.Width()));
        for (int y = 0; y < Bitmap.Height(); y++) {
            Bitmap.CopyAlphaRow(y, alpha.data());
            text += y ? "/" : "";
            for (int x = 0; x < Bitmap.Width(); x++) {
                const TRGB c = Bitmap.GetPixels(x, y);
                char pixel[32];
                std::snprintf(pixel, sizeof(pixel), " %02X%02X%02X", c.r, c.g, c.b);
                text += pixel;
                if (alpha[size_t(x)] != 255)
                    text += "(" + std::to_string(alpha[size_t(x)]) + ")";
            }
        }
        return text;
    }
};

QByteArray Hex(const char* digits)
{
    return QByteArray::fromHex(digits);
}

} // namespace

// All are two pixels wide.
TEST(BmpReader, DecodesEveryDepth)
{
    constexpr char BlackWhite[] = "00000000 FFFFFF00", WhiteBlack[] = "FFFFFF00 00000000",
                   BlueRed[] = "FF000000 0000FF00";
    struct TCase
    {
        const char* Name;
        QByteArray Header;
        const char* BeforePixels;
        const char* Pixels;
        bool Native;
        TIEPixelFormat Format;
        const char* Picture;
    };
    const QByteArray masks565 = Hex("00F80000 E0070000 1F000000");
    const TCase cases[] = {
        { "1 bit", BmpInfoHeader(2, 1, 1), BlackWhite, "40000000", false, ie1g, " 000000 FFFFFF" },
        { "1 bit, white first", BmpInfoHeader(2, 1, 1), WhiteBlack, "40000000", false, ie1g, " FFFFFF 000000" },
        { "1 bit, coloured", BmpInfoHeader(2, 1, 1), BlueRed, "40000000", false, ie24RGB, " 0000FF FF0000" },
        { "4 bits", BmpInfoHeader(2, 1, 4, 0, 40, {}, 2), BlueRed, "10000000", false, ie24RGB, " FF0000 0000FF" },
        { "4 bits, native", BmpInfoHeader(2, 1, 4, 0, 40, {}, 2), BlueRed, "10000000", true, ie8p, " FF0000 0000FF" },
        { "8 bits, upside down", BmpInfoHeader(2, -2, 8, 0, 40, {}, 2), BlueRed, "00010000 01010000", false, ie24RGB,
            " 0000FF FF0000/ FF0000 FF0000" },
        { "5-5-5", BmpInfoHeader(2, 1, 16), "", "FF7F 007C", false, ie24RGB, " FFFFFF FF0000" },
        { "5-6-5", BmpInfoHeader(2, 1, 16, 3), "00F80000E00700001F000000", "E007 1F00", false, ie24RGB,
            " 00FF00 0000FF" },
        { "gray 16", BmpInfoHeader(2, 1, 16, 3), "FFFFFFFFFFFFFFFFFFFFFFFF", "3412 00FF", false, ie24RGB,
            " 121212 FFFFFF" },
        { "gray 16, native", BmpInfoHeader(2, 1, 16, 3), "FFFFFFFFFFFFFFFFFFFFFFFF", "3412 00FF", true, ie16g,
            " 121212 FFFFFF" },
        { "24 bits, last row without padding", BmpInfoHeader(2, 2, 24), "", "0102030405060000 0708090A0B0C", false,
            ie24RGB, " 090807 0C0B0A/ 030201 060504" },
        { "32 bits, fourth bytes 0", BmpInfoHeader(2, 1, 32), "", "01020300 04050600", false, ie24RGB,
            " 030201 060504" },
        { "32 bits, alpha on its rows", BmpInfoHeader(1, -2, 32), "", "01020307 040506FF", false, ie24RGB,
            " 030201(7)/ 060504" },
        { "32 bits, native", BmpInfoHeader(2, 1, 32), "", "01020307 040506FF", true, ie32RGB, " 030201(7) 060504" },
        { "32 bits, masks without alpha", BmpInfoHeader(2, 1, 32, 3), "FF00000000FF00000000FF00", "01020307 04050608",
            true, ie24RGB, " 010203 040506" },
        { "32 bits, masks with alpha", BmpInfoHeader(2, 1, 32, 3, 108, Hex("000000FF 0000FF00 00FF0000 FF000000")), "",
            "07010203 FF040506", false, ie24RGB, " 030201(7) 060504" },
        { "10 bits a channel", BmpInfoHeader(2, 1, 32, 3), "0000F03F 00FC0F00 FF030000", "FF030000 0000F03F", false,
            ie24RGB, " 0000FF FF0000" },
    };
    for (const TCase& c : cases) {
        SCOPED_TRACE(c.Name);
        const TLoaded image(BmpFile(c.Header, Hex(c.BeforePixels), Hex(c.Pixels)), c.Native);
        EXPECT_FALSE(image.Aborted);
        EXPECT_EQ(image.Bitmap.PixelFormat(), c.Format);
        EXPECT_EQ(image.Picture(), c.Picture);
    }
}

TEST(BmpReader, FollowsRunLengthCodes)
{
    struct TCase
    {
        const char* Name;
        int Bits;
        const char* Codes;
        const char* Indexes; // top row first
        bool Aborted;
    };
    const TCase cases[] = {
        { "runs and literals", 8, "0203 000301020500 0000 0504 0001", "44444/33125", false },
        { "literal of 4 bits", 4, "0005 1234 5000 0000 0512 0001", "12121/12345", false },
        { "a move", 8, "0101 00020101 0203 0001", "00330/10000", false },
        { "codes beyond the row", 8, "0901 0000 0902 0000", "22222/11111", false },
        { "a move below the last row", 8, "0501 000200FF 0502", "00000/11111", false },
        { "data that ends too early", 8, "0501", "00000/11111", true },
        { "a literal that ends too early", 8, "0005 0102", "00000/12000", true },
    };
    QByteArray palette;
    for (int i = 0; i < 16; i++)
        palette += QByteArray(3, char(i)) + '\0';
    for (const TCase& c : cases) {
        SCOPED_TRACE(c.Name);
        const QByteArray header = BmpInfoHeader(5, 2, c.Bits, c.Bits == 8 ? 1 : 2, 40, {}, 16);
        const TLoaded image(BmpFile(header, palette, Hex(c.Codes)), true);
        EXPECT_EQ(image.Aborted, c.Aborted);
        std::string indexes;
        for (int y = 0; y < 2; y++) {
            indexes += y ? "/" : "";
            for (int x = 0; x < 5; x++)
                indexes += char('0' + image.Bitmap.Scanline(y)[x]);
        }
        EXPECT_EQ(indexes, c.Indexes);
        EXPECT_EQ(image.Params.BMP_Compression, ioBMP_RLE);
    }
}

TEST(BmpReader, ReadsBareBitmaps)
{
    const QByteArray dib = BmpInfoHeader(1, 1, 8, 0, 40, {}, 2) + Hex("11223300 44556600 01000000");
    TIEBMPSource source;
    source.IsDIB = true;
    EXPECT_EQ(TLoaded(dib, false, source).Picture(), " 665544");
    EXPECT_EQ(TLoaded(dib).Picture(), " 665544") << "recognised without being told";

    source.IgnoreAlpha = true;
    const QByteArray alpha = BmpInfoHeader(2, 1, 32) + Hex("01020307 04050608");
    EXPECT_EQ(TLoaded(alpha, false, source).Picture(), " 030201 060504");
}

TEST(BmpReader, FillsTheRecord)
{
    const TLoaded core(BmpFile(Hex("0C000000 0200 0100 0100 0800"), QByteArray(768, '\x11'), Hex("00010000")));
    EXPECT_FALSE(core.Aborted);
    EXPECT_EQ(core.Params.BMP_Version, ioBMP_BMOS2V1);
    EXPECT_EQ(core.Params.Width, 2);
    EXPECT_EQ(core.Params.ColorMap.size(), 256u);
    EXPECT_EQ(core.Params.DpiX, IEGlobalSettings().DefaultDpiX);

    const TLoaded wide(BmpFile(BmpInfoHeader(3, -1, 32, 0, 124), {}, QByteArray(12, 'x')));
    EXPECT_EQ(wide.Params.BMP_Version, ioBMP_V5);
    EXPECT_EQ(wide.Params.OriginalHeight, 1);
    EXPECT_EQ(wide.Params.SamplesPerPixel, 4);
}

TEST(BmpReader, RefusesWhatItCannotShow)
{
    const QByteArray pixels(64, 'x');
    const QByteArray files[] = {
        {}, "BM", "PNG and more, but no bitmap at all", BmpFile(BmpInfoHeader(-2, 2, 24), {}, pixels),
        BmpFile(BmpInfoHeader(0, 2, 24), {}, pixels), BmpFile(BmpInfoHeader(2, int(0x80000000), 24), {}, pixels),
        BmpFile(BmpInfoHeader(2, 2, 7), {}, pixels), BmpFile(BmpInfoHeader(2, 2, 24, 4), {}, pixels), // JPEG inside
        BmpFile(BmpInfoHeader(0x7FFFFFFF, 0x7FFFFFFF, 24), {}, pixels),
        BmpFile(BmpInfoHeader(4, 40, 24), {}, pixels), // cut off
    };
    for (const QByteArray& file : files)
        EXPECT_TRUE(TLoaded(file).Aborted) << file.toHex().toStdString();
}
