// Keeps the results of a search in step with the disk.
#pragma once

#include "controls/commands/KeptNames.h"
#include "controls/files/disk/WatchedFolders.h"
#include "search/criteria/SearchRequest.h"
#include "search/results/ResultModel.h"

class TResultRefresh
{
public:
    explicit TResultRefresh(TResultModel& results);

    // Of the `changed` folders, something may have been missed.
    void Start(const TSearchRequest& request, std::shared_ptr<TWatchedFolders> watches, const QSet<QString>& changed);
    void Stop();

private:
    void NoteChanges();
    void FollowFolders();
    void CatchUp();
    void RefreshUpdatedPaths(bool findNew);

    TResultModel& fResults;
    TSearchRequest fRequest;
    TKeptNames fNames; // of the searched folders
    std::shared_ptr<TWatchedFolders> fWatches;
    QSet<QString> FBackgroundUpdatedPaths, fUnderWay, fGone;
    qint64 fMoves = 0; // that the results have followed
    QTimer fBurst;
    TBackgroundWork fWork, fClosing;
};
