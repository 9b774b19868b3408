#include "imaging/codecs/jpeg/JpegCodec.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/codecs/jpeg/JpegMetadata.h"
#include "imaging/io/blocks/IptcInfo.h"
#include "imaging/io/blocks/MarkerList.h"
#include "imaging/io/icc/IccProfile.h"
#include "imaging/io/params/IOParams.h"
#include "platform/ByteReader.h"
#include "platform/Streams.h"

#include <gtest/gtest.h>

namespace {

constexpr TRGB Red = { 20, 30, 200 };
constexpr TRGB Blue = { 190, 60, 10 };

// Left half red, right half blue.
TIEBitmap Picture(int width = 64, int height = 48, TIEPixelFormat format = ie24RGB)
{
    TIEBitmap bitmap(width, height);
    bitmap.FillRect(0, 0, width / 2 - 1, height - 1, TRGB2TColor(Red));
    bitmap.FillRect(width / 2, 0, width - 1, height - 1, TRGB2TColor(Blue));
    bitmap.SetPixelFormat(format);
    return bitmap;
}

QByteArray Write(const TIEBitmap& bitmap, TIOParams& params)
{
    std::atomic<bool> aborting = false;
    TProgressRec progress(aborting);
    TIEMemoryStream stream;
    WriteJpegStream(stream, bitmap, params, progress);
    EXPECT_FALSE(aborting);
    return stream.data();
}

QByteArray Write(const TIEBitmap& bitmap)
{
    TIOParams params;
    return Write(bitmap, params);
}

// False when the reader gave up.
bool Read(const QByteArray& file, TIEBitmap& bitmap, TIOParams& params, TIEProgressEvent onProgress = {})
{
    std::atomic<bool> aborting = false;
    TProgressRec progress(aborting, std::move(onProgress));
    TIEBlockStream stream(file);
    ReadJpegStream(stream, bitmap, params, progress);
    return !aborting;
}

void ExpectNear(TRGB expected, TRGB found, int tolerance = 6)
{
    EXPECT_NEAR(expected.r, found.r, tolerance);
    EXPECT_NEAR(expected.g, found.g, tolerance);
    EXPECT_NEAR(expected.b, found.b, tolerance);
}

} // namespace

TEST(JpegCodec, EveryColorSpaceComesBack)
{
    struct TCase
    {
        TIOJPEGColorspace Space;
        bool Progressive;
        bool Native;
        TIEPixelFormat Format;
        int Tolerance;
    };
    for (const TCase& c : std::initializer_list<TCase> {
             { ioJPEG_YCbCr, false, false, ie24RGB, 6 },
             { ioJPEG_YCbCr, true, true, ie24RGB, 6 },
             { ioJPEG_RGB, false, false, ie24RGB, 3 },
             { ioJPEG_GRAYLEV, false, true, ie8g, -1 },
             { ioJPEG_GRAYLEV, false, false, ie24RGB, -1 },
             { ioJPEG_CMYK, false, false, ie24RGB, 40 },
             { ioJPEG_YCbCrK, false, false, ie24RGB, 40 },
             { ioJPEG_YCbCrK, false, true, ieCMYK, -1 },
         }) {
        SCOPED_TRACE(int(c.Space));
        TIOParams params;
        params.JPEG_ColorSpace = c.Space;
        params.JPEG_Progressive = c.Progressive;
        params.JPEG_Quality = 95;
        const QByteArray file = Write(Picture(), params);

        TIOParams read;
        read.NativePixelFormat = c.Native;
        TIEBitmap bitmap;
        ASSERT_TRUE(Read(file, bitmap, read));
        EXPECT_EQ(read.JPEG_ColorSpace, c.Space);
        EXPECT_EQ(read.JPEG_Progressive, c.Progressive);
        EXPECT_EQ(read.JPEG_WarningTot, 0);
        ASSERT_EQ(bitmap.PixelFormat(), c.Format);
        ASSERT_EQ(bitmap.Width(), 64);
        ASSERT_EQ(bitmap.Height(), 48);
        if (c.Tolerance >= 0) {
            ExpectNear(Red, bitmap.GetPixels(8, 40), c.Tolerance);
            ExpectNear(Blue, bitmap.GetPixels(56, 8), c.Tolerance);
        } else if (c.Space == ioJPEG_GRAYLEV) {
            const uint8_t gray = uint8_t((Red.r * 299 + Red.g * 587 + Red.b * 114) / 1000);
            ExpectNear({ gray, gray, gray }, bitmap.GetPixels(8, 40));
        }
    }
}

