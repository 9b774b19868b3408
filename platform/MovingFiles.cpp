#include "platform/MovingFiles.h"

#include "platform/Aside.h"
#include "platform/Drives.h"
#include "platform/FreeName.h"
#include "platform/MovingByGnome.h"
#include "platform/OpenFolder.h"

#include <QDeadlineTimer>
#include <QFile>
#include <QRandomGenerator>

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

// The drive may have gone away: then it goes when that is back, if it is still the one that was made here.
void RemovePlaceholder(const QByteArray& place, const QByteArray& name, const TFileStamp& made)
{
    const auto remove = [=] {
        constexpr std::chrono::seconds Moment(2);
        const TOpenFolder folder(place);
        const int file = openat(folder.Handle(), name.constData(), O_RDONLY | O_NOFOLLOW | O_CLOEXEC);
        if (file < 0)
            return folder.IsOpen() && errno == ENOENT;
        char first; // else some drives tell what was so before
        const ssize_t size = pread(file, &first, 1, 0);
        const qint64 time = IEStampOfFile(file).Time;
        close(file);
        const bool isTime =
            IEMayBeSameTime(time, made.Time) || std::chrono::abs(std::chrono::nanoseconds(time - made.Time)) < Moment;
        const bool isOurs = size == 0 && isTime;
        return size >= 0 && (!isOurs || unlinkat(folder.Handle(), name.constData(), 0) == 0);
    };
    if (!remove())
        TryUntilDone(remove);
}

// For file systems that can't refuse to replace: something empty takes the name, and may then be replaced. A folder
// replaces nothing that isn't empty, and in GNOME's and KDE's places not even that.
int MoveOverPlaceholder(int folder, const char* name, int newFolder, const char* newName)
{
    struct stat facts;
    if (fstatat(folder, name, &facts, AT_SYMLINK_NOFOLLOW) != 0)
        return errno;
    if (S_ISDIR(facts.st_mode))
        return fstatat(newFolder, newName, &facts, AT_SYMLINK_NOFOLLOW) == 0
            ? EEXIST
            : MoveOnceClosed(folder, name, newFolder, newName);
    const int made = openat(newFolder, newName, O_CREAT | O_EXCL | O_WRONLY | O_CLOEXEC, 0600);
    if (made < 0)
        return errno;
    const TFileStamp stamp = IEStampOfFile(made);
    close(made);
    const int error = MoveOnceClosed(folder, name, newFolder, newName);
    if (error != 0)
        RemovePlaceholder(PathOf(newFolder), newName, stamp);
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
    return (drive.WritesAtOnce ? MoveOverPlaceholder : MoveIfFree)(folder, name, newFolder, newName);
}

bool IsIn(const std::vector<TOpenFolder::TItem>& items, const QByteArray& name)
{
    return std::ranges::find(items, name, &TOpenFolder::TItem::Name) != items.end();
}

bool Lists(const TOpenFolder& folder, const QByteArray& name)
{
    std::vector<TOpenFolder::TItem> items;
    return !folder.Read(items) || IsIn(items, name);
}

