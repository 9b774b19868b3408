#include "imaging/bitmap/Exception.h"
#include "imaging/drawing/Canvas.h"
#include "imaging/io/hub/IO.h"
#include "imaging/io/icc/IccProfile.h"
#include "imaging/io/multiframe/MultiFrameIO.h"
#include "imaging/io/printing/PrintJob.h"
#include "tests/support/Layers.h"
#include "tests/support/Pdf.h"
#include "tests/support/Pictures.h"

#include <QBuffer>
#include <QPainter>
#include <QPdfWriter>
#include <QTemporaryDir>

#include <csignal>
#include <sys/resource.h>
#include <thread>

namespace {

constexpr TColor Red = 0x0000FF;

TIEBitmap Plain(int width, int height, TColor color)
{
    TIEBitmap bitmap;
    EXPECT_TRUE(bitmap.Allocate(width, height, ie24RGB, color));
    return bitmap;
}

// Of all that is in this colour.
QRect BoundsOf(const QImage& image, TColor color)
{
    QRect bounds;
    for (int y = 0; y < image.height(); ++y)
        for (int x = 0; x < image.width(); ++x)
            if (image.pixel(x, y) == IEQColor(color).rgb())
                bounds |= QRect(x, y, 1, 1);
    return bounds;
}

// Seven frames; frame i has the colour i + 1.
class Printing : public testing::Test
{
protected:
    Printing()
    {
        for (int i = 0; i < 7; ++i)
            IO.IEMBitmap()->Add(Plain(8, 4, i + 1));
    }
    QImage SheetOf(const TIEPageSettings& page, int pageNo)
    {
        TIEBitmap bitmap;
        EXPECT_EQ(IO.PrintImagesToBitmap(&bitmap, { 160, 110 }, page, Sheet, pageNo), 2);
        return bitmap.ToQImage().copy();
    }

    TZidarUdMIO IO;
    TIESheet Sheet = { .ColCount = 3, .RowCount = 2, .HorzSpace = 10, .VertSpace = 10, .BorderColor = Red };
    QTemporaryDir Folder;
};

} // namespace

TEST_F(Printing, SheetsFillTheirCellsRowByRow)
{
    const TIEPageSettings page = { .Margins = { 10, 10, 10, 10 } };
    EXPECT_EQ(BoundsOf(SheetOf(page, 0), 6), QRect(110, 70, 40, 20));
    EXPECT_EQ(BoundsOf(SheetOf(page, 0), 7), QRect());
    EXPECT_EQ(BoundsOf(SheetOf(page, 1), 7), QRect(10, 20, 40, 20));
    IO.Params(6)->UpdateDpi(200, 100); // its pixels are twice as high as wide
    EXPECT_EQ(BoundsOf(SheetOf(page, 1), 7), QRect(10, 10, 40, 40));
    IO.Params(6)->UpdateDpi(100, 100);
    Sheet.CellBorder = true;
    EXPECT_EQ(BoundsOf(SheetOf(page, 1), Red), QRect(9, 9, 41, 41));
    Sheet.CellBorder = false;
    Sheet.ClipImages = Sheet.ImageBorder = true;
    EXPECT_EQ(BoundsOf(SheetOf(page, 1), 7), QRect(10, 10, 40, 40));
    EXPECT_EQ(BoundsOf(SheetOf(page, 1), Red), QRect(9, 9, 42, 42));
    EXPECT_EQ(BoundsOf(SheetOf({ .Margins = { 90, 90, 90, 90 } }, 1), 7), QRect());

    IO.IEMBitmap()->Frame(6).Bitmap->FreeImage();
    EXPECT_THROW(SheetOf(page, 1), EIEException);
    Sheet.RowCount = 0;
    EXPECT_THROW(SheetOf(page, 0), EIEException);
}

TEST_F(Printing, SheetsBecomeNumberedFiles)
{
    Sheet.RowCount = 1;
    IO.PrintImagesToFile(Folder.filePath("sheet.png"), 80, { 60, 40 }, {}, Sheet);
    EXPECT_EQ(QDir(Folder.path()).entryList(QDir::Files), (QStringList { "sheet.png", "sheet_2.png", "sheet_3.png" }));
    EXPECT_FALSE(BoundsOf(QImage(Folder.filePath("sheet_3.png")), 7).isEmpty());
    EXPECT_THROW(IO.PrintImagesToFile(Folder.filePath("no/such.png"), 80, { 60, 40 }, {}, Sheet), EIEException);
}

