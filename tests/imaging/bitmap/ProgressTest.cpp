#include "imaging/bitmap/Progress.h"

#include <gtest/gtest.h>

#include <thread>

TEST(Progress, WorkThatGetsNoFurtherStillAsksItsListener)
{
    std::atomic<bool> aborting = false;
    int calls = 0;
    TProgressRec progress(aborting, [&](int percent) {
        EXPECT_EQ(percent, 5);
        aborting = ++calls == 3;
    });
    for (int i = 0; i < 1000 && progress.Report(5); ++i)
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    EXPECT_EQ(calls, 3);
}
