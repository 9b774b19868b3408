#include "controls/files/disk/FolderWatch.h"

#include "controls/files/disk/Volumes.h"

#include <QSocketNotifier>

#include <cstring>
#include <sys/inotify.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

constexpr int BurstTime = 200; // milliseconds in which changes count as one

constexpr uint32_t ChangeEvents =
    IN_CREATE | IN_DELETE | IN_MOVED_FROM | IN_MOVED_TO | IN_CLOSE_WRITE | IN_ATTRIB | IN_Q_OVERFLOW;
constexpr uint32_t GoneEvents = IN_DELETE_SELF | IN_MOVE_SELF | IN_UNMOUNT;

} // namespace

TFolderWatch::TId TFolderWatch::IdOf(const QByteArray& folder)
{
    struct stat facts;
    return stat(folder.constData(), &facts) == 0 ? TId(facts.st_dev, facts.st_ino) : TId();
}

TFolderWatch::TFolderWatch(QObject* parent)
    : QObject(parent)
{
    fBurst.setSingleShot(true);
    fBurst.setInterval(BurstTime);
    connect(&fBurst, &QTimer::timeout, this, &TFolderWatch::Tell);
}

TFolderWatch::~TFolderWatch()
{
    delete fNotifier;
    if (fQueue >= 0)
        close(fQueue);
}

bool TFolderWatch::Watch(const QString& folder)
{
    if (fWatched >= 0)
        inotify_rm_watch(fQueue, fWatched);
    fWatched = -1;
    for (const int watched : std::exchange(fAlso, {}))
        inotify_rm_watch(fQueue, watched);
    fBurst.stop();
    fNames.clear();
    fAnything = false;
    if (folder.isEmpty())
        return true;
    if (fQueue < 0) {
        fQueue = inotify_init1(IN_NONBLOCK | IN_CLOEXEC);
        if (fQueue < 0)
            return false;
        fNotifier = new QSocketNotifier(fQueue, QSocketNotifier::Read, this);
        connect(fNotifier, &QSocketNotifier::activated, this, &TFolderWatch::ReadEvents);
    }
    fPath = QFile::encodeName(folder);
    fId = VolumeOf(MountedVolumes(), folder).IsNetwork ? TId() : IdOf(fPath); // there it may change by itself
    fWatched = inotify_add_watch(fQueue, fPath.constData(), ChangeEvents | GoneEvents | IN_ONLYDIR);
    return fWatched >= 0;
}

void TFolderWatch::WatchAlso(const QString& folder)
{
    const uint32_t events = ChangeEvents | IN_ONLYDIR | IN_MASK_ADD;
    if (const int watched = inotify_add_watch(fQueue, QFile::encodeName(folder).constData(), events); watched >= 0)
        fAlso.insert(watched);
}

void TFolderWatch::TellNow()
{
    if (fWatched >= 0)
        ReadEvents();
    if (fWatched >= 0 && fId != TId() && IdOf(fPath) != fId) { // a folder around it has another name now
        Watch({});
        Q_EMIT Gone();
    } else if (fBurst.isActive()) {
        Tell();
    }
}

void TFolderWatch::Tell()
{
    fBurst.stop();
    const QByteArrayList names = std::exchange(fNames, {}).values();
    Q_EMIT Changed(std::exchange(fAnything, false) ? QByteArrayList() : names);
}

void TFolderWatch::ReadEvents()
{
    bool gone = false;
    alignas(inotify_event) char buffer[16384];
    for (ssize_t size; (size = read(fQueue, buffer, sizeof buffer)) > 0;) {
        for (ssize_t at = 0; at < size;) {
            const auto* event = reinterpret_cast<const inotify_event*>(buffer + at);
            at += ssize_t(sizeof(inotify_event) + event->len);
            if ((event->mask & IN_Q_OVERFLOW) || fAlso.contains(event->wd))
                fAnything = true;
            if (event->wd != fWatched)
                continue;
            gone |= (event->mask & GoneEvents) != 0;
            if (event->mask & ChangeEvents) {
                fAnything |= event->len == 0; // the folder itself
                fNames += QByteArray(event->name, event->len == 0 ? 0 : qsizetype(strlen(event->name)));
            }
        }
    }
    if (gone) {
        Watch({});
        Q_EMIT Gone();
    } else if ((fAnything || !fNames.isEmpty()) && !fBurst.isActive()) {
        fBurst.start();
    }
}
