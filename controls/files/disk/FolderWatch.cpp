#include "controls/files/disk/FolderWatch.h"

#include "platform/Volumes.h"

namespace {

constexpr int BurstTime = 200; // milliseconds in which changes count as one

// Of the folder itself, where a link leads to it.
TFileId IdOfFolder(const QString& path)
{
    return IEIdOfFile(path + QStringLiteral("/."));
}

} // namespace

TFolderWatch::TFolderWatch(QObject* parent)
    : QObject(parent)
{
    fFolders.Listen([this] { Hear(); });
    fBurst.setSingleShot(true);
    fBurst.setInterval(BurstTime);
    connect(&fBurst, &QTimer::timeout, this, &TFolderWatch::Tell);
}

bool TFolderWatch::Watch(const QString& folder)
{
    fHearsOthers = folder.isEmpty() || !VolumeOf(folder).IsNetwork;
    fId = folder.isEmpty() || !fHearsOthers ? TFileId() : IdOfFolder(folder);
    return Follow(folder);
}

bool TFolderWatch::Follow(const QString& path)
{
    fFolders.Clear();
    fBurst.stop();
    fNames.clear();
    fPath = path;
    const bool isWatched = path.isEmpty() || (VolumeAnswers(path) && fFolders.Add(path));
    fHearsOthers = fHearsOthers && isWatched;
    return isWatched;
}

bool TFolderWatch::IsThere() const
{
    return fId.Exists() && IEIsSameFile(IdOfFolder(fPath), fId);
}

void TFolderWatch::WatchAlso(const QString& folder)
{
    fFolders.Add(folder);
}

void TFolderWatch::Hear()
{
    const TFolderNews news = fFolders.Take();
    for (auto changed = news.Names.begin(); changed != news.Names.end(); ++changed)
        fNames += changed.key() == fPath ? *changed : QSet<QByteArray> { {} };
    if (!fNames.isEmpty() && !fBurst.isActive())
        fBurst.start();
    if (news.Gone.contains(fPath)) {
        fFolders.Clear();
        Q_EMIT Gone();
    } else if (!news.Replaced.isEmpty()) {
        Q_EMIT Replaced(news.Replaced);
    }
}

void TFolderWatch::TellNow()
{
    Hear();
    if (fId.Exists() && !IsThere()) { // a folder around it has another name now
        fFolders.Clear();
        Q_EMIT Gone();
    } else if (fBurst.isActive()) {
        Tell();
    }
}

void TFolderWatch::Tell()
{
    fBurst.stop();
    const QByteArrayList names = std::exchange(fNames, {}).values();
    Q_EMIT Changed(names.contains(QByteArray()) ? QByteArrayList() : names);
}
