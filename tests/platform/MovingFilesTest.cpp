#include "platform/MovingFiles.h"

#include "platform/BackgroundWork.h"
#include "platform/EndOfProgram.h"
#include "tests/platform/VolumeType.h"

#include <QDir>
#include <QTemporaryDir>
#include <gtest/gtest.h>

#include <atomic>
#include <cerrno>
#include <cstdio>
#include <fcntl.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <thread>
#include <unistd.h>

static QByteArray Refused; // the name that a server doesn't give to a file just now
static int Refusals = 0, RefusedWith = 0; // so often any file, since somebody has it open
static bool ReplacesFolders = true; // unlike the places of desktops, if only empty ones
// Of a share that goes away: after how many requests, whether it has done the last one, and what then happens.
static int Requests = 0;
static bool IsLastDone = false;
static std::atomic<bool> IsAway = false;
static std::function<void()> OnLeaving;

template <typename TRequest> static int Ask(TRequest request)
{
    if (!IsAway && (Requests == 0 || --Requests > 0))
        return request();
    if (!IsAway) {
        if (IsLastDone)
            request();
        OnLeaving();
        IsAway = true;
    }
    errno = EHOSTDOWN;
    return -1;
}

extern "C" int renameat2(int folder, const char* name, int newFolder, const char* newName, unsigned flags) noexcept
{
    if (Refusals > 0) {
        errno = RefusedWith;
        return -1;
    }
    if (Refused.isEmpty() || !QByteArray(name).endsWith(Refused))
        return Ask([=] { return int(syscall(SYS_renameat2, folder, name, newFolder, newName, flags)); });
    errno = EACCES;
    return -1;
}

extern "C" int renameat(int folder, const char* name, int newFolder, const char* newName) noexcept
{
    if (struct stat facts; !ReplacesFolders && fstatat(newFolder, newName, &facts, 0) == 0 && S_ISDIR(facts.st_mode)) {
        errno = ENOTEMPTY;
        return -1;
    }
    if (Refusals == 0)
        return int(syscall(SYS_renameat, folder, name, newFolder, newName));
    --Refusals;
    errno = RefusedWith;
    return -1;
}

extern "C" int unlinkat(int folder, const char* name, int flags) noexcept
{
    return Ask([=] { return int(syscall(SYS_unlinkat, folder, name, flags)); });
}

namespace {

TEST(MovingFiles, MovingReplacesNothing)
{
    for (const unsigned type : { 0U, SMB2_SUPER_MAGIC }) {
        VolumeType = type;
        ReplacesFolders = type == 0;
        const QTemporaryDir folder;
        const auto path = [&](const char* name) { return QFile::encodeName(folder.filePath(name)); };
        const QDir dir(folder.path());
        for (const char* name : { "file", "other" })
            ASSERT_TRUE(QFile(folder.filePath(name)).open(QIODevice::WriteOnly));
        ASSERT_TRUE(dir.mkdir("folder") && dir.mkdir("empty") && QFile::link("nowhere", folder.filePath("link")));
        for (const char* taken : { "other", "empty", "link" }) {
            EXPECT_EQ(MoveWithoutReplacing(path("file"), path(taken)), EEXIST) << taken;
            EXPECT_EQ(MoveWithoutReplacing(path("folder"), path(taken)), EEXIST) << taken;
        }
        EXPECT_EQ(MoveWithoutReplacing(path("file"), path("new file")), 0);
        EXPECT_EQ(MoveWithoutReplacing(path("folder"), path("new folder")), 0);
        EXPECT_EQ(MoveWithoutReplacing(path("link"), path("new link")), 0);
        EXPECT_EQ(MoveWithoutReplacing(path("gone"), path("free")), ENOENT);
        const TFileId meant = IEIdOfFile(AT_FDCWD, path("new file")), other = IEIdOfFile(AT_FDCWD, path("new folder"));
        const auto move = [&](const TFileId& id) {
            return MoveWithoutReplacing(AT_FDCWD, path("new file").constData(), AT_FDCWD, path("free").constData(), id);
        };
        EXPECT_EQ(move(other), ESTALE);
        EXPECT_EQ(move(meant), 0);
        EXPECT_EQ(dir.entryList(QDir::AllEntries | QDir::System | QDir::NoDotAndDotDot, QDir::Name),
            QStringList({ "empty", "free", "new folder", "new link", "other" }));
    }
    VolumeType = 0;
    ReplacesFolders = true;
}

void Put(const QString& path, const char* content)
{
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(content) > 0);
}

