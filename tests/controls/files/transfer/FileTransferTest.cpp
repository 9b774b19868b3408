#include "controls/files/transfer/FileTransfer.h"

#include "controls/commands/MovedFiles.h"
#include "controls/files/transfer/FileOperations.h"
#include "platform/BriefWork.h"
#include "platform/SafeFile.h"
#include "platform/TemporaryFile.h"
#include "platform/Ticket.h"
#include "tests/controls/files/Fixture.h"
#include "tests/support/Follow.h"

#include <QDirIterator>
#include <QScopeGuard>
#include <QStandardPaths>

#include <cstdarg>

#include <dlfcn.h>
#include <fcntl.h>
#include <linux/magic.h>
#include <poll.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/vfs.h>
#include <sys/xattr.h>
#include <unistd.h>

static std::function<void(int file)> OnSync;
static bool SyncFails = false;

static std::function<void()> OnUnlink, OnRename;

// In place of the system's.
extern "C" int fsync(int file)
{
    if (OnSync)
        OnSync(file);
    if (std::exchange(SyncFails, false)) {
        errno = EIO;
        return -1;
    }
    return int(syscall(SYS_fsync, file));
}

static bool KnowsUnnamedFiles = true; // unlike a stick

extern "C" int openat(int folder, const char* name, int flags, ...)
{
    va_list more;
    va_start(more, flags);
    const mode_t mode = (flags & (O_CREAT | O_TMPFILE)) != 0 ? va_arg(more, mode_t) : 0;
    va_end(more);
    if (!KnowsUnnamedFiles && (flags & O_TMPFILE) == O_TMPFILE) {
        errno = EOPNOTSUPP;
        return -1;
    }
    return int(syscall(SYS_openat, folder, name, flags, mode));
}

extern "C" int unlinkat(int folder, const char* name, int flags)
{
    if (OnUnlink)
        OnUnlink();
    return int(syscall(SYS_unlinkat, folder, name, flags));
}

extern "C" int renameat2(int folder, const char* name, int newFolder, const char* newName, unsigned flags)
{
    if (const auto call = std::exchange(OnRename, {}))
        call();
    return int(syscall(SYS_renameat2, folder, name, newFolder, newName, flags));
}

static bool HidesTimes = false; // of open files, as some network drives

extern "C" int fstat(int file, struct stat* facts) noexcept
{
    const int result = fstatat(file, "", facts, AT_EMPTY_PATH);
    if (HidesTimes)
        facts->st_atim = facts->st_mtim = facts->st_ctim = {};
    return result;
}

static bool IsOnCard = false, IsOnShare = false;

extern "C" int fstatfs(int file, struct statfs* facts) noexcept
{
    const int result = int(syscall(SYS_fstatfs, file, facts));
    if (IsOnCard || IsOnShare)
        facts->f_type = IsOnCard ? MSDOS_SUPER_MAGIC : SMB2_SUPER_MAGIC;
    return result;
}

// What a volume has told counts until the mounts change: here they always have.
extern "C" int poll(struct pollfd* files, nfds_t count, int milliseconds)
{
    static const auto wait = reinterpret_cast<decltype(&poll)>(dlsym(RTLD_NEXT, "poll"));
    return count == 1 && files->events == POLLPRI ? 1 : wait(files, count, milliseconds);
}

static bool CopiesNothing = false; // but says so of no file, as some network drives

extern "C" ssize_t copy_file_range(int from, off_t* place, int to, off_t* newPlace, size_t size, unsigned flags)
{
    return CopiesNothing ? 0 : syscall(SYS_copy_file_range, from, place, to, newPlace, size, flags);
}

static bool CardDies = false;

extern "C" ssize_t read(int file, void* data, size_t size)
{
    if (!CardDies)
        return syscall(SYS_read, file, data, size);
    errno = EIO;
    return -1;
}

namespace {

constexpr char Tags[] = "user.xdg.tags";

QByteArray TagsOf(const QString& path)
{
    char value[100];
    const ssize_t size = getxattr(qPrintable(path), Tags, value, sizeof value);
    return { value, std::max<ssize_t>(size, 0) };
}

QStringList Transfer(TFileTransfer::TKind kind, const QStringList& sources, const QString& folder,
    TFileTransfer::TAnswer answer = TFileTransfer::KeepBoth)
{
    TFileTransfer transfer;
    transfer.Kind = kind;
    transfer.Sources = Follow(sources);
    transfer.NoteSources();
    transfer.Target = Follow({ folder });
    transfer.OnConflict = [answer](const QString&, const QString&) { return answer; };
    transfer.Run();
    return transfer.Errors;
}

} // namespace

TEST(FileTransfer, CopiesFoldersWithTheirTimes)
{
    TTestFolder folder;
    folder.Write("from/a.txt", "one");
    folder.Write("from/deep/b.txt", QByteArray(9 << 20, 'b'));
    ASSERT_TRUE(QFile::link("a.txt", folder.Path("from/link")));
    QDateTime old = QDateTime::fromSecsSinceEpoch(1000000000);
    QFile file(folder.Path("from/a.txt"));
    ASSERT_TRUE(file.open(QIODevice::ReadWrite) && file.setFileTime(old, QFile::FileModificationTime));
    file.close();
    const bool hasTags = setxattr(qPrintable(folder.Path("from")), Tags, "1", 1, 0) == 0
        && setxattr(qPrintable(folder.Path("from/a.txt")), Tags, "2", 1, 0) == 0;

    folder.MakeFolder("to");
    EXPECT_EQ(Transfer(TFileTransfer::Copy, { folder.Path("from") }, folder.Path("to")), QStringList());
    EXPECT_EQ(folder.Read("to/from/a.txt"), "one");
    EXPECT_EQ(folder.Read("to/from/deep/b.txt"), folder.Read("from/deep/b.txt"));
    EXPECT_TRUE(QFileInfo(folder.Path("to/from/link")).isSymLink());
    EXPECT_EQ(QFileInfo(folder.Path("to/from/a.txt")).lastModified(), old);
    EXPECT_EQ(folder.Names("to/from"), QStringList({ "a.txt", "deep", "link" })); // no part of a file is left
    if (hasTags) {
        EXPECT_EQ(TagsOf(folder.Path("to/from")), "1");
        EXPECT_EQ(TagsOf(folder.Path("to/from/a.txt")), "2");
    }
}

TEST(FileTransfer, CopiesFromADiscCanBeChangedAndBelongToTheGroupOfTheirFolder)
{
    TTestFolder folder;
    const QByteArray photo = folder.Write("album/a.jpg", "one").toLocal8Bit(),
                     album = folder.Path("album").toLocal8Bit();
    folder.MakeFolder("to");
    ASSERT_EQ(chmod(qPrintable(folder.Path("to")), 02770), 0);
    chmod(photo.constData(), 0400);
    chmod(album.constData(), 0500);
    EXPECT_EQ(Transfer(TFileTransfer::Copy, { folder.Path("album") }, folder.Path("to")), QStringList());
    chmod(album.constData(), 0700); // else it can't be removed
    const auto modeOf = [&](const char* name) {
        struct stat facts = {};
        stat(qPrintable(folder.Path(name)), &facts);
        return facts.st_mode & 07777;
    };
    EXPECT_EQ(modeOf("to/album"), 02700u);
    EXPECT_EQ(modeOf("to/album/a.jpg"), 0600u);
}

