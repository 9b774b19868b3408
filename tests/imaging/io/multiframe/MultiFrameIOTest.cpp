#include "imaging/io/multiframe/MultiFrameIO.h"
#include "imaging/io/blocks/IptcInfo.h"
#include "imaging/io/hub/IO.h"
#include "imaging/io/settings/IOSettings.h"
#include "imaging/io/tiff/IfdWriter.h"
#include "imaging/io/tiff/TagsHandler.h"
#include "imaging/io/tiff/TiffHandler.h"
#include "imaging/processing/engine/Proc.h"
#include "platform/SafeFile.h"
#include "platform/Streams.h"
#include "tests/support/Setting.h"
#include "tests/support/TiffFiles.h"

#include <QFile>
#include <QTemporaryDir>

#include <gtest/gtest.h>

namespace {

constexpr TRGB Red = { 0, 0, 255 }, Green = { 0, 255, 0 }, Blue = { 255, 0, 0 };

std::unique_ptr<TIEBitmap> Picture(TRGB color, int width = 6, int height = 4)
{
    auto bitmap = std::make_unique<TIEBitmap>(width, height);
    for (int y = 0; y < height; ++y)
        std::fill_n(bitmap->Scanline<TRGB>(y), width, color);
    return bitmap;
}

QByteArray Content(const QString& path)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

QByteArray Number(int value, int size)
{
    return QByteArray(reinterpret_cast<const char*>(&value), size); // its lowest bytes
}

// One image of a pixel, named often.
QByteArray Icon(const QByteArray& image, int count)
{
    const QByteArray entry =
        Number(0x101, 4) + Number(0x200001, 4) + Number(int(image.size()), 4) + Number(6 + 16 * count, 4);
    return Number(0x10000, 4) + Number(count, 2) + entry.repeated(count) + image;
}

// A grid with some of its images selected.
class TGrid : public TIEIOMView
{
public:
    TIEMultiBitmap Frames;
    int Selected = -1;
    std::vector<int> Selection;

    TIEMultiBitmap& IOFrames() override { return Frames; }
    int IOSelectedImage() const override { return Selected; }
    std::vector<int> IOSelectedImages() const override { return Selection; }
};

class TGridOnDemand : public TGrid
{
public:
    bool IOLoadsOnDemand() const override { return true; }
};

} // namespace

class MultiFrameFiles : public ::testing::TestWithParam<const char*>
{
protected:
    QTemporaryDir fFolder;
    QString fPath = fFolder.filePath(QStringLiteral("frames.") + GetParam());
};
INSTANTIATE_TEST_SUITE_P(Formats, MultiFrameFiles, ::testing::Values("gif", "tif"));

TEST_P(MultiFrameFiles, KeepFramesAndJoinThoseBehindTheSelectedOne)
{
    TGrid grid;
    for (const TRGB color : { Red, Green, Blue, Red })
        grid.Frames.Add(Picture(color));
    TZidarUdMIO io(grid);
    int finished = 0;
    io.OnFinishWork = [&] { ++finished; };
    ASSERT_TRUE(io.SaveToFile(fPath)) << io.Error().toStdString();

    grid.Frames.Delete(3);
    for (const TRGB color : { Red, Red, Blue })
        grid.Frames.Add(Picture(color, 2, 2));
    grid.Selected = 3;
    ASSERT_TRUE(io.LoadFromFileAuto(fPath)) << io.Error().toStdString();
    ASSERT_EQ(grid.Frames.Count(), 10);
    const TRGB expected[] = { Red, Green, Blue, Red };
    for (int i = 0; i < 4; ++i) {
        const TIEBitmap& bitmap = *grid.Frames.Frame(4 + i).Bitmap;
        EXPECT_EQ(bitmap.Width(), 6);
        EXPECT_EQ(bitmap.GetPixels(3, 2), expected[i]) << i;
        EXPECT_EQ(io.Params(4 + i)->ImageIndex, 4 + i);
        EXPECT_EQ(io.Params(4 + i)->Filename, fPath);
    }
    EXPECT_EQ(io.ParamsCount(), 10);
    EXPECT_EQ(finished, 2);

    // In the order of the selection.
    grid.Selection = { 6, 5 };
    ASSERT_TRUE(io.SaveToFile(fPath, ioUnknown, true));
    TZidarUdMIO other;
    ASSERT_TRUE(other.LoadFromFile(fPath));
    ASSERT_EQ(other.IEMBitmap()->Count(), 2);
    EXPECT_EQ(other.IEMBitmap()->Frame(0).Bitmap->GetPixels(0, 0), Blue);
    EXPECT_EQ(other.IEMBitmap()->Frame(1).Bitmap->GetPixels(0, 0), Green);

    // Nothing selected: the file stays.
    const QByteArray before = Content(fPath);
    grid.Selection.clear();
    EXPECT_FALSE(io.SaveToFile(fPath, ioUnknown, true));
    EXPECT_TRUE(io.Aborting());
    EXPECT_FALSE(io.Error().isEmpty());
    EXPECT_EQ(Content(fPath), before);
}

