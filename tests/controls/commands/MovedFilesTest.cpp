#include "controls/commands/MovedFiles.h"
#include "controls/commands/FollowedFiles.h"

#include "tests/controls/files/Fixture.h"
#include "tests/support/Follow.h"

#include <deque>
#include <fcntl.h>
#include <sys/resource.h>
#include <thread>

namespace {

int HandlesIn(const TTestFolder& folder)
{
    const QStringList handles = QDir("/proc/self/fd").entryList(QDir::Files | QDir::System);
    return int(std::ranges::count_if(handles, [&](const QString& handle) {
        return QFile::symLinkTarget("/proc/self/fd/" + handle).startsWith(folder.Path());
    }));
}

} // namespace

TEST(MovedFiles, PathsFollowTheirFilesInOrder)
{
    const struct
    {
        const char* Case;
        TFileMoves Moves;
        QStringList Paths, Followed;
    } cases[] = {
        { "renumbered after the first was deleted", { { "/p/2", "/p/1" }, { "/p/3", "/p/2" }, { "/p/4", "/p/3" } },
            { "/p/1", "/p/2", "/p/3", "/p/4", "/p/5" }, { "", "/p/1", "/p/2", "/p/3", "/p/5" } },
        { "swapped", { { "/a", "/t" }, { "/b", "/a" }, { "/t", "/b" } }, { "/a", "/b" }, { "/b", "/a" } },
        { "a folder, and then a file in it", { { "/old", "/new" }, { "/new/x", "/new/y" } },
            { "/old/x", "/old", "/older/x" }, { "/new/y", "/new", "/older/x" } },
    };
    for (const auto& [name, moves, paths, followed] : cases) {
        EXPECT_EQ(NewPaths(paths, moves), followed) << name;
        for (qsizetype i = 0; i < paths.size(); ++i)
            if (!followed[i].isEmpty())
                EXPECT_EQ(NewPath(paths[i], moves), followed[i]) << name;
    }
}

TEST(MovedFiles, AnotherProgramHearsAllInOrder)
{
    const QString own = QStringLiteral("/old/%1").arg(QCoreApplication::applicationPid());
    TMovedFiles here, there;
    QStringList heard;
    QObject::connect(&there, &TMovedFiles::Moved, [&](const TFileMoves& moves) {
        for (const TFileMove& move : moves)
            if (move.From == own) // tests that run beside this one tell theirs
                heard += move.To;
    });
    QStringList told;
    for (int i = 0; i < 1000; ++i)
        told += QStringLiteral("/pictures/%1").arg(i);
    std::thread worker([&] {
        for (const QString& path : told)
            here.Tell({ { own, path } });
    });
    WaitFor([&] { return heard.size() == told.size(); }, 10000);
    worker.join();
    EXPECT_EQ(heard, told);
}

TEST(MovedFiles, WhatOtherProgramsRenameIsToldOnce)
{
    const auto move = [](const TTestFolder& folder, const char* from, const char* to) {
        ASSERT_EQ(rename(qPrintable(folder.Path(from)), qPrintable(folder.Path(to))), 0);
    };
    const struct
    {
        const char* Case;
        std::function<void(const TTestFolder&)> Change;
        QStringList Names; // of album/a, album/b and c
    } cases[] = {
        { "renamed", [&](const TTestFolder& f) { move(f, "album/a", "album/x"); }, { "album/x", "album/b", "c" } },
        { "swapped through a third name",
            [&](const TTestFolder& f) {
                move(f, "album/a", "album/x");
                move(f, "album/b", "album/a");
                move(f, "album/x", "album/b");
            },
            { "album/b", "album/a", "c" } },
        { "moved over another", [&](const TTestFolder& f) { move(f, "c", "album/a"); }, { "", "album/b", "album/a" } },
        { "saved anew",
            [&](const TTestFolder& f) {
                f.Write("album/new");
                move(f, "album/new", "album/a");
            },
            { "album/a", "album/b", "c" } },
        { "saved anew beside a backup",
            [&](const TTestFolder& f) {
                move(f, "album/a", "album/a~");
                f.Write("album/a");
            },
            { "album/a", "album/b", "c" } },
        { "their folder renamed", [&](const TTestFolder& f) { move(f, "album", "trip"); },
            { "trip/a", "trip/b", "c" } },
        { "by the suite, which tells it too",
            [&](const TTestFolder& f) {
                move(f, "album/a", "album/x");
                MovedFiles().Tell({ { f.Path("album/a"), f.Path("album/x") } });
            },
            { "album/x", "album/b", "c" } },
    };
    for (const auto& [name, change, names] : cases) {
        SCOPED_TRACE(name);
        const TTestFolder folder;
        QStringList paths = { folder.Write("album/a"), folder.Write("album/b"), folder.Write("c") };
        QStringList expected;
        for (const QString& path : names)
            expected += path.isEmpty() ? QString() : folder.Path(path);
        TWatchedFolders watches; // as the lists of a folder do
        watches.Add(folder.Path());
        watches.Add(folder.Path("album"));
        QObject context;
        QObject::connect(&MovedFiles(), &TMovedFiles::Moved, &context,
            [&paths](const TFileMoves& moves) { paths = NewPaths(paths, moves); });
        change(folder);
        MovedFiles().BeginCommand();
        EXPECT_EQ(paths, expected);
        WaitFor([] { return false; }, 100);
        EXPECT_EQ(paths, expected);
    }
}

