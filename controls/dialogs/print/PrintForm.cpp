#include "controls/dialogs/print/PrintForm.h"

#include "controls/commands/Messages.h"
#include "controls/dialogs/files/ChosenName.h"
#include "controls/dialogs/print/PagePreview.h"
#include "platform/FreeName.h"
#include "platform/Volumes.h"

#include <QBoxLayout>
#include <QDialogButtonBox>
#include <QFileDialog>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRegularExpressionValidator>
#include <QSpinBox>
#include <QTabWidget>

namespace {

constexpr double LargestMargin = 20, LargestSize = 39; // inches
constexpr int MostCells = 30; // in a row or column
constexpr int MostCopies = 999;

// Paper that is printed to its edges wants no margins, and a label has no room for them.
bool WantsNoMargins(const TIEPrinter& printer)
{
    constexpr double LeastPhoto = 80; // millimetres; labels are smaller
    const QSizeF paper = printer.Layout.fullRect(QPageLayout::Millimeter).size();
    return !printer.Queue.isEmpty()
        && (printer.Layout.minimumMargins().isNull() || std::min(paper.width(), paper.height()) < LeastPhoto);
}

} // namespace

TPrintForm::TPrintForm(QWidget* window, const TPrinters& printers, TPrintSubject& subject, TPrintChoice& choice)
    : QDialog(window)
    , fSubject(subject)
    , fChoice(choice)
    , fMargins { choice.Page.Margins.left(), choice.Page.Margins.top(), choice.Page.Margins.right(),
        choice.Page.Margins.bottom() }
    , fPreview(new TPagePreview)
{
    setObjectName("PrintForm");
    setWindowTitle(tr("Print"));
    auto* whole = new QVBoxLayout(this);
    auto* columns = new QHBoxLayout;
    whole->addLayout(columns, 1);
    columns->addWidget(fPreview, 1);
    columns->addLayout(ColumnOf({ MakePrinterGroup(printers) }));
    auto* tabs = new QTabWidget;
    const auto add = [&](const QString& title, std::initializer_list<QWidget*> groups) {
        auto* page = new QWidget;
        page->setLayout(ColumnOf(groups));
        tabs->addTab(page, title);
    };
    add(fSubject.HasFrames ? tr("Images") : tr("Image"), { MakeFramesGroup(), MakeImageGroup(), MakeSheetGroup() });
    add(tr("Page"), { MakeMarginsGroup(), MakeHeadingGroup() });
    columns->addWidget(tabs);
    whole->addLayout(MakeBottomBar());
    for (QWidget* group : { fImageGroup, fSheetGroup }) // one takes the place of the other
        group->setMinimumWidth(std::max(fImageGroup->sizeHint().width(), fSheetGroup->sizeHint().width()));
    fPrintButton->setDefault(true);
    PrinterChanged();
    resize(940, 520);
}

QWidget* TPrintForm::MakePrinterGroup(const TPrinters& printers)
{
    TIEPrinter& printer = IEPrinter();
    printer.Copies = 1; // these were for another document
    printer.Pages = {};
    auto* group = new TPrinterGroup(printers, [this] { PrinterChanged(); });
    group->AddRow(tr("Copies:"), fCopiesBox = fControls.Count("Copies", printer.Copies, MostCopies));
    if (fSubject.HasFrames) {
        auto* pages = new QLineEdit;
        pages->setObjectName("Pages");
        pages->setPlaceholderText(tr("All, or 1-3, 5"));
        pages->setValidator(new QRegularExpressionValidator(QRegularExpression("[\\d\\s,-]*"), pages));
        connect(pages, &QLineEdit::textChanged, this, [this, &printer](const QString& text) {
            printer.Pages = QPageRanges::fromString(text);
            ShowChoice();
        });
        group->AddRow(tr("Pages:"), pages);
    }
    return group;
}

QWidget* TPrintForm::MakeMarginsGroup()
{
    return GroupOf(tr("Margins"),
        { { tr("&Left:"), fControls.Length("LeftMargin", fMargins[0], LargestMargin) },
            { tr("&Right:"), fControls.Length("RightMargin", fMargins[2], LargestMargin) },
            { tr("&Top:"), fControls.Length("TopMargin", fMargins[1], LargestMargin) },
            { tr("&Bottom:"), fControls.Length("BottomMargin", fMargins[3], LargestMargin) },
            { tr("&Unit:"), fControls.Unit() } });
}

