#include "suite/application/SingleInstance.h"

#include "controls/commands/InnerLoop.h"
#include "controls/commands/Occasion.h"
#include "platform/SettingsFolders.h"
#include "suite/application/Activation.h"

#include <QCryptographicHash>
#include <QDataStream>
#include <QDeadlineTimer>
#include <QLocalServer>
#include <QLocalSocket>
#include <QStandardPaths>
#include <QThread>

#include <fcntl.h>
#include <sys/file.h>
#include <sys/socket.h>
#include <unistd.h>

namespace {

constexpr int PatienceWithFirst = 20000; // milliseconds; it may be busy with a large picture
constexpr int RetryAfter = 20, SignOfLife = 1000;
constexpr qint64 MaxMessage = 1 << 20;
constexpr char Taken = '\x06', Wait = '\x05';

QByteArrayList EnvironmentOf(const QString& process)
{
    QFile file("/proc/" + process + "/environ");
    return file.open(QIODevice::ReadOnly) ? file.readAll().split('\0') : QByteArrayList();
}

QString ProcessBehind(const QLocalSocket& socket)
{
    ucred process = {};
    socklen_t size = sizeof process;
    getsockopt(int(socket.socketDescriptor()), SOL_SOCKET, SO_PEERCRED, &process, &size);
    return QString::number(process.pid);
}

// The names of its screen and of the login.
QSet<QByteArray> PlaceOf(const QByteArrayList& environment)
{
    constexpr QByteArrayView Display = "DISPLAY=";
    QSet<QByteArray> place;
    for (const QByteArray& entry : environment) {
        const qsizetype colon = entry.lastIndexOf(':');
        if (entry.startsWith(Display) && colon >= 0) // "host:10.0" is a screen of that computer, whatever its number
            place += colon > Display.size() ? entry.first(colon) : entry.split('.').front();
        for (const char* name : { "WAYLAND_DISPLAY=", "XDG_SESSION_ID=", "SESSION_MANAGER=" })
            if (entry.startsWith(name))
                place += entry;
    }
    return place;
}

// True when the first instance has taken the arguments.
bool HandOver(QLocalSocket& first, const QString& socket, const QStringList& arguments, QDeadlineTimer& patience)
{
    first.connectToServer(socket);
    if (!first.waitForConnected(1000))
        return false;
    QByteArray message;
    QDataStream stream(&message, QIODevice::WriteOnly);
    stream << arguments << qgetenv(ActivationToken);
    first.write(message);
    for (char answer = Wait; answer != Taken; first.getChar(&answer)) {
        if (first.bytesAvailable() == 0 && !first.waitForReadyRead(int(patience.remainingTime())))
            return false;
        patience.setRemainingTime(PatienceWithFirst);
    }
    return true;
}

void TakeToken(const QByteArray& token)
{
    if (!token.isEmpty())
        qputenv(ActivationToken, token);
}

} // namespace

TSingleInstance::TSingleInstance(const QString& name, QObject* parent)
    : QObject(parent)
{
    fNext.setSingleShot(true);
    fNext.callOnTimeout(this, &TSingleInstance::HandOn);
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
bool TSingleInstance::IsFirst()
{
    if (fLock >= 0)
        return true;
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
    QDeadlineTimer patience(PatienceWithFirst);
    while (!IsFirst()) {
        if (patience.hasExpired())
            return true; // it hangs: better two windows than none
        if (QLocalSocket first; HandOver(first, fFile, arguments, patience)) {
            fIsOnOtherScreen = AreOnOtherScreens(EnvironmentOf("self"), EnvironmentOf(ProcessBehind(first)));
            return false;
        }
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

bool TSingleInstance::Holds() const
{
    return fHolds || TAskingClose::IsOpen();
}

void TSingleInstance::TakeConnections()
{
    while (QLocalSocket* connection = fServer->nextPendingConnection()) {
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
    QByteArray token;
    stream >> arguments >> token;
    if (!stream.commitTransaction()) {
        if (connection->bytesAvailable() > MaxMessage)
            connection->abort();
        return;
    }
    fStarts.push_back({ connection, arguments, token });
    fNext.start(0);
    if (!Holds())
        return;
    TakeToken(token); // for the question that is open
    Q_EMIT OtherStartWaits();
}

// Not within the socket's event: whoever opens the files may have a question.
void TSingleInstance::HandOn()
{
    std::erase_if(fStarts, [](const TStart& start) { // those that have lost patience open their files themselves
        return !start.Connection || start.Connection->state() != QLocalSocket::ConnectedState;
    });
    if (fStarts.empty())
        return;
    if (Holds()) {
        for (const TStart& start : fStarts)
            start.Connection->write(&Wait, 1);
        return fNext.start(SignOfLife);
    }
    const TStart next = fStarts.front();
    fStarts.erase(fStarts.begin());
    fNext.start(0);
    next.Connection->write(&Taken, 1);
    next.Connection->flush();
    TakeToken(next.Token);
    const TOccasion news(TOccasion::News); // somebody may be working here
    Q_EMIT ArgumentsArrived(next.Arguments);
}

void TSingleInstance::Release()
{
    delete fServer;
    fServer = nullptr;
    if (fLock >= 0)
        close(fLock);
    fLock = -1;
}

// Programs of one login have one name in common at least, also those in a desktop within the desktop, and those that
// take Wayland's for an X server.
bool AreOnOtherScreens(const QByteArrayList& environment, const QByteArrayList& other)
{
    const QSet<QByteArray> here = PlaceOf(environment), there = PlaceOf(other);
    return !here.isEmpty() && !there.isEmpty() && !here.intersects(there);
}
