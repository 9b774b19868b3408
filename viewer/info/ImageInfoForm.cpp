#include "viewer/info/ImageInfoForm.h"

#include "controls/commands/InnerLoop.h"
#include "controls/commands/Messages.h"
#include "controls/curves/HistogramBox.h"
#include "imaging/io/hub/IO.h"
#include "platform/Ticket.h"
#include "suite/metadata/ImageRecord.h"
#include "viewer/info/ImageSummary.h"
#include "viewer/info/MetadataGrid.h"
#include "viewer/info/XmpPage.h"

#include <QApplication>
#include <QBoxLayout>
#include <QFileInfo>
#include <QKeyEvent>
#include <QLabel>
#include <QPlainTextEdit>
#include <QTabWidget>
#include <QToolBar>
#include <QToolButton>

namespace {

constexpr QSize PictureSize(222, 160);
constexpr int LongLine = 180; // characters

QPlainTextEdit* MakeTextBox(const char* name)
{
    auto* box = new QPlainTextEdit;
    box->setObjectName(name);
    box->setReadOnly(true);
    return box;
}

TIEHistogram HistogramOfReduced(const QString& path)
{
    TZidarUdIO io;
    io.Params().OptimizeLoadingParams(100, 100, false);
    return io.LoadFromFile(path) ? THistogramBox::Count(*io.IEBitmap()) : TIEHistogram();
}

} // namespace

TImageInfoForm::TImageInfoForm(QMainWindow& owner)
    : TToolWindow(owner, tr("Image Info"))
    , fCommands(*this)
    , fPicture(new QLabel)
    , fSummary(MakeTextBox("Memo1"))
    , fPages(new QTabWidget)
    , fExif(new TMetadataGrid("StringGrid1", LabelsOf(ExifFields())))
    , fIptc(new TMetadataGrid("StringGrid2", LabelsOf(IptcFields())))
    , fXmpPage(new TXmpPage)
    , fOther(new TPropertyGrid("StringGrid3", tr("Keys")))
    , fOtherRichEdit(MakeTextBox("OtherRichEdit"))
    , fHistogram(new THistogramPane)
    , fRecord(std::make_shared<TImageRecord>(QString()))
{
    setObjectName("ImageInfoForm");
    DockWidth = 545;
    fReading.Patience = fCounting.Patience = 200;
    fCounting.OnFailure = [](const QString&) {}; // the box says that it has no picture
    MakeCommands();
    MakeLayout();
    for (const TMetadataGrid* grid : { fExif, fIptc })
        connect(grid, &TPropertyGrid::Edited, &fCommands, &TCommands::UpdateSoon);
    connect(fPages, &QTabWidget::currentChanged, this, &TImageInfoForm::PageChange);
    connect(this, &TToolWindow::Closed, this, [this] {
        if (fPages->currentIndex() == pgXMP)
            fPages->setCurrentIndex(pgEXIF);
    });
    connect(&MovedFiles(), &TMovedFiles::Moved, this, [this](const TFileMoves& moves) {
        if (fFile.Follow(moves))
            ShowSummary();
        if (std::ranges::count_if(fLeft, [&](TTyped& typed) { return typed.File.Follow(moves); }) > 0)
            Ask();
    });
    connect(this, &QDockWidget::topLevelChanged, &fCommands, &TCommands::UpdateSoon);
    ReadParameters(false);
}

// ---- Layout

void TImageInfoForm::MakeLayout()
{
    fPages->setObjectName("PageControl1");
    fPages->addTab(fExif, tr("EXIF"));
    fPages->addTab(fIptc, tr("IPTC"));
    fPages->addTab(fXmpPage, tr("XMP"));
    fPages->addTab(MakeOtherPage(), tr("Other"));
    fPages->addTab(fHistogram, tr("Histogram"));

    QToolBar* upper = MakeToolBar("ToolBar2", tr("Export"));
    upper->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    fCommands.Fill(*upper, { "CopyButton", "SaveButton" });
    QToolBar* lower = MakeToolBar("ToolBar1", tr("Metadata"));
    lower->setToolButtonStyle(Qt::ToolButtonTextUnderIcon);
    fCommands.Fill(
        *lower, { "SaveEXIFinfo", "SaveIPTCinfo", "", "ShowInGoogleMaps", "PickupImageGeoInfo", "", "CloseButton" });

    auto* pages = new QWidget;
    auto* layout = new QVBoxLayout(pages);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addWidget(upper);
    layout->addWidget(fPages, 1);
    layout->addWidget(lower);
    auto* splitter = new QSplitter(Qt::Vertical);
    splitter->addWidget(MakeTopPanel());
    splitter->addWidget(pages);
    splitter->setCollapsible(1, false);
    splitter->setStretchFactor(1, 1);
    splitter->setSizes({ 170, 500 });
    setWidget(splitter);
}