TEST(FileTransfer, CopiesHaveTheRightsOfNewFilesButAGroupKeepsItsOwn)
{
    constexpr struct
    {
        mode_t Target, Album, Photo, NewAlbum, NewPhoto;
        bool IsOnCard = false;
    } Cases[] = {
        { 0755, 0775, 0664, 0750, 0640 },
        { 02770, 0775, 0664, 02770, 0660 },
        { 02770, 0755, 0664, 02750, 0660 },
        { 02770, 0700, 0600, 02700, 0600 },
        { 0755, 0700, 0700, 0750, 0640, true },
        { 0755, 0777, 0777, 0750, 0640, true },
    };
    const auto end = qScopeGuard([before = umask(027)] {
        umask(before);
        IsOnCard = false;
    });
    for (const auto& [target, album, photo, newAlbum, newPhoto, isOnCard] : Cases)
        for (const TFileTransfer::TKind kind : { TFileTransfer::Copy, TFileTransfer::Move }) {
            QTemporaryDir other("/dev/shm/transferXXXXXX");
            if (kind == TFileTransfer::Move && (!isOnCard || !other.isValid()))
                continue;
            TTestFolder folder;
            chmod(qPrintable(folder.Write("album/a.jpg", "one")), photo);
            chmod(qPrintable(folder.Path("album")), album);
            chmod(qPrintable(other.path()), target);
            IsOnCard = isOnCard;
            EXPECT_EQ(Transfer(kind, { folder.Path("album") }, other.path()), QStringList());
            struct stat madeAlbum = {}, madePhoto = {};
            stat(qPrintable(other.filePath("album")), &madeAlbum);
            stat(qPrintable(other.filePath("album/a.jpg")), &madePhoto);
            EXPECT_EQ(madeAlbum.st_mode & 07777, newAlbum) << std::oct << album << " in " << target;
            EXPECT_EQ(madePhoto.st_mode & 07777, newPhoto) << std::oct << photo << " in " << target;
        }
}

TEST(FileTransfer, KeepsTheDateAlsoWhereAServerEndsTheWritingWithTheName)
{
    const TTestFolder folder;
    const QDateTime old = QDateTime::fromSecsSinceEpoch(1000000000);
    QFile file(folder.Write("a", "one"));
    ASSERT_TRUE(file.open(QIODevice::ReadWrite) && file.setFileTime(old, QFile::FileModificationTime));
    file.close();
    folder.MakeFolder("to");
    KnowsUnnamedFiles = false;
    OnRename = [&] {
        for (const QFileInfo& part : QDir(folder.Path("to")).entryInfoList(QDir::Files | QDir::Hidden))
            EXPECT_EQ(utimensat(AT_FDCWD, qPrintable(part.filePath()), nullptr, 0), 0);
    };
    EXPECT_EQ(Transfer(TFileTransfer::Copy, { folder.Path("a") }, folder.Path("to")), QStringList());
    KnowsUnnamedFiles = true;
    EXPECT_FALSE(std::exchange(OnRename, {}));
    EXPECT_EQ(QFileInfo(folder.Path("to/a")).lastModified(), old);
}

TEST(FileTransfer, KeepsTheDateAlsoWhereADriveTellsItOnlyOfClosedFiles)
{
    const QDateTime old = QDateTime::fromSecsSinceEpoch(1000000000);
    for (const TFileTransfer::TKind kind : { TFileTransfer::Copy, TFileTransfer::Move }) {
        const TTestFolder folder;
        const QTemporaryDir other("/dev/shm/transferXXXXXX");
        QFile file(folder.Write("a", "one"));
        ASSERT_TRUE(file.open(QIODevice::ReadWrite) && file.setFileTime(old, QFile::FileModificationTime));
        file.close();
        HidesTimes = true;
        EXPECT_EQ(Transfer(kind, { folder.Path("a") }, other.path()), QStringList());
        HidesTimes = false;
        EXPECT_EQ(QFileInfo(other.filePath("a")).lastModified(), old);
    }
}

TEST(FileTransfer, ClearsAwayWhatAKilledCopyLeft)
{
    const TTestFolder folder;
    const QString prefix = TTemporaryFile::Prefix;
    const QStringList names = { prefix + "0123456789abc", prefix + "0123456789abd", prefix + "my-own-photos",
        ".new-0123456789abc" };
    for (const QString& name : names) {
        folder.Write("to/" + name, "part");
        QFile file(folder.Path("to/" + name));
        if (name.endsWith("bd")) // this one may still be growing
            continue;
        ASSERT_TRUE(file.open(QIODevice::ReadWrite)
            && file.setFileTime(QDateTime::currentDateTime().addDays(-1), QFile::FileModificationTime));
    }
    EXPECT_EQ(Transfer(TFileTransfer::Copy, { folder.Write("a.txt") }, folder.Path("to")), QStringList());
    for (const QString& name : names)
        EXPECT_EQ(QFile::exists(folder.Path("to/" + name)), name != names[0]) << qPrintable(name);
}

TEST(FileTransfer, LeavesAloneWhatAnotherOneIsWritingOut)
{
    const TTestFolder folder;
    const QTemporaryDir stick("/dev/shm/transferXXXXXX");
    const QString photo = folder.Write("a.jpg", "photo"), another = folder.Write("b.jpg", "another");
    QFile file(photo);
    ASSERT_TRUE(file.open(QIODevice::ReadWrite)
        && file.setFileTime(QDateTime::currentDateTime().addYears(-1), QFile::FileModificationTime));
    file.close();
    KnowsUnnamedFiles = false;
    const auto end = qScopeGuard([] { KnowsUnnamedFiles = true; });
    OnSync = [&](int) {
        OnSync = {};
        EXPECT_EQ(Transfer(TFileTransfer::Copy, { another }, stick.path()), QStringList());
    };
    EXPECT_EQ(Transfer(TFileTransfer::Move, { photo }, stick.path()), QStringList());
    EXPECT_EQ(QDir(stick.path()).entryList(QDir::Files | QDir::Hidden), QStringList({ "a.jpg", "b.jpg" }));
}

TEST(FileTransfer, AnswersDecideWhereANameIsTaken)
{
    struct
    {
        TFileTransfer::TKind Kind;
        TFileTransfer::TAnswer Answer;
        const char* Existing; // its content afterwards
        QStringList Names; // in the target
        bool SourceStays;
    } const cases[] = {
        { TFileTransfer::Copy, TFileTransfer::Skip, "old", { "a.txt" }, true },
        { TFileTransfer::Copy, TFileTransfer::Replace, "new", { "a.txt" }, true },
        { TFileTransfer::Copy, TFileTransfer::KeepBoth, "old", { "a (2).txt", "a.txt" }, true },
        { TFileTransfer::Move, TFileTransfer::Skip, "old", { "a.txt" }, true },
        { TFileTransfer::Move, TFileTransfer::Replace, "new", { "a.txt" }, false },
        { TFileTransfer::Move, TFileTransfer::KeepBoth, "old", { "a (2).txt", "a.txt" }, false },
        { TFileTransfer::Move, TFileTransfer::Stop, "old", { "a.txt" }, true },
    };
    for (const auto& one : cases) {
        SCOPED_TRACE(QStringLiteral("%1 %2").arg(one.Kind).arg(one.Answer).toStdString());
        TTestFolder folder;
        folder.Write("a.txt", "new");
        folder.Write("to/a.txt", "old");
        EXPECT_EQ(Transfer(one.Kind, { folder.Path("a.txt") }, folder.Path("to"), one.Answer), QStringList());
        EXPECT_EQ(folder.Read("to/a.txt"), one.Existing);
        EXPECT_EQ(folder.Names("to"), one.Names);
        EXPECT_EQ(QFile::exists(folder.Path("a.txt")), one.SourceStays);
    }
}

TEST(FileTransfer, WhoeverStopsItIsToldWhatIsLeft)
{
    TTestFolder folder;
    TFileTransfer transfer;
    transfer.Sources =
        Follow({ folder.Write("a.txt", "new"), folder.Write("b.txt", "new"), folder.Write("c.txt", "new") });
    folder.Write("to/b.txt", "old");
    transfer.Target = Follow({ folder.Path("to") });
    transfer.OnConflict = [](const QString&, const QString&) { return TFileTransfer::Stop; };
    transfer.Run();
    EXPECT_EQ(transfer.Left, QStringList({ folder.Path("b.txt"), folder.Path("c.txt") }));
    EXPECT_EQ(folder.Names("to"), QStringList({ "a.txt", "b.txt" }));
}

TEST(FileTransfer, StopEndsADeletionAlsoWithinAFolder)
{
    TTestFolder folder;
    for (const char* name : { "trip/a", "trip/b", "trip/c" })
        folder.Write(name);
    TFileTransfer transfer;
    transfer.Kind = TFileTransfer::Delete;
    transfer.Sources = Follow({ folder.Path("trip") });
    transfer.NoteSources();
    transfer.OnDeleted = [&transfer](const QString&) { transfer.Stopped = true; };
    transfer.Run();
    EXPECT_EQ(folder.Names("trip").size(), 2);
    EXPECT_EQ(transfer.Errors + transfer.Left, QStringList(folder.Path("trip")));
}

