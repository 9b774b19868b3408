#include "suite/launch/CustomShows.h"

#include "platform/Failure.h"
#include "platform/SettingsFolders.h"
#include "platform/TextFile.h"
#include "suite/launch/PathList.h"

#include <QCoreApplication>
#include <QFileInfo>

namespace {

QList<QStringList> KeptShows()
{
    const QString kept = SettingsFile(KeptCustomShowList);
    QStringList lines;
    if (!IEReadTextFile(kept, lines) && QFileInfo::exists(kept))
        Fail(QObject::tr("The custom show can't be kept: \"%1\" can't be read.").arg(kept));
    QList<QStringList> shows(1);
    for (const QString& line : std::as_const(lines))
        line.isEmpty() ? shows.append(QStringList()) : shows.last().append(line);
    shows.removeAll(QStringList());
    return shows;
}

void WriteKeptShows(const QList<QStringList>& shows)
{
    QStringList lines;
    for (const QStringList& show : shows)
        lines += (lines.isEmpty() ? QStringList() : QStringList(QString())) + show;
    if (const QString kept = SettingsFile(KeptCustomShowList); !lines.isEmpty())
        WriteUnicodePathList(kept, lines);
    else
        QFile::remove(kept);
}

} // namespace

void HandOverCustomShow(const QStringList& entries)
{
    PutCustomShowAside();
    WriteUnicodePathList(SettingsFile(CustomShowList), entries);
}

void HandOverFoundImages(const QStringList& paths)
{
    PutCustomShowAside();
    for (const QString& list : { FoundCustomShowList, CustomShowList })
        WriteUnicodePathList(SettingsFile(list), paths);
}

void PutCustomShowAside()
{
    KeepCustomShow();
    QFile::remove(SettingsFile(CustomShowList));
}

// One that only goes on from an earlier one takes its place.
void KeepCustomShow()
{
    QStringList entries;
    IEReadTextFile(SettingsFile(CustomShowList), entries);
    entries = PathLines(entries);
    if (entries.isEmpty() || HoldsEntries(FoundCustomShowList, entries))
        return;
    const QList<QStringList> before = KeptShows();
    QList<QStringList> shows = before;
    shows.removeIf([&](const QStringList& earlier) { return entries.mid(0, earlier.size()) == earlier; });
    shows.prepend(entries);
    if (shows != before)
        WriteKeptShows(shows);
}

void ForgetCustomShow(const QStringList& entries)
{
    const QList<QStringList> before = KeptShows();
    QList<QStringList> shows = before;
    shows.removeAll(entries);
    if (HoldsEntries(KeptCustomShowList, entries))
        shows.clear();
    if (shows != before)
        WriteKeptShows(shows);
}

bool HoldsEntries(const QString& list, const QStringList& entries)
{
    QStringList lines;
    return IEReadTextFile(SettingsFile(list), lines) && PathLines(lines) == entries;
}
