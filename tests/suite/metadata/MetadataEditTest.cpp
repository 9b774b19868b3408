#include "suite/metadata/MetadataEdit.h"

#include "imaging/io/blocks/IptcInfo.h"
#include "imaging/io/blocks/MarkerList.h"
#include "imaging/io/hub/IO.h"
#include "imaging/io/metadata/XmpPacket.h"
#include "imaging/io/params/IptcFields.h"
#include "imaging/io/tiff/IfdWriter.h"
#include "imaging/io/tiff/TagsHandler.h"
#include "suite/metadata/Fields.h"
#include "suite/metadata/ImageRecord.h"
#include "suite/metadata/Topics.h"

#include <QImage>

#include "tests/controls/files/Fixture.h"

namespace {

std::string Cell(const QString& path, const char* label)
{
    return FieldOf(label).Cell(TImageRecord(path).Params()).toStdString();
}

} // namespace

TEST(MetadataEdit, WritesWhatWasEditedAndNothingElse)
{
    const TTestFolder folder;
    const QString path = folder.WritePicture("a.jpg");
    const auto picture = [&] { return folder.Read("a.jpg").mid(folder.Read("a.jpg").indexOf("\xFF\xDB")); };
    const QByteArray before = picture();
    {
        const TImageRecord record(path);
        record.Params().IPTC_Info->AddStringItem(2, 105, "Headline");
        ASSERT_TRUE(record.IO().InjectJpegIPTC(path));
    }
    ASSERT_EQ(WriteMetadata(path,
                  { { "Artist", "Zoë" }, { "XP Rating", "4" }, { "XP Title", "Title" }, { "User Comment", "日本" },
                      { "Keywords", "a; b;;c" }, { "Caption/Abstract", "one; two" } }),
        "");
    ASSERT_EQ(WriteMetadata(path, { { "XP Rating", "" }, { "XP Title", "" } }), "");
    EXPECT_EQ(picture(), before);
    EXPECT_EQ(Cell(path, "Artist"), "Zoë");
    EXPECT_EQ(Cell(path, "User Comment"), "日本");
    EXPECT_EQ(Cell(path, "XP Rating"), "4");
    EXPECT_EQ(Cell(path, "XP Title"), "");
    const TImageRecord record(path);
    EXPECT_EQ(ReadIPTCFields(*record.Params().IPTC_Info, 2, 25), QStringList({ "a", "b", "c" }));
    EXPECT_EQ(ReadIPTCFields(*record.Params().IPTC_Info, 2, 120), QStringList("one; two"));
    EXPECT_EQ(IPTC_Photoshop(record.Params(), 105), "Headline");
}

TEST(MetadataEdit, ACaptionIsTheSameInEXIFAndIPTC)
{
    const TTestFolder folder;
    const QString path = folder.WritePicture("a.jpg");
    const auto captions = [&] { return Cell(path, "Image Description") + '|' + Cell(path, "Caption/Abstract"); };
    ASSERT_EQ(WriteMetadata(path, { { "Image Description", "Harbour" }, { "Caption/Abstract", "Harbour" } }), "");
    ASSERT_EQ(WriteMetadata(path, { { "Image Description", "Quay" } }), "");
    EXPECT_EQ(captions(), "Quay|Quay");
    ASSERT_EQ(WriteMetadata(path, { { "Caption/Abstract", "Pier" } }), "");
    EXPECT_EQ(captions(), "Pier|Pier");
    ASSERT_EQ(WriteMetadata(path, { { "Image Description", "NIKON" }, { "Caption/Abstract", "Sea" } }), "");
    ASSERT_EQ(WriteMetadata(path, { { "Image Description", "Boat" } }), "");
    EXPECT_EQ(captions(), "Boat|Sea"); // nobody loses another text
}

