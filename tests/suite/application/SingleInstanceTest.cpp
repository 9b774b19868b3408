#include "suite/application/SingleInstance.h"

#include "tests/controls/files/Fixture.h"

#include <thread>

TEST(SingleInstance, ASecondStartHandsItsArgumentsOver)
{
    const QString name = "test-" + QString::number(QCoreApplication::applicationPid());
    TSingleInstance first(name);
    ASSERT_TRUE(first.CheckPreviousInstance({ "ignored" }));
    QStringList arrived;
    QObject::connect(
        &first, &TSingleInstance::ArgumentsArrived, [&](const QStringList& arguments) { arrived = arguments; });

    const QStringList arguments = { "/pictures/a b\n\"c\".jpg", "" };
    bool second = true;
    std::thread start([&] { second = TSingleInstance(name).CheckPreviousInstance(arguments); });
    EXPECT_TRUE(WaitFor([&] { return !arrived.isEmpty(); }));
    start.join();
    EXPECT_FALSE(second);
    EXPECT_EQ(arrived, arguments);

    first.Release();
    EXPECT_TRUE(TSingleInstance(name).CheckPreviousInstance({}));
}
