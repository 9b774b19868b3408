#include "suite/picture/PictureView.h"

#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/io/hub/IO.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/processing/geometry/Orientation.h"
#include "imaging/processing/geometry/Rotate.h"
#include "suite/picture/PictureTexts.h"
#include "suite/picture/ZoomCommands.h"
#include "tests/controls/files/Fixture.h"
#include "tests/support/Pictures.h"
#include "tests/support/Setting.h"

#include <QColorSpace>
#include <QSemaphore>
#include <QWheelEvent>

#include <random>

namespace {

const bool IsPatient = (TPictureView::Moment = 60000) > 0; // on a busy machine

// Large shapes, which a reduced copy shows too, with fine lines.
QImage Blots(QSize size)
{
    QImage image(size, QImage::Format_RGB32);
    for (int y = 0; y < size.height(); ++y)
        for (int x = 0; x < size.width(); ++x) {
            const int blot = int(100 + 60 * std::sin(x / 17.0) + 60 * std::cos(y / 13.0 + x / 90.0));
            image.setPixel(x, y, qRgb(blot, x * 255 / size.width(), x % 3 == 0 ? 255 - blot : blot));
        }
    return image;
}

double Difference(const QImage& a, const QImage& b)
{
    double sum = 0;
    for (int y = 0; y < a.height(); ++y)
        for (int x = 0; x < a.width(); ++x)
            sum += std::abs(qRed(a.pixel(x, y)) - qRed(b.pixel(x, y)));
    return sum;
}

// Decoded no larger than the view.
void Show(TPictureView& view, const QString& path, QSize size)
{
    view.resize(size);
    view.show();
    ASSERT_TRUE(view.Load({ path, size }));
}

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
        EXPECT_EQ(view.IgnoresOrientation(), orientation > 1);
        TPictureView upright(options);
        ASSERT_TRUE(upright.Load({ .Path = path, .Upright = true }));
        for (int time = 0; time < 2; ++time) {
            view.RotatebyEXIFOrientation();
            EXPECT_TRUE(view.CurrentBitmap().ToQImage() == upright.CurrentBitmap().ToQImage()) << orientation;
            EXPECT_EQ(SizeText(view), orientation < 5 ? " -  (32 x 16)" : " -  (16 x 32)");
            view.RotateCW();
            EXPECT_EQ(SizeText(view), orientation < 5 ? " -  (16 x 32)" : " -  (32 x 16)");
        }
        EXPECT_FALSE(view.IgnoresOrientation());
        const QImage turned = view.CurrentBitmap().ToQImage().copy();
        ASSERT_TRUE(view.Load({ path }));
        EXPECT_TRUE(view.CurrentBitmap().ToQImage() == turned) << orientation;

        io.Params().SetOrientation(orientation % 8 + 1); // another program turns the file
        ASSERT_TRUE(io.InjectJpegEXIF(path) && view.Load({ path }) && upright.Load({ .Path = path, .Upright = true }));
        EXPECT_TRUE(view.CurrentBitmap().ToQImage() == upright.CurrentBitmap().ToQImage()) << orientation;
    }
}

TEST(PictureView, ZoomCountsPixelsOfThePhotoAndShowsThemWithoutAJump)
{
    const TTestFolder folder;
    const TPictureOptions options;
    const QString path = folder.Path("a.jpg");
    for (int orientation = 1; orientation <= 8; ++orientation) {
        SCOPED_TRACE(orientation);
        TZidarUdIO photo;
        photo.IEBitmap()->FromQImage(Blots({ 1203, 905 })); // no multiple of what becomes one pixel
        photo.Params().EXIF_HasEXIFData = true;
        photo.Params().SetOrientation(orientation);
        photo.Params().JPEG_Progressive = orientation == 3;
        ASSERT_TRUE(photo.SaveToFile(path));
        ASSERT_TRUE(photo.LoadFromFile(path));
        IEApplyEXIFOrientation(*photo.IEBitmap(), orientation);
        IETurnBitmap(*photo.IEBitmap(), 3);
        const QImage whole = photo.IEBitmap()->ToQImage().convertToFormat(QImage::Format_RGB32);

        TPictureView view(options);
        view.resize(200, 150);
        view.show();
        ASSERT_TRUE(view.Load({ path, { 200, 150 }, ioJPEG_AUTOCALC, true }));
        EXPECT_LT(view.CurrentBitmap().Width() * 4, whole.width() + whole.height());
        view.RotateCW();
        EXPECT_EQ(view.PageSize(), whole.size());
        EXPECT_NEAR(view.Zoom(), 100 * std::min(200.0 / whole.width(), 150.0 / whole.height()), 1e-9);
        view.SetZoom(100);
        const QImage coarse = view.Picture();
        const auto seen = [&](int shift = 0) { return whole.copy(view.Look().Part.translated(shift, shift)); };
        EXPECT_LT(Difference(coarse, seen()), Difference(coarse, seen(2)));
        EXPECT_LT(Difference(coarse, seen()), Difference(coarse, seen(-2)));
        EXPECT_TRUE(WaitFor([&] { return view.Picture() == seen(); }));
        for (const QPoint corner : { QPoint(), QPoint(whole.width(), whole.height()) }) {
            view.CenterOn(corner);
            EXPECT_TRUE(WaitFor([&] { return view.Picture() == seen(); }));
        }
    }
}

