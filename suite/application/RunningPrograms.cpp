#include "suite/application/RunningPrograms.h"

#include <QDir>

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
        return program.section('/', -1) == name;
    });
}