TEST(PrintedTexts, AreShortenedAtEitherEnd)
{
    TIECanvas canvas;
    canvas.Font.Name = "DejaVu Sans Mono";
    const int width = canvas.TextWidth("1234567");
    EXPECT_EQ(IEShortenText(canvas, "abc defg", width, iemtsLeft), "abc...");
    EXPECT_EQ(IEShortenText(canvas, "abc defg", width, iemtsRight), "...defg");
    EXPECT_EQ(IEShortenText(canvas, "abc defg", 0, iemtsLeft), "...");
}

TEST(PrintedImage, TakesItsSizeAndPosition)
{
    const std::pair<TIEImagePage, QRect> cases[] = {
        { {}, { 10, 55, 80, 40 } },
        { { ievBottom, iehRight, ieszNormal }, { 50, 120, 40, 20 } },
        { { ievTop, iehLeft, ieszShrinkToFit }, { 10, 10, 40, 20 } },
        { { .Size = ieszFillPage }, { 10, 10, 80, 130 } },
        { { ievTop, iehLeft, ieszSpecified, { 6, 6 } }, { 10, 10, 60, 30 } },
        { { .VerticalPos = ievTop, .Size = ieszNormal, .AutoOrient = true }, { 40, 10, 20, 40 } },
    };
    TIEView view;
    view.CurrentBitmap() = Plain(400, 200, clBlack);
    AddPlainLayer(view, { 0, 0, 400, 200 }, Red);
    view.IO().Params().DpiX = view.IO().Params().DpiY = 100;
    for (const auto& [image, expected] : cases) {
        QImage paper(100, 150, QImage::Format_RGB32);
        paper.fill(Qt::white);
        QPainter painter(&paper);
        const TIEPrintCanvas canvas = { painter, paper.size(), 10, 10 };
        view.IO().PrintImage(&canvas, { .Margins = { 1, 1, 1, 1 } }, image);
        EXPECT_EQ(BoundsOf(paper, Red), expected) << int(image.Size);
    }
}

TEST(PrintedImage, LooksAsItsProfileSays)
{
    TIEBitmap bitmap = Plain(8, 8, IEMakeColor(100, 200, 60)); // in sRGB there is less red in it
    bitmap.ColorProfile = std::make_shared<TIEICC>();
    bitmap.ColorProfile->Assign_AdobeRGB1998();
    QImage paper(8, 8, QImage::Format_RGB32);
    QPainter painter(&paper);
    TZidarUdIO(bitmap).PrintImagePosEx(bitmap, { painter, paper.size(), 1, 1, 1 }, paper.rect(), 1, false);
    painter.end();
    EXPECT_LT(qRed(paper.pixel(4, 4)), 45);
    EXPECT_EQ(bitmap.GetPixels(4, 4).r, 100);
}

TEST_F(Printing, GoesIntoAFileWholeOrNotAtAll)
{
    if (!HasPdfTools())
        GTEST_SKIP() << "needs qpdf and pdftoppm";
    const QString path = Folder.filePath("printed.pdf");
    IEPrinter().OutputFile = path;
    Sheet.HorzSpace = Sheet.VertSpace = 0.1;
    IO.PrintImages(nullptr, { .Heading = "Index###" }, Sheet);
    EXPECT_EQ(CheckedPageCount(path), 2);
    EXPECT_EQ(OutputOf("pdftotext", { path, "-" }).simplified().toStdString(), "Index Index Page 2");

    IO.PrintImage(TZidarUdMIO::AllFrames, nullptr);
    EXPECT_EQ(CheckedPageCount(path), 7);
    EXPECT_FALSE(BoundsOf(RenderedPage(path, 4, 10), 5).isEmpty());

    IEPrinter().Pages = QPageRanges::fromString("2-3, 6");
    IO.PrintImage(TZidarUdMIO::AllFrames, nullptr);
    IEPrinter().Pages = {};
    EXPECT_EQ(CheckedPageCount(path), 3);
    EXPECT_FALSE(BoundsOf(RenderedPage(path, 2, 10), 6).isEmpty());

    IO.OnProgress = [&](int) { IO.Abort(); };
    IO.PrintImages(nullptr, {}, Sheet);
    EXPECT_EQ(CheckedPageCount(path), 3);
    EXPECT_EQ(IO.PreviewPrintImages({ 1, 1 }, nullptr, {}, Sheet).size(), QSize(1, 1));
}

