#include "editor/batch/BatchForm.h"

#include "controls/commands/InnerLoop.h"
#include "controls/commands/Messages.h"
#include "controls/files/disk/FileOrder.h"
#include "controls/widgets/EntryList.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/registry/FileFormats.h"
#include "platform/Failure.h"
#include "platform/OpenFolder.h"
#include "platform/Volumes.h"
#include "suite/application/Extensions.h"
#include "suite/launch/ListFiles.h"

#include <QComboBox>
#include <QFileDialog>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QPushButton>
#include <QStackedWidget>
#include <QToolButton>

namespace {

const QString SameAsSource = QStringLiteral("Same as Source");

const QStringList OutputTypes = { "Bitmap files (*.bmp)", "JPEG files (*.jpg)", "PNG files (*.png)",
    "TIF Files (*.tif)", "GIF Files (*.gif)", "PCX Files (*.pcx)", "TGA Files (*.tga)", "ICO Files (*.ico)",
    "PDF Files (*.pdf)" };

QString ExtensionOf(int outputType)
{
    return OutputTypes[outputType].section(u'*', 1).chopped(1);
}

QToolButton* MakeBrowseButton(const char* name, const QString& hint, const std::function<void()>& browse,
    const QString& item, const std::function<void()>& choose)
{
    auto* button = new QToolButton;
    button->setObjectName(name);
    button->setText(QObject::tr("Browse"));
    button->setToolTip(hint);
    button->setPopupMode(QToolButton::MenuButtonPopup);
    button->setMenu(new QMenu(button));
    button->menu()->addAction(item, button, [=] { RunGuarded(button, item, choose); });
    QObject::connect(button, &QToolButton::clicked, button, [=] { RunGuarded(button, hint, browse); });
    return button;
}

} // namespace

QStringList CreateImageList(const QString& folder)
{
    const QDir directory(folder);
    if (!directory.exists() || !directory.isReadable())
        Fail(QObject::tr("Can't read %1").arg(folder));
    QStringList extensions = ImageExtensions();
    extensions.removeOne("PDF"); // its text would become pixels
    QStringList paths;
    std::vector<TOpenFolder::TItem> items; // also those whose names can't be read: the run says so
    std::ignore = TOpenFolder(QFile::encodeName(folder)).Read(items);
    for (const TOpenFolder::TItem& item : items)
        if (!item.IsFolder && !item.Name.startsWith('.'))
            paths += QFile::decodeName(item.Name);
    paths.removeIf([&](const QString& name) {
        return !extensions.contains(IEExtractFileExt(name).mid(1), Qt::CaseInsensitive)
            && !IEIsUnnamedDICOM(directory.absoluteFilePath(name));
    });
    std::ranges::sort(paths, MakeNameCollator());
    for (QString& name : paths)
        name = directory.absoluteFilePath(name);
    return paths;
}

QStringList CreateImageList2(const QString& listFile)
{
    QStringList paths = ReadListFile(listFile);
    std::ranges::transform(paths, paths.begin(), ListEntryPath);
    return paths;
}

TBatchForm::TBatchForm(QWidget* window)
    : TEditorDialog(window, tr("Batch"))
    , fType(&fValues, "cmbOutputTypeFilter", tr("File Type"), 0, OutputTypes, { .Hint = tr("Destination File Type") })
{
    AddSourceRow();
    AddActionsRow();
    AddDestination();
    fOkButton = &AddButtons(tr("&Ok"), tr("&Cancel"));
    fMode.Watch(this, [this] { OkButtonStatus(); });
    fSource.Watch(this, [this] {
        fSourceEdit->setVisible(fSource != bsOpenedFiles);
        fSourceBrowse->setVisible(fSource != bsOpenedFiles);
        fActions.SetClosesAlways(fSource != bsOpenedFiles);
        OkButtonStatus();
    });
}

// ---- The source

