#include "imaging/codecs/cameraraw/CrwFile.h"

#include "imaging/codecs/cameraraw/CameraRawCodec.h"
#include "imaging/codecs/jpeg/JpegCodec.h"
#include "imaging/io/tiff/TagsHandler.h"
#include "platform/ByteReader.h"
#include "tests/imaging/codecs/CodecFixture.h"
#include "tests/support/TimeZone.h"

namespace {

class TCrwBuilder
{
public:
    explicit TCrwBuilder(std::endian order)
        : fOrder(order)
    { }

    template <typename T> QByteArray Number(T value) const
    {
        QByteArray bytes(sizeof(T), '\0');
        IEStore(bytes.data(), value, fOrder);
        return bytes;
    }
    void Add(int code, const QByteArray& data)
    {
        fTable += Number(uint16_t(code)) + Number(uint32_t(data.size())) + Number(uint32_t(fData.size()));
        fData += data;
        fCount++;
    }
    void AddInside(int code, const QByteArray& eightBytes)
    {
        fTable += Number(uint16_t(code | 1 << 14)) + eightBytes;
        fCount++;
    }
    QByteArray Heap() const { return fData + Number(uint16_t(fCount)) + fTable + Number(uint32_t(fData.size())); }
    QByteArray File() const
    {
        return (fOrder == std::endian::big ? "MM" : "II") + Number(uint32_t(14)) + "HEAPCCDR" + Heap();
    }

private:
    std::endian fOrder;
    QByteArray fData, fTable;
    int fCount = 0;
};

QByteArray Jpeg(int width, int height)
{
    TIOParams params;
    return WriteToMemory(WriteJpegStream, SmoothPicture(width, height), params);
}

} // namespace

TEST(CrwFile, GivesMetadataAndPictures)
{
    const TInTimeZone berlin(BerlinTime);
    for (const std::endian order : { std::endian::little, std::endian::big }) {
        TCrwBuilder camera(order);
        camera.Add(0x080A, QByteArray("Maker\0Model\0", 12));
        camera.Add(0x1029, camera.Number(uint16_t(1)) + camera.Number(uint16_t(1600)) + QByteArray(4, '\0'));
        camera.Add(0x102D, camera.Number(uint16_t(4)) + camera.Number(uint16_t(7)));
        camera.AddInside(0x101C, camera.Number(uint16_t(400)) + QByteArray(6, '\0'));
        camera.Add(0x180E, camera.Number(1089935110u) + QByteArray(8, '\0'));
        TCrwBuilder root(order);
        root.Add(0x2007, Jpeg(320, 200));
        root.Add(0x2008, Jpeg(64, 40));
        root.Add(0x300A, camera.Heap());
        QByteArray file = root.File();
        QBuffer stream(&file);
        stream.open(QIODevice::ReadOnly);

        TIOParams params;
        ReadCRWMetadata(stream, params);
        EXPECT_EQ(params.EXIF_Make, "Maker");
        EXPECT_EQ(params.EXIF_Model, "Model");
        EXPECT_EQ(params.EXIF_FocalLength, 50);
        EXPECT_EQ(params.EXIF_ISOSpeedRatings[0], 400);
        for (const QByteArray& date :
            { params.EXIF_DateTime, params.EXIF_DateTimeOriginal, params.EXIF_DateTimeDigitized })
            EXPECT_EQ(date, "2004:07:15 23:45:10");
        EXPECT_TRUE(params.EXIF_MakerNote->TagExists(1));
        ASSERT_TRUE(params.EXIF_Bitmap);
        EXPECT_EQ(params.EXIF_Bitmap->Width(), 64);

        TIEBitmap bitmap;
        ExtractJpegFromCRW(bitmap, stream);
        EXPECT_EQ(bitmap.Width(), 320);
    }
}

TEST(CrwFile, HeapsThatNameThemselvesEnd)
{
    TCrwBuilder root(std::endian::little);
    for (int i = 0; i < 200; i++)
        root.Add(0x300A, {});
    QByteArray file = root.File();
    // Each record is the whole root heap.
    const qsizetype table = file.size() - 4 - 200 * 10;
    for (int i = 0; i < 200; i++)
        IEStoreLE32(file.data() + table + 10 * i + 2, uint32_t(file.size() - 14));
    QBuffer stream(&file);
    stream.open(QIODevice::ReadOnly);
    TIOParams params;
    ReadCRWMetadata(stream, params);
    EXPECT_FALSE(params.EXIF_HasEXIFData);
}

TEST(CrwFile, TheThumbnailOfAPortraitStandsUpright)
{
    TCrwBuilder root(std::endian::little);
    root.Add(0x2005, QByteArray(4096, '\0')); // the sensor's data
    root.Add(0x080A, QByteArray("Canon\0Canon EOS D30\0", 20).leftJustified(64, '\0'));
    root.Add(0x1810, root.Number(320u) + root.Number(200u) + root.Number(1.f) + root.Number(90u));
    root.Add(0x1031, root.Number(uint16_t(6)) + root.Number(uint16_t(320)) + root.Number(uint16_t(200)));
    root.Add(0x2008, Jpeg(64, 40));
    TIOParams params;
    params.RAW_GetExifThumbnail = true;
    params.SetEnableAdjustOrientation(true);
    TIEBitmap bitmap;
    ASSERT_TRUE(ReadWith(ReadRawStream, root.File(), bitmap, params));
    EXPECT_EQ(QSize(bitmap.Width(), bitmap.Height()), QSize(40, 64));
}
