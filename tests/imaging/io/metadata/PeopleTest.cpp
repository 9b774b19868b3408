#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Rounding.h"
#include "imaging/io/blocks/IptcInfo.h"
#include "imaging/io/metadata/MakersTexts.h"
#include "imaging/io/metadata/NewMetadata.h"
#include "imaging/io/metadata/TrueRecord.h"
#include "imaging/io/metadata/TrueXmp.h"
#include "imaging/io/metadata/Twins.h"
#include "imaging/io/metadata/XmpPacket.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/params/IptcFields.h"
#include "imaging/io/tiff/IfdWriter.h"
#include "imaging/io/tiff/TagsHandler.h"
#include "imaging/layers/LayerMerging.h"
#include "imaging/processing/artistic/Pixelize.h"
#include "imaging/processing/effects/EffectSubject.h"
#include "imaging/processing/engine/Proc.h"
#include "imaging/processing/filters/GaussianBlur.h"
#include "imaging/processing/filters/Sharpen.h"
#include "imaging/processing/geometry/Flip.h"
#include "imaging/processing/resample/Resample.h"
#include "imaging/view/Clipboard.h"

#include <gtest/gtest.h>

#include <random>

namespace {

constexpr int Side = 80; // of a face
constexpr TIEArea Ann = { 40, 60, 40 + Side, 60 + Side };

void DrawFace(TIEBitmap& picture, int left, int top)
{
    for (int y = 0; y < Side; ++y)
        for (int x = 0; x < Side; ++x) {
            const double fromMiddle = std::hypot(x - 40, y - 40);
            const bool isEye = std::hypot(std::abs(x - 40) - 14, y - 32) < 5,
                       isMouth = std::abs(y - 58) < 3 && std::abs(x - 40) < 13;
            const bool isNose = std::abs(x - 42) < 2 && y > 36 && y < 48;
            const int skin = 200 - x / 2;
            const auto gray = uint8_t(fromMiddle > 38 ? 60 : isEye || isMouth ? 40 : isNose ? 110 : skin);
            picture.SetPixels(left + x, top + y, { gray, gray, gray });
        }
}

// Of two people, who are named in all the ways that photo managers know.
struct People : testing::Test
{
    People()
        : Picture(400, 200, ie24RGB)
    {
        DrawFace(Picture, Ann.x1, Ann.y1);
        DrawFace(Picture, 280, 60);
        Picture.Change = {};
        Record.SetXMP_Info(Packet(Region("Ann", "0.2") + Region("Bob", "0.8"),
            "<rdf:li>boat</rdf:li><rdf:li>Ann</rdf:li><rdf:li>Anna</rdf:li><rdf:li>Bob</rdf:li>",
            "<rdf:li>People|Ann</rdf:li><rdf:li>People/Bob</rdf:li><rdf:li>Ann|Boat</rdf:li>",
            "&lt;Categories>&lt;Category Assigned=\"0\">People&lt;Category "
            "Assigned=\"1\">Ann&lt;/Category>&lt;/Category>"
            "&lt;/Categories>"));
        for (const char* keyword : { " boat", "Ann", "Bob" })
            Record.IPTC_Info->AddStringItem(2, 25, keyword);
        Record.EXIF_XPKeywords = "Ann;boat; Bob";
        Remember();
    }

    static QByteArray Region(const QByteArray& name, const QByteArray& x)
    {
        return "<rdf:li><rdf:Description rs:Name='" + name + "'><rs:Area a:x='" + x
            + "' a:y='0.5' a:w='0.2' a:h='0.4'/></rdf:Description></rdf:li>";
    }

    static QByteArray Packet(
        const QByteArray& regions, const QByteArray& keywords, const QByteArray& trees, const QByteArray& categories)
    {
        return "<x:xmpmeta xmlns:x='adobe:ns:meta/'><rdf:RDF xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'>"
               "<rdf:Description rdf:about='' xmlns:dc='http://purl.org/dc/elements/1.1/' "
               "xmlns:rs='http://www.metadataworkinggroup.com/schemas/regions/' "
               "xmlns:a='http://ns.adobe.com/xmp/sType/Area#' xmlns:lr='http://ns.adobe.com/lightroom/1.0/' "
               "xmlns:acdsee='http://ns.acdsee.com/iptc/1.0/'>"
               "<rs:Regions rdf:parseType='Resource'><rs:RegionList><rdf:Bag>"
            + regions + "</rdf:Bag></rs:RegionList></rs:Regions><dc:subject><rdf:Bag>" + keywords
            + "</rdf:Bag></dc:subject><lr:hierarchicalSubject><rdf:Bag>" + trees
            + "</rdf:Bag></lr:hierarchicalSubject><acdsee:categories>" + categories
            + "</acdsee:categories></rdf:Description></rdf:RDF></x:xmpmeta>";
    }