QWidget* TImageInfoForm::MakeTopPanel()
{
    fPicture->setObjectName("ZidarUdView1");
    fPicture->setAlignment(Qt::AlignCenter);
    fPicture->setWordWrap(true);
    fPicture->setFixedWidth(PictureSize.width());
    fCommands.SetPopupMenu(*fPicture, "ThumbnailPopupMenu");
    auto* panel = new QWidget;
    auto* layout = new QHBoxLayout(panel);
    layout->setContentsMargins({});
    layout->addWidget(fSummary, 1);
    layout->addWidget(fPicture);
    fPicture->hide();
    return panel;
}

QWidget* TImageInfoForm::MakeOtherPage()
{
    auto* page = new QSplitter(Qt::Vertical);
    page->addWidget(fOther);
    page->addWidget(fOtherRichEdit);
    return page;
}

// ---- Keys

// What is typed here never reaches the commands of the owner, where Delete would hit a file.
bool TImageInfoForm::event(QEvent* event)
{
    if (event->type() != QEvent::ShortcutOverride || !IsForText(*static_cast<QKeyEvent*>(event)))
        return TToolWindow::event(event);
    event->accept();
    return true;
}

// Who clicks or types here means the picture that was chosen last, and not the one that is still shown.
bool TImageInfoForm::eventFilter(QObject* object, QEvent* event)
{
    static constexpr QEvent::Type Input[] = { QEvent::KeyPress, QEvent::InputMethod, QEvent::MouseButtonPress,
        QEvent::MouseButtonDblClick };
    const auto* at = qobject_cast<QWidget*>(object);
    if (!at || !widget()->isAncestorOf(at) || std::ranges::find(Input, event->type()) == std::end(Input))
        return false;
    while (fReading.Running())
        if (!fReading.Finish(int(fPatience.remainingTime()))) {
            for (TMetadataGrid* grid : { fExif, fIptc }) // else the next letter would replace the text of a cell
                grid->setCurrentItem(nullptr);
            return true;
        }
    QWidget* const focus = QApplication::focusWidget();
    const bool isClosed = !at->isVisible() && focus != at; // the cell where it was typed
    if (isClosed && focus)
        QApplication::sendEvent(focus, event);
    return isClosed;
}

void TImageInfoForm::keyPressEvent(QKeyEvent* event)
{
    if (event->key() == Qt::Key_Escape)
        close();
    else
        event->setAccepted(!(event->modifiers() & Qt::ControlModifier)); // the owner's commands work here, too
}

void TImageInfoForm::closeEvent(QCloseEvent* event)
{
    const TAskingClose asking;
    event->setAccepted(SettleAll());
    if (event->isAccepted())
        TToolWindow::closeEvent(event);
}

// ---- Filling

bool TImageInfoForm::IsJpeg() const
{
    return fRecord->IsRead() && fRecord->Params().FileType == ioJPEG;
}

bool TImageInfoForm::IsEdited() const
{
    return !fLeft.empty() || fExif->IsEdited() || fIptc->IsEdited();
}

TPropertyGrid* TImageInfoForm::ActiveGrid() const
{
    TPropertyGrid* const grids[] = { fExif, fIptc, nullptr, fOther, nullptr };
    return grids[std::max(0, fPages->currentIndex())];
}

