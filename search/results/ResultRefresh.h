// Keeps the results of a search in step with the disk.
#pragma once

#include "search/criteria/SearchRequest.h"
#include "search/results/FolderWatches.h"
#include "search/results/ResultModel.h"

#include <QSocketNotifier>

class TResultRefresh
{
public:
    explicit TResultRefresh(TResultModel& results);

    void Start(const TSearchRequest& request, std::shared_ptr<TFolderWatches> watches);
    void Stop();

private:
    void NoteChanges();
    void CatchUp();
    void RefreshUpdatedPaths(bool findNew);

    TResultModel& fResults;
    TSearchRequest fRequest;
    qint64 fSince = 0; // the results are known
    std::shared_ptr<TFolderWatches> fWatches;
    std::unique_ptr<QSocketNotifier> fNotifier;
    QSet<QString> FBackgroundUpdatedPaths, fUnderWay;
    QTimer fBurst;
    TBackgroundWork fWork, fClosing;
};
