#include "platform/TemporaryFile.h"

#include "platform/Drives.h"
#include "platform/OpenFolder.h"

#include <QRandomGenerator>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <ctime>

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

constexpr int NumberBase = 36, NumberLength = 13; // digits of 64 bits

QByteArray NewName()
{
    const quint64 number = QRandomGenerator::global()->generate64();
    return TTemporaryFile::Prefix + QByteArray::number(number, NumberBase).rightJustified(NumberLength, '0');
}

// Fails where the name is taken.
int GiveName(int handle, int folder, const QByteArray& name)
{
    const bool isDone =
        linkat(AT_FDCWD, PathOfHandle(handle).constData(), folder, name.constData(), AT_SYMLINK_FOLLOW) == 0;
    return isDone ? 0 : errno;
}

bool IsNameOfOurs(const QByteArray& name)
{
    const auto isDigit = [](char c) { return (c >= '0' && c <= '9') || (c >= 'a' && c <= 'z'); };
    const qsizetype start = qsizetype(strlen(TTemporaryFile::Prefix));
    return name.startsWith(TTemporaryFile::Prefix) && name.size() == start + NumberLength
        && std::all_of(name.begin() + start, name.end(), isDigit);
}

bool IsLocked(int folder, const QByteArray& name)
{
    const int file = openat(folder, name.constData(), O_RDONLY | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC);
    const bool isLocked = flock(file, LOCK_SH | LOCK_NB) != 0 && errno == EWOULDBLOCK;
    close(file);
    return isLocked;
}

} // namespace

TTemporaryFile::~TTemporaryFile()
{
    if (HasName())
        unlinkat(fFolder, fName.constData(), 0);
}

int TTemporaryFile::Create(const TOpenFolder& folder, mode_t mode)
{
    fFolder = folder.Handle();
    const int unnamed = openat(fFolder, ".", O_TMPFILE | O_RDWR | O_CLOEXEC, mode);
    if (unnamed >= 0 || (errno != EOPNOTSUPP && errno != EISDIR && errno != EINVAL && errno != ENOENT))
        return unnamed;
    for (;;) {
        const QByteArray name = NewName();
        const int named = openat(fFolder, name.constData(), O_CREAT | O_EXCL | O_RDWR | O_CLOEXEC, mode);
        if (named >= 0)
            fName = name;
        if (named >= 0 || errno != EEXIST)
            return named;
    }
}

// Some network drives send a file only when it is closed, renamed or read, and tell only the one who does that when it
// fails.
int TTemporaryFile::CheckArrived(int handle, qint64 size)
{
    if (!HasName())
        return 0;
    if (close(dup(handle)) != 0)
        return errno;
    char first;
    posix_fadvise(handle, 0, 0, POSIX_FADV_DONTNEED); // else the system reads what it has just written
    const ssize_t read = pread(handle, &first, 1, 0);
    fCanBeRead = read >= 0 || errno != EPERM;
    const bool isThere = read == (size > 0) || !fCanBeRead;
    const qint64 arrived = IEStampOfFile(handle).Size;
    return isThere && (arrived == size || arrived == 0) ? 0 : EREMOTEIO; // 0: not every server tells it
}

bool TTemporaryFile::EndsClosed(int handle) const
{
    return HasName() && !DriveOf(handle).WritesAtOnce;
}

int TTemporaryFile::TakeName(int handle, const QByteArray& name)
{
    if (!HasName())
        return GiveName(handle, fFolder, name);
    const int error = MoveWithoutReplacing(fFolder, fName.constData(), fFolder, name.constData());
    if (error == 0)
        fName.clear();
    return error;
}

int TTemporaryFile::PrepareToReplace(int handle)
{
    while (!HasName()) {
        const QByteArray own = NewName();
        if (const int error = GiveName(handle, fFolder, own); error == 0)
            fName = own;
        else if (error != EEXIST)
            return error;
    }
    return 0;
}

int TTemporaryFile::Replace(const QByteArray& name, const TIsMeant& isMeant)
{
    const int error = MoveReplacing(fFolder, fName.constData(), fFolder, name.constData(), isMeant, !fCanBeRead);
    if (error == 0)
        fName.clear();
    return error;
}

void TTemporaryFile::RemoveLeftovers(const TOpenFolder& folder)
{
    constexpr time_t LongestPause = 600; // seconds; what was written to since may belong to a running program
    std::vector<TOpenFolder::TItem> items;
    (void)folder.Read(items);
    for (const auto& [name, isFolder, isLink] : items) {
        struct stat facts; // some network drives tell no time, but 0, while a file is open
        if (IsNameOfOurs(name) && fstatat(folder.Handle(), name.constData(), &facts, AT_SYMLINK_NOFOLLOW) == 0
            && S_ISREG(facts.st_mode) && facts.st_uid == getuid() && facts.st_mtim.tv_sec != 0
            && facts.st_mtim.tv_sec < time(nullptr) - LongestPause && !IsLocked(folder.Handle(), name))
            unlinkat(folder.Handle(), name.constData(), 0);
    }
}
