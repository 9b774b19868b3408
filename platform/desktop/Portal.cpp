#include "platform/desktop/Portal.h"

#include <QDBusConnection>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>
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

class TPortalSetting : public QObject
{
    Q_OBJECT
public:
    TPortalSetting(
        QObject* context, const QString& group, const QString& key, std::function<void(const QVariant&)> told)
        : QObject(context)
        , fGroup(group)
        , fKey(key)
        , fTold(std::move(told))
    { }

public Q_SLOTS:
    void SettingChanged(const QString& group, const QString& key, const QDBusVariant& value)
    {
        if (group != fGroup || key != fKey)
            return;
        const QVariant content = value.variant();
        const bool isWrapped = content.metaType() == QMetaType::fromType<QDBusVariant>(); // when it was asked for
        fTold(isWrapped ? content.value<QDBusVariant>().variant() : content);
    }

private:
    const QString fGroup, fKey;
    const std::function<void(const QVariant&)> fTold;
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

void FollowPortalSetting(
    const QString& group, const QString& key, QObject* context, const std::function<void(const QVariant& value)>& told)
{
    const QString settings = "org.freedesktop.portal.Settings";
    QDBusConnection bus = QDBusConnection::sessionBus();
    auto* setting = new TPortalSetting(context, group, key, told);
    qRegisterMetaType<QDBusVariant>(); // else the slot isn't found
    bus.connect(
        Service, Root, settings, "SettingChanged", setting, SLOT(SettingChanged(QString, QString, QDBusVariant)));
    QDBusMessage message = QDBusMessage::createMethodCall(Service, Root, settings, "Read");
    message << group << key;
    auto* call = new QDBusPendingCallWatcher(bus.asyncCall(message), setting);
    QObject::connect(call, &QDBusPendingCallWatcher::finished, setting, [=] {
        if (const QDBusPendingReply<QDBusVariant> reply = *call; reply.isValid())
            setting->SettingChanged(group, key, reply.value());
        call->deleteLater();
    });
}

#include "Portal.moc"