TEST_P(MultiFrameFiles, CanBeStopped)
{
    TZidarUdMIO io;
    for (int i = 0; i < 5; ++i)
        io.IEMBitmap()->Add(Picture(Green));
    ASSERT_TRUE(io.SaveToFile(fPath));
    const QByteArray before = Content(fPath);
    io.OnProgress = [&io](int percent) {
        if (percent >= 40 && percent < 100)
            io.Abort();
    };
    EXPECT_FALSE(io.SaveToFile(fPath));
    EXPECT_EQ(Content(fPath), before);
    EXPECT_FALSE(io.LoadFromFile(fPath));
    EXPECT_LT(io.IEMBitmap()->Count(), 5 + 5);
}

TEST(MultiFrameIO, AnimationsAreSavedWithTheirTimesAndLoadedAsPlayersShowThem)
{
    TZidarUdMIO io;
    io.IEMBitmap()->Add(Picture(Red));
    io.IEMBitmap()->Add(Picture(Green, 2, 2));
    io.IEMBitmap()->Add(Picture(Blue, 1, 1));
    io.Params(0)->GIF_Action = ioGIF_None;
    io.Params(1)->GIF_Action = ioGIF_None;
    io.Params(1)->GIF_DelayTime = 20;
    io.Params(1)->GIF_XPos = 5; // the screen grows
    TIEMemoryStream file;
    ASSERT_TRUE(io.SaveToStream(file, ioGIF)) << io.Error().toStdString();
    EXPECT_TRUE(file.data().contains(QByteArrayView("NETSCAPE2.0\3\1\0\0\0", 16)));
    EXPECT_TRUE(file.data().endsWith(';'));

    file.seek(0);
    TZidarUdMIO other;
    ASSERT_TRUE(other.LoadFromStream(file)) << other.Error().toStdString();
    TIEMultiBitmap& frames = *other.IEMBitmap();
    ASSERT_EQ(frames.Count(), 3);
    const TIEBitmap& last = *frames.Frame(2).Bitmap;
    EXPECT_EQ(last.Width(), 7);
    EXPECT_EQ(last.GetPixels(0, 0), Blue);
    EXPECT_EQ(last.GetPixels(5, 1), Green);
    EXPECT_EQ(last.GetPixels(1, 1), Red);
    EXPECT_EQ(frames.Frame(0).DelayTime, 100);
    EXPECT_EQ(frames.Frame(1).DelayTime, 200);
    EXPECT_EQ(frames.Frame(2).DelayTime, 200);
    EXPECT_EQ(other.Params(1)->GIF_XPos, 0); // a whole picture now
}

