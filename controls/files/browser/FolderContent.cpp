#include "controls/files/browser/FolderContent.h"

#include "controls/commands/MovedFiles.h"
#include "imaging/io/metadata/SeenPictures.h"
#include "platform/BriefWork.h"
#include "platform/Volumes.h"

#include <QDeadlineTimer>
#include <QGuiApplication>

#include <cerrno>
#include <sys/stat.h>

namespace {

constexpr int WaitForSmallFolder = 25; // milliseconds in which most folders are read; spares a flash of emptiness
constexpr int LookAgainAfter = 1000; // milliseconds, for a folder that has gone
constexpr int OutdatedAfter =
    5000; // milliseconds, where nobody tells of others: a command that comes later looks first
constexpr int ReadAllAfter = 2000; // milliseconds without a further change of single files

QByteArray NameOnDisk(const TFileEntry& file)
{
    return file.ForeignName.isEmpty() ? QFile::encodeName(file.Name) : file.ForeignName;
}

// A folder isn't read in one moment. What has happened to a file since it was read decides the next reading.
void LeaveOut(TFileChanges& changes, const QSet<QByteArray>& names)
{
    const auto isMeant = [&names](const TFileEntryPointer& file) { return names.contains(NameOnDisk(*file)); };
    std::erase_if(changes.Gone, isMeant);
    std::erase_if(changes.Added, isMeant);
    std::erase_if(changes.Unseen, isMeant);
    std::erase_if(changes.Changed,
        [&](const TFileChanges::TChange& change) { return isMeant(change.Was) || isMeant(change.Now); });
}

} // namespace

TFolderContent::TFolderContent(TFolderLister& listing)
    : fListing(listing)
{
    fReader.OnBatch = [this](TFolderBatch&& batch) { Take(std::move(batch)); };
    connect(&fWatch, &TFolderWatch::Changed, this, &TFolderContent::FolderChanged);
    connect(&fWatch, &TFolderWatch::Replaced, this, [this](const QStringList& paths) { fListing.NoteReplaced(paths); });
    connect(&fWatch, &TFolderWatch::Gone, this, &TFolderContent::LoseFolder);
    connect(&MovedFiles(), &TMovedFiles::Moved, this, &TFolderContent::Follow);
    fLookSoon.setSingleShot(true);
    fLookSoon.setInterval(LookAgainAfter);
    connect(&fLookSoon, &QTimer::timeout, this, &TFolderContent::LookForFolder);
    fReadAllSoon.setSingleShot(true);
    fReadAllSoon.setInterval(ReadAllAfter);
    connect(&fReadAllSoon, &QTimer::timeout, this, &TFolderContent::Refresh);
    connect(qGuiApp, &QGuiApplication::applicationStateChanged, this, [this](Qt::ApplicationState state) {
        if (state == Qt::ApplicationActive)
            LookForOthers();
    });
}

void TFolderContent::Start()
{
    fReader.Stop();
    fReadAllSoon.stop();
    fLookSoon.stop();
    fLooking.Abandon();
    fFilesSize = fObjectCount = 0;
    fRereading = fReadAgain = false;
    fReadsAll = true;
    fChangedNames.clear();

    // Watched first, so that nothing that happens while reading is missed.
    WatchFolder();
    fState = Request.Folder.isEmpty() ? fsReady : fsReading;
    if (Request.Folder.isEmpty()) {
        fListing.HasBeenRead(false);
        return;
    }
    fReader.Start(Request);
    fReader.Finish(WaitForSmallFolder);
}

void TFolderContent::WatchFolder()
{
    fIsAstray = false;
    fMoves = MovedFiles().Count();
    fWatch.Watch(Request.Folder);
    Request.Id = fWatch.Id();
}

void TFolderContent::FollowTo(const QString& folder)
{
    fIsAstray = false;
    fReader.Stop();
    Request.Folder = folder;
    fWatch.Follow(folder);
    Refresh();
}

// All windows hear of each move once, and in step: only so a name means the same folder to each of them.
void TFolderContent::Follow(const TFileMoves& moves)
{
    const qint64 count = std::clamp<qint64>(MovedFiles().CountTold() - fMoves, 0, moves.size());
    if (const QString now = NewPath(Request.Folder, moves.last(count)); now != Request.Folder)
        fListing.FolderHasMoved(now);
    else if (fIsAstray)
        LoseFolder();
}