TEST(MetadataEdit, WhatOnlyXmpTellsIsClearedToo)
{
    const TTestFolder folder;
    const QString path = folder.WritePicture("a.jpg");
    TZidarUdIO io;
    ASSERT_TRUE(io.LoadFromFile(path));
    io.Params().SetXMP_Info("<x:xmpmeta xmlns:x='adobe:ns:meta/'><rdf:RDF "
                            "xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'><rdf:Description rdf:about='' "
                            "xmlns:photoshop='http://ns.adobe.com/photoshop/1.0/' photoshop:City='Rome' "
                            "xmlns:exif='http://ns.adobe.com/exif/1.0/' exif:UserComment='Hotel' "
                            "photoshop:Country='Italy'><dc:subject xmlns:dc='http://purl.org/dc/elements/1.1/'>"
                            "<rdf:Bag><rdf:li>Anna</rdf:li></rdf:Bag></dc:subject></rdf:Description></rdf:RDF>"
                            "</x:xmpmeta>");
    ASSERT_TRUE(io.SaveToFile(path, ioJPEG) && folder.Read("a.jpg").contains("Rome"));
    ASSERT_EQ(WriteMetadata(path, { { "Keywords", "boat" } }), "");
    ASSERT_TRUE(folder.Read("a.jpg").contains("Anna"));
    ASSERT_EQ(
        WriteMetadata(path, { { "City", "" }, { "Keywords", "" }, { "User Comment", "" }, { "Artist", "me" } }), "");
    for (const char* text : { "Rome", "Hotel", "boat", "Anna" })
        EXPECT_FALSE(folder.Read("a.jpg").contains(text)) << text;
    EXPECT_TRUE(folder.Read("a.jpg").contains("Italy"));
    EXPECT_EQ(Cell(path, "Artist"), "me");
}

TEST(MetadataEdit, AListIsReplacedWhereverThePhotoTellsIt)
{
    const TTestFolder folder;
    const QString path = folder.WritePicture("a.jpg");
    ASSERT_EQ(WriteMetadata(path, { { "Keywords", "Anna" }, { "XP Keywords", "Bob; Zoe" }, { "Artist", "Pia" } }), "");
    TZidarUdIO io;
    ASSERT_TRUE(io.LoadFromFile(path));
    io.Params().SetXMP_Info(R"(<x:xmpmeta xmlns:x="adobe:ns:meta/"><rdf:RDF
        xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#" xmlns:dc="http://purl.org/dc/elements/1.1/">
        <rdf:Description rdf:about="" xmlns:lr="http://ns.adobe.com/lightroom/1.0/" xmlns:pdf="http://ns.adobe.com/pdf/1.3/"
            xmlns:acdsee="http://ns.acdsee.com/iptc/1.0/" pdf:Keywords="Eve, Zoe">
        <acdsee:categories>&lt;Category Assigned="0">People&lt;Category Assigned="1">Fay&lt;/Category>&lt;Category
            Assigned="1">Zoe&lt;/Category>&lt;/Category></acdsee:categories>
        <dc:subject><rdf:Bag><rdf:li>Carl</rdf:li><rdf:li>Zoe</rdf:li></rdf:Bag></dc:subject>
        <lr:hierarchicalSubject><rdf:Bag><rdf:li>People|Dora</rdf:li><rdf:li>People|Zoe</rdf:li></rdf:Bag></lr:hierarchicalSubject>
        <dc:creator><rdf:Seq><rdf:li>Max</rdf:li></rdf:Seq></dc:creator></rdf:Description></rdf:RDF></x:xmpmeta>)");
    ASSERT_TRUE(io.SaveToFile(path, ioJPEG));
    const TMetadataEdit edit = { { "Keywords", "Zoe; boat" }, { "By-line", "Ann" } };
    for (int i = 0; i < 2; ++i) {
        ASSERT_EQ(WriteMetadata({ path, {} }, edit, TOtherItems::Go), "");
        EXPECT_EQ(Cell(path, "Keywords") + '|' + Cell(path, "XP Keywords"), "Zoe; boat|Zoe;boat");
        EXPECT_EQ(Cell(path, "By-line") + '|' + Cell(path, "Artist"), "Ann|Ann");
        const TXmpPacket packet(TImageRecord(path).Params().XMP_Info);
        EXPECT_EQ(packet.Texts({ Xmp::DublinCore, "subject" }), QStringList({ "Zoe", "boat" }));
        EXPECT_EQ(packet.Texts({ Xmp::Lightroom, "hierarchicalSubject" }), QStringList({ "People|Zoe", "boat" }));
        EXPECT_EQ(packet.Texts({ Xmp::DublinCore, "creator" }), QStringList("Ann"));
        const QByteArray file = folder.Read("a.jpg");
        EXPECT_FALSE(file.contains("Eve") || file.contains("Fay"));
        EXPECT_TRUE(file.contains("\"Zoe\"") && file.contains("Zoe&lt;/Category"));
    }
}

