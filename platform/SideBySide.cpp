#include "platform/SideBySide.h"

#include <future>
#include <thread>
#include <vector>

void RunSideBySide(TWorker& worker, qsizetype count, const std::function<void(qsizetype index)>& each)
{
    std::atomic<qsizetype> next = 0;
    const auto work = [&](bool reports) {
        try {
            for (qsizetype index; !worker.Stopped() && (index = next++) < count;) {
                each(index);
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
            helpers.push_back(std::async(std::launch::async, work, false));
    } catch (const std::system_error&) { } // the system starts no more threads, and those that there are do it all
    work(true);
    for (auto& helper : helpers)
        helper.get();
}