    void Remember()
    {
        Record.AsRead.reset();
        Record.KeepAsRead();
        IERememberFaces(Record, Picture);
    }

    // The picture was saved, and its file tells something else now.
    void TakeNewMetadata(TIOParams& now, const TIOParams& saved)
    {
        TIOParams record;
        record.Assign(Record);
        IENoteSaved(record, saved, Picture.Change);
        IETakeNewMetadata(record, now);
        now.Assign(record);
    }

    void HideAnn()
    {
        Picture.FillRect(Ann.x1, Ann.y1, Ann.x2, Ann.y2, clWhite);
        Picture.Changed();
    }

    bool Names(const char* person)
    {
        return IETrueRecord(Record, Picture)->XMP_Info.contains(QByteArray("Name='") + person);
    }

    TIEBitmap Picture;
    TIOParams Record;
};

} // namespace

TEST_F(People, WhoeverIsClearedAwayIsNoKeywordEither)
{
    HideAnn();
    const std::unique_ptr<TIOParams> record = IETrueRecord(Record, Picture);
    EXPECT_EQ(record->XMP_Info,
        Packet(Region("Bob", "0.8"), "<rdf:li>boat</rdf:li><rdf:li>Anna</rdf:li><rdf:li>Bob</rdf:li>",
            "<rdf:li>People/Bob</rdf:li><rdf:li>Ann|Boat</rdf:li>",
            "&lt;Categories&gt;&lt;Category Assigned=&quot;0&quot;&gt;People&lt;/Category&gt;&lt;/Categories&gt;"));
    EXPECT_EQ(ReadIPTCFields(*record->IPTC_Info, 2, 25), QStringList({ " boat", "Bob" }));
    EXPECT_EQ(record->EXIF_XPKeywords, "boat; Bob");
}

TEST_F(People, RegionsOfOtherProgramsLoseTheNameToo)
{
    const auto regions = [](const QByteArray& names) {
        return "<ar:Regions xmlns:ar='http://ns.acdsee.com/regions/' rdf:parseType='Resource'><ar:RegionList><rdf:Bag>"
            + names + "</rdf:Bag></ar:RegionList></ar:Regions><dc:subject>";
    };
    const QByteArray bob = "<rdf:li rdf:parseType='Resource'><ar:Name>Bob</ar:Name></rdf:li>",
                     ann = QByteArray(bob).replace("Bob", "Ann");
    Record.SetXMP_Info(Record.XMP_Info.replace("<dc:subject>", regions(ann + bob)));
    HideAnn();
    EXPECT_TRUE(IETrueRecord(Record, Picture)->XMP_Info.contains(regions(bob)));
}

// Ann has a place, Cid doesn't.
TEST_F(People, TheCamerasOwnListOfFacesStaysWhileNothingHasMoved)
{
    QByteArray faces(148, '\0');
    faces.replace(4, 3, "Ann");
    for (const auto& [place, number] : { std::pair(24, 64), { 26, 80 }, { 28, 64 }, { 30, 64 } })
        faces[place] = char(number); // in a picture 320 pixels wide
    TIETIFFIFDWriter note;
    note.WriteArrayOfByte(0x61, ttUndefined, faces);
    note.WriteArrayOfByte(0x66, ttUndefined, "Cid, a baby");
    constexpr QByteArrayView Signature("Panasonic\0\0\0", 12);
    const QByteArray bytes = Signature.toByteArray() + note.Layout(uint32_t(Signature.size()));
    ASSERT_TRUE(Record.EXIF_MakerNote->ReadFromBuffer(bytes, 0, true));
    Remember();
    const auto named = [this] {
        const QByteArray left = IETrueRecord(Record, Picture)->EXIF_MakerNote->UnparsedData();
        return QByteArray(left.contains("Ann") ? "Ann" : "") + (left.contains("Cid") ? "Cid" : "");
    };

    Picture.Change.Moved({ -1, 0, 0, 1, 400, 0 }, { 400, 200 }, { 400, 200 });
    EXPECT_EQ(named(), "Cid");
    Picture.Change = {};
    Picture.Change.Moved({}, { 400, 200 }, { 200, 200 });
    EXPECT_EQ(named(), "");
    TIOParams undone; // after others have written into the saved file
    std::unique_ptr<TIOParams> saved = IETrueRecord(Record, Picture);
    undone.Assign(*saved);
    TakeNewMetadata(undone, *saved);
    EXPECT_EQ(undone.EXIF_MakerNote->UnparsedData(), bytes);

    Picture.Change = {};
    Picture.FillRect(280, 60, 360, 140, clWhite); // Bob
    Picture.Changed();
    EXPECT_EQ(named(), "AnnCid");
    HideAnn();
    EXPECT_EQ(named(), "");
    saved = IETrueRecord(Record, Picture);
    TIOParams now; // others have written a list of their own into the saved file
    now.Assign(*saved);
    now.EXIF_MakerNote->SetValue(0x61, faces.replace(4, 3, "Eve"));
    const QByteArray theirs = now.EXIF_MakerNote->UnparsedData();
    ASSERT_TRUE(theirs.contains("Eve"));
    TakeNewMetadata(now, *saved);
    EXPECT_EQ(now.EXIF_MakerNote->UnparsedData(), theirs);
}

