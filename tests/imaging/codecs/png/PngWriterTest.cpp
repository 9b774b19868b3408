#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Exception.h"
#include "imaging/codecs/png/PngCodec.h"
#include "imaging/io/params/IOParams.h"

#include <QBuffer>
#include <QImage>

#include <gtest/gtest.h>

namespace {

constexpr int Width = 13, Height = 9;

QByteArray Write(const TIEBitmap& bitmap, TIOParams& params)
{
    QByteArray file;
    QBuffer stream(&file);
    stream.open(QIODevice::ReadWrite);
    std::atomic<bool> aborting = false;
    TProgressRec progress(aborting);
    WritePNGStream(stream, bitmap, params, progress);
    EXPECT_FALSE(aborting);
    return file;
}

void Read(QByteArray file, TIEBitmap& bitmap, TIOParams& params)
{
    QBuffer stream(&file);
    stream.open(QIODevice::ReadOnly);
    std::atomic<bool> aborting = false;
    TProgressRec progress(aborting);
    ReadPNGStream(stream, bitmap, params, progress);
    EXPECT_FALSE(aborting);
}

// Few enough colours for any palette; gray where the format is.
TIEBitmap Picture(TIEPixelFormat format, bool softAlpha)
{
    TIEBitmap bitmap(Width, Height, ie24RGB);
    const bool gray = IEIsGrayFormat(format);
    for (int y = 0; y < Height; y++)
        for (int x = 0; x < Width; x++) {
            const uint8_t level = uint8_t(x * 20);
            if (format == ie1g)
                bitmap.SetPixels(x, y, (x + y) % 3 ? TRGB { 255, 255, 255 } : TRGB { 0, 0, 0 });
            else
                bitmap.SetPixels(x, y, gray ? TRGB { level, level, level } : TRGB { level, uint8_t(y * 28), 77 });
        }
    bitmap.SetPixelFormat(format);
    if (softAlpha)
        for (int y = 0; y < Height; y++) {
            uint8_t alpha[Width];
            std::fill_n(alpha, Width, uint8_t(y * 30));
            bitmap.AlphaChannel();
            bitmap.SetAlphaRow(y, alpha);
            if (bitmap.AlphaChannelOpt())
                bitmap.AlphaChannelOpt()->SetFull(false);
        }
    return bitmap;
}

void ExpectSamePicture(const TIEBitmap& expected, const TIEBitmap& actual)
{
    ASSERT_EQ(actual.Width(), expected.Width());
    ASSERT_EQ(actual.Height(), expected.Height());
    for (int y = 0; y < Height; y++) {
        uint8_t alphas[2][Width];
        expected.CopyAlphaRow(y, alphas[0]);
        actual.CopyAlphaRow(y, alphas[1]);
        for (int x = 0; x < Width; x++) {
            ASSERT_EQ(actual.GetPixels(x, y), expected.GetPixels(x, y)) << x << ", " << y;
            ASSERT_EQ(alphas[1][x], alphas[0][x]) << x << ", " << y;
        }
    }
}

} // namespace

