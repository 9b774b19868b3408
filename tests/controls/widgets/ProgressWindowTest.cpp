#include "controls/widgets/ProgressWindow.h"

#include "controls/commands/InnerLoop.h"
#include "tests/controls/files/Fixture.h"
#include "tests/support/Messages.h"

#include <QTest>

#include <thread>

TEST(ProgressWindow, WorkOverFilesGoesOnAfterFailuresAndListsThem)
{
    QWidget window;
    TMessageCatcher messages;
    QStringList succeeded;
    const auto each = [](const TFile& file) {
        if (file.Path == "/b")
            throw std::runtime_error("Thrown.");
        return file.Path == "/c" ? QString("Refused.") : QString();
    };
    RunForFiles(&window, "Rating", { { "/a", {} }, { "/b", {} }, { "/c", {} }, { "/d", {} } }, each,
        [&](const QStringList& done) { succeeded = done; });
    ASSERT_TRUE(WaitFor([&] { return !messages.Texts.isEmpty(); }));
    EXPECT_EQ(succeeded, QStringList({ "/a", "/d" }));
    EXPECT_EQ(messages.Texts, QStringList("This could not be done for 2 of 4 files.\n/b: Thrown.\n/c: Refused."));
    EXPECT_FALSE(LongWorkRunning());
}

TEST(ProgressWindow, LongWorkShowsItsWindowAndCanBeStopped)
{
    QTimer user;
    QObject::connect(&user, &QTimer::timeout, [] {
        if (QWidget* progress = QApplication::activeModalWidget())
            progress->findChild<QPushButton*>()->click();
    });
    user.start(20);
    EXPECT_TRUE(WaitWithProgress(nullptr, "Short", [](TWorker&) {}));
    EXPECT_FALSE(WaitWithProgress(nullptr, "Endless", [](TWorker& worker) {
        while (!worker.Stopped())
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }));
}

TEST(ProgressWindow, NoKeyStopsTheWork)
{
    QTimer user;
    int pressed = 0;
    QObject::connect(&user, &QTimer::timeout, [&pressed] {
        if (QWidget* progress = QApplication::activeModalWidget())
            for (const Qt::Key key : { Qt::Key_Return, Qt::Key_Space, Qt::Key_Escape, Qt::Key_S, Qt::Key_Tab }) {
                QTest::keyClick(progress->focusWidget() ? progress->focusWidget() : progress, key);
                ++pressed;
            }
    });
    user.start(20);
    EXPECT_TRUE(WaitWithProgress(nullptr, "Printing", [&pressed](TWorker& worker) {
        while (!worker.Stopped() && pressed < 20)
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }));
}

TEST(ProgressWindow, TheEndOfTheProgramStopsWorkThatNeedNotBeFinished)
{
    QTimer ending;
    QObject::connect(&ending, &QTimer::timeout, [] { EXPECT_TRUE(TInnerLoop::EndInnermost()); });
    ending.start(5);
    const auto work = [](TWorker& worker) {
        for (int i = 0; i < 50 && !worker.Stopped(); ++i)
            std::this_thread::sleep_for(std::chrono::milliseconds(2));
    };
    EXPECT_FALSE(WaitWithProgress(nullptr, "Printing", work));
    EXPECT_TRUE(WaitWithProgress(nullptr, "Saving", work, FinishAtEnd));
}
