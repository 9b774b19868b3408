#include "controls/imageview/PictureLoader.h"

#include "controls/imageview/ImageView.h"
#include "imaging/io/hub/IO.h"
#include "imaging/io/icc/IccProfile.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/settings/IOSettings.h"
#include "imaging/io/streams/DecodingBudget.h"
#include "imaging/io/streams/MemoryTurn.h"
#include "imaging/view/View.h"
#include "tests/support/Setting.h"

#include <QTemporaryDir>
#include <QtTest>

namespace {

// A photograph whose left half is red, stored with an EXIF orientation.
QString WritePhoto(const QString& path, int width, int height, int orientation = 1)
{
    TIEBitmap bitmap(width, height);
    bitmap.FillRect(0, 0, width / 2 - 1, height - 1, IEMakeColor(250, 0, 0));
    TZidarUdIO io(bitmap);
    io.Params().EXIF_HasEXIFData = true;
    io.Params().SetOrientation(orientation);
    io.Params().InputICCProfile().Assign_AdobeRGB1998();
    EXPECT_TRUE(io.SaveToFile(path, ioJPEG));
    return path;
}

struct RecordingView : TIEView
{
    void IONotify(TIEIOWorkType work) override { Events += work == ieftBeforeLoad ? 'b' : 'a'; }
    void ImageChange() override
    {
        Events += 'c';
        TIEView::ImageChange();
    }
    std::string Events;
};

} // namespace

TEST(PictureLoader, AFaxIsShownInItsShapeWithAllItsPixelsAndEditedAsItIs)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath("fax.jpg");
    for (const auto& [stored, shown] : { std::pair(1145, 2383), { 2290, 4767 } }) {
        TIEBitmap bitmap(1728, stored);
        TZidarUdIO io(bitmap);
        io.Params().UpdateDpi(204, 98);
        ASSERT_TRUE(io.SaveToFile(path));
        TPictureLoader loader;
        TIEView view;
        for (const bool isInShape : { true, false }) {
            ASSERT_TRUE(
                loader.Load(view, { .Path = path, .Size = { isInShape ? 400 : 0, 300 }, .InShape = isInShape }));
            EXPECT_EQ(view.CurrentBitmap().Width(), 1728);
            EXPECT_EQ(view.CurrentBitmap().Height(), isInShape ? shown : stored);
            EXPECT_EQ(view.IO().Params().Height, stored);
        }
    }
}

TEST(PictureLoader, LoadsTheSameWhetherDecodedAheadOrNot)
{
    const QTemporaryDir folder;
    const TPictureWish wish {
        .Path = WritePhoto(folder.filePath("a.jpg"), 800, 600, 6), .Size = { 200, 150 }, .Upright = true
    };
    for (const bool ahead : { false, true }) {
        TPictureLoader loader;
        RecordingView view;
        if (ahead)
            loader.DecodeAhead({ wish });
        EXPECT_TRUE(loader.Load(view, wish));
        EXPECT_EQ(view.Events, "bca");
        EXPECT_EQ(QSize(view.CurrentBitmap().Width(), view.CurrentBitmap().Height()),
            QSize(150, 200)); // a quarter, and turned
        EXPECT_GT(view.CurrentBitmap().GetPixels(75, 10).r, 200); // left is up now
        EXPECT_LT(view.CurrentBitmap().GetPixels(75, 190).r, 50);
        EXPECT_EQ(view.IO().Params().JPEG_ScaleUsed, 4);
        EXPECT_EQ(view.IO().Params().EXIF_Orientation, 6);
        EXPECT_EQ(view.IO().Params().Filename, wish.Path);
        EXPECT_TRUE(view.CurrentBitmap().ColorProfile);
    }
}

TEST(PictureLoader, GivesAnEnlargedPictureItsFullDetail)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath("lines.jpg");
    TIEBitmap lines(800, 800);
    for (int x = 0; x < 800; x += 8)
        lines.FillRect(x, 0, x + 3, 799, clWhite);
    ASSERT_TRUE(TZidarUdIO(lines).SaveToFile(path, ioJPEG));

    TZidarUdView view;
    view.resize(100, 100);
    view.show();
    TPictureLoader loader;
    ASSERT_TRUE(loader.Load(view, { .Path = path, .Size = { 100, 100 } }));
    EXPECT_EQ(view.CurrentBitmap().Width(), 100);
    view.SetZoom(100);
    const auto contrast = [&] {
        const QImage shown = view.Picture();
        int darkest = 255, brightest = 0;
        for (int x = 20; x < 80; ++x) {
            darkest = std::min(darkest, qGray(shown.pixel(x, 50)));
            brightest = std::max(brightest, qGray(shown.pixel(x, 50)));
        }
        return brightest - darkest;
    };
    EXPECT_LT(contrast(), 20);
    EXPECT_TRUE(QTest::qWaitFor([&] { return contrast() > 200; }, 60000));
}

