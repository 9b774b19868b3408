#include "controls/widgets/PreviewWork.h"

#include "tests/controls/files/Fixture.h"

#include <thread>

TEST(PreviewWork, GivesWayToTheNewestWish)
{
    TPreviewWork work;
    const auto running = std::make_shared<std::atomic<int>>(0), most = std::make_shared<std::atomic<int>>(0);
    const auto begun = std::make_shared<std::atomic<int>>(0);
    QList<int> shown;
    for (int wish = 1; wish <= 20; ++wish) {
        const auto make = [=](TWorker&) {
            ++*begun;
            *most = std::max(int(*most), ++*running);
            const auto end = qScopeGuard([=] { --*running; });
            for (int i = 0; i < (wish == 20 ? 3 : 20'000); ++i) { // a picture's rows, which know nothing of all this
                std::this_thread::sleep_for(std::chrono::milliseconds(1));
                TIEWorkListener::Ask();
            }
            return wish;
        };
        work.Start(make, [&shown](int result) { shown += result; });
        if (wish == 1)
            ASSERT_TRUE(WaitFor([&] { return *begun == 1; }));
    }
    ASSERT_TRUE(WaitFor([&] { return !shown.isEmpty(); }));
    EXPECT_EQ(shown, QList<int>({ 20 }));
    EXPECT_EQ(*most, 1);
    EXPECT_EQ(*begun, 2);
}

TEST(PreviewWork, ShowsNothingOnceItIsAbandoned)
{
    TPreviewWork work;
    QStringList told;
    work.OnFailure = [&](const QString& reason) { told += reason; };
    const auto fail = [](TWorker&) -> int { throw std::runtime_error("Impossible."); };
    const auto show = [&](int) { told += "shown"; };
    work.Start(fail, show);
    ASSERT_TRUE(WaitFor([&] { return !told.isEmpty(); }));
    work.Start([](TWorker&) { return 1; }, show);
    work.Abandon();
    EXPECT_FALSE(WaitFor([&] { return told.size() > 1; }, 50));
    EXPECT_EQ(told, QStringList("Impossible."));
}