TEST(MultiFrameIO, UntouchedJpegPagesAreNotCompressedAnew)
{
    auto noise = Picture(Red, 64, 64);
    for (int i = 0; i < 64 * 64; ++i)
        noise->Scanline(i / 64)[i % 64 * 3] = uint8_t(i * i / 7);
    TZidarUdMIO io;
    io.IEMBitmap()->Add(*noise);
    io.IEMBitmap()->Add(Picture(Blue));
    for (int i = 0; i < 2; ++i) {
        io.Params(i)->TIFF_Compression = ioTIFF_JPEG;
        io.Params(i)->TIFF_JPEGQuality = 57;
    }
    const QTemporaryDir folder;
    const QString path = folder.filePath("pages.tif"), copy = folder.filePath("copy.tif");
    ASSERT_TRUE(io.SaveToFile(path));
    const QByteArray file = Content(path);
    const qsizetype begin = file.indexOf("\xFF\xDA"), end = file.indexOf("\xFF\xD9");
    const QByteArray scan = file.sliced(begin, end - begin);

    TGridOnDemand grid;
    TZidarUdMIO pages(static_cast<TIEIOMView&>(grid));
    ASSERT_TRUE(pages.LoadFromFile(path));
    ASSERT_TRUE(grid.Frames.Peek(0).Source);
    EXPECT_EQ(pages.Params(0)->TIFF_JPEGQuality, 57);
    pages.Params(0)->TIFF_PageName = "first";
    ASSERT_TRUE(pages.SaveToFile(copy)) << qPrintable(pages.Error());
    EXPECT_TRUE(Content(copy).contains(scan));
    TZidarUdMIO read;
    ASSERT_TRUE(read.LoadFromFile(copy));
    EXPECT_EQ(read.Params(0)->TIFF_PageName, "first");
    EXPECT_EQ(read.IEMBitmap()->Frame(0).Bitmap->GetPixels(9, 9), grid.Frames.Lend(0)->GetPixels(9, 9));

    pages.Params(0)->TIFF_JPEGQuality = 90; // chosen by somebody
    ASSERT_TRUE(pages.SaveToFile(copy));
    EXPECT_FALSE(Content(copy).contains(scan));
}

// Some players show the file's background colour around them, others what was there before.
TEST(MultiFrameIO, SmallerPicturesFillTheScreenOfAnAnimation)
{
    TZidarUdMIO io;
    io.IEMBitmap()->Add(Picture(Red, 3, 2));
    io.IEMBitmap()->Add(Picture(Blue, 6, 4));
    TIEMemoryStream file;
    ASSERT_TRUE(io.SaveToStream(file, ioGIF));
    TZidarUdIO first;
    first.Params().GIF_RAWLoad = true;
    ASSERT_TRUE(first.LoadFromBuffer(file.data()));
    const TIEBitmap& frame = *first.IEBitmap();
    ASSERT_EQ(QSize(frame.Width(), frame.Height()), QSize(6, 4));
    EXPECT_FALSE(frame.HasAlphaChannel(true));
    EXPECT_EQ(frame.GetPixels(2, 1), Red);
    EXPECT_EQ(frame.GetPixels(3, 1), TRGB({ 255, 255, 255 }));
}

class StoredPages : public ::testing::TestWithParam<TTiffLayout>
{
protected:
    StoredPages() { IO.LoadsOnDemand = true; }

    const QTemporaryDir Folder;
    const QString Path = Folder.filePath("pages.tif");
    TIEMultiBitmap Pages;
    TZidarUdMIO IO { Pages };
};
INSTANTIATE_TEST_SUITE_P(Layouts, StoredPages,
    ::testing::Values(TTiffLayout { std::endian::little, false }, TTiffLayout { std::endian::big, false },
        TTiffLayout { std::endian::little, true }, TTiffLayout { std::endian::big, true }));

TEST_P(StoredPages, StayAsTheyAreWhenOthersMoveAndJoin)
{
    const QByteArray file = MakeTiff(GetParam(), 3);
    ASSERT_TRUE(IEReplaceFile(Path, file) && IO.LoadFromFile(Path));
    Pages.Move(2, 0);
    std::unique_ptr<TIEBitmap> deep = Picture(Green);
    ASSERT_TRUE(deep->SetPixelFormat(ie48RGB));
    Pages.Insert(1, std::move(deep));
    for (int time = 0; time < 2; ++time) {
        ASSERT_TRUE(IO.SaveToFile(Path)) << qPrintable(IO.Error());
        TZidarUdIO added;
        added.Params().SetImageIndex(1);
        ASSERT_TRUE(added.LoadFromFile(Path));
        EXPECT_EQ(added.IEBitmap()->GetPixels(2, 2), Green);

        TIETIFFHandler saved(Path);
        ASSERT_TRUE(saved.DeletePage(1));
        for (int page = 0; page < saved.PageCount(); ++page)
            saved.DeleteTag(page, saved.FindTag(page, 297)); // its number
        TIEMemoryStream others;
        ASSERT_TRUE(saved.WriteStream(others));
        EXPECT_EQ(DescribeTiff(others.data()), DescribeTiff(file, { 2, 0, 1 }));
    }
}

