#include "controls/commands/MovedFiles.h"
#include "controls/widgets/ProgressWindow.h"
#include "imaging/codecs/jpeg/JpegLayout.h"
#include "imaging/io/blocks/IptcInfo.h"
#include "imaging/io/blocks/MarkerList.h"
#include "imaging/io/icc/IccProfile.h"
#include "imaging/io/metadata/ExifBlock.h"
#include "imaging/io/tiff/IfdWriter.h"
#include "suite/metadata/ClearMetadata.h"
#include "suite/metadata/Fields.h"
#include "suite/metadata/ImageRecord.h"
#include "suite/metadata/MetadataEdit.h"
#include "tests/editor/MainFormFixture.h"

namespace {

void Describe(TIOParams& params)
{
    params.EXIF_HasEXIFData = true;
    params.EXIF_Make = "Secret Maker";
    params.EXIF_GPSVersionID = "2.2.0.0";
    params.EXIF_GPSLatitudeRef = "N";
    params.EXIF_GPSLatitudeDegrees = 48;
    params.UpdateEXIFThumbnail(32, 32, rfTriangle, true);
    params.IPTC_Info->AddStringItem(2, 120, "Secret caption");
    params.SetXMP_Info("<x:xmpmeta xmlns:x=\"adobe:ns:meta/\">" + QByteArray("Secret ").repeated(12000)
        + "</x:xmpmeta>"); // in several segments
    params.JPEG_Quality = 92;
}

struct Metadata : TMainFormTest
{
    Metadata() { Messages.Answer = "Clear"; }

    QString PartsOf(const QString& name) const
    {
        const TImageRecord record(Folder.Path(name));
        const TIOParams& params = record.Params();
        return QString(params.EXIF_Make.isEmpty() ? "" : "E")
            + (params.EXIF_Bitmap && !params.EXIF_Bitmap->IsEmpty() ? "T" : "")
            + (params.EXIF_GPSLatitudeDegrees == 48 ? "G" : "") + (params.IPTC_Info->Count() > 0 ? "I" : "")
            + (Folder.Read(name).contains("Secret Secret") ? "X" : "");
    }

