#include "platform/FileId.h"
#include "platform/SafeFile.h"
#include "tests/support/NetworkDrive.h"
#include "tests/support/Setting.h"

#include <QDir>
#include <QTemporaryDir>
#include <gtest/gtest.h>

#include <chrono>
#include <fcntl.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <thread>
#include <unistd.h>

static bool TellsCreation = true; // NFS drives don't

extern "C" int statx(int folder, const char* name, int flags, unsigned wanted, struct statx* facts) noexcept
{
    const int result = int(syscall(SYS_statx, folder, name, flags, wanted, facts));
    if (!TellsCreation)
        facts->stx_mask &= ~STATX_BTIME;
    return result;
}

namespace {

void Write(const char* name, const char* text)
{
    QFile file(name);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(text) > 0);
}

} // namespace

static void TryEachChange()
{
    const struct
    {
        const char* Case;
        std::function<void()> Change; // of "a", beside which "b" lies
        const char* Name; // where it is looked for afterwards
        bool IsSame;
    } cases[] = {
        { "untouched", [] {}, "a", true },
        { "written to", [] { Write("a", "longer"); }, "a", true },
        { "saved anew by this program", [] { EXPECT_TRUE(IEReplaceFile("a", "new") && IEReplaceFile("a", "newer")); },
            "a", true },
        { "renamed", [] { rename("a", "c"); }, "c", true },
        { "renamed, and another took its name", [] { rename("a", "c"), rename("b", "a"); }, "a", false },
        { "replaced", [] { rename("b", "a"); }, "a", false },
        { "deleted", [] { unlink("a"); }, "a", false },
        { "made again, perhaps with the number of the one before", [] { unlink("a"), Write("a", "a"); }, "a", false },
        { "replaced by a link to it", [] { rename("a", "c"), symlink("c", "a"); }, "a", false },
        { "replaced by a folder", [] { unlink("a"), mkdir("a", 0700); }, "a", false },
    };
    const QString before = QDir::currentPath();
    for (const auto& [name, change, now, isSame] : cases) {
        const QTemporaryDir folder;
        ASSERT_TRUE(QDir::setCurrent(folder.path()));
        Write("a", "a");
        Write("b", "b");
        const TFile file = IEFileAt(folder.filePath("a"));
        EXPECT_TRUE(file.IsThere()) << name;
        std::this_thread::sleep_for(std::chrono::milliseconds(20)); // the clock of the file system ticks
        change();
        const int there = open(now, O_RDONLY | O_NOFOLLOW), place = open(".", O_RDONLY);
        TFileId read;
        (void)IEStampOfFile(there, &read);
        struct statx facts = {};
        const bool isFound = statx(place, now, AT_SYMLINK_NOFOLLOW, IEFactsOfId, &facts) == 0;
        const TFileId listed = isFound ? IEIdFromFacts(facts, place, now) : TFileId();
        for (const TFileId& id :
            { IEIdOfFile(folder.filePath(now)), IEIdOfFile(place, now), IEIdOfFile(there), read, listed })
            EXPECT_TRUE(IEIsSameFile(file.Id, id) == isSame || (there < 0 && !isSame)) << name;
        EXPECT_EQ(file.IsThere(), isSame && QLatin1String(now) == QLatin1String("a")) << name;
        close(there);
        close(place);
    }
    QDir::setCurrent(before);
    EXPECT_FALSE(IEFileAt("/no/such/file").IsThere());
    EXPECT_TRUE((TFile { "/", {} }).IsThere()); // chosen by name only
}

TEST(FileId, IsOfTheFileAndNotOfItsName)
{
    TryEachChange();
}

TEST(FileId, IsOfTheFileAlsoWhereNobodyKnowsWhenItWasMade)
{
    const QTemporaryDir folder;
    const auto silent = WithSetting(TellsCreation, false);
    if (IEIdOfFile(folder.path()).Created == 0)
        GTEST_SKIP() << "this volume tells nothing in its place";
    EXPECT_LT(IEIdOfFile(folder.path()).Created, 0) << "it looks like a time";
    TryEachChange();
}

TEST(FileId, ACardKnowsFoldersOnlyByTheirTimes)
{
    const TFileId one { 8, 1, 3, true, false, false }, other { 8, 2, 3, true, false, false };
    EXPECT_TRUE(IEIsSameFile(one, other));
    EXPECT_FALSE(IEIsSameFile(one, { 8, 1, 4, true, false, false }));
    EXPECT_FALSE(IEIsSameFile({}, {}));
}

TEST(FileId, ATimeThatADriveDoesNotTellMayBeAny)
{
    const auto file = [](quint64 size, quint64 time) {
        return TFileId { 8, size << 32 | time, 0, false, false, false };
    };
    EXPECT_TRUE(IEIsSameFile(file(5, 7), file(5, 0)) && IEIsSameFile(file(5, 0), file(5, 7)));
    EXPECT_FALSE(IEIsSameFile(file(5, 7), file(5, 8)) || IEIsSameFile(file(5, 0), file(6, 0)));
    const TFileStamp seen { 8, 1, 5, 7 };
    EXPECT_TRUE((seen == TFileStamp { 8, 1, 5, 0 }));
    EXPECT_FALSE((seen == TFileStamp { 8, 1, 5, 8 } || seen == TFileStamp { 8, 1, 6, 0 }));
}

TEST(FileId, OnANetworkDriveAnotherFileWithTheNameIsNotTheChosenOne)
{
    const TNetworkDrive drive;
    if (!drive.IsMounted)
        GTEST_SKIP() << "needs sshfs and the right to mount";
    Write(drive.There("a"), "a");
    Write(drive.There("b"), "another");
    Write(drive.There("c"), "the third");
    const TFile a = IEFileAt(drive.Here("a")), b = IEFileAt(drive.Here("b")), c = IEFileAt(drive.Here("c"));
    EXPECT_TRUE(a.IsThere() && b.IsThere() && c.IsThere());
    ASSERT_EQ(unlink(drive.There("a")), 0);
    ASSERT_EQ(rename(drive.There("b"), drive.There("a")), 0);
    QFile opened(a.Path);
    ASSERT_TRUE(opened.open(QIODevice::ReadOnly));
    TFileId read;
    (void)IEStampOfFile(opened.handle(), &read);
    EXPECT_TRUE(IEIsSameFile(read, IEIdOfFile(a.Path)));
    EXPECT_FALSE(a.IsThere() || b.IsThere()); // at once, though the drive remembers them for a while
    ASSERT_TRUE(IEReplaceFile(c.Path, "saved here"));
    EXPECT_TRUE(c.IsThere());
    TSafeFile replaced(a);
    EXPECT_FALSE(replaced.Open());
}