TEST(MetadataEdit, ATopicGoesWithAllThatTellsOfItAndNothingElse)
{
    const TTestFolder folder;
    const QString path = folder.WritePicture("a.jpg");
    TZidarUdIO io;
    ASSERT_TRUE(io.LoadFromFile(path));
    io.Params().SetXMP_Info(R"(<x:xmpmeta xmlns:x="adobe:ns:meta/"><rdf:RDF
        xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#"><rdf:Description rdf:about="" dji:GpsLatitude="48.137" dji:Longitude="11.575"
        xmlns:dji="http://www.dji.com/drone-dji/1.0/" xmlns:core="http://iptc.org/std/Iptc4xmpCore/1.0/xmlns/"
        xmlns:acdsee="http://ns.acdsee.com/iptc/1.0/" xmlns:ext="http://iptc.org/std/Iptc4xmpExt/2008-02-29/"
        xmlns:pdf="http://ns.adobe.com/pdf/1.3/" xmlns:crs="http://ns.adobe.com/camera-raw-settings/1.0/"
        core:Location="Rose Street" acdsee:keywords="Zoe" ext:Event="Party" pdf:Author="Pia" pdf:Creator="Scanner"
        crs:Copyright="Preset">
        <ext:PersonInImage><rdf:Bag><rdf:li>Anna</rdf:li></rdf:Bag></ext:PersonInImage>
        <ext:LocationShown><rdf:Bag><rdf:li ext:Sublocation="Our House"/></rdf:Bag></ext:LocationShown>
        <mwg:Regions xmlns:mwg="http://www.metadataworkinggroup.com/schemas/regions/"><rdf:Bag>
        <rdf:li mwg:Name="Bob" mwg:Type="Face"/><rdf:li mwg:Type="Focus"/></rdf:Bag></mwg:Regions>
        <core:CreatorContactInfo core:CiAdrExtadr="Author's Lane"/>
        <cc:license xmlns:cc="http://creativecommons.org/ns#" rdf:resource="by-nc"/>
        <aux:OwnerName xmlns:aux="http://ns.adobe.com/exif/1.0/aux/">Owner in XMP</aux:OwnerName>
        </rdf:Description></rdf:RDF></x:xmpmeta>)");
    io.Params().IPTC_Info->AddStringItem(2, 92, "Rose Street");
    io.Params().IPTC_Info->AddStringItem(2, 118, "Agent");
    io.Params().JPEG_MarkerList->AddMarker(0xFE, "by hand");
    io.Params().EXIF_HasEXIFData = true;
    io.Params().EXIF_CameraOwnerName = "Owner in EXIF";
    for (const auto& [tag, type, text] : { std::tuple(0xA436, ttAscii, "Title in EXIF 3"),
             { 0xA437, ttUtf8, "Photographer" }, { 0xA438, ttAscii, "Retoucher" } })
        io.Params().EXIF_Entries.push_back({ TIEExifEntry::Exif, uint16_t(tag), type, text });
    ASSERT_TRUE(io.SaveToFile(path, ioJPEG));
    const QByteArray before = folder.Read("a.jpg");
    constexpr const char* Texts[] = { "by hand", "Party", "Title in EXIF 3", "Anna", "Bob", "Photographer", "Retoucher",
        "Zoe", "Rose Street", "Our House", "Pia", "Author's Lane", "by-nc", "Agent", "Owner in XMP", "Owner in EXIF",
        "48.137", "11.575", "Scanner", "Preset", "Focus" };
    const auto goneWith = [&](TMetadataEdit edit) {
        folder.Write("a.jpg", before);
        EXPECT_EQ(WriteMetadata(path, edit), "");
        QByteArrayList gone;
        for (const char* text : Texts)
            if (!folder.Read("a.jpg").contains(text))
                gone += text;
        return gone.join(", ").toStdString();
    };
    EXPECT_EQ(goneWith({ { "City", "" }, { "Keywords", "" }, { "Copyright", "" } }), "");
    const char* const expected[] = { "by hand, Party, Title in EXIF 3", "Zoe",
        "Anna, Bob, Photographer, Retoucher, Author's Lane, Agent, Owner in XMP, Owner in EXIF",
        "Rose Street, Our House", "Pia", "by-nc" };
    for (size_t i = 0; const TTopic& topic : Topics())
        EXPECT_EQ(goneWith({ { topic.Name, "" } }), expected[i++]);
    EXPECT_EQ(goneWith({ { "Author", "" }, { "Artist", "Ann" } }), "Pia") << "the new author is another one";
    EXPECT_EQ(goneWith({ { "Author", "" }, { "Artist", "Pia" } }), "");
    TMetadataEdit position;
    for (const QString& label : PositionLabels())
        position[label] = QString();
    EXPECT_EQ(goneWith(position), "48.137, 11.575");
}

