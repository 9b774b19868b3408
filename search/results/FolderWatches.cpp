#include "search/results/FolderWatches.h"

#include <QFile>

#include <sys/inotify.h>
#include <unistd.h>

namespace {

constexpr uint32_t Events =
    IN_CREATE | IN_DELETE | IN_MOVE | IN_CLOSE_WRITE | IN_ATTRIB | IN_DELETE_SELF | IN_MOVE_SELF;

bool LiesInOneOf(QString folder, const QSet<QString>& tops)
{
    while (!tops.contains(folder) && !folder.isEmpty())
        folder.truncate(folder.lastIndexOf(u'/'));
    return tops.contains(folder);
}

} // namespace

TFolderWatches::TFolderWatches()
    : fQueue(inotify_init1(IN_NONBLOCK | IN_CLOEXEC))
{ }

TFolderWatches::~TFolderWatches()
{
    if (fQueue >= 0)
        close(fQueue);
}

void TFolderWatches::Add(const QString& folder)
{
    const int watch = inotify_add_watch(fQueue, QFile::encodeName(folder + u'/').constData(), Events);
    if (watch >= 0 && !fFolders.contains(watch, folder))
        fFolders.insert(watch, folder);
}

// The folders below one that was moved hear nothing of it themselves.
QSet<QString> TFolderWatches::TakeChanged()
{
    QSet<QString> changed, moved;
    alignas(inotify_event) char buffer[16384];
    for (ssize_t size; (size = read(fQueue, buffer, sizeof buffer)) > 0;)
        for (const char* at = buffer; at < buffer + size;) {
            const auto& event = *reinterpret_cast<const inotify_event*>(at);
            at += sizeof event + event.len;
            if (event.mask & IN_Q_OVERFLOW)
                moved += QString();
            for (const QString& folder : fFolders.values(event.wd)) {
                changed += folder;
                if (event.mask & IN_MOVE_SELF)
                    moved += folder;
                else if ((event.mask & IN_ISDIR) && (event.mask & IN_MOVE))
                    moved += folder + u'/' + QFile::decodeName(event.name);
            }
        }
    if (!moved.isEmpty())
        for (const QString& folder : std::as_const(fFolders))
            if (LiesInOneOf(folder, moved))
                changed += folder;
    return changed;
}
