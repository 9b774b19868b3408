#include "imaging/codecs/lzw/Lzw.h"
#include "imaging/io/tiff/TiffPageWriter.h"
#include "tests/imaging/codecs/tiff/TiffFile.h"

#include "imaging/codecs/jpeg/JpegCodec.h"

#include <gtest/gtest.h>

namespace {

QByteArray Bytes(std::initializer_list<int> values)
{
    QByteArray bytes;
    for (const int value : values)
        bytes.append(char(value));
    return bytes;
}

TTiffTags Size(int width, int height)
{
    return { { tagImageWidth, { width } }, { tagImageLength, { height } } };
}

TTiffTags With(TTiffTags tags, const TTiffTags& more)
{
    for (const auto& [tag, values] : more)
        tags[tag] = values;
    return tags;
}

QByteArray LZW(const QByteArray& data, TIELZWDialect dialect = ielzwTIFF)
{
    TIEMemoryStream stream;
    const TProgressRec progress;
    TIELZWEncoder encoder(stream, progress, dialect);
    encoder.Encode({ reinterpret_cast<const uint8_t*>(data.data()), size_t(data.size()) });
    encoder.Finish();
    return stream.data();
}

} // namespace

TEST(TiffReader, SamplesOfEveryDepth)
{
    struct TCase
    {
        int Bits;
        int Photometric;
        QByteArray Data;
        std::vector<int> Levels;
    };
    const TCase cases[] = {
        { 1, iephBlackIsZero, Bytes({ 0b10100000 }), { 255, 0, 255 } },
        { 1, iephWhiteIsZero, Bytes({ 0b10100000 }), { 0, 255, 0 } },
        { 2, iephBlackIsZero, Bytes({ 0b11100100 }), { 255, 170, 85, 0 } },
        { 3, iephBlackIsZero, Bytes({ 0b11100001, 0 }), { 255, 0 } },
        { 4, iephBlackIsZero, Bytes({ 0xA5 }), { 170, 85 } },
        { 4, iephWhiteIsZero, Bytes({ 0xA5 }), { 85, 170 } },
        { 7, iephBlackIsZero, Bytes({ 0b11111110, 0b00000100 }), { 254, 2 } },
        { 8, iephWhiteIsZero, Bytes({ 10, 255 }), { 245, 0 } },
        { 12, iephBlackIsZero, Bytes({ 0xAB, 0xC1, 0x23 }), { 0xABC0, 0x1230 } },
        { 12, iephWhiteIsZero, Bytes({ 0xAB, 0xC1, 0x23 }), { 0xFFFF - 0xABC0, 0xFFFF - 0x1230 } },
        { 16, iephBlackIsZero, Bytes({ 0x34, 0x12 }), { 0x1234 } },
        { 16, iephMask, Bytes({ 0x34, 0x12 }), { 0x1234 } },
        { 8, iephRGB, Bytes({ 10, 255 }), { 10, 255 } },
    };
    for (const TCase& test : cases) {
        SCOPED_TRACE(::testing::Message() << test.Bits << " bits, photometric " << test.Photometric);
        const int width = int(test.Levels.size());
        const TTiffRead read(MakeTIFF(test.Data,
            With(Size(width, 1), { { tagBitsPerSample, { test.Bits } }, { tagPhotometric, { test.Photometric } } })));
        ASSERT_FALSE(read.Aborting);
        EXPECT_EQ(read.Levels(width), test.Levels);
    }
}

TEST(TiffReader, BigEndianTwinWithPredictor)
{
    const int samples[] = { 1000, 40000, 7, 1500, 39000, 65535, 65535, 0, 1 };
    for (const std::endian order : { std::endian::little, std::endian::big }) {
        QByteArray data(18, '\0');
        for (int i = 0; i < 9; ++i)
            IEStore(data.data() + 2 * i, uint16_t(samples[i] - (i < 3 ? 0 : samples[i - 3])), order);
        const TTiffRead read(MakeTIFF(LZW(data),
            With(Size(3, 1),
                { { tagBitsPerSample, { 16, 16, 16 } }, { tagSamplesPerPixel, { 3 } }, { tagPhotometric, { iephRGB } },
                    { tagCompression, { iecompLZW } }, { tagPredictor, { 2 } } }),
            order));
        ASSERT_EQ(read.Bitmap.PixelFormat(), ie48RGB);
        for (int i = 0; i < 9; ++i)
            EXPECT_EQ(read.Bitmap.Scanline<uint16_t>(0)[i], samples[i]);
    }
}