TEST(MetadataEdit, APositionIsWholeOrNotWritten)
{
    const TTestFolder folder;
    const QString path = folder.WritePicture("a.jpg");
    const QByteArray before = folder.Read("a.jpg");
    const auto position = [](const QString& texts) {
        TMetadataEdit edit;
        for (int i = 0; const QString& text : texts.split(','))
            edit[PositionLabels()[i++]] = text;
        return edit;
    };
    EXPECT_NE(WriteMetadata(path, position("2.2.0.0,N,48,x,,E,2,17,")), "");
    EXPECT_NE(WriteMetadata(path, { { "Artist", "A" }, { "XP Rating", "good" } }), "");
    EXPECT_EQ(WriteMetadata(path, position("2.2.0.0,N,48,,,E,2,17,")), "");
    EXPECT_EQ(folder.Read("a.jpg"), before);
    {
        const TImageRecord record(path);
        record.Params().EXIF_HasEXIFData = true;
        record.Params().EXIF_GPSVersionID = "2.2.0.0";
        record.Params().EXIF_GPSAltitudeRef = "0";
        record.Params().EXIF_GPSAltitude = 1200;
        constexpr int City = 0x6D;
        TIETIFFIFDWriter note;
        note.WriteArrayOfByte(City, ttUndefined, "Ulm");
        ASSERT_TRUE(record.Params().EXIF_MakerNote->ReadFromBuffer(
            QByteArray("Panasonic\0\0\0", 12) + note.Layout(0), 0, true));
        ASSERT_TRUE(record.IO().InjectJpegEXIF(path));
    }
    ASSERT_EQ(Cell(path, "GPS Altitude"), "1200 m.");
    ASSERT_TRUE(folder.Read("a.jpg").contains("Ulm"));
    EXPECT_EQ(WriteMetadata(path, position("2.2.0.0,s,48,51,,E,2,17,40.2")), "");
    EXPECT_EQ(Cell(path, "GPS Latitude,Longitude"), "48 51 0S,2 17 40.2E");
    EXPECT_EQ(Cell(path, "GPS Altitude Ref"), ""); // it was the old place's
    EXPECT_FALSE(folder.Read("a.jpg").contains("Ulm"));
    EXPECT_EQ(WriteMetadata(path, position("2.2.0.0,s,۴۸,51,,E,2,17,۴۱٫۵")), "");
    EXPECT_EQ(Cell(path, "GPS Latitude,Longitude"), "48 51 0S,2 17 41.5E");
    EXPECT_NE(WriteMetadata(folder.WritePicture("b.png"), { { "Artist", "A" } }), "");

    folder.WritePicture("plain.jpg", { 8, 8 });
    const QByteArray placed = folder.Read("a.jpg"), plain = folder.Read("plain.jpg");
    EXPECT_EQ(WriteMetadata(path, { { "GPS Latitude Degrees", "" }, { "City", "Rome" } }), "");
    EXPECT_EQ(Cell(path, "GPS Latitude,Longitude"), "48 51 0S,2 17 41.5E");
    folder.Write("a.jpg", placed + placed); // as a phone's second picture
    EXPECT_EQ(WriteMetadata(path, position("2.2.0.0,,,,,,,,")), "");
    const QByteArray cleared = folder.Read("a.jpg");
    for (const char* name : { "first.jpg", "second.jpg" }) {
        folder.Write(name, name[0] == 'f' ? cleared : cleared.last(placed.size()));
        EXPECT_EQ(Cell(folder.Path(name), "GPS Version ID"), "") << name;
        EXPECT_EQ(QImage(folder.Path(name)), QImage::fromData(placed)) << name;
    }
    EXPECT_EQ(WriteMetadata(folder.Path("plain.jpg"), position(",,,,,,,,")), "");
    EXPECT_EQ(folder.Read("plain.jpg"), plain);
}

