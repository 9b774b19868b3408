#include "platform/SafeFile.h"

#include <QDir>
#include <QFile>
#include <QTemporaryDir>
#include <gtest/gtest.h>

#include <csignal>
#include <sys/resource.h>
#include <sys/stat.h>
#include <unistd.h>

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

} // namespace
