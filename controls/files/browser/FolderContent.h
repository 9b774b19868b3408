// What lies in a folder, or which of some given files are there, in step with the disk. It holds no entries: whoever
// lists them does, and is told what has changed.
#pragma once

#include "controls/files/disk/FolderReader.h"
#include "controls/files/disk/FolderWatch.h"

#include <QElapsedTimer>

class TFolderLister
{
public:
    virtual ~TFolderLister() = default;

    virtual int Count() const = 0;
    virtual TFileEntries Known(const QByteArrayList& names) const = 0; // without names: all
    virtual void Found(TFileEntries&& files) = 0; // by the first reading, in bundles
    virtual void Apply(TFileChanges&& changes) = 0; // since then
    virtual void NoteReplaced(const QStringList& paths) = 0; // see TFileEntry::IsReplaced
    virtual void HasBeenRead(bool structureChanged) = 0;
    virtual void FolderIsGone() = 0;
    virtual void FolderHasMoved(const QString& to) = 0; // which calls FollowTo
};

class TFolderContent : public QObject
{
    Q_OBJECT
public:
    static constexpr int ManyFiles = 5000; // to read again at once

    explicit TFolderContent(TFolderLister& listing);

    TFolderRequest Request; // say what follows from a change: Start, Refresh or Change
    void Start(); // with nothing known
    void Refresh(); // reads again
    void Recheck(const TFileEntries& files); // that may have gone or come back: of very many files only these
    void Change(); // the same at once, in place of the reading under way
    void FollowTo(const QString& folder); // the same one under its new name: what is known stays
    void LookSoon(); // another file has a name that is listed
    void CatchUp(); // with what the system has told up to now
    // Before a file is shown. False on a network drive where another one has its name by now: the folder is read again.
    bool IsUpToDate(const TFile& file);
    bool Finish(int milliseconds) { return fReader.Finish(milliseconds); } // waits for the rest
    void Stop() { fReader.Stop(); }
    void WatchAlso(const QString& folder) { fWatch.WatchAlso(folder); } // an open one in it

    bool IsReading() const { return fReader.Reading(); }
    bool IsRereading() const { return fRereading; }
    void ReadAgain() { fReadAgain = true; } // after this reading, which something known is newer than
    TFolderState State() const { return fState; }
    qint64 FilesSize() const { return Request.NonFolders ? fFilesSize : -1; }
    int ObjectCount() const { return fObjectCount; }

private:
    void WatchFolder();
    void Follow(const TFileMoves& moves);
    void LoseFolder();
    void Take(TFolderBatch&& batch);
    void Reread(const QByteArrayList& names, const QByteArray& lookedAt = {});
    bool IsEnough(const TFileChanges& changes) const;
    void FolderChanged(const QByteArrayList& names);
    void LookForFolder();
    void LookForOthers();
    void LookAt(const QString& path);

    TFolderLister& fListing;
    TFolderReader fReader;
    TFolderWatch fWatch;
    TFolderState fState = fsReady;
    bool fRereading = false;
    bool fReadAgain = false;
    bool fIsDoubtful = false; // other files have the names that are listed
    QString fDoubted; // one of these
    bool fReadsAll = true; // not only some names
    QByteArray fLookedAt; // for whose sake these are read; none: they have changed
    QElapsedTimer fRead; // since all was read
    bool fCommandLooks = false; // at what nobody has seen
    qint64 fFilesSize = 0;
    int fObjectCount = 0;
    qint64 fMoves = 0; // that were done before the folder was asked for
    bool fIsAstray = false; // the folder has moved, and where to is told in a moment
    QSet<QByteArray> fChangedNames; // since the last reading began
    QTimer fReadAllSoon, fLookSoon;
    TBackgroundWork fLooking;
};
