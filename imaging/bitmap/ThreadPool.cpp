#include "imaging/bitmap/ThreadPool.h"

#include "imaging/bitmap/Progress.h"

#include <QThreadPool>

#include <algorithm>
#include <condition_variable>
#include <exception>
#include <memory>
#include <mutex>
#include <thread>

namespace {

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
    std::exception_ptr failure;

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
        std::exception_ptr thrown;
        try {
            (*work)(Border(stripe), Border(stripe + 1), stripe);
        } catch (...) {
            thrown = std::current_exception();
        }
        std::lock_guard lock(mutex);
        if (thrown) {
            if (!failure)
                failure = thrown;
            next = stripes;
        }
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
    std::exception_ptr thrown;
    try {
        work(0, job->Border(1), 0);
    } catch (...) {
        thrown = std::current_exception();
        std::lock_guard lock(job->mutex);
        job->next = stripes;
    }
    while (job->RunNext()) { }
    std::unique_lock lock(job->mutex);
    job->allDone.wait(lock, [&] { return job->running == 0; });
    if (!thrown)
        thrown = job->failure;
    if (thrown)
        std::rethrow_exception(thrown);
}

void TIEThreadPool::RunParts(int rows, size_t rowLen, int stripes, const Work& work)
{
    constexpr size_t Part = size_t(128) << 20; // bytes
    const int most = int(std::clamp<size_t>(Part / std::max<size_t>(rowLen, 1), 1, size_t(std::max(1, rows))));
    for (int done = 0; done < rows; done += most) {
        if (done > 0)
            TIECopyProgress::Report(int(int64_t(done) * 100 / rows));
        RunStripes(std::min(most, rows - done), stripes,
            [&](int first, int end, int stripe) { work(done + first, done + end, stripe); });
    }
}
