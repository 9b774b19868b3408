#include "search/results/ResultRefresh.h"

#include "platform/BriefWork.h"

#include <QFile>

#include <dirent.h>

namespace {

constexpr int BurstTime = 250; // milliseconds in which changes count as one

bool WasSearched(const QString& folder, const TTargetPaths& targets)
{
    return std::ranges::any_of(targets.Items, [path = QString(folder + u'/')](const TTargetPath& target) {
        const int level = int(path.count(u'/') - target.Folder.count(u'/')) + 1;
        return path.startsWith(target.Folder) && target.ReportsLevel(level)
            && (level == 1 || target.WalksBelow(level - 1));
    });
}

// What gets another name right after its folder isn't told of, since nobody watches that under its own new name yet.
QStringList Renamed(const QString& folder, const TFileEntries& listed, const TFileEntries& found)
{
    QSet<quint64> missing;
    for (const TFileEntryPointer& was : listed)
        missing += was->Id.Number;
    for (const TFileEntryPointer& file : found)
        missing.remove(file->Id.Number);
    DIR* const items = missing.isEmpty() ? nullptr : opendir(QFile::encodeName(folder + u'/').constData());
    if (!items)
        return {};
    QStringList paths;
    while (const dirent* item = readdir(items))
        if (missing.contains(item->d_ino))
            paths += folder + u'/' + QFile::decodeName(item->d_name);
    closedir(items);
    return paths;
}

// A result stays one as long as its file is there, perhaps under another name. Another file that has its name now isn't
// one for that.
TFileEntries StillThere(const QString& folder, const TFileEntries& listed, const TFileMoves& moves)
{
    QStringList paths;
    for (const TFileEntryPointer& was : listed)
        paths += was->Path();
    if (!moves.isEmpty()) {
        paths += NewPaths(paths, moves);
        paths.removeDuplicates();
    }
    TFileEntries files;
    const auto add = [&](const QStringList& found) {
        for (const QString& path : found)
            if (const qsizetype slash = path.lastIndexOf(u'/'); slash >= 0 && path.first(slash) == folder)
                if (TFindData now { path.sliced(slash + 1), QFile::encodeName(path) }; ReadFindData(now))
                    files.push_back(std::make_shared<TFileEntry>(EntryOf(now, folder)));
    };
    add(paths);
    add(Renamed(folder, listed, files));
    const TFileEntries others = CompareFiles(listed, files).Added;
    std::erase_if(files, [&](const auto& file) { return std::ranges::find(others, file) != others.end(); });
    return files;
}

void FindNew(const TSearchRequest& request, const QString& folder, const TWorker& worker, TFileEntries& files)
{
    QSet<QString> known;
    for (const TFileEntryPointer& file : files)
        known += file->Name;
    TFindFile finder;
    request.ApplyTo(finder);
    finder.Criteria.Files.Location = LocationOfFolder(folder + u'/');
    finder.Criteria.Files.Subfolders = false;
    finder.AcceptName = [&, accept = finder.AcceptName](
                            const QString& name) { return !worker.Stopped() && !known.contains(name) && accept(name); };
    finder.OnFileMatch = [&](const TFileDetails& file) {
        files.push_back(std::make_shared<TFileEntry>(EntryOf(file, folder)));
    };
    finder.Execute();
}

} // namespace

TResultRefresh::TResultRefresh(TResultModel& results)
    : fResults(results)
{
    fBurst.setSingleShot(true);
    fBurst.setInterval(BurstTime);
    QObject::connect(&fBurst, &QTimer::timeout, [this] { RefreshUpdatedPaths(true); });
    QObject::connect(&MovedFiles(), &TMovedFiles::CommandBegins, &fBurst, [this] { CatchUp(); });
}