void TImageInfoForm::LoadandShowImageInfo(const QString& path, const QString& size)
{
    struct TRead
    {
        TPictureFile File, Left;
        TRecord Record;
    };
    fChosen = path;
    // Another program may rename the picture shown before it is read again.
    const bool isShown = path == fFile.Path() && fFile.IsUntouched();
    if (path != fFile.Path())
        qApp->installEventFilter(this);
    fPatience.setRemainingTime(Patience);
    fReading.Start(
        [path, isShown, left = fFile,
            saved = fWriting > 0 ? std::optional(TTicket({ path }, TTicket::Reads)) : std::nullopt](TWorker&) {
            if (saved)
                saved->Wait();
            TPictureFile before = left;
            const bool isFound = before.Find(); // else it is a new version of the picture, or gone
            const QString now = isShown && isFound ? before.Path() : path;
            TRecord record;
            const TPictureFile file = TPictureFile::With(now, [&] {
                record = std::make_shared<TImageRecord>(now);
                return record->Params().FileStamp;
            });
            return TRead { file, before, record };
        },
        [this, size](TRead read) {
            qApp->removeEventFilter(this);
            const bool isSameFile = read.File.Path() == read.Left.Path();
            if (isSameFile && !read.Record->IsRead())
                return; // it is between two names, or being written: what is shown and typed stays
            if (!isSameFile && !fIsSettling && (fExif->IsEdited() || fIptc->IsEdited())) {
                MovedFiles().BeginCommand(); // nobody has left the picture when only its list is behind
                if (fReading.Running() || fIsSettling)
                    return;
                Leave();
            }
            fSize = size;
            fFile = read.File;
            ShowRecord(std::move(read.Record), isSameFile);
            if (!fIsSettling)
                TakeBack();
            if (std::exchange(fReturns, false)) // its file is gone
                Ask();
        });
}

void TImageInfoForm::ShowRecord(TRecord record, bool keepEdits)
{
    fRecord = std::move(record);
    ShowSummary();
    ShowPicture();
    ReadParameters(keepEdits);
}

void TImageInfoForm::ShowSummary()
{
    QStringList summary = ImageSummary(QFileInfo(Path()).fileName(), fSize, fRecord->Params());
    if (!fRecord->IsRead())
        summary.insert(2, fRecord->Error());
    fSummary->setPlainText(summary.join('\n'));
}

void TImageInfoForm::ShowPicture()
{
    const TIEThumbnail& thumbnail = fRecord->Params().EXIF_Bitmap;
    QImage image = thumbnail ? thumbnail->ToQImage() : QImage();
    if (image.width() > PictureSize.width() || image.height() > PictureSize.height())
        image = image.scaled(PictureSize, Qt::KeepAspectRatio, Qt::SmoothTransformation);
    if (image.isNull())
        fPicture->setText(tr("There is no EXIF thumbnail yet. Right-click to make one."));
    else
        fPicture->setPixmap(QPixmap::fromImage(image.copy()));
    fPicture->setHidden(image.isNull() && !IsJpeg());
}

void TImageInfoForm::ReadParameters(bool keepEdits)
{
    fExif->ShowRecord(fRecord->Params(), keepEdits);
    fIptc->ShowRecord(fRecord->Params(), keepEdits);
    for (int row = 0; row < fExif->rowCount(); row++) // nothing is typed that couldn't be saved
        fExif->SetEditable(row, IsJpeg() && WritableExifLabels().contains(fExif->Label(row)));
    for (int row = 0; row < fIptc->rowCount(); row++)
        fIptc->SetEditable(row, IsJpeg());
    PageChange();
}

void TImageInfoForm::PageChange()
{
    switch (fPages->currentIndex()) {
    case pgXMP:
        fXmpPage->ReadXMPInfo(fRecord->Params().XMP_Info);
        break;
    case pgOther:
        ReadOtherInfo();
        break;
    case pgHistogram:
        CountHistogram();
        break;
    }
    fCommands.Update();
}

void TImageInfoForm::ReadOtherInfo()
{
    const TIOParams& params = fRecord->Params();
    fOther->SetLabels(params.PNG_TextKeys);
    QStringList longLines;
    bool isLong = false;
    for (int row = 0; row < params.PNG_TextKeys.size(); row++) {
        fOther->SetValue(row, params.PNG_TextValues.value(row));
        fOther->SetEditable(row, false);
        const QString line = params.PNG_TextKeys[row] + " : " + params.PNG_TextValues.value(row);
        isLong = line.size() >= LongLine;
        if (isLong)
            longLines += line;
    }
    fOtherRichEdit->setPlainText(longLines.join('\n'));
    fOtherRichEdit->setVisible(isLong);
}

// A file without a thumbnail is decoded only when somebody looks at this page.
void TImageInfoForm::CountHistogram()
{
    fCounting.Abandon();
    THistogramBox& box = fHistogram->Box();
    if (const TIEThumbnail& thumbnail = fRecord->Params().EXIF_Bitmap; thumbnail && !thumbnail->IsEmpty())
        return box.SetBitmap(*thumbnail);
    box.SetHistogram({});
    fCounting.Start([path = Path()](TWorker&) { return HistogramOfReduced(path); },
        [&box](TIEHistogram histogram) { box.SetHistogram(std::move(histogram)); });
}
