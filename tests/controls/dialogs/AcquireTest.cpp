// With SANE's own test device.
#include "controls/dialogs/acquire/AcquireDialogs.h"

#include "controls/framegrid/FrameGrid.h"
#include "imaging/io/hub/IO.h"
#include "imaging/view/View.h"
#include "tests/controls/files/Fixture.h"
#include "tests/support/Dialogs.h"
#include "tests/support/Pictures.h"

#include <QListWidget>
#include <QPushButton>
#include <QTest>

#include <csignal>

namespace {

struct Acquisition : testing::Test
{
    // The library reads its settings once.
    static void SetUpTestSuite()
    {
        static const QTemporaryDir settings;
        const auto write = [](const char* name, const char* text) {
            QFile file(settings.filePath(name));
            ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(text) > 0);
        };
        write("dll.conf", "test\n");
        write("test.conf",
            "number_of_devices 2\nresolution 50.0\nresolution_max 1200.0\ngeometry_max 200.0\ntest-picture \"Grid\"\n");
        QDir(settings.path()).mkdir("dll.d");
        qputenv("SANE_CONFIG_DIR", settings.path().toUtf8());
    }

    static void EndDriver()
    {
        const QDir threads("/proc/self/task");
        for (const QString& thread : threads.entryList(QDir::Dirs | QDir::NoDotAndDotDot)) {
            QFile children(threads.filePath(thread + "/children"));
            if (children.open(QIODevice::ReadOnly))
                for (const QByteArray& process : children.readAll().simplified().split(' '))
                    if (!process.isEmpty())
                        kill(process.toInt(), SIGKILL);
        }
    }

    const TIEAcquireSource Scanner { ieaScanner, "test:0" };
};

} // namespace

// The device draws squares of 10 mm, the first one white.
TEST_F(Acquisition, EveryModeGivesTheDevicesPicture)
{
    const std::tuple<const char*, int, TIEPixelFormat> modes[] = { { "Gray", 1, ie1g }, { "Gray", 8, ie8g },
        { "Gray", 16, ie16g }, { "Color", 1, ie24RGB }, { "Color", 8, ie24RGB }, { "Color", 16, ie48RGB } };
    for (const auto& [mode, depth, format] : modes) {
        SCOPED_TRACE(testing::Message() << mode << depth);
        TZidarUdIO io;
        io.AcquireParams = { Scanner, { "Flatbed", mode, depth, 100, { 0, 0, 51, 26 } } };
        ASSERT_TRUE(io.Acquire()) << qPrintable(io.Error());
        const TIEBitmap& page = *io.IEBitmap();
        EXPECT_EQ(page.PixelFormat(), format);
        EXPECT_EQ(QSize(page.Width(), page.Height()), QSize(200, 102));
        EXPECT_EQ(io.Params().DpiY, 100);
        EXPECT_EQ(page.GetPixels(20, 20), TRGB({ 255, 255, 255 }));
        EXPECT_EQ(page.GetPixels(60, 20), TRGB());
    }
}

TEST_F(Acquisition, AfterAStopOrAFailureAllIsAsItWas)
{
    TIEBitmap picture = NoisyPicture(8, 8);
    TZidarUdIO io(picture);
    io.Params().JPEG_Quality = 33;
    io.AcquireParams = { { ieaScanner, "none:0" } };
    EXPECT_FALSE(io.Acquire());
    EXPECT_TRUE(io.Error().startsWith("The scanner can't be opened"));
    io.AcquireParams = { Scanner, { "Flatbed", "Color", 8, 300 } };
    io.OnProgress = [&](int percent) {
        if (percent > 10)
            io.Abort();
    };
    EXPECT_FALSE(io.Acquire());
    EXPECT_EQ(io.Error(), "");
    io.OnProgress = [](int percent) {
        if (percent > 10)
            EndDriver();
    };
    EXPECT_FALSE(io.Acquire());
    EXPECT_TRUE(io.Error().contains("driver has failed"));
    EXPECT_TRUE(SamePicture(picture, NoisyPicture(8, 8)));
    EXPECT_EQ(io.Params().JPEG_Quality, 33);
}

