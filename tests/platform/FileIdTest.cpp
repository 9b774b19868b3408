#include "platform/FileId.h"
#include "platform/SafeFile.h"

#include <QDir>
#include <QTemporaryDir>
#include <gtest/gtest.h>

#include <chrono>
#include <fcntl.h>
#include <sys/stat.h>
#include <thread>
#include <unistd.h>

namespace {

void Write(const char* name, const char* text)
{
    QFile file(name);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(text) > 0);
}

} // namespace

TEST(FileId, IsOfTheFileAndNotOfItsName)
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
        for (const TFileId& id : { IEIdOfFile(folder.filePath(now)), IEIdOfFile(place, now), IEIdOfFile(there) })
            EXPECT_TRUE(IEIsSameFile(file.Id, id) == isSame || (there < 0 && !isSame)) << name;
        EXPECT_EQ(file.IsThere(), isSame && QLatin1String(now) == QLatin1String("a")) << name;
        close(there);
        close(place);
    }
    QDir::setCurrent(before);
    EXPECT_FALSE(IEFileAt("/no/such/file").IsThere());
    EXPECT_TRUE((TFile { "/", {} }).IsThere()); // chosen by name only
}

TEST(FileId, HoldsWhereTheSystemMakesUpNumbers)
{
    constexpr qint64 Noon = 1'700'000'000'000'000'000;
    const struct
    {
        const char* Case;
        TFileId A, B;
        bool IsSame, IsSameOnCard;
    } cases[] = {
        { "another number", { 8, 1, Noon }, { 8, 2, Noon }, false, true },
        { "another time", { 8, 1, Noon }, { 8, 1, Noon + 2'000'000'000 }, false, false },
        { "a time remembered less exactly", { 8, 1, Noon + 2'345'678 }, { 8, 9, Noon }, false, true },
        { "no times", { 8, 1 }, { 8, 1 }, true, true },
        { "another volume", { 8, 1, Noon }, { 9, 1, Noon }, false, false },
        { "no files", {}, {}, false, false },
    };
    for (const auto& [name, a, b, isSame, isSameOnCard] : cases) {
        EXPECT_EQ(IEIsSameFile(a, b), isSame) << name;
        TFileId now = b;
        now.NumberLasts = false;
        EXPECT_EQ(IEIsSameFile(a, now), isSameOnCard) << name;
    }
}
