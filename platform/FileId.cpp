#include "platform/FileId.h"

#include "platform/Drives.h"
#include "platform/OpenFolder.h"

#include <QFile>
#include <QHashFunctions>
#include <QScopeGuard>

#include <fcntl.h>
#include <sys/stat.h>
#include <sys/sysmacros.h>
#include <unistd.h>

#include <cerrno>
#include <limits>
#include <map>
#include <mutex>
#include <optional>
#include <set>
#include <tuple>

namespace {

quint64 VolumeOf(const struct statx& facts)
{
    return makedev(facts.stx_dev_major, facts.stx_dev_minor);
}

// NFS drives tell no time of creation, and give a file's number to the next new one at once. What the server knows a
// file by stays when that is renamed, and is given to no other. 0 where the system can't tell it.
qint64 InPlaceOfCreated(int folder, const char* name)
{
    alignas(file_handle) char room[sizeof(file_handle) + MAX_HANDLE_SZ];
    auto& handle = *reinterpret_cast<file_handle*>(room);
    handle.handle_bytes = MAX_HANDLE_SZ;
    int mount;
    if (name_to_handle_at(folder, name, &handle, &mount, AT_EMPTY_PATH) != 0)
        return 0;
    return std::numeric_limits<qint64>::min() | qint64(qHashBits(handle.f_handle, handle.handle_bytes));
}

// Whether the numbers of its files last, and their times: each volume is asked once. Before Linux 6.8 another one may
// get the same key when it was taken out.
class TKnownVolumes
{
public:
    bool WritesAtOnce(quint64 volume)
    {
        const std::lock_guard lock(fLock);
        return !fLate.contains(volume);
    }

    std::optional<bool> Find(const struct statx& facts)
    {
        const std::lock_guard lock(fLock);
        const auto found = fKnown.find(KeyOf(facts));
        return found == fKnown.end() ? std::nullopt : std::optional(found->second);
    }

    bool Ask(const struct statx& facts, int descriptor)
    {
        if (const auto known = Find(facts))
            return *known;
        // Encrypted folders and some drives of virtual machines tell neither: there, what is saved anew has any number.
        const bool tellsFilesApart = (facts.stx_mask & STATX_BTIME) || InPlaceOfCreated(descriptor, "") != 0;
        const TDrive& drive = DriveOf(descriptor);
        const bool lasts = tellsFilesApart && drive.NumbersLast;
        const std::lock_guard lock(fLock);
        if (drive.WritesAtOnce)
            fLate.erase(VolumeOf(facts));
        else
            fLate.insert(VolumeOf(facts));
        return fKnown[KeyOf(facts)] = lasts;
    }

private:
    using TKey = std::pair<quint64, quint64>;

    static TKey KeyOf(const struct statx& facts) { return { facts.stx_mnt_id, VolumeOf(facts) }; }