TEST_P(StoredPages, KeepLevelsThatNoBitmapHoldsUnlessSomebodyWantsFewer)
{
    TTiffMaker maker(GetParam());
    const QByteArray levels = maker.Numbers(ttLong, { 0xC3FA0000, 0x44960000 }).Data; // -500 and 1200
    for (const int kind : { 3, 1 }) { // fractions, and whole numbers of 8 bits
        TTiffMaker::TTags tags = MakeTiffImage(maker, (levels + levels).repeated(kind == 3 ? 4 : 1));
        if (kind == 3) {
            tags[TiffTags::Width] = tags[TiffTags::RowsPerStrip] = maker.Numbers(ttShort, { 2 });
            tags[TiffTags::BitsPerSample] = maker.Numbers(ttShort, { 32 });
            tags[339] = maker.Numbers(ttShort, { 3 });
        }
        maker.PutPage(tags);
    }
    ASSERT_TRUE(IEReplaceFile(Path, maker.File()) && IO.LoadFromFile(Path));
    for (const TIOTIFFCompression way : { ioTIFF_ZIP, ioTIFF_JPEG }) {
        for (const int page : { 0, 1 })
            IO.Params(page)->TIFF_Compression = way;
        const QString copy = Folder.filePath("copy.tif");
        ASSERT_TRUE(IO.SaveToFile(copy)) << qPrintable(IO.Error());
        EXPECT_EQ(Content(copy).contains(levels), way == ioTIFF_ZIP);
        EXPECT_EQ(TIOParams(copy).TIFF_Compression, way == ioTIFF_ZIP ? ioTIFF_UNCOMPRESSED : way);
        TIOParams second;
        second.SetImageIndex(1);
        EXPECT_TRUE(second.Read(copy));
        EXPECT_EQ(second.TIFF_Compression, way);
    }
}

TEST_P(StoredPages, GetTheirOwnTexts)
{
    constexpr int Count = 6;
    const auto textOf = [](int page) { return "A new text for page " + QByteArray::number(page); };
    ASSERT_TRUE(IEReplaceFile(Path, MakeTiff(GetParam(), Count)) && IO.LoadFromFile(Path));
    for (int i = 0; i < Count; ++i)
        IO.Params(i)->TIFF_PageName = textOf(i);
    ASSERT_TRUE(IO.SaveToFile(Path)) << qPrintable(IO.Error());
    for (int i = 0; i < Count; ++i) {
        TIOParams page;
        page.SetImageIndex(i);
        EXPECT_TRUE(page.Read(Path));
        EXPECT_EQ(page.TIFF_PageName.toStdString(), textOf(i).toStdString());
    }
}

TEST_P(StoredPages, ForgetAKeywordInAllItsPlaces)
{
    constexpr const char* Packet =
        "<x:xmpmeta xmlns:x='adobe:ns:meta/'><rdf:RDF xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'>"
        "<rdf:Description xmlns:dc='http://purl.org/dc/elements/1.1/'><dc:subject><rdf:Bag><rdf:li>Anna</rdf:li>"
        "</rdf:Bag></dc:subject></rdf:Description></rdf:RDF></x:xmpmeta>";
    TIETIFFHandler file;
    ASSERT_TRUE(file.ReadBlock(MakeTiff(GetParam(), 2)));
    ASSERT_TRUE(file.SetValueRAW(1, 700, ttByte, int64_t(strlen(Packet)), Packet));
    ASSERT_TRUE(file.SetValueRAW(1, 33723, ttUndefined, 9, QByteArray("\x1C\2\x19\0\4Anna", 9)));
    ASSERT_TRUE(file.WriteFile(Path) && IO.LoadFromFile(Path));
    IO.Params(1)->IPTC_Info->Clear();
    ASSERT_TRUE(IO.SaveToFile(Path)) << qPrintable(IO.Error());
    EXPECT_FALSE(Content(Path).contains("Anna"));
    EXPECT_TRUE(Content(Path).contains("sub-image 1"));
}

