#include "Files.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/registry/FrameCount.h"
#include "imaging/io/settings/IOSettings.h"
#include "imaging/io/sources/PdfSource.h"
#include "tests/support/Setting.h"

#include <QCryptographicHash>
#include <QElapsedTimer>

#include <numeric>

namespace {

// An empty page of 200 x 100 points, and one of 60 x 80 whose left half is red. `further` objects count from 7.
QByteArray Document(
    const QByteArray& trailer = {}, const QByteArray& onFirstPage = {}, const QByteArrayList& further = {})
{
    QByteArrayList objects = { "<</Type/Catalog/Pages 2 0 R>>", "<< /Type /Pages /Count 2 /Kids[3 0 R 4 0 R]>>",
        "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 100]" + onFirstPage + ">>",
        "<</Type/Page/Parent 2 0 R/MediaBox[0 0 60 80]/Contents 5 0 R>>",
        "<</Length 23>>stream\n1 0 0 rg 0 0 30 80 re f\nendstream",
        "<</Title(Tides)/CreationDate(D:20240131154500Z)>>" };
    objects += further;
    const QByteArray count = QByteArray::number(objects.size() + 1);
    QByteArray file = "%PDF-1.6\n", table = "xref\n0 " + count + "\n0000000000 65535 f \n";
    for (int number = 0; const QByteArray& object : std::as_const(objects)) {
        table += QByteArray::number(file.size()).rightJustified(10, '0') + " 00000 n \n";
        file += QByteArray::number(++number) + " 0 obj\n" + object + "\nendobj\n";
    }
    return file + table + "trailer<</Size " + count + "/Root 1 0 R/Info 6 0 R" + trailer + ">>\nstartxref\n"
        + QByteArray::number(file.size()) + "\n%%EOF\n";
}

QByteArray RC4(const QByteArray& key, QByteArray data)
{
    uint8_t box[256], j = 0;
    std::iota(box, box + 256, 0);
    for (int i = 0; i < 256; ++i)
        std::swap(box[i], box[j += box[i] + key[i % key.size()]]);
    j = 0;
    for (int i = 1; i <= data.size(); ++i) {
        j += box[i];
        std::swap(box[i], box[j]);
        data[i - 1] = char(data[i - 1] ^ box[uint8_t(box[i] + box[j])]);
    }
    return data;
}

// ISO 32000-1, 7.6.3, revision 2.
QByteArray Encryption(const QByteArray& password)
{
    const QByteArray pad = QByteArray::fromHex("28BF4E5E4E758A4164004E56FFFA01082E2E00B6D0683E802F0CA9FE6453697A");
    const QByteArray owner(32, 'o');
    const QByteArray key = QCryptographicHash::hash(
        (password + pad).left(32) + owner + "\xFC\xFF\xFF\xFF" + "id", QCryptographicHash::Md5);
    return "/ID[(id)(id)]/Encrypt<</Filter/Standard/V 1/R 2/P -4/O(" + owner + ")/U<" + RC4(key.left(5), pad).toHex()
        + ">>>";
}

using Pdf = TFilesTest;

TEST_F(Pdf, APageComesSharpOrFittedOnWhitePaper)
{
    const QString file = Write("a.pdf", Document());
    EXPECT_TRUE(IsKnownImageFormat(file));
    EXPECT_EQ(IEGetFileFramesCount(file), 2);
    int ends = 0;
    IO.OnFinishWork = [&] { ++ends; };
    IO.Params().LoadToWidth = 30; // counts only for streams, or with AutoScaleImport
    ASSERT_TRUE(IO.LoadFromFile(file + "::1")) << IO.Error().toStdString();
    EXPECT_EQ(ends, 1);
    EXPECT_EQ(Width(), 167);
    EXPECT_EQ(IO.Params().DpiX, 200);
    EXPECT_EQ(IO.Params().PDF_PaperWidth, 60);
    EXPECT_EQ(IO.IEBitmap()->GetPixels(30, 110), (TRGB { 0, 0, 255 }));
    EXPECT_EQ(IO.IEBitmap()->GetPixels(140, 110), (TRGB { 255, 255, 255 }));
    EXPECT_EQ(IO.Params().PDF_Title, "Tides");
    EXPECT_EQ(IO.Params().PDF_FileVersion, "1.6");
    EXPECT_TRUE(IO.Params().PDF_CreateDate.startsWith("D:20240131154500"));

    const QByteArray behind = "junk" + Document();
    TIEBlockStream stream(behind);
    stream.seek(4);
    ASSERT_TRUE(IO.LoadFromStream(stream));
    EXPECT_EQ(Width(), 30);

    ASSERT_TRUE(IO.LoadFromFilePDF(file, 1000, 160));
    EXPECT_EQ(Width(), 120);
    EXPECT_EQ(IO.Params().DpiX, 144);
    EXPECT_EQ(IO.Params().PDF_PaperHeight, 80);
    EXPECT_FALSE(IO.LoadFromFile(file + "::2"));
    EXPECT_FALSE(IO.LoadFromFilePDF(Write("b.pdf", Document().left(100))));
    EXPECT_EQ(IO.Failure().Kind, iefkDamaged);

    ASSERT_TRUE(MIO.LoadFromFileAuto(file));
    ASSERT_EQ(MIO.IEMBitmap()->Count(), 2);
    EXPECT_EQ(MIO.IEMBitmap()->Frame(0).Bitmap->Width(), 556);
    EXPECT_EQ(MIO.Params(1)->FileType, ioPDF);
}

TEST_F(Pdf, LargePagesHaveWholePixelsAPoint)
{
    const struct
    {
        QByteArray Paper;
        int Width, Dpi;
    } pages[] = { { "595 842", 1653, 200 }, { "842 1191", 2339, 200 }, { "1191 1684", 2382, 144 },
        { "2480 3508", 2480, 72 }, { "3370 4768", 3370, 72 } };
    for (const auto& page : pages) {
        SCOPED_TRACE(page.Paper.toStdString());
        ASSERT_TRUE(IO.ParamsFromFile(Write("a.pdf", Document({}, "/MediaBox[0 0 " + page.Paper + "]"))));
        EXPECT_EQ(IO.Params().Width, page.Width);
        EXPECT_EQ(IO.Params().DpiY, page.Dpi);
        EXPECT_EQ(IO.Params().PDF_PaperWidth, page.Paper.split(' ')[0].toInt());
    }
}

TEST_F(Pdf, ScansKeepTheirSharpness)
{
    const struct
    {
        const char* Name;
        QByteArray Paper;
        std::vector<QSize> Pictures;
        QSize Size;
    } pages[] = {
        { "a usual one", "595 842", { { 2480, 3508 } }, { 2479, 3508 } },
        { "lying on its side, and cut", "595 842", { { 2890, 2024 } }, { 2024, 2864 } },
        { "sharp text over a coarse background", "612 792", { { 850, 1100 }, { 2550, 3300 }, { 640, 480 } },
            { 2550, 3300 } },
        { "finer than anybody needs", "612 792", { { 5100, 6600 } }, { 2550, 3300 } },
        { "coarse", "595 842", { { 1240, 1754 } }, { 1653, 2339 } },
        { "on paper that is told in whole points", "595 842", { { 1654, 2339 } }, { 1653, 2339 } },
        { "a letter with a photo", "595 842", { { 6000, 4000 }, { 4000, 3000 } }, { 1653, 2339 } },
        { "two pages side by side", "842 1191", { { 3508, 4961 } }, { 3507, 4961 } },
        { "from a scanner that tells the height later", "595 842", { { 2480, 0 } }, { 2479, 3508 } },
        { "a poster", "2384 3370", { { 9933, 14043 } }, { 2384, 3370 } },
    };
    for (const auto& page : pages) {
        SCOPED_TRACE(page.Name);
        QByteArrayList pictures;
        for (const QSize size : page.Pictures)
            pictures +=
                QStringLiteral("<</Type/XObject /Subtype /Image\n/Width %1/Height %2/Length 0>>stream\n\nendstream")
                    .arg(size.width())
                    .arg(size.height())
                    .toLatin1();
        const QString file = Write("a.pdf", Document({}, "/MediaBox[0 0 " + page.Paper + "]", pictures));
        ASSERT_TRUE(IO.ParamsFromFile(file));
        EXPECT_EQ(QSize(IO.Params().Width, IO.Params().Height), page.Size);
    }
}

TEST_F(Pdf, PagesFarBehindAScanAreAsSharp)
{
    for (const auto& [room, width] : { std::pair(0, 167), std::pair(1 << 20, 250) }) {
        const QByteArray scan = "<</Subtype/Image/Width 2480/Height 3508/Length " + QByteArray::number(room)
            + ">>stream\n" + QByteArray(room, ' ') + "\nendstream";
        TZidarUdMIO pages;
        ASSERT_TRUE(pages.LoadFromFileAuto(Write("a.pdf", Document({}, "/MediaBox[0 0 595 842]", { scan }))));
        EXPECT_EQ(pages.Params(1)->Width, width);
    }
}

TEST_F(Pdf, APageIsSavedWithTheColorsItNeedsAndItsPaper)
{
    const QByteArray gray = "<</Length 27>>stream\n0.5 g 0 0 100 100 re f     \nendstream";
    MIO.LoadsOnDemand = true;
    ASSERT_TRUE(MIO.LoadFromFileAuto(Write("a.pdf", Document({}, "/Contents 7 0 R", { gray }))));
    ASSERT_TRUE(MIO.SaveToFile(Path("b.pdf")));
    const QByteArray saved = Read("b.pdf");
    EXPECT_EQ(saved.count("/DeviceGray"), 1);
    EXPECT_EQ(saved.count("/DeviceRGB"), 1);
    ASSERT_TRUE(IO.ParamsFromFile(Path("b.pdf")));
    EXPECT_EQ(IO.Params().PDF_PaperWidth, 200);

    ASSERT_TRUE(MIO.LoadFromFileAuto(Write("c.pdf", Document()))); // a blank page
    ASSERT_TRUE(IO.LoadFromFile(Path("c.pdf")));
    ASSERT_TRUE(IO.SaveToFile(Path("d.pdf")));
    EXPECT_TRUE(Read("d.pdf").contains("/CCITTFaxDecode"));
}

TEST_F(Pdf, ALongDocumentIsReadToItsEnd)
{
    const auto budget = WithSetting(IEIOSettings().DecodingBudgetBase, 700000); // for one page
    const auto perByte = WithSetting(IEIOSettings().DecodingBudgetPerByte, 0);
    ASSERT_TRUE(MIO.LoadFromFileAuto(Write("a.pdf", Document()))) << MIO.Error().toStdString();
    for (int i = 0; i < 2; ++i)
        EXPECT_FALSE(MIO.IEMBitmap()->Frame(i).Bitmap->IsEmpty()) << i;
}

// Layers of shadows: some seconds with a pixel a point, and eight times as long as sharp as others.
TEST_F(Pdf, APageThatIsTooMuchWorkIsDrawnLessSharp)
{
    const QByteArray layers = "/G gs " + QByteArray("/F Do ").repeated(999);
    const QString file = Write("a.pdf",
        Document({},
            "/MediaBox[0 0 595 842]/Contents 7 0 R/Resources<</XObject<</F 8 0 R>>/ExtGState<</G<</ca .5>>>>>>",
            { "<</Length 6000>>stream\n" + layers + "\nendstream",
                "<</Type/XObject/Subtype/Form/BBox[0 0 595 842]/Group<</S/Transparency>>/Length 19>>stream\n"
                "0 0 300 842 re f   \nendstream" }));
    ASSERT_TRUE(IO.LoadFromFile(file)) << IO.Error().toStdString();
    EXPECT_EQ(Width(), 1653);
    EXPECT_EQ(IO.IEBitmap()->GetPixels(400, 1000), (TRGB { 0, 0, 0 }));
    EXPECT_EQ(IO.IEBitmap()->GetPixels(1200, 1000), (TRGB { 255, 255, 255 }));
    EXPECT_TRUE(IO.LoadFromFilePDF(file, 2480)) << "as for a large print";
}

TEST_F(Pdf, APageThatTakesHoursCanBeStoppedAndHoldsNoOther)
{
    QByteArrayList forms; // each draws the next one ten times
    for (int next = 8; next < 20; ++next)
        forms += "<</Type/XObject/Subtype/Form/BBox[0 0 9 9]/Resources<</XObject<</F " + QByteArray::number(next)
            + " 0 R>>>>/Length 60>>stream\n" + QByteArray("/F Do ").repeated(10) + "\nendstream";
    forms += "<</Type/XObject/Subtype/Form/BBox[0 0 9 9]/Length 12>>stream\n0 0 9 9 re f\nendstream";
    const QString file = Write("a.pdf", Document({}, "/Resources<</XObject<</F 7 0 R>>>>/Contents 7 0 R", forms));
    QElapsedTimer timer;
    timer.start();
    IO.OnProgress = [&](int) {
        if (timer.hasExpired(300))
            IO.Abort();
    };
    EXPECT_FALSE(IO.LoadFromFile(file));
    EXPECT_GE(timer.elapsed(), 300);
    EXPECT_LT(timer.elapsed(), 60000);
    IO.OnProgress = {};
    EXPECT_TRUE(IO.LoadFromFile(file + "::1")) << IO.Error().toStdString();
}

TEST_F(Pdf, ThePasswordIsAskedForAndNeverKept)
{
    const QString file = Write("a.pdf", Document(Encryption("sesame")));
    EXPECT_FALSE(MIO.LoadFromFile(file));
    EXPECT_EQ(MIO.Error(), "The document is protected by a password.");
    EXPECT_FALSE(IO.LoadFromFilePDF(file, -1, -1, "barley"));
    EXPECT_TRUE(IO.LoadFromFilePDF(file, -1, -1, "sesame"));
    EXPECT_FALSE(IO.Params().Dict().ToJson().contains("sesame"));
    EXPECT_EQ(IEPDFPageCountFile(file, "sesame"), 2);
}

TEST_F(Pdf, WithoutAnEngineItIsOnlyCounted)
{
    const auto none = WithSetting(IEIOSettings().ActivePDFEngine, ieenNone);
    const QString file = Write("a.pdf", Document());
    EXPECT_FALSE(IO.LoadFromFilePDF(file));
    EXPECT_EQ(IEGetFileFramesCount(file), 2);
}

} // namespace
