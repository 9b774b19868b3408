#include "suite/finder/FindFile.h"

#include "suite/finder/FolderScan.h"

#include <QScopeGuard>

#include <sys/resource.h>
#include <unistd.h>

namespace {

// Threads inherit it. Without the right to be preferred, the higher ones stay normal.
void SetOwnPriority(TThreadPriority priority)
{
    constexpr int Niceness[] = { 19, 10, 5, 0, -5, -10, -20 };
    if (priority != tpNormal)
        setpriority(PRIO_PROCESS, id_t(gettid()), Niceness[priority]);
}

} // namespace

TFindFile::TFindFile()
{
    fSearchThread.Patience = TBackgroundWork::Forever;
}

TFindFile::~TFindFile()
{
    Abort();
}

void TFindFile::Execute()
{
    if (fBusy)
        return;
    fBusy = true;
    fAborted = false;
    try {
        TScanPlan plan { Criteria, AcceptName, AcceptFile };
        if (OnSearchBegin)
            OnSearchBegin();
        if (Threaded)
            return StartThread(plan);
        SearchTargets(plan);
    } catch (...) {
        EndSearch();
        throw;
    }
    EndSearch();
}

void TFindFile::Abort()
{
    if (fBusy)
        fAborted = true;
}

void TFindFile::StartThread(const TScanPlan& plan)
{
    fSearchThread.Start(
        [this, plan, priority = ThreadPriority](TWorker&) -> std::exception_ptr {
            try {
                SetOwnPriority(priority);
                SearchTargets(plan);
                return nullptr;
            } catch (...) {
                return std::current_exception();
            }
        },
        [this](std::exception_ptr failure) {
            EndSearch();
            if (failure && !OnFailure)
                std::rethrow_exception(failure);
            if (failure)
                OnFailure(ReasonOf(failure));
        });
}

void TFindFile::EndSearch()
{
    fBusy = false;
    if (OnSearchFinish)
        OnSearchFinish();
}

void TFindFile::SearchTargets(const TScanPlan& plan)
{
    TTargetPaths targets = plan.Criteria.Files.TargetPaths();
    TScanners scanners(plan, fAborted);
    for (const TTargetPath& target : targets.Items) {
        const auto folder = std::make_shared<TFolderScan>(scanners, target);
        fMet.clear();
        if (!folder->LeadsAstray())
            fMet.insert(folder->Identity());
        SearchFolder(*folder);
    }
}

void TFindFile::SearchFolder(TFolderScan& folder)
{
    if (fAborted)
        return;
    fCurrentLevel++;
    auto leaving = qScopeGuard([this] { fCurrentLevel--; });
    TFolderIgnore ignore = fiNone;
    if (OnFolderChange)
        OnFolderChange(folder.Path(), ignore);
    if (ignore == fiThisAndSubfolders || fAborted)
        return;

    std::vector<std::shared_ptr<TFolderScan>> subfolders;
    if (ignore != fiJustSubfolders)
        subfolders = folder.StartSubfolders();
    if (ignore != fiJustThis)
        folder.ForEachMatch([this](const TFileDetails& file) {
            if (OnFileMatch && !fAborted)
                OnFileMatch(file);
        });
    for (std::shared_ptr<TFolderScan>& next : subfolders)
        if (std::shared_ptr<TFolderScan> subfolder = std::move(next); !subfolder->LeadsAstray() && IsNew(*subfolder))
            SearchFolder(*subfolder);
}

// Links lead to some folders a second time, whose files would be listed twice.
bool TFindFile::IsNew(const TFolderScan& folder)
{
    constexpr std::pair<quint64, quint64> Unreadable;
    return folder.Identity() == Unreadable || fMet.insert(folder.Identity()).second;
}