// Back to its name, or to the next free one where somebody has taken that meanwhile. On a Windows share, what a program
// still has open under the name seems to have it.
int MoveBack(int folder, const char* name, int oldFolder, const char* oldName)
{
    int error = Move(folder, name, oldFolder, oldName);
    if (const TOpenFolder there(PathOfHandle(oldFolder));
        error == EEXIST && !DriveOf(oldFolder).TellsOfOpenFiles && !Lists(there, oldName)) {
        renameat(folder, name, oldFolder, oldName);
        error = Lists(there, oldName) ? 0 : EEXIST; // where both names seem to be one file, nothing happens
    }
    while (error == EEXIST)
        error = Move(folder, name, oldFolder, FreeName(oldName, oldFolder).constData());
    return error;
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

// Of a file that is about to be replaced or to replace it, without asking the drive once more.
TFileStamp StampOf(int folder, const char* name)
{
    struct stat facts;
    return fstatat(folder, name, &facts, AT_SYMLINK_NOFOLLOW) == 0 ? IEStampFrom(facts) : TFileStamp();
}

// A file that has stepped aside, or may have done so: a drive that goes away may have done what it reports as failed.
// Once it is back, often as another mount, it knows files only by their names, sizes and times.
struct TStepAside
{
    QByteArray Folder, Name, Aside; // the file's own name, and the other one
    QByteArray NewFolder, NewName; // where the new file is before
    TFileStamp Old, New;
    bool IsAside = false, IsReplaced = false; // for sure
    bool MayKeepName = false; // something empty may have it for the new file

    bool IsOld(const TFileStamp& file) const
    {
        return file.Size >= 0 && file.Size == Old.Size && IEMayBeSameTime(file.Time, Old.Time);
    }

    bool IsNew(const TFileStamp& file) const // it gets its time when it is closed
    {
        return IsReplaced
            ? file.Size >= 0
            : file.Size == New.Size && file.Time >= New.Time && !IsOld(file) && !Lists(TOpenFolder(NewFolder), NewName);
    }

    // The old file goes if the new one is there, else it comes back, as it does when others have written to it.
    TWhoIsThere PutInOrder() const
    {
        const TOpenFolder folder(Folder);
        std::vector<TOpenFolder::TItem> items;
        const bool isOther = !DriveOf(folder.Handle()).HasFilesAside(); // as the empty place of the drive
        if (!folder.IsOpen() || isOther || !folder.Read(items))
            return TWhoIsThere::Unknown;
        const auto ask = [&](const QByteArray& name, TFileStamp& stamp) {
            if (!IsIn(items, name))
                return true;
            const int file = OpenToAsk(folder.Handle(), name);
            stamp = file >= 0 ? IEStampOfFile(file) : TFileStamp();
            close(file);
            return stamp.Size >= 0;
        };
        TFileStamp named, aside;
        if (!ask(Name, named) || !ask(Aside, aside))
            return TWhoIsThere::Unknown;
        if (MayKeepName && named.Size == 0 && New.Size > 0) {
            if (unlinkat(folder.Handle(), Name.constData(), 0) != 0)
                return TWhoIsThere::Unknown;
            named = {};
        }
        const bool isNewThere = IsNew(named);
        int error = 0;
        if (isNewThere && IsOld(aside))
            error = unlinkat(folder.Handle(), Aside.constData(), 0);
        else if (IsAside ? aside.Size >= 0 : IsOld(aside) && !IsOld(named))
            error = MoveBack(folder.Handle(), Aside.constData(), folder.Handle(), Name.constData());
        return error ? TWhoIsThere::Unknown : isNewThere ? TWhoIsThere::NewFile : TWhoIsThere::OldFile;
    }
};

// "photo.jpg~". In a cloud, two computers may do so at once, and what has the name there is deleted:
// "photo.jpg~k3f9qa".
QByteArray NameAside(const QByteArray& name, int folder)
{
    constexpr int Base = 36, Length = 6;
    QByteArray ending = "~";
    if (!DriveOf(folder).WritesAtOnce)
        while (ending.size() <= Length)
            ending += QByteArray::number(QRandomGenerator::global()->bounded(Base), Base);
    return name.size() + ending.size() <= NAME_MAX ? name + ending : FreeName(name, folder);
}

// Answers 0 or the system's error.
int StepAside(int folder, const char* name, QByteArray& aside)
{
    int error = EEXIST;
    for (aside = name; error == EEXIST;) {
        aside = NameAside(aside, folder);
        error = Move(folder, name, folder, aside.constData());
    }
    return error;
}

// A file in a cloud whose line broke while it went back to its name. The program that serves it may have done what it
// reports as failed, and goes on for minutes with what was so before. It tells the truth again as soon as the file gets
// a name that nobody has had.
struct TAstray
{
    QByteArray Folder, Name;
    QByteArrayList Names; // that it may have, its own behind the one that it had aside

    TWhoIsThere PutInOrder()
    {
        const TOpenFolder folder(Folder);
        const int there = folder.Handle();
        if (!folder.IsOpen() || !DriveOf(there).HasFilesAside()) // as the empty place of the drive
            return TWhoIsThere::Unknown;
        struct stat facts;
        const auto found = std::ranges::find_if(Names, [&](const QByteArray& name) {
            return fstatat(there, name.constData(), &facts, AT_SYMLINK_NOFOLLOW) == 0 || errno != ENOENT;
        });
        if (found == Names.end()) // others have taken it away
            return TWhoIsThere::OldFile;
        const QByteArray now = *found, next = NameAside(Name, there);
        Names += next;
        const bool isKnown = renameat(there, now.constData(), there, next.constData()) == 0;
        return isKnown && MoveBack(there, next.constData(), there, Name.constData()) == 0 ? TWhoIsThere::OldFile
                                                                                          : TWhoIsThere::Unknown;
    }
};

// Answers 0 or the system's error: then it comes back when the drive does.
int ComeBack(const TFileAside& noted, const QByteArray& aside, int folder, const char* name)
{
    const int error = MoveBack(folder, aside.constData(), folder, name);
    if (error != 0 && DriveOf(folder).HasFilesAside())
        std::ignore = noted.Await(
            [old = TAstray { PathOf(folder), name, { aside, name } }]() mutable { return old.PutInOrder(); });
    return error;
}

// A cloud is known as it was minutes ago, and what others have saved there since would be lost. Only when a file gets
// another name, the truth about it is told. It goes back before it is replaced, so that its server keeps what belongs
// to it, as links and earlier versions.
int ReplaceInCloud(int folder, const char* name, int newFolder, const char* newName, const TIsMeant& isMeant)
{
    QByteArray aside;
    bool isStillMeant = true; // some servers let files be changed, but give them no other name
    if (StepAside(newFolder, newName, aside) == 0) {
        const TFileAside noted(PathOf(newFolder) + '/' + newName, aside);
        isStillMeant = isMeant(aside.constData());
        if (const int error = ComeBack(noted, aside, newFolder, newName))
            return error;
    }
    if (!isStillMeant || !isMeant(newName))
        return ESTALE;
    return renameat(folder, name, newFolder, newName) == 0 ? 0 : errno;
}

} // namespace

