#include "imaging/codecs/cameraraw/CameraRawCodec.h"

#include "imaging/codecs/jpeg/JpegCodec.h"
#include "imaging/io/tiff/IfdWriter.h"
#include "platform/ByteReader.h"
#include "tests/imaging/codecs/CodecFixture.h"

namespace {

constexpr int Width = 128, Height = 96;
constexpr int PreviewWidth = 100, PreviewHeight = 75;

// A DNG file: a gray preview, and the data of a sensor that saw red on the left and blue on the right.
QByteArray RawFile(int orientation = 1, bool hasPlainPreview = false, uint32_t sensorPosition = 0)
{
    QByteArray sensor(Width * Height * 2, '\0');
    for (int y = 0; y < Height; y++)
        for (int x = 0; x < Width; x++) {
            const bool isRed = x % 2 == 0 && y % 2 == 0, isBlue = x % 2 == 1 && y % 2 == 1;
            const bool isLit = x < Width / 2 ? isRed : isBlue;
            IEStoreLE16(sensor.data() + 2 * (y * Width + x), isLit ? 40000 : 0);
        }
    TIEBitmap gray(PreviewWidth, PreviewHeight);
    gray.Fill(IEMakeColor(128, 128, 128));
    TIOParams params;
    const QByteArray preview = hasPlainPreview ? QByteArray("\x10\x80\xF0").repeated(PreviewWidth * PreviewHeight)
                                               : WriteToMemory(WriteJpegStream, gray, params);

    QByteArray file("II\x2A\0\0\0\0\0", 8);
    const auto place = [&file](const QByteArray& data) {
        file.resize(file.size() + file.size() % 2, '\0');
        const auto position = uint32_t(file.size());
        file += data;
        return position;
    };
    const uint32_t previewPosition = place(preview);

    TIETIFFIFDWriter small;
    small.WriteSingleLong(254, 1);
    small.WriteSingleLong(256, PreviewWidth);
    small.WriteSingleLong(257, PreviewHeight);
    if (hasPlainPreview) {
        small.WriteMultiShort(258, std::array { 8, 8, 8 });
        small.WriteSingleShort(262, 2);
        small.WriteSingleShort(277, 3);
    }
    small.WriteSingleShort(259, hasPlainPreview ? 1 : 6);
    small.WriteSingleLong(hasPlainPreview ? 273 : 513, previewPosition);
    small.WriteSingleLong(hasPlainPreview ? 279 : 514, uint32_t(preview.size()));
    const uint32_t next = place(small.Layout(uint32_t(file.size() + file.size() % 2)));

    TIETIFFIFDWriter page;
    page.WriteSingleLong(254, 0);
    page.WriteSingleLong(256, Width);
    page.WriteSingleLong(257, Height);
    page.WriteSingleShort(258, 16);
    page.WriteSingleShort(259, 1);
    page.WriteSingleShort(262, 32803); // colour filters
    page.WriteString(271, "Maker");
    page.WriteString(272, "Model");
    page.WriteSingleLong(273, sensorPosition);
    page.WriteSingleShort(274, orientation);
    page.WriteSingleShort(277, 1);
    page.WriteSingleLong(278, Height);
    page.WriteSingleLong(279, uint32_t(sensor.size()));
    page.WriteMultiShort(33421, std::array { 2, 2 });
    page.WriteArrayOfByte(33422, ttByte, QByteArray("\0\1\1\2", 4));
    page.WriteArrayOfByte(50706, ttByte, QByteArray("\1\1\0\0", 4));
    page.WriteSingleLong(50717, 65535);
    page.WriteMultiRational(50721, std::array { 3.24, -1.54, -0.5, -0.97, 1.88, 0.04, 0.06, -0.2, 1.06 }, ttSRational);
    page.WriteMultiRational(50728, std::array { 1.0, 1.0, 1.0 });
    page.WriteSingleShort(50778, 21);
    const uint32_t first = place(page.Layout(uint32_t(file.size() + file.size() % 2), next));
    IEStoreLE32(file.data() + 4, first);
    const uint32_t position = place(sensor);
    return position == sensorPosition ? file : RawFile(orientation, hasPlainPreview, position);
}

void ExpectRedAndBlue(const TIEBitmap& bitmap)
{
    const TRGB left = bitmap.GetPixels(bitmap.Width() / 4, bitmap.Height() / 2);
    const TRGB right = bitmap.GetPixels(bitmap.Width() * 3 / 4, bitmap.Height() / 2);
    EXPECT_GT(left.r, left.b + 50);
    EXPECT_GT(right.b, right.r + 50);
}

} // namespace

TEST(CameraRaw, DevelopsTheSensorData)
{
    const QByteArray file = RawFile();
    for (const bool half : { false, true })
        for (const bool native : { false, true }) {
            TIOParams params;
            params.RAW_HalfSize = half;
            params.NativePixelFormat = native;
            TIEBitmap bitmap;
            ASSERT_TRUE(ReadWith(ReadRawStream, file, bitmap, params));
            EXPECT_EQ(bitmap.PixelFormat(), native ? ie48RGB : ie24RGB);
            EXPECT_EQ(bitmap.Width(), half ? Width / 2 : Width);
            EXPECT_EQ(params.OriginalWidth, Width);
            ExpectRedAndBlue(bitmap);
        }
}

