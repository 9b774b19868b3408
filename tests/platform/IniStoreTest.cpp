#include "platform/IniStore.h"
#include "platform/ColorText.h"
#include "platform/SafeFile.h"
#include "tests/platform/VolumeType.h"
#include "tests/support/Setting.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QTemporaryDir>
#include <gtest/gtest.h>

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <thread>
#include <unistd.h>

namespace {

class IniStore : public testing::Test
{
protected:
    QTemporaryDir Folder;
    QString Path = Folder.filePath(QStringLiteral("settings/Viewer.ini"));
    TIniStore& Store = TIniStore::ForFile(Path);

    void PutOnDisk(const QByteArray& content)
    {
        QDir().mkpath(QFileInfo(Path).path());
        ASSERT_TRUE(IEReplaceFile(Path, content));
    }
    QString OnDisk()
    {
        QString text;
        IEReadTextFile(Path, text);
        return text;
    }
    int LockFolder() const
    {
        const QByteArray folder = QFile::encodeName(QFileInfo(Path).path());
        const int locked = VolumeType == NFS_SUPER_MAGIC ? open((folder + "/.lock").constData(), O_RDWR | O_CREAT, 0600)
                                                         : open(folder.constData(), O_RDONLY | O_DIRECTORY);
        EXPECT_EQ(flock(locked, LOCK_EX), 0);
        return locked;
    }
    ino_t FileOnDisk()
    {
        struct stat file = {};
        stat(QFile::encodeName(Path).constData(), &file);
        return file.st_ino;
    }
};

} // namespace

TEST_F(IniStore, DamagedValuesCountAsTheirDefault)
{
    PutOnDisk(
        "; a comment\r\n[Options]\r\nYes=Yes\r\nNo=n\r\nNumber= 7 \r\nTwo=2\r\nBad=7x\r\nColor=clREd\r\n"
        "Hex=$00FF8000\r\nText= a=\"b\" \r\nHuge=99999999999\r\n[Options\\List]\r\nCount=2000000000\r\nItem0=a\r\n");
    EXPECT_TRUE(Store.ReadBoolean(u"OPTIONS", u"yes", false));
    EXPECT_FALSE(Store.ReadBoolean(u"Options", u"No", true));
    EXPECT_TRUE(Store.ReadBoolean(u"Options", u"Two", false));
    EXPECT_TRUE(Store.ReadBoolean(u"Options", u"Bad", true));
    EXPECT_EQ(Store.ReadInteger(u"Options", u"Number", 1), 7);
    EXPECT_EQ(Store.ReadInteger(u"Options", u"Bad", 1), 1);
    EXPECT_EQ(Store.ReadInteger(u"Options", u"Huge", 1), 1);
    EXPECT_EQ(Store.ReadColor(u"Options", u"Color", 5), 0xFF);
    EXPECT_EQ(Store.ReadColor(u"Options", u"Hex", 5), 0xFF8000);
    EXPECT_EQ(Store.ReadColor(u"Options", u"Bad", 5), 5);
    EXPECT_EQ(Store.ReadString(u"Options", u"Text"), QStringLiteral(" a=\"b\" "));
    EXPECT_EQ(Store.ReadString(u"None", u"Text", QStringLiteral("default")), QStringLiteral("default"));
    EXPECT_EQ(Store.ReadList(u"Options", u"List"), QStringList({ "a" }));
}

TEST_F(IniStore, WritesReachTheDiskTogether)
{
    Store.WriteBoolean(u"Options", u"A_Checked", true);
    Store.WriteInteger(u"Options", u"B_Value", -1);
    Store.WriteColor(u"Options", u"C", clBtnFace);
    Store.WriteColor(u"Options", u"D", 0x123456);
    Store.WriteString(u"Options", u"F", QStringLiteral("ä\n[x]"));
    Store.WriteList(u"Options", u"L", { "x", "y" });
    EXPECT_EQ(OnDisk(), QString());
    EXPECT_EQ(Store.ReadList(u"Options", u"L"), QStringList({ "x", "y" }));
    while (OnDisk().isEmpty())
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    EXPECT_EQ(OnDisk(),
        QStringLiteral("[Options]\r\nA_Checked=TRUE\r\nB_Value=-1\r\nC=clBtnFace\r\nD=$00123456\r\nF=ä [x]\r\n\r\n"
                       "[Options\\L]\r\nCount=2\r\nItem0=x\r\nItem1=y\r\n\r\n"));

    const ino_t written = FileOnDisk();
    Store.WriteBoolean(u"options", u"a_checked", true);
    EXPECT_TRUE(TIniStore::FlushAll());
    EXPECT_EQ(FileOnDisk(), written) << "nothing changed";
    Store.WriteList(u"Options", u"L", {});
    Store.DeleteKey(u"Options", u"F");
    EXPECT_TRUE(Store.Flush());
    EXPECT_TRUE(OnDisk().endsWith(QStringLiteral("\r\n[Options\\L]\r\nCount=0\r\n\r\n"))) << OnDisk().toStdString();
}

