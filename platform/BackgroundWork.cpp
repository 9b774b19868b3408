#include "platform/BackgroundWork.h"

#include "platform/EndOfProgram.h"

#include <QCoreApplication>

#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>

namespace {

std::atomic<bool> IsEnding = false;

// Abandoned work gets a moment to end before the libraries under it are taken down.
class TThreadCount
{
public:
    static TThreadCount& All()
    {
        static auto* const count = [] {
            qAddPostRoutine([] { All().WaitForNone(3000); });
            return new TThreadCount; // a thread may still count itself out while the program ends
        }();
        return *count;
    }

    void Add(int threads)
    {
        const std::lock_guard guard(fLock);
        fCount += threads;
        fChanged.notify_all();
    }
    bool WaitForNone(int milliseconds)
    {
        std::unique_lock lock(fLock);
        return fChanged.wait_for(lock, std::chrono::milliseconds(milliseconds), [this] { return fCount == 0; });
    }

private:
    std::mutex fLock;
    std::condition_variable fChanged;
    int fCount = 0;
};

} // namespace

class TBackgroundWork::TJob final : public TWorker, public std::enable_shared_from_this<TJob>
{
public:
    TJob(TBackgroundWork& owner, std::function<void()> done)
        : fOwner(&owner)
        , fDone(std::move(done))
    { }

    // ---- On its thread

    void Run(TWork work)
    {
        std::exception_ptr failure;
        OfThisThread() = this;
        try {
            work(*this);
        } catch (...) {
            failure = std::current_exception();
        }
        work = {};
        const std::lock_guard guard(fLock);
        Queue([this, failure] { End(failure); });
        fEnded = true;
        fChanged.notify_all();
    }

    void Report(int percent, const QString& text) override
    {
        const std::lock_guard guard(fLock);
        fPercent = percent;
        if (!text.isEmpty())
            fText = text;
        if (!std::exchange(fProgressQueued, true))
            Queue([this] { TellProgress(); });
    }

    void Post(std::function<void()> call) override
    {
        const std::lock_guard guard(fLock);
        Queue(std::move(call));
    }

    bool AskAndWait(TQuestion question) override
    {
        std::unique_lock lock(fLock);
        fAnswered = false;
        Queue([this, question = std::move(question)] {
            if (!Stopped())
                question([job = shared_from_this()] { job->NoteAnswer(); });
        });
        fChanged.wait(lock, [this] { return fAnswered || Stopped(); });
        return !Stopped();
    }

    // ---- On the window thread

    void Stop(bool abandon)
    {
        std::deque<std::function<void()>> dropped;
        if (abandon)
            fDone = {};
        const std::lock_guard guard(fLock);
        fStopped = true;
        if (abandon) {
            fOwner = nullptr;
            dropped.swap(fCalls);
        }
        fChanged.notify_all();
    }

    bool Wait(int milliseconds)
    {
        std::unique_lock lock(fLock);
        const auto ended = [this] { return fEnded; };
        if (milliseconds != Forever)
            return fChanged.wait_for(lock, std::chrono::milliseconds(milliseconds), ended);
        fChanged.wait(lock, ended);
        return true;
    }

    // Only what is there now: work that posts without a pause must not keep the window from its other events.
    void Deliver()
    {
        std::unique_lock lock(fLock);
        fDeliveryPlanned = false;
        for (size_t left = fCalls.size(); left > 0 && !fCalls.empty(); --left) {
            const std::function<void()> call = std::move(fCalls.front());
            fCalls.pop_front();
            if (!fCalls.empty()) // in case the call throws, or opens a dialog
                PlanDelivery();
            lock.unlock();
            call();
            lock.lock();
        }
    }

private:
    void NoteAnswer()
    {
        const std::lock_guard guard(fLock);
        fAnswered = true;
        fChanged.notify_all();
    }

    void Queue(std::function<void()> call)
    {
        if (!fOwner)
            return;
        fCalls.push_back(std::move(call));
        PlanDelivery();
    }

    void PlanDelivery()
    {
        if (!std::exchange(fDeliveryPlanned, true))
            QMetaObject::invokeMethod(
                QCoreApplication::instance(), [job = shared_from_this()] { job->Deliver(); }, Qt::QueuedConnection);
    }

    void TellProgress()
    {
        std::unique_lock lock(fLock);
        fProgressQueued = false;
        const int percent = fPercent;
        const QString text = fText;
        lock.unlock();
        if (fOwner->OnProgress)
            fOwner->OnProgress(percent, text);
    }

    void End(const std::exception_ptr& failure)
    {
        const auto onFailure = fOwner->OnFailure;
        const std::function<void()> done = std::exchange(fDone, {});
        fOwner->fJob.reset();
        if (failure && !onFailure)
            std::rethrow_exception(failure);
        if (failure)
            onFailure(ReasonOf(failure));
        else if (done)
            done();
    }

    std::mutex fLock;
    std::condition_variable fChanged;
    TBackgroundWork* fOwner; // nullptr: abandoned
    std::function<void()> fDone;
    std::deque<std::function<void()>> fCalls;
    int fPercent = 0;
    QString fText;
    bool fProgressQueued = false;
    bool fDeliveryPlanned = false;
    bool fAnswered = false;
    bool fEnded = false;
};

TWorker*& TWorker::OfThisThread()
{
    static thread_local TWorker* worker = nullptr;
    return worker;
}

bool TWorker::Ask(const std::function<void()>& call)
{
    return AskAndWait([call](const auto& answered) {
        call();
        answered();
    });
}

TBackgroundWork::~TBackgroundWork()
{
    const std::shared_ptr<TJob> job = fJob;
    Abandon();
    if (job && (Patience == Forever || !IsEnding))
        job->Wait(Patience);
}

void TBackgroundWork::Start(TWork work, std::function<void()> done)
{
    Abandon();
    auto job = std::make_shared<TJob>(*this, std::move(done));
    TThreadCount& threads = TThreadCount::All();
    std::thread([job, work = std::move(work), &threads]() mutable {
        std::exchange(job, {})->Run(std::move(work));
        threads.Add(-1);
    }).detach();
    threads.Add(1);
    fJob = std::move(job);
}

void TBackgroundWork::Stop()
{
    if (fJob)
        fJob->Stop(false);
}

void TBackgroundWork::Abandon()
{
    if (const std::shared_ptr<TJob> job = std::exchange(fJob, {}))
        job->Stop(true);
}

bool TBackgroundWork::Finish(int milliseconds)
{
    const std::shared_ptr<TJob> job = fJob;
    if (job && !job->Wait(milliseconds))
        return false;
    if (job)
        job->Deliver();
    return true;
}

TBusyThread::TBusyThread()
{
    TThreadCount::All().Add(1);
}

TBusyThread::~TBusyThread()
{
    TThreadCount::All().Add(-1);
}

bool TBusyThread::AllEnd(int patience)
{
    return TThreadCount::All().WaitForNone(patience);
}

void BeginEndOfProgram()
{
    IsEnding = true;
}

QString ReasonOf(const std::exception_ptr& exception)
{
    try {
        std::rethrow_exception(exception);
    } catch (const std::bad_alloc&) {
        return QObject::tr("There is not enough memory.");
    } catch (const std::exception& error) {
        return QString::fromUtf8(error.what());
    } catch (...) {
        return QObject::tr("The reason is not known.");
    }
}
