// What a person has cut out of a photo is nowhere in the saved file, and what the file says of the picture is true of
// it.
#include "imaging/bitmap/Bitmap.h"
#include "imaging/codecs/jpeg/JpegLossless.h"
#include "imaging/io/annotations/ImagingAnnot.h"
#include "imaging/io/blocks/MarkerList.h"
#include "imaging/io/dicom/DicomTags.h"
#include "imaging/io/hub/IO.h"
#include "imaging/io/metadata/ExifBlock.h"
#include "imaging/io/multiframe/MultiFrameIO.h"
#include "imaging/io/params/ExifValues.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/tiff/IfdWriter.h"
#include "imaging/io/tiff/TagsHandler.h"
#include "imaging/processing/engine/Proc.h"
#include "imaging/view/View.h"
#include "platform/ByteReader.h"
#include "platform/Streams.h"

#include <QBuffer>
#include <QImage>
#include <QTemporaryDir>

#include <gtest/gtest.h>

namespace {

constexpr QSize PhotoSize(320, 240);
constexpr QRect Secret(200, 100, 80, 80); // pure red, on a photo without any

QImage Photo(QSize size)
{
    QImage photo(PhotoSize, QImage::Format_RGB32);
    for (int y = 0; y < photo.height(); ++y)
        for (int x = 0; x < photo.width(); ++x)
            photo.setPixel(x, y, Secret.contains(x, y) ? qRgb(255, 0, 0) : qRgb(20, 60 + x / 4, 90 + y / 4));
    return photo.scaled(size);
}

QByteArray Jpeg(QSize size)
{
    QBuffer file;
    file.open(QIODevice::WriteOnly);
    Photo(size).save(&file, "JPG", 95);
    return file.data();
}

bool ShowsSecret(const QImage& image)
{
    for (int y = 0; y < image.height(); ++y)
        for (int x = 0; x < image.width(); ++x)
            if (const QRgb color = image.pixel(x, y); qRed(color) > 180 && qGreen(color) < 90 && qBlue(color) < 90)
                return true;
    return false;
}

QByteArray Digits(const QByteArray& bytes, qsizetype at)
{
    qsizetype end = at;
    while (end < bytes.size() && (std::isalnum(uint8_t(bytes[end])) || strchr("+/=\r\n", bytes[end])))
        ++end;
    return bytes.mid(at, end - at);
}

// JPEG streams anywhere, also as base64 and in hexadecimal digits, and rows of plain pixels.
int SecretsIn(const QByteArray& bytes)
{
    int secrets = 0;
    for (qsizetype at = 0; (at = bytes.indexOf("\xD8\xFF", at)) > 0; ++at)
        secrets += ShowsSecret(QImage::fromData('\xFF' + bytes.mid(at), "JPG"));
    for (qsizetype at = 0; (at = bytes.indexOf("/9j/", at)) >= 0; ++at)
        secrets += ShowsSecret(QImage::fromData(QByteArray::fromBase64(Digits(bytes, at)), "JPG"));
    for (qsizetype at = 0; (at = bytes.indexOf("ffd8ff", at)) >= 0; ++at)
        secrets += ShowsSecret(QImage::fromData(QByteArray::fromHex(Digits(bytes, at)), "JPG"));
    return secrets + int(bytes.count(QByteArray("\xFF\0\0\xFF\0\0\xFF\0\0\xFF\0\0\xFF\0\0\xFF\0\0\xFF", 19)));
}

QByteArray Resource(uint16_t id, QByteArray data)
{
    QByteArray resource = "8BIM";
    IEAppendBE(resource, id);
    IEAppendBE(resource, uint16_t(0)); // no name
    IEAppendBE(resource, uint32_t(data.size()));
    data.append(data.size() % 2, '\0');
    return resource + data;
}

QByteArray Resources()
{
    return Resource(1036, QByteArray(28, '\1') + Jpeg({ 120, 90 })) + Resource(1035, "http://here.example")
        + Resource(1050, "slices at their places") + Resource(2000, "a path in shares") + Resource(4711, "who knows");
}

class TrueFiles : public testing::Test
{
protected:
    QTemporaryDir Folder;

