#include "controls/commands/MovedFiles.h"

#include "platform/BackgroundWork.h"

#include <QCoreApplication>
#include <QDataStream>
#include <QDateTime>
#include <QDir>
#include <QElapsedTimer>
#include <QLocalServer>
#include <QLocalSocket>
#include <QStandardPaths>
#include <QThread>

#include <dirent.h>
#include <fcntl.h>
#include <linux/magic.h>
#include <sys/stat.h>
#include <sys/vfs.h>

namespace {

constexpr qsizetype MovesInMessage = 200;

// Each listening program has a socket here, which only the user has access to.
const QString SocketPrefix = QStringLiteral("moved-files-");

QString SocketFolder()
{
    return QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation);
}

// Finds the moves that concern a path without going through all.
class TMoveIndex
{
public:
    void Add(const TFileMoves& moves)
    {
        for (const TFileMove& move : moves) {
            fFrom[move.From].push_back(int(fMoves.size()));
            fTo[move.To].push_back(int(fMoves.size()));
            fMoves += move;
        }
    }

    QString NewPath(QString path) const
    {
        for (int done = 0;;) {
            int next = int(fMoves.size());
            for (qsizetype end = path.size(); end > 0; end = path.lastIndexOf('/', end - 1))
                next = std::min(next, First(fFrom, path.first(end), done));
            if (First(fTo, path, done) < next)
                return {};
            if (next == fMoves.size())
                return path;
            path.replace(0, fMoves[next].From.size(), fMoves[next].To);
            done = next + 1;
        }
    }

private:
    using TPlaces = QHash<QString, std::vector<int>>;

    int First(const TPlaces& places, const QString& path, int from) const
    {
        const auto found = places.constFind(path);
        if (found == places.cend())
            return int(fMoves.size());
        const auto place = std::ranges::lower_bound(*found, from);
        return place == found->end() ? int(fMoves.size()) : *place;
    }

    TFileMoves fMoves;
    TPlaces fFrom, fTo;
};

} // namespace

static QDataStream& operator<<(QDataStream& stream, const TFileMove& move)
{
    return stream << move.From << move.To;
}

static QDataStream& operator>>(QDataStream& stream, TFileMove& move)
{
    return stream >> move.From >> move.To;
}

QString NewPath(QString path, const TFileMoves& moves)
{
    for (const TFileMove& move : moves)
        if (path.startsWith(move.From) && (path.size() == move.From.size() || path[move.From.size()] == '/'))
            path.replace(0, move.From.size(), move.To);
    return path;
}

QStringList NewPaths(const QStringList& paths, const TFileMoves& moves)
{
    TMoveIndex index;
    index.Add(moves);
    QStringList followed;
    followed.reserve(paths.size());
    for (const QString& path : paths)
        followed += index.NewPath(path);
    return followed;
}

// ---- Between windows and programs

TMovedFiles::TMovedFiles()
{
    if (!QCoreApplication::instance())
        return;
    moveToThread(QCoreApplication::instance()->thread());
    QMetaObject::invokeMethod(this, &TMovedFiles::Listen);
}

TMovedFiles::~TMovedFiles() = default;

void TMovedFiles::Listen()
{
    static int number = 0;
    const QString folder = SocketFolder();
    if (folder.isEmpty())
        return;
    fServer = new QLocalServer(this);
    fServer->setSocketOptions(QLocalServer::UserAccessOption);
    connect(fServer, &QLocalServer::newConnection, this, [this] {
        while (QLocalSocket* connection = fServer->nextPendingConnection()) {
            connect(connection, &QLocalSocket::readyRead, this, [this, connection] { Receive(connection); });
            connect(connection, &QLocalSocket::disconnected, connection, &QObject::deleteLater);
            Receive(connection);
        }
    });
    fServer->listen(
        QStringLiteral("%1/%2%3-%4").arg(folder, SocketPrefix).arg(QCoreApplication::applicationPid()).arg(++number));
    connect(QCoreApplication::instance(), &QCoreApplication::aboutToQuit, fServer, &QLocalServer::close);
}

