#include "controls/files/disk/WatchedFolders.h"

#include "controls/files/disk/FileChanges.h"

#include <QCoreApplication>
#include <QFile>
#include <QPointer>
#include <QSocketNotifier>
#include <QThread>

#include <cstring>
#include <map>
#include <mutex>
#include <sys/inotify.h>

namespace {

constexpr uint32_t GoneEvents = IN_DELETE_SELF | IN_MOVE_SELF | IN_UNMOUNT;
constexpr uint32_t Events = IN_CREATE | IN_DELETE | IN_MOVE | IN_CLOSE_WRITE | IN_ATTRIB | GoneEvents;
constexpr qsizetype ManyNames = 20000; // that nobody has asked for yet

} // namespace

class TWatchQueue
{
public:
    static TWatchQueue& OfProgram()
    {
        static auto* const queue = new TWatchQueue; // never deleted, since folders may be watched to the very end
        return *queue;
    }

    bool Add(TWatchedFolders& listener, const QString& folder)
    {
        const QByteArray path = QFile::encodeName(folder) + '/';
        HearMoves(); // what happened to it before is no news
        if (inotify_add_watch(fQueue, path.constData(), Events) < 0) // this may wait for the volume
            return false;
        const std::lock_guard lock(fLock);
        const int watch = inotify_add_watch(fQueue, path.constData(), Events); // others may have ended it since
        return watch >= 0 && Hold(watch, listener, folder);
    }

    bool Join(TWatchedFolders& listener, const QString& folder)
    {
        const std::lock_guard lock(fLock);
        const auto watch = fByPath.constFind(folder);
        return watch != fByPath.cend() && fFolders.contains(*watch) && Hold(*watch, listener, folder);
    }

    void Listen(TWatchedFolders& listener, std::function<void()> onNews)
    {
        const std::lock_guard lock(fLock);
        listener.fOnNews = std::move(onNews);
        Attend();
        if (!listener.fNews.Names.isEmpty())
            Wake(listener);
    }

    void ListenToMoves(std::function<void(const TFileMoves&)> onMoves)
    {
        const std::lock_guard lock(fLock);
        fOnMoves = std::move(onMoves);
        Attend();
    }

    void HearMoves()
    {
        const std::lock_guard lock(fLock);
        Read();
    }

    void Remove(TWatchedFolders& listener)
    {
        std::unique_lock lock(fLock);
        QList<int> watches;
        for (auto folder = fFolders.begin(); folder != fFolders.end();) {
            const bool isOurs = folder->Listener == &listener;
            if (isOurs) {
                watches += folder.key();
                fByPath.remove(folder->Path); // another one may find it by asking the system
            }
            folder = isOurs ? fFolders.erase(folder) : std::next(folder);
        }
        fUntold.remove(&listener);
        listener.fNews = {};
        listener.fMade.clear();
        for (const int watch : watches) {
            if (!fFolders.contains(watch))
                inotify_rm_watch(fQueue, watch);
            lock.unlock(); // thousands take a moment
            lock.lock();
        }
    }

    TFolderNews Take(TWatchedFolders& listener)
    {
        const std::lock_guard lock(fLock);
        Read();
        fUntold.remove(&listener);
        return std::exchange(listener.fNews, {});
    }

private:
    struct TFolder
    {
        TWatchedFolders* Listener;
        QString Path;
        bool HasMoved = false; // it is called otherwise by now
        bool operator==(const TFolder&) const = default;
        QString WithoutSlash() const { return Path == u'/' ? QString() : Path; }
    };

    TWatchQueue()
        : fQueue(inotify_init1(IN_NONBLOCK | IN_CLOEXEC))
    { }

    bool Hold(int watch, TWatchedFolders& listener, const QString& folder)
    {
        if (!fFolders.contains(watch, { &listener, folder }))
            fFolders.insert(watch, { &listener, folder });
        fByPath.insert(folder, watch);
        return true;
    }

    void Attend()
    {
        if (fNotifier)
            return;
        fNotifier = new QSocketNotifier(fQueue, QSocketNotifier::Read, QCoreApplication::instance());
        QObject::connect(fNotifier, &QSocketNotifier::activated, fNotifier, [this] { Announce(); });
    }

    void Announce()
    {
        std::unique_lock lock(fLock);
        Read();
        while (!fUntold.isEmpty()) { // any of them may end another
            TWatchedFolders* const listener = *fUntold.begin();
            fUntold.remove(listener);
            const auto tell = listener->fOnNews;
            lock.unlock();
            tell();
            lock.lock();
        }
    }

    void Read()
    {
        alignas(inotify_event) char buffer[16384];
        for (ssize_t size; (size = read(fQueue, buffer, sizeof buffer)) > 0;)
            for (const char* at = buffer; at < buffer + size;) {
                const auto& event = *reinterpret_cast<const inotify_event*>(at);
                at += sizeof event + event.len;
                Hear(event);
            }
        if (const TFileMoves moves = std::exchange(fMoves, {}); fOnMoves && !moves.isEmpty())
            fOnMoves(moves);
    }