TEST_P(StoredPages, LeaveNothingBehindWhereTheyCantBeMoved)
{
    constexpr int Size = 1000;
    TIETIFFHandler file;
    ASSERT_TRUE(file.ReadBlock(MakeTiff(GetParam(), 2)));
    for (const int tag : { 65000, 65001 })
        ASSERT_TRUE(file.SetValueRAW(1, tag, ttByte, Size, QByteArray(Size, 'x')));
    TIEMemoryStream cut;
    ASSERT_TRUE(file.WriteStream(cut));
    ASSERT_TRUE(IEReplaceFile(Path, QByteArrayView(cut.data()).chopped(1)) && IO.LoadFromFile(Path));
    ASSERT_TRUE(IO.SaveToFile(Path)) << qPrintable(IO.Error());
    EXPECT_TRUE(Content(Path).contains("pixels of page 1"));
    EXPECT_FALSE(Content(Path).contains("xxx"));
}

TEST(MultiFrameIO, FramesOfALongAnimationAreReadWhenTheyAreWanted)
{
    constexpr int Edge = 2000, Count = 20;
    TZidarUdMIO io;
    io.IEMBitmap()->Add(Picture(Red, Edge, Edge));
    for (int i = 0; i < Count; ++i) {
        if (i > 0)
            io.IEMBitmap()->Add(Picture(Green, 1, 1));
        io.Params(i)->GIF_Action = ioGIF_None;
        io.Params(i)->GIF_XPos = i;
        io.Params(i)->GIF_DelayTime = 1 + i;
    }
    const QTemporaryDir folder;
    ASSERT_TRUE(io.SaveToFile(folder.filePath("long.gif")));

    TGridOnDemand grid;
    ASSERT_TRUE(TZidarUdMIO(static_cast<TIEIOMView&>(grid)).LoadFromFile(folder.filePath("long.gif")));
    ASSERT_EQ(grid.Frames.Count(), Count);
    for (const int index : { Count - 1, 3, 4, 12, 1 }) {
        EXPECT_TRUE(grid.Frames.Peek(index).Source);
        EXPECT_EQ(grid.Frames.Peek(index).DelayTime, 10 * (1 + index));
        const std::shared_ptr<TIEBitmap> frame = grid.Frames.Lend(index);
        ASSERT_EQ(frame->Width(), Edge);
        EXPECT_EQ(frame->GetPixels(index, 0), Green);
        EXPECT_EQ(frame->GetPixels(index + 1, 0), Red);
    }
}

// Else who is cleared away on a later page would still be named there.
TEST(MultiFrameIO, FacesAreKnownOnEachPage)
{
    constexpr int Edge = 100;
    TZidarUdMIO io;
    for (int i = 0; i < 2; ++i) {
        io.IEMBitmap()->Add(Picture(Red, Edge, Edge));
        io.Params(i)->SetXMP_Info(
            "<x:xmpmeta xmlns:x='adobe:ns:meta/'><rdf:RDF xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'>"
            "<rdf:Description xmlns:MP='http://ns.microsoft.com/photo/1.2/' "
            "xmlns:R='http://ns.microsoft.com/photo/1.2/t/Region#'><MP:RegionInfo><rdf:Bag><rdf:li "
            "R:PersonDisplayName='Ann' R:Rectangle='0.1, 0.1, 0.8, 0.8'/></rdf:Bag></MP:RegionInfo></rdf:Description>"
            "</rdf:RDF></x:xmpmeta>");
    }
    QByteArray faces(52, '\0'); // as a camera notes whom it has recognised
    faces.replace(4, 3, "Ann");
    for (const int place : { 24, 26, 28, 30 })
        faces[place] = 100; // in a picture 320 pixels wide
    TIETIFFIFDWriter note;
    note.WriteArrayOfByte(0x61, ttUndefined, faces);
    constexpr QByteArrayView Signature("Panasonic\0\0\0", 12);
    io.IEMBitmap()->Add(Picture(Red, 320, 240));
    io.Params(2)->EXIF_HasEXIFData = true;
    ASSERT_TRUE(io.Params(2)->EXIF_MakerNote->ReadFromBuffer(
        Signature.toByteArray() + note.Layout(uint32_t(Signature.size())), 0, true));
    const QTemporaryDir folder;
    ASSERT_TRUE(io.SaveToFile(folder.filePath("pages.tif")));
    TGridOnDemand grid;
    TZidarUdMIO pages(static_cast<TIEIOMView&>(grid));
    ASSERT_TRUE(pages.LoadFromFile(folder.filePath("pages.tif")));
    for (int i = 0; i < 3; ++i)
        EXPECT_EQ(pages.Params(i)->XMP_Faces.size(), 1) << i;
}

