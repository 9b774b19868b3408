#include "imaging/io/metadata/ExifBlock.h"
#include "imaging/bitmap/Bitmap.h"
#include "imaging/io/metadata/XmpBlock.h"
#include "imaging/io/params/ExifValues.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/tiff/IfdReader.h"
#include "imaging/io/tiff/IfdWriter.h"
#include "imaging/io/tiff/TagsHandler.h"
#include "imaging/processing/geometry/Orientation.h"
#include "platform/Streams.h"

#include <gtest/gtest.h>

namespace {

TIETIFFIFDReader Page(const QByteArray& block, int index = 0)
{
    TIETIFFIFDReader reader(block);
    uint64_t first = 0;
    int count = 0;
    if (!reader.ReadHeader(first) || !reader.ReadIFD(index, first, count))
        reader.Clear();
    return reader;
}

std::vector<int> Tags(const TIETIFFIFDReader& directory)
{
    std::vector<int> tags;
    for (int i = 0; i < directory.NumTags(); ++i)
        tags.push_back(directory.GetTag(i));
    return tags;
}

// A value for every field, so that one that gets lost shows.
void FillExif(TIOParams& params)
{
    params.ResetEXIF();
    params.EXIF_HasEXIFData = true;
    TIOEXIFFields& exif = params;
    int value = 1;
    for (const TIEExifNumber& number : IEExifNumbers()) {
        if (const auto* real = std::get_if<double TIOEXIFFields::*>(&number.Field))
            IESetExifNumber(exif, *real, value + 0.25);
        else
            IESetExifNumber(exif, std::get<int TIOEXIFFields::*>(number.Field), value);
        ++value;
    }
    IESetExifNumber(exif, &TIOParams::EXIF_ExifImageWidth, 70000);
    IESetExifNumber(exif, &TIOParams::EXIF_ExposureBiasValue, -1 / 3.0);
    params.EXIF_ImageDescription = "Tür"; // UTF-8 bytes stay as they are
    params.EXIF_Make = "abc";
    params.EXIF_Model = "a model";
    params.EXIF_DateTime = params.EXIF_DateTimeOriginal = "2021:02:28 10:00:00";
    params.EXIF_WhitePoint = { 0.3127, 0.329 };
    params.EXIF_ISOSpeedRatings = { 100, 200 };
    params.EXIF_SubjectArea = { 10, 20, -1, -1 };
    params.EXIF_SubjectLocationX = 5;
    params.EXIF_SubjectLocationY = 6;
    params.EXIF_ExifVersion = "0230";
    params.EXIF_UserComment = QStringLiteral("größer 漢");
    params.EXIF_UserCommentCode = QByteArray("UNICODE\0", 8);
    params.EXIF_XPTitle = QStringLiteral("x");
    params.EXIF_XPKeywords = QStringLiteral("süß;sauer");
    params.EXIF_XPRating = 3;
    params.EXIF_Gamma = 2.2;
    params.EXIF_Contrast = 0;
    params.EXIF_InteropIndex = "R98";
    params.EXIF_InteropVersion = "0100";
    params.EXIF_GPSVersionID = "2.3.0.0";
    SetEXIF_GPSLatitude(params, -33.5125);
    SetEXIF_GPSLongitude(params, 151.25);
    params.EXIF_GPSAltitudeRef = "1";
    params.EXIF_GPSAltitude = 12.5;
    params.EXIF_GPSSpeedRef = "K";
    params.EXIF_GPSDateStamp = "2021:02:28";
    const QByteArray half("\1\0\0\0\2\0\0\0", 8);
    params.EXIF_Entries = { { TIEExifEntry::Exif, 42034, ttRational, half } };
}

} // namespace

TEST(ExifBlock, NewRecordHoldsNothingButWhatItMust)
{
    TIOParams params;
    params.EXIF_HasEXIFData = true;
    params.EXIF_XPRating = 3;
    const TIETIFFIFDReader page = Page(BuildExifBlock(params, false));
    EXPECT_EQ(Tags(page), (std::vector { 274, 282, 283, 296, 18246, 34665 }));
    EXPECT_EQ(page.ReadRational(282, 0, 0), 300);
    EXPECT_EQ(page.ReadRational(283, 0, 0), 300);
    EXPECT_EQ(page.ReadInteger(274, 0, 0), 1);
    EXPECT_EQ(page.ReadInteger(296, 0, 0), 2);
    EXPECT_EQ(page.ReadInteger(18246, 0, 0), 3);
    const TIETIFFIFDReader exif = page.SubIFD(34665);
    EXPECT_EQ(Tags(exif), std::vector { 36864 });
    EXPECT_EQ(exif.GetRawData(0), "0230");

    params.EXIF_ExposureTime = 0.004; // without its setter: not there
    EXPECT_FALSE(Page(BuildExifBlock(params, false)).SubIFD(34665).Has(33434));
    IESetExifNumber(params, &TIOParams::EXIF_ExposureTime, 0.004);
    const TIETIFFIFDReader timed = Page(BuildExifBlock(params, false)).SubIFD(34665);
    EXPECT_EQ(timed.GetItem(timed.FindTAG(33434), 0), int64_t(250) << 32 | 1);
}