// At random, since each filter, turn and reduction has sizes and offsets of its own to round.
TEST(PictureView, PicturesWithOddSidesAreDrawnWhollyAndNothingElse)
{
    const uint32_t seed =
        qEnvironmentVariableIsSet("TEST_SEED") ? qgetenv("TEST_SEED").toUInt() : std::random_device()();
    SCOPED_TRACE(testing::Message() << "again with TEST_SEED=" << seed);
    std::mt19937 random(seed);
    const auto upTo = [&](int most) { return 1 + int(random() % uint32_t(most)); };
    constexpr QRgb Outside = 0xFFFF00FF;
    const TTestFolder folder;
    const TPictureOptions options;
    for (int i = 0; i < 24; ++i) {
        const bool isPhoto = i % 3 > 0;
        const int side = upTo(3) == 1 ? 8 : 900;
        TZidarUdIO file;
        *file.IEBitmap() = NoisyPicture(upTo(side), upTo(900), isPhoto ? ie8g : ie32RGB, !isPhoto);
        file.Params().EXIF_HasEXIFData = true;
        file.Params().SetOrientation(upTo(8));
        const QString path = folder.Path(QString::number(i) + (isPhoto ? ".jpg" : ".png"));
        ASSERT_TRUE(file.SaveToFile(path));
        TPictureView view(options);
        view.SetBackground(IEMakeColor(255, 0, 255));
        Show(view, path, { upTo(200), upTo(200) });
        for (int step = 0; step < 20; ++step) {
            view.SetZoomFilter(TResampleFilter(random() % (rfProjectWB + 1)));
            view.SetBackgroundStyle(TIEBackgroundStyle(random() % (iebsGlow + 1)));
            switch (upTo(6)) {
            case 1:
                view.RotateCW();
                break;
            case 2:
                view.RotatebyEXIFOrientation();
                break;
            case 3:
                view.resize(upTo(200), upTo(200));
                break;
            case 4:
                view.ScrollBy(upTo(400) - 200, upTo(400) - 200);
                break;
            default:
                view.SetZoom(upTo(2) == 1 ? 100.0 / upTo(9) : upTo(30000) / 100.0);
            }
            QCoreApplication::processEvents();
            EXPECT_FALSE(view.Overview(1.0 / upTo(20)).isNull());
            const QImage shown = view.Picture();
            const QRect page = view.PageToView().mapRect(QRectF({}, view.PageSize())).toRect();
            for (int y = std::max(page.top() + 1, 0); y < std::min(page.bottom(), shown.height()); ++y)
                for (int x = std::max(page.left() + 1, 0); x < std::min(page.right(), shown.width()); ++x)
                    ASSERT_NE(shown.pixel(x, y), Outside) << x << ", " << y << " at " << view.Zoom() << " %";
        }
    }
}

