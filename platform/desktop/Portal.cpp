#include "platform/desktop/Portal.h"

#include <QDBusConnection>
#include <QDBusPendingCallWatcher>
#include <QDBusServiceWatcher>

namespace {

const QString Service = QStringLiteral("org.freedesktop.portal.Desktop");
const QString Root = QStringLiteral("/org/freedesktop/portal/desktop");

class TPortalRequest : public QObject
{
    Q_OBJECT
public:
    enum : uint { Done, Cancelled, Failed };

    TPortalRequest(QObject* context, std::function<void()> failed, std::function<void(const QVariantMap&)> answered)
        : QObject(context)
        , fFailed(std::move(failed))
        , fAnswered(std::move(answered))
    { }

public Q_SLOTS:
    void Response(uint code, const QVariantMap& results)
    {
        const std::function<void()> failed = std::exchange(fFailed, {});
        deleteLater();
        if (code >= Failed && failed)
            failed();
        else if (failed && fAnswered)
            fAnswered(results);
    }

private:
    std::function<void()> fFailed;
    std::function<void(const QVariantMap&)> fAnswered;
};

} // namespace

void AskPortal(const QString& portal, const QString& method, const QVariantList& arguments, QVariantMap options,
    QObject* context, const std::function<void()>& failed, const std::function<void(const QVariantMap&)>& answered)
{
    QDBusConnection bus = QDBusConnection::sessionBus();
    if (!bus.isConnected()) {
        failed();
        return;
    }
    // The path of the request follows from the token, so its answer is listened for before it can come.
    static int requests = 0;
    const QString token = QStringLiteral("request%1").arg(++requests);
    options.insert("handle_token", token);
    auto* request = new TPortalRequest(context, failed, answered);
    bus.connect({}, Root + "/request/" + bus.baseService().mid(1).replace('.', '_') + '/' + token,
        "org.freedesktop.portal.Request", "Response", request, SLOT(Response(uint, QVariantMap)));

    QDBusMessage message = QDBusMessage::createMethodCall(Service, Root, "org.freedesktop.portal." + portal, method);
    message.setArguments(QVariantList { QString() } + arguments + QVariantList { options });
    auto* service = new QDBusServiceWatcher(Service, bus, QDBusServiceWatcher::WatchForUnregistration, request);
    QObject::connect(service, &QDBusServiceWatcher::serviceUnregistered, request,
        [request] { request->Response(TPortalRequest::Failed, {}); });
    auto* call = new QDBusPendingCallWatcher(bus.asyncCall(message), request);
    QObject::connect(call, &QDBusPendingCallWatcher::finished, request, [call, request] {
        if (call->isError())
            request->Response(TPortalRequest::Failed, {});
    });
}

#include "Portal.moc"
