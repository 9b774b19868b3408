#include "platform/MovingFiles.h"

#include "platform/Drives.h"
#include "platform/FreeName.h"
#include "platform/OpenFolder.h"
#include "platform/RenameByGnome.h"

#include <QDeadlineTimer>
#include <QFile>

#include <algorithm>
#include <cerrno>
#include <climits>
#include <cstdio>
#include <thread>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

// For what other programs do to a file on a network drive
constexpr int MostTimes = 20;
constexpr std::chrono::milliseconds Pause(30);
constexpr std::chrono::seconds Longest(2);

// Windows shares refuse to rename what any program has open, and file managers look into all that is new at once. The
// system's own say EACCES then, those of GNOME EINVAL, and KDE's say EIO for nearly all that fails.
int MoveOnceClosed(int folder, const char* name, int newFolder, const char* newName)
{
    const auto move = [&] { return renameat(folder, name, newFolder, newName) == 0 ? 0 : errno; };
    const auto mayBeOpen = [](int error) { return error == EACCES || error == EINVAL || error == EIO; };
    int error = move();
    if (!mayBeOpen(error) || DriveOf(newFolder).ReplacesOpenFiles)
        return error;
    for (const QDeadlineTimer end(Longest); mayBeOpen(error) && !end.hasExpired(); error = move())
        std::this_thread::sleep_for(Pause);
    return error;
}

// For file systems that can't refuse to replace: something empty takes the name, and may then be replaced.
int MoveOverPlaceholder(int folder, const char* name, int newFolder, const char* newName)
{
    struct stat facts;
    if (fstatat(folder, name, &facts, AT_SYMLINK_NOFOLLOW) != 0)
        return errno;
    const bool isFolder = S_ISDIR(facts.st_mode);
    const int made = isFolder ? mkdirat(newFolder, newName, 0700)
                              : openat(newFolder, newName, O_CREAT | O_EXCL | O_WRONLY | O_CLOEXEC, 0600);
    if (made < 0)
        return errno;
    if (!isFolder)
        close(made);
    const int error = MoveOnceClosed(folder, name, newFolder, newName);
    if (error == 0)
        return 0;
    if (isFolder || (fstatat(newFolder, newName, &facts, AT_SYMLINK_NOFOLLOW) == 0 && facts.st_size == 0))
        unlinkat(newFolder, newName, isFolder ? AT_REMOVEDIR : 0);
    return error;
}

int MoveIfFree(int folder, const char* name, int newFolder, const char* newName)
{
    struct stat facts;
    if (fstatat(newFolder, newName, &facts, AT_SYMLINK_NOFOLLOW) == 0)
        return EEXIST;
    return renameat(folder, name, newFolder, newName) == 0 ? 0 : errno;
}

int Move(int folder, const char* name, int newFolder, const char* newName)
{
    const TDrive& drive = DriveOf(newFolder);
    if (!drive.LetsSystemRename)
        return RenameByGnome(folder, name, newFolder, newName);
    if (renameat2(folder, name, newFolder, newName, RENAME_NOREPLACE) == 0)
        return 0;
    const int error = errno;
    if (error != EINVAL && error != EIO)
        return error;
    if (error == EIO && drive.ReplacesOpenFiles)
        return error;
    return (drive.TakesPlaceholders ? MoveOverPlaceholder : MoveIfFree)(folder, name, newFolder, newName);
}

bool Lists(const TOpenFolder& folder, const QByteArray& name)
{
    std::vector<TOpenFolder::TItem> items;
    return !folder.Read(items) || std::ranges::find(items, name, &TOpenFolder::TItem::Name) != items.end();
}

// Back to its name, or to the next free one where somebody has taken that meanwhile. On a Windows share, what a program
// still has open under the name seems to have it.
void MoveBack(int folder, const char* name, int oldFolder, const char* oldName)
{
    int error = Move(folder, name, oldFolder, oldName);
    if (const TOpenFolder there(PathOfHandle(oldFolder)); error == EEXIST && !Lists(there, oldName)) {
        renameat(folder, name, oldFolder, oldName);
        error = Lists(there, oldName) ? 0 : EEXIST; // where both names seem to be one file, nothing happens
    }
    while (error == EEXIST)
        error = Move(folder, name, oldFolder, FreeName(oldName, oldFolder).constData());
}

