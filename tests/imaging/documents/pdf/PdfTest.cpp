#include "tests/support/Pdf.h"
#include "imaging/bitmap/Exception.h"
#include "imaging/documents/pdf/PdfBuilder.h"
#include "imaging/documents/pdf/PdfFonts.h"
#include "imaging/io/hub/FormatRules.h"
#include "imaging/io/hub/IO.h"
#include "imaging/io/multiframe/MultiFrameIO.h"
#include "tests/support/Layers.h"

#include <QBuffer>
#include <QTemporaryDir>

namespace {

template <typename Write> QByteArray Written(const Write& write)
{
    QBuffer buffer;
    buffer.open(QIODevice::ReadWrite);
    write(buffer);
    return buffer.data();
}

QByteArray FileOf(TIEPDFBuilder& pdf)
{
    return Written([&](QIODevice& stream) { pdf.SaveToStream(stream); });
}

QByteArray ContentOf(const QString& path)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

// Blocks, which a renderer's smoothing leaves alone in their middle.
TIEBitmap Blocks(TIEPixelFormat format)
{
    TIEBitmap bitmap = PictureOf(75, 48, [](int x, int y) {
        return (x / 16 + y / 16) % 3 == 0 ? TRGB { 255, 255, 255 }
                                          : TRGB { uint8_t(y / 16 * 60), 0, uint8_t(x / 16 * 40) };
    });
    bitmap.DitherMethod = ieThreshold;
    bitmap.SetPixelFormat(format);
    return bitmap;
}

class PdfFiles : public testing::Test
{
protected:
    void SetUp() override
    {
        if (!HasPdfTools())
            GTEST_SKIP() << "needs qpdf and pdftoppm";
    }
    static void SetPaper(TIOParams& params, int width, int height)
    {
        params.PDF_PaperWidth = width;
        params.PDF_PaperHeight = height;
    }

    QTemporaryDir Folder;
    const QString Path = Folder.filePath("a.pdf");
};

} // namespace

TEST(PdfObjects, WriteTheirForms)
{
    TIEPDFArrayObject array;
    for (const double real : { 72.0, 0.333, -2.5 })
        array.Items.push_back(IEPDFReal(real));
    array.Items.push_back(IEPDFString("a(b)\\c\n"));
    array.Items.push_back(IEPDFName("A B\xE4"));
    array.Items.push_back(TIEPDFStreamObject::CreateCopy("abc"));
    EXPECT_EQ(Written([&](QIODevice& stream) { array.Write(stream); }).toStdString(),
        "[72 0.33 -2.50 (a\\(b\\)\\\\c\\n) /A#20B#E4 << /Length 3\n>>\nstream\nabc\nendstream ]");
}

TEST(PdfBuilder, NumbersItsObjectsAndSizesThePage)
{
    TIEPDFBuilder pdf;
    TIOParams params;
    params.PDF_Compression = ioPDF_JPEG;
    params.PDF_PaperWidth = 0;
    params.PDF_PageMargin = 10;
    TProgressRec progress;
    EXPECT_EQ(pdf.AddPageWithImage(TIEBitmap(1100, 550), params, progress), 0);
    EXPECT_THROW(pdf.SetCurrentPageIndex(1), EIEException);
    const QByteArray file = FileOf(pdf);
    for (const char* part : { "1 0 obj\n<< /Type /Catalog\n/Pages 7 0 R\n", "/XObject << /lm0 6 0 R\n",
             "5 0 obj\n<< /Type /Page\n/Resources 2 0 R\n/MediaBox [0 0 740 380 ]\n/Contents 4 0 R\n/Parent 7 0 R\n",
             "720.00000 0. 0. 360.00000 0. 0. cm", "xref\n0 8\n" })
        EXPECT_TRUE(file.contains(part)) << part;
}