    void Hear(const inotify_event& event)
    {
        const QByteArray name(event.name, event.len ? qsizetype(strlen(event.name)) : 0);
        if (event.mask & IN_MOVED_FROM) {
            if (fLeaving.size() == ManyNames) // to where nobody watches
                fLeaving.clear();
            fLeaving.insert(event.cookie, { event.wd, name });
        }
        const auto [from, nameBefore] = event.mask & IN_MOVED_TO ? fLeaving.take(event.cookie) : std::pair(0, name);
        if (from)
            NoteMove(from, nameBefore, event, name);
        if (event.mask & IN_Q_OVERFLOW)
            for (const TFolder& folder : std::as_const(fFolders))
                Note(folder, {});
        for (const TFolder& folder : fFolders.values(event.wd)) {
            const QString path = folder.WithoutSlash();
            const QString file = path + u'/' + QFile::decodeName(name);
            QSet<QString>& made = folder.Listener->fMade;
            if (event.mask & GoneEvents)
                folder.Listener->fNews.Gone += folder.Path;
            if (event.mask & IN_CREATE)
                made += file;
            if (event.mask & IN_DELETE)
                made -= file;
            if (made.size() > ManyNames)
                made.clear();
            const bool isSaved = from == event.wd && made.remove(path + u'/' + QFile::decodeName(nameBefore));
            if ((event.mask & IN_MOVED_TO) && !isSaved)
                folder.Listener->fNews.Replaced += file;
            if (!(event.mask & IN_IGNORED))
                Note(folder, name);
            if (event.mask & IN_MOVE_SELF)
                NoteBelow(*folder.Listener, path, true);
            else if ((event.mask & IN_ISDIR) && (event.mask & IN_MOVE))
                NoteBelow(*folder.Listener, file, event.mask & IN_MOVED_FROM);
        }
        if (event.mask & IN_IGNORED)
            fFolders.remove(event.wd); // which is never given again
    }

    // By all the names that the program has for the folders.
    void NoteMove(int from, const QByteArray& nameBefore, const inotify_event& event, const QByteArray& name)
    {
        std::map<std::pair<QString, QString>, bool> moves; // whether it is saved so
        const QString before = u'/' + QFile::decodeName(nameBefore), now = u'/' + QFile::decodeName(name);
        if (from == event.wd && !(event.mask & IN_ISDIR) && IsBackupName(now, before))
            return; // the picture is going to be saved anew under its name
        for (const TFolder& source : fFolders.values(from))
            for (const TFolder& target : fFolders.values(event.wd))
                if (!source.HasMoved && !target.HasMoved && (from != event.wd || source.Path == target.Path))
                    moves[{ source.WithoutSlash() + before, target.WithoutSlash() + now }] |=
                        source.Listener->fMade.contains(source.WithoutSlash() + before);
        for (const auto& [names, isSaving] : moves)
            fMoves += { names.first, names.second, isSaving };
    }

    void Note(const TFolder& folder, const QByteArray& name)
    {
        QSet<QByteArray>& names = folder.Listener->fNews.Names[folder.Path];
        if (names.size() == ManyNames)
            names = { QByteArray() };
        names += name;
        if (folder.Listener->fOnNews)
            Wake(*folder.Listener);
    }

    // The queue may have been read on any thread.
    void Wake(TWatchedFolders& listener)
    {
        if (fUntold.isEmpty() && fNotifier)
            QMetaObject::invokeMethod(
                fNotifier, [this] { Announce(); }, Qt::QueuedConnection);
        fUntold += &listener;
    }

    // Folders below one that was moved hear nothing of it themselves.
    void NoteBelow(const TWatchedFolders& listener, const QString& moved, bool isGone)
    {
        for (TFolder& folder : fFolders)
            if (folder.Listener == &listener && (folder.Path == moved || folder.Path.startsWith(moved + u'/'))) {
                folder.HasMoved |= isGone;
                Note(folder, {});
            }
    }

    const int fQueue;
    std::mutex fLock;
    QMultiHash<int, TFolder> fFolders; // by the system's number; links give a folder several paths
    QHash<QString, int> fByPath;
    QSet<TWatchedFolders*> fUntold; // that wait to be told
    // Folders and names of files that get others: the system marks both sides of it with one number.
    QHash<uint32_t, std::pair<int, QByteArray>> fLeaving;
    TFileMoves fMoves; // to be told when the queue has been read
    std::function<void(const TFileMoves&)> fOnMoves;
    QPointer<QSocketNotifier> fNotifier;
};

bool TWatchedFolders::Add(const QString& folder)
{
    return TWatchQueue::OfProgram().Add(*this, folder);
}

bool TWatchedFolders::Join(const QString& folder)
{
    return TWatchQueue::OfProgram().Join(*this, folder);
}

void TWatchedFolders::Listen(std::function<void()> onNews)
{
    TWatchQueue::OfProgram().Listen(*this, std::move(onNews));
}

void TWatchedFolders::Clear()
{
    TWatchQueue::OfProgram().Remove(*this);
}

TFolderNews TWatchedFolders::Take()
{
    return TWatchQueue::OfProgram().Take(*this);
}

void TWatchedFolders::ListenToMoves(std::function<void(const TFileMoves&)> onMoves)
{
    TWatchQueue::OfProgram().ListenToMoves(std::move(onMoves));
}

void TWatchedFolders::HearMoves()
{
    TWatchQueue::OfProgram().HearMoves();
}
