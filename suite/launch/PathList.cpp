#include "suite/launch/PathList.h"

#include "controls/commands/Messages.h"
#include "platform/Failure.h"
#include "platform/TextFile.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QLockFile>

#include <climits>
#include <cstdio>

QStringList ListablePaths(QWidget* window, const QString& title, QStringList paths)
{
    QStringList refused = IETakeUnlistablePaths(paths, u"|");
    for (QString& path : refused)
        path = OneLine(path);
    ShowFailures(window, title,
        QObject::tr("Names that hold \"|\" or a line break can't be passed on and are left out."), refused);
    return paths;
}

QStringList PathLines(QStringList lines)
{
    constexpr qsizetype Longest = PATH_MAX + 1000;
    lines.removeIf([](const QString& line) { return line.isEmpty() || line.size() > Longest; });
    return lines;
}

void WriteUnicodePathList(const QString& file, const QStringList& lines)
{
    if (QString error; !IEWriteTextFile(file, lines, teUTF16LE, &error))
        Fail(error);
}

void QueuePaths(const QString& file, const QStringList& paths)
{
    constexpr int Patience = 2000; // milliseconds; others hold it only while they write
    QLockFile lock(file + ".lock");
    lock.tryLock(Patience);
    const QStringList waiting = ClaimUnicodePathList(file);
    WriteUnicodePathList(file, waiting + paths);
}

QStringList ClaimUnicodePathList(const QString& file)
{
    const QString claimed = file + '.' + QString::number(QCoreApplication::applicationPid());
    if (!QFileInfo(file).isReadable() // it stays for a later try
        || std::rename(QFile::encodeName(file).constData(), QFile::encodeName(claimed).constData()) != 0)
        return {};
    QStringList lines;
    IEReadTextFile(claimed, lines);
    QFile::remove(claimed);
    return PathLines(lines);
}