TEST_F(Acquisition, AWorkerScansIntoAView)
{
    TIEView view;
    TZidarUdIO& io = view.IO();
    io.AsyncMode = true;
    io.AcquireParams = { Scanner, { "Flatbed", "Gray", 8, 100, { 0, 0, 51, 26 } } };
    ASSERT_TRUE(io.Acquire());
    io.AcquireParams = {};
    EXPECT_NE(view.CurrentBitmap().Width(), 200);
    io.WaitThreads();
    EXPECT_EQ(view.CurrentBitmap().Width(), 200);
    EXPECT_TRUE(view.CurrentBitmap().Modified);
    EXPECT_EQ(io.Params().DpiX, 100);
}

TEST_F(Acquisition, AFeedersPagesComeBeforeTheSelectedFrame)
{
    TZidarUdMView grid;
    grid.AppendImage(NoisyPicture(8, 8));
    grid.AppendImage(NoisyPicture(9, 9));
    grid.SetSelectedImage(1);
    std::vector<int> arrived;
    grid.MIO().OnAfterAcquireBitmap = [&](int index) { arrived.push_back(index); };
    grid.MIO().OnAcquireBitmap = [count = 0](TIEBitmap&, int dpi, int) mutable { return dpi != 75 || ++count > 3; };

    WhenShown("SourceDialog", [](QDialog& dialog) {
        ASSERT_TRUE(WaitFor([&] { return dialog.findChild<QListWidget*>()->count() >= 2 && dialog.focusWidget(); }));
        QTest::keyClick(dialog.focusWidget(), Qt::Key_Return);
    });
    WhenShown("ScanDialog", [](QDialog& dialog) {
        const auto isReady = [&] { return Control<QPushButton>(dialog, "Scan").isEnabled(); };
        for (const auto& [list, choice] :
            { std::pair("Feed", "Automatic"), { "Resolution", "75" }, { "Paper", "A6" } }) {
            ASSERT_TRUE(WaitFor(isReady));
            Pick(dialog, list, choice);
        }
        dialog.accept();
    });
    ASSERT_TRUE(Acquire(nullptr, grid.MIO()));
    EXPECT_FALSE(grid.MIO().Aborting());
    EXPECT_EQ(arrived, std::vector({ 1, 2, 3 }));
    EXPECT_EQ(grid.ImageSize(3), QSize(310, 437));
    EXPECT_EQ(grid.ImageWidth(4), 9);
    EXPECT_EQ(grid.MIO().Params(3)->DpiX, 75);
}

TEST_F(Acquisition, ACameraIsAMountedFolderAndASeriesKeepsItsPlace)
{
    const QTemporaryDir runtime;
    const QByteArray before = qgetenv("XDG_RUNTIME_DIR");
    qputenv("XDG_RUNTIME_DIR", runtime.path().toUtf8());
    const QString folder = runtime.filePath("gvfs/mtp:host=Phone/Storage/DCIM/100");
    ASSERT_TRUE(QDir().mkpath(folder));
    TIEBitmap picture = NoisyPicture(8, 8);
    ASSERT_TRUE(TZidarUdIO(picture).SaveToFile(folder + "/a.png"));
    TZidarUdMIO io;
    io.AcquireParams.SelectedSource = IEAcquireSources().last();
    qputenv("XDG_RUNTIME_DIR", before);

    int closes = 0;
    io.OnAcquireClose = [&] { ++closes; };
    ASSERT_TRUE(io.TwainAcquireOpen());
    EXPECT_FALSE(io.TwainAcquireOpen());
    EXPECT_TRUE(io.Acquire() && io.TwainAcquirePages() && io.TwainAcquirePages());
    io.TwainAcquireClose();
    EXPECT_EQ(closes, 1);
    ASSERT_EQ(io.IEMBitmap()->Count(), 2);
    EXPECT_TRUE(SamePicture(*io.IEMBitmap()->Frame(1).Bitmap, picture));
}
