#include "platform/OpenFolder.h"

#include "platform/Drives.h"

#include <algorithm>
#include <cerrno>
#include <climits>
#include <cstring>
#include <tuple>
#include <utility>

#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

QByteArray PathOfHandle(int handle)
{
    return "/proc/self/fd/" + QByteArray::number(handle);
}

QByteArray PathOf(int handle)
{
    QByteArray path(PATH_MAX, Qt::Uninitialized);
    path.truncate(std::max<ssize_t>(0, readlink(PathOfHandle(handle).constData(), path.data(), size_t(path.size()))));
    return path;
}

int OpenToAsk(int folder, const QByteArray& name)
{
    const auto isOutdated = [](int place, const QByteArray& path) {
        struct statx facts;
        return statx(place, path.constData(), AT_EMPTY_PATH | AT_STATX_FORCE_SYNC, STATX_BASIC_STATS, &facts) != 0
            && errno == ESTALE;
    };
    const auto find = [&] { return openat(folder, name.constData(), O_PATH | O_NOFOLLOW | O_CLOEXEC); };
    const TDrive drive = folder == AT_FDCWD ? TDrive { .IsNetwork = true, .LooksUpNames = false } : DriveOf(folder);
    if (!drive.LooksUpNames)
        std::ignore = isOutdated(folder, name.first(name.lastIndexOf('/') + 1));
    const int known = find();
    if (known < 0 || !drive.RemembersFiles() || !isOutdated(known, {}))
        return known;
    close(known);
    return find(); // Windows shares have noticed it now
}

TOpenFolder::TOpenFolder(const QByteArray& path)
    : fHandle(open(path.constData(), O_PATH | O_DIRECTORY | O_CLOEXEC))
{ }

TOpenFolder::TOpenFolder(const TOpenFolder& parent, const QByteArray& name)
    : fHandle(openat(parent.fHandle, name.constData(), O_PATH | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC))
{ }

TOpenFolder::~TOpenFolder()
{
    if (fHandle >= 0)
        close(fHandle);
}

TOpenFolder::TOpenFolder(TOpenFolder&& other) noexcept
    : fHandle(std::exchange(other.fHandle, -1))
{ }

TOpenFolder& TOpenFolder::operator=(TOpenFolder&& other) noexcept
{
    std::swap(fHandle, other.fHandle);
    return *this;
}

int TOpenFolder::OpenToRead() const
{
    return openat(fHandle, ".", O_RDONLY | O_DIRECTORY | O_CLOEXEC);
}

bool TOpenFolder::Read(std::vector<TItem>& items) const
{
    const int handle = OpenToRead();
    DIR* const stream = handle < 0 ? nullptr : fdopendir(handle);
    if (!stream)
        return false;
    errno = 0;
    while (const dirent* item = readdir(stream)) {
        if (strcmp(item->d_name, ".") == 0 || strcmp(item->d_name, "..") == 0)
            continue;
        struct stat facts = {};
        if (item->d_type == DT_UNKNOWN) // not every file system tells it here
            fstatat(handle, item->d_name, &facts, AT_SYMLINK_NOFOLLOW);
        items.push_back({ item->d_name, item->d_type == DT_DIR || S_ISDIR(facts.st_mode),
            item->d_type == DT_LNK || S_ISLNK(facts.st_mode) });
        errno = 0;
    }
    const int error = errno;
    closedir(stream);
    errno = error;
    return error == 0;
}

bool TOpenFolder::Sync() const
{
    const int handle = OpenToRead();
    if (handle < 0)
        return errno == EACCES; // one may write into it, but not read it
    const int error = fsync(handle) == 0 || errno == EINVAL ? 0 : errno; // some file systems know no such thing
    close(handle);
    errno = error;
    return error == 0;
}
