#include "search/results/SearchRun.h"

#include "controls/commands/Messages.h"

#include <QFileInfo>

namespace {

constexpr int DeliverEvery = 30; // milliseconds
// Folders with results are always watched. Of the others only so many, since all programs share the system's watches.
constexpr int FirstFoldersWatched = 2000;

} // namespace

TSearchRun::TSearchRun(TResultModel& results)
    : fResults(results)
    , fRefresh(results)
{
    fResults.SetEmptyText(tr("Say above what to look for, and press Find."));
    fDelivery.setInterval(DeliverEvery);
    connect(&fDelivery, &QTimer::timeout, this, &TSearchRun::Deliver);
    FFindFile.Threaded = true;
    FFindFile.OnSearchBegin = [this] { HandleSearchBegin(); };
    FFindFile.OnFolderChange = std::bind_front(&TSearchRun::HandleFolderChange, this);
    FFindFile.OnFileMatch = std::bind_front(&TSearchRun::HandleFileMatch, this);
    FFindFile.OnSearchFinish = [this] { HandleSearchFinish(); };
    FFindFile.OnFailure = [this](const QString& reason) { Q_EMIT Failed(reason); };
}

void TSearchRun::Find(const TSearchRequest& request)
{
    if (Busy())
        return;
    fRequest = request;
    request.ApplyTo(FFindFile);
    FFindFile.Execute();
}

void TSearchRun::HandleSearchBegin()
{
    fRefresh.Stop();
    fResults.SetEmptyText(tr("Searching..."));
    fResults.Clear();
    fResults.SetImagesOnly(fRequest.ImagesOnly);
    FFolderCount = 0;
    fFoldersWithResults.clear();
    fChangedFolders.clear();
    fBegin = QDateTime::currentDateTimeUtc();
    fLocations = fRequest.Criteria.Files.TargetPaths();
    fLocationFaults.clear();
    fWatches = std::make_shared<TWatchedFolders>();
    fFolder.clear();
    FStartTime.start();
    fDelivery.start();
    Q_EMIT Begun();
}

void TSearchRun::HandleFolderChange(const QString& folder, TFolderIgnore& ignore)
{
    const QString path = folder.chopped(1);
    if (fFoldersWithResults.contains(path)) // one location lies in another
        ignore = fiJustThis;
    if (const QFileInfo location(folder); fLocations.Find(folder) && !(location.isDir() && location.isReadable()))
        fLocationFaults +=
            (location.isDir() ? tr("You may not read %1") : tr("There is no folder %1")).arg(OneLine(path));
    fFolderHasResults = false;
    if (++FFolderCount <= FirstFoldersWatched)
        Watch(path);
    const std::lock_guard lock(fMutex);
    fFolder = path;
}

void TSearchRun::HandleFileMatch(const TFileDetails& file)
{
    if (!std::exchange(fFolderHasResults, true)) {
        fFoldersWithResults += fFolder;
        if (FFolderCount > FirstFoldersWatched)
            Watch(fFolder);
    }
    auto entry = std::make_shared<TFileEntry>(EntryOf(file, fFolder));
    const std::lock_guard lock(fMutex);
    fBundle.push_back(std::move(entry));
}

// Folders are read ahead: what has changed in this one since then isn't told any more.
void TSearchRun::Watch(const QString& folder)
{
    constexpr int ClockStep = 2; // seconds, on some volumes
    fWatches->Add(folder);
    if (QFileInfo(folder).lastModified() >= fBegin.addSecs(-ClockStep))
        fChangedFolders += folder;
}

void TSearchRun::Deliver()
{
    std::unique_lock lock(fMutex);
    TFileEntries bundle = std::exchange(fBundle, {});
    const QString folder = fFolder;
    lock.unlock();
    fResults.Add(std::move(bundle));
    Q_EMIT Status(folder + u'/');
}

QString TSearchRun::WhyNothingWasFound() const
{
    if (fLocations.Items.empty())
        return tr("Enter a folder as the location.");
    return (QStringList(tr("No files were found.")) + fRequest.Advice + fLocationFaults + fRequest.Remarks).join(u'\n');
}

void TSearchRun::HandleSearchFinish()
{
    fDelivery.stop();
    Deliver();
    QString summary = tr("%1 folder(s) searched and %2 file(s) found - %L3 second(s)")
                          .arg(FFolderCount)
                          .arg(fResults.Count())
                          .arg(double(FStartTime.elapsed()) / 1000, 0, 'f', 3);
    fResults.SetEmptyText(
        fResults.Count() > 0 ? tr("The files that were found are no longer there.") : WhyNothingWasFound());
    if (FFindFile.Aborted())
        summary.prepend(tr("Search aborted - "));
    summary = (QStringList(summary) + fLocationFaults + fRequest.Remarks).join(" - ");
    // What an aborted search has found is followed, but nothing is added to it.
    fRefresh.Start(FFindFile.Aborted() ? TSearchRequest() : fRequest, std::move(fWatches), fChangedFolders);
    fResults.Sort();
    Q_EMIT Status(summary);
    Q_EMIT Finished();
}
