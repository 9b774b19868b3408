#include "platform/SideBySide.h"

#include "platform/SafeFile.h"

#include <future>
#include <mutex>
#include <thread>
#include <vector>

void RunSideBySide(TWorker& worker, qsizetype count, const std::function<void(qsizetype index)>& each)
{
    std::atomic<qsizetype> next = 0;
    std::mutex lock;
    std::vector<qsizetype> again;
    const auto work = [&](bool reports) {
        try {
            for (qsizetype index; !worker.Stopped() && (index = next++) < count;) {
                std::ignore = IEDiskWasFull();
                each(index);
                if (IEDiskWasFull()) {
                    const std::lock_guard locked(lock);
                    again.push_back(index);
                }
                if (reports)
                    worker.Report(int((index + 1) * 100 / count));
            }
        } catch (...) {
            next = count;
            throw;
        }
    };
    std::vector<std::future<void>> helpers;
    try {
        for (qsizetype i = 1; i < std::min<qsizetype>(count, std::thread::hardware_concurrency()); i++)
            helpers.push_back(std::async(std::launch::async, [&] {
                TWorker::OfThisThread() = &worker;
                work(false);
            }));
    } catch (const std::system_error&) { } // the system starts no more threads, and those that there are do it all
    work(true);
    for (auto& helper : helpers)
        helper.get();
    size_t inVain = 0; // one after the other: then the disk is full indeed
    for (size_t i = 0; i < again.size() && inVain <= helpers.size() && !worker.Stopped(); ++i) {
        each(again[i]);
        inVain = IEDiskWasFull() ? inVain + 1 : 0;
    }
}
