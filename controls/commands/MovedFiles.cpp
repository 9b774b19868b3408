#include "controls/commands/MovedFiles.h"

#include <QCoreApplication>
#include <QDataStream>
#include <QDir>
#include <QLocalServer>
#include <QLocalSocket>
#include <QStandardPaths>
#include <QThread>

namespace {

constexpr qsizetype MovesInMessage = 200;

// Each listening program has a socket here, which only the user has access to.
const QString SocketPrefix = QStringLiteral("moved-files-");

QString SocketFolder()
{
    return QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation);
}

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

void TMoveIndex::Add(const TFileMoves& moves)
{
    for (const TFileMove& move : moves) {
        fFrom[move.From].push_back(int(fMoves.size()));
        if (move.Written < fSince)
            fTo[move.To].push_back(int(fMoves.size()));
        fMoves += move;
    }
}

QStringList TMoveIndex::NamesOf(QString path) const
{
    QStringList names(path);
    for (int done = 0;;) {
        int next = int(fMoves.size()), taken = next;
        for (qsizetype end = path.size(); end > 0; end = path.lastIndexOf('/', end - 1)) {
            next = std::min(next, First(fFrom, path.first(end), done));
            taken = std::min(taken, First(fTo, path.first(end), done));
        }
        if (taken < next)
            return names << QString();
        if (next == fMoves.size())
            return names;
        path.replace(0, fMoves[next].From.size(), fMoves[next].To);
        names += path;
        done = next + 1;
    }
}

int TMoveIndex::First(const TPlaces& places, const QString& path, int from) const
{
    const auto found = places.constFind(path);
    if (found == places.cend())
        return int(fMoves.size());
    const auto place = std::ranges::lower_bound(*found, from);
    return place == found->end() ? int(fMoves.size()) : *place;
}

QStringList NewPaths(const QStringList& paths, const TFileMoves& moves)
{
    TMoveIndex index;
    index.Add(moves);
    QStringList followed;
    followed.reserve(paths.size());
    for (const QString& path : paths)
        followed += index.NamesOf(path).constLast();
    return followed;
}

// ---- Between windows and programs

TMovedFiles::TMovedFiles()
    : fSinceCommand(Record())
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
    constexpr qsizetype Recent = 1000; // moves that a long list may still be behind with
    constexpr qint64 Lately = 10'000'000'000; // nanoseconds
    const auto record = Record();
    std::unique_lock lock(fLock);
    *record = fSinceCommand->last(std::min(Recent, fSinceCommand->size())) + *record;
    fSinceCommand = record;
    fCommandBegan = MomentNow() - Lately;
    lock.unlock();
    Q_EMIT CommandBegins();
}

void TMovedFiles::Add(const TFileMoves& moves, const TFileMoves& forOthers)
{
    constexpr qsizetype ManyMoves = 20000; // that nobody has asked for yet
    const std::lock_guard lock(fLock);
    if (fUntold.isEmpty() && fUntoldToOthers.isEmpty())
        QMetaObject::invokeMethod(this, &TMovedFiles::TellNow, Qt::QueuedConnection);
    std::ranges::copy_if(
        moves, std::back_inserter(fUntold), [](const TFileMove& move) { return !move.From.isEmpty(); });
    fUntoldToOthers += forOthers;
    std::erase_if(fRecords, [&moves](const std::weak_ptr<TFileMoves>& some) {
        const std::shared_ptr<TFileMoves> record = some.lock();
        if (record && record->size() < ManyMoves)
            *record += moves;
        else if (record)
            *record = { TFileMove() };
        return !record;
    });
}

std::shared_ptr<TFileMoves> TMovedFiles::Record()
{
    const std::lock_guard lock(fLock);
    const auto record = std::make_shared<TFileMoves>();
    fRecords.push_back(record);
    return record;
}

TFileMoves TMovedFiles::Read(TFileMoves& record)
{
    TWatchedFolders::HearMoves();
    const std::lock_guard lock(fLock);
    return std::exchange(record, {});
}

TMoveIndex TMovedFiles::SinceCommand()
{
    const std::lock_guard lock(fLock);
    TMoveIndex index(fCommandBegan);
    index.Add(*fSinceCommand);
    return index;
}

void TMovedFiles::HearFromSystem(const TFileMoves& moves)
{
    constexpr int Late = 60'000; // milliseconds after which the suite no longer tells the same
    Add(moves, {});
    const std::lock_guard lock(fLock);
    if (fForget.hasExpired()) {
        fHeardBefore = std::exchange(fHeard, {});
        fForget.setRemainingTime(Late);
    }
    for (const TFileMove& move : moves)
        ++fHeard[{ move.From, move.To }];
}

TFileMoves TMovedFiles::Unheard(const TFileMoves& moves)
{
    TWatchedFolders::HearMoves();
    const std::lock_guard lock(fLock);
    const auto isIn = [](THeard& heard, const TFileMove& move) {
        const auto found = heard.find({ move.From, move.To });
        if (found == heard.end())
            return false;
        if (--*found == 0)
            heard.erase(found);
        return true;
    };
    TFileMoves unheard;
    for (const TFileMove& move : moves)
        if (!isIn(fHeardBefore, move) && !isIn(fHeard, move))
            unheard += move;
    return unheard;
}

void TMovedFiles::TellNow()
{
    std::unique_lock lock(fLock);
    const TFileMoves moves = std::exchange(fUntold, {}), forOthers = std::exchange(fUntoldToOthers, {});
    lock.unlock();
    if (!moves.isEmpty())
        Q_EMIT Moved(moves);
    if (!forOthers.isEmpty())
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