TEST(FileTransfer, ACardCanBeTakenOutWhileItIsStillAskedAboutItsFiles)
{
    const TTestFolder folder;
    TFileTransfer removal;
    removal.Kind = TFileTransfer::Delete;
    removal.Sources = Follow({ folder.Write("card/a") });
    removal.NoteSources();
    removal.Run();
    EXPECT_FALSE(QFile::exists(folder.Path("card/a")));
    for (const QFileInfo& opened : QDir("/proc/self/fd").entryInfoList(QDir::AllEntries | QDir::System))
        EXPECT_NE(opened.symLinkTarget().toStdString(), folder.Path("card").toStdString());
}

TEST(FileTransfer, ReplaceForAllKeepsWhatOthersHavePutThereSince)
{
    TTestFolder folder;
    for (const char* name : { "a", "b", "twice", "trip/a", "trip/b" })
        folder.Write(name, "new");
    for (const char* name : { "to/a", "to/trip/a" })
        folder.Write(name, "old");
    TFileTransfer transfer;
    transfer.Sources = Follow({ folder.Path("a"), folder.Path("b"), folder.Path("twice"), folder.Path("trip") });
    transfer.Target = Follow({ folder.Path("to") });
    transfer.OnConflict = [&](const QString&, const QString&) {
        for (const char* name : { "to/b", "to/trip/b" })
            if (!QFile::exists(folder.Path(name)))
                folder.Write(name, "theirs");
        if (!QFile::exists(folder.Path("to/twice"))) { // by an earlier copy
            TFileTransfer earlier;
            earlier.Sources = Follow({ folder.Path("twice") });
            earlier.Target = Follow({ folder.Path("to") });
            earlier.Run();
        }
        if (folder.Read("to/trip/a") == "old")
            folder.Write("to/trip/a", "rated");
        return TFileTransfer::ReplaceOld;
    };
    transfer.Run();
    EXPECT_EQ(transfer.Errors, QStringList());
    EXPECT_EQ(folder.Names("to"), QStringList({ "a", "b", "b (2)", "trip", "twice" }));
    EXPECT_EQ(folder.Names("to/trip"), QStringList({ "a", "b", "b (2)" }));
    EXPECT_EQ(folder.Read("to/trip/a") + folder.Read("to/b") + folder.Read("to/trip/b"), "newtheirstheirs");
}

TEST(FileTransfer, NamesTheFilmsThatStayWhereAllPicturesWereTaken)
{
    constexpr struct
    {
        const char *Chosen, *Films;
        const char* Target = "to";
    } Cases[] = {
        { "a.jpg b.png", "1.MOV, 2.mp4, 3.webm and 2 more in \"card\"" },
        { "a.jpg b.png 1.MOV 3.webm", "2.mp4, 4.mts, 5.3gp in \"card\"" },
        { "a.jpg b.png 1.MOV 2.mp4 3.webm 4.mts 5.3gp", "" }, { "a.jpg", "" }, { "a.jpg 1.MOV", "" },
        { "a.jpg b.png gone.png", "" }, // not all was done
        { "a.jpg b.png", "", "card" }, { "../card a.jpg b.png", "" },
        { "../more/a.jpg ../more/b.png", "" }, // one of its pictures stays, too
        { "a.jpg b.png", "2.mp4, 3.webm, 4.mts and 1 more in \"card\"", "before" }, // has one of them
    };
    for (const auto kind : { TFileTransfer::Copy, TFileTransfer::Move, TFileTransfer::Link })
        for (const auto& [chosen, films, target] : Cases) {
            const TTestFolder folder;
            for (const char* name : { "card/a.jpg", "card/b.png", "card/1.MOV", "card/2.mp4", "card/3.webm",
                     "card/4.mts", "card/5.3gp", "card/._1.MOV", "card/note.txt", "card/in/6.mov", "more/a.jpg",
                     "more/b.png", "more/c.png", "more/1.mov", "before/2.mp4", "to/x" })
                folder.Write(name, name);
            Transfer(TFileTransfer::Copy, { folder.Path("card/1.MOV") }, folder.Path("before"));
            TFileTransfer transfer;
            transfer.Kind = kind;
            QStringList sources;
            for (const QString& name : QString(chosen).split(' '))
                sources += QDir::cleanPath(folder.Path("card/" + name));
            transfer.Sources = Follow(sources);
            transfer.Target = Follow({ folder.Path(target) });
            transfer.Run();
            EXPECT_EQ(transfer.Films.join('|'), kind == TFileTransfer::Link ? "" : films) << chosen << ' ' << kind;
        }
}

TEST(FileTransfer, ADeletionLeavesWhatHasComeChangedOrMovedSinceItWasAsked)
{
    TTestFolder folder;
    for (const char* name : { "a", "b", "moved", "gone", "full/a", "full/b", "full/in/c", "whole/in/a", "safe/x" })
        folder.Write(name);
    ASSERT_TRUE(QFile::link(folder.Path("safe"), folder.Path("whole/link")));
    const TShownFolders shown({ folder.Path(), folder.Path("safe") });
    TFileTransfer transfer;
    transfer.Kind = TFileTransfer::Delete;
    QStringList chosen;
    for (const char* name : { "a", "b", "moved", "gone", "full", "whole" })
        chosen += folder.Path(name);
    transfer.Sources = Follow(chosen);
    transfer.NoteSources();

    folder.Write("b", "rated");
    ASSERT_TRUE(QFile::rename(folder.Path("moved"), folder.Path("safe/moved")));
    QFile::remove(folder.Path("gone"));
    folder.Write("full/b", "rated");
    folder.Write("full/new/d");
    ASSERT_EQ(link(qPrintable(folder.Path("a")), qPrintable(folder.Path("safe/a"))), 0);
    ASSERT_EQ(setxattr(qPrintable(folder.Path("full/a")), Tags, "x", 1, 0), 0);
    transfer.Run();
    EXPECT_EQ(folder.Names(), QStringList({ "b", "full", "safe" }));
    EXPECT_EQ(folder.Names("full"), QStringList({ "b", "new" }));
    EXPECT_EQ(folder.Names("safe"), QStringList({ "a", "moved", "x" }));
    const QString errors = transfer.Errors.join('\n');
    for (const char* name : { "/b: ", "/safe/moved: ", "/full/b: ", "/full/new: " })
        EXPECT_TRUE(errors.contains(folder.Path() + name)) << name << qPrintable(errors);
    EXPECT_EQ(transfer.Errors.size(), 4) << qPrintable(errors);
}

TEST(FileTransfer, ADeletionGoesOnWhereItsFolderGetsAnotherName)
{
    const TTestFolder folder;
    folder.Write("trip/b/c");
    TFileTransfer transfer;
    transfer.Kind = TFileTransfer::Delete;
    transfer.Sources = Follow({ folder.Write("trip/a"), folder.Path("trip/b"), folder.Write("trip/d") });
    transfer.NoteSources();
    transfer.OnDeleted = [&folder](const QString&) {
        if (QFile::exists(folder.Path("trip")))
            EXPECT_EQ(GiveName(folder.Path("trip").toUtf8(), folder.Path("trips").toUtf8()), 0);
    };
    transfer.Run();
    EXPECT_EQ(transfer.Errors, QStringList());
    EXPECT_EQ(folder.Names("trips"), QStringList());
}

