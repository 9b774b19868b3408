// The form that saves contact sheets as image files.
#include "controls/commands/InnerLoop.h"
#include "controls/commands/Messages.h"
#include "controls/dialogs/files/ChosenName.h"
#include "controls/dialogs/print/PagePreview.h"
#include "controls/dialogs/print/PrintControls.h"
#include "controls/dialogs/print/PrintDialogs.h"
#include "controls/widgets/DialogButtons.h"
#include "imaging/io/multiframe/MultiFrameIO.h"
#include "imaging/io/multiframe/SheetNames.h"

#include <QFileDialog>
#include <QGridLayout>
#include <QGroupBox>
#include <QProgressDialog>
#include <QPushButton>
#include <QScopedValueRollback>

namespace {

constexpr int LargestSide = 8000, MostSheetCells = 30, WidestSpace = 200;

class TSaveSheetsForm : public QDialog
{
public:
    TSaveSheetsForm(QWidget* window, TZidarUdMIO& io, const QString& caption, const QString& heading)
        : QDialog(window)
        , fIO(io)
        , fPage { .Heading = heading }
    {
        setObjectName("SaveSheetsForm");
        setWindowTitle(caption.isEmpty() ? tr("Save Thumbnails") : caption);
        auto* buttons = MakeDialogButtons(*this, QDialogButtonBox::Save | QDialogButtonBox::Cancel);
        buttons->button(QDialogButtonBox::Save)->setEnabled(io.SheetCount(fSheet) > 0);
        auto* layout = new QGridLayout(this);
        layout->addWidget(fPreview, 0, 0);
        layout->addLayout(ColumnOf({ MakeImageGroup() }), 0, 1);
        layout->addLayout(ColumnOf({ MakeSheetGroup() }), 0, 2);
        layout->addWidget(buttons, 1, 0, 1, 3);
        layout->setColumnStretch(0, 1);
        ShowChoice();
        resize(940, 520);
    }

    // The form stays after a failure, for another try.
    void accept() override
    {
        const QString fileName = AskName();
        bool isSaved = false;
        if (!fileName.isEmpty() && MayReplace(fileName))
            RunGuarded(this, windowTitle(), [&] { isSaved = Save(fileName); });
        if (isSaved)
            QDialog::accept();
    }

private:
    QWidget* MakeImageGroup()
    {
        return GroupOf(tr("Image"),
            { { tr("&Width:"), fControls.Count("ImageWidth", fSize.rwidth(), LargestSide) },
                { tr("&Height:"), fControls.Count("ImageHeight", fSize.rheight(), LargestSide) },
                { tr("JPEG &quality:"), fControls.Count("Quality", fQuality, 100) },
                { tr("Background:"), fControls.Color("BackgroundColor", tr("Background"), fSheet.BackgroundColor) },
                { tr("H&eading:"), fControls.Text("Heading", fPage.Heading) },
                { tr("Its color:"), fControls.Color("HeadingColor", tr("Heading"), fPage.HeadingColor) } });
    }

    QWidget* MakeSheetGroup()
    {
        QWidget* const selected = fControls.Check("PrintSelected", tr("Selected images &only"), fSheet.PrintSelected);
        selected->setEnabled(fIO.AttachedMView() && !fIO.AttachedMView()->IOSelectedImages().empty());
        return GroupOf(tr("Thumbnails"),
            { { tr("Col&umns:"), fControls.Count("ColCount", fSheet.ColCount, MostSheetCells) },
                { tr("&Rows:"), fControls.Count("RowCount", fSheet.RowCount, MostSheetCells) },
                { tr("S&pacing:"), fControls.Count("Spacing", fSpace, WidestSpace) }, { {}, selected },
                { {}, fControls.Check("ShowText", tr("Captio&ns"), fSheet.ShowText) },
                { {}, fControls.Check("ClipImages", tr("Crop to &fill the cell"), fSheet.ClipImages) },
                { {}, fControls.Check("DropShadow", tr("Sh&adow"), fSheet.DropShadow) },
                { {}, fControls.Check("ImageBorder", tr("Border around the i&mage"), fSheet.ImageBorder) } });
    }

    void ShowChoice()
    {
        fSheet.HorzSpace = fSheet.VertSpace = fSpace;
        fPage.Margins = QMarginsF() + fSpace;
        if (fIO.SheetCount(fSheet) == 0)
            return fPreview->ShowText(tr("There is nothing to save."));
        const QPageSize paper(QSizeF(fSize), QPageSize::Point, {}, QPageSize::ExactMatch);
        fPreview->Show({ paper, QPageLayout::Portrait, {} }, {}, [this](QSize) {
            TIEBitmap first;
            fIO.PrintImagesToBitmap(&first, fSize, fPage, fSheet);
            return first.ToQImage().copy();
        });
    }

    QString AskName()
    {
        QFileDialog dialog(this, windowTitle(), {}, "JPEG (*.jpg);;PNG (*.png);;TIFF (*.tif)");
        dialog.setObjectName("SheetNameDialog");
        dialog.setAcceptMode(QFileDialog::AcceptSave);
        dialog.setOption(QFileDialog::DontConfirmOverwrite);
        dialog.setDefaultSuffix("jpg");
        connect(&dialog, &QFileDialog::filterSelected, &dialog,
            [&](const QString& filter) { dialog.setDefaultSuffix(filter.section('.', 1).chopped(1)); });
        return WaitForFiles(dialog).value(0);
    }

    // Further sheets have names that the user hasn't typed.
    bool MayReplace(const QString& fileName)
    {
        QStringList sheets;
        for (int i = 0; i < fIO.SheetCount(fSheet); ++i)
            sheets += IENameOfSheet(fileName, i);
        return MayReplaceFiles(this, windowTitle(), sheets);
    }

    bool Save(const QString& fileName)
    {
        QProgressDialog progress(tr("Saving..."), tr("Stop"), 0, 100, this);
        const TInnerLoop saving(TInnerLoop::Work, [&] { progress.cancel(); });
        progress.setWindowModality(Qt::WindowModal);
        progress.setMinimumDuration(400);
        const QScopedValueRollback<TIEProgressEvent> report(fIO.OnProgress, [&](int percent) {
            progress.setValue(percent);
            if (percent < 100 && progress.wasCanceled())
                fIO.Abort();
        });
        fPreview->ShowText(tr("Saving...")); // the hub is busy, and can't draw a preview meanwhile
        const auto showAgain = qScopeGuard([this] { ShowChoice(); });
        fIO.PrintImagesToFile(fileName, fQuality, fSize, fPage, fSheet);
        return !fIO.Aborting();
    }

    TZidarUdMIO& fIO;
    TIEPageSettings fPage;
    TIESheet fSheet { .ColCount = 5, .RowCount = 4 };
    QSize fSize { 1600, 1200 };
    int fSpace = 12, fQuality = 90;
    TPrintControls fControls { [this] { ShowChoice(); } };
    TPagePreview* const fPreview = new TPagePreview;
};

} // namespace

bool DoSavePreviewDialog(QWidget* window, TZidarUdMIO& io, const QString& caption, const QString& heading)
{
    return WaitForAnswer(TSaveSheetsForm(window, io, caption, heading)) == QDialog::Accepted;
}