TEST_F(People, OtherKeywordsStayWhole)
{
    struct
    {
        const char *Keywords, *Left;
    } const cases[] = {
        { "Ann", "" },
        { "boat;Smith, Ann;sea", "boat;Smith, Ann;sea" }, // another one
        { "boat, Ann, sea", "boat, sea" },
        { "Anna;boat", "Anna;boat" },
        { "<Category>Ann</Category><Category>Ann</Category><Category>Bob</Category>", "<Category>Bob</Category>" },
    };
    HideAnn();
    for (const auto& each : cases) {
        Record.EXIF_XPKeywords = each.Keywords;
        EXPECT_EQ(IETrueRecord(Record, Picture)->EXIF_XPKeywords, each.Left);
    }
}

TEST_F(People, ANameWithACommaOrCutShortGoesToo)
{
    const QByteArray name = QByteArray("Smith, Ann ") + QByteArray(60, 'n');
    Record.SetXMP_Info(Record.XMP_Info.replace("Name='Ann'", "Name='" + name + "'"));
    Remember();
    Record.EXIF_XPKeywords = "boat;" + name + ";sea";
    Record.IPTC_Info->AddStringItem(2, 25, name.first(64));
    HideAnn();
    const std::unique_ptr<TIOParams> record = IETrueRecord(Record, Picture);
    EXPECT_EQ(record->EXIF_XPKeywords, "boat;sea");
    EXPECT_EQ(ReadIPTCFields(*record->IPTC_Info, 2, 25), QStringList({ " boat", "Ann", "Bob" }));
}

TEST_F(People, AFaceThatNobodyCanRecogniseHasNoName)
{
    const TIEBitmap before = Picture;
    const std::pair<const char*, std::function<void()>> hidden[] = {
        { "blur", [this] { IEGaussianBlurArea(Picture, Ann, Side / 10.0); } },
        { "squares", [this] { IEPixelize(Picture, nullptr, Side / 8, Ann); } },
        { "bar", [this] { Picture.FillRect(Ann.x1, Ann.y1 + 20, Ann.x2, Ann.y1 + 44, clBlack); } },
        { "all but a beard",
            [this] {
                IEGaussianBlurArea(Picture, { Ann.x1, Ann.y1, Ann.x2, Ann.y1 + 50 }, Side / 8.0);
            } },
        { "swirl in a selection",
            [this] {
                const TIEEffectSubject subject(Picture, { Ann.x1, Ann.y1, Side, Side }, nullptr);
                TIEImageEffect swirl(peOtherEffects);
                swirl.OtherEffect_Method = ieomSwirl;
                swirl.Swirl_Twists = 3;
                subject.PutResult(swirl, *subject.Result(swirl), Picture);
            } },
        { "blur, then smaller",
            [this] {
                IEGaussianBlurArea(Picture, Ann, Side / 10.0);
                IEResampleBitmapInPlace(Picture, rfTriangle, 200, 100);
                Picture.Change.Moved(QTransform::fromScale(0.5, 0.5), { 400, 200 }, { 200, 100 });
            } },
    };
    for (const auto& [name, edit] : hidden) {
        SCOPED_TRACE(name);
        Picture = before;
        edit();
        Picture.Changed();
        EXPECT_FALSE(Names("Ann"));
        EXPECT_TRUE(Names("Bob"));
    }
}

