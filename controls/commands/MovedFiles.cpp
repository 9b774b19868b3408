#include "controls/commands/MovedFiles.h"

#include <QCoreApplication>
#include <QDataStream>
#include <QDir>
#include <QLocalServer>
#include <QLocalSocket>
#include <QScopeGuard>
#include <QScopedValueRollback>
#include <QStandardPaths>
#include <QThread>
#include <QTimer>

namespace {

constexpr qsizetype MovesInMessage = 200, ManyMoves = 20000; // to remember

// Each listening program has a socket here, which only the user has access to.
const QString SocketPrefix = QStringLiteral("moved-files-3-");

QString SocketFolder()
{
    return QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation);
}

void Follow(TFile& file, const TFileMove& move)
{
    if (move.Was.Exists() && file.Path == move.From && IEIsSameFile(file.Id, move.Was))
        file.Id = move.Now;
    file.Path.replace(0, move.From.size(), move.To);
}

} // namespace

static QDataStream& operator<<(QDataStream& stream, const TFileId& id)
{
    return stream << id.Volume << id.Number << id.Created << id.IsFolder << id.IsLink << id.NumberLasts;
}

static QDataStream& operator>>(QDataStream& stream, TFileId& id)
{
    return stream >> id.Volume >> id.Number >> id.Created >> id.IsFolder >> id.IsLink >> id.NumberLasts;
}

static QDataStream& operator<<(QDataStream& stream, const TFileMove& move)
{
    return stream << move.From << move.To << move.Was << move.Now;
}

static QDataStream& operator>>(QDataStream& stream, TFileMove& move)
{
    return stream >> move.From >> move.To >> move.Was >> move.Now;
}

TFile NewFile(TFile file, const TFileMoves& moves)
{
    for (const TFileMove& move : moves)
        if (const QString& path = file.Path;
            path.startsWith(move.From) && (path.size() == move.From.size() || path[move.From.size()] == '/'))
            Follow(file, move);
    return file;
}

QString NewPath(QString path, const TFileMoves& moves)
{
    return NewFile({ std::move(path), {} }, moves).Path;
}

QStringList NewPaths(const QStringList& paths, const TFileMoves& moves)
{
    QList<TFile> files;
    for (const QString& path : paths)
        files += { path, {} };
    QStringList now;
    for (const TFile& file : NewFiles(std::move(files), moves))
        now += file.Path;
    return now;
}

QList<TFile> NewFiles(QList<TFile> files, const TFileMoves& moves)
{
    using TPlaces = QHash<QString, std::vector<qsizetype>>; // of the moves, by path: there may be very many
    TPlaces from, to;
    for (qsizetype i = 0; i < moves.size(); ++i) {
        from[moves[i].From].push_back(i);
        if (!moves[i].IsNew && !moves[i].Was.IsFolder) // such a folder was filled file by file
            to[moves[i].To].push_back(i);
    }
    const auto next = [&](const TPlaces& places, const QString& path, qsizetype done) {
        qsizetype first = moves.size();
        for (qsizetype end = path.size(); end > 0; end = path.lastIndexOf('/', end - 1))
            if (const auto found = places.constFind(path.first(end)); found != places.cend())
                if (const auto place = std::ranges::lower_bound(*found, done); place != found->end())
                    first = std::min(first, *place);
        return first;
    };
    for (TFile& file : files)
        for (qsizetype done = 0; done < moves.size() && !file.Path.isEmpty();) {
            const qsizetype move = next(from, file.Path, done);
            if (next(to, file.Path, done) < move)
                file.Path.clear();
            else if (move < moves.size())
                Follow(file, moves[move]);
            done = move + 1;
        }
    return files;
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
        // Not within the socket's event: whoever follows the files may have a message.
        Add(Unheard(moves), {});
    }
}

// What a worker renames quickly is told together.
void TMovedFiles::Tell(const TFileMoves& moves)
{
    Add(Unheard(moves), moves);
    if (QThread::currentThread() == thread())
        TellNow();
}

void TMovedFiles::BeginCommand()
{
    TWatchedFolders::HearMoves();
    TellNow();
    const QScopedValueRollback<bool> begins(fCommandBegins, true);
    Q_EMIT CommandBegins();
}

void TMovedFiles::Add(const TFileMoves& moves, const TFileMoves& forOthers)
{
    const std::lock_guard lock(fLock);
    constexpr int Soon = 1; // millisecond, so that the window comes to other things while names change without a pause
    if (fTold == fForgotten + fMoves.size() && fUntoldToOthers.isEmpty())
        QMetaObject::invokeMethod(
            this,
            [this, isTelling = fIsTelling.load()] {
                isTelling ? QTimer::singleShot(Soon, this, &TMovedFiles::TellNow) : TellNow();
            },
            Qt::QueuedConnection);
    fMoves += moves;
    fUntoldToOthers += forOthers;
    if (const qsizetype old = std::min<qsizetype>(fMoves.size() - ManyMoves, fTold - fForgotten); old > ManyMoves) {
        fMoves.remove(0, old);
        fForgotten += old;
    }
}

qint64 TMovedFiles::Count()
{
    TWatchedFolders::HearMoves();
    const std::lock_guard lock(fLock);
    return fForgotten + fMoves.size();
}

qint64 TMovedFiles::CountTold()
{
    const std::lock_guard lock(fLock);
    return fTold;
}

TFileMoves TMovedFiles::Since(qint64 count)
{
    TWatchedFolders::HearMoves();
    return HeardSince(count);
}

TFileMoves TMovedFiles::HeardSince(qint64 count)
{
    const std::lock_guard lock(fLock);
    return fMoves.sliced(std::clamp<qint64>(count - fForgotten, 0, fMoves.size()));
}

void TMovedFiles::HearFromSystem(const TFileMoves& moves)
{
    Add(moves, {});
    const std::lock_guard lock(fLock);
    if (fHeard.size() > ManyMoves)
        fHeard.clear();
    for (const TFileMove& move : moves)
        ++fHeard[{ move.From, move.To }];
}

TFileMoves TMovedFiles::Unheard(const TFileMoves& moves)
{
    TWatchedFolders::HearMoves();
    const std::lock_guard lock(fLock);
    TFileMoves unheard;
    for (const TFileMove& move : moves) {
        const auto heard = fHeard.find({ move.From, move.To });
        if (heard == fHeard.end())
            unheard += move;
        else if (--*heard == 0)
            fHeard.erase(heard);
    }
    return unheard;
}

void TMovedFiles::TellNow()
{
    std::unique_lock lock(fLock);
    const TFileMoves moves = fMoves.sliced(fTold - fForgotten), forOthers = std::exchange(fUntoldToOthers, {});
    fTold = fForgotten + fMoves.size();
    lock.unlock();
    fIsTelling = true;
    const auto end = qScopeGuard([this] { fIsTelling = false; });
    if (!moves.isEmpty())
        Q_EMIT Moved(moves);
    if (forOthers.isEmpty())
        return;
    Q_EMIT MovedHere(forOthers);
    TellOthers(forOthers);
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
    static auto* const files = [] {
        auto* const made = new TMovedFiles; // never deleted, since windows may outlive everything else
        if (QCoreApplication::instance())
            QMetaObject::invokeMethod(made, [made] {
                TWatchedFolders::ListenToMoves([made](const TFileMoves& moves) { made->HearFromSystem(moves); });
            });
        return made;
    }();
    return *files;
}
