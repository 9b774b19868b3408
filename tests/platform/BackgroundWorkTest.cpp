#include "platform/BriefWork.h"

#include "tests/controls/files/Fixture.h"
#include "tests/support/Setting.h"

#include <QThread>

#include <thread>

namespace {

void WaitUntilStopped(TWorker& worker)
{
    while (!worker.Stopped())
        std::this_thread::yield();
}

} // namespace

TEST(BackgroundWork, PostsProgressAndResultArriveInOrderOnTheWindowThread)
{
    QStringList heard;
    const auto hear = [&](const QString& text) {
        EXPECT_EQ(QThread::currentThread(), qApp->thread());
        heard += text;
    };
    TBackgroundWork work;
    work.OnProgress = [&](int percent, const QString& text) { hear(text + QString::number(percent)); };
    work.Start(
        [&](TWorker& worker) {
            worker.Post([&] { hear("first"); });
            worker.Report(1, "at ");
            worker.Report(99);
            return std::make_unique<QString>("result");
        },
        [&](std::unique_ptr<QString> result) { hear(*result); });
    ASSERT_TRUE(work.Finish(TBackgroundWork::Forever));
    EXPECT_EQ(heard, QStringList({ "first", "at 99", "result" }));
    EXPECT_FALSE(work.Running());
}

TEST(BackgroundWork, StoppedWorkIsHeardOfAndAbandonedWorkIsNot)
{
    int ended = 0;
    auto work = std::make_unique<TBackgroundWork>();
    work->Start(WaitUntilStopped, [] { FAIL(); });
    work->Start(WaitUntilStopped, [&] { ++ended; });
    EXPECT_FALSE(work->Finish(1));
    work->Stop();
    EXPECT_TRUE(WaitFor([&] { return ended == 1; }));

    work->Start([](TWorker& worker) { EXPECT_FALSE(worker.Ask([] { FAIL(); })); }, [] { FAIL(); });
    work->Patience = TBackgroundWork::Forever;
    work.reset();
    QCoreApplication::processEvents();
}

TEST(BackgroundWork, AnExceptionComesBackInPlaceOfTheResult)
{
    const auto failing = [](TWorker&) { throw std::bad_alloc(); };
    TBackgroundWork work;
    work.Start(failing, [] { FAIL(); });
    EXPECT_THROW(work.Finish(TBackgroundWork::Forever), std::bad_alloc);
    QString reason;
    work.OnFailure = [&](const QString& why) { reason = why; };
    work.Start(failing, [] { FAIL(); });
    EXPECT_TRUE(WaitFor([&] { return reason == "There is not enough memory."; }));
}

TEST(BackgroundWork, AWindowWaitsNoLongerThanAMoment)
{
    const auto brief = WithSetting(MomentForDisk, 200);
    QObject window;
    auto gone = std::make_unique<QObject>();
    QStringList late;
    const auto hear = [&](const QString& result) { late += result; };
    EXPECT_EQ(RunBriefly(
                  window, [] { return QStringLiteral("soon"); }, hear),
        QStringLiteral("soon"));

    const auto volumeAnswers = std::make_shared<std::atomic<bool>>(false);
    const auto ask = [=](const char* result) {
        return [=] {
            volumeAnswers->wait(false);
            return QString(result);
        };
    };
    QElapsedTimer clock;
    clock.start();
    EXPECT_FALSE(RunBriefly(*gone, ask("for nobody"), hear));
    EXPECT_FALSE(RunBriefly(window, ask("late"), hear));
    EXPECT_LT(clock.elapsed(), 20000); // it would wait for ever
    gone.reset();
    EXPECT_EQ(late, QStringList());
    *volumeAnswers = true;
    volumeAnswers->notify_all();
    EXPECT_TRUE(WaitFor([&] { return !late.isEmpty(); }));
    EXPECT_EQ(late, QStringList("late"));
}
