#include "platform/SeekableFile.h"

#include <QDateTime>
#include <QTemporaryFile>
#include <gtest/gtest.h>

#include <cerrno>
#include <sys/syscall.h>
#include <unistd.h>

static bool IsStream = false; // as files in FTP folders

extern "C" off_t lseek(int file, off_t position, int from) noexcept
{
    if (!std::exchange(IsStream, false))
        return syscall(SYS_lseek, file, position, from);
    errno = ESPIPE;
    return -1;
}

TEST(SeekableFile, IsACopyWhereADriveReadsOnlyFromStartToEnd)
{
    QTemporaryFile stored;
    ASSERT_TRUE(stored.open() && stored.write("picture") == 7 && stored.flush());
    QFile file(stored.fileName());
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    TFileId id;
    const TFileStamp opened = IEStampOfOpened(file, &id);
    IsStream = true;
    ASSERT_TRUE(IEMakeSeekable(file));
    EXPECT_FALSE(IsStream);
    EXPECT_NE(IEStampOfFile(file.handle()), opened);
    EXPECT_EQ(file.readAll(), "picture");
    EXPECT_TRUE(file.seek(3) && file.readAll() == "ture");

    QTemporaryFile other; // gets the name meanwhile
    ASSERT_TRUE(other.open() && rename(qPrintable(other.fileName()), qPrintable(stored.fileName())) == 0);
    TFileId afterwards;
    EXPECT_EQ(IEStampOfOpened(file, &afterwards), opened);
    EXPECT_TRUE(IEIsSameFile(afterwards, id));
}

TEST(SeekableFile, IsNoneWhereTheConnectionEndsBeforeTheFile)
{
    QTemporaryFile stored;
    ASSERT_TRUE(stored.open() && stored.write("picture") == 7 && stored.flush());
    QFile file(stored.fileName());
    ASSERT_TRUE(file.open(QIODevice::ReadOnly | QIODevice::Unbuffered));
    EXPECT_EQ(file.read(3), "pic"); // so that less follows than the file has
    IsStream = true;
    EXPECT_FALSE(IEMakeSeekable(file));
}

TEST(SeekableFile, IsNotCutOffWhereAnotherComputerHasMadeItLonger)
{
    QTemporaryFile stored;
    const QByteArray old(64 << 10, 'x');
    ASSERT_TRUE(stored.open() && stored.write(old) == old.size() && stored.flush());
    int pieces = 0;
    const auto take = [&](const char*, qint64) { // the drive has told the old length by now
        return pieces++ > 0 || (stored.write(old) == old.size() && stored.flush()) ? 0 : EIO;
    };
    QFile file(stored.fileName());
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    EXPECT_EQ(IEReadOnce(file.handle(), take), ESTALE);
    EXPECT_EQ(pieces, 2);
}

TEST(SeekableFile, IsFetchedOnceForAllWhoOnlyLookAtIt)
{
    QTemporaryFile stored;
    ASSERT_TRUE(stored.open());
    const QDateTime time = QDateTime::currentDateTime();
    const auto write = [&](const QByteArray& content) {
        return stored.seek(0) && stored.write(content) == content.size() && stored.flush()
            && stored.setFileTime(time, QFileDevice::FileModificationTime);
    };
    const auto read = [&] {
        QFile file(stored.fileName());
        IsStream = file.open(QIODevice::ReadOnly);
        return IEMakeSeekable(file) ? file.readAll() : QByteArray();
    };
    const auto look = [&] {
        const TIEOnlyLooking looking;
        return read();
    };
    ASSERT_TRUE(write("picture"));
    EXPECT_EQ(look(), "picture");
    ASSERT_TRUE(write("PICTURE")); // which no stamp tells
    EXPECT_EQ(look(), "picture");
    EXPECT_EQ(read(), "PICTURE");
    EXPECT_EQ(look(), "PICTURE") << "the newest copy";
    ASSERT_TRUE(write("PICTURES"));
    EXPECT_EQ(look(), "PICTURES");
}
