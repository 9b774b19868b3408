// One running instance of a program for each settings folder. A second start hands its arguments to the first and ends.
#pragma once

#include <QLocalSocket>
#include <QObject>
#include <QPointer>
#include <QStringList>
#include <QTimer>

class QLocalServer;

class TSingleInstance : public QObject
{
    Q_OBJECT
public:
    explicit TSingleInstance(const QString& name, QObject* parent = nullptr);
    ~TSingleInstance() override;

    // False: another instance has taken the arguments, and this one must end. An instance that has crashed or is
    // ending takes nothing; then this one becomes the first.
    bool CheckPreviousInstance(const QStringList& arguments);
    bool IsOnOtherScreen() const { return fIsOnOtherScreen; } // the one that has taken them
    bool IsFirst(); // and stays it; others aren't listened to
    // Nothing is taken from other starts: they wait, and become the first when this program ends.
    void Hold(bool on) { fHolds = on; }
    void Release(); // from now on, another start is a first one

Q_SIGNALS:
    void ArgumentsArrived(const QStringList& arguments);
    void OtherStartWaits(); // since this one holds

private:
    void Listen();
    bool Holds() const;
    void TakeConnections();
    void Receive(QLocalSocket* connection);
    void HandOn();

    struct TStart
    {
        QPointer<QLocalSocket> Connection;
        QStringList Arguments;
        QByteArray Token;
    };

    QString fFile; // of the lock; the socket stands beside it
    int fLock = -1;
    bool fHolds = false;
    bool fIsOnOtherScreen = false;
    std::vector<TStart> fStarts; // that wait for an answer
    QTimer fNext;
    QLocalServer* fServer = nullptr;
};

// By the environments of two processes, for somebody who may be logged in twice. In doubt it is the same.
bool AreOnOtherScreens(const QByteArrayList& environment, const QByteArrayList& other);
