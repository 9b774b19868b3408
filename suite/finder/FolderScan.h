// The finder's reading ahead. Listing a folder and examining a run of its entries are steps that helper threads take
// before the walk gets there; a step that none has begun by then is taken by the walk itself, so it never waits in
// line.
#pragma once

#include "suite/finder/FindFile.h"

#include <condition_variable>
#include <deque>
#include <mutex>

struct TScanPlan
{
    TSearchCriteria Criteria;
    std::function<bool(const QString& name)> AcceptName;
    std::function<bool(const TFileDetails& file)> AcceptFile;

    bool OpensFiles() const { return AcceptFile || !Criteria.Content.Phrase().isEmpty(); }
    bool EntersFolder(const TFindData& folder) const;
    // For an entry with its Location, Name and NativePath: reads the rest, and judges by all but the name masks.
    bool Examine(TFileDetails& file, const std::atomic<bool>* stop = nullptr) const;
};

// What the folders of one search share.
struct TScanners
{
    TScanners(const TScanPlan& plan, const std::atomic<bool>& stop);
    ~TScanners();

    void Help(std::function<void()> work, int priority); // perhaps, on another thread

    const TScanPlan& Plan;
    const std::atomic<bool>& Stop;

private:
    struct THelp
    {
        std::mutex Lock;
        std::condition_variable Ended;
        int Running = 0;
        bool IsOver = false;
    };
    std::shared_ptr<THelp> fHelp;
};

// Taken once, by whoever comes first. An exception is kept for the walk.
class TScanStep
{
public:
    void TakeIfFree(const std::function<void()>& work);
    void Complete(const std::function<void()>& work);

private:
    void Run(const std::function<void()>& work);

    std::mutex fMutex;
    bool fDone = false;
    std::exception_ptr fFailure;
};

class TFolderScan : public std::enable_shared_from_this<TFolderScan>
{
public:
    TFolderScan(TScanners& scanners, const TTargetPath& target);

    const QString& Path() const { return fPath; }
    bool LeadsAstray(); // a link to a folder above it, or the way into /proc or /sys
    std::pair<quint64, quint64> Identity() const { return fIdentity; } // once that was asked; 0, 0: it can't be read
    std::vector<std::shared_ptr<TFolderScan>> StartSubfolders();
    void ForEachMatch(const std::function<void(const TFileDetails&)>& report);

private:
    using TIdentity = std::pair<quint64, quint64>; // device and inode

    struct TRun
    {
        TScanStep Step;
        std::vector<TFileDetails> Files; // those whose names fit; after the step, the matches
    };

    void List();
    void Sort(const char* name, unsigned char type, std::vector<std::vector<TFileDetails>>& byMask);
    void StartRuns(std::vector<std::vector<TFileDetails>>& byMask);
    void Examine(TRun& run);
    void ReadAhead(TScanStep& step, std::function<void()> work);

    TScanners& fScanners;
    const TTargetPath& fTarget;
    QString fPath;
    QByteArray fNativePath;
    int fLevel = 1;
    TIdentity fIdentity;
    std::vector<TIdentity> fWayDown; // of the folders above, and once listed of this one
    bool fLeadsAstray = false;
    TScanStep fListing;
    std::vector<TFindData> fSubfolders;
    std::deque<TRun> fRuns;
};