QWidget* TPrintForm::MakeHeadingGroup()
{
    TIEPageSettings& page = fChoice.Page;
    QWidget* const text = fControls.Text("Heading", page.Heading);
    text->setToolTip(tr("### stands for the number of the page, from the second on."));
    return GroupOf(tr("Heading"),
        { { tr("Te&xt:"), text },
            { tr("Height:"), fControls.Number("HeadingHeight", page.HeadingHeight, 0.5, 20, " %") },
            { tr("Color:"), fControls.Color("HeadingColor", tr("Heading"), page.HeadingColor) } });
}

QWidget* TPrintForm::MakeFramesGroup()
{
    if (!fSubject.HasFrames)
        return nullptr;
    QComboBox* const range =
        fControls.Choice("RangeComboBox", { tr("All images"), tr("Selected images") }, fChoice.Sheet.PrintSelected);
    range->setEnabled(fSubject.HasSelection);
    return GroupOf(tr("Images"),
        { { tr("Pr&int:"), range },
            { tr("La&yout:"),
                fControls.Choice("LayoutComboBox", { tr("One on each page"), tr("Thumbnails") }, fChoice.AsSheets) } });
}

QWidget* TPrintForm::MakeImageGroup()
{
    TIEImagePage& image = fChoice.Image;
    const QStringList sizes = { tr("Normal"), tr("Fit to page"), tr("Shrink to fit"), tr("Stretch to page"),
        tr("Fill page"), tr("Specified size") };
    fWidthBox = fControls.Length("SpecWidth", image.SpecSize.rwidth(), LargestSize);
    fHeightBox = fControls.Length("SpecHeight", image.SpecSize.rheight(), LargestSize);
    return fImageGroup = GroupOf(tr("Size and position"),
               { { tr("&Size:"), fControls.Choice("SizeComboBox", sizes, image.Size) }, { tr("&Width:"), fWidthBox },
                   { tr("&Height:"), fHeightBox },
                   { tr("Horizo&ntal:"),
                       fControls.Choice(
                           "HorizontalPos", { tr("Left"), tr("Center"), tr("Right") }, image.HorizontalPos) },
                   { tr("&Vertical:"),
                       fControls.Choice("VerticalPos", { tr("Top"), tr("Center"), tr("Bottom") }, image.VerticalPos) },
                   { tr("&Gamma:"), fControls.Number("Gamma", image.GammaCorrection, 0.1, 5) },
                   { {}, fControls.Check("AutoOrient", tr("Turn to &fit the paper"), image.AutoOrient) } });
}

QWidget* TPrintForm::MakeSheetGroup()
{
    TIESheet& sheet = fChoice.Sheet;
    return fSheetGroup = GroupOf(tr("Thumbnails"),
               { { tr("&Columns:"), fControls.Count("ColCount", sheet.ColCount, MostCells) },
                   { tr("Ro&ws:"), fControls.Count("RowCount", sheet.RowCount, MostCells) },
                   { tr("&Spacing:"), fControls.Length("Spacing", sheet.HorzSpace, LargestMargin) },
                   { {}, fControls.Check("ShowText", tr("Captio&ns"), sheet.ShowText) },
                   { {}, fControls.Check("ClipImages", tr("Crop to &fill the cell"), sheet.ClipImages) },
                   { {}, fControls.Check("DropShadow", tr("S&hadow"), sheet.DropShadow) },
                   { {}, fControls.Check("ImageBorder", tr("Border around the i&mage"), sheet.ImageBorder) },
                   { {}, fControls.Check("CellBorder", tr("Bor&der around the cell"), sheet.CellBorder) },
                   { tr("Border:"), fControls.Color("BorderColor", tr("Border"), sheet.BorderColor) } });
}