    // Every place where a picture can hide, and beside each something that is no picture.
    void Fill(TIOParams& params)
    {
        TIETIFFIFDWriter page;
        page.WriteString(315, "An artist");
        page.WriteSubIFD(34665).WriteArrayOfByte(
            37500, ttUndefined, "A maker's note\0\1" + Jpeg({ 160, 120 }) + "its end");
        const QByteArray block = QByteArray("II*\0\10\0\0\0", 8) + page.Layout(8);
        ASSERT_TRUE(IELoadEXIFFromBuffer(block, params, false));
        params.EXIF_HasEXIFData = true;
        params.UpdateEXIFThumbnail(160, 160, rfTriangle, true);
        IESetExifNumber(params, &TIOParams::EXIF_ExifImageWidth, PhotoSize.width());
        IESetExifNumber(params, &TIOParams::EXIF_ExifImageHeight, PhotoSize.height());
        params.EXIF_SubjectArea = { 100, 50, 40, 20 };

        TIEMarkerList& markers = *params.JPEG_MarkerList;
        markers.AddMarker(0xE0, QByteArray("JFXX\0\x10", 6) + Jpeg({ 80, 60 }));
        markers.AddMarker(0xE3, "Preview\1" + Jpeg({ 80, 60 }));
        markers.AddMarker(0xEC, "A maker's words");
        markers.AddMarker(0xED, QByteArray("Photoshop 3.0\0", 14) + Resources());
        params.TIFF_PhotoshopImageResources = Resources();
        params.TIFF_PhotoshopImageSourceData = std::make_unique<TIEMemoryStream>();
        params.TIFF_PhotoshopImageSourceData->write("Layers" + Jpeg(PhotoSize));
        params.SetXMP_Info("<x:xmpmeta xmlns:x='adobe:ns:meta/'><rdf:RDF "
                           "xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'><rdf:Description rdf:about='' "
                           "xmlns:xmp='http://ns.adobe.com/xap/1.0/' xmlns:g='http://ns.adobe.com/xap/1.0/g/img/' "
                           "xmp:Rating='3'><xmp:Thumbnails><rdf:Alt><rdf:li g:format='JPEG'><g:image>"
            + Jpeg({ 64, 48 }).toBase64()
            + "</g:image></rdf:li></rdf:Alt></xmp:Thumbnails></rdf:Description></rdf:RDF></x:xmpmeta>");
        params.PNG_TextKeys = QStringList { "Raw profile type 8bim", "Title" };
        params.PNG_TextValues = QStringList { "\n8bim\n" + Jpeg({ 80, 60 }).toHex(), "A title" };

        TIEDicomTags& tags = params.DICOM_Tags();
        TIEDicomTags icon;
        icon.AddTag(0x0028, 0x0010, dvUS, QByteArray("\1\0", 2));
        icon.AddTag(0x0009, 0x1001, dvOB, Jpeg({ 64, 48 }));
        tags.AddTag(0x0088, 0x0200, dvSQ, {}, { icon });
        tags.AddTag(0x6000, 0x3000, dvOW, Jpeg({ 64, 48 }));
        tags.AddTag(0x0009, 0x1002, dvOB, Jpeg({ 64, 48 }));
        tags.SetTagString(0x0010, 0x0010, "A name");
    }

    QByteArray Saved(TZidarUdIO& io, const QString& name)
    {
        const QString path = Folder.filePath(name);
        EXPECT_TRUE(io.SaveToFile(path)) << name.toStdString() << io.Error().toStdString();
        QFile file(path);
        EXPECT_TRUE(file.open(QIODevice::ReadOnly));
        return file.readAll();
    }
};

} // namespace