TEST(MetadataEdit, EachTextThatItsFieldCannotHoldIsNamedAndNothingIsWritten)
{
    const TTestFolder folder;
    const QString path = folder.WritePicture("a.jpg");
    const QByteArray before = folder.Read("a.jpg");
    const char date[] = "Date Created (CCYYMMDD)", time[] = "Time Created (HHMMSS±HHMM)";
    const QString keywords = QString(64, 'k') + "; " + QString(33, u'é');
    const TMetadataEdit bad = { { "XP Rating", "good" }, { "GPS Latitude Ref", "X" }, { date, "yesterday" },
        { time, "14:30" }, { "Keywords", keywords }, { "City", "Rome" } };
    const QStringList problems = ProblemsOf(bad);
    EXPECT_EQ(problems.size(), 5) << problems.join('\n').toStdString();
    EXPECT_TRUE(problems.join(u' ').contains("Keywords must be at most 64 letters long"));
    EXPECT_EQ(WriteMetadata(path, bad), problems.join('\n'));
    EXPECT_EQ(folder.Read("a.jpg"), before);
    for (const char* day : { "20260230", "2026-07-15", "202607", "20261301" })
        EXPECT_EQ(ProblemsOf({ { date, day } }).size(), 1) << day;
    for (const char* day : { "20240229", "20260700", "19000000", " 20261231 ", "" })
        EXPECT_EQ(ProblemsOf({ { date, day } }), QStringList()) << day;
    EXPECT_EQ(
        ProblemsOf({ { time, "143000-0330" }, { "Urgency", "5" }, { "Keywords", QString(64, 'k') } }), QStringList());
}

TEST(MetadataEdit, ANewThumbnailIs160Wide)
{
    const TTestFolder folder;
    const QString path = folder.WritePicture("a.jpg", { 800, 600 });
    ASSERT_EQ(WriteNewExifThumbnail({ path, {} }), "");
    const TImageRecord record(path);
    ASSERT_TRUE(record.Params().EXIF_Bitmap);
    EXPECT_EQ(record.Params().EXIF_Bitmap->ToQImage().size(), QSize(160, 120));
}