TEST(PictureView, AHugePictureIsTurnedBesideTheWindow)
{
    const TTestFolder folder;
    const TPictureOptions options;
    TPictureView view(options);
    const QString path = folder.WritePicture("a.png", { 3000, 2000 }), other = folder.WritePicture("b.png", { 5, 4 });
    Show(view, path, { 100, 100 });
    view.SetZoom(100);
    view.CenterOn({ 700, 300 });
    {
        const auto moment = WithSetting(TPictureView::Moment, 0);
        view.RotateCW();
    }
    EXPECT_TRUE(WaitFor([&] { return !view.IsLoading(); }));
    EXPECT_EQ(view.PageSize(), QSize(2000, 3000));
    EXPECT_EQ(view.VisibleRect().center(), QPointF(1700, 700));
    {
        const auto moment = WithSetting(TPictureView::Moment, 0);
        view.RotateCW();
        view.RotateCW(); // its turn comes after that
    }
    EXPECT_TRUE(WaitFor([&] { return !view.IsLoading() && view.VisibleRect().center() == QPointF(300, 2300); }));
    {
        const auto moment = WithSetting(TPictureView::Moment, 0);
        view.RotateCW();
    }
    EXPECT_TRUE(view.Load({ other })); // nobody waits for the first any more
    QCoreApplication::processEvents();
    EXPECT_EQ(view.PageSize(), QSize(5, 4));
}

TEST(PictureView, TheWheelGoesFromPresetToPresetAtThePointer)
{
    const TTestFolder folder;
    const TPictureOptions options;
    TPictureView view(options);
    view.resize(500, 500);
    view.show();
    ASSERT_TRUE(view.Load({ folder.WritePicture("a.png", { 2000, 1000 }) }));
    ASSERT_EQ(view.Zoom(), 25); // fitted
    const QPointF at(400, 150);
    const auto turn = [&](int notches) {
        QWheelEvent event(
            at, view.viewport()->mapToGlobal(at), {}, { 0, 120 * notches }, {}, {}, Qt::NoScrollPhase, false);
        QApplication::sendEvent(view.viewport(), &event);
        return view.Zoom();
    };
    const QPointF there = view.ToImage(at);
    for (const int preset : { 30, 40, 50 })
        EXPECT_EQ(turn(1), preset);
    EXPECT_EQ(turn(-3), 25);
    EXPECT_TRUE(view.IsFitted());
    EXPECT_EQ(turn(8), 300);
    EXPECT_LT((view.ToImage(at) - there).manhattanLength(), 2); // also where the edges were in the way
    view.ZoomCommands().SetCustomZoom(237);
    view.ZoomCommands().StepZoomIn();
    EXPECT_EQ(view.Zoom(), 238);
    EXPECT_EQ(turn(-1), 200);
}

TEST(PictureView, ARawFileThatCantBeReadSmallerIsShownWhole)
{
    const TPictureOptions options;
    TPictureView view(options);
    view.resize(100, 80);
    view.show();
    const QImage image = Blots({ 100, 80 });
    view.CurrentBitmap().FromQImage(image);
    TIOParams& params = view.IO().Params();
    params.FileType = ioRAW;
    params.RAW_HalfSize = true;
    std::tie(params.OriginalWidth, params.OriginalHeight) = std::pair(100, 80);
    view.ExpectPhoto(TPhotoFile::CopyOf(params, {}));
    view.Update();
    EXPECT_EQ(view.Picture(), image);
    EXPECT_EQ(view.Reduction(), 1);
}

TEST(PictureView, APhotoThatIsReadAgainStaysSharpAndInItsPlace)
{
    const TTestFolder folder;
    TPictureOptions options;
    const QString path = folder.Path("a.jpg");
    QImage photo = Blots({ 1203, 905 });
    photo.setColorSpace(QColorSpace::AdobeRgb);
    ASSERT_TRUE(photo.save(path));
    TPictureView view(options);
    Show(view, path, { 200, 150 });
    view.RotateCW();
    for (const int zoom : { 100, 60 }) {
        view.SetZoom(zoom);
        view.CenterOn({ 150, 200 });
        EXPECT_TRUE(WaitFor([&] { return !view.Picture().isNull() && view.IsPhotoRead(); }));
        const QImage sharp = view.Picture();
        TZidarUdIO rated;
        ASSERT_TRUE(rated.ParamsFromFile(path));
        rated.Params().EXIF_HasEXIFData = true;
        rated.Params().EXIF_XPRating = zoom / 20;
        ASSERT_TRUE(rated.InjectJpegEXIF(path));
        view.FollowFile();
        EXPECT_EQ(view.Picture(), sharp) << zoom;
        options.JpegScale = zoom == 100 ? ioJPEG_HALF : ioJPEG_QUARTER;
        EXPECT_EQ(view.Picture(), sharp) << zoom;
        IEGlobalSettings().EnableCMS = zoom == 100;
        view.ReadAgain();
        EXPECT_GT(Difference(view.Picture(), sharp), 1000) << zoom;
        EXPECT_EQ(view.Zoom(), zoom);
    }
}