TEST(JpegCodec, ColourDetailIsThatOfTheFile)
{
    for (const auto detail : { ioJPEG_NONE, ioJPEG_MEDIUM, ioJPEG_HIGH }) {
        TIOParams params, read;
        TIEBitmap bitmap;
        params.JPEG_CromaSubsampling = detail;
        ASSERT_TRUE(Read(Write(Picture(), params), bitmap, read));
        EXPECT_EQ(read.JPEG_CromaSubsampling, detail);
    }
}

TEST(JpegCodec, NativeCMYKIsWrittenAsItIs)
{
    TIEBitmap ink(16, 16, ieCMYK);
    for (int y = 0; y < 16; ++y)
        std::fill_n(ink.Scanline<TCMYK>(y), 16, TCMYK { 250, 100, 30, 180 });
    TIOParams params;
    params.JPEG_ColorSpace = ioJPEG_CMYK;
    params.NativePixelFormat = true;
    const QByteArray file = Write(ink, params);
    TIEBitmap read;
    ASSERT_TRUE(Read(file, read, params));
    const TCMYK pixel = *read.Scanline<TCMYK>(8);
    EXPECT_NEAR(pixel.c, 250, 3);
    EXPECT_NEAR(pixel.m, 100, 3);
    EXPECT_NEAR(pixel.y, 30, 3);
    EXPECT_NEAR(pixel.k, 180, 3);

    TIEBlockStream stream(file);
    std::atomic<bool> aborting = false;
    TProgressRec progress(aborting);
    TJpegReadOptions options;
    options.NativePixelFormat = options.InvertCMYK = true;
    TIEJpegReader().Read(stream, read, params, progress, options);
    EXPECT_NEAR(read.Scanline<TCMYK>(8)->m, 155, 3);
}

TEST(JpegCodec, AlphaIsWrittenOverWhite)
{
    TIEBitmap bitmap = Picture();
    bitmap.AlphaFillRect(0, 0, 31, 47, 0);
    TIEBitmap read;
    TIOParams params;
    ASSERT_TRUE(Read(Write(bitmap), read, params));
    ExpectNear({ 255, 255, 255 }, read.GetPixels(8, 8));
    ExpectNear(Blue, read.GetPixels(56, 8));
    EXPECT_TRUE(bitmap.HasAlphaChannel());
}

TEST(JpegCodec, AutomaticScale)
{
    EXPECT_EQ(IEJpegAutoScale(4000, 3000, 300, 300), 8);
    EXPECT_EQ(IEJpegAutoScale(4000, 3000, 1000, 1000), 4);
    EXPECT_EQ(IEJpegAutoScale(4000, 3000, 1001, 1001), 2);
    EXPECT_EQ(IEJpegAutoScale(4000, 3000, 0, 300), 1);
    EXPECT_EQ(IEJpegAutoScale(65500, 1, 100, 100), 1);

    TIOParams params;
    params.JPEG_Scale = ioJPEG_AUTOCALC;
    params.LoadToWidth = params.LoadToHeight = 30;
    TIEBitmap bitmap;
    ASSERT_TRUE(Read(Write(Picture(404, 300)), bitmap, params));
    EXPECT_EQ(params.JPEG_ScaleUsed, 8);
    EXPECT_EQ(bitmap.Width(), 51); // what doesn't fill a pixel gets one
    EXPECT_EQ(bitmap.Height(), 38);
    EXPECT_EQ(params.Width, 51);
    EXPECT_EQ(params.OriginalWidth, 404);
    ExpectNear(Red, bitmap.GetPixels(5, 20));
}

