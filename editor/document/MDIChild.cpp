#include "editor/document/MDIChild.h"

#include "controls/commands/FollowedFiles.h"
#include "controls/commands/InnerLoop.h"
#include "controls/commands/Messages.h"
#include "controls/imageview/FocusFrame.h"
#include "controls/imageview/PictureLoader.h"
#include "controls/widgets/ProgressWindow.h"
#include "editor/document/Pages.h"
#include "editor/options/Options.h"
#include "imaging/codecs/jpeg/JpegQuality.h"
#include "imaging/io/icc/IccProfile.h"
#include "imaging/io/libjpeg/JpegWarnings.h"
#include "imaging/io/metadata/NewMetadata.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/registry/Formats.h"
#include "imaging/io/registry/FrameCount.h"
#include "imaging/layers/LayerMerging.h"
#include "imaging/processing/pixels/PixelMaps.h"
#include "platform/Failure.h"
#include "platform/Stopped.h"
#include "platform/Volumes.h"
#include "suite/metadata/ImageRecord.h"

#include <QCloseEvent>
#include <QFileInfo>
#include <QLabel>
#include <QMenu>
#include <QMessageBox>
#include <QPainter>
#include <QScopedValueRollback>
#include <QScrollBar>
#include <QSplitter>

#include <numeric>

namespace {

constexpr int UndoLimit = 10;
constexpr int ChessboardSquare = 6;
constexpr int PixelGridZoom = 1200;
constexpr int ScrollStep = 15;

void SetUpScrolling(TZidarUdView& view)
{
    const TZoomOptions& chosen = Options().Zoom;
    const Qt::ScrollBarPolicy bars = chosen.HideScrollBars ? Qt::ScrollBarAlwaysOff : Qt::ScrollBarAsNeeded;
    view.setHorizontalScrollBarPolicy(bars);
    view.setVerticalScrollBarPolicy(bars);
    view.horizontalScrollBar()->setSingleStep(ScrollStep);
    view.verticalScrollBar()->setSingleStep(ScrollStep);
    view.MouseWheelParams = { .Action = chosen.ZoomwithScrollWheel ? iemwZoom : iemwVScroll,
        .Variation = ScrollStep,
        .ScrollsInPercent = true,
        .AltSwapsAction = true };
}

// Beside its pixels, or nobody would see where a white page ends.
void DrawEdge(QPainter& painter, const TZidarUdView& view)
{
    const double ratio = view.devicePixelRatioF();
    const QRect page((view.FromImage({}) * ratio).toPoint(), IEShownSize(view.PageSize(), view.Zoom() / 100));
    if (page.isEmpty())
        return;
    painter.save();
    painter.scale(1 / ratio, 1 / ratio);
    for (const QRect& side : QRegion(page.adjusted(-1, -1, 1, 1)) - page) // rounded as the picture is, unlike a line
        painter.fillRect(side, QColor(170, 170, 170));
    painter.restore();
}

} // namespace

TMDIChild::TMDIChild()
    : fSplitter(new QSplitter)
    , fView(new TZidarUdView)
{
    setAttribute(Qt::WA_DeleteOnClose);
    setFocusPolicy(Qt::ClickFocus);
    setWindowIcon(QIcon::fromTheme("image-x-generic"));
    for (QAction* action : systemMenu()->actions()) // its keys are those of the frame's commands
        action->setShortcuts(QList<QKeySequence>());
    fSplitter->setChildrenCollapsible(false);
    fSplitter->addWidget(fView);
    fSplitter->setFocusProxy(fView);
    setWidget(fSplitter);

    fView->setObjectName("ZidarUdView1");
    fView->setMinimumSize(96, 64);
    fView->SetBackground(clWhite);
    fView->LayersFollowPicture = true;
    fView->SetChessboard(ChessboardSquare, clWhite, IEMakeColor(204, 204, 204));
    fView->SetPixelGrid(PixelGridZoom);
    SetUpScrolling(*fView);
    connect(
        fView, &TZidarUdView::DrawBackBuffer, this, [view = fView](QPainter& painter) { DrawEdge(painter, *view); });
    ShowFocusOf(*fView, true);
    IO().OnProgress = [this](int percent) {
        if (OnProgress && !OnProgress(percent))
            IO().Abort();
    };
    Proc().OnProgress = [this](int percent) { ShowProgress(percent); };
    Proc().UndoLimit = UndoLimit;
    Proc().OnSaveUndo = [this](TIEUndoSource) { UndoSaved(); };
    fCurrentLayer = fView->LayerId(0);
    fChangeHandle = fView->RegisterBitmapChangeEvent([this](TIEViewChange) { ImageChange(); });
    ApplyOptions();

    connect(fView, &TZidarUdView::ViewChange, this, &TMDIChild::UpdateCaption);
    connect(&MovedFiles(), &TMovedFiles::Moved, this, [this](const TFileMoves& moves) {
        const QString name = Name();
        fWork.Follow(moves);
        if (Name() != name)
            NameChanged();
    });
}