TEST_F(People, WhoeverIsCutAwayIsNotInTheImage)
{
    const QByteArray people =
        "<I:PersonInImage xmlns:I='http://iptc.org/std/Iptc4xmpExt/2008-02-29/'><rdf:Bag>"
        "<rdf:li>Ann</rdf:li><rdf:li>Bob</rdf:li><rdf:li>Cid</rdf:li></rdf:Bag></I:PersonInImage>";
    Record.SetXMP_Info(Record.XMP_Info.replace("<dc:subject>", people + "<dc:subject>"));
    Picture.Change.Replaced(); // bent, say: all may be there
    EXPECT_TRUE(IETrueRecord(Record, Picture)->XMP_Info.contains(people));
    Picture.Change = {};
    Picture.Change.Moved({}, { 400, 200 }, { 200, 200 });
    EXPECT_TRUE(
        IETrueRecord(Record, Picture)->XMP_Info.contains(QByteArray(people).remove(people.indexOf("<rdf:li>Bob"), 20)));
}

// Cropped, saved, rated by another program, and undone.
TEST_F(People, WhoeverComesBackHasTheNameAgain)
{
    Picture.Change.Moved({}, { 400, 200 }, { 200, 200 });
    const std::unique_ptr<TIOParams> saved = IETrueRecord(Record, Picture);
    ASSERT_FALSE(saved->XMP_Info.contains("Bob"));
    TIOParams now;
    now.Assign(*saved);
    now.EXIF_XPRating = 5;
    TXmpPacket rated(saved->XMP_Info);
    rated.Set({ Xmp::Basic, "Rating" }, TXmpKind::Text, { "5" });
    now.SetXMP_Info(rated.Result());
    TakeNewMetadata(now, *saved);
    EXPECT_EQ(now.EXIF_XPRating, 5);
    const TXmpPacket packet(now.XMP_Info), own(Record.XMP_Info);
    EXPECT_EQ(packet.Texts({ Xmp::Basic, "Rating" }), QStringList("5"));
    EXPECT_EQ(packet.Texts({ Xmp::DublinCore, "subject" }), own.Texts({ Xmp::DublinCore, "subject" }));
    EXPECT_TRUE(now.XMP_Info.contains(Region("Ann", "0.2") + Region("Bob", "0.8"))) << now.XMP_Info.toStdString();
    EXPECT_EQ(now.EXIF_XPKeywords, Record.EXIF_XPKeywords);
    EXPECT_EQ(ReadIPTCFields(*now.IPTC_Info, 2, 25), ReadIPTCFields(*Record.IPTC_Info, 2, 25));
}

// Beside Bob's, which came back with him.
TEST_F(People, AKeywordThatOthersHaveAddedStays)
{
    constexpr int Keyword = 25;
    const TIEPictureChange before = Picture.Change;
    for (const bool onlyInXMP : { false, true }) {
        if (onlyInXMP) {
            Record.IPTC_Info->Clear();
            Record.EXIF_XPKeywords.clear();
            Remember();
        }
        Picture.Change.Moved({}, { 400, 200 }, { 200, 200 });
        const std::unique_ptr<TIOParams> saved = IETrueRecord(Record, Picture);
        TIOParams now;
        now.Assign(*saved);
        if (!onlyInXMP)
            now.IPTC_Info->AddStringItem(2, Keyword, "sea");
        now.SetXMP_Info(now.XMP_Info.replace("<rdf:li>boat</rdf:li>", "<rdf:li>boat</rdf:li><rdf:li>sea</rdf:li>")
                            .replace("<rdf:li>Ann|Boat</rdf:li>", "<rdf:li>Sea</rdf:li>"));
        TakeNewMetadata(now, *saved);
        Picture.Change = before;
        const std::unique_ptr<TIOParams> undone = IETrueRecord(now, Picture);
        EXPECT_EQ(ReadIPTCFields(*undone->IPTC_Info, 2, Keyword),
            onlyInXMP ? QStringList() : QStringList({ " boat", "Ann", "sea", "Bob" }));
        EXPECT_EQ(TXmpPacket(undone->XMP_Info).Texts({ Xmp::DublinCore, "subject" }),
            QStringList({ "boat", "sea", "Ann", "Anna", "Bob" }));
        EXPECT_EQ(TXmpPacket(undone->XMP_Info).Texts({ Xmp::Lightroom, "hierarchicalSubject" }).join(' ').toStdString(),
            "People|Ann Sea People/Bob");
    }
}