void TBatchForm::AddSourceRow()
{
    auto* source = new QGroupBox(fSource.Caption);
    auto* line = new QHBoxLayout(source);
    fSourceEdit = new QLineEdit;
    fSourceEdit->setObjectName("SourceEdit");
    fSourceEdit->setReadOnly(true);
    fSourceEdit->setPlaceholderText(tr("Choose it with Browse"));
    QToolButton* browse = MakeBrowseButton(
        "SourceBrowseButton", tr("Browse for Source Folder"), [this] { BrowseSource(); }, tr("Reload"),
        [this] { Reload(); });
    fSourceBrowse = browse;
    fReload = browse->menu()->actions().first();
    fReload->setEnabled(false);
    line->addWidget(MakeControl(fSource));
    line->addWidget(fSourceEdit, 1);
    line->addWidget(browse);
    line->addStretch();

    auto* row = new QHBoxLayout;
    row->addWidget(fModeGroup = MakeRadioGroup(fMode, 3));
    row->addWidget(source, 1);
    fColumn.addLayout(row);
}

void TBatchForm::FollowDocuments(bool anyIsOpen)
{
    const bool isList = fSourceEdit->text().contains(".vfl", Qt::CaseInsensitive);
    fSource = anyIsOpen ? bsOpenedFiles : isList ? bsFavorites : bsFolder;
}

void TBatchForm::BrowseSource()
{
    const QString path = fSource == bsFolder ? WaitForAnswer([&] {
        return QFileDialog::getExistingDirectory(
            this, tr("Browse for Source Folder"), FolderToBegin(fSourceEdit->text()));
    })
                                             : WaitForAnswer([&] {
                                                   return QFileDialog::getOpenFileName(this, tr("Favorites"), {},
                                                       FavoritesFilter, {}, QFileDialog::DontUseNativeDialog);
                                               });
    if (!path.isEmpty())
        SetSourcePath(path);
}

void TBatchForm::SetSourcePath(const QString& path)
{
    if (path != fSourceEdit->text())
        fBatchIncNumbering = 0;
    fSourceEdit->setText(path);
    fReload->setEnabled(true);
    OkButtonStatus();
    Reload();
}

// The files are listed again when the run begins; here they are only counted.
void TBatchForm::Reload()
{
    const QString path = fSourceEdit->text();
    const qsizetype count = (fSource == bsFolder ? CreateImageList(path) : CreateImageList2(path)).size();
    fSourceEdit->setToolTip(tr("%n file(s)", nullptr, int(count)));
    if (count == 0)
        ShowWarning(this, windowTitle(),
            path + tr("\ndoes not contain any supported image file, please select another folder"));
}

// ---- The actions

void TBatchForm::AddActionsRow()
{
    fActionComboBox = new QComboBox;
    fActionComboBox->setObjectName("ActionComboBox1");
    fActionComboBox->setToolTip(tr("Action selection"));
    fActionComboBox->setPlaceholderText(tr("Choose an action"));
    fActionComboBox->addItems(TBatchActions::Names());
    fActionComboBox->setMaxVisibleItems(fActionComboBox->count());
    auto* panels = new QStackedWidget;
    auto* advice = new QLabel(tr("Choose an action, and add it to the list."));
    advice->setAlignment(Qt::AlignCenter);
    panels->addWidget(advice);
    for (int action = 0; action < fActionComboBox->count(); ++action) {
        QWidget* panel = fActions.MakePanel(TBatchAction(action));
        panels->addWidget(panel->layout() ? MakeScrollable(panel) : panel); // some are only a line of text
    }
    connect(fActionComboBox, &QComboBox::currentIndexChanged, panels,
        [panels](int action) { panels->setCurrentIndex(action + 1); });

    QPushButton* add = MakeButton("AddButton", tr("Add"), [this] { AddAction(); });
    add->setIcon(QIcon::fromTheme("list-add"));
    add->setToolTip(tr("Add to Action List"));
    fAddButton = add;
    fActionsGroup = new QGroupBox(tr("Action(s)"));
    auto* grid = new QGridLayout(fActionsGroup);
    grid->addWidget(fActionComboBox, 0, 0);
    grid->addWidget(add, 0, 1);
    panels->setMinimumWidth(400); // on a small screen they scroll to the side too
    grid->addWidget(panels, 1, 0, 1, 3);
    grid->setColumnStretch(2, 1);

    fActionList = new TEntryList(tr("Press Add to put the chosen action here."));
    fActionList->setObjectName("ActionListJvListBox");
    fActionList->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored);
    fActionList->setMinimumWidth(170);
    connect(fActionList, &TEntryList::doubleClicked, this,
        [this](const QModelIndex& entry) { fActionComboBox->setCurrentText(entry.data().toString()); });
    QPushButton* remove = MakeButton("RemoveButton", tr("Remove"), [this] { RemoveActions(); });
    remove->setIcon(QIcon::fromTheme("list-remove"));
    remove->setToolTip(tr("Remove from Action List"));
    fListGroup = new QGroupBox(tr("Action List"));
    auto* column = new QVBoxLayout(fListGroup);
    column->addWidget(fActionList, 1);
    column->addWidget(remove, 0, Qt::AlignLeft);

    auto* row = new QHBoxLayout;
    row->addWidget(fActionsGroup);
    row->addWidget(fListGroup, 1);
    fColumn.addLayout(row, 1);
}

