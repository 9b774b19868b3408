// In a folder of a cloud, which rclone serves from another folder in place of a server.
#include "platform/FileId.h"
#include "platform/MovingFiles.h"
#include "platform/SafeFile.h"

#include <QDir>
#include <QProcess>
#include <QTemporaryDir>
#include <gtest/gtest.h>

#include <thread>

namespace {

class Cloud : public testing::TestWithParam<const char*> // how much it keeps here before it is sent
{
protected:
    void SetUp() override
    {
        QDir(Folder.path()).mkpath("here");
        QDir(Folder.path()).mkpath("there");
        QProcess::startDetached("rclone",
            { "mount", "--daemon", "--config", "/dev/null", "--cache-dir", Folder.filePath("cache"), "--vfs-cache-mode",
                GetParam(), ":local:" + Folder.filePath("there"), Folder.filePath("here") });
        constexpr int Patience = 100;
        for (int times = 0; times < Patience && !IsMounted(); ++times)
            std::this_thread::sleep_for(std::chrono::milliseconds(50));
        if (!IsMounted())
            GTEST_SKIP() << "needs rclone and the right to mount";
    }
    void TearDown() override { QProcess::execute("fusermount3", { "-uqz", Folder.filePath("here") }); }

    bool IsMounted() const { return IEIdOfFile(Folder.filePath("here/.")).Volume != IEIdOfFile(Folder.path()).Volume; }
    QString Here(const char* name) const { return Folder.filePath("here/") + name; }

    const QTemporaryDir Folder;
};

TEST_P(Cloud, AFileCanBeChangedAgainAtOnceWhileAnotherProgramReadsIt)
{
    const QString path = Here("photo.jpg");
    ASSERT_TRUE(IEReplaceFile(path, "old") && IEReplaceFile(Here("other"), "another"));
    const TFile chosen = IEFileAt(path);
    for (int length = 10; length < 20; ++length) {
        QFile reader(path); // which makes the time of the file uncertain
        ASSERT_TRUE(reader.open(QIODevice::ReadOnly) && !reader.readAll().isEmpty());
        TSafeFile file(chosen);
        ASSERT_TRUE(file.Open()) << qPrintable(file.Error());
        ASSERT_TRUE(file.Device().write(QByteArray(length, 'x')) == length && file.Device().seek(1));
        ASSERT_TRUE(file.Device().write("y") == 1 && file.Commit()) << qPrintable(file.Error());
    }
    EXPECT_TRUE(chosen.IsThere());
    const auto name = [this](const char* file) { return QFile::encodeName(Here(file)); };
    EXPECT_EQ(MoveWithoutReplacing(name("photo.jpg"), name("other"), chosen.Id), EEXIST);
    EXPECT_EQ(MoveWithoutReplacing(name("photo.jpg"), name("lake.jpg"), chosen.Id), 0);
    EXPECT_EQ(MoveWithoutReplacing(name("other"), name("photo.jpg")), 0);
    EXPECT_FALSE(chosen.IsThere());
    EXPECT_FALSE(TSafeFile(chosen).Open());
    EXPECT_EQ(QDir(Folder.filePath("here")).entryList(QDir::Files | QDir::Hidden, QDir::Name),
        QStringList({ "lake.jpg", "photo.jpg" }));
}

TEST_P(Cloud, AFileThatIsAsideForAMomentIsWaitedFor)
{
    ASSERT_TRUE(IEReplaceFile(Here("photo.jpg~"), "old"));
    std::thread replacing([this] {
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
        QFile::rename(Here("photo.jpg~"), Here("photo.jpg"));
    });
    EXPECT_TRUE(AwaitReplaced(Here("photo.jpg")));
    replacing.join();
}

INSTANTIATE_TEST_SUITE_P(Modes, Cloud, testing::Values("off", "writes"));

} // namespace
