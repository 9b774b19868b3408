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
    const int count = pool.maxThreadCount();
    if (!CanStartThreads(size_t(count)))
        throw EIENoMemory();
    pool.setExpiryTimeout(-1);
    const auto together = std::make_shared<std::latch>(count);
    for (int i = 0; i < count; ++i)
        pool.start([together] { together->arrive_and_wait(); });
    together->wait();
    haveStarted = true;
}
