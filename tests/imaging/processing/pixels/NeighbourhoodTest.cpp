#include "imaging/processing/pixels/Neighbourhood.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "platform/Stopped.h"
#include "tests/support/Setting.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>

TEST(Neighbourhood, AStopEndsTheWorkOfAllThreads)
{
    constexpr int Rows = 400;
    const auto threads = WithSetting(IEGlobalSettings().ImageProcMaxThreads, 4);
    const auto size = WithSetting(IEGlobalSettings().ImageProcThreadsMinSize, int64_t(1));
    TIEBitmap bitmap(10, Rows);
    std::atomic<int> done = 0;
    const auto work = [&](const uint8_t* const*, uint8_t*, int) {
        ++done;
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
    };
    const auto stop = [](int percent) {
        if (percent >= 5) // all have begun
            throw TStopped();
    };
    EXPECT_THROW(IEFilterRows(bitmap, TIEArea::Of(bitmap), 1, 1, stop, work), TStopped);
    EXPECT_LT(done, Rows / 2);
}
