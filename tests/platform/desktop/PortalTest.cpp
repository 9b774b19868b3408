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

    const auto change = [&desktop](const char* key, uint value) {
        QDBusMessage signal = QDBusMessage::createSignal(
            "/org/freedesktop/portal/desktop", "org.freedesktop.portal.Settings", "SettingChanged");
        signal << "appearance" << key << QVariant::fromValue(QDBusVariant(value));
        desktop.send(signal);
    };
    QEventLoop wait;
    QList<uint> told;
    FollowPortalSetting("appearance", "scheme", &wait, [&](const QVariant& value) {
        told += value.toUInt();
        if (told.size() == 2)
            wait.quit();
        else
            change("scheme", 2); // not before: on a busy machine the library may hand over the second one first
    });
    QDBusConnection::sessionBus().interface()->isServiceRegistered("any"); // it listens when this is answered
    change("other", 7);
    change("scheme", 1);
    QTimer::singleShot(60000, &wait, &QEventLoop::quit);
    wait.exec();
    EXPECT_EQ(told, QList<uint>({ 1, 2 }));
    QDBusConnection::disconnectFromBus("desktop");
    bus.terminate();
    bus.waitForFinished();
}