TEST(TiffReader, OldDialectOfLZW)
{
    const QByteArray levels = Bytes({ 9, 9, 9, 200, 1, 200, 1, 200, 1, 9 });
    const QByteArray blocks = LZW(levels, ielzwGIF); // the code size, one data block, and its end
    const QByteArray strip = blocks.sliced(2, uint8_t(blocks[1]));
    const TTiffRead read(
        MakeTIFF(strip, With(Size(10, 1), { { tagBitsPerSample, { 8 } }, { tagCompression, { iecompLZW } } })));
    ASSERT_FALSE(read.Aborting);
    EXPECT_EQ(QByteArray(read.Bitmap.Scanline<char>(0), 10), levels);
}

// Planes of 2 x 2 tiles; those at the edges reach far beyond the image.
TEST(TiffReader, PlanarTiles)
{
    constexpr int Side = 512, Width = 600, Height = 520;
    QByteArray data;
    std::vector<int> offsets;
    for (int plane = 0; plane < 3; ++plane)
        for (int tile = 0; tile < 4; ++tile) {
            offsets.push_back(TiffDataStart + int(data.size()));
            data.append(Side * Side, char(plane * 50 + tile));
        }
    const TTiffTags tags = With(Size(Width, Height),
        { { tagBitsPerSample, { 8, 8, 8 } }, { tagSamplesPerPixel, { 3 } }, { tagPhotometric, { iephRGB } },
            { tagPlanarConfiguration, { 2 } }, { tagTileWidth, { Side } }, { tagTileLength, { Side } },
            { tagTileOffsets, offsets }, { tagTileByteCounts, std::vector<int>(12, Side * Side) } });
    const QByteArray file = MakeTIFF(data, tags);
    const TTiffRead read(file);
    ASSERT_FALSE(read.Aborting);
    EXPECT_EQ(read.Bitmap.GetPixels(0, 0), (TRGB { 100, 50, 0 }));
    EXPECT_EQ(read.Bitmap.GetPixels(Width - 1, 0), (TRGB { 101, 51, 1 }));
    EXPECT_EQ(read.Bitmap.GetPixels(Width - 1, Height - 1), (TRGB { 103, 53, 3 }));

    TTiffRead tile;
    tile.Params.TIFF_GetTile = 2;
    tile.Read(file);
    EXPECT_EQ(tile.Bitmap.Width(), Side);
    EXPECT_EQ(tile.Bitmap.GetPixels(Side - 1, Side - 1), (TRGB { 102, 52, 2 }));
    TTiffRead noTile;
    noTile.Params.TIFF_GetTile = 4;
    noTile.Read(file);
    EXPECT_TRUE(noTile.Aborting);
}

TEST(TiffReader, OnePageOfSeveral)
{
    TIEMemoryStream file;
    TTIFFPageWriter pages(file, std::endian::little, 42, TProgressRec());
    for (const int width : { 10, 20, 30 }) {
        const QByteArray page = MakeTIFF(QByteArray(width, 'x'), With(Size(width, 1), { { tagBitsPerSample, { 8 } } }));
        TIEBlockStream stream(page);
        ASSERT_TRUE(pages.AddFile(stream));
    }
    for (const int page : { 0, 1, 2, 3 }) {
        TTiffRead read;
        read.Params.TIFF_ImageIndex = page;
        read.Read(file.data());
        EXPECT_EQ(read.Bitmap.Width(), page < 3 ? 10 * (page + 1) : 0);
        EXPECT_EQ(read.Params.ImageCount, 3);
        EXPECT_FALSE(read.Aborting);
    }
}

