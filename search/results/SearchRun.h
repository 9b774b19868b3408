// A search beside the window. Its matches reach the list in bundles, and stay in step with the disk after a complete
// one.
#pragma once

#include "search/results/ResultRefresh.h"

#include <QDateTime>
#include <QElapsedTimer>

#include <mutex>

class TSearchRun : public QObject
{
    Q_OBJECT
public:
    explicit TSearchRun(TResultModel& results);

    void Find(const TSearchRequest& request);
    void Stop() { FFindFile.Abort(); }
    bool Busy() const { return FFindFile.Busy(); }

Q_SIGNALS:
    void Begun();
    void Status(const QString& text); // the folder being searched, then the summary
    void Finished();
    void Failed(const QString& reason);

private:
    // On the walking thread.
    void HandleFolderChange(const QString& folder, TFolderIgnore& ignore);
    void HandleFileMatch(const TFileDetails& file);
    void Watch(const QString& folder);

    void HandleSearchBegin();
    void Deliver();
    QString WhyNothingWasFound() const;
    void HandleSearchFinish();

    TResultModel& fResults;
    TResultRefresh fRefresh;
    TSearchRequest fRequest;
    QTimer fDelivery;
    QElapsedTimer FStartTime;
    QDateTime fBegin;

    // The walk's own while it runs.
    int FFolderCount = 0;
    bool fFolderHasResults = false;
    QSet<QString> fFoldersWithResults, fChangedFolders;
    TTargetPaths fLocations;
    QStringList fLocationFaults;
    std::shared_ptr<TWatchedFolders> fWatches;

    std::mutex fMutex; // for these two
    QString fFolder;
    TFileEntries fBundle;

    TFindFile FFindFile; // last, so that its thread has ended before the rest goes
};
