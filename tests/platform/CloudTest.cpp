// In a folder of a cloud, as rclone mounts it. Its server has the files in another folder.
#include "platform/EndOfProgram.h"
#include "platform/FileId.h"
#include "platform/MovingFiles.h"
#include "platform/OpenFolder.h"
#include "platform/SafeFile.h"

#include <QDir>
#include <QProcess>
#include <QTcpServer>
#include <QTemporaryDir>
#include <gtest/gtest.h>

#include <cerrno>
#include <fcntl.h>
#include <thread>
#include <unistd.h>

namespace {

class Cloud : public testing::TestWithParam<const char*> // how much it keeps here before it is sent
{
protected:
    void SetUp() override
    {
        QDir(Folder.path()).mkpath("here");
        QDir(Folder.path()).mkpath("there");
        QTcpServer free;
        free.listen(QHostAddress::LocalHost);
        Address = QStringLiteral("127.0.0.1:%1").arg(free.serverPort());
        free.close();
        Serve();
        if (Server.state() != QProcess::Running)
            GTEST_SKIP() << "needs rclone";
        QProcess::startDetached("rclone",
            { "mount", "--daemon", "--config", "/dev/null", "--cache-dir", Folder.filePath("cache"), "--vfs-cache-mode",
                GetParam(), "--low-level-retries", "1",
                ":webdav,url='http://" + Address + "':", Folder.filePath("here") });
        constexpr int Patience = 100;
        for (int times = 0; times < Patience && !IsMounted(); ++times)
            std::this_thread::sleep_for(std::chrono::milliseconds(50));
        if (!IsMounted())
            GTEST_SKIP() << "needs the right to mount";
    }
    void TearDown() override
    {
        QProcess::execute("fusermount3", { "-uqz", Folder.filePath("here") });
        EndServer();
    }

    void Serve()
    {
        Server.setProcessChannelMode(QProcess::MergedChannels);
        Server.start("rclone",
            { "serve", "webdav", "--config", "/dev/null", "--dir-cache-time", "0s", "--addr", Address,
                Folder.filePath("there") });
        Server.waitForReadyRead(); // until it says that it is there
    }
    void EndServer()
    {
        Server.kill();
        Server.waitForFinished();
    }

    bool IsMounted() const { return IEIdOfFile(Folder.filePath("here/.")).Volume != IEIdOfFile(Folder.path()).Volume; }
    QString Here(const char* name) const { return Folder.filePath("here/") + name; }

    const QTemporaryDir Folder;
    QString Address;
    QProcess Server;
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

TEST_P(Cloud, WhatOthersHaveSavedSinceItsFolderWasReadStays)
{
    const QString there = Folder.filePath("there/photo.jpg");
    ASSERT_TRUE(IEReplaceFile(there, "old"));
    const TFile chosen = IEFileAt(Here("photo.jpg"));
    const auto save = [](const TFile& photo) {
        TSafeFile file(photo);
        return file.Open() && file.Device().write("new") > 0 && file.Commit();
    };
    ASSERT_TRUE(IEReplaceFile(there, "saved by somebody else"));
    EXPECT_FALSE(save(chosen));
    const auto remove = [this](const TFile& photo) {
        const TOpenFolder here(QFile::encodeName(Folder.filePath("here")));
        return RemoveMeant(here.Handle(), "photo.jpg", photo.Id,
            [&](const char* name) { return IEIsSameFile(IEIdOfFile(here.Handle(), name), photo.Id); });
    };
    const auto isTheirs = [&there](const QByteArray& text) {
        QFile file(there);
        return file.open(QIODevice::ReadOnly) && file.readAll() == text;
    };
    EXPECT_TRUE(isTheirs("saved by somebody else"));
    const TFile known = IEFileAt(chosen.Path);
    ASSERT_TRUE(IEReplaceFile(there, "saved once more"));
    EXPECT_EQ(remove(known), ESTALE);
    EXPECT_TRUE(isTheirs("saved once more"));
    EXPECT_TRUE(save(IEFileAt(chosen.Path)));
    EXPECT_EQ(remove(IEFileAt(chosen.Path)), 0);
}

TEST_P(Cloud, AFileThatIsAsideWhenTheLineBreaksGetsItsNameAgain)
{
    const QString there = Folder.filePath("there/");
    ASSERT_TRUE(IEReplaceFile(there + "photo.jpg", "old") && IEReplaceFile(there + "new", "new"));
    const int folder = open(qPrintable(Folder.filePath("here")), O_PATH | O_DIRECTORY);
    const auto breakLine = [this](const char*) { return EndServer(), true; };
    const auto breakLineOfAnother = [this](const char* name) {
        const bool isAside = qstrcmp(name, "photo.jpg") != 0;
        if (isAside)
            EndServer();
        return !isAside;
    };
    const auto isBack = [&, this] {
        EXPECT_FALSE(QFile::exists(there + "photo.jpg"));
        Serve();
        constexpr int LongEnough = 20000;
        TBusyThread::AllEnd(LongEnough);
        QFile file(there + "photo.jpg");
        return file.open(QIODevice::ReadOnly) && file.readAll() == "old";
    };
    EXPECT_EQ(MoveReplacing(folder, "new", folder, "photo.jpg", breakLine), EIO);
    EXPECT_TRUE(isBack());
    EXPECT_EQ(RemoveMeant(folder, "photo.jpg", IEIdOfFile(folder, "photo.jpg"), breakLineOfAnother), ESTALE);
    EXPECT_TRUE(isBack());
    EXPECT_EQ(QDir(there).entryList(QDir::Files), QStringList({ "new", "photo.jpg" }));
    close(folder);
}

INSTANTIATE_TEST_SUITE_P(Modes, Cloud, testing::Values("off", "writes", "full"));

} // namespace
