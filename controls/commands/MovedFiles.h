// What the suite renames and moves, told to every window of all its running programs, so that whoever shows, edits or
// lists a file follows it.
//
//     connect(&MovedFiles(), &TMovedFiles::Moved, this, [this](const TFileMoves& moves) {
//         SetPath(NewPath(fPath, moves));
//     });
#pragma once

#include <QHash>
#include <QList>
#include <QObject>
#include <QStringList>

#include <mutex>

class QLocalServer;
class QLocalSocket;

struct TFileMove
{
    QString From;
    QString To; // a file or a whole folder
};
using TFileMoves = QList<TFileMove>; // in the order in which they were done

[[nodiscard]] QString NewPath(QString path, const TFileMoves& moves); // the same when none concerns it

// For each path its new one; an empty text where the file was gone, and another one has its name now.
[[nodiscard]] QStringList NewPaths(const QStringList& paths, const TFileMoves& moves);

class TMovedFiles : public QObject
{
    Q_OBJECT
public:
    TMovedFiles();
    ~TMovedFiles() override;

    void Tell(const TFileMoves& moves); // as soon as they are done; from any thread

Q_SIGNALS:
    void Moved(const TFileMoves& moves); // on the window thread
    // Before a command acts: lists take in what the system has told of their folders.
    void CommandBegins();

private:
    void Listen();
    void Receive(QLocalSocket* connection);
    void TellNow();
    void TellOthers(const TFileMoves& moves);
    QLocalSocket& ConnectTo(const QString& socket);

    std::mutex fLock;
    TFileMoves fUntold;
    QLocalServer* fServer = nullptr;
    QHash<QString, QLocalSocket*> fOthers; // one connection for each, which keeps the order
};

TMovedFiles& MovedFiles(); // of the program
