// What images do where there is no room for them.
#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/FreeMemory.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/bitmap/Mask.h"
#include "imaging/bitmap/NoMemory.h"
#include "imaging/bitmap/Progress.h"
#include "platform/Stopped.h"
#include "tests/support/MemoryLimit.h"
#include "tests/support/Setting.h"

#include <gtest/gtest.h>

TEST(Memory, WithoutRoomForAnAlphaPlaneTheImageStaysAsItWas)
{
    constexpr int Width = 4000, Height = 3000;
    const auto threads = WithSetting(IEGlobalSettings().ImageProcMaxThreads, 1);
    TIEBitmap bitmap(Width, Height, ie8g), translucent;
    ASSERT_TRUE(translucent.Allocate(Width, Height, ie8g, clWhite, 100));
    TIEMask mask;
    ASSERT_TRUE(mask.AllocateBits(Width, Height, 1, 1));
    const std::vector<uint8_t> row(Width, 7);
    const std::function<void()> operations[] = { [&] { bitmap.AlphaChannel(); },
        [&] { bitmap.SetAlphaRow(5, row.data()); }, [&] { bitmap.AlphaFillRect(0, 0, 9, 9, 0); },
        [&] { translucent.CopyRectTo(bitmap, 0, 0, 0, 0, Width, Height); }, [&] { bitmap.AssignEx(translucent); },
        [&] { mask.CopyIEBitmap(bitmap, translucent, false, false, true); } };
    const auto limit = LimitMemory(size_t(8) << 20);
    for (const auto& operation : operations) {
        EXPECT_THROW(operation(), EIENoMemory);
        EXPECT_FALSE(bitmap.HasAlphaChannel());
        EXPECT_EQ(bitmap.Scanline(Height / 2)[Width / 2], 0);
    }
    TIEBitmap none;
    EXPECT_FALSE(none.Allocate(Width, Height, ie1g, clWhite, 100));
    EXPECT_TRUE(none.IsEmpty());
}

TEST(Memory, ServesWhereTheTemporaryFolderCantBeWritten)
{
    const auto folder = WithSetting(IEGlobalSettings().TemporaryFolder, QStringLiteral("/dev/null/none"));
    const auto size = WithSetting(IEGlobalSettings().MinFileSize, 1000);
    TIEBitmap bitmap;
    ASSERT_TRUE(bitmap.Allocate(100, 100));
    EXPECT_EQ(bitmap.Location(), ieMemory);
}

TEST(Memory, ImagesGoToFilesBeforeItRunsOut)
{
    const auto left = WithSetting(IEMemoryLeftFree, size_t(1) << 50);
    EXPECT_EQ(TIEBitmap(2000, 1000).Location(), ieFile);
    EXPECT_EQ(TIEBitmap(200, 100).Location(), ieMemory);
}

TEST(Memory, TheCopyOfALargeImageTellsHowFarItIsAndCanBeStopped)
{
    const TIEBitmap source(20000, 10000, ie8g);
    TIEBitmap copy(3, 2, ie8g);
    int percent = 0;
    {
        const TIEWorkListener progress([&percent](int now) { percent = now; });
        copy.AssignEx(source);
    }
    EXPECT_GT(percent, 50);
    const TIEWorkListener progress([](int) { throw TStopped(); });
    TIEBitmap stopped(3, 2, ie8g);
    EXPECT_THROW(stopped.AssignEx(source), TStopped);
    EXPECT_EQ(stopped.Width(), 3);
}