TEST(PdfBuilder, PagesHaveThePicturesPaper)
{
    const struct
    {
        const char* Name;
        QSize Picture, Dpi, Paper, Page;
    } cases[] = {
        { "a scan, lying", { 3508, 2480 }, { 300, 300 }, { 595, 842 }, { 842, 595 } },
        { "all that a scanner sees", { 1700, 2338 }, { 200, 200 }, { 595, 842 }, { 612, 842 } },
        { "a fax", { 1728, 1145 }, { 204, 98 }, { 595, 842 }, { 610, 841 } },
        { "a photo", { 6000, 4000 }, { 72, 72 }, { 595, 842 }, { 842, 595 } },
        { "a portrait", { 4000, 6000 }, { 300, 300 }, { 595, 842 }, { 595, 842 } },
        { "chosen", { 3508, 2480 }, { 300, 300 }, { 612, 792 }, { 612, 792 } },
        { "a letter, lying", { 3300, 2550 }, { 300, 300 }, { 612, 792 }, { 792, 612 } },
        { "a letter, standing again", { 2550, 3300 }, { 300, 300 }, { 792, 612 }, { 612, 792 } },
        { "a lying photo on a letter", { 3000, 2000 }, { 300, 300 }, { 612, 792 }, { 612, 792 } },
    };
    for (const auto& [name, picture, dpi, paper, page] : cases) {
        TIOParams params;
        params.UpdateDpi(dpi.width(), dpi.height());
        params.PDF_PaperWidth = paper.width();
        params.PDF_PaperHeight = paper.height();
        EXPECT_EQ(IEPDFPaperFor(picture, params), page) << name;
    }
    for (const auto& [height, dpi] : { std::pair(1145, 98), std::pair(2290, 196) }) { // a fax, and a fine one
        TIOParams fax;
        fax.UpdateDpi(204, dpi);
        TIEPDFBuilder pdf;
        TProgressRec progress;
        pdf.AddPageWithImage(TIEBitmap(1728, height, ie1g), fax, progress);
        EXPECT_TRUE(FileOf(pdf).contains("610.00000 0. 0. 841.00000 0. 0. cm")) << dpi;
    }
}

TEST(PdfBuilder, MakesEachResourceOnce)
{
    TIEPDFBuilder pdf;
    EXPECT_THROW(pdf.AddEllipse(0, 0, 1, 1, {}), EIEException);
    pdf.AddPage(iepA4, ielPortrait);
    for (const char* font : { "Arial", "Courier", "Helvetica" })
        pdf.AddText(0, 0, QStringLiteral("€"), 10, font, 0.2, { .FillColor = 1, .FillOpacity = 0.5 }, iepdfFillText);
    pdf.AddShape(0, 0, 50, 50, iesZoomIn, 0, { .LineColor = clNone });
    const QByteArray file = FileOf(pdf);
    const std::pair<const char*, int> counts[] = { { "/GSF127 << /ca 0.50", 1 }, { "/BaseFont", 2 },
        { "/F0 10.00 Tf", 2 }, { "(\x80) Tj", 3 }, { "0.99999 0.00349 -0.00349", 3 },
        { "0.00392 0.00000 0.00000 rg", 3 }, { "/GSS0 gs", 2 } };
    for (const auto& [part, count] : counts)
        EXPECT_EQ(file.count(part), count) << part;
    EXPECT_EQ(IEPDFStandardFontName("Times New Roman", fsBold | fsItalic, false), "Times-BoldItalic");
    EXPECT_EQ(IEPDFStandardFontName("courier-bold", 0, false), "Courier-Bold");
    EXPECT_EQ(IEPDFStandardFontName("Verdana", fsBold, false), "");
}

TEST_F(PdfFiles, TextIsBrokenIntoLinesAndShapesLieWhereTheyBelong)
{
    TIEPDFBuilder pdf;
    pdf.AddPage(100, 100);
    pdf.AddEllipse(10, 10, 90, 50, { .FillColor = 0x0000FF });
    pdf.AddPage(200, 200, 0);
    pdf.AddText(QRect(10, 10, 63, 100), "ab cd ef\n\n0123456789", 20, { .Name = "DejaVu Sans Mono" });
    pdf.SaveToFile(Path);
    EXPECT_EQ(
        OutputOf("pdftotext", { "-raw", "-l", "1", Path, "-" }).trimmed().toStdString(), "ab cd\nef\n01234\n56789");
    const QImage page = RenderedPage(Path, 1);
    EXPECT_EQ(page.pixel(25, 20), qRgb(255, 0, 0));
    EXPECT_EQ(page.pixel(13, 13), qRgb(255, 255, 255));
    EXPECT_EQ(page.pixel(50, 70), qRgb(255, 255, 255));
}

TEST_F(PdfFiles, LookRightInEveryCompression)
{
    for (const TIEPixelFormat format : { ie1g, ie8g, ie24RGB })
        for (int compression = ioPDF_UNCOMPRESSED; compression <= ioPDF_LZW; ++compression) {
            SCOPED_TRACE(testing::Message() << IEPixelFormatName(format) << ", compression " << compression);
            TIEBitmap bitmap = Blocks(format);
            if (format == ie24RGB)
                bitmap.AlphaFillRect(16, 0, 31, 15, 128);
            const TIEBitmap before = bitmap;
            TZidarUdIO io(bitmap);
            SetPaper(io.Params(), 75, 48);
            io.Params().PDF_Compression = TIOPDFCompression(compression);
            ASSERT_TRUE(io.SaveToFile(Path));
            EXPECT_TRUE(SamePicture(bitmap, before));
            EXPECT_EQ(CheckedPageCount(Path), 1);
            const TIEBitmap page(RenderedPage(Path));
            bitmap.RemoveAlphaChannel(true);
            bitmap.SetPixelFormat(ie24RGB);
            const auto middles = [](const TIEBitmap& of) {
                return PictureOf(5, 3, [&](int x, int y) { return of.GetPixels(x * 16 + 7, y * 16 + 7); });
            };
            ASSERT_EQ(page.Width(), 75);
            const bool isExact = format == ie1g || compression == ioPDF_UNCOMPRESSED || compression == ioPDF_RLE
                || compression == ioPDF_LZW;
            EXPECT_LE(LargestDifference(middles(page), middles(bitmap)), isExact ? 1 : 8);
        }
}

