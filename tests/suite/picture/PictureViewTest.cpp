#include "suite/picture/PictureView.h"

#include "imaging/io/hub/IO.h"
#include "imaging/io/registry/FileFormats.h"
#include "tests/controls/files/Fixture.h"
#include "tests/support/Setting.h"

#include <QSemaphore>

namespace {

const bool IsPatient = (TPictureView::Moment = 60000) > 0; // on a busy machine

} // namespace

TEST(PictureView, TurnsGiveTheSamePictureWhenTheFileIsReadAgain)
{
    const TTestFolder folder;
    const TPictureOptions options;
    for (int orientation = 1; orientation <= 8; ++orientation) {
        TIEBitmap bitmap(32, 16);
        std::memset(bitmap.Scanline(0), 255, 8 * 3);
        TZidarUdIO io(bitmap);
        io.Params().EXIF_HasEXIFData = true;
        io.Params().SetOrientation(orientation);
        const QString path = folder.Path(QString::number(orientation) + ".jpg");
        ASSERT_TRUE(io.SaveToFile(path));

        TPictureView view(options);
        ASSERT_TRUE(view.Load({ path }));
        view.RotateCW();
        view.RotatebyEXIFOrientation();
        view.RotateCW();
        view.RotateCW();
        const QImage turned = view.IEBitmap().ToQImage().copy();
        ASSERT_TRUE(view.Load({ path }));
        EXPECT_TRUE(view.IEBitmap().ToQImage() == turned) << orientation;
    }
}

TEST(PictureView, AReducedPictureThatWasTurnedIsSharpWhenEnlarged)
{
    const TTestFolder folder;
    QImage stripes(800, 800, QImage::Format_Grayscale8);
    for (int y = 0; y < stripes.height(); ++y)
        std::memset(stripes.scanLine(y), y % 2 * 255, size_t(stripes.width()));
    ASSERT_TRUE(stripes.save(folder.Path("a.jpg"), nullptr, 100));
    const TPictureOptions options;
    TPictureView view(options);
    view.resize(100, 100);
    view.show();
    ASSERT_TRUE(view.Load({ folder.Path("a.jpg"), { 100, 100 } }));
    view.RotateCW();
    view.SetZoom(100.0 * 800 / view.IEBitmap().Width());
    EXPECT_TRUE(WaitFor([&] {
        const QImage shown = view.Picture();
        return std::abs(qGray(shown.pixel(50, 50)) - qGray(shown.pixel(51, 50))) > 100; // the stripes stand upright
    }));
}

TEST(PictureView, ShowsTheFileThatHasTheNameNow)
{
    const TTestFolder folder;
    for (const auto& [name, color] : { std::pair("a.bmp", Qt::red), { "b.bmp", Qt::green } }) {
        QFile file(folder.WritePicture(name, { 20, 10 }, color));
        ASSERT_TRUE(file.open(QIODevice::ReadWrite));
        ASSERT_TRUE(file.setFileTime(QDateTime::fromSecsSinceEpoch(1'700'000'000), QFile::FileModificationTime));
    }
    const TPictureOptions options;
    TPictureView view(options);
    ASSERT_TRUE(view.Load({ folder.Path("a.bmp") }));
    ASSERT_EQ(rename(qPrintable(folder.Path("b.bmp")), qPrintable(folder.Path("a.bmp"))), 0);
    EXPECT_TRUE(WaitFor([&] { return view.IEBitmap().ToQImage().pixelColor(5, 5) == QColor(Qt::green); }));
}

TEST(PictureView, ACutOffJpegSaysSo)
{
    const TTestFolder folder;
    QImage gray(400, 400, QImage::Format_Grayscale8);
    gray.fill(128); // like what is missing, so that only the note tells the two apart
    ASSERT_TRUE(gray.save(folder.Path("whole.jpg")));
    const QByteArray file = folder.Read("whole.jpg");
    folder.Write("cut.jpg", file.left(file.size() * 2 / 3));
    const TPictureOptions options;
    TPictureView view(options);
    view.resize(400, 400);
    view.show();
    const auto hasNote = [&](const char* name) {
        EXPECT_TRUE(view.Load({ folder.Path(name) }));
        const QImage shown = view.grab().toImage();
        return qGray(shown.pixel(200, 200)) != 128;
    };
    EXPECT_TRUE(hasNote("cut.jpg"));
    EXPECT_FALSE(hasNote("whole.jpg"));
    EXPECT_EQ(view.accessibleName(), "whole.jpg -  (400 x 400)");
}

TEST(PictureView, AnotherPictureEndsTheWaitForASlowOne)
{
    constexpr int Slow = 7003;
    static QSemaphore begun, stopped;
    IERegisterFileFormat({ .FileType = Slow,
        .Extensions = "SLOW",
        .ReadFunction = [](QIODevice&, TIEBitmap&, TIOParams&, TProgressRec& progress, bool) {
            begun.release();
            for (int turn = 0; progress.Report(turn % 100); ++turn)
                QThread::msleep(1);
            stopped.release();
        } });
    const TTestFolder folder;
    const QString quick = folder.Path("a.png"), slow = folder.Write("b.slow");
    ASSERT_TRUE(QImage(20, 10, QImage::Format_RGB32).save(quick));
    const TPictureOptions options;
    TPictureView view(options);
    QString loaded;
    const auto load = [&](const QString& path) {
        const bool complete = view.Load({ path });
        view.WhenLoaded([&loaded, path] { loaded += path; });
        return complete;
    };
    EXPECT_TRUE(load(quick));
    {
        const auto moment = WithSetting(TPictureView::Moment, 10);
        EXPECT_FALSE(load(slow));
    }
    EXPECT_TRUE(view.IsLoading());
    EXPECT_TRUE(view.IsEmpty() && view.Error().isEmpty());
    EXPECT_EQ(view.Path(), slow);
    begun.acquire();
    EXPECT_TRUE(load(quick));
    EXPECT_TRUE(stopped.tryAcquire(1, 60000));
    EXPECT_FALSE(view.IsLoading());
    EXPECT_EQ(view.BitmapRect().size(), QSize(20, 10));
    EXPECT_EQ(loaded, quick + quick);

    const auto moment = WithSetting(TPictureView::Moment, 10);
    load(slow);
    begun.acquire();
    view.ShowNothing();
    EXPECT_TRUE(stopped.tryAcquire(1, 60000));
    QCoreApplication::processEvents();
    EXPECT_TRUE(view.IsEmpty() && view.Path().isEmpty());
}