TEST(JpegCodec, APartHasThePixelsOfTheWhole)
{
    TIEBitmap picture(301, 203);
    for (int y = 0; y < 203; ++y)
        for (int x = 0; x < 301; ++x)
            picture.SetPixels(x, y, { uint8_t(x), uint8_t(y), uint8_t(x * y / 99) });
    for (const auto& [space, progressive] : { std::pair(ioJPEG_YCbCr, false), { ioJPEG_YCbCr, true },
             { ioJPEG_GRAYLEV, false }, { ioJPEG_YCbCrK, false } }) {
        TIOParams params;
        params.JPEG_ColorSpace = space;
        params.JPEG_Progressive = progressive;
        const QByteArray file = Write(picture, params);
        TIEBitmap whole, part;
        TIOParams read;
        ASSERT_TRUE(Read(file, whole, read));
        for (const QRect& wanted : { QRect(97, 51, 60, 40), QRect(0, 0, 20, 20), QRect(250, 180, 100, 100) }) {
            read.JPEG_Part = wanted;
            ASSERT_TRUE(Read(file, part, read));
            const QRect got = read.JPEG_Part, inside = wanted & QRect(0, 0, 301, 203);
            ASSERT_TRUE(got.contains(inside));
            ASSERT_EQ(got.size(), QSize(part.Width(), part.Height()));
            for (int y = inside.top() + 2; y < inside.bottom() - 1; ++y)
                for (int x = inside.left() + 2; x < inside.right() - 1; ++x)
                    ASSERT_EQ(part.GetPixels(x - got.left(), y - got.top()), whole.GetPixels(x, y)) << x << ' ' << y;
        }
        read.JPEG_Part = { 400, 0, 10, 10 };
        EXPECT_FALSE(Read(file, part, read));
    }
}

TEST(JpegCodec, Resolution)
{
    TIOParams params;
    params.DpiX = 72;
    params.DpiY = 144;
    QByteArray file = Write(Picture(), params);
    TIEBitmap bitmap;
    TIOParams read;
    ASSERT_TRUE(Read(file, bitmap, read));
    EXPECT_EQ(read.DpiX, 72);
    EXPECT_EQ(read.DpiY, 144);

    const qsizetype unit = file.indexOf("JFIF") + 7;
    file[unit] = 2; // per centimetre
    file[unit + 2] = 28;
    ASSERT_TRUE(Read(file, bitmap, read));
    EXPECT_EQ(read.DpiX, 71);
}

TEST(JpegCodec, BytesBeforeTheImage)
{
    const QByteArray file = Write(Picture());
    TIEBitmap bitmap;
    TIOParams params;
    EXPECT_TRUE(Read(QByteArray(149, 'x') + file, bitmap, params));
    EXPECT_FALSE(Read(QByteArray(150, 'x') + file, bitmap, params));
    TIEBlockStream stream(file);
    EXPECT_TRUE(IsJpegStream(stream));
    EXPECT_EQ(stream.pos(), 0);
}

TEST(JpegCodec, CutOffFileGivesWhatIsThere)
{
    TIEBitmap noise = Picture(64, 640);
    for (int y = 0; y < 640; ++y)
        for (int x = 0; x < 64 * 3; ++x)
            noise.Scanline(y)[x] ^= uint8_t((x * 7 + y * 13) % 32);
    const QByteArray file = Write(noise);
    TIEBitmap bitmap;
    TIOParams params;
    EXPECT_TRUE(Read(file.left(file.size() / 2), bitmap, params));
    EXPECT_GT(params.JPEG_WarningTot, 0);
    ExpectNear(Red, bitmap.GetPixels(8, 40), 40);
}

