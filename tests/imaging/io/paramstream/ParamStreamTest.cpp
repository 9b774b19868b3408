#include "imaging/bitmap/Exception.h"
#include "imaging/io/blocks/IptcInfo.h"
#include "imaging/io/blocks/MarkerList.h"
#include "imaging/io/dicom/DicomTags.h"
#include "imaging/io/icc/IccProfile.h"
#include "imaging/io/params/IOParams.h"
#include "platform/ByteReader.h"
#include "platform/Streams.h"

#include <gtest/gtest.h>

namespace {

QByteArray Saved(TIOParams& params)
{
    TIEMemoryStream stream;
    params.SaveToStream(stream);
    return stream.data();
}

// Reads all of it.
void Load(const QByteArray& bytes, TIOParams& params, bool checkMagic = true)
{
    TIEBlockStream stream(bytes);
    params.LoadFromStream(stream, checkMagic);
    EXPECT_EQ(stream.bytesAvailable(), 0);
}

QByteArray Int(int value)
{
    QByteArray bytes(4, 0);
    IEStoreLE32(bytes.data(), uint32_t(value));
    return bytes;
}

QByteArray Zeros(std::initializer_list<int> sizes)
{
    return QByteArray(std::accumulate(sizes.begin(), sizes.end(), 0), 0);
}

} // namespace

TEST(ParamStream, KeepsTheRecordButNoPassword)
{
    TIOParams params, loaded;
    params.Filename = "/Größe/王.tif";
    params.ColorMap = { { 1, 2, 3 } };
    params.GIF_Comments = QStringList { "one", "zwö" };
    params.TGA_Date = QDateTime(QDate(2024, 2, 29), QTime(13, 14, 15));
    params.WIC_CodecInfo.Version = "last";
    params.EXIF_HasEXIFData = true;
    params.EXIF_Make = "Maker";
    params.JPEG_MarkerList->AddMarker(0xFE, "comment");
    params.DICOM_Tags().SetTagString(0x0010, 0x0010, "Name");
    params.SetDICOM_Compression(iedcRLE);
    params.Dict().Insert("PDF:Password", "secret");
    params.Dict().Insert("Key", "value");
    params.TIFF_PhotoshopImageSourceData = std::make_unique<TIEMemoryStream>();
    params.TIFF_PhotoshopImageSourceData->write(QByteArray(2 << 20, 'p'));

    const QByteArray bytes = Saved(params);
    Load(bytes, loaded);
    EXPECT_TRUE(qobject_cast<QFile*>(loaded.TIFF_PhotoshopImageSourceData.get()));
    EXPECT_EQ(loaded.TIFF_PhotoshopImageSourceData->pos(), 0);
    EXPECT_EQ(loaded.Filename, params.Filename);
    EXPECT_EQ(loaded.GIF_Comments, params.GIF_Comments);
    EXPECT_EQ(loaded.TGA_Date, params.TGA_Date);
    EXPECT_EQ(loaded.EXIF_Make, "Maker");
    EXPECT_EQ(loaded.DICOM_Tags().Count(), 2);
    EXPECT_EQ(loaded.DICOM_Compression(), iedcRLE);
    EXPECT_EQ(loaded.Dict().Keys(), QStringList("Key"));
    EXPECT_TRUE(Saved(loaded) == bytes);

    TIOParams plain;
    plain.UpdateDpi(72, 96);
    Load(Saved(plain), loaded);
    EXPECT_FALSE(loaded.EXIF_HasEXIFData);
    EXPECT_EQ(loaded.EXIF_XResolution, 72);
    EXPECT_EQ(loaded.EXIF_YResolution, 96);
}

// The sizes are those of the groups: common, TIFF, GIF, JPEG, JPEG 2000, PCX and BMP, icons, PNG, DICOM, PSD and
// quality, TGA; after the documents: annotations and profiles, camera RAW, media, raw bitmaps, layers and codec.
TEST(ParamStream, ReadsEarlierVersions)
{
    TIOParams params;
    TIEMemoryStream iptc;
    ASSERT_TRUE(params.IPTC_Info->SaveToStream(iptc));
    params.PDF_CreateDate = "kept";
    Load(Int(44) + Zeros({ 4, 47, 68, 49, 29, 10, 8, 406, 17, 1, 12, 49 }) + iptc.data() + Zeros({ 4, 4 }) + Int(40)
            + Zeros({ 13, 9, 24, 4, 12, 47, 4 }) + Int(25) + Zeros({ 11 }),
        params, false);
    EXPECT_EQ(params.AVI_FrameDelayTime, 40);
    EXPECT_EQ(params.MEDIAFILE_FrameDelayTime, 25);

    Load(Int(100) + Zeros({ 8, 57, 86, 50, 29, 30, 8, 407, 17, 56, 18, 49 }) + iptc.data() + Zeros({ 4, 12, 13, 13 })
            + (Int(2) + "ab").repeated(6) + Zeros({ 4, 16, 101, 12, 11, 34 }),
        params, false);
    EXPECT_EQ(params.PDF_Producer, "ab");
    EXPECT_EQ(params.PDF_CreateDate, "kept");
}

TEST(ParamStream, RefusesWhatIsNotOne)
{
    TIOParams params;
    params.OutputICCProfile().Clear();
    const QByteArray bytes = Saved(params);
    EXPECT_THROW(Load("\x89PNG and so on, and so on", params), EIEException);
    EXPECT_THROW(Load(Int(13201) + bytes.mid(23), params, false), EIEException);
    for (qsizetype size = 0; size < bytes.size(); size += 5)
        EXPECT_THROW(Load(bytes.first(size), params), EIEException) << size;
}