TEST(ExifBlock, EveryFieldComesBack)
{
    TIOParams params, loaded;
    FillExif(params);
    const QByteArray block = BuildExifBlock(params, true);
    EXPECT_TRUE(IEIsExifData(block));
    ASSERT_TRUE(IELoadEXIFFromBuffer(block, loaded, true));
    // Building again shows every difference at once.
    EXPECT_EQ(BuildExifBlock(loaded, true), block);
    EXPECT_EQ(loaded.EXIF_UserComment, params.EXIF_UserComment);
    EXPECT_EQ(loaded.EXIF_XPKeywords, params.EXIF_XPKeywords);
    EXPECT_EQ(loaded.EXIF_ExifImageWidth, 70000);
    EXPECT_NEAR(loaded.EXIF_ExposureBiasValue, -1 / 3.0, 1e-8);
    EXPECT_EQ(loaded.EXIF_GPSVersionID, "2.3.0.0");
    EXPECT_NEAR(EXIF_GPSLatitude(loaded), -33.5125, 1e-9);
    EXPECT_TRUE(Page(BuildExifBlock(loaded, false)).SubIFD(34665).Has(42034)); // has no field
    EXPECT_EQ(loaded.EXIF_SubjectArea, params.EXIF_SubjectArea);
    EXPECT_EQ(std::set<int>(loaded.EXIF_Tags.begin(), loaded.EXIF_Tags.end()),
        std::set<int>(params.EXIF_Tags.begin(), params.EXIF_Tags.end()));

    TIOParams copy;
    IECopyEXIF(loaded, copy, true);
    EXPECT_EQ(BuildExifBlock(copy, true), block);
}

TEST(ExifBlock, AbsentValuesStayAbsent)
{
    // A GPS directory without coordinates, and a shutter speed whose value is the one that stands for "none".
    TIETIFFIFDWriter page(std::endian::big);
    TIETIFFIFDWriter& gps = page.WriteSubIFD(34853);
    gps.WriteString(1, "N");
    gps.WriteString(29, "2021:02:28");
    page.WriteSubIFD(34665).WriteSingleRational(37377, -1, ttSRational);
    const QByteArray block = QByteArray("Exif\0\0MM\0\x2A\0\0\0\x08", 14) + page.Layout(8);
    TIOParams params;
    ASSERT_TRUE(IELoadEXIFFromBuffer(block, params, true));
    EXPECT_TRUE(params.EXIF_GPSLatitudeRef.isEmpty());
    EXPECT_EQ(params.EXIF_Tags, std::vector { 37377 });
    const TIETIFFIFDReader written = Page(BuildExifBlock(params, false));
    EXPECT_EQ(written.SubIFD(34665).ReadRational(37377, 0, 0), -1);
    EXPECT_FALSE(written.SubIFD(34853).Has(2));
    EXPECT_TRUE(written.SubIFD(34853).Has(29));
}

TEST(ExifBlock, BlocksOfOneDirectoryStaySo)
{
    TIETIFFIFDWriter page;
    page.WriteSingleShort(274, 8);
    page.WriteSingleRational(33434, 0.004);
    TIOParams params;
    ASSERT_TRUE(IELoadEXIFFromBuffer(QByteArray("II*\0\10\0\0\0", 8) + page.Layout(8), params, false));
    EXPECT_EQ(params.EXIF_ExposureTime, 0.004);
    params.SetOrientation(1);
    const QByteArray block = BuildExifBlock(params, false);
    EXPECT_EQ(Page(block).ReadInteger(274, 0, 0), 1);
    EXPECT_EQ(Tags(Page(block)), (std::vector { 274, 33434 }));
}

TEST(ExifBlock, BigEndianCommentsAreReadInTheBlocksOrder)
{
    TIETIFFIFDWriter page(std::endian::big);
    page.WriteArrayOfByte(37510, ttUndefined, QByteArray("UNICODE\0\0A\0\xE4", 12));
    TIOParams params;
    ASSERT_TRUE(IELoadEXIFFromBuffer(QByteArray("MM\0\x2A\0\0\0\x08", 8) + page.Layout(8), params, false));
    EXPECT_EQ(params.EXIF_UserComment, QStringLiteral("Aä"));
}

