#include "suite/finder/FindData.h"

#include <QtEndian>

#include <fcntl.h>
#include <sys/stat.h>
#include <sys/xattr.h>

#include <optional>

namespace {

constexpr qint64 MillisecondsPerDay = 86'400'000;
constexpr qint64 DaysUntil1970 = 25'569;

TFileTime FileTimeOf(const struct statx_timestamp& time)
{
    return qint64(time.tv_sec) * 1000 + time.tv_nsec / 1'000'000;
}

TDateTime DateTimeOf(qint64 days, qint64 milliseconds)
{
    return double(days) + double(milliseconds) / MillisecondsPerDay;
}

// Asking the system takes a lock, and neighbouring files mostly are of one age.
qint64 SecondsAheadOfUtc(TFileTime time)
{
    thread_local time_t minute = -1;
    thread_local qint64 offset = 0;
    if (time_t asked = time / 60'000 * 60; asked != minute) {
        tm local = {};
        localtime_r(&asked, &local);
        minute = asked;
        offset = local.tm_gmtoff;
    }
    return offset;
}

// Written as a hexadecimal text, or by newer file servers as an empty text and a record.
std::optional<quint32> StoredDosAttributes(const char* path)
{
    constexpr int BitsInRecord = 12;
    char value[256] = {};
    ssize_t size = getxattr(path, "user.DOSATTRIB", value, sizeof value - 1);
    if (size > 2 && value[0] == '0' && value[1] == 'x')
        return quint32(strtoul(value, nullptr, 16));
    if (size >= BitsInRecord + 4 && value[0] == 0)
        return qFromLittleEndian<quint32>(value + BitsInRecord);
    return std::nullopt;
}

quint32 AttributesOf(const TFindData& data, const struct statx& facts)
{
    bool isFolder = S_ISDIR(facts.stx_mode);
    quint32 stored = StoredDosAttributes(data.NativePath.constData()).value_or(isFolder ? 0u : quint32(faArchive));
    quint32 bits = stored & (faArchive | faSystem);
    if (isFolder)
        bits |= faDirectory;
    if (data.Name.startsWith(u'.'))
        bits |= faHidden;
    if (!(facts.stx_mode & (S_IWUSR | S_IWGRP | S_IWOTH)))
        bits |= faReadonly;
    if (S_ISREG(facts.stx_mode) && facts.stx_blocks * 512 + facts.stx_blksize <= facts.stx_size)
        bits |= faSparseFile;
    return bits;
}

} // namespace

TDateTime FileTimeToLocalDateTime(TFileTime time)
{
    qint64 local = time + SecondsAheadOfUtc(time) * 1000 + DaysUntil1970 * MillisecondsPerDay;
    return DateTimeOf(local / MillisecondsPerDay, local % MillisecondsPerDay);
}

TDateTime EncodeDateTime(QDate date, QTime time)
{
    return DateTimeOf(date.isValid() ? QDate(1899, 12, 30).daysTo(date) : 0, time.msecsSinceStartOfDay());
}

bool ReadFindData(TFindData& data)
{
    const unsigned wanted = IEFactsOfId | STATX_BASIC_STATS | STATX_BTIME;
    constexpr int Flags = AT_STATX_DONT_SYNC | AT_NO_AUTOMOUNT;
    const char* path = data.NativePath.constData();
    struct statx facts = {};
    if (statx(AT_FDCWD, path, Flags | AT_SYMLINK_NOFOLLOW, wanted, &facts) != 0)
        return false;
    data.Id = IEIdFromFacts(facts, AT_FDCWD, path);
    bool isLink = S_ISLNK(facts.stx_mode);
    if (struct statx target = {}; isLink && statx(AT_FDCWD, path, Flags, wanted, &target) == 0)
        facts = target;
    data.Attributes = AttributesOf(data, facts) | (isLink ? quint32(faReparsePoint) : 0u);
    data.Size = S_ISDIR(facts.stx_mode) ? 0 : qint64(facts.stx_size);
    data.Modified = FileTimeOf(facts.stx_mtime);
    data.Accessed = FileTimeOf(facts.stx_atime);
    data.Created = facts.stx_mask & STATX_BTIME ? FileTimeOf(facts.stx_btime) : data.Modified;
    return true;
}