    void Mark(const char* command)
    {
        Run(command);
        ASSERT_TRUE(WaitFor([] { return !QuietWorkRunning(); }));
    }
};

TEST_F(Metadata, ClearingTakesOutItsPartAndNothingElseForGood)
{
    const std::pair<const char*, QString> cases[] = { { "Exif1", "IX" }, { "ExifThumbnail1", "EGIX" },
        { "EXIFGPS1", "ETIX" }, { "IPTC1", "ETGX" }, { "XMP1", "ETGI" }, { "ClearBoth1", "X" }, { "ClearAll1", "" } };
    Frame.NewDocument();
    Run("UpdateExifThumbnail1"); // off
    for (const auto& [command, left] : cases) {
        SCOPED_TRACE(command);
        Frame.OpenImageFile(Write("a.JPG", NoisyPicture(64, 48), Describe));
        ASSERT_EQ(PartsOf("a.JPG"), "ETGIX");
        const QImage pixels(Folder.Path("a.JPG"));
        Run("Negative1");
        Run("Sepia1");
        Run("Undo1");
        Run(command);
        EXPECT_EQ(PartsOf("a.JPG"), left);
        EXPECT_EQ(QImage(Folder.Path("a.JPG")), pixels);
        EXPECT_TRUE(Document().HasUnsavedWork() && Document().Proc().CanRedo());
        SaveAs("b.jpg");
        EXPECT_EQ(PartsOf("b.jpg"), left);
    }
    EXPECT_EQ(Document().IO().Params().JPEG_Quality, 92);
    EXPECT_EQ(Messages.Texts.size(), std::ssize(cases));

    Frame.OpenImageFile(Write("a.jpg", NoisyPicture(64, 48), Describe));
    Messages.Answer = "Cancel";
    Run("ClearAll1");
    EXPECT_EQ(PartsOf("a.jpg"), "ETGIX");
}

TEST_F(Metadata, OrientationAndColorsBelongToThePicture)
{
    for (const char* command : { "Exif1", "ClearBoth1", "ClearAll1" }) {
        Frame.OpenImageFile(Write("a.jpg", NoisyPicture(64, 48), [](TIOParams& params) {
            Describe(params);
            params.SetOrientation(6);
            params.InputICCProfile().Assign_AdobeRGB1998();
        }));
        Run(command);
        SaveAs("b.jpg");
        for (const char* name : { "a.jpg", "b.jpg" }) {
            const TImageRecord record(Folder.Path(name));
            EXPECT_EQ(record.Params().InputICCProfile().Description(), "Adobe RGB (1998)") << command << name;
            const bool isTurned = record.Params().Height == 64; // without EXIF data it is saved upright
            EXPECT_EQ(record.Params().EXIF_Orientation, isTurned ? 0 : 6) << command << name;
        }
    }
}

TEST_F(Metadata, AThumbnailGoesInAnyFormAndWithTheMakersPreview)
{
    Folder.WritePicture("preview.jpg", { 40, 30 });
    const QByteArray preview = Folder.Read("preview.jpg"), pixels(4 * 4 * 3, 'p');
    Frame.OpenImageFile(Write("a.jpg", NoisyPicture(64, 48), [&](TIOParams& params) {
        TIETIFFIFDWriter page, thumbnail;
        page.WriteString(315, "An artist");
        page.WriteSubIFD(34665).WriteArrayOfByte(37500, ttUndefined, "A maker's note" + preview + "its end");
        constexpr std::pair<int, int> YCbCr[] = { { 256, 4 }, { 257, 4 }, { 259, 1 }, { 262, 6 }, { 277, 3 } };
        for (const auto& [tag, value] : YCbCr)
            thumbnail.WriteSingleShort(tag, value);
        thumbnail.WriteSingleLong(279, uint32_t(pixels.size()));
        thumbnail.WriteLinkedData(273, pixels);
        const auto next = uint32_t(8 + page.Layout(8).size());
        const QByteArray block = QByteArray("II*\0\10\0\0\0", 8) + page.Layout(8, next) + thumbnail.Layout(next);
        ASSERT_TRUE(IELoadEXIFFromBuffer(block, params, false));
        params.EXIF_HasEXIFData = true;
        const QByteArray resource = QByteArray("8BIM\4\x0C\0\0", 8) + QByteArray(2, '\0');
        params.JPEG_MarkerList->AddMarker(0xED,
            QByteArray("Photoshop 3.0\0", 14) + resource + char(preview.size() >> 8) + char(preview.size()) + preview);
    }));
    ASSERT_TRUE(Folder.Read("a.jpg").contains(preview) && Folder.Read("a.jpg").contains(pixels));
    Run("ExifThumbnail1");
    const QByteArray cleared = Folder.Read("a.jpg");
    EXPECT_FALSE(cleared.contains(preview.right(100)) || cleared.contains(pixels));
    EXPECT_TRUE(cleared.contains("An artist") && cleared.contains("A maker's note") && cleared.contains("its end"));
}

TEST_F(Metadata, AllIncludesThatOfAPreviewBehindThePicture)
{
    Write("one.jpg", NoisyPicture(64, 48), Describe);
    const QByteArray one = Folder.Read("one.jpg");
    Frame.OpenImageFile(Folder.Write("two.jpg", one + one + "Secret time and place of a phone"));
    Run("ClearAll1");
    EXPECT_FALSE(Folder.Read("two.jpg").contains("Secret"));
    EXPECT_EQ(QImage::fromData(Folder.Read("two.jpg").right(one.size())), QImage::fromData(one));
    EXPECT_EQ(Document().IO().Params().EXIF_Make, ""); // else the next save would bring it back
    EXPECT_TRUE(Document().FindFile());
}

TEST_F(Metadata, ThePlaceGoesFromWhatStandsBehindThePictureToo)
{
    Write("one.jpg", NoisyPicture(64, 48), Describe);
    const QByteArray one = Folder.Read("one.jpg");
    const QByteArray film = QByteArray("\0\0\0\x0C"
                                       "ftypmp42\0\0\0\x1E\xA9xyz\0\x12\0\0+48.1372+011.5755/",
                                42)
        + "<x:xmpmeta xmlns:x='adobe:ns:meta/'><rdf:RDF xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'>"
          "<rdf:Description xmlns:exif='http://ns.adobe.com/exif/1.0/' exif:GPSLatitude='48,8.232N'/></rdf:RDF>"
          "</x:xmpmeta>its sound";
    Frame.OpenImageFile(Folder.Write("two.jpg", one + one + film));
    Run("EXIFGPS1");
    const QByteArray cleared = Folder.Read("two.jpg");
    EXPECT_EQ(PartsOf("two.jpg"), "ETIX");
    Folder.Write("second.jpg", cleared.last(one.size() + film.size()));
    EXPECT_EQ(PartsOf("second.jpg"), "ETIX");
    EXPECT_FALSE(cleared.contains("48.1372") || cleared.contains("48,8.232"));
    EXPECT_TRUE(cleared.endsWith("its sound"));
}

TEST_F(Metadata, StrayBytesGoWithTheirSegment)
{
    Folder.WritePicture("plain.jpg");
    const QByteArray plain = Folder.Read("plain.jpg");
    Frame.OpenImageFile(
        Folder.Write("a.jpg", plain.left(2) + IEMakeJpegSegment(0xFE, "note") + "stray" + plain.mid(2)));
    Run("ClearAll1");
    EXPECT_EQ(Folder.Read("a.jpg"), plain);
}

TEST_F(Metadata, OtherFilesStayAndAFailureLeavesTheRecord)
{
    Frame.OpenImageFile(Write("a.jif", NoisyPicture(64, 48), Describe));
    const QByteArray before = Folder.Read("a.jif");
    Run("ClearAll1");
    Mark("N5Excellent1");
    EXPECT_EQ(Folder.Read("a.jif"), before);
    EXPECT_EQ(Messages.Texts, QStringList());

    Frame.OpenImageFile(Write("a.jpg", NoisyPicture(64, 48), Describe));
    QFile::remove(Folder.Path("a.jpg"));
    Run("ClearAll1");
    EXPECT_TRUE(WaitFor([this] { return Messages.Texts.size() == 2; }));
    EXPECT_EQ(Document().IO().Params().EXIF_Make, "Secret Maker");
}

TEST_F(Metadata, OnlyAThumbnailThatIsThereIsReplaced)
{
    Frame.OpenImageFile(Folder.WritePicture("plain.jpg", { 400, 100 }));
    Run("ReplaceEXIFThumbnail1");
    EXPECT_EQ(Messages.Texts, QStringList("Cannot replace thumbnail, image has no EXIF thumbnail."));
    Frame.OpenImageFile(Write("a.jpg", NoisyPicture(64, 48), Describe));
    WillChoose("plain.jpg", "OpenZidarUdDialog");
    Run("ReplaceEXIFThumbnail1");
    const TImageRecord record(Folder.Path("a.jpg"));
    EXPECT_EQ(QSize(record.Params().EXIF_Bitmap->Width(), record.Params().EXIF_Bitmap->Height()), QSize(160, 40));
    EXPECT_EQ(PartsOf("a.jpg"), "ETGIX");

    Run("Negative1");
    for (const int height : { 40, 120 }) { // of the thumbnail: as it was chosen, and of the picture
        Run("UpdateExifThumbnail1");
        SaveAs("b.jpg");
        EXPECT_EQ(TImageRecord(Folder.Path("b.jpg")).Params().EXIF_Bitmap->Height(), height);
    }
}

TEST_F(Metadata, APhotoThatGetsTheNameWhileAQuestionStandsIsLeftAlone)
{
    TOthers others;
    Folder.WritePicture("plain.jpg", { 400, 100 });
    const QString path = Folder.Path("a.jpg"), moved = Folder.Path("moved.jpg");
    for (const char* command : { "ClearAll1", "ReplaceEXIFThumbnail1" }) {
        QFile::remove(moved);
        Frame.OpenImageFile(Write("a.jpg", NoisyPicture(64, 48), Describe));
        const QString next = Write("next.jpg", NoisyPicture(48, 64), Describe);
        const QByteArray own = Folder.Read("a.jpg"), other = Folder.Read("next.jpg");
        others.Act = [&] {
            ASSERT_TRUE(QFile::rename(path, moved) && QFile::rename(next, path));
            MovedFiles().Tell({ { path, moved } });
        };
        if (command == QByteArray("ReplaceEXIFThumbnail1"))
            WillChoose("plain.jpg", "OpenZidarUdDialog");
        Run(command);
        EXPECT_TRUE(Folder.Read("a.jpg") == other) << command;
        EXPECT_TRUE(QFile::exists(moved) && Folder.Read("moved.jpg") != own) << command;
    }
}

TEST_F(Metadata, WhatOthersRepeatAsTextsInPngFilesGoesToo)
{
    const QStringList keys = { "exif:GPSLatitude", "exif:Make", "Raw profile type iptc", "Title" };
    const std::pair<TMetadataPart, QStringList> cases[] = { { mpGPS, keys.sliced(1) }, { mpEXIF, keys.sliced(2) },
        { mpIPTC, { keys[0], keys[1], keys[3] } }, { mpXMP, keys } };
    for (const auto& [part, left] : cases) {
        TIOParams params;
        params.PNG_TextKeys = params.PNG_TextValues = keys;
        ClearMetadata(params, part);
        EXPECT_EQ(params.PNG_TextKeys, left) << part;
        EXPECT_EQ(params.PNG_TextValues, left) << part;
    }
}

TEST_F(Metadata, MarksGoIntoTheFileAndSurviveTheNextSave)
{
    for (const QString& path : { Folder.WritePicture("plain.jpg"), Write("a.jpg", NoisyPicture(64, 48), Describe) }) {
        Frame.OpenImageFile(path);
        Mark("N4Good1");
        Mark("Work1");
        EXPECT_FALSE(Document().HasUnsavedWork());
        SaveAs("b.jpg");
        for (const QString& marked : { path, Folder.Path("b.jpg") }) {
            const TImageRecord record(marked);
            EXPECT_EQ(record.Params().EXIF_XPRating, 4);
            EXPECT_EQ(record.Params().EXIF_UserComment, "Work");
        }
        Mark("Unrated1");
        Mark("Uncolored1");
        SaveAs("c.jpg");
        const TImageRecord record(Folder.Path("c.jpg"));
        EXPECT_EQ(record.Params().EXIF_XPRating, -1);
        EXPECT_EQ(record.Params().EXIF_UserComment, "");
    }
}

TEST_F(Metadata, WhatOthersHaveWrittenSinceSurvivesASave)
{
    const QString path = Write("a.jpg", NoisyPicture(64, 48), Describe);
    Frame.OpenImageFile(path);
    ASSERT_EQ(WriteMetadata(path, { { "Artist", "me" }, { "City", "Rome" }, { "XP Rating", "3" } }), "");
    Run("Negative1");
    SaveAs("a.jpg");
    for (const char* saved : { "a.jpg", "b.jpg" }) {
        const TImageRecord record(Folder.Path(saved));
        EXPECT_EQ(record.Params().EXIF_Artist, "me");
        EXPECT_EQ(record.Params().EXIF_XPRating, 3);
        EXPECT_EQ(FieldOf("City").Cell(record.Params()), "Rome");
        EXPECT_EQ(PartsOf(saved), "ETGIX");
        SaveAs("b.jpg");
    }
}

TEST_F(Metadata, WhatOthersHaveWrittenSinceSurvivesASaveInOtherFormatsToo)
{
    for (const char* name : { "a.png", "a.tif" }) {
        SCOPED_TRACE(name);
        Frame.OpenImageFile(Write(name, NoisyPicture(64, 48), [](TIOParams&) {}));
        Write(name, NoisyPicture(64, 48), [](TIOParams& params) {
            Describe(params);
            params.EXIF_XPRating = 3;
        });
        Run("Negative1");
        SaveAs(name);
        EXPECT_EQ(Messages.Texts.join('\n').toStdString(), "");
        const TImageRecord record(Folder.Path(name));
        EXPECT_EQ(record.Params().EXIF_Make, "Secret Maker");
        EXPECT_EQ(record.Params().EXIF_XPRating, 3);
    }
}

TEST_F(Metadata, AFileThatHoldsAnotherPictureNowIsLeftAlone)
{
    Frame.OpenImageFile(Write("a.jpg", NoisyPicture(64, 48), Describe));
    Write("a.jpg", NoisyPicture(48, 64), Describe);
    const QByteArray other = Folder.Read("a.jpg");
    for (const char* command : { "ClearAll1", "N4Good1", "FileSaveAsItem" }) {
        Messages.Texts.clear();
        WillChoose("");
        Mark(command);
        EXPECT_TRUE(Messages.Texts.value(0).startsWith("This file has changed")) << command;
    }
    EXPECT_EQ(Folder.Read("a.jpg"), other);
    WillChoose("b.jpg");
    Mark("N4Good1");
    EXPECT_EQ(TImageRecord(Folder.Path("b.jpg")).Params().EXIF_XPRating, 4);
    EXPECT_EQ(Folder.Read("a.jpg"), other);
}

} // namespace
