// What is renamed and moved, told to every window, so that whoever shows, edits or lists a file follows it. The suite
// tells all its running programs what it does; of others each program hears in the folders that it watches.
//
//     connect(&MovedFiles(), &TMovedFiles::Moved, this, [this](const TFileMoves& moves) {
//         SetPath(NewPath(fPath, moves));
//     });
#pragma once

#include "controls/files/disk/WatchedFolders.h"

#include <QHash>
#include <QList>
#include <QObject>
#include <QStringList>

#include <atomic>
#include <mutex>

class QLocalServer;
class QLocalSocket;

[[nodiscard]] QString NewPath(QString path, const TFileMoves& moves); // the same when none concerns it

[[nodiscard]] TFile NewFile(TFile file, const TFileMoves& moves); // also on another volume

// The same for all; an empty path where the file is gone, and another one has its name now.
[[nodiscard]] QStringList NewPaths(const QStringList& paths, const TFileMoves& moves);
[[nodiscard]] QList<TFile> NewFiles(QList<TFile> files, const TFileMoves& moves);

class TMovedFiles : public QObject
{
    Q_OBJECT
    friend TMovedFiles& MovedFiles();

public:
    TMovedFiles();
    ~TMovedFiles() override;

    void Tell(const TFileMoves& moves); // as soon as they are done; from any thread
    void BeginCommand(); // before it looks at what is chosen: all windows catch up with the disk
    bool CommandIsBeginning() const { return fCommandBegins; }

    // For whoever can't wait for the signal, on any thread: what has been moved since there were so many moves.
    qint64 Count();
    qint64 CountTold(); // of these, with those that the signal is telling
    TFileMoves Since(qint64 count);
    TFileMoves HeardSince(qint64 count); // the same without asking the system, which takes longer than to delete a file

Q_SIGNALS:
    void Moved(const TFileMoves& moves); // on the window thread
    void MovedHere(const TFileMoves& moves); // the same, but only what this program does itself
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
    TFileMoves fMoves, fUntoldToOthers;
    qint64 fForgotten = 0, fTold = 0; // how many there were before fMoves, and how many the windows know
    QHash<std::pair<QString, QString>, int> fHeard; // from the system, before the suite tells the same; how often
    bool fCommandBegins = false;
    std::atomic<bool> fIsTelling = false;
    QLocalServer* fServer = nullptr;
    QHash<QString, QLocalSocket*> fOthers; // one connection for each, which keeps the order
};

TMovedFiles& MovedFiles(); // of the program
