#include "imaging/io/hub/IO.h"

#include "imaging/bitmap/Exception.h"
#include "imaging/io/annotations/ZidarUdAnnot.h"
#include "imaging/io/hub/EqualizeDPI.h"
#include "imaging/io/hub/FormatRules.h"
#include "imaging/io/hub/FrameCache.h"
#include "imaging/io/hub/IOThread.h"
#include "imaging/io/hub/IOWork.h"
#include "imaging/io/hub/OpenVideo.h"
#include "imaging/io/sources/AviWriter.h"
#include "platform/FileToRead.h"

namespace {

std::unique_ptr<TIOParams> RecordOf(const TZidarUdIO& hub)
{
    auto params = std::make_unique<TIOParams>([&hub] { return hub.IEBitmap(); });
    params->ZidarUdAnnot->AttachedView = [&hub] { return hub.AttachedZidarUd(); };
    return params;
}

} // namespace

TZidarUdIO::TZidarUdIO()
    : fParams(RecordOf(*this))
    , fOwnBitmap(std::make_unique<TIEBitmap>())
    , fIEBitmap(fOwnBitmap.get())
{ }

TZidarUdIO::TZidarUdIO(TIEBitmap& bitmap)
    : fParams(RecordOf(*this))
    , fIEBitmap(&bitmap)
{ }

TZidarUdIO::TZidarUdIO(QImage& image)
    : TZidarUdIO()
{
    SetAttachedBitmap(&image);
}

TZidarUdIO::TZidarUdIO(TIEIOView& view)
    : fParams(RecordOf(*this))
    , fView(&view)
{ }

TZidarUdIO::~TZidarUdIO()
{
    if (fThreads)
        fThreads->Join();
    fThreads.reset();
    try {
        CloseAVIFile();
    } catch (const EIEException&) { } // the old file stays, and nobody is left to be told
}

void TZidarUdIO::SetAttachedIEBitmap(TIEBitmap* bitmap)
{
    WaitThreads(false);
    if (!bitmap && fView)
        return;
    fView = nullptr;
    fImage = nullptr;
    fIEBitmap = bitmap;
    if (bitmap != fOwnBitmap.get())
        fOwnBitmap.reset();
}

void TZidarUdIO::SetAttachedBitmap(QImage* image)
{
    if (!image && fView)
        return;
    if (!fOwnBitmap)
        fOwnBitmap = std::make_unique<TIEBitmap>();
    SetAttachedIEBitmap(fOwnBitmap.get());
    fImage = image;
    fImageKey = 0;
}

void TZidarUdIO::SetAttachedZidarUd(TIEIOView* view)
{
    WaitThreads(false);
    if (view == fView && IEBitmap())
        return;
    fView = view;
    fImage = nullptr;
    fOwnBitmap = view ? nullptr : std::make_unique<TIEBitmap>();
    fIEBitmap = fOwnBitmap.get();
}

TIEBitmap* TZidarUdIO::IEBitmap() const
{
    return fView ? fView->IOBitmap() : fIEBitmap;
}

TIOParams& TZidarUdIO::Params() const
{
    const TIEBitmap* bitmap = IEBitmap();
    return bitmap && bitmap->Params ? *bitmap->Params : *fParams;
}

TIEBitmap& TZidarUdIO::CheckAttachedBitmap(bool requireImage) const
{
    TIEBitmap* bitmap = IEBitmap();
    if (fImage && std::exchange(fImageKey, fImage->cacheKey()) != fImage->cacheKey())
        bitmap->FromQImage(*fImage);
    if (!bitmap && fView)
        throw EIEException("Active layer does not contain a bitmap");
    if (!bitmap || (requireImage && bitmap->IsEmpty()))
        throw EIEException("Bitmap is invalid");
    return *bitmap;
}

TProgressRec TZidarUdIO::Progress()
{
    TProgressRec progress(fAborting, [this](int percent) {
        if (IsInsideAsyncThread())
            fThreads->PassGate();
        DoIntProgress(percent);
    });
    progress.Failure = &fFailure;
    return progress;
}

bool TZidarUdIO::Refuse(const QString& error, TIEFailureKind kind)
{
    fAborting = true;
    if (fFailure.Kind == iefkNone && !fStopped)
        fFailure = { kind, error };
    DoFinishWork(ieftAborted);
    return false;
}

void TZidarUdIO::TellIfUnread(const QIODevice& stream)
{
    const auto* const file = dynamic_cast<const TIEFileToRead*>(&stream);
    if (const QString reason = file && fAborting && !fStopped ? file->WhyUnread() : QString(); !reason.isEmpty())
        fFailure = { iefkUnread, reason };
}

