// Walks folders and reports the entries that meet the criteria: depth first, in each folder the matches mask by mask,
// then its sub-folders. Other threads read ahead, but the handlers are called one at a time and in that order.
//
//     TFindFile finder;
//     finder.Criteria.Files.Location = LocationOfFolder(folder);
//     finder.Criteria.Files.FileName = "*.jpg;*.png";
//     finder.OnFileMatch = [&](const TFileDetails& file) { paths.append(file.Location + file.Name); };
//     finder.Execute();
#pragma once

#include "platform/BackgroundWork.h"
#include "suite/finder/Criteria.h"

#include <set>

enum TFolderIgnore : uint8_t { fiNone, fiJustThis, fiJustSubfolders, fiThisAndSubfolders };
enum TThreadPriority : uint8_t { tpIdle, tpLowest, tpLower, tpNormal, tpHigher, tpHighest, tpTimeCritical };

struct TFileDetails : TFindData
{
    QString Location; // ends with "/"

    TDateTime CreatedTime() const { return FileTimeToLocalDateTime(Created); }
    TDateTime ModifiedTime() const { return FileTimeToLocalDateTime(Modified); }
    TDateTime AccessedTime() const { return FileTimeToLocalDateTime(Accessed); }
};

class TFolderScan;
struct TScanPlan;

class TFindFile
{
public:
    TFindFile();
    ~TFindFile(); // stops a threaded search and waits for it; OnSearchFinish isn't called

    void Execute(); // nothing while busy; returns at once when threaded, else at the end
    void Abort();
    bool Busy() const { return fBusy; }
    bool Aborted() const { return fAborted; } // until the next search
    int CurrentLevel() const { return fCurrentLevel; }

    // A search takes a copy of these when it starts.
    TSearchCriteria Criteria;
    // Tests of the caller's own, on many threads at once: before the disk is asked, and after all criteria.
    std::function<bool(const QString& name)> AcceptName;
    std::function<bool(const TFileDetails& file)> AcceptFile;

    bool Threaded = false;
    TThreadPriority ThreadPriority = tpNormal;

    // On the thread that walks.
    std::function<void(const QString& folder, TFolderIgnore& ignore)> OnFolderChange;
    std::function<void(const TFileDetails& file)> OnFileMatch;
    // On the owner's thread. The end follows every search, also a stopped or failed one.
    std::function<void()> OnSearchBegin;
    std::function<void()> OnSearchFinish;
    std::function<void(const QString& reason)> OnFailure; // of a threaded search; absent: thrown after the end

private:
    void StartThread(const TScanPlan& plan);
    void EndSearch();
    void SearchTargets(const TScanPlan& plan);
    void SearchFolder(TFolderScan& folder);
    bool IsNew(const TFolderScan& folder);

    bool fBusy = false;
    std::atomic<bool> fAborted = false;
    std::atomic<int> fCurrentLevel = 0;
    std::set<std::pair<quint64, quint64>> fMet; // below the present location
    TBackgroundWork fSearchThread;
};