TEST(ExifBlock, MakerNoteKeepsItsPlaceOrItsOffsetsFollow)
{
    constexpr uint32_t Place = 600;
    TIETIFFIFDWriter note;
    note.WriteString(6, "a private text");
    TIOParams params;
    params.EXIF_HasEXIFData = true;
    ASSERT_TRUE(params.EXIF_MakerNote->ReadFromBuffer(note.Layout(Place) + "more", Place, true));
    params.EXIF_Bitmap = std::make_unique<TIEBitmap>(16, 12);
    for (const int descriptionLength : { 10, 2000 }) {
        params.EXIF_ImageDescription = QByteArray(descriptionLength, 'd');
        TIOParams loaded;
        ASSERT_TRUE(IELoadEXIFFromBuffer(BuildExifBlock(params, true), loaded, true));
        const TIETagsHandler& handler = *loaded.EXIF_MakerNote;
        EXPECT_EQ(handler.GetString(6), QByteArray("a private text", 15));
        EXPECT_TRUE(handler.UnparsedData().endsWith("more"));
        EXPECT_EQ(handler.Position() == Place, descriptionLength == 10);
    }
}

TEST(ExifBlock, ThumbnailIsStoredBesideItsOrientation)
{
    TIOParams params;
    params.EXIF_HasEXIFData = true;
    params.SetOrientation(6);
    params.EXIF_Bitmap = std::make_unique<TIEBitmap>(30, 40);
    params.EXIF_Bitmap->FillRect(0, 0, 29, 9, clWhite); // the upper quarter of the upright picture
    const QByteArray block = BuildExifBlock(params, true);

    TIOParams loaded;
    ASSERT_TRUE(IELoadEXIFFromBuffer(block, loaded, true));
    ASSERT_EQ(loaded.EXIF_Bitmap->Width(), 30);
    EXPECT_GT(loaded.EXIF_Bitmap->GetPixels(15, 3).g, 200);
    EXPECT_LT(loaded.EXIF_Bitmap->GetPixels(15, 30).g, 50);
    EXPECT_EQ(BuildExifBlock(loaded, true), block); // not compressed once more

    loaded.EXIF_Bitmap->Fill(clWhite);
    TIOParams changed;
    ASSERT_TRUE(IELoadEXIFFromBuffer(BuildExifBlock(loaded, true), changed, true));
    EXPECT_GT(changed.EXIF_Bitmap->GetPixels(15, 30).g, 200);
}

TEST(ExifBlock, LeavesOutThumbnailAndMakerNoteBeforeItGetsTooLarge)
{
    TIOParams params;
    params.EXIF_HasEXIFData = true;
    params.EXIF_MakerNote->ReadFromBufferUnparse(QByteArray(60000, 'n'), 400);
    params.EXIF_Bitmap = std::make_unique<TIEBitmap>(300, 300);
    for (int y = 0; y < 300; ++y)
        for (int x = 0; x < 900; ++x)
            params.EXIF_Bitmap->Scanline(y)[x] = uint8_t(x * y * 2654435761u >> 13);
    EXPECT_GT(BuildExifBlock(params, true).size(), 65533);
    const QByteArray withNote = BuildExifBlock(params, false, 65533);
    EXPECT_EQ(Page(withNote).SubIFD(34665).ReadRawData(37500).size(), 60000);
    EXPECT_EQ(Page(withNote, 1).NumTags(), 0);
    const QByteArray without = BuildExifBlock(params, false, 50000);
    EXPECT_FALSE(Page(without).SubIFD(34665).Has(37500));
}

TEST(ExifBlock, DamagedBlocksChangeNothingOrEndCleanly)
{
    TIOParams params;
    FillExif(params);
    params.EXIF_Bitmap = std::make_unique<TIEBitmap>(20, 10);
    const QByteArray block = BuildExifBlock(params, true);
    TIOParams loaded;
    loaded.EXIF_Make = "kept";
    for (const QByteArray& bad : { QByteArray("JFIF\0\0II", 8), QByteArray("Exif"), block.first(12), QByteArray() })
        EXPECT_FALSE(IELoadEXIFFromBuffer(bad, loaded, true));
    EXPECT_EQ(loaded.EXIF_Make, "kept");
    uint32_t random = 1;
    for (qsizetype size = 20; size < block.size(); size += 7) {
        QByteArray damaged = block.first(size);
        for (int i = 0; i < 8; ++i) {
            random = random * 1664525 + 1013904223;
            damaged[14 + qsizetype(random >> 8) % (size - 14)] = char(random >> 24);
        }
        IELoadEXIFFromBuffer(damaged, loaded, true);
        BuildExifBlock(loaded, true);
    }
}

