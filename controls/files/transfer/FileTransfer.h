// Copies, moves, links, trashes or deletes files and whole folders. Runs on a worker thread, without a window.
// A file appears under its name only when it is complete, and a source is only removed after that.
#pragma once

#include "controls/commands/FollowedFiles.h"
#include "controls/files/transfer/LeavingFiles.h"
#include "controls/files/transfer/LinkTexts.h"
#include "platform/OpenFolder.h"

#include <QStringList>

#include <atomic>
#include <functional>
#include <map>
#include <memory>
#include <set>
#include <vector>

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
    std::shared_ptr<const TFollowedFiles> Target; // this one, likewise; absent: whatever has the name

    std::function<TAnswer(const QString& source, const QString& existing)> OnConflict; // absent: KeepBoth
    std::function<void(const QString& path, int percent)> OnProgress;
    std::atomic<bool> Stopped = false;

    void Run();

    QStringList Errors; // sentences for the user
    QList<TFile> Failed; // the sources they are about, where these are still there and weren't copied
    QStringList Left; // those whose turn didn't come or end before it was stopped

private:
    struct TNames
    {
        QByteArray Real; // without links
        QString Known; // to the user
    };

    // A chosen file or folder, and what has become of it. Its turn comes again where somebody has renamed or changed it
    // in the moment when it was taken.
    struct TSource
    {
        QString Given;
        qsizetype Number = 0; // among those that are followed
        TFile Home = {}; // the folder in which it was when this was started
        TFile Now = {}; // where its last turn has found it
        QStringList Errors = {}; // of that turn
        bool IsDone = false; // likewise
        bool IsAgain = true;
        int Leaving = 0; // how much of it was copied and still has to go
        QByteArray NewName = {}; // of the new folder that it becomes
        std::map<TFileNumber, struct stat> Made = {}; // this one and those in it, with what their originals were like
    };

    bool IsRemoval() const { return Kind == Trash || Kind == Delete; }
    bool OpenTarget();
    void FindSources();
    TPlace PlaceOf(const TFile& source); // until the next call
    void TakeTurn(TSource& source);
    TFile Find() const; // the source whose turn it is; none: it is missing
    void TellMissing();
    bool Handle();
    bool IsTakenOver() const; // by a later command, or by another program
    void EndTurn(TSource& source);
    void TellResults();

    // These answer whether nothing is left to do.
    bool WhenFree(const TPlace& folder, const std::function<bool()>& move); // of others that move what lies in it
    bool WaitForOthers(const TPlace& place, int handle); // until it is this one's; false: it isn't
    bool Discard(const TPlace& place);
    bool Remove(const TPlace& place);
    bool Transfer(const TPlace& from, TPlace to);
    bool Make(const TPlace& from, TPlace& to, const struct stat& source, const struct stat* replaced);
    bool TransferChildren(const TPlace& from, const TPlace& to, const struct stat* newFolder);
    bool CopyFile(const TPlace& from, TPlace& to, const struct stat* replaced);
    bool Fail(const QByteArray& path, int error);
    bool Miss(const TPlace& from, int error); // where the source may be gone, or another file have its name

    int Rename(const TPlace& from, TPlace& to, const struct stat& source, const struct stat* replaced);
    void Leave(const TPlace& from, const TPlace& to, const struct stat& copied, int input = -1); // and closes it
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
    std::set<TFileNumber> fHolders; // the folders that it lies in

    // The sources
    const qint64 fChosen = TFollowedFiles::TClock::now().time_since_epoch() / std::chrono::nanoseconds(1);
    std::vector<TSource> fSources;
    TSource* fTurn = nullptr; // whose it is
    TNames fNames; // of that
    int fRound = 0;
    QDeadlineTimer fPatience; // with those that are missing in this round
    std::set<TFileNumber> fOurs; // the files themselves, and what was made of them
    std::set<TFileNumber> fSkipped; // as the user wants it
    TLeavingFiles fLeaving;
    TLinkTexts fLinks;

    qint64 fTotal = 0;
    qint64 fDone = 0;
};
