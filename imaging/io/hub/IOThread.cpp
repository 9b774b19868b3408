#include "imaging/io/hub/IOThread.h"

#include "imaging/io/registry/FileFormats.h"

#include <QPointer>
#include <QThread>

namespace {

thread_local TIEIOThread* CurrentWorker = nullptr;

class TStandInView : public TIEIOView
{
public:
    TStandInView(TIEIOThreads& threads, TIEIOView& view)
        : fThreads(threads)
        , fView(&view)
        , fBackground(view.IOBackground())
    {
        if (const TIEBitmap* bitmap = view.IOBitmap()) {
            fBitmap->AssignEx(*bitmap);
            fBitmap->DitherMethod = bitmap->DitherMethod;
            fBitmap->TakeMeaningOf(*bitmap);
            fBitmap->Params = bitmap->Params;
        }
    }

    TIEBitmap* IOBitmap() override { return fBitmap.get(); }
    TColor IOBackground() const override { return fBackground; }
    void IOMoveCurrentLayer(int x, int y) override { Forward(&TIEIOView::IOMoveCurrentLayer, x, y); }
    void IONotify(TIEIOWorkType work) override { Forward(&TIEIOView::IONotify, work); }
    void SetIOTask(TIETask task) override { Forward(&TIEIOView::SetIOTask, task); }
    void IOResetModified(bool allLayers) override { Forward(&TIEIOView::IOResetModified, allLayers); }
    void SetIOBackground(TColor color) override { Forward(&TIEIOView::SetIOBackground, color); }

    void IOBitmapChanged() override
    {
        const std::shared_ptr<TIEBitmap> loaded = std::exchange(fBitmap, std::make_shared<TIEBitmap>());
        fBitmap->Params = loaded->Params;
        fThreads.Post([view = fView, loaded] {
            if (TIEBitmap* bitmap = view ? view->IOBitmap() : nullptr) {
                bitmap->SwitchTo(*loaded);
                bitmap->TakeMeaningOf(*loaded);
                bitmap->Modified = loaded->Modified;
                view->IOBitmapChanged();
            }
        });
    }

private:
    template <typename Method> void Forward(Method method, auto... arguments)
    {
        fThreads.Post([=, attached = fView] {
            if (TIEIOView* view = attached)
                (view->*method)(arguments...);
        });
    }

    TIEIOThreads& fThreads;
    const TIEAttached<TIEIOView> fView;
    const TColor fBackground;
    std::shared_ptr<TIEBitmap> fBitmap = std::make_shared<TIEBitmap>();
};

} // namespace

TIEIOThread::TIEIOThread(TZidarUdIO& owner, std::unique_ptr<TIEIOView> standIn)
    : Owner(owner)
    , StandIn(std::move(standIn))
{ }

TIEIOThread* TIEIOThread::Current()
{
    return CurrentWorker;
}

void TIEIOThreads::Start(TZidarUdIO& owner, const std::function<void()>& work)
{
    TIEIOView* const view = owner.AttachedZidarUd();
    std::unique_ptr<TIEIOThread> thread(
        new TIEIOThread(owner, view ? std::make_unique<TStandInView>(*this, *view) : nullptr));
    decltype(fEnded) ended;
    const std::lock_guard guard(fLock);
    ended.swap(fEnded);
    thread->fThread = std::jthread([this, work, &self = *thread] { Execute(self, work); });
    fRunning.push_back(std::move(thread));
}

void TIEIOThreads::Execute(TIEIOThread& thread, const std::function<void()>& work)
{
    CurrentWorker = &thread;
    std::unique_lock lock(fLock);
    fChanged.wait(lock, [&] { return fRunning.front().get() == &thread; });
    lock.unlock();
    PassGate();
    work();
    lock.lock();
    fIsWorking = false;
    fEnded.splice(fEnded.end(), fRunning, fRunning.begin());
    fChanged.notify_all();
}

int TIEIOThreads::Count() const
{
    const std::lock_guard guard(fLock);
    return int(fRunning.size());
}

void TIEIOThreads::Cancel()
{
    const std::lock_guard guard(fLock);
    for (const auto& thread : fRunning)
        thread->Cancelled = true;
}

void TIEIOThreads::Join()
{
    Resume();
    decltype(fEnded) ended;
    std::unique_lock lock(fLock);
    fChanged.wait(lock, [this] { return fRunning.empty(); });
    ended.swap(fEnded);
}

