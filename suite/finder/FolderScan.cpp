#include "suite/finder/FolderScan.h"

#include "suite/finder/Masks.h"

#include <QFile>
#include <QThreadPool>

#include <dirent.h>
#include <linux/magic.h>
#include <sys/stat.h>
#include <sys/vfs.h>

namespace {

constexpr quint32 SubfolderOffAttrs =
    faHidden | faSystem | faDevice | faTemporary | faOffline | faEncrypted | faVirtual;
constexpr size_t EntriesPerRun = 128;
constexpr size_t OpenedFilesPerRun = 16;

// They hold no files, and their links lead to each other on so many ways that a walk wouldn't end.
bool IsKernelFolder(int folder)
{
    struct statfs volume = {};
    return fstatfs(folder, &volume) == 0 && (volume.f_type == PROC_SUPER_MAGIC || volume.f_type == SYSFS_MAGIC);
}

// Never taken down: that waits for ever where the system once couldn't start a thread.
QThreadPool& Helpers()
{
    static auto* const pool = [] {
        auto* made = new QThreadPool;
        constexpr int Others = 2; // the walk and the window
        made->setMaxThreadCount(std::clamp(QThread::idealThreadCount() - Others, 1, 8));
        return made;
    }();
    return *pool;
}

} // namespace

bool TScanPlan::EntersFolder(const TFindData& folder) const
{
    return (folder.Attributes & faDirectory)
        && !(folder.Attributes & Criteria.Attributes.OffAttributes() & SubfolderOffAttrs);
}

bool TScanPlan::Examine(TFileDetails& file, const std::atomic<bool>* stop) const
{
    return (!AcceptName || AcceptName(file.Name)) && ReadFindData(file) && Criteria.Matches(file.Location, file, stop)
        && (!AcceptFile || AcceptFile(file));
}

TScanners::TScanners(const TScanPlan& plan, const std::atomic<bool>& stop)
    : Plan(plan)
    , Stop(stop)
    , fHelp(std::make_shared<THelp>())
{ }

TScanners::~TScanners()
{
    std::unique_lock lock(fHelp->Lock);
    fHelp->IsOver = true;
    fHelp->Ended.wait(lock, [this] { return fHelp->Running == 0; });
}

void TScanners::Help(std::function<void()> work, int priority)
{
    const auto run = [help = fHelp, work = std::move(work)] {
        std::unique_lock lock(help->Lock);
        if (help->IsOver)
            return;
        ++help->Running;
        lock.unlock();
        work();
        lock.lock();
        if (--help->Running == 0)
            help->Ended.notify_all();
    };
    Helpers().start(run, priority);
}

void TScanStep::TakeIfFree(const std::function<void()>& work)
{
    if (std::unique_lock lock(fMutex, std::try_to_lock); lock)
        Run(work);
}

void TScanStep::Complete(const std::function<void()>& work)
{
    std::lock_guard lock(fMutex);
    Run(work);
    if (fFailure)
        std::rethrow_exception(fFailure);
}

void TScanStep::Run(const std::function<void()>& work)
{
    try {
        if (!std::exchange(fDone, true))
            work();
    } catch (...) {
        fFailure = std::current_exception();
    }
}

TFolderScan::TFolderScan(TScanners& scanners, const TTargetPath& target)
    : fScanners(scanners)
    , fTarget(target)
    , fPath(target.Folder)
    , fNativePath(QFile::encodeName(target.Folder))
{ }

bool TFolderScan::LeadsAstray()
{
    fListing.Complete([this] { List(); });
    return fLeadsAstray;
}

std::vector<std::shared_ptr<TFolderScan>> TFolderScan::StartSubfolders()
{
    fListing.Complete([this] { List(); });
    std::vector<std::shared_ptr<TFolderScan>> scans;
    for (const TFindData& subfolder : fSubfolders) {
        TFolderScan& scan = *scans.emplace_back(std::make_shared<TFolderScan>(fScanners, fTarget));
        scan.fPath = fPath + subfolder.Name + u'/';
        scan.fNativePath = subfolder.NativePath + '/';
        scan.fLevel = fLevel + 1;
        scan.fWayDown = fWayDown;
        scan.ReadAhead(scan.fListing, [&scan] { scan.List(); });
    }
    return scans;
}