TEST_F(TrueFiles, WhatWasCutOutIsNowhereInTheFile)
{
    struct TEdit
    {
        const char* Name;
        std::function<void(TZidarUdProc&)> Run;
    };
    const TEdit edits[] = {
        { "clear", [](TZidarUdProc& proc) { proc.Clear(); } },
        { "crop", [](TZidarUdProc& proc) { proc.Crop(QRect(0, 0, 160, 90)); } },
        { "paint",
            [](TZidarUdProc& proc) {
                proc.SetSelectedRect(190, 90, 290, 190);
                proc.SetSelected(true);
                proc.ClearSel();
            } },
    };
    for (const char* type : { "jpg", "tif", "png", "psd", "webp", "jxr", "jp2", "dcm", "ien" }) {
        TZidarUdIO io;
        io.IEBitmap()->FromQImage(Photo(PhotoSize));
        Fill(io.Params());
        io.Params().Lossless = true;
        const QByteArray before = Saved(io, QString("before.") + type);
        EXPECT_GT(SecretsIn(before), 0) << type << " can't show a fault";
        for (const TEdit& edit : edits)
            for (const bool isLoaded : { true, false }) {
                TZidarUdIO edited;
                if (isLoaded) {
                    ASSERT_TRUE(edited.LoadFromFile(Folder.filePath(QString("before.") + type))) << type;
                } else { // as when it is saved in another format
                    edited.IEBitmap()->Assign(*io.IEBitmap());
                    edited.Params().Assign(io.Params());
                }
                TZidarUdProc proc(*edited.IEBitmap());
                edit.Run(proc);
                ASSERT_FALSE(ShowsSecret(edited.IEBitmap()->ToQImage()));
                EXPECT_EQ(SecretsIn(Saved(edited, QString("after.") + type)), 0)
                    << type << ", " << edit.Name << isLoaded;
            }
        // The record still tells of the old picture, which undo may bring back.
        EXPECT_EQ(io.Params().TIFF_PhotoshopImageResources, Resources());
        constexpr int LengthOfNumbers = 8; // DICOM files get new ones, which may have a digit less
        EXPECT_NEAR(Saved(io, QString("again.") + type).size(), before.size(), LengthOfNumbers) << type;
    }
}

TEST_F(TrueFiles, AnEditedPageKeepsNothingOfTheOldOne)
{
    const QString path = Folder.filePath("pages.tif");
    TZidarUdMIO pages, edited;
    for (int page = 0; page < 2; ++page) {
        TIEBitmap photo;
        photo.FromQImage(Photo(PhotoSize));
        photo.SetPixelFormat(ie24RGB);
        pages.IEMBitmap()->Add(photo);
        Fill(*pages.Params(page));
    }
    const auto secrets = [&](TZidarUdMIO& hub) {
        EXPECT_TRUE(hub.SaveToFile(path)) << hub.Error().toStdString();
        QFile file(path);
        return file.open(QIODevice::ReadOnly) ? SecretsIn(file.readAll()) : -1;
    };
    const int before = secrets(pages);
    ASSERT_TRUE(edited.LoadFromFile(path));
    TZidarUdProc(*edited.IEMBitmap()->Frame(0).Bitmap).Crop(QRect(0, 0, 160, 90));
    EXPECT_EQ(secrets(edited), before / 2); // those of the other page
    TZidarUdProc(*edited.IEMBitmap()->Frame(1).Bitmap).Crop(QRect(0, 0, 160, 90));
    EXPECT_EQ(secrets(edited), 0);
}

// What a layers file says is true of its background, whichever layer is the current one.
TEST_F(TrueFiles, AnotherLayerBringsNothingBack)
{
    TIEView view;
    view.CurrentBitmap().FromQImage(Photo(PhotoSize));
    Fill(view.IO().Params());
    EXPECT_GT(SecretsIn(Saved(view.IO(), "before.ien")), 1);
    view.Proc().Crop(QRect(0, 0, 160, 90));
    view.LayersAdd();
    view.CurrentBitmap().FromQImage(QImage(20, 10, QImage::Format_RGB32));
    for (const char* name : { "after.ien", "after.psd", "after.pdf" })
        EXPECT_EQ(SecretsIn(Saved(view.IO(), name)), 0) << name;
}