TBatchAction TBatchForm::ListedAction(int row) const
{
    return TBatchAction(TBatchActions::Names().indexOf(fActionList->Entries()[row]));
}

bool TBatchForm::IsLossless() const
{
    return fActionList->Count() > 0 && ListedAction(0) == baLossless;
}

void TBatchForm::AddAction()
{
    if (fActionComboBox->currentIndex() < 0)
        return;
    if (fActionComboBox->currentIndex() == baLossless) {
        fActionList->SetEntries({});
        fMode = bmActions;
    }
    fActionList->Append({ fActionComboBox->currentText() });
    fActionList->Choose(fActionList->Count() - 1);
    OkButtonStatus();
}

void TBatchForm::RemoveActions()
{
    for (const int row : fActionList->SelectedRows())
        if (fActionList->Entries()[row] == fActionComboBox->currentText())
            fActionComboBox->setCurrentIndex(-1); // so that it doesn't look forgotten
    fActionList->DeleteSelected();
    OkButtonStatus();
}

// ---- The destination

void TBatchForm::AddDestination()
{
    fOutputFolder = new QLineEdit;
    fOutputFolder->setObjectName("edtOutputFolder");
    fOutputFolder->setToolTip(tr("Destination folder"));
    fOutputFolder->setPlaceholderText(tr("Destination folder"));
    connect(fOutputFolder, &QLineEdit::textChanged, this, &TBatchForm::OkButtonStatus);
    fTypeFolder = fOutputFolder->addAction(QIcon::fromTheme("edit-clear"), QLineEdit::TrailingPosition);
    fTypeFolder->setToolTip(tr("Type another folder"));
    fTypeFolder->setVisible(false);
    connect(fTypeFolder, &QAction::triggered, this, [this] {
        SetDestination({});
        fOutputFolder->setFocus();
    });

    fDestinationGroup = new QGroupBox(tr("Destination"));
    auto* line = new QHBoxLayout;
    line->addWidget(fOutputFolder, 1);
    line->addWidget(MakeBrowseButton(
        "DestinationBrowseButton", tr("Browse for Output Folder"), [this] { BrowseDestination(); }, SameAsSource,
        [this] { SetDestination(SameAsSource); }));
    auto* type = new QHBoxLayout;
    type->addWidget(MakeControl(fType));
    type->addWidget(MakeCompressionGroup());
    type->addStretch(1);
    type->addWidget(MakeControl(fKeepOriginal));
    auto* column = new QVBoxLayout(fDestinationGroup);
    column->addLayout(line);
    column->addLayout(type);
    fColumn.addWidget(fDestinationGroup);
}

// Only what concerns the chosen type is shown.
QWidget* TBatchForm::MakeCompressionGroup()
{
    auto* group = new QWidget;
    group->setObjectName("Compression");
    auto* line = new QHBoxLayout(group);
    line->setContentsMargins({});
    const std::pair<QString, TListOption*> lists[] = { { ".tif", &fTIFF }, { ".png", &fPNG }, { ".bmp", &fBMP },
        { ".pcx", &fPCX }, { ".pdf", &fPDF }, { ".jpg", &fJPEG } };
    const auto types = [this] {
        const QString type = ExtensionOf(fType);
        return type == u".pdf" && fPDF == ioPDF_JPEG ? type + ".jpg" : type;
    };
    for (const auto& list : lists)
        for (QWidget* part :
            std::initializer_list<QWidget*> { new QLabel(list.second->Caption), MakeControl(*list.second) }) {
            line->addWidget(part);
            fValues.Watch(part, [=] { part->setVisible(types().contains(list.first)); });
        }
    return group;
}