TEST_F(People, WhoeverIsGoneIsNoKeywordAfterTheRegionsAreClearedEither)
{
    TIOParams inFile; // which another program has cleared
    inFile.Assign(Record);
    Record.SetXMP_Info({});
    inFile.SetXMP_Info({});
    HideAnn();
    for (const bool byAnother : { false, true }) {
        if (byAnother)
            IETakeNewMetadata(Record, inFile);
        const std::unique_ptr<TIOParams> record = IETrueRecord(Record, Picture);
        EXPECT_EQ(ReadIPTCFields(*record->IPTC_Info, 2, 25), QStringList({ " boat", "Bob" })) << byAnother;
        EXPECT_EQ(record->EXIF_XPKeywords, "boat; Bob") << byAnother;
    }
}

// Of which a few look a little like the faces by chance.
TEST_F(People, WhoeverLiesUnderAnotherPictureIsNamedOnlyWhileItShinesThrough)
{
    const TIEBitmap before = Picture;
    std::minstd_rand numbers(1);
    for (int each = 0; each < 8; ++each) {
        TIEBitmap other(40, 20, ie24RGB);
        std::generate_n(other.Scanline(0), other.RowLen() * 20, [&] { return uint8_t(numbers()); });
        IEResampleBitmapInPlace(other, rfBilinear, 400, 200);
        const auto named = [&](double opacity, bool isLayer) {
            Picture = before;
            Picture.Change = {};
            if (!isLayer) {
                TZidarUdProc(Picture).Merge(other, 100 - IERound(opacity * 100));
            } else {
                TIELayerList layers;
                layers.push_back(std::make_unique<TIEImageLayer>(TIEBitmap(Picture)));
                layers.push_back(std::make_unique<TIEImageLayer>(TIEBitmap(other)));
                layers.back()->Opacity = opacity;
                Picture = IEMergeLayers(layers);
            }
            return int(Names("Ann")) + int(Names("Bob"));
        };
        for (const bool isLayer : { false, true }) {
            EXPECT_EQ(named(1, isLayer), 0) << each << isLayer;
            EXPECT_EQ(named(0.4, isLayer), 2) << each << isLayer;
        }
    }
}

TEST_F(People, ARetouchedFaceKeepsItsName)
{
    const TIEBitmap before = Picture;
    const std::pair<const char*, std::function<void()>> edits[] = {
        { "skin", [this] { IEGaussianBlurArea(Picture, Ann, Side / 50.0); } },
        { "red eye", [this] { Picture.FillRect(Ann.x1 + 22, Ann.y1 + 28, Ann.x1 + 30, Ann.y1 + 36, clBlack); } },
        { "text across", [this] { Picture.FillRect(0, Ann.y1 + 64, 399, Ann.y1 + 70, clWhite); } },
        { "another's face", [this] { Picture.FillRect(280, 60, 360, 140, clWhite); } },
    };
    for (const auto& [name, edit] : edits) {
        SCOPED_TRACE(name);
        Picture = before;
        edit();
        Picture.Changed();
        EXPECT_TRUE(Names("Ann"));
    }
}

TEST_F(People, OtherEditsKeepAllNames)
{
    const TIEBitmap before = Picture;
    const std::pair<const char*, std::function<void()>> edits[] = {
        { "softer", [this] { IEGaussianBlur(Picture, 2); } },
        { "sharper", [this] { IESharpen(Picture, TIEArea::Of(Picture), 10, 5); } },
        { "darker",
            [this] {
                for (int y = 0; y < Picture.Height(); ++y)
                    for (int x = 0; x < Picture.Width() * 3; ++x)
                        Picture.Scanline(y)[x] /= 3;
            } },
        { "mirrored", [this] { IEFlipBitmap(Picture, fdHorizontal); } },
        { "a part cut out, then softer",
            [this] {
                TZidarUdProc proc(Picture);
                proc.SetSelectedRect(0, 0, 30, 30);
                proc.SetSelected(true);
                proc.CutToClipboard(iecpSelection, false, true);
                proc.SetSelected(false);
                proc.Blur(4);
            } },
        { "smaller",
            [this] {
                IEResampleBitmapInPlace(Picture, rfTriangle, 40, 20);
                Picture.Change.Moved(QTransform::fromScale(0.1, 0.1), { 400, 200 }, { 40, 20 });
            } },
        { "half a face",
            [this] {
                Picture.Crop(70, 0, 399, 199);
                Picture.Change = {};
                Picture.Change.Moved(QTransform::fromTranslate(-70, 0), { 400, 200 }, { 330, 200 });
            } },
    };
    for (const auto& [name, edit] : edits) {
        SCOPED_TRACE(name);
        Picture = before;
        edit();
        Picture.Change.Pixels = true;
        EXPECT_TRUE(Names("Ann"));
        EXPECT_TRUE(Names("Bob"));
    }
}
