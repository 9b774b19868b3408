#include "imaging/bitmap/ThreadPool.h"

#include "imaging/bitmap/Progress.h"
#include "platform/Stopped.h"

#include <QScopedValueRollback>
#include <QThreadPool>

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <exception>
#include <memory>
#include <mutex>
#include <thread>

namespace {

thread_local std::atomic<bool>* HasFailed = nullptr; // the work that this thread has a stripe of

// One call. Helpers that start late find no stripe left, and then touch nothing but this.
struct Job
{
    const TIEThreadPool::Work* work;
    int rows;
    int stripes;

    std::mutex mutex;
    std::condition_variable allDone;
    int next = 0;
    int running = 0;
    std::atomic<bool> failed = false;
    std::exception_ptr failure; // the first

    void Run(int stripe)
    {
        const QScopedValueRollback present(HasFailed, &failed);
        try {
            (*work)(Border(stripe), Border(stripe + 1), stripe);
        } catch (...) {
            const std::lock_guard lock(mutex);
            if (!failed.exchange(true))
                failure = std::current_exception();
            next = stripes;
        }
    }

    bool RunNext()
    {
        int stripe;
        {
            std::lock_guard lock(mutex);
            if (next == stripes)
                return false;
            stripe = next++;
            ++running;
        }
        Run(stripe);
        std::lock_guard lock(mutex);
        if (--running == 0 && next == stripes)
            allDone.notify_all();
        return true;
    }

    int Border(int stripe) const { return int(int64_t(rows) * stripe / stripes); }
};

// Never taken down: that waits for ever where the system once couldn't start a thread.
QThreadPool& Helpers()
{
    static auto* const pool = [] {
        auto* made = new QThreadPool;
        made->setMaxThreadCount(int(std::max(1u, std::thread::hardware_concurrency())));
        return made;
    }();
    return *pool;
}

} // namespace

void TIEThreadPool::RunStripes(int rows, int stripes, const Work& work)
{
    stripes = std::clamp(stripes, 1, std::max(1, rows));
    if (stripes == 1) {
        work(0, rows, 0);
        return;
    }
    auto job = std::make_shared<Job>();
    job->work = &work;
    job->rows = rows;
    job->stripes = stripes;
    // The caller claims stripe 0 before any helper exists.
    job->next = 1;
    for (int i = 1; i < stripes; ++i)
        Helpers().start([job] {
            while (job->RunNext()) { }
        });
    job->Run(0);
    while (job->RunNext()) { }
    std::unique_lock lock(job->mutex);
    job->allDone.wait(lock, [&] { return job->running == 0; });
    if (job->failure)
        std::rethrow_exception(job->failure);
}

void TIEThreadPool::EndIfStopped()
{
    if (HasFailed && *HasFailed)
        throw TStopped();
    TIEWorkListener::Ask();
}

void TIEThreadPool::RunParts(int rows, size_t rowLen, int stripes, const Work& work)
{
    constexpr size_t Part = size_t(32) << 20; // bytes, a part of a second also on a busy machine
    const int most = int(std::clamp<size_t>(Part / std::max<size_t>(rowLen, 1), 1, size_t(std::max(1, rows))));
    for (int done = 0; done < rows; done += most) {
        if (done > 0)
            TIEWorkListener::Report(int(int64_t(done) * 100 / rows));
        RunStripes(std::min(most, rows - done), stripes,
            [&](int first, int end, int stripe) { work(done + first, done + end, stripe); });
    }
}