TEST(FileTransfer, ADeletionFollowsItsFolderButNothingThatHasLeftIt)
{
    struct TCase
    {
        QStringList Moves; // in turn from and to
        const char *Album, *Photo; // where the chosen one is by then; empty: it is to go
    };
    const TCase cases[] = {
        { { "Album", "Lake" }, "Lake", "" },
        { { "Album", "Lake", "Lake", "Sea" }, "Sea", "" },
        { { "Album", "Year/Album" }, "Year/Album", "" },
        { { "Album", "aside", "Other", "Album", "aside", "Other" }, "Other", "" },
        { { "Album/a", "Year/a" }, "Album", "Year/a" },
        { { "Album/a", "a", "Album", "Lake" }, "Lake", "a" },
        { { "Album/a", "Year/a", "Album", "Lake", "Year", "Album" }, "Lake", "Album/a" },
    };
    enum TWay { ToTrash, AnsweredBefore, NotedLater }; // the last while earlier commands still write to them
    for (const TWay way : { ToTrash, AnsweredBefore, NotedLater })
        for (const TCase& meanwhile : cases) {
            const TTestFolder folder;
            folder.Write("Other/a", "another");
            folder.MakeFolder("Year");
            TFileTransfer transfer;
            transfer.Kind = way == ToTrash ? TFileTransfer::Trash : TFileTransfer::Delete;
            transfer.Sources = Follow({ folder.Write("Album/a", "chosen"), folder.Write("Album/in/b") });
            const TShownFolders shown({ folder.Path(), folder.Path("Album"), folder.Path("Year") });
            if (way == AnsweredBefore)
                transfer.NoteSources();
            for (qsizetype i = 0; i < meanwhile.Moves.size(); i += 2)
                ASSERT_TRUE(QFile::rename(folder.Path(meanwhile.Moves[i]), folder.Path(meanwhile.Moves[i + 1])));
            if (way == NotedLater)
                transfer.NoteSources();
            transfer.Run();
            const QString moves = meanwhile.Moves.join(' ') + ' ';
            const bool isToGo = *meanwhile.Photo == '\0';
            EXPECT_EQ(transfer.Errors.size(), isToGo ? 0 : 1) << qPrintable(moves + transfer.Errors.join(' '));
            EXPECT_EQ(folder.Names(meanwhile.Album), QStringList("in")) << qPrintable(moves);
            EXPECT_EQ(folder.Names(QString(meanwhile.Album) + "/in"), QStringList()) << qPrintable(moves);
            EXPECT_TRUE(isToGo || folder.Read(meanwhile.Photo) == "chosen") << qPrintable(moves);
            int others = 0;
            for (QDirIterator at(folder.Path(), QDir::Files, QDirIterator::Subdirectories); at.hasNext();)
                others += folder.Read(QDir(folder.Path()).relativeFilePath(at.next())) == "another";
            EXPECT_EQ(others, 1) << qPrintable(moves);
        }
}

// Cards know folders only by their names.
TEST(FileTransfer, AnotherAlbumThatHasGotTheNameOnACardStays)
{
    IsOnCard = true;
    const auto end = qScopeGuard([] { IsOnCard = false; });
    for (const auto kind : { TFileTransfer::Trash, TFileTransfer::Delete }) {
        const TTestFolder folder;
        folder.Write("Album/a");
        folder.Write("Other/b");
        const TShownFolders shown({ folder.Path() });
        TFileTransfer transfer;
        transfer.Kind = kind;
        transfer.Sources = Follow({ folder.Path("Album") });
        transfer.NoteSources();
        ASSERT_TRUE(QFile::rename(folder.Path("Album"), folder.Path("Lake")));
        ASSERT_TRUE(QFile::rename(folder.Path("Other"), folder.Path("Album")));
        transfer.Run();
        EXPECT_EQ(folder.Names("Album"), QStringList("b"));
    }
}

TEST(FileTransfer, AFolderHasItsNewNameAtOnceButOnSharesWhenTheFilesInItAreWritten)
{
    const auto end = qScopeGuard([moment = MomentForDisk] {
        IsOnShare = false;
        MomentForDisk = moment;
    });
    for (const bool isOnShare : { false, true }) {
        const TTestFolder folder;
        folder.Write("Album/a");
        const TFile album = IEFileAt(folder.Path("Album"));
        std::optional<TTicket> writing(std::in_place, QStringList(folder.Path("Album/a")));
        IsOnShare = isOnShare;
        if (isOnShare)
            MomentForDisk = 50;
        QObject list;
        const auto giveName = [&](const char* name) {
            return RenameInTurn(
                list, album, [name](const TFile& now) { return RenameFile(now, name); }, [](const QString&) {});
        };
        EXPECT_EQ(giveName("Lake"), isOnShare ? std::nullopt : std::optional(QString()));
        EXPECT_EQ(folder.Names(), QStringList(isOnShare ? "Album" : "Lake"));
        if (isOnShare)
            EXPECT_EQ(giveName("Sea"), std::nullopt); // meanwhile
        writing.reset();
        EXPECT_TRUE(WaitFor([&] { return folder.Names() == QStringList(isOnShare ? "Sea" : "Lake"); }));
    }
}

TEST(FileTransfer, MovingBetweenVolumesCopiesThenRemoves)
{
    TTestFolder folder;
    QTemporaryDir other("/dev/shm/transferXXXXXX");
    struct stat here;
    struct stat there;
    ASSERT_EQ(stat(qPrintable(folder.Path()), &here), 0);
    if (!other.isValid() || stat(qPrintable(other.path()), &there) != 0 || here.st_dev == there.st_dev)
        GTEST_SKIP() << "needs two volumes";
    folder.Write("album/a.txt", "one");
    folder.Write("album/b.txt", "two");
    QStringList kept; // also when the volume is pulled out right after that
    int albumWritten = 0; // which may take long
    OnSync = [&](int file) {
        const QString synced = QFile::symLinkTarget("/proc/self/fd/" + QString::number(file));
        albumWritten += synced == other.filePath("album");
        for (const char* name : { "album", "album/a.txt", "album/b.txt" })
            if (synced == QFileInfo(other.filePath(name)).path() && QFile::exists(other.filePath(name))
                && QFile::exists(folder.Path(name)))
                kept += name;
    };
    TFileTransfer asked; // whether to delete one for good
    asked.Kind = TFileTransfer::Delete;
    asked.Sources = Follow({ folder.Path("album/b.txt") });
    asked.NoteSources();
    EXPECT_EQ(Transfer(TFileTransfer::Move, { folder.Path("album") }, other.path()), QStringList());
    OnSync = {};
    asked.Run();
    EXPECT_EQ(asked.Errors.size(), 1); // the answer was for the copy here
    EXPECT_EQ(kept, QStringList({ "album", "album/a.txt", "album/b.txt" }));
    EXPECT_EQ(albumWritten, 1);
    EXPECT_TRUE(QFile::exists(other.filePath("album/a.txt")));
    EXPECT_EQ(folder.Names(), QStringList());
}

TEST(FileTransfer, WhoKnowsAPhotoFindsItAlsoWhenItsAlbumIsNamedWhileOthersArrive)
{
    for (const bool isWholeFolder : { false, true }) {
        const TTestFolder folder;
        const QTemporaryDir disk("/dev/shm/transferXXXXXX");
        const QStringList photos = { folder.Write("card/a"), folder.Write("card/b"), folder.Write("card/c") };
        const QString card = folder.Path("card"), album = disk.filePath("card"), named = disk.filePath("Lisbon");
        ASSERT_TRUE(isWholeFolder || QDir().mkdir(album));
        TFileTransfer transfer;
        transfer.Kind = TFileTransfer::Move;
        transfer.Sources = Follow(isWholeFolder ? QStringList(card) : photos);
        transfer.Target = Follow({ isWholeFolder ? disk.path() : album });
        transfer.OnProgress = [&](const QString&, int) {
            if (QDir(album).count() != 3) // "." and ".." among them
                return;
            EXPECT_EQ(GiveName(QFile::encodeName(album), QFile::encodeName(named)), 0);
            if (!isWholeFolder)
                EXPECT_EQ(GiveName(QFile::encodeName(card), QFile::encodeName(folder.Path("trip"))), 0);
        };
        const qint64 before = MovedFiles().Count();
        transfer.Run();
        EXPECT_EQ(transfer.Errors, QStringList());
        const TFileMoves moves = MovedFiles().Since(before);
        EXPECT_EQ(NewPaths(photos, moves), QStringList({ named + "/a", named + "/b", named + "/c" }));
        EXPECT_EQ(NewPath(card, moves), isWholeFolder ? named : folder.Path("trip"));
        EXPECT_EQ(QDir(named).count(), 5);
    }
}