    std::mutex fLock;
    std::map<TKey, bool> fKnown;
    std::set<quint64> fLate;
};

TKnownVolumes& KnownVolumes()
{
    static auto* const volumes = new TKnownVolumes; // never deleted, since files may be saved to the very end
    return *volumes;
}

// As cards keep it: the system remembers it more exactly until it forgets.
constexpr qint64 CardTick = 10'000'000; // nanoseconds

qint64 CardTime(qint64 nanoseconds)
{
    return nanoseconds - nanoseconds % CardTick;
}

// Where a program sends files some time after they were closed, each seems to be written again whenever somebody opens
// it until then.
bool MayChangeYet(quint64 volume, quint32 ticks)
{
    constexpr qint32 Long = 1000, Second = 100;
    const auto age = qint32(quint32(time(nullptr) * Second) - ticks);
    return std::abs(age) < Long && !KnownVolumes().WritesAtOnce(volume);
}

// 0 where it isn't sure: then it may be any.
qint64 SureTime(quint64 volume, qint64 nanoseconds)
{
    return MayChangeYet(volume, quint32(nanoseconds / CardTick)) ? 0 : nanoseconds;
}

// It has this name in an open folder, or is open itself and has none.
TFileId IdFrom(const struct statx& facts, bool numberLasts, int folder, const char* name = "")
{
    const auto timeOf = [numberLasts](const struct statx_timestamp& time) {
        const qint64 exact = time.tv_sec * 1'000'000'000 + time.tv_nsec;
        return numberLasts ? exact : CardTime(exact);
    };
    TFileId id { VolumeOf(facts), facts.stx_ino, 0, S_ISDIR(facts.stx_mode), S_ISLNK(facts.stx_mode), numberLasts };
    if (facts.stx_mask & STATX_BTIME)
        id.Created = timeOf(facts.stx_btime);
    else if (numberLasts)
        id.Created = InPlaceOfCreated(folder, name);
    if (!numberLasts && !id.IsFolder)
        id.Number = quint64(facts.stx_size) << 32 | quint32(timeOf(facts.stx_mtime) / CardTick);
    return id;
}

bool IsSameNumber(const TFileId& a, const TFileId& b)
{
    if (a.NumberLasts)
        return a.Number == b.Number;
    const quint32 timeOfA = quint32(a.Number), timeOfB = quint32(b.Number);
    return a.IsFolder
        || (a.Number >> 32 == b.Number >> 32
            && (IEMayBeSameTime(timeOfA, timeOfB) || MayChangeYet(a.Volume, std::max(timeOfA, timeOfB))));
}

bool IsSameToSystem(const TFileId& a, const TFileId& b)
{
    return a.Exists() && a.Volume == b.Volume && a.IsFolder == b.IsFolder && a.IsLink == b.IsLink
        && a.Created == b.Created && IsSameNumber(a, b);
}

// The first version of each file that was saved anew.
class TVersions
{
public:
    void Add(const TFileId& before, const TFileId& now)
    {
        constexpr size_t Many = 100'000;
        const TFileId first = FirstOf(before);
        const std::lock_guard lock(fLock);
        if (fFirst.size() == Many)
            fFirst.clear();
        fFirst[KeyOf(now)] = { now, first };
    }

    TFileId FirstOf(const TFileId& file)
    {
        const std::lock_guard lock(fLock);
        const auto next = fFirst.upper_bound(KeyOf(file)); // what is the same may have another time
        for (auto near = next == fFirst.begin() ? next : std::prev(next); near != fFirst.end(); ++near) {
            if (IsSameToSystem(near->second.first, file))
                return near->second.second;
            if (near == next)
                break;
        }
        return file;
    }

private:
    using TKey = std::tuple<quint64, qint64, quint64>;

    static TKey KeyOf(const TFileId& file) { return { file.Volume, file.Created, file.Number }; }

    std::mutex fLock;
    std::map<TKey, std::pair<TFileId, TFileId>> fFirst;
};

TVersions& Versions()
{
    static auto* const versions = new TVersions; // never deleted, since files may be saved to the very end
    return *versions;
}

} // namespace

bool IEIsSameFile(const TFileId& a, const TFileId& b)
{
    return IsSameToSystem(a, b) || IsSameToSystem(Versions().FirstOf(a), Versions().FirstOf(b));
}

size_t IEHashOfFile(const TFileId& file)
{
    const TFileId first = Versions().FirstOf(file);
    return qHashMulti(0, first.Volume, first.Number, first.Created);
}

void IENoteSavedAnew(const TFileId& before, const TFileId& now)
{
    Versions().Add(before, now);
}

static TFileId IdOfOpened(int file)
{
    if (file < 0)
        return {};
    const auto end = qScopeGuard([file] { close(file); });
    return IEIdOfFile(file);
}

TFileId IEIdOfFile(const QString& path)
{
    return IdOfOpened(open(QFile::encodeName(path).constData(), O_PATH | O_NOFOLLOW | O_CLOEXEC));
}

