#include "suite/application/RunningPrograms.h"

#include "platform/SettingsFolders.h"

#include <QDir>

#include <unistd.h>

namespace {

// What an entry under /proc stands for, also when that was updated or deleted since.
QString TargetOf(const QString& entry)
{
    const QLatin1String Replaced(" (deleted)");
    QString path = QFile::symLinkTarget(entry);
    if (path.endsWith(Replaced))
        path.chop(Replaced.size());
    return path;
}

QDir SettingsPlace(const QByteArrayList& environment)
{
    QByteArray home;
    for (const QByteArray& entry : environment) {
        if (entry.startsWith("XDG_CONFIG_HOME=/"))
            return QFile::decodeName(entry.mid(entry.indexOf('/')));
        if (entry.startsWith("HOME=/"))
            home = entry.mid(entry.indexOf('/'));
    }
    return QFile::decodeName(home + "/.config");
}

// Empty for one that isn't portable.
QString MarkerOf(const QString& process)
{
    for (const QFileInfo& file : QDir("/proc/" + process + "/fd").entryInfoList(QDir::Files | QDir::System))
        if (const QString path = TargetOf(file.filePath()); path.endsWith(PortableMarker().section('/', -1)))
            return path;
    return {};
}

bool SharesSettings(const QString& process)
{
    if (const QString marker = MarkerOf(process); IsPortable() || !marker.isEmpty())
        return IsPortable() && marker == PortableMarker();
    QFile environment("/proc/" + process + "/environ");
    return process.toInt() == getpid() || !environment.open(QIODevice::ReadOnly)
        || SettingsPlace(environment.readAll().split('\0'))
        == SettingsPlace({ "XDG_CONFIG_HOME=" + qgetenv("XDG_CONFIG_HOME"), "HOME=" + qgetenv("HOME") });
}

} // namespace

bool IsProgramRunning(const QString& name)
{
    const QStringList processes = QDir("/proc").entryList(QDir::Dirs | QDir::NoDotAndDotDot);
    return std::any_of(processes.begin(), processes.end(), [&](const QString& process) {
        return process.front().isDigit() && TargetOf("/proc/" + process + "/exe").section('/', -1) == name
            && SharesSettings(process);
    });
}
