// Copies, moves, links, trashes or deletes files and whole folders. Runs on a worker thread, without a window.
// A file appears under its name only when it is complete, and a source is only removed after that.
#pragma once

#include "controls/commands/FollowedFiles.h"
#include "controls/commands/MovedFiles.h"

#include <QByteArray>
#include <QStringList>

#include <atomic>
#include <functional>
#include <set>

struct stat;

class TFileTransfer
{
public:
    enum TKind : uint8_t { Copy, Move, Link, Trash, Delete };
    enum TAnswer : uint8_t { Skip, Replace, KeepBoth, Stop };

    TKind Kind = Copy;
    QStringList Sources;
    std::shared_ptr<const TFollowedFiles> Followed; // the same ones, since they were chosen; absent: since Run
    QString Folder; // that takes them

    std::function<TAnswer(const QString& existing)> OnConflict; // absent: KeepBoth
    std::function<void(const QString& path, int percent)> OnProgress;
    std::atomic<bool> Stopped = false;

    void Run();

    QStringList Errors; // sentences for the user
    QStringList Failed; // the sources they are about

private:
    bool Transfer(const QByteArray& from, QByteArray to);
    bool TransferChildren(const QByteArray& from, const QByteArray& to);
    void RemoveEmptied(const QByteArray& folder) const;
    bool Make(const QByteArray& from, const QByteArray& to, const struct stat& source, bool replace);
    bool MakeLink(const QByteArray& from, const QByteArray& to, const QByteArray& target, bool replace);
    QByteArray LinkTarget(const QByteArray& from, const QByteArray& to) const;
    using TLinks = std::vector<std::pair<QByteArray, QByteArray>>;
    TLinks LinksToChange(const QByteArray& from, const QByteArray& to) const;
    bool CopyFile(const QByteArray& from, const QByteArray& to, const struct stat& source, bool replace);
    bool CopyContent(int from, int to);
    void CopyFacts(const QByteArray& from, const struct stat& source, int to) const;
    bool Remove(const QString& path);
    bool Fail(const QByteArray& path, int error);
    void NoteMoved(const QByteArray& path);
    void TellMoved(const QByteArray& from, const QByteArray& to);
    qint64 Measure(const QByteArray& path);
    void Advance(const QByteArray& path, qint64 bytes);

    std::pair<QByteArray, QString> fSource, fTarget; // the folder without links, and as the user knows it
    TFileMoves fMoves; // without links on the way
    qint64 fTotal = 0;
    qint64 fDone = 0;
    std::set<std::pair<quint64, quint64>> fMoved; // device and inode of the files of a move, before and after it
};

// Moves a file without ever replacing another one. Answers 0 or the system's error.
int MoveWithoutReplacing(const QByteArray& from, const QByteArray& to);

// "photo (2).jpg", "photo (3).jpg" ...: one that doesn't exist.
QByteArray FreeName(const QByteArray& path);

// A number from `first` on whose name is free. Among n taken ones it asks for about log n.
int FreeNumber(int first, const std::function<bool(int number)>& isTaken);