// Its name leads nowhere, or to another folder.
void TFolderContent::LoseFolder()
{
    fReader.Stop();
    fRereading = false;
    const TFileMoves untold = MovedFiles().Since(std::max(fMoves, MovedFiles().CountTold()));
    fIsAstray = NewPath(Request.Folder, untold) != Request.Folder;
    if (fIsAstray)
        return;
    if (fWatch.IsThere()) // it has come back
        return FollowTo(Request.Folder);
    fWatch.Watch({});
    fState = fsMissing;
    fListing.FolderIsGone();
    fLookSoon.start();
}

void TFolderContent::Refresh()
{
    if (fReader.Reading())
        fReadAgain = true;
    else
        Reread({});
}

void TFolderContent::Recheck(const TFileEntries& files)
{
    QByteArrayList names;
    for (const TFileEntryPointer& file : files)
        names += NameOnDisk(*file);
    if (!names.isEmpty()) // else it would be all
        FolderChanged(names);
}

void TFolderContent::Change()
{
    fReader.Stop();
    Refresh();
    fReader.Finish(WaitForSmallFolder);
}

// It may be made again, or come back with its volume. What is listed still may have gone for good.
void TFolderContent::LookForFolder()
{
    const auto look = [folder = QFile::encodeName(Request.Folder), isListed = fState == fsFailed](TWorker&) {
        struct stat facts;
        return stat(folder.constData(), &facts) == 0 ? S_ISDIR(facts.st_mode) : isListed && errno == ENOENT;
    };
    fLooking.Start(look, [this](bool isKnown) { isKnown ? Refresh() : fLookSoon.start(); });
}

void TFolderContent::FolderChanged(const QByteArrayList& names)
{
    fChangedNames += QSet<QByteArray>(names.begin(), names.end());
    const bool isSmall = fWatch.HearsOthers() && fListing.Count() < ManyFiles;
    if (names.isEmpty() || isSmall || !Request.Expanded.isEmpty() || fState == fsFailed) {
        Refresh();
        return;
    }
    fReadAllSoon.start(); // for the sum of all sizes, and what others do
    if (!fReader.Reading())
        Reread(std::exchange(fChangedNames, {}).values());
}

// Who has worked there on another computer, where nobody tells.
void TFolderContent::LookForOthers()
{
    if (fWatch.HearsOthers() || (fReader.Reading() && fReadsAll))
        return;
    if (fListing.Count() < ManyFiles)
        Reread({});
    else
        fReadAllSoon.start();
}

void TFolderContent::LookSoon()
{
    if (fWatch.HearsOthers())
        return;
    fIsDoubtful = true;
    fReadAllSoon.start();
}

bool TFolderContent::IsUpToDate(const TFile& file)
{
    const auto isThere = [&] { // which may read the photo
        return RunBriefly(
            *this, [file] { return IEIsStillThere(file); }, [](bool) {})
            .value_or(false);
    };
    const bool isListed = fWatch.HearsOthers() || !file.Id.Exists() || !VolumeAnswers(file.Path) || isThere();
    const QString before = std::exchange(fDoubted, isListed ? QString() : file.Path);
    if (isListed || (before == file.Path && !fReader.Reading())) // the latter is written to all the time
        return true;
    if (before != file.Path || !fRereading)
        LookAt(file.Path);
    return false;
}

// Somebody waits for it: the others are asked behind it. Where files were renumbered, its neighbours tell.
void TFolderContent::LookAt(const QString& path)
{
    LookSoon();
    const TFileEntries files = fListing.Known({});
    const auto isMeant = [&path](const TFileEntryPointer& file) { return file->Path() == path; };
    const auto file = std::ranges::find_if(files, isMeant);
    if (file == files.end() || (fReader.Reading() && !fRereading))
        return Refresh();
    QByteArrayList names;
    for (auto one = file - (file != files.begin()); one != files.end() && one <= file + 1; ++one)
        names += NameOnDisk(**one);
    Reread(names, NameOnDisk(**file));
}