TEST(MultiFrameIO, DamagedPagesEndTheLoadUnlessAllowed)
{
    TTiffMaker maker({});
    for (const int compression : { 1, 12345, 1 }) {
        TTiffMaker::TTags page = MakeTiffImage(maker, "sixteen bytes at");
        page[TiffTags::Compression] = maker.Numbers(ttShort, { uint64_t(compression) });
        maker.PutPage(page);
    }
    TZidarUdMIO io;
    EXPECT_FALSE(io.LoadFromBuffer(maker.File()));
    EXPECT_EQ(io.IEMBitmap()->Count(), 1);
    io.AllowMalformedPages = true;
    EXPECT_TRUE(io.LoadFromBuffer(maker.File()));
    EXPECT_EQ(io.IEMBitmap()->Count(), 4);
}

TEST(MultiFrameIO, ReadsRecordsWithoutImages)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath("pages.tif");
    ASSERT_TRUE(IEReplaceFile(path, MakeTiff({ std::endian::big, false }, 3)));
    TZidarUdMIO io;
    ASSERT_TRUE(io.ParamsFromFile(path));
    EXPECT_EQ(io.ParamsCount(), 3);
    EXPECT_EQ(io.Params(2)->TIFF_ImageDescription, "This is page 2");
    EXPECT_TRUE(io.IEMBitmap()->IsEmpty());
    EXPECT_FALSE(io.ParamsFromBuffer("BM and no more", ioBMP));
    EXPECT_EQ(io.Failure().Kind, iefkDamaged);
}

TEST(MultiFrameIO, RefusesWhatItCantDo)
{
    const QTemporaryDir folder;
    const auto path = [&folder](const char* name) { return folder.filePath(name); };
    TZidarUdMIO io;
    EXPECT_FALSE(io.LoadFromFile(QString()));
    EXPECT_FALSE(io.LoadFromFileAuto(path("missing.gif")));
    ASSERT_TRUE(IEReplaceFile(path("text.gif"), "no image at all"));
    EXPECT_FALSE(io.LoadFromFile(path("text.gif")));
    EXPECT_FALSE(io.Error().isEmpty());

    io.IEMBitmap()->Add(Picture(Red));
    EXPECT_FALSE(io.SaveToFile(path("one.jpg"))) << "holds a single image";
    EXPECT_FALSE(io.Error().isEmpty());
    EXPECT_FALSE(QFile::exists(path("one.jpg")));
    EXPECT_FALSE(io.SaveToFile("  "));

    // The content decides in the end.
    ASSERT_TRUE(io.SaveToFile(path("really.tif"), ioGIF));
    EXPECT_FALSE(io.LoadFromFile(path("really.tif"), false));
    EXPECT_TRUE(io.LoadFromFile(path("really.tif")));
    EXPECT_TRUE(io.LoadFromFileAuto(path("really.tif")));
    EXPECT_FALSE(io.LoadFromFiles({ path("really.tif"), path("missing.tif"), path("really.tif") }));
    EXPECT_EQ(io.IEMBitmap()->Count(), 1 + 4);
    io.IEMBitmap()->OnImageLoaded = [&](int) { io.Abort(); };
    EXPECT_FALSE(io.LoadFromFiles({ path("really.tif"), path("really.tif") }));
    EXPECT_EQ(io.IEMBitmap()->Count(), 1 + 4 + 1);
}