TMDIChild::~TMDIChild()
{
    fView->RemoveBitmapChangeEvent(fChangeHandle);
    fView->disconnect(this);
    delete fPages;
}

TZidarUdMView* TMDIChild::PageStrip() const
{
    return fPages ? &fPages->Strip() : nullptr;
}

// ---- Options

void TMDIChild::ApplyOptions()
{
    const TSelectionOptions& chosen = Options().Selection;
    fView->SetSelectionStyle({ TColor(chosen.Color1.Value()), TColor(chosen.Color2.Value()), chosen.MarkOuter,
        TColor(chosen.GripBorder.Value()), TColor(chosen.GripFill.Value()), chosen.GripSize, chosen.ExtendedDrawing });
    fView->SetZoomFilter(TResampleFilter(Options().Zoom.ZoomFilter.Value()));
    fView->SetDelayZoomFilter(Options().Zoom.DelayedFiltering);
}

// ---- Filling it

// Not on this thread: some libraries report no progress. It may have been done while the program started.
bool TMDIChild::DecodeBeside(const QString& path, QWidget* window)
{
    std::shared_ptr<TPictureLoader::TPicture> picture;
    const TPictureWish wish { .Path = path, .RawInHalf = false, .Background = fView->Background() };
    const auto decode = [&](TWorker& worker) { picture = PictureLoader().Decode(wish, worker.StopFlag()); };
    if (!WaitWithProgress(window ? window : this, tr("Loading %1").arg(ShortName()), decode))
        throw TStopped();
    if (!fView->IsEmpty() && TPictureLoader::IsEmpty(*picture)) // what is shown may be in no file any more
        Fail(tr("The file holds no image."));
    const bool whole = PictureLoader().Show(static_cast<TIEView&>(*fView), picture);
    fLoadWarning = PictureLoader().Error();
    return whole;
}

void TMDIChild::LoadImage(const QString& path, QWidget* window)
{
    bool whole = false;
    if (!IECodecSlotsOf(IEFileTypeOfExtension(path)).KeepsLayers) {
        whole = DecodeBeside(path, window);
    } else { // the view takes the layers
        bool isStopped = false;
        const QScopedValueRollback<TIEProgressEvent> progress(IO().OnProgress, [&](int percent) {
            isStopped = isStopped || (OnProgress && !OnProgress(percent));
            if (isStopped)
                IO().Abort();
        });
        IO().Params().PSD_LoadLayers = true;
        whole = IO().LoadFromFile(path, true);
        fLoadWarning = IO().Error();
        if (isStopped)
            throw TStopped();
    }
    if (whole)
        fLoadWarning = IEJpegPixelsAreMissing(IO().Params().JPEG_WarningCode) ? tr("The file is damaged.") : QString();
    if (fView->IsEmpty())
        Fail(fLoadWarning.isEmpty() ? tr("The file holds no image.") : fLoadWarning);
    ChooseBackground();
    fView->Layer(0).Locked = true;
    if (IO().Params().FileType == ioJPEG)
        if (const int quality = EstimateJpegQualityOfFile(path); quality > 0)
            IO().Params().JPEG_Quality = quality;
}

