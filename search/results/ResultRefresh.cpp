#include "search/results/ResultRefresh.h"

#include <QFile>

namespace {

constexpr int BurstTime = 250; // milliseconds in which changes count as one

using TFolderChanges = TResultsByFolder::mapped_type;

bool WasSearched(const QString& folder, const TTargetPaths& targets)
{
    return std::ranges::any_of(targets.Items, [path = QString(folder + u'/')](const TTargetPath& target) {
        const int level = int(path.count(u'/') - target.Folder.count(u'/')) + 1;
        return path.startsWith(target.Folder) && target.ReportsLevel(level)
            && (level == 1 || target.WalksBelow(level - 1));
    });
}

// A result stays one as long as its file is there.
void CheckListed(const QString& folder, const std::vector<TResultModel::TListed>& listed, TFolderChanges& changes)
{
    for (const TResultModel::TListed& was : listed) {
        TFindData now { was.Name, QFile::encodeName(folder + u'/' + was.Name) };
        if (!ReadFindData(now))
            changes.insert(was.Name, std::nullopt);
        else if (now.Size != was.Size || now.Modified != was.Modified || now.Attributes != was.Attributes)
            changes.insert(was.Name, EntryOf(now, folder));
    }
}

void FindNew(const TSearchRequest& request, const QString& folder, const std::vector<TResultModel::TListed>& listed,
    const TWorker& worker, TFolderChanges& changes)
{
    QSet<QString> known;
    for (const TResultModel::TListed& file : listed)
        known += file.Name;
    TFindFile finder;
    request.ApplyTo(finder);
    finder.Criteria.Files.Location = LocationOfFolder(folder + u'/');
    finder.Criteria.Files.Subfolders = false;
    finder.AcceptName = [&, accept = finder.AcceptName](
                            const QString& name) { return !worker.Stopped() && !known.contains(name) && accept(name); };
    finder.OnFileMatch = [&](const TFileDetails& file) { changes.insert(file.Name, EntryOf(file, folder)); };
    finder.Execute();
}

} // namespace

TResultRefresh::TResultRefresh(TResultModel& results)
    : fResults(results)
{
    fBurst.setSingleShot(true);
    fBurst.setInterval(BurstTime);
    QObject::connect(&fBurst, &QTimer::timeout, [this] { RefreshUpdatedPaths(); });
}

void TResultRefresh::Start(const TSearchRequest& request, std::shared_ptr<TFolderWatches> watches)
{
    fRequest = request;
    fWatches = std::move(watches);
    if (fWatches->Descriptor() < 0)
        return;
    fNotifier = std::make_unique<QSocketNotifier>(fWatches->Descriptor(), QSocketNotifier::Read);
    QObject::connect(fNotifier.get(), &QSocketNotifier::activated, [this] { NoteChanges(); });
}

void TResultRefresh::Stop()
{
    fWork.Abandon();
    fBurst.stop();
    fNotifier.reset();
    FBackgroundUpdatedPaths.clear();
    if (fWatches)
        fClosing.Start([watches = std::move(fWatches)](TWorker&) mutable { watches.reset(); });
}

void TResultRefresh::NoteChanges()
{
    FBackgroundUpdatedPaths += fWatches->TakeChanged();
    if (!fBurst.isActive() && !fWork.Running() && !FBackgroundUpdatedPaths.isEmpty())
        fBurst.start();
}

void TResultRefresh::RefreshUpdatedPaths()
{
    fWork.Start(
        [request = fRequest, listed = fResults.ListedIn(std::exchange(FBackgroundUpdatedPaths, {}))](TWorker& worker) {
            const TTargetPaths targets = request.Criteria.Files.TargetPaths();
            TResultsByFolder all;
            for (auto folder = listed.begin(); folder != listed.end() && !worker.Stopped(); ++folder) {
                TFolderChanges changes;
                CheckListed(folder.key(), *folder, changes);
                if (WasSearched(folder.key(), targets))
                    FindNew(request, folder.key(), *folder, worker, changes);
                if (!changes.isEmpty())
                    all.insert(folder.key(), changes);
            }
            return all;
        },
        [this](TResultsByFolder changes) {
            fResults.Apply(std::move(changes));
            NoteChanges();
        });
}
