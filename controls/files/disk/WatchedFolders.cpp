#include "controls/files/disk/WatchedFolders.h"

#include "controls/files/disk/FileChanges.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QFile>
#include <QPointer>
#include <QSocketNotifier>
#include <QThread>
#include <QTimer>

#include <cstring>
#include <mutex>
#include <poll.h>
#include <sys/inotify.h>
#include <sys/ioctl.h>
#include <unistd.h>

namespace {

constexpr uint32_t GoneEvents = IN_DELETE_SELF | IN_MOVE_SELF | IN_UNMOUNT;
constexpr uint32_t Events = IN_CREATE | IN_DELETE | IN_MOVE | IN_CLOSE_WRITE | IN_ATTRIB | GoneEvents;
constexpr qsizetype ManyNames = 20000; // that nobody has asked for yet

QString PathIn(const QString& folder, const QByteArray& name)
{
    return (folder == u'/' ? QString() : folder) + u'/' + QFile::decodeName(name);
}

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
        if (watch >= 0 && !fFolders.contains(watch, { &listener, folder }))
            fFolders.insert(watch, { &listener, folder });
        return watch >= 0;
    }

    void Listen(TWatchedFolders& listener, std::function<void()> onNews)
    {
        const std::lock_guard lock(fLock);
        listener.fOnNews = std::move(onNews);
        fUntold.remove(&listener);
        fTold.remove(&listener);
        Attend();
        if (listener.fOnNews && !listener.fNews.Names.isEmpty())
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
        Read(); // others keep names from these folders
        std::vector<int> left;
        for (auto folder = fFolders.begin(); folder != fFolders.end();) {
            const bool isOurs = folder->Listener == &listener;
            if (isOurs)
                left.push_back(folder.key());
            folder = isOurs ? fFolders.erase(folder) : std::next(folder);
        }
        fUntold.remove(&listener);
        fTold.remove(&listener);
        listener.fNews = {};
        for (const int watch : left) {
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
    };
    using TName = std::pair<int, QByteArray>; // in the folder of this number

    TWatchQueue()
        : fQueue(inotify_init1(IN_NONBLOCK | IN_CLOEXEC))
    { }

    void Attend()
    {
        if (fNotifier)
            return;
        fNotifier = new QSocketNotifier(fQueue, QSocketNotifier::Read, QCoreApplication::instance());
        QObject::connect(fNotifier, &QSocketNotifier::activated, fNotifier, [this] { Announce(); });
    }

    // Each hears once. While names change without a pause, what is read for one holds news for another.
    void Announce()
    {
        std::unique_lock lock(fLock);
        Read();
        fTold = std::exchange(fUntold, {});
        while (!fTold.isEmpty()) { // any of them may end another
            TWatchedFolders* const listener = *fTold.begin();
            fTold.remove(listener);
            const auto tell = listener->fOnNews;
            lock.unlock();
            tell();
            lock.lock();
        }
    }

    void Read()
    {
        constexpr int Moment = 1; // millisecond: of what is moved the system tells twice
        ReadQueue();
        if (pollfd queue = { fQueue, POLLIN, 0 }; !fLeaving.isEmpty() && poll(&queue, 1, Moment) > 0)
            ReadQueue();
        for (const TName& name : std::as_const(fLeaving))
            NoteReplaced(name);
        fLeft = std::exchange(fLeaving, {});
        if (fNew.size() + fAside.size() > ManyNames) {
            fNew.clear();
            fAside.clear();
        }
        if (const TFileMoves moves = std::exchange(fMoves, {}); fOnMoves && !moves.isEmpty())
            fOnMoves(moves);
    }

    // What is there already: somebody may change names faster than they are heard. Those of that folder aren't heard
    // one by one then, as when the system's own queue runs over.
    void ReadQueue()
    {
        alignas(inotify_event) char buffer[16384];
        QSet<int> behind;
        int waiting = 0;
        ioctl(fQueue, FIONREAD, &waiting);
        if (waiting > 0)
            MeasurePace();
        for (ssize_t size; waiting > 0 && (size = read(fQueue, buffer, sizeof buffer)) > 0; waiting -= int(size))
            for (const char* at = buffer; at < buffer + size;) {
                const auto& event = *reinterpret_cast<const inotify_event*>(at);
                at += sizeof event + event.len;
                if (!IsFlooded(event.wd) || (event.mask & (GoneEvents | IN_IGNORED))) {
                    Hear(event);
                    continue;
                }
                behind += event.wd;
                if (event.len) // a list that is being read takes nothing of what changes meanwhile
                    NoteIn(event.wd, event.name);
            }
        for (const int watch : std::as_const(behind))
            NoteIn(watch, {});
    }

    bool IsFlooded(int watch) { return ++fEvents[watch] > TWatchedFolders::ManyEvents() || fFlooded.contains(watch); }

    void MeasurePace()
    {
        constexpr int Second = 1000; // milliseconds
        if (fPace.isValid() && !fPace.hasExpired(Second))
            return;
        fFlooded.clear();
        if (!fPace.hasExpired(2 * Second))
            for (auto events = fEvents.cbegin(); events != fEvents.cend(); ++events)
                if (*events > TWatchedFolders::ManyEvents())
                    fFlooded += events.key();
        fEvents.clear();
        fPace.start();
    }

    void Hear(const inotify_event& event)
    {
        const TName name(event.wd, QByteArray(event.name, event.len ? qsizetype(strlen(event.name)) : 0));
        if (event.mask & (IN_DELETE | IN_MOVED_TO)) {
            fNew.remove(name);
            fAside.remove(name);
        }
        if (event.mask & IN_CREATE)
            fNew += name;
        if (event.mask & IN_MOVED_FROM)
            fLeaving.insert(event.cookie, name);
        if (event.mask & IN_MOVED_TO) {
            const TName from = (fLeaving.contains(event.cookie) ? fLeaving : fLeft).take(event.cookie);
            const bool staysThere = from.first == event.wd, goesBack = fAside.take(from) == name.second;
            const bool isNew = fNew.remove(from) || goesBack;
            const bool isBackup = staysThere && !(event.mask & IN_ISDIR)
                && IsBackupName(QFile::decodeName(name.second), QFile::decodeName(from.second));
            if (isBackup) { // the picture is going to be saved anew under its name, or comes back to it
                fAside.insert(name, from.second);
            } else {
                NoteMove(from, name, isNew);
                NoteReplaced(from);
            }
            if (!staysThere || !isNew)
                NoteReplaced(name);
        }
        if (event.mask & IN_Q_OVERFLOW)
            NoteAll();
        for (const TFolder& folder : fFolders.values(event.wd)) {
            if (event.mask & GoneEvents)
                folder.Listener->fNews.Gone += folder.Path;
            if (!(event.mask & IN_IGNORED))
                Note(folder, name.second);
            if (event.mask & IN_MOVE_SELF)
                NoteBelow(*folder.Listener, folder.Path, true);
            else if ((event.mask & IN_ISDIR) && (event.mask & IN_MOVE))
                NoteBelow(*folder.Listener, PathIn(folder.Path, name.second), event.mask & IN_MOVED_FROM);
        }
        if (event.mask & IN_IGNORED)
            fFolders.remove(event.wd); // which is never given again
    }

    void NoteReplaced(const TName& name)
    {
        for (const TFolder& folder : fFolders.values(name.first))
            if (!folder.Listener->fOnlyMoves)
                folder.Listener->fNews.Replaced += PathIn(folder.Path, name.second);
    }

    // That still hold. Many may watch one folder.
    QSet<QString> PathsOf(int watch) const
    {
        QSet<QString> paths;
        for (auto [folder, end] = fFolders.equal_range(watch); folder != end; ++folder)
            if (!folder->HasMoved)
                paths += folder->Path;
        return paths;
    }

    // By all the names that the program has for the folders.
    void NoteMove(const TName& from, const TName& to, bool isNew)
    {
        const bool staysThere = from.first == to.first;
        const QSet<QString> sources = PathsOf(from.first), targets = PathsOf(to.first);
        for (const QString& target : targets)
            for (const QString& source : sources)
                if (!staysThere || source == target)
                    fMoves.push_back({ PathIn(source, from.second), PathIn(target, to.second), isNew && staysThere });
    }

    void Note(const TFolder& folder, const QByteArray& name)
    {
        if (folder.Listener->fOnlyMoves)
            return;
        QSet<QByteArray>& names = folder.Listener->fNews.Names[folder.Path];
        if (names.size() == ManyNames)
            names = { QByteArray() };
        names += name;
        if (folder.Listener->fOnNews)
            Wake(*folder.Listener);
    }

    void NoteIn(int watch, const QByteArray& name)
    {
        for (auto [folder, end] = std::as_const(fFolders).equal_range(watch); folder != end; ++folder)
            Note(*folder, name);
    }

    void NoteAll()
    {
        for (const TFolder& folder : std::as_const(fFolders))
            Note(folder, {});
    }

    // The queue may have been read on any thread. The window has a moment for other things in between.
    void Wake(TWatchedFolders& listener)
    {
        constexpr int Soon = 1; // millisecond
        if (fUntold.isEmpty() && fNotifier)
            QMetaObject::invokeMethod(
                fNotifier, [this] { QTimer::singleShot(Soon, fNotifier, [this] { Announce(); }); },
                Qt::QueuedConnection);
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
    QSet<TWatchedFolders*> fUntold, fTold; // that wait to be told, and those whose turn it is
    QSet<TName> fNew; // files that have been made lately
    QHash<TName, QByteArray> fAside; // pictures under a backup's name, and what they were called
    // The system marks both names of what is moved with one number. The second may come only with the next question.
    QHash<uint32_t, TName> fLeaving, fLeft;
    QElapsedTimer fPace;
    QHash<int, int> fEvents; // in this second, by the folder's number
    QSet<int> fFlooded; // folders with too many in the second before
    TFileMoves fMoves; // to be told when the queue has been read
    std::function<void(const TFileMoves&)> fOnMoves;
    QPointer<QSocketNotifier> fNotifier;
};

int& TWatchedFolders::ManyEvents()
{
    static int many = 30000;
    return many;
}

bool TWatchedFolders::Add(const QString& folder)
{
    return TWatchQueue::OfProgram().Add(*this, folder);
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