QString TMDIChild::LoadWarning() const
{
    if (!fLoadWarning.isEmpty())
        return tr("Only a part could be read. %1").arg(fLoadWarning);
    if (!IO().Params().PSD_LayersAreUnread)
        return {};
    return IO().Params().PSD_HasMergedImage
        ? tr("It is shown as one picture, since its layers have effects, clipping, adjustments, artboards or "
             "unusual blend modes.")
        : tr("Its layers are shown without their effects, clipping, adjustments and artboards.");
}

void TMDIChild::LoadFromFile(const QString& path, QWidget* window)
{
    RequireVolume(path);
    if (!QFileInfo(path).isFile())
        Fail(QFileInfo(path).isDir() ? tr("This is a folder.") : WhyMissing(path));
    SetFileName(path);
    fWork.Picture().File = TPictureFile::With(path, [&] {
        LoadImage(path, window);
        return IO().Params().FileStamp;
    });
    fWork.Picture().FirstRoom = { IO().Params().FileType, IO().Params() };
    int pages = 1;
    const auto count = [&](TWorker&) { pages = IEGetFileFramesCount(path); };
    if (!WaitWithProgress(window ? window : this, tr("Loading %1").arg(ShortName()), count))
        throw TStopped();
    if (pages > 1 && !fPages)
        MakePages();
    if (fPages) {
        if (const QString warning = fPages->LoadFromFile(path); !warning.isEmpty())
            fLoadWarning = warning;
    }
    ForgetHistory();
    NoteRead();
}

void TMDIChild::MakeBlank(const QString& name, bool multiPage)
{
    TIEBitmap image;
    IECheckMemory(image.Allocate(BlankSize.width(), BlankSize.height(), ie24RGB));
    image.Fill(fView->Background());
    MakeFrom(name, std::move(image));
    if (multiPage) {
        MakePages();
        fPages->AddPageButtonClick();
        CountAsSaved();
    }
}

void TMDIChild::MakeFrom(const QString& name, TIEBitmap image)
{
    fWork.Picture().Name = name;
    NameChanged();
    fView->CurrentBitmap().SwitchTo(image);
    fView->CurrentBitmap().TakeMeaningOf(image);
    TakeProfileOfPixels();
    fView->Layer(0).Locked = true;
    fView->IOBitmapChanged();
    ForgetHistory();
    CountAsSaved();
}

void TMDIChild::MakePages()
{
    fPages = new TPages(*this);
    fSplitter->insertWidget(0, &fPages->Strip());
    fSplitter->addWidget(&fPages->RightPanel());
    for (int i = 0; i < fSplitter->count(); ++i)
        fSplitter->setStretchFactor(i, fSplitter->widget(i) == fView);
}

QSize TMDIChild::IdealSize() const
{
    QSize size = (QSizeF(fView->PageSize()) / devicePixelRatioF()).toSize() + QSize(2, 2);
    size = size.expandedTo(fView->minimumSize());
    if (fPages) {
        const QSize panel = fPages->RightPanel().widget()->sizeHint();
        size.rwidth() +=
            fPages->Strip().sizeHint().width() + fPages->RightPanel().width() + 2 * fSplitter->handleWidth();
        size = size.expandedTo({ 0, panel.height() + 4 });
    }
    return size.grownBy(contentsMargins());
}

// ---- Its name

QString TMDIChild::ShortName() const
{
    return OneLine(FileName().isEmpty() ? Name() : QFileInfo(FileName()).fileName());
}

void TMDIChild::SetFileName(const QString& path)
{
    fWork.Picture().File = TPictureFile(path);
    NameChanged();
}

bool TMDIChild::FindFile()
{
    const QString name = Name();
    const bool found = fWork.FindFile();
    if (Name() != name)
        NameChanged();
    return found;
}