QLayout* TPrintForm::MakeBottomBar()
{
    fPageBox = new QSpinBox(this);
    fPageBox->setObjectName("PageSpinBox");
    fPageBox->setMinimum(1);
    connect(fPageBox, &QSpinBox::valueChanged, this, &TPrintForm::ShowChoice);
    auto* pageLabel = new QLabel(tr("P&age:"), this);
    pageLabel->setBuddy(fPageBox);
    fPageCountLabel = new QLabel(this);

    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Cancel);
    fPrintButton = buttons->addButton(tr("Print"), QDialogButtonBox::AcceptRole);
    fPrintButton->setObjectName("PrintButton");
    fPrintButton->setIcon(QIcon::fromTheme("document-print"));
    connect(buttons, &QDialogButtonBox::accepted, this, &TPrintForm::PrintButtonClick);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);

    auto* bar = new QHBoxLayout;
    for (QWidget* part : std::initializer_list<QWidget*> { pageLabel, fPageBox, fPageCountLabel }) {
        bar->addWidget(part);
        part->setHidden(!fSubject.HasFrames);
    }
    bar->addWidget(buttons, 1);
    return bar;
}

void TPrintForm::PrinterChanged()
{
    const TIEPrinter& printer = IEPrinter();
    fCopiesBox->setEnabled(!printer.Queue.isEmpty());
    const bool wantsNone = WantsNoMargins(printer);
    if (std::exchange(fWantsNoMargins, wantsNone) != wantsNone) {
        fMargins.fill(wantsNone ? 0 : TIOPrintPreviewParams().Page.Margins.left());
        fControls.ShowLengths();
    }
    ShowChoice();
}

void TPrintForm::ShowChoice()
{
    fChoice.Page.Margins = { fMargins[0], fMargins[1], fMargins[2], fMargins[3] };
    fChoice.Sheet.VertSpace = fChoice.Sheet.HorzSpace;
    (fChoice.AsSheets ? fImageGroup : fSheetGroup)->hide();
    (fChoice.AsSheets ? fSheetGroup : fImageGroup)->show();
    for (QWidget* box : { fWidthBox, fHeightBox })
        box->setEnabled(fChoice.Image.Size == ieszSpecified);

    const int pageCount = fSubject.PageCount(fChoice);
    fPageBox->setMaximum(std::max(pageCount, 1));
    fPageCountLabel->setText(tr("of %1").arg(pageCount));

    const QPageLayout layout = IEPrinter().Layout;
    const bool hasRoom = !(layout.paintRect(QPageLayout::Inch) - fChoice.Page.Margins).isEmpty();
    const bool hasPages = !IEPagesOf(IEPrinter().Pages, pageCount).empty();
    fPrintButton->setEnabled(hasPages && hasRoom);
    if (fPrintButton->isEnabled())
        fPreview->Show(layout, fChoice.Page.Margins,
            [this](QSize largest) { return fSubject.Preview(fChoice, fPageBox->value() - 1, largest); });
    else
        fPreview->ShowText(hasRoom ? tr("There is nothing to print.") : tr("The margins leave no room on this paper."));
}

// Proposes the document's own name beside the last printout, and replaces nothing by it.
bool TPrintForm::AskOutputFile()
{
    TIEPrinter& printer = IEPrinter();
    const QString last = printer.OutputFile.isEmpty() ? QString() : QFileInfo(printer.OutputFile).path();
    QFileDialog dialog(this, windowTitle(), FolderToBegin(last), "PDF (*.pdf)");
    dialog.setObjectName("PdfNameDialog");
    dialog.setAcceptMode(QFileDialog::AcceptSave);
    dialog.setOption(QFileDialog::DontConfirmOverwrite);
    dialog.setDefaultSuffix("pdf");
    const QString title = printer.Title.isEmpty() ? windowTitle() : QFileInfo(printer.Title).completeBaseName();
    const QString path = dialog.directory().filePath(title + ".pdf");
    dialog.selectFile(QFileInfo::exists(path) ? QFile::decodeName(FreeName(QFile::encodeName(path))) : path);
    const QStringList chosen = WaitForFiles(dialog);
    if (chosen.isEmpty() || !MayReplaceFiles(this, windowTitle(), chosen))
        return false;
    printer.OutputFile = chosen.first();
    return true;
}

// The form stays after a failure, for another try.
void TPrintForm::PrintButtonClick()
{
    if (IEPrinter().Queue.isEmpty() && !AskOutputFile())
        return;
    bool isPrinted = false;
    RunGuarded(this, windowTitle(), [&] { isPrinted = fSubject.Print(this, fChoice); });
    if (isPrinted)
        accept();
}
