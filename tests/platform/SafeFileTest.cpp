#include "platform/SafeFile.h"
#include "platform/BackgroundWork.h"
#include "tests/platform/VolumeType.h"

#include <QDir>
#include <QElapsedTimer>
#include <QFile>
#include <QFileInfo>
#include <QTemporaryDir>
#include <gtest/gtest.h>

#include <barrier>
#include <cerrno>
#include <csignal>
#include <cstdarg>
#include <fcntl.h>
#include <future>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/xattr.h>
#include <unistd.h>

static int WholeFile = 0; // -1: some network drives take files only from the start to the end. Else that file

extern "C" int ftruncate(int file, off_t size) noexcept
{
    if (WholeFile == 0)
        return int(syscall(SYS_ftruncate, file, size));
    WholeFile = file;
    errno = EOPNOTSUPP;
    return -1;
}

static bool IsFullServer = false; // of which some drives tell only who reads the new file

extern "C" int openat(int folder, const char* name, int flags, ...)
{
    va_list more;
    va_start(more, flags);
    const mode_t mode = (flags & (O_CREAT | O_TMPFILE)) != 0 ? va_arg(more, mode_t) : 0;
    va_end(more);
    if ((IsFullServer || WholeFile != 0) && (flags & O_TMPFILE) == O_TMPFILE) {
        errno = EOPNOTSUPP;
        return -1;
    }
    return int(syscall(SYS_openat, folder, name, flags, mode));
}

extern "C" ssize_t pread(int file, void* data, size_t size, off_t position)
{
    if (IsFullServer)
        EXPECT_EQ(ftruncate(file, 1), 0);
    return syscall(SYS_pread64, file, data, size, position);
}

static bool IsReplaced = false; // by another program, in the moment before some network drives are asked

extern "C" int fstat(int file, struct stat* facts) noexcept
{
    errno = ESTALE;
    return IsReplaced ? -1 : fstatat(file, "", facts, AT_EMPTY_PATH);
}

static bool IsOfOthers = false; // of whose files the system doesn't tell who writes to them

extern "C" int fcntl(int file, int command, ...)
{
    va_list more;
    va_start(more, command);
    const long value = va_arg(more, long);
    va_end(more);
    if (IsOfOthers && command == F_SETLEASE) {
        errno = value == F_WRLCK ? EAGAIN : EACCES;
        return -1;
    }
    return int(syscall(SYS_fcntl, file, command, value));
}

namespace {

// Writes beyond so many bytes fail, as on a full disk.
class TFullDisk
{
public:
    explicit TFullDisk(rlim_t bytes)
    {
        fHandler = std::signal(SIGXFSZ, SIG_IGN);
        getrlimit(RLIMIT_FSIZE, &fOld);
        const rlimit limit { bytes, fOld.rlim_max };
        setrlimit(RLIMIT_FSIZE, &limit);
    }
    ~TFullDisk()
    {
        setrlimit(RLIMIT_FSIZE, &fOld);
        std::signal(SIGXFSZ, fHandler);
    }

private:
    rlimit fOld;
    void (*fHandler)(int);
};

class SafeFile : public testing::Test
{
protected:
    QTemporaryDir Folder;
    QString Path = Folder.filePath(QStringLiteral("Bild ä.jpg"));

