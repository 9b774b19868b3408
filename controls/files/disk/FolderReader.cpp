#include "controls/files/disk/FolderReader.h"

#include "controls/files/disk/FileTypes.h"
#include "imaging/io/registry/FileFormats.h"
#include "platform/Aside.h"
#include "platform/Drives.h"
#include "platform/SideBySide.h"
#include "platform/TemporaryFile.h"
#include "platform/Volumes.h"

#include <QElapsedTimer>
#include <QFile>
#include <QScopeGuard>
#include <QSet>

#include <cerrno>
#include <cstring>
#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <thread>

namespace {

constexpr int FirstBatchAfter = 150; // milliseconds; each further one takes twice as long

qint64 Milliseconds(const struct statx_timestamp& time)
{
    return qint64(time.tv_sec) * 1000 + time.tv_nsec / 1000000;
}

TFolderState StateAfter(int error)
{
    const bool isGone = error == ENOENT || error == ENOTDIR || error == ESTALE;
    return isGone ? fsMissing : error == EACCES || error == EPERM ? fsNoAccess : fsFailed;
}

// Most file systems count a folder's subfolders as links to it; on the others one has to look.
bool HasSubfolders(int parent, const char* name, unsigned links)
{
    if (links > 1)
        return links > 2;
    int descriptor = openat(parent, name, O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    DIR* folder = descriptor >= 0 ? fdopendir(descriptor) : nullptr;
    if (!folder)
        return false;
    bool found = false;
    while (const dirent* item = readdir(folder))
        if (item->d_type == DT_DIR && item->d_name[0] != '.') {
            found = true;
            break;
        }
    closedir(folder);
    return found;
}

// One reading: asks the system about each name and keeps what is to be listed.
class TReading
{
public:
    TReading(const TFolderRequest& request, TWorker& worker)
        : fRequest(request)
        , fWorker(worker)
        , fCollator(MakeNameCollator())
    { }

    std::function<void(TFolderBatch&&)> OnBatch;

    TFolderBatch Run()
    {
        constexpr int MostTimes = 10;
        constexpr std::chrono::milliseconds Pause(30);
        fClock.start();
        const auto read = [this] {
            return ReadFolder(AT_FDCWD, QFile::encodeName(fRequest.Folder), fRequest.Folder, fRequest.Id);
        };
        TFolderState state = read();
        for (int times = 1; std::exchange(fIsOneAside, false) && times < MostTimes && !fWorker.Stopped(); ++times) {
            std::this_thread::sleep_for(Pause);
            fEntries.clear();
            fUnnamed.clear();
            fFilesSize = fObjectCount = 0;
            fIsPartUnread = false;
            state = read();
        }
        return Take(state);
    }

private:
    // Names may change hands at any time: only this very folder, if one is given.
    TFolderState ReadFolder(int parent, const QByteArray& name, const QString& place, const TFileId& id)
    {
        const int descriptor = openat(parent, name.constData(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
        DIR* const folder = descriptor >= 0 ? fdopendir(descriptor) : nullptr;
        if (!folder)
            return StateAfter(errno);
        const auto end = qScopeGuard([folder] { closedir(folder); });
        if (id.Exists() && !id.IsLink && !IEIsSameFile(IEIdOfFile(descriptor), id))
            return fsMissing;
        const QString path = place == QLatin1String("/") ? QString() : place;
        TFileEntries expanded;
        QByteArrayList distant; // they may not answer, so nothing else waits for them
        QSet<QString> aside; // what these files are else called
        const auto isAside = [&aside](const QByteArray& one) {
            const QByteArray before = NameBeforeAside(one);
            if (!before.isEmpty())
                aside += QFile::decodeName(before);
            return !before.isEmpty();
        };
        for (const QByteArray& one : fRequest.Names) {
            const bool isBrief = isAside(one) || one.startsWith(TTemporaryFile::Prefix);
            if (!isBrief || IsKnown(one))
                Add(descriptor, one.constData(), path, expanded);
        }
        errno = 0;
        while (const dirent* item = fRequest.Names.isEmpty() ? readdir(folder) : nullptr) {
            if (fWorker.Stopped())
                break;
            const char* one = item->d_name;
            const bool unwanted = item->d_type == DT_REG && !fRequest.NonFolders;
            if (strchr(one, '~'))
                isAside(one);
            if (!unwanted && strcmp(one, ".") != 0 && strcmp(one, "..") != 0) {
                if (LeadsToNetwork(path + '/' + QFile::decodeName(one), item->d_type))
                    distant += one;
                else
                    Add(descriptor, one, path, expanded);
            }
            DeliverInTime();
            errno = 0;
        }
        const TFolderState state = errno == 0 ? fsReady : fsFailed;
        if (!distant.isEmpty() && !fRequest.Known && !fEntries.empty()) {
            const TFileEntries near = fEntries;
            OnBatch(Take(fsReading));
            if (!fRequest.InBatches)
                fEntries = near;
        }
        for (const QByteArray& one : distant) {
            if (fWorker.Stopped())
                break;
            Add(descriptor, one.constData(), path, expanded);
            DeliverInTime();
        }
        LookIntoUnnamed();
        fIsOneAside |= IsOneAside(descriptor, path, aside);
        for (const TFileEntryPointer& open : expanded) {
            const auto outer = std::exchange(fParent, open);
            const size_t before = fEntries.size();
            const bool answers = !fRequest.Silent.contains(open->Path());
            if (!answers || ReadFolder(descriptor, QFile::encodeName(open->Name), open->Path(), open->Id) == fsFailed) {
                fIsPartUnread = true;
                fEntries.resize(before);
                KeepKnown(open);
            }
            fParent = outer;
        }
        return state;
    }

    // What is in an open folder, and in those that are open in it.
    void KeepKnown(const TFileEntryPointer& folder)
    {
        for (const TFileEntryPointer& file : *fRequest.Known)
            if (file->Folder == folder->Path()) {
                TFileEntry kept = *file;
                kept.Parent = folder;
                const TFileEntryPointer entry = std::make_shared<TFileEntry>(std::move(kept));
                fEntries.push_back(entry);
                if (fRequest.IsExpanded(*entry))
                    KeepKnown(entry);
            }
    }

    // Else it may have the name for a moment only, while it is replaced, and all are read soon.
    bool IsKnown(const QByteArray& name) const
    {
        return fRequest.Known && std::ranges::any_of(*fRequest.Known, [&name](const TFileEntryPointer& file) {
            return (file->ForeignName.isEmpty() ? QFile::encodeName(file->Name) : file->ForeignName) == name;
        });
    }

    // While another computer replaces a photo on a share, only "photo.jpg~" is there for a moment (MovingFiles.h). What
    // this program has aside stays in the list.
    bool IsOneAside(int folder, const QString& path, const QSet<QString>& names)
    {
        if (names.isEmpty() || !fRequest.Known || !DriveOf(folder).HasFilesAside())
            return false;
        QSet<QString> aside;
        for (const TFileEntryPointer& file : *fRequest.Known)
            if (file->Folder == path && names.contains(file->Name))
                aside += file->Name;
        for (const TFileEntryPointer& file : fEntries)
            if (file->Folder == path)
                aside.remove(file->Name);
        for (const TFileEntryPointer& file : *fRequest.Known)
            if (file->Folder == path && aside.contains(file->Name) && !WhyAside(file->Path()).isEmpty()) {
                aside.remove(file->Name);
                fEntries.push_back(file);
            }
        return !aside.isEmpty();
    }

    // As a link, or as the place where a network volume is mounted.
    bool LeadsToNetwork(const QString& path, unsigned char kind) const
    {
        if (kind != DT_LNK && kind != DT_DIR)
            return false;
        const TVolume volume = VolumeOf(fVolumes, kind == DT_LNK ? FollowLinks(fVolumes, path) : path);
        return volume.IsNetwork && (kind == DT_LNK || volume.Path == path);
    }

    void Add(int folder, const char* name, const QString& path, TFileEntries& expanded)
    {
        TFileEntry entry;
        entry.Name = QFile::decodeName(name);
        entry.IsHidden = entry.Name.startsWith(QLatin1Char('.'));
        if (entry.IsHidden && !fRequest.Hidden)
            return;
        if (fRequest.OpensAll && !IEIdOfFile(folder, name).Exists())
            return;
        struct statx facts = {};
        const unsigned wanted = IEFactsOfId | STATX_SIZE | STATX_NLINK | STATX_MTIME | STATX_CTIME | STATX_BTIME;
        if (statx(folder, name, AT_STATX_DONT_SYNC | AT_SYMLINK_NOFOLLOW, wanted, &facts) == 0)
            entry.Id = IEIdFromFacts(facts, folder, name);
        else if (errno == ENOENT)
            return; // gone in the meantime
        if (!entry.Id.Exists() || S_ISLNK(facts.stx_mode)) // which is shown as what it leads to
            entry.IsBroken = statx(folder, name, AT_STATX_DONT_SYNC, wanted, &facts) != 0;
        entry.IsFolder = S_ISDIR(facts.stx_mode);
        if (!entry.IsFolder)
            entry.Size = qint64(facts.stx_size);
        if (!fParent) {
            fFilesSize += entry.Size;
            ++fObjectCount;
        }
        entry.Folder = path;
        const bool isWanted = IsWanted(entry);
        if (!isWanted && !MayBeWanted(entry))
            return;
        if (entry.Name.contains(QChar::ReplacementCharacter) && QFile::encodeName(entry.Name) != name) {
            entry.ForeignName = name;
            entry.IsBroken = true;
        }
        entry.HasSubfolders = entry.IsFolder && fRequest.AskSubfolders && HasSubfolders(folder, name, facts.stx_nlink);
        entry.Modified = Milliseconds(facts.stx_mtime);
        entry.Created = facts.stx_mask & STATX_BTIME ? Milliseconds(facts.stx_btime) : 0;
        if (!entry.IsFolder) // memory cards keep no time of their own for it
            entry.Altered = std::max(Milliseconds(facts.stx_ctime), entry.Created);
        entry.Type = &FileTypeOf(entry.Name, entry.IsFolder);
        entry.Key = fCollator.sortKey(entry.Name);
        entry.IsCompressed = (facts.stx_attributes & STATX_ATTR_COMPRESSED) || entry.Type->IsArchive;
        entry.Parent = fParent;
        (isWanted ? fEntries : fUnnamed).push_back(std::make_shared<TFileEntry>(std::move(entry)));
        if (isWanted && fRequest.IsExpanded(*fEntries.back()))
            expanded.push_back(fEntries.back());
    }

    bool IsWanted(const TFileEntry& entry) const
    {
        return entry.IsFolder ? fRequest.Folders : fRequest.NonFolders && fRequest.Filter.Allows(entry.Name);
    }

    bool MayBeWanted(const TFileEntry& entry) const
    {
        return !entry.IsFolder && fRequest.NonFolders && IEMayBeUnnamedDICOM(entry.Name)
            && fRequest.Filter.Allows(entry.Name + ".dcm");
    }

    // Who waits for photos doesn't wait for these, which a network opens slowly: they come last, many at once.
    void LookIntoUnnamed()
    {
        constexpr qsizetype AtOnce = 200;
        const TFileEntries unnamed = std::exchange(fUnnamed, {});
        for (qsizetype first = 0; first < std::ssize(unnamed); first += AtOnce) {
            std::array<bool, AtOnce> isDICOM = {};
            const qsizetype count = std::min(AtOnce, std::ssize(unnamed) - first);
            RunSideBySide(fWorker, count,
                [&](qsizetype i) { isDICOM[size_t(i)] = IEIsUnnamedDICOM(unnamed[size_t(first + i)]->Path()); });
            for (qsizetype i = 0; i < count; ++i)
                if (isDICOM[size_t(i)])
                    fEntries.push_back(unnamed[size_t(first + i)]);
            DeliverInTime();
        }
    }

    void DeliverInTime()
    {
        if (!fRequest.InBatches || fClock.elapsed() < fNextBatch || fEntries.empty())
            return;
        OnBatch(Take(fsReading));
        fNextBatch = fClock.elapsed() * 2;
    }

    TFolderBatch Take(TFolderState state)
    {
        TFolderBatch batch { {}, {}, state, fIsPartUnread, fFilesSize, fObjectCount };
        if (fRequest.Known) {
            batch.Changes = CompareFiles(*fRequest.Known, std::exchange(fEntries, {}), fRequest.ForCommand);
            return batch;
        }
        std::sort(fEntries.begin(), fEntries.end(), fRequest.Order);
        batch.Entries = std::exchange(fEntries, {});
        return batch;
    }

    const TFolderRequest& fRequest;
    TWorker& fWorker;
    const std::vector<TVolume> fVolumes = ListedVolumes();
    QCollator fCollator;
    QElapsedTimer fClock;
    qint64 fNextBatch = FirstBatchAfter;
    TFileEntries fEntries, fUnnamed; // the latter only if they are DICOM files
    qint64 fFilesSize = 0;
    int fObjectCount = 0;
    bool fIsOneAside = false, fIsPartUnread = false;
    std::shared_ptr<const TFileEntry> fParent; // of the entries being read
};

} // namespace

// A link is open only where it was opened: it may lead to a folder that it lies in, and so lie in itself.
bool TFolderRequest::IsExpanded(const TFileEntry& folder) const
{
    return folder.IsFolder && std::ranges::any_of(Expanded, [&](const TFile& open) {
        const bool isMeant = open.Path == folder.Path() || (open.Id.Number == folder.Id.Number && !folder.Id.IsLink);
        return isMeant && IEIsSameFile(open.Id, folder.Id);
    });
}

void TFolderReader::Start(const TFolderRequest& request)
{
    fWork.Start(
        [this, request](TWorker& worker) {
            TReading reading(request, worker);
            reading.OnBatch = [&](TFolderBatch&& batch) {
                worker.Post(
                    [this, read = std::make_shared<TFolderBatch>(std::move(batch))] { OnBatch(std::move(*read)); });
            };
            return reading.Run();
        },
        [this](TFolderBatch last) { OnBatch(std::move(last)); });
}