TEST_F(TrueFiles, APictureInPlaceOfAnotherHasNoneOfItsTexts)
{
    TZidarUdMIO pages;
    TIEBitmap photo;
    photo.FromQImage(Photo(PhotoSize));
    for (int i = 0; i < 2; ++i) {
        pages.IEMBitmap()->Add(photo);
        pages.Params(i)->TIFF_ImageDescription = "Ann at home";
    }
    pages.IEMBitmap()->Frame(1).Bitmap->Change.Replaced();
    QBuffer file;
    file.open(QIODevice::ReadWrite);
    ASSERT_TRUE(pages.SaveToStream(file, ioTIFF));
    EXPECT_EQ(file.data().count("Ann at home"), 1);
    EXPECT_EQ(pages.Params(1)->TIFF_ImageDescription, "Ann at home"); // undo may bring it back
}

TEST_F(TrueFiles, ALayersFileRemembersItsFaces)
{
    TIEView view, again;
    view.CurrentBitmap().FromQImage(Photo(PhotoSize));
    view.IO().Params().SetXMP_Info(
        "<x:xmpmeta xmlns:x='adobe:ns:meta/'><rdf:RDF xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'>"
        "<rdf:Description xmlns:rs='http://www.metadataworkinggroup.com/schemas/regions/' "
        "xmlns:a='http://ns.adobe.com/xmp/sType/Area#'><rs:Regions rdf:parseType='Resource'><rs:RegionList><rdf:Bag>"
        "<rdf:li><rdf:Description rs:Name='Ann'><rs:Area a:x='0.5' a:y='0.5' a:w='0.2' a:h='0.4'/></rdf:Description>"
        "</rdf:li></rdf:Bag></rs:RegionList></rs:Regions></rdf:Description></rdf:RDF></x:xmpmeta>");
    Saved(view.IO(), "a.ien");
    ASSERT_TRUE(again.IO().LoadFromFile(Folder.filePath("a.ien")));
    EXPECT_EQ(again.IO().Params().XMP_Faces.size(), 1);
}

TEST_F(TrueFiles, ATextThatIsNoPictureStays)
{
    TZidarUdIO io;
    io.IEBitmap()->FromQImage(Photo(PhotoSize));
    const QByteArray recipe = QByteArray("{\"steps\": 20, \"seed\": 7}").repeated(60).toBase64();
    io.Params().PNG_TextKeys = QStringList { "recipe", "preview" };
    io.Params().PNG_TextValues = QStringList { recipe, Jpeg({ 80, 60 }).toBase64() };
    TZidarUdProc(*io.IEBitmap()).Negative();
    const QByteArray saved = Saved(io, "a.png");
    EXPECT_TRUE(saved.contains(recipe));
    EXPECT_EQ(SecretsIn(saved), 0);
}

TEST_F(TrueFiles, ALosslessTransformKeepsNoMoreThanASaveDoes)
{
    TZidarUdIO io, again;
    io.IEBitmap()->FromQImage(Photo(PhotoSize));
    Fill(io.Params());
    QByteArray before = Saved(io, "before.jpg");
    ASSERT_GT(SecretsIn(before), 3);
    const auto transformed = [&](const TJpegLosslessOptions& options) {
        std::atomic<bool> aborting = false;
        TProgressRec progress(aborting);
        QBuffer input(&before);
        TIEMemoryStream output;
        input.open(QIODevice::ReadOnly);
        IEJpegTransformStream(input, output, progress, options);
        EXPECT_FALSE(aborting);
        EXPECT_TRUE(again.LoadFromBuffer(output.data(), ioJPEG));
        EXPECT_EQ(again.Params().EXIF_ExifImageWidth, again.IEBitmap()->Width());
        for (const char* text : { "An artist", "A maker's note", "http://here.example", "xmp:Rating='3'" })
            EXPECT_TRUE(output.data().contains(text)) << text;
        return output.data();
    };
    EXPECT_EQ(SecretsIn(transformed({ .Transform = iejtCut, .Cut = QRect(20, 20, 150, 100) })), 0);
    EXPECT_EQ(again.Params().EXIF_SubjectArea, (std::array { 84, 34, 40, 20 })); // it begins with a whole block
    const QByteArray turned = transformed({ .Transform = iejtRotate90, .Cut = {} });
    EXPECT_EQ(again.Params().EXIF_SubjectArea, (std::array { 190, 100, 20, 40 }));
    EXPECT_EQ(SecretsIn(turned), 2); // the picture and its new thumbnail
    EXPECT_GT(again.Params().EXIF_Bitmap->Height(), again.Params().EXIF_Bitmap->Width());
    EXPECT_EQ(transformed({}).size(), before.size());
}