TEST(PictureView, WhatIsSeenInTheMiddleStaysThereWhenThePictureIsTurned)
{
    const TTestFolder folder;
    const TPictureOptions options;
    const QString path = folder.Path("a.jpg");
    ASSERT_TRUE(Blots({ 1200, 900 }).save(path));
    TPictureView view(options);
    Show(view, path, { 200, 100 });
    view.SetZoom(100);
    view.CenterOn({ 800, 300 });
    const auto isInTheMiddle = [&view](QPointF place) {
        return (view.VisibleRect().center() - place).manhattanLength() < 3;
    };
    view.RotateCW();
    EXPECT_TRUE(isInTheMiddle({ 600, 800 }));
    view.RotateCW();
    EXPECT_TRUE(isInTheMiddle({ 400, 600 }));
}

TEST(PictureView, AFileThatWasReplacedGivesNoPixelsToTheOldPicture)
{
    const TTestFolder folder;
    const TPictureOptions options;
    const QString path = folder.Path("a.jpg");
    ASSERT_TRUE(Blots({ 800, 800 }).save(path));
    TPictureView view(options);
    Show(view, path, { 100, 100 });
    QImage other(800, 800, QImage::Format_RGB32);
    other.fill(Qt::green);
    ASSERT_TRUE(other.save(folder.Path("b.jpg")));
    ASSERT_EQ(rename(qPrintable(folder.Path("b.jpg")), qPrintable(path)), 0);
    view.SetZoom(100);
    const auto isGreen = [&] { return QColor(view.Picture().pixel(50, 50)).green() > 250; };
    const auto wasLoaded = [&] { return QColor(view.CurrentBitmap().ToQImage().pixel(50, 50)).green() > 250; };
    EXPECT_TRUE(WaitFor([&] { return isGreen() || wasLoaded(); }));
    EXPECT_TRUE(wasLoaded());
    EXPECT_EQ(view.Zoom(), 100);
}

TEST(PictureView, APhotoThatIsTurnedWhileItsNewVersionIsReadHasThatOnesSize)
{
    const TTestFolder folder;
    const TPictureOptions options;
    const QString path = folder.Path("a.jpg");
    ASSERT_TRUE(Blots({ 800, 600 }).save(path));
    TPictureView view(options);
    Show(view, path, { 100, 100 });
    ASSERT_TRUE(Blots({ 1200, 1000 }).save(path));
    {
        const auto moment = WithSetting(TPictureView::Moment, 0);
        view.FollowFile();
    }
    view.RotateCW();
    EXPECT_TRUE(WaitFor([&] { return view.PageSize() == QSize(1000, 1200); }));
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
    EXPECT_TRUE(WaitFor([&] { return view.CurrentBitmap().ToQImage().pixelColor(5, 5) == QColor(Qt::green); }));
}

TEST(PictureView, ShowsTheFileThatItNamesThoughOthersExchangeNames)
{
    const TTestFolder folder;
    const QString red = folder.WritePicture("a.bmp", { 20, 10 }, Qt::red),
                  green = folder.WritePicture("b.bmp", { 20, 10 }, Qt::green);
    const TPictureOptions options;
    for (int i = 0; i < 10; ++i) {
        TPictureView view(options);
        {
            const TExchange other(red, green);
            view.Load({ red });
        }
        const QString seen = IEIsSameFile(view.File().Id, IEIdOfFile(red)) ? red : green;
        if (!view.IsLoading())
            EXPECT_EQ(view.CurrentBitmap().ToQImage().pixelColor(5, 5), QImage(seen).pixelColor(5, 5)) << i;
        const auto isRight = [&] {
            return view.CurrentBitmap().ToQImage().pixelColor(5, 5) == QImage(view.Path()).pixelColor(5, 5)
                && view.File().IsThere();
        };
        ASSERT_TRUE(WaitFor(isRight)) << i;
    }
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
