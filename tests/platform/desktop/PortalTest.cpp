#include "platform/desktop/Portal.h"

#include <gtest/gtest.h>

#include <QtDBus>

TEST(Portal, TellsOfEachChangeOfASetting)
{
    QProcess bus;
    bus.start("dbus-daemon", { "--session", "--nofork", "--print-address" });
    ASSERT_TRUE(bus.waitForReadyRead(60000));
    const QByteArray address = bus.readLine().trimmed();
    qputenv("DBUS_SESSION_BUS_ADDRESS", address);
    QDBusConnection desktop = QDBusConnection::connectToBus(address, "desktop");
    desktop.registerService("org.freedesktop.portal.Desktop");

    QEventLoop wait;
    QList<uint> told;
    FollowPortalSetting("appearance", "scheme", &wait, [&](const QVariant& value) {
        told += value.toUInt();
        if (told.size() == 2)
            wait.quit();
    });
    QDBusConnection::sessionBus().interface()->isServiceRegistered("any"); // it listens when this is answered
    for (const auto& [key, value] : { std::pair("other", 7U), { "scheme", 1U }, { "scheme", 2U } }) {
        QDBusMessage change = QDBusMessage::createSignal(
            "/org/freedesktop/portal/desktop", "org.freedesktop.portal.Settings", "SettingChanged");
        change << "appearance" << key << QVariant::fromValue(QDBusVariant(value));
        desktop.send(change);
    }
    QTimer::singleShot(60000, &wait, &QEventLoop::quit);
    wait.exec();
    EXPECT_EQ(told, QList<uint>({ 1, 2 }));
    QDBusConnection::disconnectFromBus("desktop");
    bus.terminate();
    bus.waitForFinished();
}
