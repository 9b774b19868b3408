// One running instance of a program for each user. A second start hands its arguments to the first and ends.
#pragma once

#include <QObject>
#include <QStringList>

class QLocalServer;
class QLocalSocket;

class TSingleInstance : public QObject
{
    Q_OBJECT
public:
    explicit TSingleInstance(const QString& name, QObject* parent = nullptr);
    ~TSingleInstance() override;

    // False: another instance has taken the arguments, and this one must end. An instance that has crashed or is
    // ending takes nothing; then this one becomes the first.
    bool CheckPreviousInstance(const QStringList& arguments);
    void Release(); // from now on, another start is a first one

Q_SIGNALS:
    void ArgumentsArrived(const QStringList& arguments);

private:
    bool Lock();
    void Listen();
    void Receive(QLocalSocket* connection);

    QString fFile; // of the lock; the socket stands beside it
    int fLock = -1;
    QLocalServer* fServer = nullptr;
};
