// Copies, moves, links, trashes or deletes files and whole folders. Runs on a worker thread, without a window.
// A file appears under its name only when it is complete, and a source is only removed after that.
#pragma once

#include "controls/commands/FollowedFiles.h"
#include "controls/commands/MovedFiles.h"
#include "platform/OpenFolder.h"

#include <QByteArray>
#include <QDeadlineTimer>
#include <QStringList>

#include <atomic>
#include <functional>
#include <map>
#include <memory>
#include <set>

struct stat;

class TFileTransfer
{
public:
    enum TKind : uint8_t { Copy, Move, Link, Trash, Delete };
    enum TAnswer : uint8_t { Skip, Replace, KeepBoth, Stop };

    TKind Kind = Copy;
    QStringList Sources;
    std::shared_ptr<const TFollowedFiles>
        Followed; // these and perhaps others, since they were chosen; absent: since Run
    QString Folder; // that takes them

    std::function<TAnswer(const QString& source, const QString& existing)> OnConflict; // absent: KeepBoth
    std::function<void(const QString& path, int percent)> OnProgress;
    std::atomic<bool> Stopped = false;

    void Run();

    QStringList Errors; // sentences for the user
    QList<TFile> Failed; // the sources they are about, where these are still there and weren't copied
    QStringList Left; // those whose turn didn't come or end before it was stopped

private:
    // A name in an open folder, and the path that errors tell.
    struct TPlace
    {
        const TOpenFolder& Folder;
        QByteArray Path;

        const char* Name() const { return Path.constData() + Path.lastIndexOf('/') + 1; }
        bool Read(struct stat& facts) const; // false: see errno
        void TakeFreeName();
        // Has `put` fill the place of the file that the user agreed to replace, if that is still as it was then, or a
        // free one. Answers 0 or the system's error.
        int Fill(const struct stat* replaced, const std::function<int(bool replace)>& put);
    };
    struct TNames
    {
        QByteArray Real; // without links
        QString Known; // to the user
    };
    using TNumber = std::pair<quint64, quint64>; // of a volume, and of a file on it
    using TLinks = std::vector<std::pair<QByteArray, QByteArray>>;
    struct TCopied;

    bool IsRemoval() const { return Kind == Trash || Kind == Delete; }
    bool OpenTarget();
    TPlace PlaceOf(const QString& source); // until the next call
    bool TakeTurn(const QString& source, TFile& now);
    TFile Find() const; // the source whose turn it is
    TFile FindAgain();
    bool Handle(const TFile& source);
    bool IsTakenOver(const TFile& source) const; // by a later command, or by another program
    // Whether the source is still what was chosen; asked right before something is done by its name, or of what is
    // open.
    bool IsMeant(const TPlace& from, int handle = -1) const;
    TFileId Chosen(const TPlace& place) const; // none: it lies in a chosen folder
    bool Miss(const QString& source); // says why it isn't there, unless somebody has thrown it out
    bool WhenFree(const TPlace& folder, const std::function<bool()>& move); // of others that move what lies in it
    bool WaitForOthers(const TPlace& place, int handle); // until it is this one's; false: it isn't
    bool Discard(const TPlace& place);
    bool Remove(const TPlace& place);
    static int RemoveFile(const TPlace& place, const TFileId& id); // 0 or the system's error
    bool Transfer(const TPlace& from, TPlace to);
    bool Make(const TPlace& from, TPlace& to, const struct stat& source, const struct stat* replaced);
    int Rename(const TPlace& from, TPlace& to, const struct stat& source, const struct stat* replaced);
    bool TransferChildren(const TPlace& from, const TPlace& to, const struct stat* newFolder);
    bool CopyFile(const TPlace& from, TPlace& to, const struct stat* replaced);
    bool CopyContent(int from, int to);
    void CopyFacts(int from, const struct stat& source, int to) const;
    static bool IsStill(const TPlace& from, const struct stat& copied, int input); // which is open, or -1
    void RemoveSoon(const TPlace& from, const TPlace& to, const struct stat& copied, int input = -1); // and closes it
    void RemoveCopied();
    bool TakeBack(const TCopied& copied);
    QByteArray LinkTarget(const TPlace& from, const QByteArray& to) const;
    void FindLinksToChange(const TPlace& from, const QByteArray& to, TLinks& links) const;
    bool Fail(const QByteArray& path, int error); // not where one is gone that was to go: nothing is left to do
    void TellStaying();
    void NoteOurs(const TPlace& place);
    // Answers what to tell the windows. `copied` is known where another file was made of it.
    TFileMove NoteMove(const TPlace& from, const TPlace& to, const TFileId& copied = {});
    qint64 Measure(const TPlace& place);
    void Advance(const QByteArray& path, qint64 bytes);

    struct
    {
        TNames Names;
        TOpenFolder Folder;
        TFileId Id;
    } fParent; // of the last source, since many lie in one

    // The target
    TOpenFolder fFolder;
    TNames fTarget;
    quint64 fVolume = 0;
    std::set<TNumber> fHolders; // the folders that it lies in

    // The sources
    const qint64 fChosen = TFollowedFiles::TClock::now().time_since_epoch() / std::chrono::nanoseconds(1);
    std::vector<TFile> fHomes; // the folders in which they were then
    QStringList fAgain; // those that were changed after they had been copied
    int fRound = 0;

    // The source whose turn it is
    TNames fSource;
    TFileId fId;
    qsizetype fTurn = 0; // its place among those that are followed
    TNumber fMade; // what it becomes, which may also lie in it
    bool fIsMissed = false; // it had another name by then
    bool fHears = true; // where those have gone that are missing; false: nobody told of the last one

    // What was copied to be moved
    std::vector<std::shared_ptr<const TCopied>> fCopied; // whose sources still have to go
    QDeadlineTimer fRemoval; // of these
    std::map<int, QByteArrayList> fStaying; // those that can't be removed, by the system's error

    // All
    std::set<TNumber> fOurs; // the files themselves, and what was made of them
    TFileMoves fMoves; // without links on the way
    qint64 fTotal = 0;
    qint64 fDone = 0;
};