void TFolderScan::ForEachMatch(const std::function<void(const TFileDetails&)>& report)
{
    fListing.Complete([this] { List(); });
    for (TRun& run : fRuns) {
        run.Step.Complete([&] { Examine(run); });
        for (const TFileDetails& file : std::exchange(run.Files, {}))
            report(file);
    }
}

// The walk needs the deepest folders first, and of a level the files before the next folder.
void TFolderScan::ReadAhead(TScanStep& step, std::function<void()> work)
{
    fScanners.Help(
        [folder = weak_from_this(), &step, work = std::move(work)] {
            if (auto stillWanted = folder.lock())
                step.TakeIfFree(work);
        },
        2 * fLevel + (&step == &fListing ? 0 : 1));
}

void TFolderScan::List()
{
    std::unique_ptr<DIR, int (*)(DIR*)> folder(fScanners.Stop ? nullptr : opendir(fNativePath.constData()), closedir);
    struct stat facts = {};
    if (!folder || fstat(dirfd(folder.get()), &facts) != 0)
        return;
    fIdentity = { facts.st_dev, facts.st_ino };
    const bool onOtherVolume = !fWayDown.empty() && fWayDown.back().first != fIdentity.first;
    fLeadsAstray = std::find(fWayDown.begin(), fWayDown.end(), fIdentity) != fWayDown.end()
        || (onOtherVolume && IsKernelFolder(dirfd(folder.get())));
    if (fLeadsAstray)
        return;
    fWayDown.push_back(fIdentity);

    std::vector<std::vector<TFileDetails>> byMask(fTarget.ReportsLevel(fLevel) ? size_t(fTarget.FileMasks.size()) : 0);
    for (const dirent* entry; !fScanners.Stop && (entry = readdir(folder.get()));)
        if (strcmp(entry->d_name, ".") != 0 && strcmp(entry->d_name, "..") != 0)
            Sort(entry->d_name, entry->d_type, byMask);
    // A folder that links lead to as well is met by its own name first, where both are here.
    std::ranges::stable_partition(
        fSubfolders, [](const TFindData& subfolder) { return !(subfolder.Attributes & faReparsePoint); });
    StartRuns(byMask);
}

void TFolderScan::Sort(const char* name, unsigned char type, std::vector<std::vector<TFileDetails>>& byMask)
{
    TFileDetails entry;
    entry.Name = QString::fromUtf8(name);
    if ((type == DT_DIR || type == DT_LNK || type == DT_UNKNOWN) && fTarget.WalksBelow(fLevel)) {
        entry.NativePath = fNativePath + name;
        if (ReadFindData(entry) && fScanners.Plan.EntersFolder(entry))
            fSubfolders.push_back(entry);
    }
    for (size_t mask = 0; mask < byMask.size(); mask++)
        if (NameFitsMask(entry.Name, fTarget.FileMasks[qsizetype(mask)])) {
            entry.NativePath = fNativePath + name;
            entry.Location = fPath;
            byMask[mask].push_back(std::move(entry));
            break;
        }
}

void TFolderScan::StartRuns(std::vector<std::vector<TFileDetails>>& byMask)
{
    size_t runSize = fScanners.Plan.OpensFiles() ? OpenedFilesPerRun : EntriesPerRun;
    for (std::vector<TFileDetails>& files : byMask)
        for (TFileDetails& file : files) {
            if (fRuns.empty() || fRuns.back().Files.size() == runSize)
                fRuns.emplace_back();
            fRuns.back().Files.push_back(std::move(file));
        }
    for (TRun& run : fRuns)
        ReadAhead(run.Step, [this, &run] { Examine(run); });
}

void TFolderScan::Examine(TRun& run)
{
    for (TFileDetails& file : std::exchange(run.Files, {}))
        if (!fScanners.Stop && fScanners.Plan.Examine(file, &fScanners.Stop))
            run.Files.push_back(std::move(file));
}