// On a network drive, where nobody tells of others, some files tell it only as long as all are still themselves. The
// one that was looked at may also have been saved anew.
bool TFolderContent::IsEnough(const TFileChanges& changes) const
{
    const auto isListed = [this](const TFileId& id) {
        return std::ranges::any_of(
            fListing.Known({}), [&id](const TFileEntryPointer& file) { return IEIsSameFile(file->Id, id); });
    };
    const auto isKnown = [&](const TFileChanges::TChange& change) {
        return IEIsSameFile(change.Was->Id, change.Now->Id)
            || (NameOnDisk(*change.Now) == fLookedAt && !isListed(change.Now->Id));
    };
    return fReadsAll || fWatch.HearsOthers() || (changes.Gone.empty() && std::ranges::all_of(changes.Changed, isKnown));
}

void TFolderContent::CatchUp()
{
    constexpr int PatienceWithOthers = 150; // milliseconds; these may go on for ever
    const QDeadlineTimer end(MomentForDisk), endOfRepeating(PatienceWithOthers);
    fWatch.TellNow();
    fCommandLooks = !fWatch.HearsOthers();
    if (const QString doubted = fRereading ? std::exchange(fDoubted, {}) : QString(); !doubted.isEmpty())
        LookAt(doubted); // what has that name now hasn't been shown yet
    else if (!fRead.isValid() || fRead.hasExpired(OutdatedAfter))
        LookForOthers();
    do {
        fWatch.TellNow();
        if (fIsAstray)
            MovedFiles().Tell({}); // a command has to know at once
        while (fRereading && !end.hasExpired())
            fReader.Finish(int(end.remainingTime()));
    } while (!fWatch.Untold().isEmpty() && !endOfRepeating.hasExpired());
    fCommandLooks = false;
}

// With names, only those files are read.
void TFolderContent::Reread(const QByteArrayList& names, const QByteArray& lookedAt)
{
    if (Request.Folder.isEmpty())
        return;
    if (fState != fsReading && fState != fsReady) // it may be back, and nothing is known of it any more
        WatchFolder();
    TFolderRequest request = Request;
    for (const TFile& folder : std::as_const(Request.Expanded)) // or one of these
        if (VolumeAnswers(folder.Path))
            fWatch.WatchAlso(folder.Path);
        else
            request.Silent += folder.Path;
    fRereading = true;
    fReadsAll = names.isEmpty();
    fLookedAt = lookedAt;
    fChangedNames.clear();
    request.InBatches = false;
    request.Names = names;
    request.OpensAll = !lookedAt.isEmpty()
        || (fReadsAll && (fCommandLooks || !fReadAllSoon.isActive()) && std::exchange(fIsDoubtful, false));
    request.Known = fListing.Known(names);
    request.ForCommand = fCommandLooks;
    fReader.Start(request);
}

void TFolderContent::Take(TFolderBatch&& batch)
{
    fState = fsReading;
    const QString folder = Request.Folder;
    fWatch.Hear(); // what changed before it was read has been told by now
    if (fState == fsMissing || fIsAstray || Request.Folder != folder)
        return;
    if (batch.State == fsMissing && !fWatch.IsThere())
        return LoseFolder();
    if (batch.State == fsMissing || (batch.State == fsFailed && fRereading)) { // what is known of it stays meanwhile
        fState = batch.State;
        fRereading = false;
        fListing.HasBeenRead(false);
        fLookSoon.start();
        return;
    }
    LeaveOut(batch.Changes, fWatch.Untold() + fChangedNames);
    if (!IsEnough(batch.Changes)) {
        fState = fsReady;
        if (!fLookedAt.isEmpty())
            fReadAllSoon.stop(); // that is now
        return Reread({});
    }
    const bool structureChanged = !batch.Changes.Added.empty() || !batch.Changes.Gone.empty();
    if (fRereading)
        fListing.Apply(std::move(batch.Changes));
    else
        fListing.Found(std::move(batch.Entries));
    fState = batch.IsPartUnread ? fsFailed : batch.State;
    if (batch.State == fsReading)
        return;
    if (fReadsAll) {
        fFilesSize = batch.FilesSize;
        fObjectCount = batch.ObjectCount;
        fRead.start();
    }
    fRereading = false;
    fListing.HasBeenRead(structureChanged);
    if (fState == fsFailed)
        fLookSoon.start();
    if (fReader.Reading())
        return;
    const QByteArrayList names = std::exchange(fChangedNames, {}).values();
    if (const bool all = std::exchange(fReadAgain, false); all || !names.isEmpty())
        Reread(all ? QByteArrayList() : names);
}