TEST(PngWriter, KeepsPixelsAndAlphaOfEveryFormat)
{
    struct TCase
    {
        TIEPixelFormat Format;
        bool Alpha;
        int BitsPerSample, SamplesPerPixel;
        int Depth, ColorType; // in the file
    };
    const TCase cases[] = {
        { ie1g, false, 1, 1, 1, 0 },
        { ie1g, true, 1, 1, 8, 6 },
        { ie8p, false, 8, 1, 8, 3 },
        { ie8p, false, 8, 3, 8, 2 },
        { ie8g, false, 8, 1, 8, 0 },
        { ie8g, true, 8, 1, 8, 6 },
        { ie16g, false, 16, 1, 16, 0 },
        { ie24RGB, false, 8, 3, 8, 2 },
        { ie24RGB, true, 8, 3, 8, 6 },
        { ie24RGB, false, 8, 1, 8, 3 },
        { ie32RGB, true, 8, 4, 8, 6 },
        { ie32RGB, false, 8, 4, 8, 2 },
        { ie48RGB, false, 16, 3, 16, 2 },
        { ie48RGB, true, 16, 3, 16, 6 },
        { ie16g, true, 16, 1, 16, 6 },
    };
    for (const TCase& c : cases)
        for (const bool interlaced : { false, true }) {
            SCOPED_TRACE(testing::Message() << IEPixelFormatName(c.Format) << ", alpha " << c.Alpha << ", "
                                            << c.SamplesPerPixel << " samples, interlaced " << interlaced);
            const TIEBitmap picture = Picture(c.Format, c.Alpha);
            TIOParams params;
            params.BitsPerSample = c.BitsPerSample;
            params.SamplesPerPixel = c.SamplesPerPixel;
            params.PNG_Interlaced = interlaced;
            const QByteArray file = Write(picture, params);
            EXPECT_EQ(int(file[24]), c.Depth);
            EXPECT_EQ(int(file[25]), c.ColorType);

            TIEBitmap read;
            TIOParams readParams;
            readParams.NativePixelFormat = c.Format == ie16g && !c.Alpha;
            Read(file, read, readParams);
            EXPECT_EQ(readParams.PNG_Interlaced, interlaced);
            ExpectSamePicture(picture, read);
        }
}

// Noise, flat colours and ramps end in blocks of different kinds.
TEST(PngWriter, LargePicturesAreJoinedFromStripes)
{
    for (const TIEPixelFormat format : { ie24RGB, ie48RGB })
        for (const int level : { 0, 1, 5, 9 }) {
            TIEBitmap picture(1201, 901, format);
            uint32_t noise = 1;
            for (int y = 0; y < picture.Height(); y++)
                for (size_t x = 0; x < picture.RowLen(); x++) {
                    noise = noise * 1664525 + 1013904223;
                    picture.Scanline(y)[x] = uint8_t(y < 300 ? noise >> 24 : y < 600 ? 7 : x + size_t(y));
                }
            TIOParams params, readParams;
            params.PNG_Compression = level;
            params.PNG_Filter = ioPNG_FILTER_ALL;
            params.BitsPerSample = format == ie48RGB ? 16 : 8;
            const QByteArray file = Write(picture, params);
            TIEBitmap read;
            Read(file, read, readParams);
            const QImage elsewhere = QImage::fromData(file, "PNG");
            ASSERT_EQ(elsewhere.size(), QSize(1201, 901));
            for (int y = 0; y < picture.Height(); y += 3)
                for (int x = 0; x < picture.Width(); x += 7) {
                    const TRGB color = picture.GetPixels(x, y);
                    ASSERT_EQ(read.GetPixels(x, y), color) << x << ", " << y << ", level " << level;
                    if (format == ie24RGB)
                        ASSERT_EQ(elsewhere.pixel(x, y), qRgb(color.r, color.g, color.b)) << x << ", " << y;
                }
        }
}

TEST(PngWriter, KeepsTheTransparencyOfAPalette)
{
    TIEBitmap picture = Picture(ie8p, false);
    TIEBitmap& alpha = picture.AlphaChannel();
    alpha.SetFull(false);
    for (int y = 0; y < Height; y++)
        for (int x = 0; x < Width; x++)
            alpha.Scanline(y)[x] = uint8_t(picture.Scanline(y)[x] * 2);
    TIOParams params;
    params.SamplesPerPixel = 1;
    const QByteArray file = Write(picture, params);
    EXPECT_EQ(int(file[25]), 3);

    TIEBitmap read;
    TIOParams readParams;
    Read(file, read, readParams);
    ExpectSamePicture(picture, read);
}

TEST(PngWriter, MakesOneEntryOfAReducedPaletteTransparent)
{
    TIEBitmap picture = Picture(ie24RGB, false);
    TIEBitmap& alpha = picture.AlphaChannel();
    alpha.SetFull(false);
    alpha.Scanline(2)[3] = 0;
    TIOParams params;
    params.SamplesPerPixel = 1;
    params.PNG_Background = { 1, 2, 3 };
    const QByteArray file = Write(picture, params);
    EXPECT_EQ(int(file[25]), 3);
    EXPECT_TRUE(file.contains(QByteArray("\0\0\0\1tRNS\0", 9)));

    picture.SetPixels(3, 2, params.PNG_Background);
    TIEBitmap read;
    TIOParams readParams;
    Read(file, read, readParams);
    ExpectSamePicture(picture, read);
}

