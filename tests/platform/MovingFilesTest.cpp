#include "platform/MovingFiles.h"
#include "tests/platform/VolumeType.h"

#include <QDir>
#include <QTemporaryDir>
#include <gtest/gtest.h>

#include <cerrno>
#include <fcntl.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

static QByteArray Refused; // the name that a server doesn't give to a file just now
static int Refusals = 0, RefusedWith = 0; // so often any file, since somebody has it open

extern "C" int renameat2(int folder, const char* name, int newFolder, const char* newName, unsigned flags) noexcept
{
    if (Refusals > 0) {
        errno = RefusedWith;
        return -1;
    }
    if (Refused.isEmpty() || !QByteArray(name).endsWith(Refused))
        return int(syscall(SYS_renameat2, folder, name, newFolder, newName, flags));
    errno = EACCES;
    return -1;
}

extern "C" int renameat(int folder, const char* name, int newFolder, const char* newName) noexcept
{
    if (Refusals == 0)
        return int(syscall(SYS_renameat, folder, name, newFolder, newName));
    --Refusals;
    errno = RefusedWith;
    return -1;
}

namespace {

TEST(MovingFiles, MovingReplacesNothing)
{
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

TEST(MovingFiles, AFileThatIsReplacedOnAShareStaysUntilTheNewOneHasItsName)
{
    const QTemporaryDir folder;
    const QDir dir(folder.path());
    const auto put = [&](const char* name, const char* content) {
        QFile file(dir.filePath(name));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(content) > 0);
    };
    const auto files = [&] {
        QStringList found;
        for (const QString& name : dir.entryList(QDir::Files, QDir::Name)) {
            QFile file(dir.filePath(name));
            found += name + (file.open(QIODevice::ReadOnly) ? ':' + file.readAll() : QByteArray());
        }
        return found.join(' ');
    };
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

} // namespace
