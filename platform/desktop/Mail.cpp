#include "platform/desktop/Mail.h"

#include "platform/desktop/Portal.h"
#include "platform/desktop/Processes.h"

#include <QDBusMetaType>
#include <QDBusUnixFileDescriptor>
#include <QFile>
#include <QUrl>

namespace {

QStringList XdgEmailArguments(const TMailMessage& message)
{
    QStringList arguments = { "--utf8" };
    if (!message.Subject.isEmpty())
        arguments << "--subject" << message.Subject;
    if (!message.Body.isEmpty())
        arguments << "--body" << message.Body;
    for (const QString& file : message.Files)
        arguments << "--attach" << file;
    // Also without a recipient: the tool refuses a message that has nothing at all.
    return arguments << "mailto:"
        + QString::fromLatin1(QUrl::toPercentEncoding(message.RecipientAddress.trimmed(), "@"));
}

void ComposeThroughPortal(const TMailMessage& message, QObject* context, const std::function<void()>& failed)
{
    constexpr qsizetype MostDescriptors = 16; // in one message; the bus drops whoever sends more than it allows
    QList<QDBusUnixFileDescriptor> files;
    for (const QString& path : message.Files.mid(0, MostDescriptors))
        if (QFile file(path); file.open(QIODevice::ReadOnly))
            files += QDBusUnixFileDescriptor(file.handle());
    if (files.size() < message.Files.size()) {
        failed();
        return;
    }
    qDBusRegisterMetaType<QList<QDBusUnixFileDescriptor>>();
    QVariantMap options = { { "subject", message.Subject }, { "body", message.Body },
        { "attachment_fds", QVariant::fromValue(files) } };
    if (const QString address = message.RecipientAddress.trimmed(); !address.isEmpty())
        options.insert("address", address);
    AskPortal("Email", "ComposeEmail", {}, options, context, failed);
}

} // namespace

void ComposeMail(const TMailMessage& message, QObject* context, const std::function<void()>& failed)
{
    StartAndWatch("xdg-email", XdgEmailArguments(message), context,
        [message, context, failed] { ComposeThroughPortal(message, context, failed); });
}
