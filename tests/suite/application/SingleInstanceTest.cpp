#include "suite/application/SingleInstance.h"

#include "controls/commands/Occasion.h"
#include "tests/controls/files/Fixture.h"

#include <QThread>

#include <thread>

TEST(SingleInstance, ASecondStartHandsItsArgumentsOver)
{
    const QString name = "test-" + QString::number(QCoreApplication::applicationPid());
    TSingleInstance first(name);
    ASSERT_TRUE(first.CheckPreviousInstance({ "ignored" }));
    QStringList arrived;
    QObject::connect(&first, &TSingleInstance::ArgumentsArrived, [&](const QStringList& arguments) {
        arrived = arguments;
        EXPECT_FALSE(TOccasion::IsCommand());
    });

    const QStringList arguments = { "/pictures/a b\n\"c\".jpg", "" };
    bool second = true;
    std::thread start([&] { second = TSingleInstance(name).CheckPreviousInstance(arguments); });
    EXPECT_TRUE(WaitFor([&] { return !arrived.isEmpty(); }));
    start.join();
    EXPECT_FALSE(second);
    EXPECT_EQ(arrived, arguments);

    bool waits = false;
    QObject::connect(&first, &TSingleInstance::OtherStartWaits, [&] { waits = true; });
    first.Hold(true);
    const std::unique_ptr<QThread> third(
        QThread::create([&] { second = TSingleInstance(name).CheckPreviousInstance({ "not lost" }); }));
    third->start();
    EXPECT_TRUE(WaitFor([&] { return waits; }));
    first.Release();
    ASSERT_TRUE(third->wait(20000));
    EXPECT_TRUE(second);
    EXPECT_EQ(arrived, arguments);
}

TEST(SingleInstance, OnlyWhoIsLoggedInTwiceHasAnotherScreen)
{
    const QByteArrayList desktop = { "DISPLAY=:0", "WAYLAND_DISPLAY=wayland-0", "XDG_SESSION_ID=2" };
    const struct
    {
        const char* Name;
        QByteArrayList Environment;
        bool IsOther = false;
    } cases[] = { { "the same", desktop }, { "for X alone", { "DISPLAY=:0.0" } },
        { "without X", { "WAYLAND_DISPLAY=wayland-0" } }, { "no screen", { "HOME=/home/me" } },
        { "a desktop within it", { "DISPLAY=:7", "WAYLAND_DISPLAY=wayland-1", "XDG_SESSION_ID=2" } },
        { "another desktop", { "DISPLAY=:10.0", "XDG_SESSION_ID=5" }, true },
        { "from home", { "DISPLAY=localhost:10.0", "XDG_SESSION_ID=6" }, true } };
    for (const auto& [name, environment, isOther] : cases) {
        EXPECT_EQ(AreOnOtherScreens(environment, desktop), isOther) << name;
        EXPECT_EQ(AreOnOtherScreens(desktop, environment), isOther) << name;
    }
    EXPECT_FALSE(AreOnOtherScreens({ "DISPLAY=localhost:10.0" }, { "DISPLAY=localhost:11.0" })) << "twice from home";
}
