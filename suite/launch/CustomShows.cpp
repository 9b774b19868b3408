#include "suite/launch/CustomShows.h"

#include "platform/SettingsFolders.h"
#include "platform/TextFile.h"
#include "suite/launch/ListFiles.h"
#include "suite/launch/PathList.h"

#include <QFile>

namespace {

// With an empty line between.
QList<QStringList> ShowsIn(const QString& list)
{
    QList<QStringList> shows(1);
    for (const QString& line : ReadPathList(SettingsFile(list)))
        line.isEmpty() ? shows.append(QStringList()) : shows.last().append(line);
    shows.removeAll(QStringList());
    return shows;
}

void WriteShows(const QString& list, const QList<QStringList>& shows)
{
    QStringList lines;
    for (const QStringList& show : shows)
        lines += (lines.isEmpty() ? QStringList() : QStringList(QString())) + show;
    if (const QString file = SettingsFile(list); !lines.isEmpty())
        WriteUnicodePathList(file, lines);
    else
        QFile::remove(file);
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
    const QList<QStringList> before = ShowsIn(KeptCustomShowList);
    QList<QStringList> shows = before;
    shows.removeIf([&](const QStringList& earlier) { return entries.mid(0, earlier.size()) == earlier; });
    shows.prepend(entries);
    if (shows != before)
        WriteShows(KeptCustomShowList, shows);
}

void ForgetCustomShow(const QStringList& entries)
{
    const QList<QStringList> before = ShowsIn(KeptCustomShowList);
    QList<QStringList> shows = before;
    shows.removeAll(entries);
    if (HoldsEntries(KeptCustomShowList, entries))
        shows.clear();
    if (shows != before)
        WriteShows(KeptCustomShowList, shows);
}

bool HoldsEntries(const QString& list, const QStringList& entries)
{
    const QString file = SettingsFile(list);
    return PathLines(ReadPathList(file)) == entries && QFile::exists(file);
}

QStringList FollowedShow(const QStringList& entries, const TFileMoves& moves)
{
    QStringList followed = FollowedEntries(entries, moves);
    followed.removeAll(QString());
    return followed;
}

void TShowKeeper::Follow(const TFileMoves& moves)
{
    if (!fIsFirst)
        return;
    for (const QString& list : { CustomShowList, FoundCustomShowList, KeptCustomShowList }) {
        const QList<QStringList> before = ShowsIn(list);
        QList<QStringList> shows = before;
        for (QStringList& show : shows)
            show = FollowedShow(show, moves);
        if (shows != before)
            WriteShows(list, shows);
    }
}

void TShowKeeper::Watch()
{
    QStringList paths;
    for (const QString& list : { CustomShowList, FoundCustomShowList, KeptCustomShowList })
        if (QStringList lines; IEReadTextFile(SettingsFile(list), lines))
            paths += ListEntryPaths(PathLines(lines));
    fNames.Set(paths);
}
