#include "suite/launch/CustomShows.h"

#include "platform/SettingsFolders.h"
#include "suite/launch/PathList.h"

#include <QFile>

namespace {

QList<QStringList> KeptShows()
{
    const QStringList lines = ReadPathList(SettingsFile(KeptCustomShowList));
    QList<QStringList> shows(1);
    for (const QString& line : lines)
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
    const QStringList entries = PathLines(ReadPathList(SettingsFile(CustomShowList)));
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
    const QString file = SettingsFile(list);
    return PathLines(ReadPathList(file)) == entries && QFile::exists(file);
}
