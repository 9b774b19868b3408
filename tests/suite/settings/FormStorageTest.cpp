#include "suite/settings/FormStorage.h"

#include <QtTest>

TEST(FormStorage, AFullScreenBecomesOneAgainOnTheMonitorThatIsChosen)
{
    QWidget window;
    window.showFullScreen();
    QTest::qWait(20);
    ShowFullScreenOn(*window.screen(), window);
    EXPECT_FALSE(window.isFullScreen());
    EXPECT_TRUE(QTest::qWaitFor([&] { return window.isFullScreen(); }, 60000));
}
