#include "suite/settings/FormStorage.h"

#include <QtTest>

TEST(FormStorage, AFullScreenGoesToAnotherMonitorAndKeepsTheSizeThatItComesBackTo)
{
    const QSize size(320, 240);
    QWidget window;
    window.resize(size);
    window.showFullScreen();
    ShowFullScreenOn(*window.screen(), window);
    EXPECT_TRUE(window.isVisible() && window.isFullScreen());
    EXPECT_EQ(window.normalGeometry().size(), size);
}