TEST(JpegCodec, ScansWithoutEndAreNotDecoded)
{
    for (const bool progressive : { false, true }) {
        TIOParams params;
        params.JPEG_Progressive = progressive;
        QByteArray file = Write(Picture(), params);
        const QByteArray scan = file.sliced(file.lastIndexOf("\xFF\xDA")).chopped(2);
        file.insert(file.size() - 2, scan.repeated(1000));
        TIEBitmap bitmap;
        EXPECT_EQ(Read(file, bitmap, params), !progressive); // the first scan is the whole picture
    }
}

TEST(JpegCodec, StopsWhenAsked)
{
    for (const bool progressive : { false, true }) {
        TIOParams params;
        params.JPEG_Progressive = progressive;
        const QByteArray file = Write(Picture(64, 1600), params);
        std::atomic<bool> aborting = false;
        TProgressRec progress(aborting, [&](int percent) { aborting = percent >= 30; });
        TIEBlockStream stream(file);
        TIEBitmap bitmap;
        const int rows = TIEJpegReader().Read(stream, bitmap, params, progress);
        EXPECT_TRUE(aborting);
        EXPECT_GE(rows, 480);
        EXPECT_LT(rows, 560);
        ExpectNear(Red, bitmap.GetPixels(8, 400));
    }
}

TEST(JpegCodec, ParamsOnlyReadsTheHeaderOnly)
{
    TIEBitmap noise(2000, 1000);
    for (int y = 0; y < 1000; ++y)
        for (int x = 0; x < 6000; ++x)
            noise.Scanline(y)[x] = uint8_t((x * x + y * 31) >> 3);
    const QByteArray file = Write(noise);
    ASSERT_GT(file.size(), 300000);
    TIEBlockStream stream(file);
    std::atomic<bool> aborting = false;
    TProgressRec progress(aborting);
    TIEBitmap bitmap;
    TIOParams params;
    ReadJpegStream(stream, bitmap, params, progress, true);
    EXPECT_FALSE(aborting);
    EXPECT_EQ(params.Width, 2000);
    EXPECT_EQ(params.Height, 1000);
    EXPECT_TRUE(bitmap.IsEmpty());
    EXPECT_LE(stream.pos(), 65536);
}

TEST(JpegCodec, HugeHeaderWithoutData)
{
    QByteArray file = Write(Picture());
    const qsizetype size = file.indexOf("\xFF\xC0") + 5;
    file.replace(size, 4, "\xFF\xDC\xFF\xDC");
    TIEBitmap bitmap;
    TIOParams params;
    EXPECT_FALSE(Read(file, bitmap, params));
    EXPECT_TRUE(bitmap.IsEmpty());
}

TEST(JpegCodec, ProfileInSeveralMarkers)
{
    TIOParams params;
    params.InputICCProfile().Assign_sRGBProfile();
    QByteArray profile = params.InputICCProfile().Raw();
    profile += QByteArray(70000 - profile.size(), 'p');
    params.InputICCProfile().LoadFromBuffer(profile);
    params.JPEG_MarkerList->AddMarker(iejmCOM, "kept");
    const QByteArray file = Write(Picture(), params);

    TIOParams read;
    TIEBitmap bitmap;
    ASSERT_TRUE(Read(file, bitmap, read));
    EXPECT_EQ(read.InputICCProfile().Raw(), profile);
    ASSERT_EQ(read.JPEG_MarkerList->Count(), 4);
    EXPECT_EQ(read.JPEG_MarkerList->MarkerLength(2), 14 + 6000);
    EXPECT_EQ(read.JPEG_MarkerList->MarkerData(3), "kept");
}

