// What a hub loads into, and what it tells the view.
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/codecs/gif/GifCodec.h"
#include "imaging/codecs/tiff/TiffPages.h"
#include "imaging/io/hub/IO.h"
#include "imaging/io/icc/IccProfile.h"
#include "imaging/io/multiframe/MultiFrameIO.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/settings/IOSettings.h"
#include "imaging/view/View.h"
#include "platform/ByteReader.h"
#include "platform/Streams.h"
#include "tests/support/Codecs.h"
#include "tests/support/Setting.h"

#include <gtest/gtest.h>

namespace {

QByteArray FileOf(TIEBitmap bitmap, int fileType, const std::function<void(TIOParams&)>& options = {})
{
    TZidarUdIO io(bitmap);
    if (options)
        options(io.Params());
    TIEMemoryStream file;
    EXPECT_TRUE(io.SaveToStream(file, fileType));
    return file.data();
}

std::vector<int> WidthsOfFrames(const QByteArray& file)
{
    TZidarUdMIO io;
    io.LoadFromBuffer(file);
    std::vector<int> widths;
    for (int i = 0; i < io.IEMBitmap()->Count(); ++i)
        widths.push_back(io.IEMBitmap()->Frame(i).Bitmap->Width());
    return widths;
}

} // namespace

TEST(HubTargets, AViewHearsOfTheLoadAndMayEndFirst)
{
    const QByteArray file = FileOf(Rainbow(8, 6), ioPNG);
    auto view = std::make_unique<TIEView>();
    QStringList events;
    view->OnBeforeLoadImage = [&] { events << (view->ProgressTask == ietLoading ? "before" : "no task"); };
    view->OnImageLoaded = [&] { events << QStringLiteral("loaded %1").arg(view->CurrentBitmap().Width()); };
    view->OnIONotify = [&](TIEIOWorkType work) { events << QString::number(work); };
    TZidarUdIO io(*view);
    ASSERT_TRUE(io.LoadFromBuffer(file));
    EXPECT_EQ(events.join(", "), "before, 0, loaded 8, 1");
    EXPECT_EQ(view->ProgressTask, ietUnknown);

    view.reset();
    EXPECT_EQ(io.AttachedZidarUd(), nullptr);
    EXPECT_EQ(io.IEBitmap(), nullptr);
    io.SetAttachedZidarUd(nullptr);
    EXPECT_TRUE(io.LoadFromBuffer(file));
}

TEST(HubTargets, AnAttachedImageGetsLoadsAndGivesSaves)
{
    QImage image;
    TZidarUdIO io(image);
    ASSERT_TRUE(io.LoadFromBuffer(FileOf(Rainbow(8, 6), ioPNG)));
    EXPECT_EQ(CountDifferent(TIEBitmap(image), Rainbow(8, 6)), 0);
    image.fill(Qt::red);
    TIEMemoryStream file;
    ASSERT_TRUE(io.SaveToStream(file, ioPNG));
    EXPECT_EQ(QImage::fromData(file.data()).pixelColor(3, 3), QColor(Qt::red));
}

TEST(HubTargets, RawPixelsTakeTheSizeOfTheBitmap)
{
    TIEBitmap bitmap(8, 6);
    ASSERT_TRUE(TZidarUdIO(bitmap).LoadFromBuffer(FileOf(Rainbow(8, 6), ioBMPRAW), ioBMPRAW));
    EXPECT_EQ(CountDifferent(bitmap, Rainbow(8, 6)), 0);
}

TEST(HubTargets, ABareGIFFrameMovesItsLayer)
{
    TIEView view;
    view.IO().Params().GIF_RAWLoad = true;
    ASSERT_TRUE(view.IO().LoadFromBuffer(FileOf(Rainbow(8, 6), ioGIF, [](TIOParams& p) { p.GIF_XPos = 5; })));
    EXPECT_EQ(view.Layer(0).PosX, 5);
}

TEST(HubTargets, WithoutAnEngineThePictureStays)
{
    const QByteArray file = FileOf(Rainbow(8, 6), ioWEBP);
    const auto engine = WithSetting(IEIOSettings().ActiveWebPEngine, ieenNone);
    TIEBitmap bitmap = Rainbow(3, 3);
    TZidarUdIO io(bitmap);
    io.OnFinishWork = [] { ADD_FAILURE(); };
    EXPECT_FALSE(io.LoadFromBuffer(file, ioWEBP));
    EXPECT_EQ(bitmap.Width(), 3);
}

TEST(HubTargets, ALoadKeepsTheColorSettingOfItsStart)
{
    const QByteArray file =
        FileOf(Rainbow(64, 200), ioTIFF, [](TIOParams& p) { p.InputICCProfile().Assign_AdobeRGB1998(); });
    TZidarUdIO plain, managed;
    ASSERT_TRUE(plain.LoadFromBuffer(file));
    IEGlobalSettings().EnableCMS = true;
    EXPECT_TRUE(managed.LoadFromBuffer(file));
    TIEView view;
    view.OnBeforeLoadImage = [] { IEGlobalSettings().EnableCMS = false; };
    ASSERT_TRUE(view.IO().LoadFromBuffer(file));
    EXPECT_GT(CountDifferent(*plain.IEBitmap(), *managed.IEBitmap()), 0);
    EXPECT_EQ(CountDifferent(view.CurrentBitmap(), *managed.IEBitmap()), 0);
}