bool TMDIChild::IsAsIn(const QString& path)
{
    return FileName() == path && !HasUnsavedWork() && FileAsShown() == path && fWork.Picture().Source.IsUntouched();
}

void TMDIChild::TakeNewMetadata(TIOParams& params) const
{
    TPictureFile file = fWork.Picture().File;
    if (file.IsUntouched() || !file.Find())
        return;
    if (const TImageRecord record(file.Path()); record.IsRead())
        IETakeNewMetadata(params, record.Params());
}

void TMDIChild::NameChanged()
{
    fKeptName.Set({ Name() });
    UpdateCaption();
    Q_EMIT StateChanged();
}

// Its record is new, or about another picture.
void TMDIChild::TakeProfileOfPixels()
{
    if (const auto& profile = fView->BackgroundBitmap().ColorProfile)
        IO().Params().InputICCProfile() = *profile;
}

void TMDIChild::BecomeNew(const QString& name)
{
    fWork.BecomeNew(name, IO().Params());
    IO().Params().ResetInfo(); // its date, place and thumbnail are the other picture's
    TakeProfileOfPixels();
    NameChanged();
}

QString TMDIChild::DocumentCaption() const
{
    const QSize size = fView->PageSize();
    const double zoom = fView->Zoom();
    return OneLine(Name()) + QString::asprintf(" - (%d x %d) @ ", size.width(), size.height())
        + (zoom == fTruncatedZoom ? QString::asprintf("%d %%", int(zoom)) : QString::asprintf("%-3.0f %%", zoom));
}

void TMDIChild::SetZoomTruncated(bool truncated)
{
    fTruncatedZoom = truncated ? fView->Zoom() : 0;
    UpdateCaption();
}

void TMDIChild::UpdateCaption()
{
    const QString caption = DocumentCaption();
    setWindowTitle(QString(caption).replace("[*]", "[*][*]"));
    fView->setAccessibleName(caption);
}

void TMDIChild::ShowProgress(int percent) const
{
    if (OnProgress && !OnProgress(percent))
        throw TStopped();
}

// ---- Unsaved work

void TMDIChild::NoteUnsavedWork()
{
    fWork.ChangeAll();
    Q_EMIT StateChanged();
}

void TMDIChild::CheckFiles(const QStringList& written)
{
    for (const QString& path : written)
        fWork.CheckFile(path);
    Q_EMIT StateChanged();
}

void TMDIChild::LoseFile(const QString& path)
{
    fWork.LoseFile(path);
    Q_EMIT StateChanged();
}

void TMDIChild::ShowNewFile(const QStringList& written, bool areTurned)
{
    const QString path = FileName();
    const bool isWritten = written.contains(path);
    if (isWritten)
        EndEditing();
    const bool isEdited = HasUnsavedWork();
    CheckFiles(written);
    if (isWritten && areTurned)
        LoseFile(path);
    if (!isWritten || isEdited || !HasUnsavedWork())
        return;
    const TSavedWork before = std::exchange(fWork, {});
    try {
        LoadFromFile(path);
    } catch (const std::exception&) { // the old picture stays, and is in no file any more
        fWork = before;
        NameChanged();
    }
}

void TMDIChild::CountAsSaved()
{
    fWork.CountAsSaved(true);
    Q_EMIT StateChanged();
}

void TMDIChild::NoteRead()
{
    fWork.CountAsRead(fLoadWarning.isEmpty());
    Q_EMIT StateChanged();
}

void TMDIChild::Edit(const QString& caption, const std::function<void()>& operation)
{
    const TSavedWork before = fWork;
    operation();
    if (fWork.HasAddedSince(before) && !caption.isEmpty())
        Proc().SetUndoCaption(0, caption);
}

void TMDIChild::EditAtOnce(const QString& caption, const std::function<void()>& operation)
{
    const TSavedWork work = fWork;
    std::vector<int> layers(size_t(fView->LayersCount()));
    std::iota(layers.begin(), layers.end(), 0);
    std::unique_ptr<TIEUndoStep> before = fView->RememberLayers(layers);
    try {
        Proc().ChangeAtOnce(caption, ieopUnknown, std::move(before), operation);
    } catch (...) {
        fWork = work;
        Q_EMIT StateChanged();
        throw;
    }
}