TEST(JpegCodec, PartsOfOneImage)
{
    // As a page in strips stores them: tables apart, the rest in each strip.
    const QByteArray file = Write(Picture());
    QByteArray tables = file.left(2), strip = file.left(2);
    qsizetype at = 2;
    while (uint8_t(file[at + 1]) != iejmSOS) {
        const qsizetype length = 2 + IELoadBE16(file.data() + at + 2);
        const bool isTable = uint8_t(file[at + 1]) == iejmDQT || uint8_t(file[at + 1]) == 0xC4;
        (isTable ? tables : strip) += file.mid(at, length);
        at += length;
    }
    tables += "\xFF\xD9";
    strip += file.mid(at);

    TIEBlockStream tablesStream(tables);
    TJpegReadOptions options;
    options.TablesStream = &tablesStream;
    std::atomic<bool> aborting = false;
    TProgressRec progress(aborting);
    TIEJpegReader reader;
    for (int i = 0; i < 2; ++i) {
        TIEBlockStream stream(strip);
        TIEBitmap bitmap;
        TIOParams params;
        EXPECT_EQ(reader.Read(stream, bitmap, params, progress, options), 48);
        EXPECT_FALSE(aborting);
        ExpectNear(Red, bitmap.GetPixels(8, 40));
    }
}

TEST(JpegCodec, EXIFGivesResolutionOrientationAndThumbnail)
{
    TIOParams params;
    params.EXIF_HasEXIFData = true;
    params.SetEXIF_XResolution(72);
    params.SetEXIF_YResolution(144);
    params.SetOrientation(6);
    params.EXIF_Bitmap = std::make_unique<TIEBitmap>(Picture(40, 30));
    ASSERT_TRUE(IEJpegUpdateMarkers(params));
    QByteArray file = Write(Picture(), params);
    const qsizetype unit = file.indexOf("JFIF") + 7;
    file.replace(unit, 5, QByteArray("\0\0\1\0\1", 5)); // no resolution of its own

    TIEBitmap bitmap;
    TIOParams read;
    read.JPEG_EnableAdjustOrientation = true;
    ASSERT_TRUE(Read(file, bitmap, read));
    EXPECT_EQ(read.DpiX, 72);
    EXPECT_EQ(read.DpiY, 144);
    EXPECT_EQ(read.EXIF_Orientation, 1);
    EXPECT_EQ(read.TIFF_Orientation, 1);
    EXPECT_EQ(bitmap.Width(), 48);
    EXPECT_EQ(read.Width, 48);
    ExpectNear(Red, bitmap.GetPixels(24, 8)); // left went up

    TIOParams thumbnail;
    thumbnail.JPEG_GetExifThumbnail = true;
    ASSERT_TRUE(Read(file, bitmap, thumbnail));
    EXPECT_EQ(std::max(bitmap.Width(), bitmap.Height()), 40);
    EXPECT_EQ(thumbnail.Width, 64);
    EXPECT_EQ(thumbnail.EXIF_Orientation, 1); // it is upright

    // Without one, a small version of the image stands in.
    ASSERT_TRUE(Read(Write(Picture(4000, 3000)), bitmap, thumbnail));
    EXPECT_EQ(bitmap.Width(), 500);
    EXPECT_EQ(thumbnail.Width, 4000);
    EXPECT_TRUE(thumbnail.JPEG_GetExifThumbnail);
}

TEST(JpegCodec, MetadataIsWrittenOnce)
{
    TIOParams params;
    params.EXIF_HasEXIFData = true;
    params.EXIF_XPRating = 3;
    params.SetXMP_Info("<x:xmpmeta/>");
    params.IPTC_Info->AddStringItem(2, 120, "caption");
    TIEBitmap bitmap = Picture();
    for (int i = 0; i < 2; ++i) {
        ASSERT_TRUE(IEJpegUpdateMarkers(params));
        const QByteArray file = Write(bitmap, params);
        ASSERT_TRUE(Read(file, bitmap, params));
        ASSERT_EQ(params.JPEG_MarkerList->Count(), 3);
        EXPECT_EQ(params.EXIF_XPRating, 3);
        EXPECT_EQ(params.XMP_Info, "<x:xmpmeta/>");
        EXPECT_EQ(params.IPTC_Info->StringItem(0), "caption");
    }
}