// It took minutes while each of them was compared with each other.
TEST(MovedFiles, WhatIsRenamedAmongThousandsOfOpenFilesIsToldOnce)
{
    constexpr int Renamings = 100;
    const TTestFolder folder;
    std::deque<TWatchedFolders> documents;
    for (int i = 0; i < 2000; ++i)
        documents.emplace_back(true).Add(folder.Path());
    qsizetype told = 0;
    QObject context;
    QObject::connect(
        &MovedFiles(), &TMovedFiles::Moved, &context, [&told](const TFileMoves& moves) { told += moves.size(); });
    for (int i = 0; i < Renamings; ++i)
        QFile::rename(folder.Write(QString::number(i)), folder.Path(QStringLiteral("new %1").arg(i)));
    MovedFiles().BeginCommand();
    EXPECT_EQ(told, Renamings);
}

TEST(WatchedFolders, WhoNoLongerListensIsNotCalled)
{
    const TTestFolder folder;
    TWatchedFolders watches;
    watches.Add(folder.Path());
    int calls = 0;
    watches.Listen([&calls] { ++calls; });
    folder.Write("a");
    TWatchedFolders::HearMoves();
    watches.Listen({});
    folder.Write("b");
    WaitFor([] { return false; }, 100);
    EXPECT_EQ(calls, 0);
}

TEST(WatchedFolders, WhatChangesTooFastIsToldTogetherUntilItCalmsDown)
{
    const TTestFolder folder;
    const QByteArray a = QFile::encodeName(folder.Write("a")), b = QFile::encodeName(folder.Write("b"));
    const TTestFolder calm;
    TWatchedFolders watches;
    watches.Add(folder.Path());
    watches.Add(calm.Path());
    const auto names = [&] { return watches.Take().Names.value(folder.Path()); };
    const auto isToldTogether = [&] {
        for (int i = 0; i < 3000; ++i) // of four events each; from 16384 on, the system itself gives up
            EXPECT_EQ(renameat2(AT_FDCWD, a, AT_FDCWD, b, RENAME_EXCHANGE), 0);
        return names().contains(QByteArray());
    };
    EXPECT_FALSE(isToldTogether()); // somebody may rename as many photos
    EXPECT_TRUE(WaitFor(isToldTogether));
    calm.Write("d");
    EXPECT_EQ(watches.Take().Names.value(calm.Path()), QSet<QByteArray>({ "d" })); // with its moves
    WaitFor([] { return false; }, 2100);
    folder.Write("c");
    EXPECT_EQ(names(), QSet<QByteArray>({ "c" }));
}

TEST(FollowedFiles, AreFoundWhereverTheyAreMoved)
{
    const TTestFolder folder, target;
    const QString a = folder.Write("a"), b = folder.Write("b"), c = folder.Write("album/c");
    const auto held = Follow({ a, b, c, folder.Write("d") });
    const TFollowedFiles& files = *held;
    QFile::remove(a);
    QFile::rename(b, a);
    QFile::rename(folder.Path("album"), target.Path("album"));
    QFile::rename(target.Path("album/c"), target.Path("album/x"));
    QFile::rename(folder.Path("d"), target.MakeFolder("Trash/files") + "/d");
    EXPECT_EQ(files.Paths(), QStringList({ a, target.Path("album/x") }));
    EXPECT_EQ(files.Path(1), a);
    EXPECT_NE(WhyMissing(a), WhyMissing(b));
}

TEST(FollowedFiles, WhatIsRenamedWhileItIsWrittenToIsWrittenToAgain)
{
    const TTestFolder folder;
    const auto held = Follow({ folder.Write("a"), folder.Write("b") });
    const TFollowedFiles& files = *held;
    const auto write = [&](const TFile& file) -> QString {
        const bool isFirst = file.Path == folder.Path("a") && QFile::rename(file.Path, folder.Path("x"));
        return isFirst || file.Path == folder.Path("b") ? "failed" : "";
    };
    EXPECT_EQ(files.Write(0, write), "");
    EXPECT_EQ(files.Write(1, write), "failed");
}