void TMDIChild::SavedAs(const QString& path, const TIESavedFile& written, bool withLayers, bool isCopied)
{
    TSavedWork::TPicture& picture = fWork.Picture();
    fWork.SaveAs(path, written, isCopied);
    IO().Params().AsSaved.reset();
    const TIOParams unknown; // where others have written to it since
    if (const TIEPictureChange& change = fView->BackgroundBitmap().Change; !change.IsNone())
        if (const TImageRecord record(path); record.IsRead())
            IENoteSaved(IO().Params(), record.Params().FileStamp == written.Stamp ? record.Params() : unknown, change);
    picture.Room = {};
    if (!isCopied) {
        fWritten.push_back(written.Stamp);
        fLoadWarning.clear();
        picture.Room = { path, fPages ? *PageStrip()->MIO().Params(0) : IO().Params(), bool(fPages),
            picture.FirstRoom };
        picture.Room.Layers = withLayers;
    }
    fWork.CountAsSaved(LacksOfFile().isEmpty());
    SuitableFormat = ioUnknown;
    NameChanged();
}

QStringList TMDIChild::LacksOfFile() const
{
    const TSavedWork::TPicture& picture = fWork.Picture();
    return fPages ? picture.Room.Lacks(*PageStrip()->MIO().IEMBitmap(), !picture.Source.Path().isEmpty())
                  : picture.Room.Lacks(fView->BackgroundBitmap(), HasLayers());
}

bool TMDIChild::HasWritten(const QString& path) const
{
    return std::ranges::count(fWritten, IEStampOfFile(path)) > 0;
}

// The view also tells when another layer has become the current one.
void TMDIChild::ImageChange()
{
    const uint64_t layer = fView->LayerId(fView->LayersCurrent());
    if (std::exchange(fCurrentLayer, layer) != layer || fShowsOther)
        return;
    const bool hadUnsavedWork = HasUnsavedWork();
    fWork.Change(); // an undo entry that is made for it comes before, or within Edit
    if (!hadUnsavedWork)
        Q_EMIT StateChanged();
    Q_EMIT ImageEdited();
}

void TMDIChild::ShowOther(const std::function<void()>& show)
{
    const QScopedValueRollback shows(fShowsOther, true);
    show();
    ForgetHistory();
}

void TMDIChild::UndoSaved()
{
    if (fShowsOther) // redo makes one again
        return;
    fWork.AddMoment(IO().Params());
    Q_EMIT StateChanged();
    Q_EMIT ImageEdited();
}

void TMDIChild::ForgetHistory()
{
    Proc().ClearAllUndo();
    Proc().ClearAllRedo();
    fWork.ForgetEdits();
    NameChanged();
}

// The history of the page that is shown comes first.
bool TMDIChild::CanUndo() const
{
    return Proc().CanUndo() || (fPages && fPages->CanRestorePage());
}

QString TMDIChild::UndoCaption() const
{
    return Proc().CanUndo() || !CanUndo() ? Proc().UndoCaption(0) : QStringLiteral("Delete Page");
}

void TMDIChild::Undo()
{
    if (!Proc().CanUndo() && CanUndo())
        fPages->RestorePage();
    else
        StepThroughHistory(true);
}

void TMDIChild::Redo()
{
    StepThroughHistory(false);
}

void TMDIChild::StepThroughHistory(bool back)
{
    EndEditing();
    TZidarUdProc& proc = Proc();
    if (!(back ? proc.CanUndo() : proc.CanRedo()))
        return;
    const TIEPaintLock lock(*fView);
    {
        const QScopedValueRollback shows(fShowsOther, true);
        back ? proc.Undo() : proc.Redo();
    }
    const bool wasInPage = fWork.IsInPage();
    fWork.Step(back, IO().Params());
    if (fPages && wasInPage && fWork.IsInPage())
        fPages->FollowUndo(fWork.IsPage());
    NameChanged();
    Q_EMIT ImageEdited();
}