void TResultRefresh::Start(
    const TSearchRequest& request, std::shared_ptr<TWatchedFolders> watches, const QSet<QString>& changed)
{
    fRequest = request;
    QStringList searched;
    for (const TTargetPath& target : request.Criteria.Files.TargetPaths().Items)
        searched += target.Folder.chopped(1);
    fNames.Set(searched);
    fMoves = MovedFiles().Count();
    fWatches = std::move(watches);
    fWatches->Listen([this] { NoteChanges(); });
    FBackgroundUpdatedPaths = changed;
    NoteChanges();
}

void TResultRefresh::Stop()
{
    fWork.Abandon();
    fBurst.stop();
    FBackgroundUpdatedPaths.clear();
    fUnderWay.clear();
    fGone.clear();
    fNames.Set({});
    if (!fWatches)
        return;
    fWatches->Listen({});
    fClosing.Start([watches = std::move(fWatches)](TWorker&) mutable { watches.reset(); });
}

void TResultRefresh::NoteChanges()
{
    const TFolderNews news = fWatches->Take();
    fResults.NoteReplaced(news.Replaced);
    fGone += QSet<QString>(news.Gone.begin(), news.Gone.end());
    for (auto folder = news.Names.begin(); folder != news.Names.end(); ++folder)
        FBackgroundUpdatedPaths += folder.key();
    if (!fBurst.isActive() && !fWork.Running() && !FBackgroundUpdatedPaths.isEmpty())
        fBurst.start();
}

// With the files in them: their names may have changed before or since.
void TResultRefresh::FollowFolders()
{
    if (fGone.isEmpty())
        return;
    const TFileMoves moves = MovedFiles().Since(fMoves);
    fMoves += moves.size();
    fResults.FollowFolders(moves, fGone);
    const QSet<QString> before = std::exchange(fGone, {}) + FBackgroundUpdatedPaths; // also those in the gone ones
    for (const QString& folder : NewPaths(before.values(), moves))
        if (!folder.isEmpty())
            FBackgroundUpdatedPaths += folder;
}

void TResultRefresh::CatchUp()
{
    if (!fWatches)
        return;
    NoteChanges();
    FBackgroundUpdatedPaths += fUnderWay;
    if (FBackgroundUpdatedPaths.isEmpty())
        return;
    RefreshUpdatedPaths(false);
    fWork.Finish(MomentForDisk);
}

// Without `findNew` it follows only what is listed, which is quick, and looks for the rest afterwards.
void TResultRefresh::RefreshUpdatedPaths(bool findNew)
{
    FollowFolders();
    fUnderWay = std::exchange(FBackgroundUpdatedPaths, {});
    const TFileMoves moves = MovedFiles().Since(fMoves);
    fWork.Start(
        [request = fRequest, findNew, moves, watches = fWatches, listed = fResults.ListedIn(fUnderWay)](
            TWorker& worker) {
            const TTargetPaths targets = findNew ? request.Criteria.Files.TargetPaths() : TTargetPaths();
            TFileChanges all;
            for (auto folder = listed.begin(); folder != listed.end() && !worker.Stopped(); ++folder) {
                watches->Add(folder.key()); // it may have another name now
                TFileEntries now = StillThere(folder.key(), *folder, moves);
                if (WasSearched(folder.key(), targets))
                    FindNew(request, folder.key(), worker, now);
                TFileChanges changes = CompareFiles(*folder, now);
                std::ranges::move(changes.Changed, std::back_inserter(all.Changed));
                std::ranges::move(changes.Added, std::back_inserter(all.Added));
                std::ranges::move(changes.Gone, std::back_inserter(all.Gone));
            }
            return all;
        },
        [this, findNew, followed = fMoves + moves.size()](TFileChanges changes) {
            const QSet<QString> done = std::exchange(fUnderWay, {});
            if (!findNew)
                FBackgroundUpdatedPaths += done;
            NoteChanges(); // what has been seen there has been told by now
            if (fGone.isEmpty()) {
                fMoves = followed;
                return fResults.Apply(std::move(changes));
            }
            FBackgroundUpdatedPaths += done; // the files were looked for in folders that have moved since
            FollowFolders();
            NoteChanges();
        });
}