TEST(TiffReader, ColoursOfBlocks)
{
    // Two pixels with one colour: their brightness, then blue and red.
    const TTiffRead read(MakeTIFF(Bytes({ 50, 200, 128, 128, 90, 0, 128, 128 }),
        With(Size(3, 1),
            { { tagBitsPerSample, { 8, 8, 8 } }, { tagSamplesPerPixel, { 3 } }, { tagPhotometric, { iephYCbCr } },
                { tagYCbCrSubSampling, { 2, 1 } } })));
    ASSERT_FALSE(read.Aborting);
    EXPECT_EQ(read.Levels(3), (std::vector<int> { 50, 200, 90 }));
}

TEST(TiffReader, AlphaAsItWasStored)
{
    const auto read = [](const QByteArray& pixels, std::vector<int> extra) {
        TTiffTags tags = With(Size(2, 1),
            { { tagBitsPerSample, { 8, 8, 8, 8 } }, { tagSamplesPerPixel, { 4 } }, { tagPhotometric, { iephRGB } } });
        if (!extra.empty())
            tags[tagExtraSamples] = extra;
        return std::make_unique<TTiffRead>(MakeTIFF(pixels, tags));
    };
    const QByteArray multiplied = Bytes({ 50, 100, 0, 100, 1, 2, 3, 255 });
    EXPECT_EQ(read(multiplied, { 1 })->Bitmap.GetPixels(0, 0), (TRGB { 0, 255, 127 }));
    EXPECT_EQ(read(multiplied, { 2 })->Bitmap.GetPixels(0, 0), (TRGB { 0, 100, 50 }));
    const auto unknown = read(multiplied, { 0 });
    EXPECT_FALSE(unknown->Bitmap.HasAlphaChannel());
    // Brighter than its alpha: nobody multiplied it, whatever the file says.
    const auto plain = read(Bytes({ 250, 100, 0, 100, 1, 2, 3, 255 }), { 1 });
    EXPECT_EQ(plain->Bitmap.GetPixels(0, 0), (TRGB { 0, 100, 250 }));
    EXPECT_EQ(plain->Bitmap.AlphaChannelOpt()->Scanline(0)[0], 100);
}

TEST(TiffReader, WhatCantBeDecodedIsNoSuccess)
{
    const QByteArray data(300, 'x');
    const TTiffTags rgb = With(Size(10, 10),
        { { tagBitsPerSample, { 8, 8, 8 } }, { tagSamplesPerPixel, { 3 } }, { tagPhotometric, { iephRGB } } });
    EXPECT_FALSE(TTiffRead(MakeTIFF(data, rgb)).Aborting);
    const std::pair<const char*, TTiffTags> faults[] = {
        { "depths that differ", { { tagBitsPerSample, { 8, 8, 16 } } } },
        { "unknown compression", { { tagCompression, { 4711 } } } },
        { "fax data with colours", { { tagCompression, { iecompCCITTG4 } } } },
        { "no width", { { tagImageWidth, { 0 } } } },
        { "impossible size", { { tagImageWidth, { 2000000 } }, { tagImageLength, { 2000000 } } } },
        { "more samples than any image has", { { tagSamplesPerPixel, { 65535 } } } },
        { "a strip behind the end of the file", { { tagStripOffsets, { 100000 } } } },
        { "rows that are missing", { { tagImageLength, { 20 } }, { tagStripOffsets, { 200 } } } },
        { "blocks of colours with a fourth sample",
            { { tagPhotometric, { iephYCbCr } }, { tagSamplesPerPixel, { 4 } }, { tagBitsPerSample, { 8, 8, 8, 8 } },
                { tagYCbCrSubSampling, { 2, 2 } } } },
        { "damaged codes", { { tagCompression, { iecompDeflate } } } },
    };
    for (const auto& [fault, tags] : faults)
        EXPECT_TRUE(TTiffRead(MakeTIFF(data, With(rgb, tags))).Aborting) << fault;
}

