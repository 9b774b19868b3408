#include "platform/FileId.h"

#include <QFile>
#include <QHashFunctions>
#include <QScopeGuard>

#include <fcntl.h>
#include <linux/magic.h>
#include <sys/stat.h>
#include <sys/sysmacros.h>
#include <sys/vfs.h>
#include <unistd.h>

#include <map>
#include <mutex>
#include <tuple>

namespace {

// Memory cards, and most volumes that a program provides, have no numbers for their files.
bool HasLastingNumbers(int descriptor, const struct statx& facts)
{
    constexpr auto FromProgram = 0x65735546;
    struct statfs volume = {};
    if (fstatfs(descriptor, &volume) != 0 || volume.f_type == MSDOS_SUPER_MAGIC || volume.f_type == EXFAT_SUPER_MAGIC)
        return false;
    return volume.f_type != FromProgram || facts.stx_dev_major != 0; // on a disk of its own
}

bool IsSameToSystem(const TFileId& a, const TFileId& b)
{
    constexpr qint64 CardTime = 10'000'000; // nanoseconds; the system remembers it more exactly until it forgets
    const bool lasts = a.NumberLasts && b.NumberLasts;
    const qint64 exactness = lasts ? 1 : CardTime;
    return a.Exists() && a.Volume == b.Volume && a.IsFolder == b.IsFolder && a.IsLink == b.IsLink
        && a.Created / exactness == b.Created / exactness && (a.Number == b.Number || !lasts);
}

TFileStamp StampFrom(const struct stat& facts)
{
    return { facts.st_dev, facts.st_ino, facts.st_size, facts.st_mtim.tv_sec * 1'000'000'000 + facts.st_mtim.tv_nsec };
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
        fFirst[KeyOf(now)] = first;
    }

    TFileId FirstOf(const TFileId& file)
    {
        const std::lock_guard lock(fLock);
        const auto found = fFirst.find(KeyOf(file));
        return found == fFirst.end() ? file : found->second;
    }

private:
    using TKey = std::tuple<quint64, quint64, qint64>;

    static TKey KeyOf(const TFileId& file) { return { file.Volume, file.Number, file.Created }; }

    std::mutex fLock;
    std::map<TKey, TFileId> fFirst;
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

TFileId IEIdOfFile(const QString& path)
{
    return IEIdOfFile(AT_FDCWD, QFile::encodeName(path));
}

TFileId IEIdOfFile(int folder, const QByteArray& name)
{
    const int file = openat(folder, name.constData(), O_PATH | O_NOFOLLOW | O_CLOEXEC);
    if (file < 0)
        return {};
    const auto end = qScopeGuard([file] { close(file); });
    return IEIdOfFile(file);
}

TFileId IEIdOfFile(int descriptor)
{
    struct statx facts = {};
    if (statx(descriptor, "", AT_EMPTY_PATH, STATX_TYPE | STATX_INO | STATX_BTIME, &facts) != 0)
        return {};
    TFileId id = IEIdFromFacts(facts);
    id.NumberLasts = HasLastingNumbers(descriptor, facts);
    return id;
}

TFileId IEIdFromFacts(const struct statx& facts)
{
    const qint64 created =
        facts.stx_mask & STATX_BTIME ? facts.stx_btime.tv_sec * 1'000'000'000 + facts.stx_btime.tv_nsec : 0;
    return { makedev(facts.stx_dev_major, facts.stx_dev_minor), facts.stx_ino, created, S_ISDIR(facts.stx_mode),
        S_ISLNK(facts.stx_mode) };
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

bool TFileStamp::IsOf(const TFileId& file) const
{
    return Size < 0 || !file.Exists() || file.IsLink || !file.NumberLasts
        || (Device == file.Volume && File == file.Number);
}

TFileStamp IEStampOfFile(int descriptor)
{
    struct stat facts;
    return fstat(descriptor, &facts) == 0 ? StampFrom(facts) : TFileStamp();
}

TFileStamp IEStampOfFile(const QString& path)
{
    return IEStampOfFile(QFile::encodeName(path));
}

TFileStamp IEStampOfFile(const QByteArray& path)
{
    struct stat facts;
    return stat(path.constData(), &facts) == 0 ? StampFrom(facts) : TFileStamp();
}
