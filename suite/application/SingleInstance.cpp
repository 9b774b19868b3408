#include "suite/application/SingleInstance.h"

#include "platform/SettingsFolders.h"

#include <QCryptographicHash>
#include <QDataStream>
#include <QElapsedTimer>
#include <QLocalServer>
#include <QLocalSocket>
#include <QStandardPaths>
#include <QThread>

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

namespace {

constexpr int PatienceWithFirst = 20000; // milliseconds; it may be busy with a large picture
constexpr int RetryAfter = 20;
constexpr qint64 MaxMessage = 1 << 20;
constexpr char Taken = '\x06';

// True when the first instance has taken the arguments.
bool HandOver(const QString& socket, const QStringList& arguments, int patience)
{
    QLocalSocket first;
    first.connectToServer(socket);
    if (!first.waitForConnected(1000))
        return false;
    QByteArray message;
    QDataStream stream(&message, QIODevice::WriteOnly);
    stream << arguments;
    first.write(message);
    while (first.bytesAvailable() == 0)
        if (!first.waitForReadyRead(patience))
            return false;
    return first.read(1) == QByteArray(1, Taken);
}

} // namespace

TSingleInstance::TSingleInstance(const QString& name, QObject* parent)
    : QObject(parent)
{
    const QByteArray settings = QCryptographicHash::hash(SettingsFolder().toUtf8(), QCryptographicHash::Md5).toHex();
    // Empty when there is none that belongs to the user and is closed to others.
    if (const QString folder = QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation); !folder.isEmpty())
        fFile = folder + '/' + settings.left(8) + name;
}

TSingleInstance::~TSingleInstance()
{
    Release();
}

// The system lets go of the lock when its holder ends, however it ends.
bool TSingleInstance::Lock()
{
    const int file =
        fFile.isEmpty() ? -1 : open(QFile::encodeName(fFile + ".lock").constData(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    if (file < 0)
        return true; // without a place for locks, every instance is a first one
    if (flock(file, LOCK_EX | LOCK_NB) != 0) {
        close(file);
        return false;
    }
    fLock = file;
    return true;
}

bool TSingleInstance::CheckPreviousInstance(const QStringList& arguments)
{
    QElapsedTimer clock;
    clock.start();
    while (!Lock()) {
        const int patience = PatienceWithFirst - int(clock.elapsed());
        if (patience <= 0)
            return true; // it hangs: better two windows than none
        if (HandOver(fFile, arguments, patience))
            return false;
        QThread::msleep(RetryAfter); // it is just starting or ending
    }
    if (fLock >= 0)
        Listen();
    return true;
}

void TSingleInstance::Listen()
{
    QLocalServer::removeServer(fFile); // left by a crash
    fServer = new QLocalServer(this);
    fServer->setSocketOptions(QLocalServer::UserAccessOption);
    connect(fServer, &QLocalServer::newConnection, this, &TSingleInstance::TakeConnections);
    fServer->listen(fFile);
}

void TSingleInstance::Hold(bool on)
{
    fHolds = on;
    if (fServer)
        TakeConnections();
}

void TSingleInstance::TakeConnections()
{
    if (fHolds && fServer->hasPendingConnections())
        Q_EMIT OtherStartWaits();
    while (QLocalSocket* connection = fHolds ? nullptr : fServer->nextPendingConnection()) {
        connect(connection, &QLocalSocket::disconnected, connection, &QObject::deleteLater);
        connect(connection, &QLocalSocket::readyRead, this, [this, connection] { Receive(connection); });
        Receive(connection);
    }
}

void TSingleInstance::Receive(QLocalSocket* connection)
{
    QDataStream stream(connection);
    stream.startTransaction();
    QStringList arguments;
    stream >> arguments;
    if (!stream.commitTransaction()) {
        if (connection->bytesAvailable() > MaxMessage)
            connection->abort();
        return;
    }
    connection->write(&Taken, 1);
    connection->flush();
    if (connection->state() == QLocalSocket::ConnectedState) // else the other has lost patience and opens them itself
        Q_EMIT ArgumentsArrived(arguments);
}

void TSingleInstance::Release()
{
    delete fServer;
    fServer = nullptr;
    if (fLock >= 0)
        close(fLock);
    fLock = -1;
}
