#include "suite/application/ModalWindows.h"
#include "tests/controls/files/Fixture.h"

#include <QColorDialog>
#include <QWindow>

namespace {

void KeepInSight()
{
    [[maybe_unused]] static const bool isKept = (KeepModalWindowsInSight(*qApp), true); // once, as a program does
}

} // namespace

// As the button in the title bar does it on Wayland
TEST(ModalWindows, AreMinimizedAndComeBackWithAllThatTheyBlock)
{
    KeepInSight();
    QList<QWindow*> focused;
    QWidget window;
    QDialog options(&window); // not modal
    QColorDialog color(&options);
    color.setModal(true);
    window.show();
    for (QDialog* each : { &options, static_cast<QDialog*>(&color) }) {
        each->show();
        each->activateWindow();
        ASSERT_TRUE(WaitFor([&] { return each->isActiveWindow(); }));
    }
    color.windowHandle()->setWindowStates(Qt::WindowMinimized);
    EXPECT_EQ(options.windowHandle()->windowStates(), Qt::WindowMinimized);
    EXPECT_EQ(window.windowHandle()->windowStates(), Qt::WindowMinimized);

    QObject::connect(qApp, &QGuiApplication::focusWindowChanged, &window, [&](QWindow* now) { focused += now; });
    window.windowHandle()->requestActivate();
    WaitFor([&] { return focused.size() == 2; });
    EXPECT_EQ(focused, QList({ window.windowHandle(), color.windowHandle() }));

    // Its keys went to the main window, as when it's minimised by key; then somebody comes back to that one
    QWidget other;
    other.show();
    for (const QWidget* each : { &window, &other }) {
        each->windowHandle()->requestActivate();
        ASSERT_TRUE(WaitFor([&] { return focused.last() == each->windowHandle(); }));
    }
    window.windowHandle()->requestActivate();
    EXPECT_TRUE(WaitFor([&] { return focused.last() == color.windowHandle(); }));
}

// Some desktops would give them to the program that somebody came from
TEST(ModalWindows, WhoClosesOneGoesOnInTheWindowBehind)
{
    KeepInSight();
    QWidget window, other;
    QDialog options(&window); // not modal
    for (QWidget* each : { &window, &other, static_cast<QWidget*>(&options) }) {
        each->show();
        each->activateWindow();
        ASSERT_TRUE(WaitFor([&] { return each->isActiveWindow(); }));
    }
    options.close();
    EXPECT_TRUE(WaitFor([&] { return window.isActiveWindow(); }));
}