TEST_F(TrueFiles, WhatIsStillTrueStays)
{
    TZidarUdIO io, again;
    io.IEBitmap()->FromQImage(Photo(PhotoSize));
    Fill(io.Params());
    TZidarUdProc proc(*io.IEBitmap());
    proc.Resample(160, 120, rfTriangle);
    const QByteArray jpeg = Saved(io, "a.jpg"), tiff = Saved(io, "a.tif"), dicom = Saved(io, "a.dcm");
    for (const char* text :
        { "An artist", "A maker's note", "its end", "http://here.example", "a path in shares", "xmp:Rating='3'" }) {
        EXPECT_TRUE(jpeg.contains(text)) << text;
        EXPECT_TRUE(tiff.contains(text)) << text;
    }
    EXPECT_TRUE(jpeg.contains("A maker's words"));
    EXPECT_TRUE(dicom.contains("A name"));
    for (const char* text : { "slices", "who knows", "Layers" }) {
        EXPECT_FALSE(jpeg.contains(text)) << text;
        EXPECT_FALSE(tiff.contains(text)) << text;
    }
    ASSERT_TRUE(again.LoadFromFile(Folder.filePath("a.jpg")));
    const TIOParams& record = again.Params();
    EXPECT_EQ(record.EXIF_ExifImageWidth, 160);
    EXPECT_EQ(record.EXIF_ExifImageHeight, 120);
    EXPECT_EQ(record.EXIF_SubjectArea, (std::array { 50, 25, 20, 10 }));
    ASSERT_TRUE(record.EXIF_Bitmap && !record.EXIF_Bitmap->IsEmpty());
}

