// What is renamed and moved, told to every window, so that whoever shows, edits or lists a file follows it. The suite
// tells all its running programs what it does; of others each program hears in the folders that it watches.
//
//     connect(&MovedFiles(), &TMovedFiles::Moved, this, [this](const TFileMoves& moves) {
//         SetPath(NewPath(fPath, moves));
//     });
#pragma once

#include "controls/files/disk/WatchedFolders.h"

#include <QDeadlineTimer>
#include <QHash>
#include <QList>
#include <QObject>
#include <QStringList>

#include <memory>
#include <mutex>
#include <vector>

class QLocalServer;
class QLocalSocket;

[[nodiscard]] QString NewPath(QString path, const TFileMoves& moves); // the same when none concerns it

// For each path its new one; an empty text where the file was gone, and another one has its name now.
[[nodiscard]] QStringList NewPaths(const QStringList& paths, const TFileMoves& moves);

// Finds the moves that concern a path without going through all.
class TMoveIndex
{
public:
    explicit TMoveIndex(qint64 since = 1) // files that were written before are no new versions of others
        : fSince(since)
    { }

    void Add(const TFileMoves& moves);
    // All the names that a file has had, the last one now; that is empty when another file has taken it.
    QStringList NamesOf(QString path) const;

private:
    using TPlaces = QHash<QString, std::vector<int>>;

    int First(const TPlaces& places, const QString& path, int from) const;

    qint64 fSince;
    TFileMoves fMoves;
    TPlaces fFrom, fTo;
};

class TMovedFiles : public QObject
{
    Q_OBJECT
    friend TMovedFiles& MovedFiles();

public:
    TMovedFiles();
    ~TMovedFiles() override;

    void Tell(const TFileMoves& moves); // as soon as they are done; from any thread
    void BeginCommand(); // before it looks at what is chosen: all windows catch up with the disk

    // For whoever can't wait for the signal, on any thread: what is moved from now on, also to where a name is held
    // from a folder that isn't watched. It ends with the last pointer to it.
    std::shared_ptr<TFileMoves> Record();
    TFileMoves Read(TFileMoves& record); // up to now, since the last time
    TMoveIndex SinceCommand(); // what has been moved since lists were last asked to catch up

Q_SIGNALS:
    void Moved(const TFileMoves& moves); // on the window thread
    void CommandBegins(); // lists take in what the system has told of their folders

private:
    void Listen();
    void Receive(QLocalSocket* connection);
    void HearFromSystem(const TFileMoves& moves);
    TFileMoves Unheard(const TFileMoves& moves);
    void Add(const TFileMoves& moves, const TFileMoves& forOthers);
    void TellNow();
    void TellOthers(const TFileMoves& moves);
    QLocalSocket& ConnectTo(const QString& socket);

    std::mutex fLock;
    TFileMoves fUntold, fUntoldToOthers;
    std::vector<std::weak_ptr<TFileMoves>> fRecords;
    std::shared_ptr<TFileMoves> fSinceCommand;
    qint64 fCommandBegan = 0;
    // From the system, which knows the suite's own moves before the suite tells them. How often, and what was before.
    using THeard = QHash<std::pair<QString, QString>, int>;
    THeard fHeard, fHeardBefore;
    QDeadlineTimer fForget;
    QLocalServer* fServer = nullptr;
    QHash<QString, QLocalSocket*> fOthers; // one connection for each, which keeps the order
};

TMovedFiles& MovedFiles(); // of the program
