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

    QWidget other; // as another program
    other.show();
    other.activateWindow();
    ASSERT_TRUE(WaitFor([&] { return other.isActiveWindow() && color.windowHandle()->property("isAway").toBool(); }));
    QList<QWindow*> focused;
    QObject::connect(qApp, &QGuiApplication::focusWindowChanged, &window, [&](QWindow* now) { focused += now; });
    for (const int each : { 2, 4 }) { // from there, and by a click beside the modal one
        window.windowHandle()->requestActivate();
        WaitFor([&] { return focused.size() == each; });
        EXPECT_EQ(focused.last(2), QList({ window.windowHandle(), color.windowHandle() }));
    }
}

TEST(ModalWindows, WhoComesBackToAQuestionHasItsKeysAtOnce)
{
    constexpr int Soon = 500; // milliseconds: sooner than it is known whether a modal window was minimised
    KeepInSight();
    QWidget window;
    QDialog question(&window);
    question.setModal(true);
    for (QWidget* each : { &window, static_cast<QWidget*>(&question) }) {
        each->show();
        each->activateWindow();
        ASSERT_TRUE(WaitFor([&] { return each->isActiveWindow(); }));
    }
    Q_EMIT qApp->focusWindowChanged(nullptr); // as for another program
    QList<QWindow*> focused;
    QObject::connect(qApp, &QGuiApplication::focusWindowChanged, &window, [&](QWindow* now) { focused += now; });
    window.windowHandle()->requestActivate(); // as its button in the task bar does
    WaitFor([&] { return focused.size() == 2; }, Soon);
    EXPECT_EQ(focused, QList({ window.windowHandle(), question.windowHandle() }));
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
