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

#include <memory>
#include <mutex>

class QLocalServer;
class QLocalSocket;

struct TFileMove
{
    QString From;
    QString To; // a file or a whole folder
};
using TFileMoves = QList<TFileMove>; // in the order in which they were done

// Milliseconds that a program takes to write a file anew, before it gives it the name of the one before. What is older
// was another file all along.
inline constexpr qint64 SavingTime = 2000;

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
    // Before a command acts: whoever hears a moment late what other programs do to the listed files looks at once.
    void LookNow();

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

// The files that a command was given, while it asks about them or works on them. On any thread. One that another
// program renames within its folder is found there.
class TFollowedFiles
{
public:
    explicit TFollowedFiles(const QStringList& paths);
    ~TFollowedFiles();
    TFollowedFiles(const TFollowedFiles&) = delete;
    TFollowedFiles& operator=(const TFollowedFiles&) = delete;

    const QStringList& Given() const;
    QString Path(qsizetype index) const; // empty for a file that was gone, when another one has its name now
    QStringList Paths() const; // without those

private:
    struct TState;

    std::shared_ptr<TState> fState; // outlives this while it is being changed
    QMetaObject::Connection fConnection;
};