bool TZidarUdIO::RunWork(TIEIOWorkType work, const std::function<void(TProgressRec&)>& codec)
{
    const TIEIOOperation operation(*this);
    const TIEIOWork notices(*this, work);
    return RunCodec(codec);
}

bool TZidarUdIO::RunCodec(const std::function<void(TProgressRec&)>& codec)
{
    TProgressRec progress = Progress();
    if (IERunGuarded(progress, [&] { codec(progress); }))
        return true;
    if (fFailure.Kind == iefkNone && !fStopped) // a plug-in may give no reason
        fFailure = fProgressTask == ietLoading ? TIEFailure { iefkDamaged, QStringLiteral("The image is damaged.") }
                                               : TIEFailure { iefkOther, QStringLiteral("The format's codec failed.") };
    return false;
}

void TZidarUdIO::Abort()
{
    fStopped = true;
    fAborting = true;
}

TIEIOOperation::TIEIOOperation(TZidarUdIO& io)
    : fIO(io)
{
    const bool isWorker = fIO.IsInsideAsyncThread();
    if (!isWorker) {
        fIO.WaitThreads(false);
        fIO.fHasStartedWorker = false;
    }
    if (fIO.fOperations++ == 0) {
        fIO.fBusyThread = std::this_thread::get_id();
        fIO.fStopped = false;
        if (isWorker && TIEIOThread::Current()->Cancelled)
            fIO.fStopped = true;
        if (!fIO.SharedBudget) // the larger load has taken them
            fIO.Params().TakeColorSettings();
    }
    fIO.fFailure = {};
    fIO.fAborting = false;
    if (fIO.fStopped) // looked at last, so that a stop that comes just now isn't lost
        fIO.fAborting = true;
}

TIEIOOperation::~TIEIOOperation()
{
    if (--fIO.fOperations == 0)
        fIO.fBusyThread = std::thread::id();
}

void TZidarUdIO::SetProgressTask(TIETask task)
{
    fProgressTask = task;
    if (fView)
        fView->SetIOTask(task);
}

void TZidarUdIO::DoStartWork(TIEIOWorkType work)
{
    if (work == ieftBeforeLoad && fProgressTask == ietLoading)
        return; // what a download has brought is loaded in the same work
    switch (work) {
    case ieftBeforeLoad:
        SetProgressTask(ietLoading);
        break;
    case ieftBeforeSave:
        SetProgressTask(ietSaving);
        break;
    case ieftBeforeAcquire:
        SetProgressTask(ietAcquisition);
        break;
    case ieftBeforeOther:
        SetProgressTask(ietOtherIO);
        break;
    default:
        throw EIEException("Unexpected Error (#11021)");
    }
    if (fView)
        fView->IONotify(work);
}

void TZidarUdIO::DoFinishWork(TIEIOWorkType work)
{
    if (fView)
        fView->IONotify(work);
    DoIntProgress(100);
    if (OnFinishWork)
        Tell(OnFinishWork);
    SetProgressTask(ietUnknown);
}

void TZidarUdIO::DoIntProgress(int percent)
{
    if (OnProgress)
        Tell([this, percent] {
            if (OnProgress)
                OnProgress(percent);
        });
}

void TZidarUdIO::Update()
{
    if (fImage) {
        fIEBitmap->RemoveAlphaChannel(true);
        *fImage = fIEBitmap->ToQImage().copy();
        fImageKey = fImage->cacheKey();
    }
    if (fView) {
        fView->IOBitmapChanged();
    } else if (fIEBitmap) {
        fIEBitmap->ResetEffectsChain(true); // it would bring back the picture before
        const TIEPictureChange change = fIEBitmap->Change; // the reader knows
        fIEBitmap->Changed();
        fIEBitmap->Change = change;
    }
}

void TZidarUdIO::ResetModified(bool allLayers)
{
    if (TIEBitmap* bitmap = IEBitmap())
        bitmap->Modified = false;
    if (fView)
        fView->IOResetModified(allLayers);
}

void TZidarUdIO::AdjustDPI()
{
    if (TIEBitmap* bitmap = IEBitmap())
        IEEqualizeDPI(*bitmap, Params(), FilteredAdjustDPI);
}

TColor TZidarUdIO::Background() const
{
    return fView ? fView->IOBackground() : fBackground;
}

void TZidarUdIO::SetBackground(TColor color)
{
    if (!fView)
        fBackground = color;
    else if (ChangeBackground)
        fView->SetIOBackground(color);
}

void TZidarUdIO::SetDefaultDitherMethod(TIEDitherMethod method)
{
    fDefaultDitherMethod = method;
    if (TIEBitmap* bitmap = IEBitmap())
        bitmap->DitherMethod = method;
}