QString FilesIn(const QString& folder)
{
    QStringList found;
    const QDir dir(folder);
    for (const QString& name : dir.entryList(QDir::Files, QDir::Name)) {
        QFile file(dir.filePath(name));
        found += name + (file.open(QIODevice::ReadOnly) ? ':' + file.readAll() : QByteArray());
    }
    return found.join(' ');
}

TEST(MovingFiles, AFileThatIsReplacedOnAShareStaysUntilTheNewOneHasItsName)
{
    const QTemporaryDir folder;
    const QDir dir(folder.path());
    const auto put = [&](const char* name, const char* content) { Put(dir.filePath(name), content); };
    const auto files = [&] { return FilesIn(folder.path()); };
    const int handle = open(qPrintable(folder.path()), O_PATH | O_DIRECTORY);
    const auto replace = [&](const TIsMeant& isMeant) {
        return MoveReplacing(handle, "new", handle, "photo.jpg", isMeant);
    };
    QByteArrayList asked;
    const auto isMeant = [&](const char* name) { return asked += name, true; };
    const auto isAnotherAside = [](const char* name) { return qstrcmp(name, "photo.jpg") == 0; };
    put("photo.jpg", "old");
    put("photo.jpg~", "backup");
    put("new", "new");
    VolumeType = SMB2_SUPER_MAGIC;
    Refused = "new";
    EXPECT_EQ(replace(isMeant), EACCES);
    EXPECT_EQ(files(), "new:new photo.jpg:old photo.jpg~:backup");
    Refused.clear();
    EXPECT_EQ(replace(isAnotherAside), ESTALE);
    EXPECT_EQ(files(), "new:new photo.jpg:old photo.jpg~:backup");
    put("PHOTO.JPG~~", "as the drive tells it");
    EXPECT_EQ(replace([](const char* name) { return qstrcmp(name, "PHOTO.JPG~~") != 0; }), ESTALE);
    ASSERT_TRUE(QFile::remove(dir.filePath("PHOTO.JPG~~")));
    EXPECT_EQ(files(), "new:new photo.jpg:old photo.jpg~:backup");
    const auto isCopiedThere = [&](const char* name) { // by a colleague, whose file is still empty
        return qstrcmp(name, "photo.jpg") == 0 || QFile(dir.filePath("photo.jpg")).open(QIODevice::WriteOnly);
    };
    EXPECT_EQ(replace(isCopiedThere), ESTALE);
    EXPECT_EQ(files(), "new:new photo (2).jpg:old photo.jpg: photo.jpg~:backup");
    ASSERT_TRUE(QFile::remove(dir.filePath("photo.jpg"))
        && QFile::rename(dir.filePath("photo (2).jpg"), dir.filePath("photo.jpg")));
    asked.clear();
    EXPECT_EQ(replace(isMeant), 0);
    EXPECT_EQ(files(), "photo.jpg:new photo.jpg~:backup");
    EXPECT_EQ(asked, QByteArrayList({ "photo.jpg", "photo.jpg~~" }));
    VolumeType = 0;
    put("new", "newer");
    EXPECT_EQ(replace(isMeant), 0);
    EXPECT_EQ(files(), "photo.jpg:newer photo.jpg~:backup");
    close(handle);
}

TEST(MovingFiles, AFileOnAShareMovesOnceOthersHaveClosedIt)
{
    const QTemporaryDir folder;
    const QByteArray old = QFile::encodeName(folder.filePath("old")),
                     renamed = QFile::encodeName(folder.filePath("new"));
    ASSERT_TRUE(QFile(folder.filePath("old")).open(QIODevice::WriteOnly));
    for (const int error : { EACCES, EINVAL, EIO }) {
        RefusedWith = error;
        VolumeType = SMB2_SUPER_MAGIC;
        Refusals = 3;
        EXPECT_EQ(MoveWithoutReplacing(old, renamed), 0) << error;
        EXPECT_EQ(MoveWithoutReplacing(renamed, old), 0) << error;
    }
    VolumeType = 0; // a disk that fails is left alone
    Refusals = 1;
    EXPECT_EQ(MoveWithoutReplacing(old, renamed), EIO);
    EXPECT_EQ(Refusals, 1);
    Refusals = 0;
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files), QStringList("old"));
}

