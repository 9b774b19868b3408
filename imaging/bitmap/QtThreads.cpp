#include "imaging/bitmap/QtThreads.h"

#include "imaging/bitmap/NoMemory.h"

#include <QThreadPool>

#include <future>
#include <latch>
#include <memory>
#include <mutex>
#include <thread>
#include <vector>

namespace {

size_t StartableThreads(size_t most)
{
    std::latch end(1);
    std::vector<std::jthread> threads;
    threads.reserve(most);
    try {
        while (threads.size() < most)
            threads.emplace_back([&end] { end.wait(); });
    } catch (const std::exception&) { }
    end.count_down();
    return threads.size();
}

} // namespace

void IEStartThreadsOfQt()
{
    static std::mutex mutex;
    static bool haveStarted = false;
    const std::lock_guard lock(mutex);
    if (haveStarted)
        return;
    QThreadPool& pool = *QThreadPool::globalInstance();
    const size_t wanted = size_t(pool.maxThreadCount()), startable = StartableThreads(wanted);
    if (startable == 0)
        throw EIENoMemory();
    if (startable < wanted)
        pool.setMaxThreadCount(int(startable + 1) / 2); // others need some too
    pool.setExpiryTimeout(-1);
    const auto end = std::make_shared<std::latch>(1);
    while (pool.tryStart([end] { end->wait(); })) { } // until all are busy; this one may be among them
    end->count_down();
    haveStarted = true;
}

void IEWorkUnshared(const std::function<void()>& work)
{
    const auto task = std::make_shared<std::packaged_task<void()>>(work);
    std::future<void> end = task->get_future();
    if (!QThreadPool::globalInstance()->tryStart([task] { (*task)(); }))
        (*task)();
    end.get();
}