void TBatchForm::BrowseDestination()
{
    const QString folder = WaitForAnswer([&] {
        return QFileDialog::getExistingDirectory(
            this, tr("Browse for Output Folder"), FolderToBegin(fOutputFolder->text()));
    });
    if (!folder.isEmpty())
        SetDestination(folder);
}

void TBatchForm::SetDestination(const QString& text)
{
    fOutputFolder->setReadOnly(text == SameAsSource);
    fTypeFolder->setVisible(text == SameAsSource);
    fOutputFolder->setText(text);
}

TBatchOutput TBatchForm::Output() const
{
    constexpr TIOTIFFCompression OfTIFF[] = { ioTIFF_UNCOMPRESSED, ioTIFF_CCITT1D, ioTIFF_G3FAX1D, ioTIFF_G3FAX2D,
        ioTIFF_G4FAX, ioTIFF_LZW, ioTIFF_PACKBITS };
    const auto compress = [tiff = OfTIFF[fTIFF], png = fPNG.Value(), quality = fJPEG.Items[fJPEG].toInt(),
                              bmp = fBMP.Value(), pcx = fPCX.Value(), pdf = fPDF.Value()](TIOParams& params) {
        params.TIFF_Compression = tiff;
        params.PNG_Compression = png;
        params.JPEG_Quality = quality;
        params.BMP_Compression = bmp ? ioBMP_RLE : ioBMP_UNCOMPRESSED;
        params.PCX_Compression = pcx ? ioPCX_RLE : ioPCX_UNCOMPRESSED;
        params.PDF_Compression = TIOPDFCompression(pdf);
    };
    QString folder = fOutputFolder->text();
    if (folder == u'~' || folder.startsWith("~/"))
        folder = '.' + folder.mid(1);
    return { folder == SameAsSource ? QString() : QDir::cleanPath(QDir::home().absoluteFilePath(folder)),
        ExtensionOf(fType), fKeepOriginal, fBatchIncNumbering, compress };
}

// ---- The job

void TBatchForm::OkButtonStatus()
{
    const bool acts = fMode != bmConverting, converts = fMode != bmActions;
    fActionsGroup->setEnabled(acts);
    fListGroup->setEnabled(acts);
    fDestinationGroup->setEnabled(converts);
    fAddButton->setEnabled(!IsLossless());
    fModeGroup->setEnabled(!IsLossless());
    fOkButton->setEnabled((fSource == bsOpenedFiles ? fHasDocuments : !fSourceEdit->text().isEmpty())
        && (!acts || fActionList->Count() > 0) && (!converts || !fOutputFolder->text().isEmpty()));
}

std::optional<TBatchJob> TBatchForm::Execute(bool hasDocuments)
{
    fHasDocuments = hasDocuments;
    fActions.ResetUnits();
    OkButtonStatus();
    if (!WaitForAnswer(*this))
        return {};
    ++fBatchIncNumbering;
    return Job();
}

void TBatchForm::accept()
{
    for (int row = 0; row < fActionList->Count() && fMode != bmConverting && !IsLossless(); ++row)
        if (const TBatchAction action = ListedAction(row); fActions.StepsOf(action).empty()) {
            fActionComboBox->setCurrentIndex(action);
            return ShowInformation(
                this, windowTitle(), tr("Please choose what \"%1\" changes").arg(fActionComboBox->currentText()));
        }
    // The list may hold the actions of the last time.
    const QString chosen = fActionComboBox->currentText();
    if (fMode != bmConverting && !chosen.isEmpty() && !fActionList->Entries().contains(chosen)
        && !Confirm(this, windowTitle(), tr("\"%1\" isn't in the action list. Go on without it?").arg(chosen), {},
            tr("&Go On")))
        return;
    TEditorDialog::accept();
}

TBatchJob TBatchForm::Job() const
{
    TBatchJob job;
    job.Source = TBatchSource(fSource.Value());
    if (job.Source != bsOpenedFiles)
        job.Pictures = (job.Source == bsFolder ? CreateImageList : CreateImageList2)(fSourceEdit->text());
    for (int row = 0; row < fActionList->Count() && fMode != bmConverting; ++row)
        std::ranges::move(fActions.StepsOf(ListedAction(row)), std::back_inserter(job.Steps));
    if (fMode != bmActions)
        job.Output = Output();
    if (IsLossless())
        job.Lossless = fActions.Lossless.Chosen();
    job.CloseAfterTransform = fActions.CloseAfterTransform;
    return job;
}
