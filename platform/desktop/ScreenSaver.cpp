#include "platform/desktop/ScreenSaver.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingReply>
#include <QGuiApplication>

#include <xcb/xcb.h>

namespace {

QDBusPendingCall Call(const QString& method, const QVariantList& arguments)
{
    const QString name = QStringLiteral("org.freedesktop.ScreenSaver");
    QDBusMessage message = QDBusMessage::createMethodCall(name, "/org/freedesktop/ScreenSaver", name, method);
    message.setArguments(arguments);
    return QDBusConnection::sessionBus().asyncCall(message);
}

} // namespace

TScreenSaverHold::TScreenSaverHold()
{
    constexpr auto Pause = std::chrono::seconds(30); // no screen goes dark sooner
    fStayAwake.setInterval(Pause);
    connect(&fStayAwake, &QTimer::timeout, this, [] {
        const auto* const x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
        if (x11 && x11->connection()) { // there is none without a screen
            xcb_force_screen_saver(x11->connection(), XCB_SCREEN_SAVER_RESET);
            xcb_flush(x11->connection());
        }
    });
}

void TScreenSaverHold::SetHeld(bool held)
{
    if (std::exchange(fHeld, held) == held)
        return;
    held ? fStayAwake.start() : fStayAwake.stop();
    if (fAsking)
        return;
    if (!held)
        return Release();
    fAsking = true;
    auto* answer = new QDBusPendingCallWatcher(
        Call("Inhibit", { QGuiApplication::applicationDisplayName(), QObject::tr("A show or a film is running") }),
        this);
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