TEST(MovingFiles, WhereAShareGoesAwayNoEmptyFileKeepsTheName)
{
    const QTemporaryDir folder;
    const QByteArray old = QFile::encodeName(folder.filePath("old")), name = QFile::encodeName(folder.filePath("new"));
    Put(old, "photo");
    VolumeType = SMB2_SUPER_MAGIC;
    RefusedWith = EHOSTDOWN;
    Refusals = 1;
    IsAway = true;
    EXPECT_EQ(MoveWithoutReplacing(old, name), EHOSTDOWN);
    EXPECT_EQ(FilesIn(folder.path()), "new: old:photo");
    IsAway = false;
    TBusyThread::AllEnd(5000);
    EXPECT_EQ(FilesIn(folder.path()), "old:photo");
    VolumeType = 0;
}

// On a worker's thread, which waits for the drive
struct TOneWorker : TWorker
{
    TOneWorker() { OfThisThread() = this; }
    ~TOneWorker() { OfThisThread() = nullptr; }
    void Report(int, const QString&) override { }
    void Post(std::function<void()>) override { }
    bool AskAndWait(TQuestion) override { return false; }
};

TEST(MovingFiles, WhatIsAsideWhenAShareGoesAwayComesBackWithIt)
{
    struct TCase
    {
        int Request; // while which it goes away: the old file steps aside, the new one gets the name, the old one goes
        bool IsDone; // by the server nevertheless
        const char* Meanwhile; // somebody else gives the name to this one
        int Error;
        const char* Result;
    };
    for (const auto& [request, isDone, meanwhile, error, result] : std::initializer_list<TCase> {
             { 1, false, nullptr, EHOSTDOWN, "new:new! photo.jpg:old" },
             { 1, true, nullptr, EHOSTDOWN, "new:new! photo.jpg:old" },
             { 1, true, "another", EHOSTDOWN, "new:new! photo (2).jpg:old photo.jpg:another" },
             { 2, false, nullptr, EHOSTDOWN, "new:new! photo.jpg:old" },
             { 2, false, "four", EHOSTDOWN, "new:new! photo (2).jpg:old photo.jpg:four" }, // as long as the new one
             { 2, true, nullptr, 0, "photo.jpg:new!" },
             { 3, false, nullptr, 0, "photo.jpg:new!" },
             { 3, true, nullptr, 0, "photo.jpg:new!" },
         }) {
        SCOPED_TRACE(::testing::Message() << request << isDone << meanwhile);
        const QTemporaryDir parent;
        const QString place = parent.filePath("share"), away = parent.filePath("away");
        ASSERT_TRUE(QDir(parent.path()).mkdir("share"));
        Put(place + "/photo.jpg", "old");
        Put(place + "/new", "new!");
        VolumeType = SMB2_SUPER_MAGIC;
        IsLastDone = isDone;
        OnLeaving = [&] { rename(qPrintable(place), qPrintable(away)); };
        Requests = request;
        std::thread comingBack([&] {
            while (!IsAway)
                std::this_thread::yield();
            if (meanwhile)
                Put(away + "/photo.jpg", meanwhile);
            rename(qPrintable(away), qPrintable(place));
            IsAway = false;
        });
        const int folder = open(qPrintable(place), O_PATH | O_DIRECTORY);
        {
            const TOneWorker worker;
            EXPECT_EQ(MoveReplacing(folder, "new", folder, "photo.jpg", [](const char*) { return true; }), error);
        }
        comingBack.join();
        TBusyThread::AllEnd(5000);
        EXPECT_EQ(FilesIn(place).toStdString(), result);
        close(folder);
        VolumeType = 0;
    }
}

} // namespace
