#include "suite/settings/FormStorage.h"

#include <QtTest>

TEST(FormStorage, AFullScreenGoesToAnotherMonitorAndKeepsTheSizeThatItComesBackTo)
{
    const QSize size(320, 240);
    QWidget window;
    window.resize(size);
    window.showFullScreen();
    QWidget tool(&window, Qt::Tool);
    tool.show();
    ShowFullScreenOn(*window.screen(), window);
    EXPECT_TRUE(window.isVisible() && window.isFullScreen());
    EXPECT_EQ(window.normalGeometry().size(), size);
    window.activateWindow();
    EXPECT_TRUE(QTest::qWaitFor([&] { return tool.windowHandle()->transientParent() == window.windowHandle(); }));
    EXPECT_TRUE(tool.isVisible());
}