bool TMDIChild::HasLayers() const
{
    return !IEIsOnePicture(fView->Layers());
}

TIEBitmap TMDIChild::Flattened() const
{
    if (!HasLayers())
        return fView->BackgroundBitmap();
    TIEBitmap merged;
    fView->LayersSaveMergedTo(merged);
    return merged;
}

void TMDIChild::ChooseBackground()
{
    fView->LayersDeselectAll();
    if (fView->LayersCurrent() != 0)
        fView->SetLayersCurrent(0);
}

void TMDIChild::EndEditing()
{
    Q_EMIT EditingEnds();
    fView->CancelTool();
}

// ---- Closing

int TMDIChild::AskToSave(const QStringList& missing, bool isOneOfMany) const
{
    constexpr int WidestLine = 900; // a name breaks only where it must
    const QMessageBox::StandardButtons forAll =
        isOneOfMany ? QMessageBox::YesToAll | QMessageBox::NoToAll : QMessageBox::NoButton;
    QMessageBox box(QMessageBox::Question, tr("Close"), {},
        QMessageBox::Yes | QMessageBox::No | QMessageBox::Cancel | forAll, window());
    SetMessageTexts(box, tr("Save changes to %1?").arg(DocumentCaption()), missing);
    if (auto* const label = box.findChild<QLabel*>("qt_msgbox_label"))
        label->setMinimumWidth(std::min(label->fontMetrics().size(0, label->text()).width(), WidestLine));
    box.setDefaultButton(QMessageBox::Yes);
    return WaitForAnswer(box);
}

bool TMDIChild::FormCloseQuery(int* forAll)
{
    if (fPages)
        fPages->StopPlaying();
    EndEditing();
    for (bool isFirst = true; HasUnsavedWork(); isFirst = false) { // also by what the file just written doesn't keep
        const QStringList missing = LacksOfFile();
        const bool isAnswered = forAll && *forAll && isFirst;
        const int answer = isAnswered ? *forAll : AskToSave(missing, forAll && isFirst);
        if (answer == QMessageBox::YesToAll || answer == QMessageBox::NoToAll)
            *forAll = answer;
        bool saved = false;
        const int suitable = SuitableFormat;
        if (!missing.isEmpty())
            SuitableFormat = fPages ? ioTIFF : !fWork.Picture().Room.Layers && HasLayers() ? ioIEN : ioPNG;
        if ((answer == QMessageBox::Yes || answer == QMessageBox::YesToAll) && OnSave)
            RunGuarded(window(), tr("Save"), [&] { saved = OnSave(); });
        if (!saved)
            SuitableFormat = suitable;
        if (!saved || !HasUnsavedWork())
            return saved || answer == QMessageBox::No || answer == QMessageBox::NoToAll;
    }
    return true;
}

bool TMDIChild::CloseAmongOthers(int* forAll)
{
    const QScopedValueRollback answered(fForAll, forAll);
    return close();
}

void TMDIChild::SetTabStop(bool on)
{
    for (QWidget* pane : std::initializer_list<QWidget*> { fView, PageStrip() })
        if (pane)
            pane->setFocusPolicy(on ? Qt::StrongFocus : Qt::ClickFocus);
}

// Tab leads on to the tool bars, some of whose tools have no other key; Qt would keep it in the document.
bool TMDIChild::focusNextPrevChild(bool next)
{
    struct TWindow : QWidget
    {
        using QWidget::focusNextPrevChild;
    };
    return (window()->*&TWindow::focusNextPrevChild)(next);
}

void TMDIChild::closeEvent(QCloseEvent* event)
{
    const TAskingClose asking;
    if (TInnerLoop::IsOpen() || !FormCloseQuery(fForAll)) // it may be this document that is being saved
        return event->ignore();
    QMdiSubWindow::closeEvent(event);
    if (event->isAccepted())
        Q_EMIT Closed();
}
