#include "tests/imaging/codecs/tiff/TiffFile.h"

#include "imaging/io/blocks/IptcInfo.h"
#include "imaging/io/blocks/MarkerList.h"
#include "imaging/io/tiff/IfdReader.h"

#include <gtest/gtest.h>

namespace {

// Every byte of the pixels differs from its neighbours; a few rows resemble each other.
TIEBitmap MakeImage(int width, int height, TIEPixelFormat format)
{
    TIEBitmap image(width, height, format);
    const int bytes = width * image.BitCount() / 8;
    for (int y = 0; y < height; ++y)
        if (format == ie32f)
            for (int x = 0; x < width; ++x)
                image.Scanline<float>(y)[x] = float(x + y) / float(width + height);
        else
            for (int i = 0; i < bytes; ++i)
                image.Scanline(y)[i] = uint8_t(i / 3 * 7 + y / 4 * 31 + (i % 5 == 0 ? y : 0));
    if (format == ie8p)
        for (int i = 0; i < 256; ++i)
            image.Palette()[size_t(i)] = { uint8_t(255 - i), uint8_t(i * 3), uint8_t(i) };
    return image;
}

struct TWrite
{
    TIOParams Params;
    std::atomic<bool> Aborting = false;
    TIEMemoryStream File;

    TWrite(const TIEBitmap& image, TIOTIFFCompression compression, const std::function<void(TIOParams&)>& set = {})
    {
        Params.UpdateBitDepth(image.PixelFormat(), ioTIFF);
        Params.TIFF_Compression = compression;
        if (set)
            set(Params);
        TProgressRec progress(Aborting);
        WriteTIFFStream(File, image, Params, progress);
    }
    int64_t Tag(int tag, int item = 0)
    {
        TIETIFFIFDReader page(File);
        uint64_t first = 0;
        return page.ReadHeader(first) && page.ReadIFD(first) ? page.ReadInteger(tag, item, -1) : -2;
    }
};

void ExpectSamePixels(const TIEBitmap& a, const TIEBitmap& b)
{
    ASSERT_EQ(a.PixelFormat(), b.PixelFormat());
    ASSERT_EQ(a.Width(), b.Width());
    ASSERT_EQ(a.Height(), b.Height());
    const qsizetype bytes = qsizetype(a.Width()) * a.BitCount() / 8;
    for (int y = 0; y < a.Height(); ++y)
        ASSERT_EQ(QByteArray(a.Scanline<char>(y), bytes), QByteArray(b.Scanline<char>(y), bytes)) << "row " << y;
}

} // namespace

TEST(TiffWriter, ImagesComeBack)
{
    for (const TIEPixelFormat format : { ie1g, ie8p, ie8g, ie16g, ie24RGB, ie32f, ieCMYK, ie48RGB })
        for (const TIOTIFFCompression compression : { ioTIFF_UNCOMPRESSED, ioTIFF_CCITT1D, ioTIFF_G3FAX1D,
                 ioTIFF_G3FAX2D, ioTIFF_G4FAX, ioTIFF_LZW, ioTIFF_PACKBITS, ioTIFF_ZIP })
            for (const bool withAlpha : { false, true }) {
                if (withAlpha && format == ie1g)
                    continue;
                SCOPED_TRACE(::testing::Message()
                    << IEPixelFormatName(format) << " compression " << int(compression) << " alpha " << withAlpha);
                TIEBitmap image = MakeImage(72, 50, format);
                if (withAlpha)
                    image.AlphaChannel().Scanline(3)[5] = 77;
                TWrite write(image, compression, [](TIOParams& params) { params.TIFF_StripCount = 3; });
                ASSERT_FALSE(write.Aborting);
                const TTiffRead read(write.File.data());
                ASSERT_FALSE(read.Aborting);
                ExpectSamePixels(read.Bitmap, image);
                ASSERT_EQ(read.Bitmap.HasAlphaChannel(), withAlpha);
                if (withAlpha) {
                    ExpectSamePixels(*read.Bitmap.AlphaChannelOpt(), *image.AlphaChannelOpt());
                }
                if (format == ie8p) {
                    EXPECT_TRUE(std::ranges::equal(read.Bitmap.Palette(), image.Palette()));
                }
            }
}

TEST(TiffWriter, JPEGPagesLookTheSame)
{
    TIEBitmap image(64, 64, ie24RGB);
    image.Fill(IEMakeColor(200, 100, 50));
    for (const TIOTIFFCompression compression : { ioTIFF_JPEG, ioTIFF_OLDJPEG })
        for (const TIOJPEGColorspace colors : { ioJPEG_RGB, ioJPEG_YCbCr, ioJPEG_GRAYLEV, ioJPEG_CMYK }) {
            SCOPED_TRACE(::testing::Message() << "compression " << int(compression) << " colours " << int(colors));
            TWrite write(image, compression, [&](TIOParams& params) {
                params.TIFF_JPEGColorSpace = colors;
                params.TIFF_JPEGQuality = 91;
            });
            const TTiffRead read(write.File.data(), false);
            ASSERT_FALSE(read.Aborting);
            EXPECT_EQ(read.Params.TIFF_JPEGQuality, compression == ioTIFF_JPEG ? 91 : 80);
            const TRGB found = read.Bitmap.GetPixels(30, 30);
            const TRGB expected = colors == ioJPEG_GRAYLEV ? TRGB { 124, 124, 124 } : TRGB { 50, 100, 200 };
            const int tolerance = colors == ioJPEG_CMYK ? 30 : 3; // not all colours can be printed
            EXPECT_NEAR(found.r, expected.r, tolerance);
            EXPECT_NEAR(found.g, expected.g, tolerance);
            EXPECT_NEAR(found.b, expected.b, tolerance);
        }
}