TEST(ExifBlock, FoundInsideAStream)
{
    TIOParams params;
    FillExif(params);
    const QByteArray block = BuildExifBlock(params, true);
    for (const int distance : { 40, 5000, 131068, 300000 }) {
        TIEMemoryStream stream;
        stream.write(QByteArray(distance, 'I') + block);
        stream.seek(3);
        const int64_t found = IEFindTIFFHeader(stream);
        EXPECT_EQ(found, distance + 6);
        EXPECT_EQ(stream.pos(), 3);
        stream.seek(found);
        TIOParams loaded;
        ASSERT_TRUE(IELoadEXIFFromTIFFStream(stream, loaded, false));
        EXPECT_EQ(loaded.EXIF_Model, "a model");
    }
    TIEBlockStream nothing(QByteArrayView("II*"));
    EXPECT_EQ(IEFindTIFFHeader(nothing), -1);
}

TEST(ExifBlock, WhatDescribesRawDataStaysInTheCamerasFile)
{
    constexpr int ImageNumber = 37393, DngVersion = 50706, ColorPattern = 33422;
    TIETIFFIFDWriter page;
    page.WriteString(272, "a model");
    page.WriteSingleLong(ImageNumber, 7);
    page.WriteArrayOfByte(DngVersion, ttByte, QByteArray("\1\4\0\0", 4));
    page.WriteArrayOfByte(ColorPattern, ttByte, QByteArray("\0\1\1\2", 4));
    const QByteArray file = QByteArray("II*\0\10\0\0\0", 8) + page.Layout(8);
    TIEBlockStream stream(file);
    TIOParams params;
    ASSERT_TRUE(IELoadEXIFFromTIFFStream(stream, params, false));
    const TIETIFFIFDReader exported = Page(BuildExifBlock(params, false));
    EXPECT_TRUE(exported.Has(272) && exported.Has(ImageNumber));
    EXPECT_FALSE(exported.Has(DngVersion) || exported.Has(ColorPattern));
}

TEST(ExifBlock, TheLargestUnknownEntriesGoLast)
{
    TIOParams params;
    params.EXIF_HasEXIFData = true;
    params.EXIF_Model = "a model";
    for (const int size : { 100, 30000, 200, 31000, 20000 })
        params.EXIF_Entries.push_back(
            { TIEExifEntry::Image, uint16_t(60000 + size / 100), ttByte, QByteArray(size, 'x') });
    const TIETIFFIFDReader page = Page(BuildExifBlock(params, false, 65000));
    EXPECT_TRUE(page.Has(272) && page.Has(60001) && page.Has(60002) && page.Has(60200) && page.Has(60300));
    EXPECT_FALSE(page.Has(60310));
}

TEST(ExifOrientation, TurnsUprightAndBack)
{
    // Where the stored upper left pixel goes in a 4 x 3 image.
    const QPoint corners[] = { { 0, 0 }, { 3, 0 }, { 3, 2 }, { 0, 2 }, { 0, 0 }, { 2, 0 }, { 2, 3 }, { 0, 3 } };
    for (int orientation = 1; orientation <= 8; ++orientation) {
        TIEBitmap bitmap(4, 3);
        bitmap.SetPixels(0, 0, { 255, 255, 255 });
        bitmap.SetPixels(1, 0, { 100, 100, 100 });
        IEApplyEXIFOrientation(bitmap, orientation);
        EXPECT_EQ(bitmap.Width(), orientation < 5 ? 4 : 3);
        const QPoint corner = corners[orientation - 1];
        EXPECT_EQ(bitmap.GetPixels(corner.x(), corner.y()).g, 255) << orientation;
        IERevertEXIFOrientation(bitmap, orientation);
        EXPECT_EQ(bitmap.GetPixels(0, 0).g, 255) << orientation;
        EXPECT_EQ(bitmap.GetPixels(1, 0).g, 100) << orientation;
    }
}

TEST(XmpBlock, OnlyXmpIsTaken)
{
    TIOParams params, loaded;
    EXPECT_TRUE(IEBuildXMPBlock(params).isEmpty());
    params.SetXMP_Info("<x:xmpmeta/>");
    const QByteArray block = IEBuildXMPBlock(params);
    EXPECT_EQ(block.size(), 29 + 12);
    ASSERT_TRUE(IEReadXMPFromBuffer(block, loaded));
    EXPECT_EQ(loaded.XMP_Info, "<x:xmpmeta/>");
    EXPECT_FALSE(IEReadXMPFromBuffer(block.first(29), loaded));
    EXPECT_FALSE(IEReadXMPFromBuffer("Exif", loaded));
}