TEST(PngWriter, TheTransparentEntryOfAPaletteTakesNoVisibleColor)
{
    TIEBitmap picture(Width, Height, ie8p);
    picture.SetPalette(std::array { TRGB { 1, 2, 200 }, TRGB { 200, 2, 1 }, TRGB { 3, 200, 3 } });
    picture.Scanline(0)[0] = 1; // all others have the first colour
    picture.Scanline(0)[1] = 2;
    picture.Scanline(1)[1] = 2;
    picture.AlphaChannel().SetFull(false);
    picture.AlphaFillRect(0, 0, Width - 1, Height - 1, 255);
    picture.AlphaFillRect(1, 1, 2, 2, 0); // of both, so that neither entry is transparent as a whole
    TIOParams params, readParams;
    params.SamplesPerPixel = 1;
    TIEBitmap read;
    Read(Write(picture, params), read, readParams);
    EXPECT_EQ(read.GetPixels(0, 0), (TRGB { 200, 2, 1 }));
    EXPECT_EQ(read.GetPixels(5, 0), (TRGB { 1, 2, 200 }));
    EXPECT_EQ(int(read.AlphaChannel().Scanline(1)[1]), 0);
}

TEST(PngWriter, KeepsTwoColoursInOneBit)
{
    TIEBitmap picture(Width, Height, ie24RGB);
    picture.Fill(IEMakeColor(200, 0, 0));
    picture.FillRect(2, 2, 5, 5, IEMakeColor(0, 0, 90));
    TIOParams params;
    params.BitsPerSample = params.SamplesPerPixel = 1;
    const QByteArray file = Write(picture, params);
    EXPECT_EQ(int(file[24]), 1);
    TIEBitmap read;
    TIOParams readParams;
    Read(file, read, readParams);
    ExpectSamePicture(picture, read);
}

TEST(PngWriter, StoresResolutionBackgroundAndTexts)
{
    const TIEBitmap picture = Picture(ie24RGB, false);
    TIOParams params;
    params.DpiX = params.DpiY = 72;
    params.PNG_Background = { 1, 128, 255 };
    params.PNG_TextKeys = { "Title", "", "Comment", "without value" };
    params.PNG_TextValues = { "plain", "no key", QString::fromUtf16(u"gr\u00FC\u00DFe \u03C0") };
    params.SetXMP_Info("<x:xmpmeta/>");
    const QByteArray file = Write(picture, params);
    EXPECT_TRUE(file.contains(QByteArray("pHYs\0\0\x0B\x13\0\0\x0B\x13\1", 13)));
    EXPECT_TRUE(file.contains(QByteArray("bKGD\0\xFF\0\x80\0\1", 10)));

    TIEBitmap read;
    TIOParams readParams;
    Read(file, read, readParams);
    EXPECT_EQ(readParams.DpiX, 72);
    EXPECT_EQ(readParams.PNG_TextKeys.mid(0, 2), (QStringList { "Title", "Comment" }));
    EXPECT_EQ(readParams.PNG_TextValues.value(1), params.PNG_TextValues[2]);
    EXPECT_EQ(readParams.XMP_Info, params.XMP_Info);
    EXPECT_EQ(Write(picture, readParams).count("XML:com.adobe.xmp"), 1);
}

TEST(PngWriter, ReportsFailures)
{
    TIOParams params;
    std::atomic<bool> aborting = false;
    TProgressRec progress(aborting);
    QBuffer stream;
    stream.open(QIODevice::ReadWrite);
    EXPECT_THROW(WritePNGStream(stream, TIEBitmap(), params, progress), EIEException);

    class TFullDisk : public QIODevice
    {
        qint64 readData(char*, qint64) override { return -1; }
        qint64 writeData(const char*, qint64 size) override { return std::min<qint64>(size, 10); }
    } disk;
    disk.open(QIODevice::WriteOnly | QIODevice::Unbuffered);
    WritePNGStream(disk, Picture(ie24RGB, false), params, progress);
    EXPECT_TRUE(aborting);
}