// Windows shares look whether a name is free before they give it away: another computer may take it in between.
int MoveWithoutReplacing(int folder, const char* from, int newFolder, const char* to)
{
    const TDrive& drive = DriveOf(newFolder);
    return (drive.KeepsNames || !drive.WritesAtOnce ? Move : MoveOverPlaceholder)(folder, from, newFolder, to);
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

int MoveReplacing(
    int folder, const char* name, int newFolder, const char* newName, const TIsMeant& isMeant, bool stepsAside)
{
    const TDrive& drive = DriveOf(newFolder);
    if (!drive.LetsSystemRename)
        return ReplaceByGnome(folder, name, newFolder, newName, isMeant);
    if (!drive.WritesAtOnce && !stepsAside)
        return ReplaceInCloud(folder, name, newFolder, newName, isMeant);
    if (!isMeant(newName))
        return ESTALE;
    if (drive.ReplacesOpenFiles && !stepsAside)
        return renameat(folder, name, newFolder, newName) == 0 ? 0 : errno;
    TStepAside old { PathOf(newFolder), newName, {}, PathOf(folder), name, StampOf(newFolder, newName),
        StampOf(folder, name) };
    QByteArray& aside = old.Aside;
    int error = StepAside(newFolder, newName, aside);
    const TFileAside noted(old.Folder + '/' + newName, aside);
    old.IsAside = error == 0;
    if (old.IsAside) {
        const bool isStillMeant =
            drive.TellsOfOpenFiles ? isMeant(aside.constData()) : IsMeantByAnySpelling(newFolder, aside, isMeant);
        error = isStillMeant ? Move(folder, name, newFolder, newName) : ESTALE;
        old.IsReplaced = error == 0;
        old.MayKeepName = isStillMeant && error != 0 && error != EEXIST; // else it is somebody else's
        if (old.IsReplaced && unlinkat(newFolder, aside.constData(), 0) == 0)
            return 0;
    } else if (error == ENOENT) {
        error = ESTALE;
    }
    const auto putInOrder = [old] { return old.PutInOrder(); };
    if (old.IsReplaced) {
        TryUntilDone([=] { return putInOrder() != TWhoIsThere::Unknown; });
        return 0;
    }
    TWhoIsThere found = putInOrder();
    if (found == TWhoIsThere::Unknown)
        found = noted.Await(putInOrder);
    if (found == TWhoIsThere::NewFile)
        return 0;
    return error == EEXIST ? ESTALE : error;
}

int RemoveMeant(int folder, const char* name, const TFileId& id, const TIsMeant& isMeant)
{
    const auto remove = [&](const char* now) {
        return !isMeant(now) ? ESTALE : unlinkat(folder, now, 0) == 0 ? 0 : errno;
    };
    const bool looksLikeOthers = !id.NumberLasts && id.Created == 0; // as all files do on a phone
    if (!id.Exists() || (looksLikeOthers && DriveOf(folder).WritesAtOnce))
        return remove(name);
    if (!isMeant(name))
        return ESTALE;
    QByteArray aside;
    if (StepAside(folder, name, aside) != 0) // the disk is too full or locked, or its server gives no other names
        return remove(name);
    const TFileAside noted(PathOf(folder) + '/' + name, aside);
    const int error = remove(aside.constData());
    if (error != 0)
        std::ignore = ComeBack(noted, aside, folder, name);
    return error;
}

QByteArray NameBeforeAside(const QByteArray& name)
{
    const qsizetype mark = name.lastIndexOf('~');
    return mark > 0 && name.indexOf('.', mark) < 0 ? name.first(mark) : QByteArray();
}

// For a second this computer remembers that there was no such name. Only reading the folder tells it otherwise.
bool AwaitReplaced(const QString& path)
{
    const QByteArray whole = QFile::encodeName(path), name = whole.sliced(whole.lastIndexOf('/') + 1);
    const TOpenFolder folder(whole.chopped(name.size()));
    struct stat facts;
    if (!DriveOf(folder.Handle()).HasFilesAside() || lstat(whole.constData(), &facts) == 0)
        return false;
    for (int times = 0; times < MostTimes; ++times, std::this_thread::sleep_for(Pause)) {
        std::vector<TOpenFolder::TItem> items;
        std::ignore = folder.Read(items);
        const auto isAside = [&name](const TOpenFolder::TItem& item) { return NameBeforeAside(item.Name) == name; };
        if (IsIn(items, name) || std::ranges::none_of(items, isAside))
            return IsIn(items, name);
    }
    return false;
}