TEST_F(IniStore, KeepsWhatAnotherProgramWrote)
{
    PutOnDisk("[Carrowby]\nFolder=/old\nOther=1\n");
    EXPECT_EQ(Store.ReadString(u"Carrowby", u"Folder"), QStringLiteral("/old"));
    Store.WriteInteger(u"Carrowby", u"Other", 2);
    PutOnDisk("[Carrowby]\nFolder=/new\nOther=1\n");
    EXPECT_EQ(Store.ReadString(u"Carrowby", u"Folder"), QStringLiteral("/new"));
    EXPECT_TRUE(Store.Flush());
    EXPECT_EQ(OnDisk(), QStringLiteral("[Carrowby]\r\nFolder=/new\r\nOther=2\r\n\r\n"));

    QFile::remove(Path);
    EXPECT_FALSE(Store.HasSection(u"Carrowby"));
}

TEST_F(IniStore, KeepsTheEncodingUnlessOneIsSet)
{
    PutOnDisk(IEEncodeText(u"; mine\r\n[A]\r\nB=ä\r\n", teUTF16LE));
    Store.WriteString(u"A", u"C", QStringLiteral("ö"));
    EXPECT_TRUE(Store.Flush());
    QFile file(Path);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    EXPECT_EQ(file.readAll(), IEEncodeText(u"; mine\r\n\r\n[A]\r\nB=ä\r\nC=ö\r\n\r\n", teUTF16LE));

    TIniStore& fixed = TIniStore::ForFile(Folder.filePath(QStringLiteral("Search.ini")));
    fixed.SetEncoding(teUTF16LE);
    fixed.WriteInteger(u"A", u"B", 1);
    EXPECT_TRUE(fixed.Flush());
    TIETextEncoding encoding = te8Bit;
    QString text;
    EXPECT_TRUE(IEReadTextFile(Folder.filePath(QStringLiteral("Search.ini")), text, &encoding));
    EXPECT_EQ(encoding, teUTF16LE);
}

TEST_F(IniStore, AWindowWaitsForNobodyWhoKeepsTheFolder)
{
    PutOnDisk("[Options]\r\nTheirs=1\r\n");
    const int folder = LockFolder();
    QElapsedTimer timer;
    timer.start();
    Store.WriteInteger(u"Options", u"Ours", 1);
    for (int i = 0; i < 10; ++i)
        QCoreApplication::processEvents(QEventLoop::AllEvents, 20);
    EXPECT_FALSE(OnDisk().contains("Ours")) << "it has time";
    EXPECT_TRUE(Store.Flush()) << qPrintable(Store.Error());
    EXPECT_TRUE(OnDisk().contains("Ours=1")) << "another program needs it now";
    EXPECT_LT(timer.elapsed(), 9000); // as at the end of a program, it would wait longer
    Store.WriteInteger(u"Options", u"Ours", 2);
    close(folder);
    while (!OnDisk().contains("Ours=2"))
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    EXPECT_TRUE(OnDisk().contains("Theirs=1"));
}

TEST_F(IniStore, ProgramsThatEndTogetherKeepOneAnothersValues)
{
    for (const unsigned type : { 0, NFS_SUPER_MAGIC }) { // the latter also on two computers
        const auto volume = WithSetting(VolumeType, type);
        PutOnDisk("[Options]\r\nTheirs=1\r\n");
        Store.WriteInteger(u"Options", u"Ours", 1);
        std::thread other([this, folder = LockFolder()] {
            std::this_thread::sleep_for(std::chrono::milliseconds(800)); // their disk is slow
            PutOnDisk("[Options]\r\nTheirs=2\r\n");
            close(folder);
        });
        EXPECT_TRUE(TIniStore::FlushAll());
        other.join();
        EXPECT_EQ(OnDisk(), "[Options]\r\nTheirs=2\r\nOurs=1\r\n\r\n");
    }
}

TEST_F(IniStore, TellsWhenTheDiskRefuses)
{
    const QString folder = QFileInfo(Path).path();
    ASSERT_TRUE(IEReplaceFile(folder, "a file where the folder should be"));
    Store.WriteInteger(u"A", u"B", 1);
    EXPECT_FALSE(Store.Flush());
    EXPECT_FALSE(Store.Error().isEmpty());
    EXPECT_EQ(Store.ReadInteger(u"A", u"B", 0), 1);
    QFile::remove(folder);
    EXPECT_TRUE(TIniStore::FlushAll());
    EXPECT_EQ(OnDisk(), "[A]\r\nB=1\r\n\r\n");
}

TEST_F(IniStore, AFileThatCantBeReadIsNotReplaced)
{
    QDir().mkpath(Path + "/in the way");
    Store.WriteString(u"A", u"key", "new");
    EXPECT_FALSE(Store.Flush());
    EXPECT_FALSE(Store.Error().isEmpty());
    QDir(Path).removeRecursively();
    PutOnDisk("[A]\r\nother=1\r\n");
    EXPECT_TRUE(Store.Flush());
    EXPECT_TRUE(OnDisk().contains("other=1"));
    EXPECT_TRUE(OnDisk().contains("key=new"));
}