TEST(FileTransfer, WhatAnotherProgramIsStillWritingStaysAndIsNamed)
{
    const TTestFolder folder;
    const QTemporaryDir other("/dev/shm/transferXXXXXX");
    const QString path = folder.Write("a", "half");
    QFile writer(path);
    ASSERT_TRUE(other.isValid() && writer.open(QIODevice::Append));
    for (const TFileTransfer::TKind kind : { TFileTransfer::Copy, TFileTransfer::Move })
        EXPECT_EQ(Transfer(kind, { path }, other.path()),
            QStringList(path + ": Another program is still writing this file."));
    EXPECT_EQ(folder.Read("a"), "half");
    EXPECT_TRUE(writer.setFileTime(QDateTime::currentDateTime().addSecs(-3600), QFile::FileModificationTime));
    EXPECT_EQ(Transfer(TFileTransfer::Copy, { path }, folder.MakeFolder("to")), QStringList()); // it is only kept open
    writer.close();
    EXPECT_EQ(Transfer(TFileTransfer::Move, { path }, other.path()), QStringList());
}

TEST(FileTransfer, NothingArrivesEmptyWhereTheSystemCopiesNothing)
{
    const TTestFolder folder;
    const QTemporaryDir other("/dev/shm/transferXXXXXX");
    const QByteArray film(9 << 20, 'f');
    CopiesNothing = true;
    const auto end = qScopeGuard([] { CopiesNothing = false; });
    EXPECT_EQ(Transfer(TFileTransfer::Move, { folder.Write("film", film) }, other.path()), QStringList());
    QFile arrived(other.filePath("film"));
    EXPECT_TRUE(arrived.open(QIODevice::ReadOnly) && arrived.readAll() == film);
}

TEST(FileTransfer, WhatCannotBeReadIsNamedByItsOwnPlace)
{
    const TTestFolder folder;
    const QString photo = folder.Write("card/a.jpg", "photo");
    folder.MakeFolder("to");
    CardDies = CopiesNothing = true;
    const auto end = qScopeGuard([] { CardDies = CopiesNothing = false; });
    EXPECT_EQ(
        Transfer(TFileTransfer::Copy, { photo }, folder.Path("to")), QStringList(photo + ": " + qt_error_string(EIO)));
    EXPECT_EQ(folder.Names("to"), QStringList());
}

TEST(FileTransfer, APhotoDoesNotStayInBothPlacesWhileTheFilmAfterItIsCopied)
{
    constexpr int Soon = 1100; // milliseconds, after which it has to go
    const TTestFolder folder;
    const QTemporaryDir other("/dev/shm/transferXXXXXX");
    const QString photo = folder.Write("a"), film = folder.Write("film", QByteArray(9 << 20, 'f'));
    TFileTransfer transfer;
    transfer.Kind = TFileTransfer::Move;
    transfer.Sources = Follow({ photo, film });
    transfer.Target = Follow({ other.path() });
    bool isGone = false;
    transfer.OnProgress = [&](const QString& path, int) {
        if (path == film)
            QThread::msleep(Soon);
        isGone |= QFile::exists(film) && !QFile::exists(photo);
    };
    transfer.Run();
    EXPECT_TRUE(isGone);
}

TEST(FileTransfer, AFolderWithNamesOfAnotherEncodingLeavesNothingBehind)
{
    const TTestFolder folder;
    const QTemporaryDir other("/dev/shm/transferXXXXXX");
    const QByteArray inner = QFile::encodeName(folder.MakeFolder("album")) + "/caf\xe9";
    ASSERT_EQ(mkdir(inner.constData(), 0700), 0);
    EXPECT_EQ(Transfer(TFileTransfer::Move, { folder.Path("album") }, other.path()), QStringList());
    EXPECT_EQ(folder.Names(), QStringList());
    EXPECT_EQ(rmdir((QFile::encodeName(other.path()) + "/album/caf\xe9").constData()), 0);
}

// Whoever sends photos elsewhere while they are on their way to another volume may find some in the first place.
TEST(FileTransfer, TwoMovesAtOnceLoseNothing)
{
    const QStringList all = { "from/a", "from/b", "from/c" };
    const std::pair<QStringList, QStringList> cases[] = { { all, all }, { all, { "from/c" } },
        { { "from" }, { "from" } }, { { "from" }, all } };
    for (const bool isRenaming : { true, false })
        for (const auto& [earlier, later] : cases) {
            SCOPED_TRACE(((earlier + later).join(' ') + (isRenaming ? " renamed" : "")).toStdString());
            const TTestFolder folder;
            const QTemporaryDir first("/dev/shm/transferXXXXXX"), second("/dev/shm/transferXXXXXX");
            for (const QString& file : all)
                folder.Write(file, file.toUtf8());
            const QString target = isRenaming ? folder.MakeFolder("later") : second.path();
            const auto move = [&folder](QStringList names, const QString& to) {
                for (QString& name : names)
                    name = folder.Path(name);
                Transfer(TFileTransfer::Move, names, to);
            };
            std::future<void> other;
            OnSync = [&, written = 0](int) mutable {
                if (++written == 2) // the first file waits to be removed, or is about to
                    other = std::async(std::launch::async, move, later, target);
            };
            move(earlier, first.path());
            other.get();
            OnSync = {};
            QSet<QByteArray> left;
            for (const QString& place : { folder.Path(), first.path(), second.path() })
                for (QDirIterator each(place, QDir::Files, QDirIterator::Subdirectories); each.hasNext();)
                    if (QFile file(each.next()); file.open(QIODevice::ReadOnly))
                        left += file.readAll();
            EXPECT_EQ(left.size(), 3);
        }
}

TEST(FileTransfer, WhatComesIntoAMovedFolderMeanwhileStaysAndIsNamed)
{
    const TTestFolder folder;
    const QTemporaryDir other("/dev/shm/transferXXXXXX");
    folder.Write("album/a");
    OnSync = [&](int) { folder.Write("album/new"); };
    const QStringList errors = Transfer(TFileTransfer::Move, { folder.Path("album") }, other.path());
    OnSync = {};
    EXPECT_EQ(folder.Names("album"), QStringList("new"));
    ASSERT_EQ(errors.size(), 1);
    EXPECT_TRUE(errors[0].startsWith(folder.Path("album") + ": "));
}

TEST(FileTransfer, WhatHasLeftItsFolderBeforeItsTurnStaysThereAndIsNamed)
{
    const TTestFolder folder;
    TFileTransfer transfer;
    transfer.Kind = TFileTransfer::Move;
    transfer.Sources = Follow({ folder.Write("a"), folder.Write("b") });
    transfer.Target = Follow({ folder.MakeFolder("to") });
    folder.MakeFolder("elsewhere");
    transfer.OnProgress = [&](const QString&, int) {
        Transfer(TFileTransfer::Move, { folder.Path("b") }, folder.Path("elsewhere"));
    };
    transfer.Run();
    EXPECT_EQ(folder.Names("to") + folder.Names("elsewhere"), QStringList({ "a", "b" }));
    EXPECT_EQ(transfer.Errors.size(), 1);
    EXPECT_TRUE(transfer.Failed.isEmpty()) << "who deletes those for good means no such file";
}

