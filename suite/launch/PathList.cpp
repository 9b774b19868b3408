#include "suite/launch/PathList.h"

#include "controls/commands/Messages.h"
#include "platform/Failure.h"
#include "platform/SettingsFolders.h"
#include "platform/TextFile.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QLockFile>

#include <cerrno>
#include <climits>
#include <cstdio>
#include <unistd.h>

namespace {

// Others hold it only while they read or write.
class TListLock
{
public:
    explicit TListLock(const QString& file)
        : fLock(file + ".lock")
    {
        constexpr int Patience = 2000; // milliseconds
        fLock.tryLock(Patience);
    }

private:
    QLockFile fLock;
};

} // namespace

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

QStringList ReadPathList(const QString& file)
{
    QStringList lines;
    if (!IEReadTextFile(file, lines) && (access(QFile::encodeName(file).constData(), F_OK) == 0 || errno != ENOENT))
        Fail(QObject::tr("\"%1\" can't be read.").arg(file));
    return lines;
}

void QueuePaths(const QString& file, const QStringList& paths)
{
    const TListLock lock(file);
    const QStringList waiting = ReadPathList(file); // stay where they are until the longer list is whole
    WriteUnicodePathList(file, PathLines(waiting) + paths);
}

QStringList ClaimUnicodePathList(const QString& file)
{
    if (!QFileInfo(file).isReadable())
        return {}; // it stays for a later try
    const TListLock lock(file);
    const QString claimed = file + '.' + QString::number(QCoreApplication::applicationPid());
    if (std::rename(QFile::encodeName(file).constData(), QFile::encodeName(claimed).constData()) != 0)
        return {};
    QStringList lines;
    IEReadTextFile(claimed, lines);
    QFile::remove(claimed);
    return PathLines(lines);
}