TEST(HubStreams, PagesAreInsertedReplacedAndDeleted)
{
    TIEMemoryStream file;
    const auto put = [&](int width, int index, int (TZidarUdIO::*method)(QIODevice&)) {
        TIEBitmap page = Rainbow(width, 4);
        TZidarUdIO io(page);
        io.Params().SetImageIndex(index);
        return (io.*method)(file);
    };
    EXPECT_EQ(put(10, 0, &TZidarUdIO::InsertToStreamTIFF), 1);
    EXPECT_EQ(put(200, 0, &TZidarUdIO::InsertToStreamTIFF), 2);
    EXPECT_EQ(put(30, 1, &TZidarUdIO::ReplaceStreamTIFF), 2);
    EXPECT_EQ(WidthsOfFrames(file.data()), (std::vector { 200, 30 }));
    EXPECT_EQ(IEDeleteTIFFPage(file, 0), 1);
    EXPECT_EQ(WidthsOfFrames(file.data()), std::vector { 30 });
    EXPECT_LT(file.size(), 200 * 4 * 3);
    EXPECT_EQ(IEDeleteTIFFPage(file, 0), 0) << "the last one stays";
    EXPECT_EQ(WidthsOfFrames(file.data()), std::vector { 30 });
}

TEST(HubStreams, GIFFramesAreInsertedAndDeleted)
{
    TIEMemoryStream file;
    file.buffer() = FileOf(Rainbow(8, 6), ioGIF);
    TZidarUdIO io;
    io.Params().SetImageIndex(1);
    TProgressRec progress = io.Progress();
    EXPECT_EQ(IEInsertToStreamGIF(file, Rainbow(12, 6), io.Params(), progress), 2);
    EXPECT_EQ(IEDeleteGIFFrameStream(file, 0), 1);
    EXPECT_EQ(WidthsOfFrames(file.data()), std::vector { 12 });
}

TEST(HubFormats, TexturesKeepTheirAlphaAndCubesHaveSixFaces)
{
    TIEBitmap texture = Rainbow(5, 5);
    texture.AlphaFillRect(1, 1, 2, 2, 77);
    QByteArray file = FileOf(texture, ioDDS);
    file.insert(128, QByteArray(5 * 5 * 4 * 5, '\0'));
    IEStoreLE32(file.data() + 112, 0xFE00);
    TZidarUdMIO io;
    ASSERT_TRUE(io.LoadFromBuffer(file));
    ASSERT_EQ(io.IEMBitmap()->Count(), 6);
    EXPECT_EQ(CountDifferent(*io.IEMBitmap()->Frame(5).Bitmap, texture), 0);
}

TEST(HubFormats, TheSystemReadsWhatNoOwnCodecKnows)
{
    TIEMemoryStream file;
    const TIEBitmap picture = Rainbow(8, 6);
    ASSERT_TRUE(picture.ToQImage().save(&file, "XPM"));
    TZidarUdIO io;
    ASSERT_TRUE(io.LoadFromBuffer(file.data())) << qPrintable(io.Error());
    EXPECT_EQ(io.Params().FileType, ioOtherWIC);
    EXPECT_EQ(CountDifferent(*io.IEBitmap(), Rainbow(8, 6)), 0);
}

TEST(HubTargets, TheRecordTellsNothingOfTheFileBefore)
{
    TZidarUdMIO pages;
    for (int i = 0; i < 3; ++i)
        pages.IEMBitmap()->Add(Rainbow(90, 70));
    TIEMemoryStream before;
    ASSERT_TRUE(pages.SaveToStream(before, ioTIFF));
    for (const auto& format : IEFileFormats().All()) {
        if (!format->ReadFunction || !format->WriteFunction || format->FileType == ioBMPRAW)
            continue;
        SCOPED_TRACE(format->FullName.toStdString());
        const QByteArray file = FileOf(Rainbow(64, 64), format->FileType);
        TZidarUdIO fresh, used;
        ASSERT_TRUE(used.LoadFromBuffer(before.data()));
        used.Params().BitsPerSample = used.Params().SamplesPerPixel = 7;
        used.Params().UpdateDpi(77, 77);
        used.Params().ColorMap.resize(7);
        used.Params().TIFF_PageNumber = 1;
        const auto facts = [&](TZidarUdIO& io) {
            EXPECT_TRUE(io.LoadFromBuffer(file, format->FileType));
            const TIOParams& p = io.Params();
            return std::vector { p.Width, p.Height, p.OriginalWidth, p.OriginalHeight, p.ImageCount, p.BitsPerSample,
                p.SamplesPerPixel, p.DpiX, p.DpiY, int(p.ColorMap.size()) };
        };
        EXPECT_EQ(facts(used), facts(fresh));
    }
}

TEST(HubTargets, ANewDCXFileIsAllThatItsStreamHolds)
{
    TIEBitmap bitmap = Rainbow(8, 6);
    TIEMemoryStream stream;
    stream.write(QByteArray(5000, 'x'));
    ASSERT_TRUE(TZidarUdIO(bitmap).SaveToStreamDCX(stream));
    EXPECT_EQ(stream.data(), FileOf(bitmap, ioDCX));
    EXPECT_TRUE(stream.atEnd());
}

TEST(HubTargets, ALoadShowsAllChannelsAgain)
{
    TIEView view;
    view.SetVisibleChannel(ievcRed);
    ASSERT_TRUE(view.IO().LoadFromBuffer(FileOf(Rainbow(8, 6), ioPNG)));
    EXPECT_EQ(view.VisibleChannel(), ievcAll);
}