void TMovedFiles::Receive(QLocalSocket* connection)
{
    QDataStream stream(connection);
    for (;;) {
        TFileMoves moves;
        stream.startTransaction();
        stream >> moves;
        if (!stream.commitTransaction())
            return;
        Q_EMIT Moved(moves);
    }
}

// What a worker renames quickly is told together.
void TMovedFiles::Tell(const TFileMoves& moves)
{
    std::unique_lock lock(fLock);
    const bool isWaiting = !fUntold.isEmpty();
    fUntold += moves;
    lock.unlock();
    if (QThread::currentThread() == thread())
        TellNow();
    else if (!isWaiting)
        QMetaObject::invokeMethod(this, &TMovedFiles::TellNow, Qt::QueuedConnection);
}

void TMovedFiles::TellNow()
{
    std::unique_lock lock(fLock);
    const TFileMoves moves = std::exchange(fUntold, {});
    lock.unlock();
    if (moves.isEmpty())
        return;
    Q_EMIT Moved(moves);
    TellOthers(moves);
}

// Never waits for them: what a socket can't take yet follows later.
void TMovedFiles::TellOthers(const TFileMoves& moves)
{
    const QDir folder(SocketFolder());
    for (const QString& name : folder.entryList({ SocketPrefix + '*' }, QDir::System)) {
        const QString path = folder.filePath(name);
        if (fServer && path == fServer->fullServerName())
            continue;
        QLocalSocket& other = fOthers.contains(path) ? *fOthers[path] : ConnectTo(path);
        if (other.state() != QLocalSocket::ConnectedState)
            continue;
        QDataStream stream(&other);
        for (qsizetype at = 0; at < moves.size(); at += MovesInMessage)
            stream << moves.mid(at, MovesInMessage);
        other.flush();
    }
}

QLocalSocket& TMovedFiles::ConnectTo(const QString& socket)
{
    auto* other = new QLocalSocket(this);
    fOthers.insert(socket, other);
    const auto forget = [this, other, socket] {
        fOthers.remove(socket);
        other->deleteLater();
    };
    connect(other, &QLocalSocket::disconnected, this, forget);
    connect(other, &QLocalSocket::errorOccurred, this, [forget, socket](QLocalSocket::LocalSocketError error) {
        if (error == QLocalSocket::ConnectionRefusedError)
            QFile::remove(socket); // left by a crash
        forget();
    });
    other->connectToServer(socket);
    return *other;
}

TMovedFiles& MovedFiles()
{
    static auto* const files = new TMovedFiles; // never deleted, since windows may outlive everything else
    return *files;
}

// ---- During a command

namespace {

struct TFileId
{
    quint64 Number = 0; // on its volume; 0: there is no such file
    qint64 Created = 0; // milliseconds since 1970; 0 where the file system doesn't know
    bool operator==(const TFileId&) const = default;
};

TFileId IdOf(const QByteArray& path)
{
    struct statx facts = {};
    if (statx(AT_FDCWD, path.constData(), AT_SYMLINK_NOFOLLOW | AT_NO_AUTOMOUNT, STATX_INO | STATX_BTIME, &facts) != 0)
        return {};
    const bool isDated = facts.stx_mask & STATX_BTIME;
    return { facts.stx_ino, isDated ? facts.stx_btime.tv_sec * 1000 + facts.stx_btime.tv_nsec / 1'000'000 : 0 };
}

// Memory cards have no numbers for their files: the system makes them up, and anew when it has forgotten a file.
bool NumbersChange(const QByteArray& path)
{
    struct statfs volume;
    return statfs(path.constData(), &volume) == 0
        && (volume.f_type == MSDOS_SUPER_MAGIC || volume.f_type == EXFAT_SUPER_MAGIC);
}

// Where the files of a folder are, whatever they are called. It is read again as often as costs little.
class TFolderIndex
{
public:
    QString Find(const QByteArray& folder, const TFileId& file) // empty when it isn't there
    {
        if (!fAge.isValid() || fAge.elapsed() > 10 * fCost)
            Read(folder);
        const QByteArray path = folder + fNames.value(file.Number);
        return IdOf(path) == file ? QFile::decodeName(path) : QString();
    }

private:
    void Read(const QByteArray& folder)
    {
        fAge.start();
        fNames.clear();
        const std::unique_ptr<DIR, int (*)(DIR*)> names(opendir(folder.constData()), closedir);
        while (const dirent* item = names ? readdir(names.get()) : nullptr)
            fNames.insert(item->d_ino, item->d_name);
        fCost = fAge.restart();
    }

