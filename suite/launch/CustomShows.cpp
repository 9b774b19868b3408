#include "suite/launch/CustomShows.h"

#include "platform/SettingsFolders.h"
#include "platform/TextFile.h"
#include "platform/Volumes.h"
#include "suite/launch/ListFiles.h"
#include "suite/launch/PathList.h"

#include <QDeadlineTimer>
#include <QFileInfo>
#include <QThread>

namespace {

QDeadlineTimer FollowedMoves; // while they may come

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

std::shared_ptr<const TSingleInstance> LockShows()
{
    static thread_local std::weak_ptr<const TSingleInstance> held;
    if (auto own = held.lock())
        return own;
    constexpr int Patience = 20'000; // milliseconds: on a slow disk each list takes its time
    const auto lock = std::make_shared<TSingleInstance>("CustomShowLists");
    for (const QDeadlineTimer patience(Patience); !lock->IsFirst() && !patience.hasExpired();)
        QThread::msleep(1);
    held = lock;
    return lock;
}

void HandOverCustomShow(const QStringList& entries)
{
    const auto lock = LockShows();
    PutCustomShowAside();
    WriteUnicodePathList(SettingsFile(CustomShowList), entries);
}

void HandOverFoundImages(const QStringList& paths)
{
    const auto lock = LockShows();
    PutCustomShowAside();
    for (const QString& list : { FoundCustomShowList, CustomShowList })
        WriteUnicodePathList(SettingsFile(list), paths);
}

void PutCustomShowAside()
{
    const auto lock = LockShows();
    KeepCustomShow();
    QFile::remove(SettingsFile(CustomShowList));
}

// One that only goes on from an earlier one takes its place.
void KeepCustomShow()
{
    const auto lock = LockShows();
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
    const auto lock = LockShows();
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

void ExpectFollowedMoves()
{
    constexpr int Moment = 10'000; // milliseconds
    FollowedMoves.setRemainingTime(Moment);
}

QStringList FollowedShow(const QStringList& entries, const TFileMoves& moves)
{
    QStringList followed = FollowedEntries(entries, moves);
    if (FollowedMoves.hasExpired())
        return followed;
    const QStringList paths = ListEntryPaths(entries);
    const QStringList now = ListEntryPaths(followed);
    const QSet<QString> taken(now.begin(), now.end());
    for (qsizetype i = 0; i < entries.size(); ++i)
        if (followed[i].isEmpty() && !taken.contains(paths[i]) && VolumeAnswers(paths[i])
            && QFileInfo::exists(paths[i]))
            followed[i] = entries[i];
    return followed;
}

void TShowKeeper::FollowOwn(const TFileMoves& moves)
{
    const auto lock = LockShows(); // nobody takes this one for a Carrowby
    TShowKeeper().Follow(moves);
}

TShowKeeper::TShowKeeper()
{
    const auto lock = LockShows();
    fIsFirst = fPlace.IsFirst();
}

void TShowKeeper::Follow(const TFileMoves& moves)
{
    if (!fIsFirst)
        return;
    const auto lock = LockShows();
    for (const QString& list : { CustomShowList, FoundCustomShowList, KeptCustomShowList }) {
        const QList<QStringList> before = ShowsIn(list);
        QList<QStringList> shows = before;
        for (QStringList& show : shows) {
            show = FollowedShow(show, moves);
            show.removeAll(QString());
        }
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