    void SetUp() override { Put("old"); }
    void Put(const QByteArray& content)
    {
        QFile file(Path);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(content);
    }
    QByteArray Content(const QString& path)
    {
        QFile file(path);
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray("missing");
    }
    int Files()
    {
        return int(QDir(Folder.path())
                       .entryList(QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot)
                       .size());
    }
};

TEST_F(SafeFile, TakesItsPlaceOnlyWhenComplete)
{
    {
        TSafeFile file(Path);
        ASSERT_TRUE(file.Open());
        QIODevice& device = file.Device();
        device.write("new content");
        EXPECT_TRUE(device.seek(4));
        EXPECT_EQ(device.read(7), "content");
        EXPECT_TRUE(device.seek(0));
        device.write("NEW");
        EXPECT_EQ(Content(Path), "old");
        EXPECT_TRUE(file.Commit());
        EXPECT_EQ(Content(Path), "NEW content");
        EXPECT_FALSE(file.Commit());
    }
    {
        TSafeFile cancelled(Path);
        ASSERT_TRUE(cancelled.Open());
        cancelled.Device().write("half");
    }
    EXPECT_EQ(Content(Path), "NEW content");
    EXPECT_EQ(Files(), 1);
}

TEST_F(SafeFile, GrowsElsewhereWhereADriveTakesOnlyWholeFiles)
{
    WholeFile = -1;
    TSafeFile file(Path);
    ASSERT_TRUE(file.Open());
    const int onDrive = std::exchange(WholeFile, 0);
    QIODevice& device = file.Device();
    ASSERT_TRUE(device.write("??w") == 3 && device.seek(0) && device.write("ne") == 2 && device.seek(0));
    EXPECT_EQ(device.readAll(), "new");
    struct stat facts;
    EXPECT_TRUE(fstat(onDrive, &facts) == 0 && facts.st_size == 0);
    ASSERT_TRUE(file.Commit()) << qPrintable(file.Error());
    EXPECT_EQ(Content(Path), "new");
    EXPECT_EQ(Files(), 1);
}

TEST_F(SafeFile, KeepsTheOldFileWhereAServerTakesOnlyAPartOfTheNewOne)
{
    TSafeFile file(Path);
    IsFullServer = true;
    ASSERT_TRUE(file.Open() && file.Device().write("new") == 3);
    EXPECT_FALSE(file.Commit());
    IsFullServer = false;
    EXPECT_TRUE(file.Error().contains("may be full")) << qPrintable(file.Error());
    EXPECT_EQ(Content(Path), "old");
    EXPECT_EQ(Files(), 1);
}

TEST_F(SafeFile, KeepsTheModeAndFollowsLinks)
{
    chmod(QFile::encodeName(Path).constData(), 0640);
    const QString link = Folder.filePath(QStringLiteral("link"));
    const QString dangling = Folder.filePath(QStringLiteral("dangling"));
    ASSERT_EQ(symlink(QFile::encodeName(Path).constData(), QFile::encodeName(link).constData()), 0);
    ASSERT_EQ(symlink("later.txt", QFile::encodeName(dangling).constData()), 0);

    EXPECT_TRUE(IEReplaceFile(link, "through the link"));
    EXPECT_TRUE(IEReplaceFile(dangling, "made"));

    EXPECT_EQ(Content(Path), "through the link");
    EXPECT_EQ(Content(Folder.filePath(QStringLiteral("later.txt"))), "made");
    EXPECT_TRUE(QFileInfo(link).isSymLink());
    struct stat kept;
    ASSERT_EQ(stat(QFile::encodeName(Path).constData(), &kept), 0);
    EXPECT_EQ(kept.st_mode & 07777, 0640u);
}

TEST_F(SafeFile, LinksLeadWhereTheSystemSays)
{
    const auto link = [&](const char* target, const char* name) {
        return symlink(target, QFile::encodeName(Folder.filePath(name)).constData()) == 0;
    };
    ASSERT_TRUE(QDir(Folder.path()).mkpath("real/album") && QDir(Folder.path()).mkpath("home"));
    ASSERT_TRUE(link("../real/album", "home/album") && link("../p.jpg", "real/album/l.jpg") && link("loop", "loop"));
    EXPECT_TRUE(IEReplaceFile(Folder.filePath("home/album/l.jpg"), "edited"));
    EXPECT_EQ(Content(Folder.filePath("real/p.jpg")), "edited");
    EXPECT_EQ(Content(Folder.filePath("home/p.jpg")), "missing");
    EXPECT_FALSE(IEReplaceFile(Folder.filePath("loop"), "x"));
}

TEST_F(SafeFile, NeverWritesUnderAnotherName)
{
    QString error;
    EXPECT_FALSE(IEReplaceFile(Folder.filePath(QFile::decodeName("caf\xE9.jpg")), "x", &error));
    EXPECT_TRUE(error.contains("UTF-8"));
    EXPECT_EQ(Files(), 1);
}

TEST_F(SafeFile, DoesntReplaceWhatAnotherProgramPutsInItsPlace)
{
    const QString moved = Folder.filePath("moved.jpg");
    TSafeFile file(Path);
    ASSERT_TRUE(file.Open());
    ASSERT_TRUE(QFile::rename(Path, moved));
    Put("another");
    EXPECT_FALSE(file.Commit());
    EXPECT_TRUE(file.Error().endsWith("Another program has changed it in the meantime."));
    EXPECT_EQ(Content(Path), "another");

    TSafeFile independent(Path, TSafeFile::AnyVersion);
    ASSERT_TRUE(file.Open() && independent.Open());
    ASSERT_EQ(rename(QFile::encodeName(moved), QFile::encodeName(Path)), 0); // it was saved anew
    EXPECT_FALSE(file.Commit());
    EXPECT_EQ(Content(Path), "old");
    EXPECT_TRUE(independent.Commit());
    EXPECT_EQ(Content(Path), "");

    ASSERT_TRUE(file.Open());
    Put("with a star");
    EXPECT_FALSE(file.Commit());
    EXPECT_EQ(Content(Path), "with a star");

    TSafeFile known(Path, IEStampOfFile(Path)), none(Path, TFileStamp());
    EXPECT_TRUE(known.Open());
    EXPECT_FALSE(none.Open());
    Put("with two stars");
    EXPECT_FALSE(known.Open());

    IsReplaced = true;
    EXPECT_FALSE(file.Open());
    IsReplaced = false;
    EXPECT_TRUE(file.Error().endsWith("Another program has changed it in the meantime."));
}

TEST_F(SafeFile, DoesntReplaceWhatWasntThereBefore)
{
    ASSERT_TRUE(QFile::remove(Path));
    TSafeFile file(Path);
    ASSERT_TRUE(file.Open());
    Put("another");
    EXPECT_FALSE(file.Commit());
    EXPECT_EQ(Content(Path), "another");
    EXPECT_EQ(Files(), 1);
}

TEST_F(SafeFile, AwaitsWhoIsStillWritingButNotOnTheWindowsThread)
{
    QFile writer(Path);
    ASSERT_TRUE(writer.open(QIODevice::Append));
    TSafeFile onWindow(Path);
    EXPECT_FALSE(onWindow.Open());
    EXPECT_TRUE(onWindow.Error().endsWith("Another program is still writing this file."));

    QByteArray read;
    const auto readOld = [&](TWorker&) {
        TSafeFile file(Path);
        QFile old;
        read = file.Open() && file.ReadOld(old) ? old.readAll() : QByteArray("refused");
    };
    TBackgroundWork work;
    work.Start(readOld);
    EXPECT_FALSE(work.Finish(200));
    writer.write(" and whole");
    writer.close();
    EXPECT_TRUE(work.Finish(TBackgroundWork::Forever));
    EXPECT_EQ(read, "old and whole");

    ASSERT_TRUE(writer.open(QIODevice::Append));
    work.Start(readOld);
    work.Stop();
    EXPECT_TRUE(work.Finish(TBackgroundWork::Forever));
    EXPECT_EQ(read, "refused");
    EXPECT_TRUE(IEReplaceFile(Path, "independent"));
}

TEST_F(SafeFile, WaitsForAFileToRestWhereNobodyKnowsWhoWrites)
{
    QString told;
    const auto timeToOpen = [&] {
        QElapsedTimer time;
        TBackgroundWork work;
        work.OnProgress = [&told](int, const QString& text) { told = text; };
        time.start();
        work.Start([&](TWorker&) { EXPECT_TRUE(TSafeFile(Path).Open()); });
        work.Finish(TBackgroundWork::Forever);
        return time.elapsed();
    };
    const auto write = [this](time_t ago) {
        const timespec written { time(nullptr) - ago, 0 }, times[] = { written, written };
        ASSERT_EQ(utimensat(AT_FDCWD, QFile::encodeName(Path).constData(), times, 0), 0);
    };
    IsOfOthers = true;
    write(4);
    const qint64 rest = timeToOpen(); // of 8 seconds since then
    EXPECT_TRUE(rest >= 2900 && rest < 7000) << rest;
    EXPECT_TRUE(told.startsWith(QFileInfo(Path).fileName() + ": waiting"));
    for (const time_t ago : { 3600, -3600, 60 }) { // a computer's clock may go wrong
        write(ago);
        EXPECT_LT(timeToOpen(), 2000);
    }
    VolumeType = MSDOS_SUPER_MAGIC; // where all are others'
    write(0);
    EXPECT_LT(timeToOpen(), 7000);
    write(60);
    VolumeType = SMB2_SUPER_MAGIC; // which tells no newer time until the writing ends
    EXPECT_GE(timeToOpen(), 2000);
    VolumeType = 0;
    IsOfOthers = false;
}

TEST_F(SafeFile, WhatIsMadeFromTheOldFileReplacesNoOther)
{
    const QString other = Folder.filePath("other"), aside = Folder.filePath("aside");
    const auto replaceBy = [&](const char* content) {
        TSafeFile file(Path);
        QFile old;
        EXPECT_TRUE(file.Open());
        EXPECT_TRUE(QFile::rename(Path, aside) && QFile::link(other, Path));
        EXPECT_TRUE(file.ReadOld(old));
        EXPECT_EQ(old.readAll(), "old");
        EXPECT_TRUE(QFile::remove(Path) && QFile::rename(aside, Path));
        if (content)
            Put(content);
        return file.Commit();
    };
    ASSERT_TRUE(IEReplaceFile(other, "other"));
    EXPECT_FALSE(replaceBy("newer"));
    EXPECT_EQ(Content(Path), "newer");
    Put("old");
    EXPECT_TRUE(replaceBy(nullptr));
    EXPECT_EQ(Content(other), "other");
}

TEST_F(SafeFile, AChosenFileIsNoLinkThatTookItsPlace)
{
    const QString other = Folder.filePath("other"), link = Folder.filePath("link");
    ASSERT_TRUE(IEReplaceFile(other, "other") && QFile::link(other, link));
    const TFile chosen = IEFileAt(Path), chosenLink = IEFileAt(link);
    TSafeFile throughLink(chosenLink);
    EXPECT_TRUE(throughLink.Open() && throughLink.Commit());
    EXPECT_EQ(Content(other), "");
    ASSERT_TRUE(QFile::rename(Path, Folder.filePath("aside")) && QFile::link(other, Path));
    EXPECT_FALSE(TSafeFile(chosen).Open());
}

TEST_F(SafeFile, DoesntTakeTheFoldersAccessList)
{
    // Version 2, then tag, rights and id of: the owner, user 12345, the group, the mask, the others.
    const QByteArray list = QByteArray::fromHex(
        "02000000 01000700ffffffff 0200070039300000 04000500ffffffff 10000700ffffffff 20000000ffffffff");
    if (setxattr(qPrintable(Folder.path()), "system.posix_acl_default", list.constData(), size_t(list.size()), 0) != 0)
        GTEST_SKIP() << "needs a file system with access lists";
    const QByteArray path = QFile::encodeName(Path);
    chmod(path.constData(), 0640);
    ASSERT_TRUE(IEReplaceFile(Path, "new"));
    EXPECT_LT(getxattr(path.constData(), "system.posix_acl_access", nullptr, 0), 0);
}

TEST_F(SafeFile, FullDiskLeavesTheOldFile)
{
    const TFullDisk full(100000);
    TSafeFile file(Path);
    ASSERT_TRUE(file.Open());
    for (int i = 0; i < 30; ++i)
        file.Device().write(QByteArray(5000, 'x'));
    file.Device().seek(0);
    file.Device().write("a later write that succeeds");
    EXPECT_FALSE(file.Commit());
    EXPECT_TRUE(file.Error().contains(Path)) << file.Error().toStdString();
    EXPECT_EQ(Content(Path), "old");
    EXPECT_EQ(Files(), 1);

    QString error;
    EXPECT_FALSE(IEReplaceFile(Path, QByteArray(200000, 'x'), &error));
    EXPECT_FALSE(error.isEmpty());
    EXPECT_EQ(Content(Path), "old");
    EXPECT_EQ(Files(), 1);
}

TEST_F(SafeFile, RefusesWhatCantBeReplaced)
{
    QString error;
    EXPECT_FALSE(IEReplaceFile(Folder.path(), "x", &error));
    EXPECT_FALSE(error.isEmpty());
    EXPECT_FALSE(IEReplaceFile(Folder.filePath(QStringLiteral("none/file")), "x", &error));
    EXPECT_FALSE(IEReplaceFile(QStringLiteral("/proc/version"), "x", &error));
    EXPECT_EQ(Files(), 1);
}

TEST_F(SafeFile, OfTwoNewVersionsThatAreReadyAtOnceOneIsRefused)
{
    const auto write = [&](std::barrier<>& ready) {
        TSafeFile file(Path);
        const bool isOpen = file.Open() && file.Device().write("new") == 3;
        ready.arrive_and_wait();
        return isOpen && file.Commit();
    };
    for (int times = 0; times < 300; ++times) {
        Put("old");
        std::barrier ready(2);
        std::future<bool> other = std::async(std::launch::async, write, std::ref(ready));
        const bool isDone = write(ready);
        ASSERT_NE(isDone, other.get()) << times;
    }
}

TEST_F(SafeFile, AllWhoReplaceAFileAtOnceDo)
{
    const QString path = Folder.filePath(QStringLiteral("file"));
    ASSERT_TRUE(IEReplaceFile(path, "first"));
    const auto countRefusals = [&] {
        int refusals = 0;
        for (int times = 0; times < 300; ++times)
            refusals += !IEReplaceFile(path, "next");
        return refusals;
    };
    std::future<int> others = std::async(std::launch::async, countRefusals);
    EXPECT_EQ(countRefusals(), 0);
    EXPECT_EQ(others.get(), 0);
}

} // namespace
