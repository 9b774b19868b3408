#include "controls/dialogs/print/PrintDialogs.h"
#include "controls/framegrid/FrameGrid.h"
#include "imaging/io/hub/IO.h"
#include "imaging/io/printing/Printer.h"
#include "tests/support/Dialogs.h"
#include "tests/support/Messages.h"
#include "tests/support/Pdf.h"
#include "tests/support/Pictures.h"

#include <QTest>

namespace {

class PrintDialogs : public testing::Test
{
protected:
    PrintDialogs()
    {
        IEPrinter() = { .Queue = "", .OutputFile = Path };
        IEDialogsMeasureUnit() = ieduSelectableDefCm;
    }

    // Runs when the next form is up.
    void InForm(std::function<void()> use)
    {
        WhenShown("PrintForm", [this, use](QDialog& form) {
            Form = &form;
            ASSERT_TRUE(QTest::qWaitForWindowActive(Form));
            use();
        });
    }
    template <typename Control> Control& Find(const char* name) { return *Form->findChild<Control*>(name); }
    void Choose(const char* name, int index)
    {
        Find<QComboBox>(name).setCurrentIndex(index);
        Q_EMIT Find<QComboBox>(name).activated(index);
    }
    void Print()
    {
        QFile::remove(Path);
        WhenShown("PdfNameDialog", [this](QDialog& dialog) {
            auto& name = Control<QLineEdit>(dialog, "fileNameEdit");
            Proposed = name.text();
            name.setText(Path);
            dialog.accept();
            Form->activateWindow(); // as the program does on a desktop
        });
        Find<QPushButton>("PrintButton").click();
    }

    QTemporaryDir Folder;
    const QString Path = Folder.filePath("printed.pdf");
    QDialog* Form = nullptr;
    QString Proposed;
};

} // namespace

TEST_F(PrintDialogs, ShowLengthsInEitherUnitAndKeepNothingWhenCancelled)
{
    TZidarUdIO io;
    *io.IEBitmap() = NoisyPicture(60, 40);
    InForm([&] {
        Find<QDoubleSpinBox>("LeftMargin").setValue(5.08);
        Choose("UnitComboBox", 0);
        EXPECT_EQ(Find<QDoubleSpinBox>("LeftMargin").value(), 2);
        Find<QDoubleSpinBox>("RightMargin").setValue(15);
        EXPECT_FALSE(Find<QPushButton>("PrintButton").isEnabled());
        Form->reject();
    });
    EXPECT_FALSE(DoPrintPreviewDialog(nullptr, io));
    EXPECT_EQ(io.PrintPreviewParams.Page.Margins, TIOPrintPreviewParams().Page.Margins);
    EXPECT_FALSE(QFile::exists(Path));
}

TEST_F(PrintDialogs, PrintSheetsWithTheGridsCaptions)
{
    if (!HasPdfTools())
        GTEST_SKIP() << "needs qpdf and pdftoppm";
    TZidarUdMView grid;
    for (int i = 0; i < 5; ++i)
        grid.AppendImage(NoisyPicture(30, 20));
    grid.OnGetTexts = [](int i) { return TFrameTexts { .Bottom = QString("Frame%1").arg(i) }; };
    InForm([&] {
        EXPECT_EQ(Find<QSpinBox>("PageSpinBox").maximum(), 5);
        Choose("LayoutComboBox", 1);
        Find<QSpinBox>("RowCount").setValue(1);
        EXPECT_EQ(Find<QSpinBox>("PageSpinBox").maximum(), 2);
        Print();
    });
    ASSERT_TRUE(DoPrintPreviewDialog(nullptr, grid.MIO()));
    EXPECT_EQ(grid.MIO().PrintPreviewParams.Sheet.RowCount, 1);
    EXPECT_EQ(CheckedPageCount(Path), 2);
    EXPECT_EQ(OutputOf("pdftotext", { "-f", "2", Path, "-" }).trimmed().toStdString(), "Frame4");

    grid.SetSelectedImage(3);
    InForm([&] {
        Choose("RangeComboBox", 1);
        Print();
    });
    ASSERT_TRUE(DoPrintPreviewDialog(nullptr, grid.MIO()));
    EXPECT_EQ(CheckedPageCount(Path), 1);
}

TEST_F(PrintDialogs, PrintTheChosenPages)
{
    if (!HasPdfTools())
        GTEST_SKIP() << "needs qpdf and pdftotext";
    TZidarUdMView grid;
    for (int i = 0; i < 4; ++i)
        grid.AppendImage(NoisyPicture(30, 20));
    InForm([&] {
        Find<QLineEdit>("Heading").setText("p###");
        Find<QLineEdit>("Pages").setText("5-7");
        EXPECT_FALSE(Find<QPushButton>("PrintButton").isEnabled());
        Find<QLineEdit>("Pages").setText("2, 4");
        Print();
    });
    ASSERT_TRUE(DoPrintPreviewDialog(nullptr, grid.MIO()));
    EXPECT_EQ(OutputOf("pdftotext", { Path, "-" }).simplified().toStdString(), "p Page 2 p Page 4");

    TZidarUdIO io;
    *io.IEBitmap() = NoisyPicture(60, 40);
    InForm([&] { Print(); }); // the pages aren't remembered
    ASSERT_TRUE(DoPrintPreviewDialog(nullptr, io));
    EXPECT_EQ(CheckedPageCount(Path), 1);
}

TEST_F(PrintDialogs, WaitUntilAStoppedDocumentHasEnded)
{
    TZidarUdMView grid;
    for (int i = 0; i < 60; ++i) // longer than the progress window takes to show
        grid.AppendImage(NoisyPicture(1000, 700));
    bool hasStayed = false;
    TMessageCatcher messages;
    QTimer look;
    look.callOnTimeout([&] {
        auto* const progress = qobject_cast<QDialog*>(QApplication::activeModalWidget());
        if (!progress || progress->objectName() != "ProgressWindow")
            return;
        look.stop();
        progress->reject();
        hasStayed = QApplication::activeModalWidget() == progress;
    });
    InForm([&] {
        look.start(20);
        Print();
        Form->reject();
    });
    EXPECT_FALSE(DoPrintPreviewDialog(nullptr, grid.MIO()));
    EXPECT_TRUE(hasStayed);
    EXPECT_EQ(messages.Texts.join('|'), "Printing was stopped, and the file was not written.");
    EXPECT_EQ(IEPrinter().OutputFile, Path);
    EXPECT_FALSE(QFile::exists(Path));
}

TEST_F(PrintDialogs, ProposeTheDocumentsOwnNameBesideTheLastPrintout)
{
    TZidarUdIO io;
    *io.IEBitmap() = NoisyPicture(60, 40);
    for (const char* name : { "Rome 24.12.2026.pdf", "Rome 24.12.2026 (2).pdf" }) {
        InForm([&] { Print(); });
        ASSERT_TRUE(DoPrintPreviewDialog(nullptr, io, { .TaskName = "Rome 24.12.2026.jpg" }));
        EXPECT_EQ(QFileInfo(Proposed).fileName().toStdString(), name);
        EXPECT_TRUE(QFile::copy(Path, Folder.filePath(name)));
    }
}

TEST_F(PrintDialogs, ACancelledSetupLeavesThePrinterAsItWas)
{
    WhenShown({}, [](QDialog& setup) { Pick(setup, "OrientationComboBox", "Landscape"); });
    EXPECT_FALSE(DoPrinterSetupDialog(nullptr));
    EXPECT_EQ(IEPrinter().Layout.orientation(), QPageLayout::Portrait);
}
