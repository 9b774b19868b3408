#include "suite/application/RunningPrograms.h"

#include <QDir>

namespace {

// What tells where the process keeps its settings.
QByteArray SettingsPlaceOf(const QString& process)
{
    QFile file("/proc/" + process + "/environ");
    QByteArray home;
    for (const QByteArray& entry : (file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray()).split('\0')) {
        if (entry.startsWith("XDG_CONFIG_HOME=/"))
            return entry.mid(entry.indexOf('/'));
        if (entry.startsWith("HOME=/"))
            home = entry.mid(entry.indexOf('/'));
    }
    return home.isEmpty() ? home : home + "/.config";
}

bool SharesSettings(const QString& process)
{
    const QDir own(QFile::decodeName(SettingsPlaceOf("self")));
    const QByteArray other = SettingsPlaceOf(process);
    return other.isEmpty() || own == QDir(QFile::decodeName(other));
}

} // namespace

bool IsProgramRunning(const QString& name)
{
    const QLatin1String Replaced(" (deleted)"); // the file of a program that was updated while it runs
    const QStringList processes = QDir("/proc").entryList(QDir::Dirs | QDir::NoDotAndDotDot);
    return std::any_of(processes.begin(), processes.end(), [&](const QString& process) {
        if (!process.front().isDigit())
            return false;
        QString program = QFile::symLinkTarget("/proc/" + process + "/exe");
        if (program.endsWith(Replaced))
            program.chop(Replaced.size());
        return program.section('/', -1) == name && SharesSettings(process);
    });
}
