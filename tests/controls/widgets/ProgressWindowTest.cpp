#include "controls/widgets/ProgressWindow.h"

#include "controls/commands/InnerLoop.h"
#include "controls/commands/Occasion.h"
#include "platform/Failure.h"
#include "platform/Ticket.h"
#include "tests/controls/files/Fixture.h"
#include "tests/support/Messages.h"

#include <QPointer>
#include <QTest>

#include <thread>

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

TEST(ProgressWindow, WhoHasGoneToAnotherProgramKeepsTheKeysThere)
{
    QWidget window;
    window.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    QApplication::setActiveWindow(nullptr);
    const TOccasion command(TOccasion::Command);
    EXPECT_TRUE(WaitWithProgress(&window, "Short", [](TWorker&) {}));
    EXPECT_FALSE(TOccasion::IsCommand()) << "its message would take the keys too";
    bool isShown = false;
    QTimer::singleShot(1000, &window, [&] {
        isShown = QApplication::activeModalWidget();
        QApplication::setActiveWindow(&window);
    });
    QTimer user;
    user.callOnTimeout([] {
        if (QWidget* progress = QApplication::activeModalWidget(); progress && QApplication::activeWindow())
            progress->findChild<QPushButton*>()->click();
    });
    user.start(20);
    EXPECT_FALSE(WaitWithProgress(&window, "Batch", [](TWorker& worker) {
        while (!worker.Stopped())
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }));
    EXPECT_FALSE(isShown);
}

TEST(ProgressWindow, WhoWaitsInADialogIsToldThere)
{
    QWidget below;
    below.resize(800, 600);
    below.show();
    QDialog dialog(&below);
    QPointer<QWidget> told;
    std::atomic<int> looks = 0; // at the progress
    QTimer user;
    user.callOnTimeout([&] {
        QWidget* const dialog = QApplication::activeModalWidget();
        looks += dialog && dialog->objectName() == "ProgressWindow";
        if (auto* const box = qobject_cast<QMessageBox*>(dialog)) {
            told = box->parentWidget();
            box->reject();
        }
    });
    user.start(20);
    QTimer::singleShot(0, &dialog, [&] {
        EXPECT_FALSE(WaitWithProgress(&dialog, "Printing", [&looks](TWorker&) {
            while (looks < 2)
                std::this_thread::sleep_for(std::chrono::milliseconds(1));
            Fail("The printer takes nothing.");
        }));
        dialog.reject();
    });
    WaitForAnswer(dialog);
    EXPECT_EQ(told, &dialog);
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

TEST(ProgressWindow, WhatFollowsMayAskHoweverLong)
{
    QWidget window;
    window.resize(800, 600);
    window.show();
    QString told;
    const auto work = [](TWorker&) { std::this_thread::sleep_for(std::chrono::milliseconds(600)); };
    RunWithProgress(&window, "Saving", work, [&told, text = QString("What it has to tell")] {
        QDialog question;
        QTimer::singleShot(700, &question, &QDialog::reject);
        WaitForAnswer(question);
        told = text;
    });
    EXPECT_TRUE(WaitFor([&] { return !told.isEmpty(); }));
}

TEST(ProgressWindow, TheEndOfTheProgramStopsWorkThatNeedNotBeFinished)
{
    QTimer ending;
    std::atomic<int> ends = 0;
    ending.callOnTimeout([&ends] {
        EXPECT_TRUE(TInnerLoop::EndInnermost());
        ++ends;
    });
    ending.start(5);
    const auto work = [&ends](TWorker&) {
        for (const int before = ends; ends == before;)
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
    };
    EXPECT_FALSE(WaitWithProgress(nullptr, "Printing", work));
    EXPECT_TRUE(WaitWithProgress(nullptr, "Saving", work, FinishAtEnd));
}

TEST(ProgressWindow, TheEndOfTheProgramWaitsForWhatKeysHaveAskedFor)
{
    QStringList done;
    {
        const auto tell = [&done](const char* name) { return [&done, name] { done += name; }; };
        const auto first = [ticket = TTicket(QStringList { "/a", "/b" })](
                               TWorker&) { std::this_thread::sleep_for(std::chrono::milliseconds(50)); };
        RunWithProgress(nullptr, "First", first, tell("First"));
        RunWithProgress(
            nullptr, "Second", [ticket = TTicket({ "/b" })](TWorker&) { ticket.Wait(); }, tell("Second"));
        ASSERT_TRUE(QuietWorkRunning() && !LongWorkRunning());
    }
    FinishQuietWork();
    done.sort(); // they end side by side
    EXPECT_EQ(done, QStringList({ "First", "Second" }));
}

TEST(ProgressWindow, NobodyNeedsToWaitForADriveThatHangs)
{
    std::atomic<bool> answers = false;
    const auto work = [&answers](TWorker&) { answers.wait(false); };
    RunWithProgress(nullptr, "Rating", work);
    {
        QWidget window;
        RunWithProgress(&window, "Copying", work);
    }
    EXPECT_FALSE(LongWorkRunning());
    QTimer user;
    user.callOnTimeout([] {
        if (QWidget* progress = QApplication::activeModalWidget())
            progress->findChild<QPushButton*>()->click();
    });
    user.start(20);
    FinishQuietWork();
    user.stop();
    EXPECT_TRUE(QuietWorkRunning());
    answers = true;
    answers.notify_all();
    FinishQuietWork();
    EXPECT_FALSE(QuietWorkRunning());
}