TEST(FileTransfer, WhatIsChangedOnItsWayToAnotherVolumeStaysAndIsNamed)
{
    const struct
    {
        const char* Case;
        std::function<void(const TTestFolder&)> Change;
        const char *Name, *Content;
    } cases[] = {
        { "rated",
            [](const TTestFolder& folder) {
                TSafeFile file(folder.Path("album/a"));
                ASSERT_TRUE(file.Open() && file.Device().write("rated") == 5 && file.Commit());
            },
            "a", "rated" },
        { "renamed",
            [](const TTestFolder& folder) {
                ASSERT_TRUE(QFile::rename(folder.Path("album/a"), folder.Path("album/x")));
            },
            "x", "one" },
        { "written to", [](const TTestFolder& folder) { folder.Write("album/a", "newer"); }, "a", "newer" },
    };
    for (const auto& [name, change, now, content] : cases)
        for (const char* source : { "album/a", "album" }) {
            SCOPED_TRACE(std::string(name) + ' ' + source);
            const TTestFolder folder;
            const QTemporaryDir other("/dev/shm/transferXXXXXX");
            folder.Write("album/a", "one");
            OnSync = [&, isDone = false](int file) mutable {
                if (!QFileInfo(QFile::symLinkTarget("/proc/self/fd/" + QString::number(file))).isDir()
                    && !std::exchange(isDone, true))
                    change(folder);
            };
            EXPECT_EQ(Transfer(TFileTransfer::Move, { folder.Path(source) }, other.path()).size(), 1);
            OnSync = {};
            EXPECT_EQ(folder.Names("album"), QStringList(now));
            EXPECT_EQ(folder.Read(QStringLiteral("album/") + now), content);
            QDirIterator copies(other.path(), QDir::Files, QDirIterator::Subdirectories);
            EXPECT_EQ(copies.hasNext(), now == QLatin1String("x")); // one that is where it was has no older version
        }
}

TEST(FileTransfer, WhatTheDiskHasNotTakenStaysAndIsNamed)
{
    const TTestFolder folder;
    const QTemporaryDir other("/dev/shm/transferXXXXXX");
    const QString a = folder.Write("1/a"), b = folder.Write("2/b");
    OnSync = [&, isDone = false](int file) mutable {
        SyncFails = QFileInfo(QFile::symLinkTarget("/proc/self/fd/" + QString::number(file))).isDir()
            && !std::exchange(isDone, true);
    };
    const QStringList errors = Transfer(TFileTransfer::Move, { a, b }, other.path());
    OnSync = {};
    ASSERT_EQ(errors.size(), 1);
    EXPECT_TRUE(errors[0].startsWith(a + ": "));
    EXPECT_TRUE(QFile::exists(a));
    EXPECT_EQ(folder.Names("2"), QStringList());
}

TEST(FileTransfer, AFileOfTwoNamesMovesToAnotherVolumeUnderBoth)
{
    const TTestFolder folder;
    const QTemporaryDir other("/dev/shm/transferXXXXXX");
    const QString a = folder.Write("a", "one"), b = folder.Path("b");
    ASSERT_EQ(link(qPrintable(a), qPrintable(b)), 0);
    EXPECT_EQ(Transfer(TFileTransfer::Move, { a, b }, other.path()), QStringList());
    EXPECT_EQ(folder.Names(), QStringList());
}

TEST(FileTransfer, WhatGetsTheNameOfAMovedFileAtTheLastMomentStays)
{
    const TTestFolder folder;
    const QTemporaryDir other("/dev/shm/transferXXXXXX");
    const QString a = folder.Write("a", "one"), b = folder.Write("b", "another");
    OnUnlink = [&] {
        OnUnlink = {};
        renameat2(AT_FDCWD, qPrintable(a), AT_FDCWD, qPrintable(b), RENAME_EXCHANGE);
    };
    Transfer(TFileTransfer::Move, { a }, other.path());
    EXPECT_TRUE(folder.Read("a") == "another" || folder.Read("b") == "another");
}

TEST(FileTransfer, ARatingIsKeptAlsoInTheVeryMomentWhenThePhotoLeaves)
{
    const TTestFolder folder;
    const QTemporaryDir other("/dev/shm/transferXXXXXX");
    const QString a = folder.Write("a", "one");
    OnSync = [&, isDone = false](int file) mutable {
        if (QFileInfo(QFile::symLinkTarget("/proc/self/fd/" + QString::number(file))).isDir()
            && !std::exchange(isDone, true))
            OnRename = [&a] {
                TSafeFile rated(a);
                ASSERT_TRUE(rated.Open() && rated.Device().write("rated") == 5 && rated.Commit());
            };
    };
    EXPECT_EQ(Transfer(TFileTransfer::Move, { a }, other.path()).size(), 1);
    OnSync = {};
    EXPECT_EQ(folder.Read("a"), "rated");
}

TEST(FileTransfer, WhatCanNotBeRemovedIsCopiedAndSaysSoOnce)
{
    const TTestFolder folder;
    const QStringList errors = Transfer(TFileTransfer::Move, { "/proc/version", "/proc/cmdline" }, folder.Path());
    EXPECT_EQ(folder.Names(), QStringList({ "cmdline", "version" }));
    ASSERT_EQ(errors.size(), 1);
    EXPECT_TRUE(errors[0].startsWith("2 files were copied, but")) << errors[0].toStdString();
}

TEST(FileTransfer, NothingIsLostInOddPlaces)
{
    TTestFolder folder;
    folder.Write("album/a.txt", "one");
    folder.Write("target/album", "a file");
    // Into itself, and onto itself.
    EXPECT_EQ(Transfer(TFileTransfer::Move, { folder.Path("album") }, folder.Path("album")).size(), 1);
    EXPECT_EQ(Transfer(TFileTransfer::Copy, { folder.Path("album") }, folder.Path("album")).size(), 1);
    EXPECT_EQ(Transfer(TFileTransfer::Move, { folder.Path("album/a.txt") }, folder.Path("album")), QStringList());
    EXPECT_EQ(folder.Names("album"), QStringList({ "a.txt" }));
    // A folder over a file of that name: both stay, even when told to replace.
    EXPECT_EQ(Transfer(TFileTransfer::Move, { folder.Path("album") }, folder.Path("target"), TFileTransfer::Replace),
        QStringList());
    EXPECT_EQ(folder.Read("target/album"), "a file");
    EXPECT_EQ(folder.Read("target/album (2)/a.txt"), "one");
    // What isn't there is an error that is told.
    EXPECT_EQ(Transfer(TFileTransfer::Move, { folder.Path("never") }, folder.Path("target")).size(), 1);
    const QString gone = folder.Path("gone");
    EXPECT_TRUE(Transfer(TFileTransfer::Move, { folder.Path("target") }, gone).value(0).startsWith(gone));
}

TEST(FileTransfer, WhoeverRemovesTheTargetMeanwhileIsNotTakenForTheOneWhoEmptiedTheSource)
{
    const TTestFolder folder;
    folder.Write("album/a");
    folder.Write("to/album/a");
    TFileTransfer transfer;
    transfer.Kind = TFileTransfer::Move;
    transfer.Sources = Follow({ folder.Path("album") });
    transfer.Target = Follow({ folder.Path("to") });
    transfer.OnConflict = [&](const QString&, const QString&) {
        QDir(folder.Path("to/album")).removeRecursively();
        return TFileTransfer::KeepBoth;
    };
    transfer.Run();
    EXPECT_EQ(folder.Names("album"), QStringList("a"));
    EXPECT_EQ(transfer.Errors.size(), 1);
}

TEST(FileTransfer, NoFolderGoesWhereItLies)
{
    const TTestFolder folder;
    const QString deep = folder.MakeFolder("album/deep");
    ASSERT_TRUE(QFile::link(deep, folder.Path("link")));
    for (const QString& target : { deep, folder.Path("link"), folder.Path("album//deep/") })
        for (const QString& source : { QStringLiteral("/"), folder.Path("album") }) {
            SCOPED_TRACE((source + " to " + target).toStdString());
            TFileTransfer transfer;
            transfer.Kind = TFileTransfer::Move;
            transfer.Sources = Follow({ source });
            transfer.Target = Follow({ target });
            transfer.OnProgress = [&](const QString&, int percent) { transfer.Stopped = percent > 0; };
            transfer.Run();
            EXPECT_EQ(transfer.Errors.size(), 1);
            EXPECT_EQ(folder.Names("album/deep"), QStringList());
        }
}

