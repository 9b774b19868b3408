#include "platform/desktop/FileManager.h"

#include "platform/desktop/Processes.h"

#include <QDBusConnection>
#include <QDBusPendingCallWatcher>
#include <QUrl>

namespace {

void Call(const char* method, const QStringList& paths, QObject* context, const std::function<void()>& otherwise)
{
    const QDBusConnection bus = QDBusConnection::sessionBus();
    if (!bus.isConnected()) {
        otherwise();
        return;
    }
    QStringList addresses;
    for (const QString& path : paths)
        addresses += QUrl::fromLocalFile(path).toString(QUrl::FullyEncoded);
    const QString name = "org.freedesktop.FileManager1";
    QDBusMessage message = QDBusMessage::createMethodCall(name, "/org/freedesktop/FileManager1", name, method);
    message << addresses << QString();
    auto* call = new QDBusPendingCallWatcher(bus.asyncCall(message), context);
    QObject::connect(call, &QDBusPendingCallWatcher::finished, context, [call, otherwise] {
        const bool failed = call->isError() && call->error().type() != QDBusError::NoReply; // some answer late
        call->deleteLater();
        if (failed)
            otherwise();
    });
}

} // namespace

void ExploreFolder(const QString& folder, QObject* context, const std::function<void()>& otherwise)
{
    Call("ShowFolders", { folder }, context, [=] { OpenWithDesktop(folder, context, otherwise); });
}

void ShowItemProperties(const QStringList& paths, QObject* context, const std::function<void()>& otherwise)
{
    Call("ShowItemProperties", paths, context, otherwise);
}