TEST(PictureLoader, DecodesAFileAgainThatHasChanged)
{
    const QTemporaryDir folder;
    const TPictureWish wish { .Path = WritePhoto(folder.filePath("a.jpg"), 80, 60), .Size = { 100, 100 } };
    TPictureLoader loader;
    loader.DecodeAhead({ wish });
    WritePhoto(wish.Path, 90, 60);
    TIEView view;
    EXPECT_TRUE(loader.Load(view, wish));
    EXPECT_EQ(view.CurrentBitmap().Width(), 90);
}

TEST(PictureLoader, TakesAPictureForAnotherSizeOnlyWhereThatMakesNoDifference)
{
    const QTemporaryDir folder;
    const QString path = WritePhoto(folder.filePath("a.jpg"), 800, 600);
    for (const auto& [size, width] : { std::pair(QSize(190, 190), 200), std::pair(QSize(500, 500), 800) }) {
        TPictureLoader loader;
        loader.DecodeAhead({ { .Path = path, .Size = { 200, 150 } } });
        TIEView view;
        EXPECT_TRUE(loader.Load(view, { .Path = path, .Size = size }));
        EXPECT_EQ(view.CurrentBitmap().Width(), width);
    }
}

TEST(PictureLoader, FailsCleanly)
{
    const QTemporaryDir folder;
    QFile file(folder.filePath("a.jpg"));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write("no picture");
    file.close();
    TIEView view;
    EXPECT_TRUE(view.CurrentBitmap().Allocate(10, 10));
    TPictureLoader loader;
    for (const QString& path : { file.fileName(), folder.filePath("missing.jpg") }) {
        loader.DecodeAhead({ { .Path = path } });
        EXPECT_FALSE(loader.Load(view, { .Path = path }));
        EXPECT_TRUE(view.CurrentBitmap().IsEmpty());
        EXPECT_FALSE(loader.Error().isEmpty());
    }
}

TEST(PictureLoader, KeepsUpWithWishesThatChangeAllTheTime)
{
    const QTemporaryDir folder;
    std::vector<TPictureWish> wishes;
    for (int i = 0; i < 12; ++i)
        wishes.push_back({ .Path = WritePhoto(folder.filePath(QString::number(i) + ".jpg"), 300 + i, 200) });
    TPictureLoader loader;
    TIEView view;
    for (size_t i = 0; i + 2 < wishes.size(); ++i) {
        loader.DecodeAhead({ wishes[i + 1], wishes[i + 2], wishes[i] });
        EXPECT_TRUE(loader.Load(view, wishes[i]));
        EXPECT_EQ(view.CurrentBitmap().Width(), 300 + int(i));
    }
}

TEST(PictureLoader, LeavesLargeNeighboursUntilSomebodyAsksForThem)
{
    constexpr int Large = 7001;
    static std::atomic<int> decoded;
    IERegisterFileFormat({ .FileType = Large,
        .Extensions = "LARGE",
        .ReadFunction = [](QIODevice&, TIEBitmap& bitmap, TIOParams&, TProgressRec& progress, bool) {
            if (IEClaimDecoded(double(TIEMemoryTurn::Shared()) / 4, progress) && bitmap.Allocate(8, 8, ie24RGB))
                ++decoded;
        } });
    const auto budget = WithSetting(IEIOSettings().DecodingBudgetBase, TIEMemoryTurn::Shared());
    const QTemporaryDir folder;
    QFile file(folder.filePath("a.large"));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write("its reader doesn't look") > 0);
    file.close();
    const TPictureWish wish { file.fileName() };
    const TPictureWish small { WritePhoto(folder.filePath("a.jpg"), 8, 8) };
    TPictureLoader loader;
    TIEView view;
    loader.DecodeAhead({ wish, small });
    EXPECT_TRUE(loader.Load(view, small));
    EXPECT_EQ(decoded, 0);
    EXPECT_TRUE(loader.Load(view, wish));
    EXPECT_EQ(decoded, 1);
}

TEST(PictureLoader, GivesUpOnAFileThatNeverComes)
{
    constexpr int Stalling = 7002;
    static QSemaphore begun, stall, returned;
    IERegisterFileFormat({ .FileType = Stalling, .Extensions = "STALL", .ReadFunction = [](auto&&...) {
                              begun.release();
                              stall.acquire();
                              returned.release();
                          } });
    const QTemporaryDir folder;
    const TPictureWish wish { WritePhoto(folder.filePath("a.stall"), 8, 8) };
    TPictureLoader loader;
    loader.DecodeAhead({ wish });
    begun.acquire();
    const std::atomic<bool> stopped = true;
    EXPECT_FALSE(loader.Decode(wish, stopped));
    stall.release();
    returned.acquire();
}