// "from" is what a command works on. At the moment that `At` names, another program changes something.
TEST(FileTransfer, WhatOthersChangeMeanwhileIsNeverLost)
{
    using TChange = void (*)(const TTestFolder& folder);
    const TChange leadElsewhere = [](const TTestFolder& folder) {
        ASSERT_TRUE(QFile::rename(folder.Path("from/deep"), folder.Path("aside")));
        ASSERT_TRUE(QFile::link(folder.Path("mine"), folder.Path("from/deep")));
    };
    const TChange saveAnew = [](const TTestFolder& folder) {
        ASSERT_EQ(rename(qPrintable(folder.Write("new", "newer")), qPrintable(folder.Path("from/a"))), 0);
    };
    const TChange saveInPlace = [](const TTestFolder& folder) { folder.Write("from/a", "newer"); };
    const TChange takeName = [](const TTestFolder& folder) { folder.Write("to/a", "theirs"); };
    const TChange giveName = [](const TTestFolder& folder) {
        ASSERT_TRUE(QFile::rename(folder.Path("from/a"), folder.Path("from/b")));
    };
    struct
    {
        const char* Case;
        TFileTransfer::TKind Kind;
        QString Source;
        QString At; // the path that progress tells; empty: while the content is copied; "?": while the user is asked
        TChange Change;
        std::vector<std::pair<const char*, const char*>> Expected;
        int Errors;
    } const cases[] = {
        { "a link in place of a folder that is deleted", TFileTransfer::Delete, "from", "from/deep", leadElsewhere,
            { { "mine/b", "mine" }, { "aside/b", "theirs" } }, 1 },
        { "a new version of what is moved", TFileTransfer::Move, "from/a", {}, saveAnew,
            { { "from/a", "newer" }, { "to/a", "(missing)" } }, 1 },
        { "a new version written into it", TFileTransfer::Move, "from/a", {}, saveInPlace,
            { { "from/a", "newer" }, { "to/a", "(missing)" } }, 1 },
        { "another name for what is moved", TFileTransfer::Move, "from/a", {}, giveName,
            { { "from/b", "old" }, { "to/a", "(missing)" } }, 1 },
        { "another name for what is about to be copied", TFileTransfer::Copy, "from/a", "from/a", giveName,
            { { "from/b", "old" }, { "to/a", "(missing)" } }, 1 },
        { "another name for what is about to be deleted", TFileTransfer::Delete, "from/a", "from/a", giveName,
            { { "from/b", "old" } }, 1 },
        { "another file with the new name", TFileTransfer::Copy, "from/a", {}, takeName,
            { { "to/a", "theirs" }, { "to/a (2)", "old" } }, 0 },
        { "another version of the file to be replaced", TFileTransfer::Copy, "from/c", {},
            [](const TTestFolder& folder) { folder.Write("to/c", "theirs"); },
            { { "to/c", "theirs" }, { "to/c (2)", "old" } }, 0 },
        { "another file in the place of the one asked about", TFileTransfer::Move, "from/c", "?",
            [](const TTestFolder& folder) {
                ASSERT_TRUE(QFile::rename(folder.Path("from/c"), folder.Path("from/x")));
                folder.Write("from/c", "theirs");
            },
            { { "from/c", "theirs" }, { "from/x", "old" }, { "to/c", "agreed" } }, 1 },
        { "a rating of the photo asked about", TFileTransfer::Move, "from/c", "?",
            [](const TTestFolder& folder) {
                TSafeFile file(folder.Path("from/c"));
                ASSERT_TRUE(file.Open() && file.Device().write("rated") == 5 && file.Commit());
            },
            { { "from/c", "(missing)" }, { "to/c", "rated" } }, 0 },
    };
    for (const auto& one : cases) {
        SCOPED_TRACE(one.Case);
        const TTestFolder folder;
        folder.Write("from/a", "old");
        folder.Write("from/c", "old");
        folder.Write("from/deep/b", "theirs");
        folder.Write("mine/b", "mine");
        folder.MakeFolder("to");
        const QTemporaryDir other("/dev/shm/transferXXXXXX");
        const bool isMove = one.Kind == TFileTransfer::Move; // only to another volume it copies
        if (isMove
            && !(other.isValid() && QDir(folder.Path()).rmdir("to") && QFile::link(other.path(), folder.Path("to"))))
            continue;
        folder.Write("to/c", "agreed");
        TFileTransfer transfer;
        transfer.Kind = one.Kind;
        transfer.Sources = Follow({ folder.Path(one.Source) });
        transfer.NoteSources();
        transfer.Target = Follow({ folder.Path("to") });
        bool isChanged = false;
        const auto reach = [&](const QString& at) {
            if (at == one.At && !std::exchange(isChanged, true))
                one.Change(folder);
        };
        transfer.OnProgress = [&](const QString& path, int) { reach(path.mid(folder.Path().size() + 1)); };
        transfer.OnConflict = [&](const QString&, const QString&) {
            reach("?");
            return TFileTransfer::Replace;
        };
        transfer.Run();
        EXPECT_TRUE(isChanged);
        EXPECT_EQ(transfer.Errors.size(), one.Errors);
        for (const auto& [path, content] : one.Expected)
            EXPECT_EQ(folder.Read(path), content) << path;
    }
}

TEST(FileTransfer, SeesThroughLinksToFolders)
{
    TTestFolder folder;
    folder.Write("album/a.txt", "one");
    ASSERT_TRUE(QFile::link(folder.Path("album"), folder.Path("alias")));
    EXPECT_EQ(Transfer(TFileTransfer::Copy, { folder.Path("album") }, folder.Path("alias")).size(), 1);
    EXPECT_EQ(Transfer(TFileTransfer::Move, { folder.Path("album/a.txt") }, folder.Path("alias")), QStringList());
    EXPECT_EQ(folder.Names("album"), QStringList("a.txt"));

    folder.Write("other/a.txt");
    folder.Write("other/link", "a file");
    ASSERT_TRUE(QFile::link("a.txt", folder.Path("album/link")));
    EXPECT_EQ(
        Transfer(TFileTransfer::Copy, { folder.Path("album/link") }, folder.Path("other"), TFileTransfer::Replace),
        QStringList());
    EXPECT_TRUE(QFileInfo(folder.Path("other/link")).isSymLink());
    EXPECT_EQ(folder.Names("other"), QStringList({ "a.txt", "link" }));
}

TEST(FileTransfer, ALinkLeadsToTheSameFileAsBefore)
{
    const struct
    {
        const char* Case;
        TFileTransfer::TKind Kind;
        QStringList Sources;
        const char* Link;
        QByteArray Shown;
    } cases[] = {
        { "copied alone", TFileTransfer::Copy, { "from/link" }, "to/link", "mine" },
        { "moved alone", TFileTransfer::Move, { "from/link" }, "to/link", "mine" },
        { "moved with its file, which gets another name", TFileTransfer::Move, { "from/link", "from/a.jpg" }, "to/link",
            "mine" },
        { "copied with its folder", TFileTransfer::Copy, { "from" }, "to/from/link", "changed" },
    };
    for (const auto& [name, kind, sources, link, shown] : cases) {
        SCOPED_TRACE(name);
        const TTestFolder folder;
        folder.Write("from/a.jpg", "mine");
        folder.Write("to/a.jpg", "another picture");
        ASSERT_TRUE(QFile::link("a.jpg", folder.Path("from/link")));
        QStringList paths;
        for (const QString& source : sources)
            paths += folder.Path(source);
        EXPECT_EQ(Transfer(kind, paths, folder.Path("to")), QStringList());
        if (QFile::exists(folder.Path("to/from/a.jpg")))
            folder.Write("to/from/a.jpg", "changed");
        EXPECT_EQ(folder.Read(link), shown);
    }
}

TEST(FileTransfer, WhatLiesInAChosenFolderGoesWithIt)
{
    TTestFolder folder;
    const QStringList sources = { folder.Path("a"), folder.Write("a/deep/b.txt"), folder.Write("ab.txt") };
    EXPECT_EQ(Transfer(TFileTransfer::Copy, sources, folder.MakeFolder("copied")), QStringList());
    EXPECT_EQ(Transfer(TFileTransfer::Move, sources, folder.MakeFolder("moved")), QStringList());
    for (const char* target : { "copied", "moved" })
        EXPECT_EQ(folder.Names(target), QStringList({ "a", "ab.txt" }));
}

