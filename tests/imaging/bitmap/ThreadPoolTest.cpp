#include "imaging/bitmap/ThreadPool.h"

#include <atomic>
#include <thread>
#include <vector>

TEST(ThreadPool, EveryRowOnceAndTheFirstStripeOnTheCallersThread)
{
    for (const int rows : { 0, 1, 3, 1000 }) {
        std::vector<std::atomic<int>> seen(size_t(rows) + 1);
        const auto caller = std::this_thread::get_id();
        TIEThreadPool::RunStripes(rows, 4, [&](int first, int end, int stripe) {
            if (stripe == 0) {
                EXPECT_EQ(first, 0);
                EXPECT_EQ(std::this_thread::get_id(), caller);
            }
            for (int y = first; y < end; ++y)
                ++seen[size_t(y)];
        });
        for (int y = 0; y < rows; ++y)
            EXPECT_EQ(seen[size_t(y)], 1);
    }
}

TEST(ThreadPool, AnExceptionOfAnyStripeReachesTheCallerAfterTheOthersEnded)
{
    for (int failing = 0; failing < 4; ++failing) {
        std::atomic<int> running = 0;
        EXPECT_THROW(TIEThreadPool::RunStripes(4, 4,
                         [&](int, int, int stripe) {
                             ++running;
                             std::this_thread::sleep_for(std::chrono::milliseconds(5));
                             --running;
                             if (stripe == failing)
                                 throw std::runtime_error("stripe");
                         }),
            std::runtime_error);
        EXPECT_EQ(running, 0);
    }
}

TEST(ThreadPool, StripesMayShareTheirOwnWork)
{
    std::atomic<int> rows = 0;
    TIEThreadPool::RunStripes(32, 32, [&](int, int, int) {
        TIEThreadPool::RunStripes(32, 32, [&](int first, int end, int) { rows += end - first; });
    });
    EXPECT_EQ(rows, 32 * 32);
}
