#include "imaging/bitmap/QtThreads.h"

#include "imaging/bitmap/NoMemory.h"

#include <QThreadPool>

#include <latch>
#include <memory>
#include <mutex>
#include <thread>
#include <vector>

namespace {

bool CanStartThreads(size_t count)
{
    std::latch end(1);
    std::vector<std::jthread> threads;
    threads.reserve(count);
    try {
        while (threads.size() < count)
            threads.emplace_back([&end] { end.wait(); });
    } catch (const std::exception&) { }
    end.count_down();
    return threads.size() == count;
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
    if (!CanStartThreads(size_t(pool.maxThreadCount())))
        throw EIENoMemory();
    pool.setExpiryTimeout(-1);
    const auto end = std::make_shared<std::latch>(1);
    while (pool.tryStart([end] { end->wait(); })) { } // until all are busy; this one may be among them
    end->count_down();
    haveStarted = true;
}