TEST(FileTransfer, WhatWasChosenIsMeantWhateverItIsCalledNow)
{
    TTestFolder folder;
    const QString a = folder.Write("a", "A"), b = folder.Write("b", "B"), aside = folder.Path("aside");
    const TShownFolders shown({ folder.Path(), folder.MakeFolder("deep") });
    TFileTransfer transfer;
    transfer.Kind = TFileTransfer::Trash;
    transfer.Sources = Follow({ a });
    ASSERT_TRUE(QFile::rename(a, aside) && QFile::rename(b, a) && QFile::rename(aside, b));
    transfer.Run();
    EXPECT_EQ(folder.Names(), QStringList({ "a", "deep" }));
    EXPECT_EQ(folder.Read("a"), "B");

    TFileTransfer later; // it lies elsewhere when this starts
    later.Kind = TFileTransfer::Move;
    later.Sources = Follow({ a });
    later.Target = Follow({ folder.MakeFolder("to") });
    ASSERT_TRUE(QFile::rename(a, folder.Path("deep/a")));
    folder.Write("a", "another");
    later.Run();
    EXPECT_EQ(folder.Read("to/a"), "B");
}

TEST(FileTransfer, TheTargetIsMeantWhateverItIsCalledNow)
{
    const TTestFolder folder;
    TFileTransfer transfer;
    transfer.Sources = Follow({ folder.Write("a") });
    const QString target = folder.MakeFolder("B");
    transfer.Target = Follow({ target });
    const TShownFolders shown({ folder.Path() });
    ASSERT_TRUE(QFile::rename(target, folder.Path("Lisbon")));
    folder.MakeFolder("B");
    transfer.Run();
    EXPECT_EQ(folder.Names("Lisbon") + folder.Names("B"), QStringList("a"));
}

TEST(FileTransfer, WhatHasTheNameOfADeletedFileIsLeftAloneAndNamed)
{
    const TTestFolder folder, elsewhere;
    const QString chosen = folder.Write("a"), gone = folder.Write("b");
    for (const auto kind : { TFileTransfer::Trash, TFileTransfer::Delete }) {
        TFileTransfer transfer;
        transfer.Kind = kind;
        transfer.Sources = Follow({ chosen, gone });
        transfer.NoteSources();
        QFile::remove(gone);
        ASSERT_EQ(rename(qPrintable(elsewhere.Write("a", "another")), qPrintable(chosen)), 0);
        transfer.Run();
        EXPECT_EQ(folder.Read("a"), "another");
        EXPECT_TRUE(transfer.Failed.isEmpty());
        EXPECT_TRUE(transfer.Errors.value(0).contains("another file has its name now"));
    }
}

TEST(FileTransfer, NothingElseGoesWhileAnotherProgramExchangesNames)
{
    for (int i = 0; i < 100; ++i) {
        const TTestFolder folder;
        const QTemporaryDir volume("/dev/shm/transferXXXXXX");
        ASSERT_TRUE(i % 4 ? QDir(folder.Path()).mkdir("to") : QFile::link(volume.path(), folder.Path("to")));
        const QString chosen = folder.Write("a", "chosen"), another = folder.Write("b", "another");
        TFileTransfer transfer;
        transfer.Kind = i % 2 ? TFileTransfer::Delete : TFileTransfer::Move;
        transfer.Sources = Follow({ chosen });
        transfer.NoteSources();
        transfer.Target = Follow({ folder.Path("to") });
        {
            const TExchange other(chosen, another);
            transfer.Run();
        }
        QByteArray left;
        for (const QString& name : folder.Names())
            left += folder.Read(name);
        EXPECT_TRUE(left.contains("another"));
        EXPECT_TRUE(i % 2 || left.contains("chosen") || !folder.Names("to").isEmpty());
        for (const QString& name : folder.Names("to"))
            EXPECT_EQ(folder.Read("to/" + name), "chosen");
    }
}

TEST(FileTransfer, TheTrashTellsWhereEachFileCameFrom)
{
    TTestFolder folder;
    QStandardPaths::setTestModeEnabled(false);
    qputenv("XDG_DATA_HOME", folder.Path("data").toUtf8());
    folder.Write("data/Trash/files/a.txt", "without a record");
    ASSERT_TRUE(QFile::link("nowhere", folder.Path("link")));
    const QStringList sources = { folder.Write("100% ä\n.txt"), folder.Write("x/a.txt", "x"),
        folder.Write("y/a.txt", "y"), folder.Write(QString(255, 'n')), folder.Path("link") };
    EXPECT_EQ(Transfer(TFileTransfer::Trash, sources, {}), QStringList());
    EXPECT_EQ(folder.Names(), QStringList({ "data", "x", "y" }));
    EXPECT_TRUE(
        folder.Read("data/Trash/info/100% ä\n.txt.trashinfo").contains("/100%25%20%C3%A4%0A.txt\nDeletionDate="));
    EXPECT_EQ(folder.Read("data/Trash/files/a.txt"), "without a record");
    EXPECT_EQ(folder.Read("data/Trash/files/a.3.txt"), "y");
    EXPECT_TRUE(folder.Read("data/Trash/info/a.3.txt.trashinfo").contains("/y/a.txt\n"));

    EXPECT_EQ(Transfer(TFileTransfer::Trash, { folder.Path("gone") }, {}), QStringList());
    const QString foreign = folder.Path(QStringLiteral("caf") + QChar(QChar::ReplacementCharacter));
    EXPECT_EQ(Transfer(TFileTransfer::Trash, { foreign }, {}).size(), 1);
    EXPECT_EQ(Transfer(TFileTransfer::Delete, { foreign }, {}).size(), 1);
    EXPECT_EQ(folder.Names("data/Trash/info").size(), sources.size());
}

TEST(FileTransfer, TheTrashOfAVolumeTakesWhatsFolderIsRenamedMeanwhile)
{
    const QTemporaryDir card("/dev/shm/transferXXXXXX");
    const QDir album(card.path() + "/album"), trash(QStringLiteral("/dev/shm/.Trash-%1").arg(getuid()));
    const QString name = QDir(card.path()).dirName(), photo = album.filePath(name);
    ASSERT_TRUE(album.mkpath(".") && QFile("/dev/null").copy(photo));
    OnRename = [&] { EXPECT_TRUE(QDir().rename(album.path(), card.path() + "/renamed")); }; // to the trash at home
    EXPECT_EQ(Transfer(TFileTransfer::Trash, { photo }, {}), QStringList());
    EXPECT_TRUE(QFile::remove(trash.filePath("files/" + name)));
    EXPECT_TRUE(QFile::remove(trash.filePath("info/" + name + ".trashinfo")));
}

TEST(FileTransfer, WhatWasThrownOutBeforeItsTurnIsNoFailureButWhatVanishedIs)
{
    TTestFolder folder;
    QStandardPaths::setTestModeEnabled(false);
    qputenv("XDG_DATA_HOME", folder.Path("data").toUtf8());
    TFileTransfer transfer;
    transfer.Kind = TFileTransfer::Move;
    transfer.Sources = Follow({ folder.Write("a"), folder.Write("b"), folder.Write("c") });
    transfer.Target = Follow({ folder.MakeFolder("to") });
    EXPECT_EQ(Transfer(TFileTransfer::Trash, { folder.Path("a") }, {}), QStringList());
    QFile::remove(folder.Path("b"));
    transfer.Run();
    EXPECT_EQ(folder.Names("to"), QStringList("c"));
    ASSERT_EQ(transfer.Errors.size(), 1);
    EXPECT_TRUE(transfer.Errors[0].startsWith(folder.Path("b") + ": "));
}

TEST(FileTransfer, ChosenNamesakesDontReplaceEachOther)
{
    for (const auto& [kind, expected] : { std::pair(TFileTransfer::Move, "2134"), { TFileTransfer::Copy, "21344" } }) {
        TTestFolder folder;
        folder.Write("to/a.jpg", "old");
        const QStringList sources = { folder.Write("1/a.jpg", "1"), folder.Write("2/a.jpg", "2"),
            folder.Write("1/b.jpg", "3"), folder.Write("to/b.jpg", "4") };
        EXPECT_EQ(Transfer(kind, sources, folder.Path("to"), TFileTransfer::Replace), QStringList());
        QByteArray contents;
        for (const QString& name : folder.Names("to"))
            contents += folder.Read("to/" + name);
        EXPECT_EQ(contents, expected);
    }
}
