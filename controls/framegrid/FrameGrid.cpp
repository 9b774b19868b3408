// The list of frames, and the engine that works on one of them.
#include "controls/framegrid/FrameGrid.h"

#include "controls/files/disk/FileOrder.h"
#include "controls/framegrid/FrameGridAccess.h"
#include "controls/widgets/ProgressWindow.h"
#include "imaging/io/hub/IO.h"
#include "imaging/io/multiframe/FrameSources.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/processing/engine/Proc.h"

#include <QDir>

#include <future>

TZidarUdMView::TZidarUdMView(QWidget* parent)
    : QAbstractScrollArea(parent)
    , fEmptyText(tr("Nothing to show here."))
{
    setFocusPolicy(Qt::StrongFocus);
    fMIO.OnProgress = [this](int percent) { Q_EMIT Progress(percent); };
    fMIO.OnFinishWork = [this] { Q_EMIT FinishWork(); };
    fThumbnails.OnMore = [this] {
        QMetaObject::invokeMethod(viewport(), qOverload<>(&QWidget::update), Qt::QueuedConnection);
    };
    QAccessible::installFactory(MakeAccessibleFrameGrid);
    connect(this, &TZidarUdMView::SelectionChanged, this, [this] { TellSelectedFrame(*this); });
    fPlayTimer.setSingleShot(true);
    fPlayTimer.setTimerType(Qt::PreciseTimer);
    connect(&fPlayTimer, &QTimer::timeout, this, &TZidarUdMView::PlayNext);
}

TZidarUdMView::~TZidarUdMView() = default;

int TZidarUdMView::IndexOf(uint64_t id) const
{
    for (int index = 0; id && index < ImageCount(); ++index)
        if (IdOf(index) == id)
            return index;
    return -1;
}

// ---- The list

void TZidarUdMView::InsertImageEx(int index)
{
    fFrames.Insert(index, std::make_unique<TIEBitmap>());
    ListChanged();
}

void TZidarUdMView::InsertImage(int index)
{
    InsertImageEx(index);
    SetSelectedImage(std::clamp(index, 0, ImageCount() - 1));
}

int TZidarUdMView::AppendImage(const TIEBitmap& bitmap)
{
    InsertImageEx(ImageCount());
    SetImage(ImageCount() - 1, bitmap);
    return ImageCount() - 1;
}

void TZidarUdMView::DeleteImage(int index)
{
    const uint64_t id = IdOf(index);
    if (!id)
        return;
    ReleaseEngine();
    fFrames.Delete(index);
    fTexts.remove(id);
    fThumbnails.Forget(id);
    ListChanged();
    std::vector<uint64_t> chosen = fChosen;
    if (!std::erase(chosen, id) && id != fCurrent)
        return;
    if (chosen.empty())
        SetSelectedImage(std::min(index, ImageCount() - 1));
    else
        Select(IndexOf(id == fCurrent ? chosen.back() : fCurrent), chosen);
}

void TZidarUdMView::MoveImage(int index, int destination)
{
    if (index == destination || !Has(index) || !Has(destination))
        return;
    fFrames.Move(index, destination);
    ListChanged();
    ScrollTo(SelectedImage());
}

void TZidarUdMView::Clear()
{
    SetPlaying(false);
    ReleaseEngine();
    fFrames.Clear();
    fTexts.clear();
    fSourceSizes.clear();
    fThumbnails.Clear();
    ListChanged();
    Deselect();
}

void TZidarUdMView::FillFromDirectory(const QString& folder)
{
    const QDir directory(folder);
    QStringList names = directory.entryList(QDir::Files, QDir::Unsorted);
    std::sort(names.begin(), names.end(), MakeNameCollator());
    for (const QString& name : names)
        if (IsKnownImageFormat(name))
            fFrames.Peek(fFrames.Add(TIEBitmap())) = IEFrameOfFile(directory.absoluteFilePath(name));
    ListChanged();
}

// Undo entries know their frames by index.
void TZidarUdMView::ListChanged()
{
    if (fProc) {
        fProc->ClearAllUndo();
        fProc->ClearAllRedo();
        AttachEngine();
    }
    Arrange();
}

// ---- One frame

void TZidarUdMView::SetImage(int index, const TIEBitmap& bitmap)
{
    if (!Has(index))
        return;
    auto copy = std::make_unique<TIEBitmap>();
    copy->Assign(bitmap);
    copy->Params = fFrames.Record(index);
    if (copy->Params) {
        copy->Params->Width = copy->Width();
        copy->Params->Height = copy->Height();
    }
    ReleaseEngine();
    fFrames.Return(index, std::move(copy));
    AttachEngine();
    UpdateImage(index);
}

void TZidarUdMView::SetImage(int index, int width, int height, TIEPixelFormat format)
{
    TIEBitmap blank;
    if (blank.Allocate(width, height, format, clWhite))
        SetImage(index, blank);
}

bool TZidarUdMView::SetImageFromFile(int index, const QString& fileName, int sourceImageIndex, int fileType)
{
    TIEBitmap bitmap;
    bitmap.Params = std::make_shared<TIOParams>();
    bitmap.Params->SetImageIndex(sourceImageIndex);
    if (!Has(index) || !TZidarUdIO(bitmap).LoadFromFile(fileName, fileType))
        return false;
    fFrames.Peek(index).Source.reset();
    fFrames.Peek(index).Params = bitmap.Params;
    fFrames.Peek(index).Name = fileName;
    SetImage(index, bitmap);
    return true;
}