TEST_F(TrueFiles, PlacesFollowThePicture)
{
    struct TCase
    {
        const char* Name;
        std::function<void(TZidarUdProc&)> Run;
        std::array<int, 4> Area; // of 100, 50, 40, 20
        const char *Spacing, *Position, *Orientation, *Letters; // of 2\1, 0\0\0, 1\0\0\0\1\0, L\P
    };
    const TCase cases[] = {
        { "none", [](TZidarUdProc&) {}, { 100, 50, 40, 20 }, "2\\1", "0\\0\\0", "1\\0\\0\\0\\1\\0", "L\\P" },
        { "half", [](TZidarUdProc& proc) { proc.Resample(160, 120, rfTriangle); }, { 50, 25, 20, 10 }, "4\\2",
            "0.5\\1\\0", "1\\0\\0\\0\\1\\0", "L\\P" },
        { "crop", [](TZidarUdProc& proc) { proc.Crop(QRect(10, 20, 200, 100)); }, { 90, 30, 40, 20 }, "2\\1",
            "10\\40\\0", "1\\0\\0\\0\\1\\0", "L\\P" },
        { "corner", [](TZidarUdProc& proc) { proc.Crop(QRect(0, 0, 200, 100)); }, { 100, 50, 40, 20 }, "2\\1",
            "0\\0\\0", "1\\0\\0\\0\\1\\0", "L\\P" },
        { "canvas", [](TZidarUdProc& proc) { proc.ImageResize(0, 0, 30, 40, 255); }, { 100, 50, 40, 20 }, "2\\1",
            "0\\0\\0", "1\\0\\0\\0\\1\\0", "L\\P" },
        { "right", [](TZidarUdProc& proc) { proc.Rotate(-90); }, { 190, 100, 20, 40 }, "1\\2", "0\\478\\0",
            "0\\-1\\0\\1\\0\\0", "A\\L" },
        { "mirror", [](TZidarUdProc& proc) { proc.Flip(fdHorizontal); }, { 220, 50, 40, 20 }, "2\\1", "319\\0\\0",
            "-1\\0\\0\\0\\1\\0", "R\\P" },
        { "away", [](TZidarUdProc& proc) { proc.Crop(QRect(200, 100, 50, 50)); }, { -1, -1, -1, -1 }, "2\\1",
            "200\\200\\0", "1\\0\\0\\0\\1\\0", "L\\P" },
        { "regrown",
            [](TZidarUdProc& proc) {
                proc.Crop(QRect(0, 0, 90, PhotoSize.height()));
                proc.ImageResize(0, 0, PhotoSize.width() - 90, 0, 255);
            },
            { -1, -1, -1, -1 }, "2\\1", "0\\0\\0", "1\\0\\0\\0\\1\\0", "L\\P" },
        { "undone",
            [](TZidarUdProc& proc) {
                proc.AutoUndo = true;
                proc.UndoLimit = 2;
                proc.Rotate(-90);
                proc.Crop(QRect(0, 0, 10, 10));
                proc.Undo();
                proc.Undo();
            },
            { 100, 50, 40, 20 }, "2\\1", "0\\0\\0", "1\\0\\0\\0\\1\\0", "L\\P" },
        { "bent", [](TZidarUdProc& proc) { proc.Swirl(10); }, { -1, -1, -1, -1 }, "", "", "", "" },
    };
    for (const TCase& each : cases) {
        SCOPED_TRACE(each.Name);
        TZidarUdIO io, photo, scan, page;
        io.IEBitmap()->FromQImage(Photo(PhotoSize));
        io.IEBitmap()->SetPixelFormat(ie24RGB);
        Fill(io.Params());
        TIEDicomTags& tags = io.Params().DICOM_Tags();
        tags.SetTagString(0x0028, 0x0030, "2\\1");
        tags.SetTagString(0x0020, 0x0032, "0\\0\\0");
        tags.SetTagString(0x0020, 0x0037, "1\\0\\0\\0\\1\\0");
        tags.SetTagString(0x0020, 0x0020, "L\\P");
        TIEImagingObject& mark = io.Params().ImagingAnnot().Objects.emplace_back();
        mark.attrib.uType = iemkHollowRectangle;
        mark.attrib.lrBounds = { 80, 40, 120, 60 };
        TZidarUdProc proc(*io.IEBitmap());
        each.Run(proc);
        Saved(io, "a.tif");
        EXPECT_EQ(io.Params().ImagingAnnot().ObjectsCount(), 1);
        ASSERT_TRUE(page.LoadFromFile(Folder.filePath("a.tif")));
        std::array<int, 4> area = { -1, -1, -1, -1 };
        for (const TIEImagingObject& found : page.Params().ImagingAnnot().Objects) {
            const auto& [left, top, right, bottom] = found.attrib.lrBounds;
            area = { (left + right) / 2, (top + bottom) / 2, right - left, bottom - top };
        }
        EXPECT_EQ(area, each.Area);
        Saved(io, "a.jpg");
        Saved(io, "a.dcm");
        ASSERT_TRUE(photo.LoadFromFile(Folder.filePath("a.jpg")) && scan.LoadFromFile(Folder.filePath("a.dcm")));
        EXPECT_EQ(photo.Params().EXIF_SubjectArea, each.Area);
        EXPECT_EQ(photo.Params().EXIF_ExifImageWidth, io.IEBitmap()->Width());
        const TIEDicomTags& saved = scan.Params().DICOM_Tags();
        EXPECT_EQ(saved.GetTagString(0x0028, 0x0030).trimmed(), each.Spacing);
        EXPECT_EQ(saved.GetTagString(0x0020, 0x0032).trimmed(), each.Position);
        EXPECT_EQ(saved.GetTagString(0x0020, 0x0037).trimmed(), each.Orientation);
        EXPECT_EQ(saved.GetTagString(0x0020, 0x0020).trimmed(), each.Letters);
    }
}