// By its own name, Linux may tell of a file that a program here has opened before others saved it anew. By another
// spelling of the name it asks the drive.
bool IsMeantByAnySpelling(int folder, const QByteArray& name, const TIsMeant& isMeant)
{
    struct stat facts;
    const QByteArray upper = name.toUpper(), other = upper == name ? name.toLower() : upper;
    return isMeant(name.constData())
        && (fstatat(folder, other.constData(), &facts, AT_SYMLINK_NOFOLLOW) != 0 || isMeant(other.constData()));
}

} // namespace

// Windows shares look whether a name is free before they give it away: another computer may take it in between.
int MoveWithoutReplacing(int folder, const char* from, int newFolder, const char* to)
{
    const TDrive& drive = DriveOf(newFolder);
    return (drive.KeepsNames || !drive.TakesPlaceholders ? Move : MoveOverPlaceholder)(folder, from, newFolder, to);
}

int MoveWithoutReplacing(int folder, const char* name, int newFolder, const char* newName, const TFileId& id)
{
    const auto isAnother = [&id](int place, const char* file) {
        return id.Exists() && !IEIsSameFile(IEIdOfFile(place, file), id);
    };
    if (isAnother(folder, name))
        return ESTALE;
    const int error = MoveWithoutReplacing(folder, name, newFolder, newName);
    if (error != 0 || !isAnother(newFolder, newName))
        return error;
    MoveBack(newFolder, newName, folder, name);
    return ESTALE;
}

int MoveWithoutReplacing(const QByteArray& from, const QByteArray& to, const TFileId& id)
{
    const auto folderOf = [](const QByteArray& path) {
        const qsizetype name = path.lastIndexOf('/') + 1;
        return name ? path.first(name) : QByteArray(".");
    };
    const auto nameIn = [](const QByteArray& path) { return path.constData() + path.lastIndexOf('/') + 1; };
    const TOpenFolder folder(folderOf(from));
    if (!folder.IsOpen())
        return errno;
    const TOpenFolder newFolder(folderOf(to));
    if (!newFolder.IsOpen())
        return errno;
    return MoveWithoutReplacing(folder.Handle(), nameIn(from), newFolder.Handle(), nameIn(to), id);
}

int MoveReplacing(int folder, const char* name, int newFolder, const char* newName, const TIsMeant& isMeant)
{
    if (!isMeant(newName))
        return ESTALE;
    const TDrive& drive = DriveOf(newFolder);
    if (drive.ReplacesOpenFiles)
        return renameat(folder, name, newFolder, newName) == 0 ? 0 : errno;
    QByteArray aside = newName;
    int error = EEXIST;
    while (error == EEXIST) {
        aside = aside.size() < NAME_MAX ? aside + '~' : FreeName(newName, newFolder);
        error = Move(newFolder, newName, newFolder, aside.constData());
    }
    if (error != 0)
        return error == ENOENT ? ESTALE : error;
    const bool isStillMeant =
        drive.TellsOfOpenFiles ? isMeant(aside.constData()) : IsMeantByAnySpelling(newFolder, aside, isMeant);
    error = isStillMeant ? Move(folder, name, newFolder, newName) : ESTALE;
    if (error == 0)
        unlinkat(newFolder, aside.constData(), 0);
    else
        MoveBack(newFolder, aside.constData(), newFolder, newName);
    return error == EEXIST ? ESTALE : error;
}

// For a second this computer remembers that there was no such name. Only reading the folder tells it otherwise.
bool AwaitReplaced(const QString& path)
{
    const QByteArray whole = QFile::encodeName(path), name = whole.sliced(whole.lastIndexOf('/') + 1);
    const TOpenFolder folder(whole.chopped(name.size()));
    struct stat facts;
    if (DriveOf(folder.Handle()).ReplacesOpenFiles || lstat(whole.constData(), &facts) == 0)
        return false;
    for (int times = 0; times < MostTimes; ++times, std::this_thread::sleep_for(Pause)) {
        std::vector<TOpenFolder::TItem> items;
        std::ignore = folder.Read(items);
        const auto has = [&items](const QByteArray& one) {
            return std::ranges::find(items, one, &TOpenFolder::TItem::Name) != items.end();
        };
        if (has(name) || !has(name + '~'))
            return has(name);
    }
    return false;
}