TEST(MultiFrameIO, PagesAreNumberedAsTheyLie)
{
    const QTemporaryDir folder;
    for (const bool isDeleted : { false, true }) {
        TZidarUdMIO io, saved;
        for (int i = 0; i < 3; ++i) {
            io.IEMBitmap()->Add(Picture(Red));
            io.Params(i)->TIFF_PageNumber = isDeleted ? i : 0; // many files don't number them
            io.Params(i)->TIFF_PageCount = isDeleted ? 3 : 0;
        }
        isDeleted ? io.IEMBitmap()->Delete(0) : io.IEMBitmap()->Move(0, 2);
        ASSERT_TRUE(io.SaveToFile(folder.filePath("a.tif")) && saved.LoadFromFile(folder.filePath("a.tif")));
        for (int i = 0; i < saved.ParamsCount(); ++i) {
            EXPECT_EQ(saved.Params(i)->TIFF_PageNumber, i);
            EXPECT_EQ(saved.Params(i)->TIFF_PageCount, isDeleted ? 2 : 3);
        }
    }
}

TEST(MultiFrameIO, EveryPromisedFormatIsSaved)
{
    const QTemporaryDir folder;
    TZidarUdMIO io;
    for (const TRGB color : { Red, Green, Blue })
        io.IEMBitmap()->Add(Picture(color));
    for (const char* name : { "a.ico", "a.dcx", "a.gif" }) {
        const QString path = folder.filePath(name);
        ASSERT_TRUE(io.SaveToFile(path, true)) << name;
        EXPECT_EQ(io.IEMBitmap()->Filename, path);
        TZidarUdMIO back;
        std::vector<int> loaded;
        back.IEMBitmap()->OnImageLoaded = [&](int index) { loaded.push_back(index); };
        ASSERT_TRUE(back.LoadFromFile(path, false)) << name;
        ASSERT_EQ(loaded, (std::vector { 0, 1, 2 }));
        EXPECT_EQ(back.IEMBitmap()->Frame(2).Bitmap->GetPixels(1, 1), Blue);
        EXPECT_FALSE(back.IEMBitmap()->Modified);
        back.IEMBitmap()->Swap(0, 1);
        EXPECT_TRUE(back.IEMBitmap()->Modified);
    }
    ASSERT_TRUE(io.SaveToFile(folder.filePath("a.ps")));
    EXPECT_EQ(Content(folder.filePath("a.ps")).count("showpage"), 3);
}

TEST(MultiFrameIO, GIFFramesAreDitheredAsTheHubSays)
{
    const auto whitePixels = [](TIEDitherMethod method) {
        const auto depth = WithSetting(IEIOSettings().AutoSetBitDepth, false);
        TZidarUdMIO io, back;
        io.DefaultDitherMethod = method;
        auto gray = Picture({ 150, 150, 150 }, 16, 16);
        gray->SetPixels(0, 0, {});
        gray->SetPixels(1, 0, Red); // two colours would be kept as they are
        io.IEMBitmap()->Add(std::move(gray));
        io.Params(0)->BitsPerSample = io.Params(0)->SamplesPerPixel = 1;
        TIEMemoryStream file;
        EXPECT_TRUE(io.SaveToStream(file, ioGIF) && back.LoadFromBuffer(file.data()));
        int count = 0;
        for (int i = 0; i < 256; ++i)
            count += back.IEMBitmap()->Frame(0).Bitmap->GetPixels(i % 16, i / 16).g == 255;
        return count;
    };
    EXPECT_EQ(whitePixels(ieThreshold), 254);
    EXPECT_NEAR(whitePixels(ieOrdered), 150, 20);
}

