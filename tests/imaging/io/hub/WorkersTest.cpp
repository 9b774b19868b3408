#include "TestFormat.h"
#include "imaging/io/hub/IO.h"
#include "imaging/view/View.h"
#include "platform/SafeFile.h"
#include "platform/Streams.h"

#include <QCoreApplication>
#include <QSemaphore>
#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace {

class Workers : public testing::Test
{
protected:
    QString File(int width, int height = 4)
    {
        const QString path = Folder.filePath(QString::number(width) + ".tst");
        EXPECT_TRUE(IEReplaceFile(path, TestImage(width, height)));
        return path;
    }

    QTemporaryDir Folder;
    TTestFormat Format;
    QSemaphore Begun, GoOn;
    TIEBitmap Bitmap;
};

TEST_F(Workers, TakeTurnsAndKeepFailuresToThemselves)
{
    TZidarUdIO io(Bitmap);
    io.AsyncMode = true;
    io.WaitThreads();
    Format.OnRow = [&](int) { GoOn.acquire(); };
    EXPECT_TRUE(io.LoadFromFile(File(2)));
    EXPECT_TRUE(io.LoadFromFile(File(3)));
    EXPECT_TRUE(io.SaveToFile(Folder.filePath("a.png")));
    EXPECT_EQ(io.AsyncRunning(), 3);
    GoOn.release(100);
    io.WaitThreads();
    EXPECT_FALSE(io.Aborting());
    EXPECT_EQ(TIOParams(Folder.filePath("a.png")).Width, 3);

    EXPECT_TRUE(io.LoadFromFile(File(2), int(ioIEV))); // raises
    io.WaitThreads();
    EXPECT_TRUE(io.Aborting());
    EXPECT_EQ(io.AsyncRunning(), 0);
    EXPECT_TRUE(io.LoadFromBuffer(TestImage(5, 1)) && Bitmap.Width() == 5); // the block is gone after the call
}

TEST_F(Workers, StandStillAndAreStopped)
{
    TZidarUdIO io(Bitmap);
    io.AsyncMode = true;
    std::atomic<int> rows = 0;
    Format.OnRow = [&](int) {
        ++rows;
        Begun.release();
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
    };
    io.LoadFromFile(File(2, 100));
    io.LoadFromFile(File(3, 100));
    Begun.acquire();
    io.SuspendThreads();
    const int atGate = rows;
    std::this_thread::sleep_for(std::chrono::milliseconds(60));
    EXPECT_EQ(rows, atGate);
    io.WaitThreads(true);
    EXPECT_TRUE(io.Aborting());
    EXPECT_LT(rows, atGate + 5);
}

TEST_F(Workers, AViewHearsOfThemOnItsOwnThread)
{
    TIEView view;
    EXPECT_TRUE(view.CurrentBitmap().Allocate(9, 9));
    view.AsyncLoading = true;
    std::vector<int> heard;
    const auto hear = [&, own = std::this_thread::get_id()] {
        EXPECT_EQ(std::this_thread::get_id(), own);
        heard.push_back(view.CurrentBitmap().Width());
    };
    view.OnImageLoaded = view.IO().OnFinishWork = hear;
    EXPECT_TRUE(view.IO().LoadFromFile(File(2)));
    while (view.IO().AsyncRunning() > 0)
        std::this_thread::yield();
    EXPECT_EQ(view.CurrentBitmap().Width(), 9);
    QCoreApplication::processEvents();
    EXPECT_EQ(heard, std::vector({ 2, 2 }));
    view.IO().LoadFromFile(File(3)); // and the view ends before it
}

} // namespace
