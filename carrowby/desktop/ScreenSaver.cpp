#include "carrowby/desktop/ScreenSaver.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingReply>
#include <QGuiApplication>

namespace {

QDBusPendingCall Call(const QString& method, const QVariantList& arguments)
{
    const QString name = QStringLiteral("org.freedesktop.ScreenSaver");
    QDBusMessage message = QDBusMessage::createMethodCall(name, "/org/freedesktop/ScreenSaver", name, method);
    message.setArguments(arguments);
    return QDBusConnection::sessionBus().asyncCall(message);
}

} // namespace

void TScreenSaverHold::SetHeld(bool held)
{
    if (std::exchange(fHeld, held) == held || fAsking)
        return;
    if (!held)
        return Release();
    fAsking = true;
    auto* answer = new QDBusPendingCallWatcher(
        Call("Inhibit", { QGuiApplication::applicationDisplayName(), tr("A show is running") }), this);
    connect(answer, &QDBusPendingCallWatcher::finished, this, [this, answer] {
        answer->deleteLater();
        fAsking = false;
        if (const QDBusPendingReply<uint> reply = *answer; reply.isValid())
            fCookie = reply.value();
        if (!fHeld)
            Release();
    });
}

void TScreenSaverHold::Release()
{
    if (const std::optional<uint> cookie = std::exchange(fCookie, std::nullopt))
        Call("UnInhibit", { *cookie });
}