void TIEIOThreads::Wait()
{
    const QPointer<QObject> alive = &fReceiver;
    do {
        Join();
        if (fReceiver.thread() == QThread::currentThread())
            Deliver();
    } while (alive && Count() > 0);
}

void TIEIOThreads::Suspend()
{
    std::unique_lock lock(fLock);
    fIsSuspended = true;
    fChanged.wait(lock, [this] { return !fIsWorking || !fIsSuspended || fRunning.front().get() == CurrentWorker; });
}

void TIEIOThreads::Resume()
{
    const std::lock_guard guard(fLock);
    fIsSuspended = false;
    fChanged.notify_all();
}

void TIEIOThreads::PassGate()
{
    std::unique_lock lock(fLock);
    fIsWorking = false;
    fChanged.notify_all();
    fChanged.wait(lock, [this] { return !fIsSuspended; });
    fIsWorking = true;
}

void TIEIOThreads::Post(std::function<void()> notice)
{
    const std::lock_guard guard(fLock);
    fNotices.push_back(std::move(notice));
    if (fNotices.size() == 1)
        QMetaObject::invokeMethod(
            &fReceiver, [this] { Deliver(); }, Qt::QueuedConnection);
}

// One by one: a handler may start work, wait for it, or destroy the hub.
void TIEIOThreads::Deliver()
{
    for (const QPointer<QObject> alive = &fReceiver; alive;) {
        std::unique_lock lock(fLock);
        if (fNotices.empty())
            return;
        const std::function<void()> notice = std::move(fNotices.front());
        fNotices.pop_front();
        lock.unlock();
        notice();
    }
}

// ---- The hub's side

TIEIOView* TIEViewOfHub::Get() const
{
    const bool isWorker = CurrentWorker && &CurrentWorker->Owner.fView == this;
    return isWorker ? CurrentWorker->StandIn.get() : static_cast<TIEIOView*>(fView);
}

bool TZidarUdIO::IsInsideAsyncThread() const
{
    return CurrentWorker && &CurrentWorker->Owner == this;
}

// Work that is part of other work stays on that one's thread.
bool TZidarUdIO::WantsWorker(bool isFileLoad)
{
    if (IsInsideAsyncThread() || fBusyThread == std::this_thread::get_id() || fOwnBitmap)
        return false;
    if (!isFileLoad || !fView || !fView->IOAsyncLoading())
        return AsyncMode;
    WaitThreads(true);
    return true;
}

bool TZidarUdIO::StartWorker(const std::function<void()>& work, int fileType, TIEIOWorkType kind)
{
    const bool isSave = kind != ieftBeforeLoad;
    if (isSave && fView)
        WaitThreads(false); // the picture to save may still be on its way
    if (fView && IECodecSlotsOf(fileType).ReadLayers)
        WaitThreads(false); // the record, which is asked below, is the worker's
    const bool needsLayers = isSave ? fView && LayersToSave(fileType > 0 ? fileType : Params().FileType)
                                    : IsViewsOwnFormat(fileType) || LayerLoading(fileType) != iellMerged;
    if (needsLayers)
        return false;
    if (!fThreads)
        fThreads = std::make_unique<TIEIOThreads>();
    if (fView || AsyncRunning() == 0)
        CheckAttachedBitmap(isSave);
    fHasStartedWorker = true;
    fThreads->Start(*this, [this, work] {
        try {
            work();
        } catch (const std::exception& error) {
            Progress().Abort(QString::fromUtf8(error.what()));
        } catch (...) {
            Progress().Abort(QStringLiteral("The format's codec failed."));
        }
    });
    return true;
}

// On a worker for a view, the program hears of it on the view's thread.
void TZidarUdIO::Tell(const std::function<void()>& notice)
{
    if (IsInsideAsyncThread() && CurrentWorker->StandIn)
        fThreads->Post(notice);
    else
        notice();
}

int TZidarUdIO::CountAfter(bool isLoaded) const
{
    return isLoaded && !fHasStartedWorker ? Params().ImageCount : -1;
}

int TZidarUdIO::AsyncRunning() const
{
    return fThreads ? fThreads->Count() : 0;
}

void TZidarUdIO::WaitThreads(bool abortAll)
{
    if (abortAll && fThreads)
        fThreads->Cancel();
    if (abortAll)
        Abort();
    if (fThreads && !IsInsideAsyncThread())
        fThreads->Wait();
}

void TZidarUdIO::SuspendThreads()
{
    if (AsyncRunning() > 0)
        fThreads->Suspend();
}

void TZidarUdIO::ResumeThreads()
{
    if (fThreads)
        fThreads->Resume();
}