TFileId IEIdOfFile(int folder, const QByteArray& name)
{
    return IdOfOpened(OpenToAsk(folder, name));
}

bool IEIsGone(int openedFile)
{
    char first;
    if (DriveOf(openedFile).Truth != TDrive::Read || pread(openedFile, &first, 1, 0) >= 0 || errno != ENOENT)
        return false;
    const QByteArray path = PathOf(openedFile);
    return ServerAnswers(TOpenFolder(path.first(path.lastIndexOf('/') + 1)).Handle());
}

// Whether it is still there.
static bool IsThereOnceOpened(int descriptor)
{
    const int file = open(PathOfHandle(descriptor).constData(), O_RDONLY | O_NONBLOCK | O_CLOEXEC);
    const bool isGone = file < 0 ? errno == ENOENT : IEIsGone(file);
    close(file); // some drives tell no time until then
    return !isGone;
}

TFileId IEIdOfFile(int descriptor)
{
    struct statx facts = {};
    if (statx(descriptor, "", AT_EMPTY_PATH, IEFactsOfId, &facts) != 0)
        return {};
    const TFileId id = IdFrom(facts, KnownVolumes().Ask(facts, descriptor), descriptor);
    if (id.NumberLasts || !S_ISREG(facts.stx_mode))
        return id;
    if (DriveOf(descriptor).Truth != TDrive::Forced && !IsThereOnceOpened(descriptor))
        return {};
    TFileId now;
    const bool isFound = IEStampOfFile(descriptor, &now).Size >= 0;
    const bool isKnown = isFound || errno == ENOENT || errno == ESTALE; // else the drive has gone away
    return isKnown ? now : id;
}

constexpr unsigned UniqueMount = 0x4000; // STATX_MNT_ID_UNIQUE, which is newer than some headers

const unsigned IEFactsOfId =
    STATX_TYPE | STATX_INO | STATX_BTIME | STATX_SIZE | STATX_MTIME | STATX_MNT_ID | UniqueMount;

TFileId IEIdFromFacts(const struct statx& facts, int folder, const char* name)
{
    const auto lasts = KnownVolumes().Find(facts);
    return lasts ? IdFrom(facts, *lasts, folder, name) : IEIdOfFile(folder, name);
}

bool TFile::IsThere() const
{
    const TFileId now = IEIdOfFile(Path);
    return Id.Exists() ? IEIsSameFile(now, Id) : now.Exists();
}

TFile IEFileAt(const QString& path)
{
    return { path, IEIdOfFile(path) };
}

TFileStamp IEStampFrom(const struct stat& facts)
{
    return { facts.st_dev, facts.st_ino, facts.st_size,
        SureTime(facts.st_dev, facts.st_mtim.tv_sec * 1'000'000'000 + facts.st_mtim.tv_nsec) };
}

// A network drive is asked anew: what it told before it was opened may be outdated.
TFileStamp IEStampOfFile(int descriptor, TFileId* id)
{
    struct statx facts = {};
    const bool isKnown = statx(descriptor, "", AT_EMPTY_PATH | AT_STATX_FORCE_SYNC, IEFactsOfId, &facts) == 0;
    if (id)
        *id = isKnown ? IdFrom(facts, KnownVolumes().Ask(facts, descriptor), descriptor) : TFileId();
    if (!isKnown)
        return {};
    return { VolumeOf(facts), facts.stx_ino, qint64(facts.stx_size),
        SureTime(VolumeOf(facts), facts.stx_mtime.tv_sec * 1'000'000'000 + facts.stx_mtime.tv_nsec) };
}

TFileStamp IEStampOfFile(const QString& path)
{
    return IEStampOfFile(QFile::encodeName(path));
}

TFileStamp IEStampOfFile(const QByteArray& path)
{
    struct stat facts;
    return stat(path.constData(), &facts) == 0 ? IEStampFrom(facts) : TFileStamp();
}
