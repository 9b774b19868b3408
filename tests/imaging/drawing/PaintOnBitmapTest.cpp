#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/NoMemory.h"
#include "imaging/drawing/Canvas.h"
#include "tests/support/MemoryLimit.h"

#include <QThreadPool>

#include <gtest/gtest.h>

#include <thread>

namespace {

[[noreturn]] void PaintWithoutRoomForThreads()
{
    TIEBitmap bitmap(3000, 3000);
    const auto limit = LimitMemory(size_t(4) << 20);
    TIECanvas canvas(bitmap);
    canvas.Brush = { .Color = clWhite };
    try {
        canvas.Ellipse({ 0, 0, 3000, 3000 });
    } catch (const EIENoMemory&) {
        _exit(3);
    }
    _exit(0);
}

[[noreturn]] void PaintOnAThreadOfQt()
{
    QThreadPool::globalInstance()->start([] {
        TIEBitmap bitmap(300, 300);
        TIECanvas(bitmap).Ellipse({ 0, 0, 300, 300 });
        _exit(0);
    });
    std::this_thread::sleep_for(std::chrono::minutes(1));
    _exit(1);
}

} // namespace

TEST(PaintOnBitmap, DoesntWaitForThreadsThatCantStart)
{
    GTEST_FLAG_SET(death_test_style, "threadsafe"); // none has started yet in a new process
    EXPECT_EXIT(PaintWithoutRoomForThreads(), testing::ExitedWithCode(3), "");
}

TEST(PaintOnBitmap, MayHaveItsFirstTimeOnAThreadOfQt)
{
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_EXIT(PaintOnAThreadOfQt(), testing::ExitedWithCode(0), "");
}