    QHash<quint64, QByteArray> fNames;
    QElapsedTimer fAge;
    qint64 fCost = 0; // milliseconds
};

} // namespace

struct TFollowedFiles::TState
{
    explicit TState(const QStringList& paths)
        : Paths(paths)
    { }

    const QStringList Paths; // as they were given
    const qint64 Since = QDateTime::currentMSecsSinceEpoch();
    std::mutex Lock; // never held while the disk is asked
    TMoveIndex Moves; // since then
    std::vector<TFileId> Ids; // as soon as they are known
    std::mutex FolderLock;
    QHash<QByteArray, TFolderIndex> Folders;

    void ReadIds()
    {
        std::vector<TFileId> ids;
        for (const QString& path : Paths)
            ids.push_back(IdOf(QFile::encodeName(path)));
        const std::lock_guard lock(Lock);
        Ids = std::move(ids);
    }

    // What `path` is called now, which other programs may have given to another file.
    QString PlaceOf(const TFileId& file, const QString& path)
    {
        const QByteArray name = QFile::encodeName(path);
        const TFileId now = file.Created ? IdOf(name) : file;
        if (now == file)
            return path;
        const QByteArray folder = name.left(name.lastIndexOf('/') + 1);
        const std::lock_guard lock(FolderLock);
        const QString found = Folders[folder].Find(folder, file);
        const bool isBackup = now.Number && found.startsWith(path); // "photo.jpg~", beside the one that was saved
        if (!found.isEmpty() && !isBackup)
            return found;
        const bool isSame = now.Created == file.Created && NumbersChange(name);
        return now.Number && !isSame && now.Created < Since - SavingTime ? QString() : path;
    }
};

TFollowedFiles::TFollowedFiles(const QStringList& paths)
    : fState(std::make_shared<TState>(paths))
{
    fConnection = QObject::connect(&MovedFiles(), &TMovedFiles::Moved, [state = fState](const TFileMoves& moves) {
        const std::lock_guard lock(state->Lock);
        state->Moves.Add(moves);
    });
    if (QThread::currentThread() != MovedFiles().thread()) {
        fState->ReadIds();
        return;
    }
    constexpr int Moment = 200; // milliseconds; then it goes on by itself, since a disk may take long to answer
    TBackgroundWork reading;
    reading.Patience = 0;
    reading.Start([state = fState](TWorker&) { state->ReadIds(); });
    reading.Finish(Moment);
}

TFollowedFiles::~TFollowedFiles()
{
    QObject::disconnect(fConnection);
}

const QStringList& TFollowedFiles::Given() const
{
    return fState->Paths;
}

QString TFollowedFiles::Path(qsizetype index) const
{
    std::unique_lock lock(fState->Lock);
    const QString path = fState->Moves.NewPath(fState->Paths[index]);
    const TFileId file = fState->Ids.empty() ? TFileId() : fState->Ids[size_t(index)];
    lock.unlock();
    return path.isEmpty() ? path : fState->PlaceOf(file, path);
}

QStringList TFollowedFiles::Paths() const
{
    QStringList paths;
    for (qsizetype i = 0; i < fState->Paths.size(); ++i)
        if (const QString path = Path(i); !path.isEmpty())
            paths += path;
    return paths;
}