TEST_F(Printing, AFullDiskIsNamedAsTheReason)
{
    IEPrinter().OutputFile = Folder.filePath("printed.pdf");
    const auto handler = std::signal(SIGXFSZ, SIG_IGN);
    rlimit old;
    getrlimit(RLIMIT_FSIZE, &old);
    const rlimit limit { 500, old.rlim_max };
    setrlimit(RLIMIT_FSIZE, &limit);
    std::string reason;
    try {
        IO.PrintImages(nullptr, {}, Sheet);
        reason = IO.Error().toStdString();
    } catch (const std::exception& failure) {
        reason = failure.what();
    }
    setrlimit(RLIMIT_FSIZE, &old);
    std::signal(SIGXFSZ, handler);
    EXPECT_TRUE(QString::fromStdString(reason).contains(qt_error_string(EFBIG))) << reason;
}

TEST_F(Printing, AJobThatBeginsWhileAnotherRunsIsRefused)
{
    const QString path = Folder.filePath("printed.pdf");
    IEPrinter().OutputFile = path;
    {
        TIEPrintJob running;
        std::thread([&] { EXPECT_THROW(IO.PrintImage(0, nullptr), EIEException); }).join();
        running.Finish();
    }
    IO.PrintImage(0, nullptr);
}

TEST(PrintedImage, MayHaveAnyPixelFormat)
{
    if (!HasPdfTools())
        GTEST_SKIP() << "needs qpdf and pdftoppm";
    const QTemporaryDir folder;
    const QString path = folder.filePath("printed.pdf");
    IEPrinter().OutputFile = path;
    const TIEPixelFormat formats[] = { ie1g, ie8p, ie16g, ie32f, ieCMYK, ie48RGB, ie32RGB };
    TIEPrintJob job;
    for (const TIEPixelFormat format : formats) {
        TZidarUdIO io;
        *io.IEBitmap() = Plain(200, 200, clWhite);
        io.IEBitmap()->FillRect(0, 0, 99, 199, clBlack);
        io.IEBitmap()->SetPixelFormat(format);
        const double top = 0.5 * double(std::ranges::find(formats, format) - formats);
        io.PrintImagePos(nullptr, { 0, top, 0.4, 0.4 });
        io.PrintImagePos(nullptr, { 1, top, 0.3, 0.3 }, 1.5); // reduced
    }
    job.Finish();
    const QImage page = RenderedPage(path, 0, 100);
    for (int y = 15; y < 350; y += 50)
        for (const int left : { 0, 100 }) {
            EXPECT_LT(qGray(page.pixel(left + 8, y)), 60) << left << ", " << y;
            EXPECT_GT(qGray(page.pixel(left + 25, y)), 240) << left << ", " << y;
        }
}

TEST(PrintedImage, IsSmallInAFileAndExactOnAPrinter)
{
    const TIEBitmap drawing = Plain(300, 300, Red);
    const TIEBitmap photo = NoisyPicture(300, 300);
    const struct
    {
        const char* Queue;
        const TIEBitmap& Picture;
        bool IsExact;
    } cases[] = { { "", photo, false }, { "", drawing, true }, { "Photo", photo, true } };
    for (const auto& [queue, picture, isExact] : cases) {
        IEPrinter() = { .Queue = queue };
        QBuffer file;
        file.open(QIODevice::WriteOnly);
        {
            QPdfWriter pages(&file);
            QPainter painter(&pages);
            IEPrintBitmap(painter, picture, { 0, 0, 1000, 1000 }, 1, rfNone);
        }
        EXPECT_NE(file.data().contains("/DCTDecode"), isExact) << queue;
    }
    IEPrinter() = {};
}