TEST(CameraRaw, TellsAboutThePhotoWithoutDevelopingIt)
{
    QByteArray file = RawFile(6);
    QBuffer stream(&file);
    stream.open(QIODevice::ReadOnly);
    EXPECT_TRUE(IsRawStream(stream));
    EXPECT_EQ(stream.pos(), 0);
    TIOParams params;
    TIEBitmap bitmap;
    ASSERT_TRUE(ReadWith(ReadRawStream, file, bitmap, params, true));
    EXPECT_TRUE(bitmap.IsEmpty());
    EXPECT_EQ(params.Width, Width); // as stored
    EXPECT_EQ(params.EXIF_Make, "Maker");
    EXPECT_EQ(params.EXIF_Orientation, 6);
    EXPECT_TRUE(params.RAW_Camera.startsWith("Maker Model"));
}

TEST(CameraRaw, TurnsThePhotoOnDemand)
{
    TIOParams params;
    TIEBitmap bitmap;
    ASSERT_TRUE(ReadWith(ReadRawStream, RawFile(6), bitmap, params));
    EXPECT_EQ(bitmap.Width(), Width);
    EXPECT_EQ(params.EXIF_Orientation, 6);
    params.SetEnableAdjustOrientation(true);
    ASSERT_TRUE(ReadWith(ReadRawStream, RawFile(6), bitmap, params));
    EXPECT_EQ(bitmap.Width(), Height);
    EXPECT_EQ(params.EXIF_Orientation, 1);
}

TEST(CameraRaw, TakesTheEmbeddedPictureWhereItSuffices)
{
    for (const int wanted : { 60, 120 }) {
        TIOParams params;
        params.RAW_GetEmbeddedJpeg = true;
        params.RAW_EmbeddedJpegMinWidth = params.RAW_EmbeddedJpegMinHeight = wanted;
        TIEBitmap bitmap;
        ASSERT_TRUE(ReadWith(ReadRawStream, RawFile(), bitmap, params));
        EXPECT_EQ(bitmap.Width(), wanted == 60 ? PreviewWidth : Width);
    }
}

TEST(CameraRaw, CutOffFilesGiveTheEmbeddedPicture)
{
    QByteArray file = RawFile();
    file.chop(Width * Height);
    TIOParams params;
    TIEBitmap bitmap;
    EXPECT_FALSE(ReadWith(ReadRawStream, file, bitmap, params)) << "it is too small";
    params.RAW_EmbeddedJpegMinWidth = PreviewWidth;
    ASSERT_TRUE(ReadWith(ReadRawStream, file, bitmap, params));
    EXPECT_EQ(bitmap.Width(), PreviewWidth);
    params.RAW_FallbackToEmbeddedJpeg = false;
    EXPECT_FALSE(ReadWith(ReadRawStream, file, bitmap, params));
}

TEST(CameraRaw, LostDataIsNoPicture)
{
    for (const char filling : { '\0', '\x33' }) {
        QByteArray file = RawFile();
        std::fill(file.end() - Width * Height, file.end(), filling); // its lower half
        TIOParams params;
        params.RAW_FallbackToEmbeddedJpeg = false;
        TIEBitmap bitmap;
        EXPECT_FALSE(ReadWith(ReadRawStream, file, bitmap, params));
        EXPECT_EQ(bitmap.Height(), Height); // with what there is
    }
}

TEST(CameraRaw, OtherContentFails)
{
    for (QByteArray file : { QByteArray(), QByteArray("II\x2A\0\x08\0\0\0\0\0", 10), QByteArray(5000, 'x') }) {
        QBuffer stream(&file);
        stream.open(QIODevice::ReadOnly);
        EXPECT_FALSE(IsRawStream(stream));
        TIOParams params;
        TIEBitmap bitmap;
        EXPECT_FALSE(ReadWith(ReadRawStream, file, bitmap, params));
    }
}

TEST(CameraRaw, TakesTheColoursOfTheEmbeddedPictureOnDemand)
{
    TIOParams params;
    params.RAW_AutoAdjustColors = true;
    TIEBitmap bitmap;
    ASSERT_TRUE(ReadWith(ReadRawStream, RawFile(), bitmap, params));
    EXPECT_EQ(bitmap.Width(), Width);
    EXPECT_NEAR(bitmap.GetPixels(Width / 4, 9).r, 128, 3); // full red and blue otherwise; that picture is all gray
    EXPECT_NEAR(bitmap.GetPixels(Width * 3 / 4, 9).b, 128, 3);
}

TEST(CameraRaw, TakesAPreviewThatIsABitmap)
{
    TIOParams params;
    params.GetThumbnail = true;
    TIEBitmap bitmap;
    ASSERT_TRUE(ReadWith(ReadRawStream, RawFile(1, true), bitmap, params));
    ASSERT_EQ(bitmap.Width(), PreviewWidth);
    EXPECT_EQ(bitmap.GetPixels(PreviewWidth - 1, PreviewHeight - 1), (TRGB { 0xF0, 0x80, 0x10 }));
}

TEST(CameraRaw, APreviewThatLendsItsColoursDoesNotReplaceThePhoto)
{
    TIOParams params;
    params.RAW_AutoAdjustColors = true;
    params.GetMetaData = false; // or the EXIF thumbnail would lend them
    TIEBitmap bitmap;
    ASSERT_TRUE(ReadWith(ReadRawStream, RawFile(1, true), bitmap, params));
    EXPECT_EQ(bitmap.Width(), Width);
}