TEST(MultiFrameIO, AThumbnailAmongThePagesShowsItsPictureAsItIs)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath("a.tif");
    TIEMultiBitmap frames;
    frames.Add(Picture(Red, 60, 40));
    frames.Add(Picture(Red, 15, 10));
    frames.Add(Picture(Green));
    TZidarUdMIO io(frames);
    io.Params(1)->TIFF_NewSubfileType = 1;
    const auto saveAndLoad = [&] {
        ASSERT_TRUE(io.SaveToFile(path));
        frames.Clear();
        ASSERT_TRUE(io.LoadFromFile(path));
    };
    saveAndLoad();
    const auto colors = [&] {
        QList<TRGB> colors;
        for (int i = 0; i < frames.Count(); ++i)
            colors += frames.Lend(i)->GetPixels(2, 2);
        return colors;
    };
    EXPECT_EQ(colors(), QList({ Red, Red, Green }));
    TZidarUdProc(*frames.Frame(0).Bitmap).Negative();
    saveAndLoad();
    const TRGB opposite = { 255, 255, 0 };
    EXPECT_EQ(colors(), QList({ opposite, opposite, Green }));

    for (int i = 0; i < frames.Count(); ++i)
        io.Params(i)->TIFF_NewSubfileType = 1; // as some scanners mark all pages
    TZidarUdProc(*frames.Frame(2).Bitmap).Negative();
    saveAndLoad();
    EXPECT_EQ(colors(), QList({ opposite, opposite, TRGB { 255, 0, 255 } }));
}

TEST(MultiFrameIO, WhatLiesBeforeAFrameIsReadOnce)
{
    struct TCountingBuffer : QBuffer
    {
        qint64 readData(char* data, qint64 size) override { return Count += size, QBuffer::readData(data, size); }
        qint64 Count = 0;
    };
    constexpr int Frames = 2000;
    const auto chunk = [&](const char* name, const QByteArray& data) {
        return name + Number(int(data.size()), 4) + data;
    };
    const QByteArray image =
        Number(40, 4) + Number(1, 4) + Number(2, 4) + Number(0x200001, 4) + QByteArray(24 + 4 + 4, '\0');
    const auto picture = Picture(Red, 1, 1);
    TZidarUdIO still(*picture);
    QBuffer webp;
    ASSERT_TRUE(webp.open(QIODevice::ReadWrite) && still.SaveToStream(webp, ioWEBP));
    const QByteArray frame = chunk("ANMF", QByteArray(12, '\0') + Number(50, 4) + webp.data().sliced(12));
    const QByteArray animation = "WEBP" + chunk("VP8X", Number(2, 4) + QByteArray(6, '\0'))
        + chunk("ANIM", QByteArray(6, '\0')) + frame.repeated(Frames);

    for (const QByteArray& file : { Icon(image, Frames), chunk("RIFF", animation) }) {
        TCountingBuffer stream;
        stream.setData(file);
        ASSERT_TRUE(stream.open(QIODevice::ReadOnly | QIODevice::Unbuffered));
        TZidarUdMIO io;
        EXPECT_TRUE(io.LoadFromStream(stream)) << qPrintable(io.Error());
        EXPECT_EQ(io.IEMBitmap()->Count(), Frames);
        EXPECT_LT(stream.Count, Frames * file.size() / 2);
    }
}

TEST(MultiFrameIO, TextsThatSmallFramesShareTakeFromTheBudget)
{
    const auto picture = Picture(Red, 1, 1);
    TZidarUdIO still(*picture);
    still.Params().XMP_Info = "<x:xmpmeta>" + QByteArray(1 << 20, ' ') + "</x:xmpmeta>";
    QBuffer png;
    ASSERT_TRUE(png.open(QIODevice::ReadWrite) && still.SaveToStream(png, ioPNG));
    const auto base = WithSetting(IEIOSettings().DecodingBudgetBase, 20 << 20);
    const auto perByte = WithSetting(IEIOSettings().DecodingBudgetPerByte, 0);
    TZidarUdMIO io;
    EXPECT_FALSE(io.LoadFromBuffer(Icon(png.data(), 100)));
    EXPECT_TRUE(io.Error().contains("too large")) << qPrintable(io.Error());
    EXPECT_NEAR(io.IEMBitmap()->Count(), 10, 9);
}