// A page that is only looked at isn't kept: stepping through a long file takes the memory of one. Some take long to
// decode: the user sees that, and can stop it.
bool TZidarUdMView::CopyToIEBitmap(int index, TIEBitmap& destination)
{
    constexpr std::chrono::milliseconds Moment(100), LookAgain(20);
    if (!Has(index))
        return false;
    const std::shared_ptr<const TIEFrameSource> source = fFrames.Peek(index).Source;
    if (!source) {
        destination.Assign(*fFrames.Peek(index).Bitmap);
        return true;
    }
    std::atomic<bool> failed = false;
    TIEBitmap decoded;
    std::future<void> reading = std::async([&] {
        TProgressRec progress(failed);
        IERunGuarded(progress, [&] { source->Read(decoded, progress); });
    });
    const auto goOn = [&](TWorker& worker) {
        while (reading.wait_for(LookAgain) == std::future_status::timeout)
            failed = failed || worker.Stopped();
    };
    if (reading.wait_for(Moment) == std::future_status::timeout)
        std::ignore = WaitWithProgress(this, tr("Reading the image"), goOn);
    reading.get();
    destination.Assign(decoded);
    return !failed;
}

TIEBitmap* TZidarUdMView::GetTIEBitmap(int index)
{
    return Has(index) ? fFrames.Frame(index).Bitmap.get() : nullptr;
}

QSize TZidarUdMView::ImageSize(int index) const
{
    if (!Has(index))
        return { 0, 0 };
    const TIEMultiBitmap::TFrame& frame = fFrames.Peek(index);
    if (!frame.Source)
        return { frame.Bitmap->Width(), frame.Bitmap->Height() };
    if (const auto* picture = fThumbnails.Find(frame.Id); picture && picture->SourceSize.isValid())
        return picture->SourceSize;
    if (!fSourceSizes.contains(frame.Id))
        fSourceSizes.insert(frame.Id, frame.Source->ReadSize());
    return fSourceSizes[frame.Id];
}

QString TZidarUdMView::ImageFileName(int index) const
{
    if (!Has(index))
        return {};
    const TIEMultiBitmap::TFrame& frame = fFrames.Peek(index);
    return frame.Name.isEmpty() && frame.Params ? frame.Params->Filename : frame.Name;
}

int TZidarUdMView::ImageDelayTime(int index) const
{
    constexpr int DefaultDelay = 100; // of a frame that names none
    const int delay = Has(index) ? fFrames.Peek(index).DelayTime : 0;
    return delay > 0 ? delay : DefaultDelay;
}

void TZidarUdMView::SetImageDelayTime(int index, int milliseconds)
{
    if (Has(index))
        fFrames.Peek(index).DelayTime = milliseconds;
}

TFrameTexts TZidarUdMView::ImageTexts(int index) const
{
    TFrameTexts texts = OnGetTexts && Has(index) ? OnGetTexts(index) : TFrameTexts();
    const TFrameTexts given = fTexts.value(IdOf(index));
    for (const auto line : { &TFrameTexts::Top, &TFrameTexts::Info, &TFrameTexts::Bottom })
        if (!(given.*line).isEmpty())
            texts.*line = given.*line;
    return texts;
}

void TZidarUdMView::SetText(int index, QString TFrameTexts::*line, const QString& text)
{
    if (!Has(index))
        return;
    fTexts[IdOf(index)].*line = text;
    Arrange();
}

// ---- The engine

TZidarUdProc& TZidarUdMView::Proc()
{
    if (!fProc) {
        fProc = std::make_unique<TZidarUdProc>();
        fProc->AutoUndo = true;
        fProc->OnProgress = fMIO.OnProgress;
        fProc->OnFinishWork = [this] { Q_EMIT FinishWork(); };
        fProc->OnUndoRedo = [this](bool isUndo, TIEUndoSource, const TIEUndoObject& object, int index) {
            return RestoreFrame(isUndo, object.Bitmap.get(), index);
        };
    }
    AttachEngine();
    return *fProc;
}

void TZidarUdMView::ReleaseEngine()
{
    if (fProc)
        fProc->SetAttachedIEBitmap(nullptr);
}

void TZidarUdMView::AttachEngine()
{
    if (!fProc)
        return;
    fProc->MViewIndex = SelectedImage();
    TIEBitmap* const bitmap = GetTIEBitmap(fProc->MViewIndex);
    const bool isDecoded = bitmap && !fFrames.Peek(fProc->MViewIndex).Source;
    fProc->SetAttachedIEBitmap(isDecoded ? bitmap : nullptr);
    if (isDecoded)
        bitmap->OnChange = [this, id = fCurrent] {
            fFrames.Modified = true;
            UpdateImage(IndexOf(id));
        };
}

// The engine restores the frame that it stands on; an entry of another frame goes back there. The way back has then
// been recorded of the wrong frame, and is dropped.
bool TZidarUdMView::RestoreFrame(bool isUndo, const TIEBitmap* saved, int index)
{
    if (index == fProc->MViewIndex || !saved || !Has(index))
        return false;
    GetTIEBitmap(index)->Assign(*saved);
    UpdateImage(index);
    isUndo ? fProc->ClearAllRedo() : fProc->ClearAllUndo();
    return true;
}