TEST(FollowedFiles, WhatIsSavedAnewWithTheSamePictureIsWrittenToAgain)
{
    const auto jpeg = [](const char* comment, const char* image) {
        return QByteArray("\xFF\xD8\xFF\xFE\0\x03", 6) + comment + "\xFF\xDA" + image;
    };
    const TTestFolder folder;
    const QString path = folder.Write("a.jpg", jpeg("1", "image"));
    const auto write = [&](const QByteArray& content, bool anew) {
        int times = 0;
        const TFollowedFiles files(QStringList { path });
        const QString reason = files.Write(0, [&](const TFile& file) -> QString {
            if (++times > 1)
                return file.IsThere() ? "" : "not this one";
            anew ? (void)rename(qPrintable(folder.Write("new", content)), qPrintable(path))
                 : (void)folder.Write("a.jpg", content);
            return "failed";
        });
        return std::pair(times, reason);
    };
    EXPECT_EQ(write(jpeg("2", "image"), true), std::pair(2, QString()));
    EXPECT_EQ(write(jpeg("3", "image"), false), std::pair(2, QString()));
    EXPECT_EQ(write(jpeg("3", "other"), true), std::pair(1, QString("failed")));

    const TFollowedFiles files(QStringList { path });
    ASSERT_EQ(rename(qPrintable(folder.Write("new", jpeg("4", "other"))), qPrintable(path)), 0);
    EXPECT_EQ(files.Path(0), ""); // for what does more than that
    EXPECT_EQ(files.Write(0, [](const TFile&) { return QString(); }), "");
}

TEST(FollowedFiles, TheDiskGetsTheSpaceOfEachWhenItsTurnIsOver)
{
    const TTestFolder folder;
    const QStringList paths = { folder.Write("a"), folder.Write("b"), folder.Write("c") };
    const auto held = [&folder] { return HandlesIn(folder); };
    const auto files = Follow(paths);
    ASSERT_EQ(held(), 3);
    const auto remove = [](const TFile& file) { return QFile::remove(file.Path) ? QString() : "it stays"; };
    const auto rename = [&](const TFile& file) {
        return QFile::rename(file.Path, folder.Path("x")) ? QString() : "no";
    };
    EXPECT_EQ(files->Work(0, remove), "");
    EXPECT_EQ(files->Work(1, rename), "");
    EXPECT_EQ(held(), 1);
    EXPECT_EQ(files->Paths(), QStringList({ folder.Path("x"), paths[2] }));
    EXPECT_EQ(files->Work(0, remove), WhyMissing(paths[0]));
    EXPECT_THROW(files->Work(2, [](const TFile&) -> QString { throw std::bad_alloc(); }), std::bad_alloc);
    EXPECT_EQ(held(), 0);
}

TEST(FollowedFiles, OnlyWhatWasSavedSinceIsANewVersion)
{
    const TTestFolder folder;
    const QString a = folder.Write("a"), b = folder.Write("b"), older = folder.Write("older");
    WaitFor([] { return false; }, 20); // or they could be made in one tick of the system's clock
    const auto held = Follow({ a, b });
    const TFollowedFiles& files = *held;
    WaitFor([] { return false; }, 20);
    ASSERT_EQ(rename(qPrintable(folder.Write("new")), qPrintable(a)), 0);
    ASSERT_EQ(rename(qPrintable(older), qPrintable(b)), 0);
    EXPECT_EQ(files.Paths(), QStringList());
    EXPECT_EQ(files.FileOrNewVersion(0).Path, a);
    EXPECT_EQ(files.FileOrNewVersion(1).Path, "");
}

TEST(FollowedFiles, ACommandForManyStaysPossibleWhenTheyCannotAllBeHeldOpen)
{
    rlimit before = {};
    ASSERT_EQ(getrlimit(RLIMIT_NOFILE, &before), 0);
    const TTestFolder folder;
    QStringList paths;
    for (int i = 0; i < 40; ++i)
        paths += folder.Write(QString::number(i));
    (void)TFollowedFiles(paths); // the first one takes what the system allows
    WaitFor([&] { return HandlesIn(folder) == 0; }); // they are closed beside the window
    rlimit few = before;
    few.rlim_cur = 1024 + 20;
    ASSERT_EQ(setrlimit(RLIMIT_NOFILE, &few), 0);
    const auto held = Follow(paths);
    const TFollowedFiles& files = *held;
    EXPECT_EQ(files.Paths(), paths);
    QFile::rename(paths[0], folder.Path("x"));
    QFile::rename(paths[39], folder.Path("y"));
    EXPECT_EQ(files.Path(0), folder.Path("x"));
    EXPECT_EQ(files.Path(39), "");
    setrlimit(RLIMIT_NOFILE, &before);
}
