#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/NoMemory.h"
#include "imaging/drawing/Canvas.h"
#include "tests/support/MemoryLimit.h"

#include <gtest/gtest.h>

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

} // namespace

TEST(PaintOnBitmap, DoesntWaitForThreadsThatCantStart)
{
    GTEST_FLAG_SET(death_test_style, "threadsafe"); // none has started yet in a new process
    EXPECT_EXIT(PaintWithoutRoomForThreads(), testing::ExitedWithCode(3), "");
}