TEST(TiffReader, TurnedUprightWhenAskedTo)
{
    const QByteArray file =
        MakeTIFF(Bytes({ 1, 2 }), With(Size(2, 1), { { tagBitsPerSample, { 8 } }, { tagOrientation, { 6 } } }));
    EXPECT_EQ(TTiffRead(file).Params.TIFF_Orientation, 6);
    TTiffRead turned;
    turned.Params.TIFF_EnableAdjustOrientation = true;
    turned.Read(file);
    EXPECT_EQ(turned.Bitmap.Height(), 2);
    EXPECT_EQ(turned.Params.Height, 2);
    EXPECT_EQ(turned.Params.TIFF_Orientation, 1) << "a saved copy must not be turned again";
}

TEST(TiffReader, CameraFilesAreRecognised)
{
    const auto isRaw = [](const TTiffTags& tags) {
        const QByteArray file = MakeTIFF(QByteArray(30, 'x'), With(Size(300, 300), tags));
        TIEBlockStream stream(file);
        EXPECT_TRUE(IsTIFFStream(stream));
        const bool answer = IsTIFFRawStream(stream);
        EXPECT_EQ(stream.pos(), 0);
        return answer;
    };
    EXPECT_FALSE(isRaw({}));
    EXPECT_TRUE(isRaw({ { tagPhotometric, { 32803 } } }));
    EXPECT_TRUE(
        isRaw({ { tagSubIFDs, { 8 } }, { 37398, { 1 } }, { tagImageWidth, { 160 } }, { tagImageLength, { 120 } } }));
    TIEBlockStream text("II, a text that begins like a TIFF file");
    EXPECT_FALSE(IsTIFFStream(text));
    EXPECT_EQ(IETIFFGetPageCount(text), 0);
}

TEST(TiffReader, OldJpegInTilesAndByItsTagAlone)
{
    TIEBitmap gray(16, 16);
    gray.Fill(IEMakeColor(90, 90, 90));
    TIEMemoryStream stream;
    TIOParams params;
    TProgressRec progress;
    WriteJpegStream(stream, gray, params, progress);
    const QByteArray jpeg = stream.data();
    const int size = int(jpeg.size()), scan = int(jpeg.indexOf("\xFF\xDA"));
    const int bits = scan + 2 + IELoadBE16(jpeg.constData() + scan + 2);
    const TTiffTags colors = { { tagBitsPerSample, { 8, 8, 8 } }, { tagPhotometric, { iephYCbCr } },
        { tagJPEGData, { TiffDataStart } }, { tagJPEGDataLength, { scan } } };
    const TTiffTags tiles = { { tagCompression, { iecompOldJPEG } }, { tagTileWidth, { 16 } },
        { tagTileLength, { 16 } }, { tagTileOffsets, { TiffDataStart + scan, TiffDataStart + bits } },
        { tagTileByteCounts, { size - scan, size - bits } } };
    for (const TTiffTags& tags : { With(Size(16, 16), colors), With(With(Size(30, 12), colors), tiles) }) {
        const TTiffRead read(MakeTIFF(jpeg, tags));
        ASSERT_FALSE(read.Aborting);
        EXPECT_NEAR(read.Bitmap.GetPixels(read.Bitmap.Width() - 1, 11).g, 90, 2);
    }
}

TEST(TiffReader, FloatsThatAreNoNumbersAreWhite)
{
    const float pixel[] = { NAN, INFINITY, -2, NAN };
    const TTiffRead read(MakeTIFF(QByteArray(reinterpret_cast<const char*>(pixel), sizeof pixel),
        With(Size(1, 1),
            { { tagBitsPerSample, { 32, 32, 32, 32 } }, { tagSampleFormat, { iesfFloat } },
                { tagExtraSamples, { 2 } } })));
    ASSERT_FALSE(read.Aborting);
    EXPECT_EQ(read.Bitmap.GetPixels(0, 0), (TRGB { 0, 255, 255 }));
    EXPECT_FALSE(read.Bitmap.HasAlphaChannel(true));
}
