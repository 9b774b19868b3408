#include "associate/MimeTypes.h"

#include "associate/Classes.h"
#include "associate/DesktopFiles.h"
#include "platform/SettingsFolders.h"

#include <QFile>
#include <QProcess>
#include <QStandardPaths>

namespace {

const QString OwnTypes = QStringLiteral("image/x-torvane-");

// Another kind of document may have the same extension.
bool IsSystemsImageType(const QString& type)
{
    return type == u"application/dicom" || (type.startsWith(u"image/") && !type.startsWith(OwnTypes));
}

QString OwnTypeOf(const QString& extension)
{
    return OwnTypes + extension.mid(1);
}

} // namespace

TMimeTypes::TMimeTypes()
{
    QMultiHash<QString, QString> aliases;
    for (const QString& path : QStandardPaths::locateAll(QStandardPaths::GenericDataLocation, "mime/aliases"))
        for (const QString& line : QString::fromUtf8(ReadDesktopFile(path)).split(u'\n'))
            aliases.insert(line.section(u' ', 1), line.section(u' ', 0, 0));
    for (const QString& path : QStandardPaths::locateAll(QStandardPaths::GenericDataLocation, "mime/globs2"))
        for (const QString& line : QString::fromUtf8(ReadDesktopFile(path)).split(u'\n')) {
            const QStringList fields = line.split(u':'); // weight, type, pattern
            if (fields.size() >= 3 && IsSystemsImageType(fields[1]) && fields[2].startsWith(u"*."))
                for (const QString& type : aliases.values(fields[1]) + QStringList(fields[1]))
                    fKnown.insert(fields[2].mid(1).toLower(), type);
        }
}

QStringList TMimeTypes::Of(const QStringList& extensions) const
{
    QStringList types;
    for (const QString& extension : extensions)
        types += fKnown.contains(extension) ? fKnown.values(extension) : QStringList(OwnTypeOf(extension));
    types.sort();
    types.removeDuplicates();
    return types;
}

void TMimeTypes::TeachSystem(const QStringList& extensions) const
{
    // Below the usual weight of 50, so that another kind of document keeps its extension.
    const QString pattern =
        R"(  <mime-type type="%1"><comment>%2</comment><glob pattern="*%3" weight="40"/></mime-type>)";
    QStringList lines;
    for (const QString& extension : extensions)
        if (!fKnown.contains(extension))
            lines += pattern.arg(OwnTypeOf(extension), DescriptionOf(extension), extension) + u'\n';
    lines.sort();
    lines.removeDuplicates();
    if (!lines.isEmpty())
        lines = QStringList { "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n",
            "<mime-info xmlns=\"http://www.freedesktop.org/standards/shared-mime-info\">\n", lines.join(u""),
            "</mime-info>\n" };

    const QString folder = GetLocalAppDataFolder() + "/mime", package = folder + "/packages/torvane-viewer.xml";
    const QByteArray before = ReadDesktopFile(package);
    if (WriteDesktopFile(package, lines.join(u"").toUtf8())
        && QProcess::execute("update-mime-database", { folder }) != 0) {
        WriteDesktopFile(package, before); // so that the next run tries again
        throw std::runtime_error("update-mime-database has failed.");
    }
}
