// Copies, moves, links, trashes or deletes files and whole folders. Runs on a worker thread, without a window.
// Each chosen one is taken once, when its turn comes. One that isn't there any more, or has been moved elsewhere
// meanwhile without its folder, is left alone and named. A file appears under its name only when it is complete, and an
// original goes only when its copy is safe and it is unchanged.
#pragma once

#include "controls/commands/FollowedFiles.h"
#include "controls/files/transfer/FilesToCome.h"
#include "controls/files/transfer/LeavingFiles.h"
#include "platform/OpenFolder.h"

#include <QDeadlineTimer>
#include <QHash>
#include <QMap>
#include <QSet>
#include <QStringList>

#include <atomic>
#include <functional>
#include <memory>
#include <set>
#include <vector>

enum TFactsKept : uint8_t;

class TFileTransfer
{
public:
    enum TKind : uint8_t { Copy, Move, Link, Trash, Delete };
    // ReplaceOld: keeps both where the name was free when this began, and somebody else has taken it since.
    enum TAnswer : uint8_t { Skip, Replace, ReplaceOld, KeepBoth, Stop };

    using TFiles = std::shared_ptr<const TFollowedFiles>; // since they were chosen: it may take long until their turn
    using TFacts = QHash<QByteArray, struct stat>; // by path, also of all that is in folders

    TKind Kind = Copy;
    bool IsRemoval() const { return Kind == Trash || Kind == Delete; }
    TFiles Sources, Target; // the latter is the one folder that takes them
    // What was there when somebody was asked about it, or when the trash refused it: by its name then, in its folder as
    // that was called when it was chosen. Only this is deleted, while it is still so, and wherever that folder is.
    TFacts Noted;

    std::function<TAnswer(const QString& source, const QString& existing)> OnConflict; // absent: KeepBoth
    std::function<void(const QString& path, int percent)> OnProgress;
    std::function<void(const QString& path)> OnDeleted; // a file, for good
    std::atomic<bool> Stopped = false;

    void Announce(); // before it waits for its turn, and with it the files that it is to copy or move
    void NoteSources(); // as Noted, when somebody is asked
    void Run();

    QStringList Errors; // sentences for the user
    QMap<QString, TFile> Failed; // the sources that failed, and are still where they were, by their given names
    QStringList Left; // those whose turn didn't come or end before it was stopped
    QStringList Films; // that stayed where all pictures were taken: "a.mov, b.mov and 7 more in "Card""

private:
    struct TNames
    {
        QByteArray Real; // without links
        QString Known; // to the user
    };

    struct TSource
    {
        qsizetype Number; // among all
        QString Folder; // that it is to be in when its turn comes, as it was called after fMoves
    };

    void HearMoves();
    TFactsKept Kept() const;
    bool TakesFiles() const { return Kind == Copy || Kind == Move; }
    bool OpenTarget();
    std::vector<TSource> FindSources();
    TFile Find(qsizetype number); // also in the trash; without an identity when it is missing
    TPlace PlaceOf(const TFile& source); // until the next call
    void Take(const TSource& source);
    QString NowOf(const QString& folder) const; // its name, from the one that it had after fMoves
    // Whether it was moved alone, or to another volume, where it may be the only copy. A copy doesn't mind.
    bool HasLeft(const TSource& source, const TFile& now) const;
    bool IsInTrash(const TFile& missing);
    void TellMissing(qsizetype number);
    void TellFilms(const std::vector<TSource>& sources);
    QStringList FilmsLeft(const QString& folder, const QSet<QString>& taken) const;

    // These answer whether nothing is left to do.
    bool Handle(const TPlace& from, const QByteArray& noted);
    bool Discard(const TPlace& place, const QByteArray& noted);
    bool Remove(const TPlace& place, const QByteArray& noted);
    void Note(const TPlace& place, const QByteArray& path);
    bool Transfer(const TPlace& from, TPlace to);
    bool TakeFromElsewhere(const TPlace& from, int error, const std::function<bool(const TPlace& from)>& take);
    bool Make(const TPlace& from, TPlace& to, const struct stat& source, const struct stat* replaced);
    bool TransferChildren(const TPlace& from, const TPlace& to, const struct stat* newFolder);
    bool CopyFile(const TPlace& from, TPlace& to, const struct stat& known, const struct stat* replaced);
    bool Fail(const QByteArray& path, int error);
    bool FailToMake(const TPlace& to, int error);

    void NoteOldNames(const TOpenFolder& folder, const QByteArray& path, bool withFolders);
    int Rename(const TPlace& from, TPlace& to, const struct stat& source, const struct stat* replaced);
    QByteArray TextOfLink(const TPlace& link);
    void NoteOurs(const TPlace& place);
    QString KnownPath(const TPlace& from) const;
    // Answers what to tell the windows. `copied` is known where another file was made of it.
    TFileMove NoteMove(const TPlace& from, const TPlace& to, const TFileId& copied = {});
    qint64 Measure(const TPlace& place);
    void Advance(const QByteArray& path, qint64 bytes);

    struct
    {
        TNames Names;
        TOpenFolder Folder;
        bool IsReadOnly = false; // as a disc, on which everything stays
    } fParent; // of the last source, since many lie in one

    // The target
    TOpenFolder fFolder;
    TNames fTarget;
    quint64 fVolume = 0;
    bool fIsOfGroup = false; // which may write there
    std::set<TFileNumber> fHolders; // the folders that it lies in
    QSet<QString> fOldNames; // the paths that were there when this began

    // The sources
    qint64 fMoves = 0; // done before somebody chose what to delete, or before this copies or moves
    qint64 fMovesBeforeList = 0; // the same of the folder whose turn it is, or of a single file
    TNames fNames; // of the one whose turn it is
    std::set<TFileNumber> fOurs; // the files themselves, and what was made of them
    bool fHasSkipped = false; // as the user wants it
    TLeavingFiles fLeaving;
    TFilesToCome fToCome;

    QDeadlineTimer fPause; // between what a deletion tells of its progress
    qint64 fTotal = 0;
    qint64 fDone = 0;
};