TEST(TiffWriter, FaxPages)
{
    TWrite write(MakeImage(64, 9, ie1g), ioTIFF_G4FAX);
    EXPECT_EQ(write.Tag(tagPhotometric), iephWhiteIsZero);
    EXPECT_EQ(write.Tag(tagCompression), iecompCCITTG4);
    EXPECT_EQ(write.Tag(tagFillOrder), 1);
    TWrite colours(MakeImage(64, 9, ie24RGB), ioTIFF_G4FAX);
    EXPECT_EQ(colours.Tag(tagCompression), iecompLZW);
    EXPECT_EQ(colours.Params.TIFF_Compression, ioTIFF_LZW);
}

TEST(TiffWriter, Strips)
{
    TWrite three(MakeImage(10, 100, ie8g), ioTIFF_LZW, [](TIOParams& params) { params.TIFF_StripCount = 3; });
    EXPECT_EQ(three.Tag(tagRowsPerStrip), 33);
    EXPECT_GT(three.Tag(tagStripOffsets, 3), 0);
    EXPECT_EQ(three.Tag(tagStripOffsets, 4), 0);
    TWrite byItself(MakeImage(1000, 1000, ie24RGB), ioTIFF_PACKBITS);
    EXPECT_EQ(byItself.Tag(tagRowsPerStrip), 200);
    TWrite longRows(MakeImage(600000, 2, ie24RGB), ioTIFF_UNCOMPRESSED);
    EXPECT_EQ(longRows.Tag(tagRowsPerStrip), 1);
}

TEST(TiffWriter, FewerColours)
{
    const auto reduce = [](int bits) {
        return [bits](TIOParams& params) {
            params.SamplesPerPixel = 1;
            params.BitsPerSample = bits;
        };
    };
    TIEBitmap image(3, 1, ie24RGB);
    const TRGB colours[] = { { 0, 0, 255 }, { 255, 0, 0 }, { 0, 255, 0 } };
    std::ranges::copy(colours, image.Scanline<TRGB>(0));
    for (const int bits : { 2, 4, 8 }) {
        TWrite palette(image, ioTIFF_LZW, reduce(bits));
        EXPECT_EQ(palette.Tag(tagPhotometric), iephPalette);
        EXPECT_EQ(palette.Tag(tagBitsPerSample), bits);
        const TTiffRead read(palette.File.data(), false);
        for (int x = 0; x < 3; ++x)
            EXPECT_EQ(read.Bitmap.GetPixels(x, 0), colours[x]) << bits << " bits";
    }
    image.Fill(IEMakeColor(99, 99, 99));
    TWrite gray(image, ioTIFF_LZW, reduce(8));
    EXPECT_EQ(gray.Tag(tagPhotometric), iephBlackIsZero);
    EXPECT_EQ(TTiffRead(gray.File.data()).Levels(1), std::vector<int> { 99 });

    // Gray entries in an order of their own stay a palette.
    TIEBitmap indexed(2, 1, ie8p);
    for (int i = 0; i < 256; ++i)
        indexed.Palette()[size_t(i)] = { uint8_t(255 - i), uint8_t(255 - i), uint8_t(255 - i) };
    EXPECT_EQ(TTiffRead(TWrite(indexed, ioTIFF_UNCOMPRESSED).File.data()).Levels(1), std::vector<int> { 255 });
}

TEST(TiffWriter, MetadataComesBack)
{
    TWrite write(MakeImage(10, 10, ie8g), ioTIFF_LZW, [](TIOParams& params) {
        params.UpdateDpi(150, 75);
        params.SetOrientation(8);
        params.TIFF_ImageDescription = "Harbour";
        params.EXIF_Artist = "Somebody";
        params.XMP_Info = "<x:xmpmeta/>";
        params.IPTC_Info->AddStringItem(2, 120, "A caption");
    });
    const TTiffRead read(write.File.data());
    EXPECT_EQ(read.Params.DpiX, 150);
    EXPECT_EQ(read.Params.DpiY, 75);
    EXPECT_EQ(read.Params.TIFF_Orientation, 8);
    EXPECT_EQ(read.Params.TIFF_ImageDescription, "Harbour");
    EXPECT_EQ(read.Params.EXIF_Artist, "Somebody");
    EXPECT_EQ(read.Params.XMP_Info, "<x:xmpmeta/>");
    const TIEIPTCInfoList& iptc = *read.Params.IPTC_Info;
    EXPECT_EQ(iptc.StringItem(iptc.IndexOf(2, 120)), "A caption");

    const auto withComment = [](TIOParams& params) { params.JPEG_MarkerList->AddMarker(0xFE, "Harbour"); };
    EXPECT_TRUE(TTiffRead(TWrite(MakeImage(10, 10, ie8g), ioTIFF_LZW, withComment).File.data())
                    .Params.XMP_Info.contains("Harbour"));
}

TEST(TiffWriter, ColorsBecomeInksWhereTheRecordAsksForThem)
{
    TIEBitmap image(4, 2);
    image.Fill(IEMakeColor(200, 60, 60));
    TWrite write(image, ioTIFF_LZW, [](TIOParams& params) {
        params.TIFF_PhotometInterpret = ioTIFF_CMYK;
        params.SamplesPerPixel = 4;
    });
    EXPECT_EQ(write.Tag(tagPhotometric), iephCMYK);
    const TRGB color = TTiffRead(write.File.data(), false).Bitmap.GetPixels(3, 1);
    EXPECT_NEAR(color.r, 200, 20);
    EXPECT_NEAR(color.b, 60, 20);
}