TEST_F(PdfFiles, LayersLookAsInTheView)
{
    TIEView view;
    AddAllKindsOfLayers(view);
    SetPaper(view.IO().Params(), 200, 150);
    for (const TIERenderOperation operation : { ielMul, ielNormal }) {
        view.Layer(1).Operation = operation;
        ASSERT_TRUE(view.IO().SaveToFile(Path));
        EXPECT_EQ(CheckedPageCount(Path), 1);
        const QImage page =
            RenderedPage(Path, 0, 288).scaled(200, 150, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
        EXPECT_LT(MeanDifference(page, Merged(view).ToQImage()), 3);
        EXPECT_TRUE(OutputOf("pdftotext", { Path, "-" }).contains("of text"));
    }
}

TEST_F(PdfFiles, LayersKeepDashesMasksAndThePagesEdge)
{
    TIEView view;
    EXPECT_TRUE(view.CurrentBitmap().Allocate(110, 110, ie24RGB, clBlack));
    AddPlainLayer(view, { 60, 60, 90, 90 }, 0x00FF00);
    AddPlainLayer(view, { 0, 60, 50, 50 }, 0x0000FF);
    AddPlainLayer(view, { 0, 60, 25, 50 }, clWhite).IsMask = true;
    auto& line = AddLayer<TIELineLayer>(view);
    line.SetPoints({ 0, 30 }, { 110, 30 });
    line.LineColor = clWhite;
    line.LineWidth = 10;
    line.LineStyle = iepsDash;
    SetPaper(view.IO().Params(), 130, 130);
    view.IO().Params().PDF_PageMargin = 10;
    ASSERT_TRUE(view.IO().SaveToFile(Path));
    const QImage page = RenderedPage(Path, 0, 288).scaled(130, 130, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    EXPECT_LT(MeanDifference(page.copy(10, 10, 110, 110), Merged(view).ToQImage()), 2);
    EXPECT_EQ(page.pixel(125, 100), qRgb(255, 255, 255));
}

TEST_F(PdfFiles, AreWrittenPageByPage)
{
    const QString postScript = Folder.filePath("a.ps");
    {
        TZidarUdIO io;
        EXPECT_FALSE(io.SaveToPDF());
        EXPECT_FALSE(io.CreatePDFFile(Folder.filePath("no/such.pdf")));
        EXPECT_FALSE(io.SaveToFile(Path)) << "without an image";
        ASSERT_TRUE(io.CreatePDFFile(Path) && io.CreatePSFile(postScript));
        EXPECT_FALSE(io.SaveToPDF()) << "without an image";
        io.AutoConvertFormat = false;
        for (const TIEPixelFormat format : { ie1g, ie8g, ie24RGB }) {
            *io.IEBitmap() = Blocks(format);
            EXPECT_TRUE(io.SaveToPDF());
            EXPECT_EQ(io.SaveToPS(), format != ie8g);
        }
        EXPECT_FALSE(QFile::exists(Path));
        io.Params().PDF_Title = QStringLiteral("Обзор (1)");
        io.Params().PDF_Author = "Me";
        EXPECT_TRUE(io.ClosePDFFile());
    }
    EXPECT_EQ(CheckedPageCount(Path), 3);
    const QByteArray info = OutputOf("pdfinfo", { Path }).simplified();
    EXPECT_TRUE(info.contains("Title: Обзор (1) Author: Me")) << info.constData();
    EXPECT_TRUE(ContentOf(postScript).contains("%%Pages: 2 ") && ContentOf(postScript).endsWith("%%EOF\r\n"));
}

TEST_F(PdfFiles, HoldManyFramesAndSurviveAStop)
{
    TZidarUdMIO io;
    for (int i = 0; i < 1100; ++i) // more than a process may have open files
        io.IEMBitmap()->Add(TIEBitmap(2, 2));
    io.ParamsList().Params(0)->PDF_Title = "First";
    ASSERT_TRUE(io.SaveToFile(Path));
    EXPECT_EQ(CheckedPageCount(Path), 1100);
    const QByteArray file = ContentOf(Path);
    EXPECT_TRUE(file.contains("/Title (First)"));
    io.OnProgress = [&](int) { io.Abort(); };
    EXPECT_FALSE(io.SaveToFile(Path));
    EXPECT_EQ(ContentOf(Path), file);
}

TEST_F(PdfFiles, HiddenColorsAreNotInTheFile)
{
    TIEBitmap bitmap(64, 64);
    bitmap.Fill(clWhite);
    bitmap.FillRect(0, 0, 31, 63, clBlack);
    bitmap.AlphaFillRect(0, 0, 31, 63, 0);
    TZidarUdIO io(bitmap);
    for (const TIOPDFCompression compression : { ioPDF_JPEG, ioPDF_LZW }) {
        io.Params().PDF_Compression = compression;
        ASSERT_TRUE(io.SaveToFile(Path));
        OutputOf("pdfimages", { "-png", Path, Folder.filePath("x") });
        const QImage pixels(Folder.filePath("x-000.png"));
        ASSERT_EQ(pixels.width(), 64);
        for (const int x : { 5, 31, 32 })
            EXPECT_GT(qGray(pixels.pixel(x, 30)), 250) << x;
    }
}

// Black beneath the transparent left half, as letters that were erased.
TEST_F(PdfFiles, BlackAndWhiteHidesWhatIsTransparent)
{
    TIEView view;
    TIEBitmap& picture = view.CurrentBitmap();
    ASSERT_TRUE(picture.Allocate(64, 64, ie24RGB, clWhite));
    picture.FillRect(0, 0, 40, 63, clBlack);
    picture.AlphaFillRect(0, 0, 31, 63, 0);
    const auto expectHidden = [&](const char* what) {
        SetPaper(view.IO().Params(), 64, 64);
        ASSERT_TRUE(view.IO().SaveToFile(Path)) << what;
        const QImage page = RenderedPage(Path);
        EXPECT_EQ(qGray(page.pixel(5, 30)), 255) << what;
        EXPECT_EQ(qGray(page.pixel(36, 30)), 0) << what;
    };
    IESetChosenFormat(view.IO().Params(), ioPDF, ie1g);
    expectHidden("chosen");
    EXPECT_TRUE(ContentOf(Path).contains("/CCITTFaxDecode"));
    IESetChosenFormat(view.IO().Params(), ioPDF, ieNull);
    ASSERT_TRUE(picture.SetPixelFormat(ie1g));
    expectHidden("a fax");
    AddPlainLayer(view, { 50, 50, 60, 60 }, 0x0000FF);
    expectHidden("a fax with layers");
}

// Where nobody has chosen, by what a picture shows; the next one in the same document anew.
TEST_F(PdfFiles, DrawingsStaySharpAndPhotosSmall)
{
    const TIEBitmap drawing = Blocks(ie24RGB), fax = Blocks(ie1g);
    const TIEBitmap photo = PictureOf(300, 300, [](int x, int y) {
        const auto shade = [=](int channel) { return uint8_t(128 + 90 * std::sin(x / 30.0 + channel) + x * y % 7); };
        return TRGB { shade(0), shade(1), shade(2) };
    });
    const TIEBitmap banner = PictureOf(65501, 1, [](int x, int) { return TRGB { uint8_t(x), 0, 0 }; });
    const struct
    {
        const char* Name;
        const TIEBitmap& Picture;
        const char* Filter;
        TIOPDFCompression Chosen = ioPDF_G4FAX;
    } cases[] = { { "drawing.png", drawing, "/LZWDecode" }, { "photo.png", photo, "/DCTDecode" },
        { "photo.bmp", photo, "/DCTDecode" }, { "drawing.gif", drawing, "/LZWDecode" },
        { "photo.tif", photo, "/DCTDecode" }, { "fax.png", fax, "/CCITTFaxDecode" },
        { "chosen.png", photo, "/LZWDecode", ioPDF_LZW }, { "chosen.bmp", drawing, "/DCTDecode", ioPDF_JPEG },
        { "banner.png", banner, "/LZWDecode", ioPDF_JPEG } };
    TZidarUdIO document;
    for (const auto& [name, picture, filter, chosen] : cases) {
        SCOPED_TRACE(name);
        const QString path = Folder.filePath(name);
        TIEBitmap original = picture;
        ASSERT_TRUE(TZidarUdIO(original).SaveToFile(path));
        TZidarUdIO io;
        ASSERT_TRUE(io.LoadFromFile(path));
        document.IEBitmap()->SwitchTo(*io.IEBitmap());
        document.Params().PDF_Compression = chosen == ioPDF_G4FAX ? io.Params().PDF_Compression : chosen;
        document.Params().JPEG_Quality = 10; // left from a photo that was mailed
        for (int time = 0; time < 2; ++time) {
            ASSERT_TRUE(document.SaveToFile(Path));
            EXPECT_TRUE(ContentOf(Path).contains(filter)) << time;
        }
        EXPECT_EQ(document.Params().PDF_Compression, chosen);
    }
}
