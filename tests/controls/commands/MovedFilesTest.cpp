#include "controls/commands/MovedFiles.h"
#include "controls/commands/FollowedFiles.h"
#include "imaging/io/metadata/SeenPictures.h"
#include "platform/SafeFile.h"

#include "tests/controls/files/Fixture.h"
#include "tests/support/Follow.h"
#include "tests/support/Setting.h"

#include <QDir>
#include <QFile>

#include <atomic>
#include <deque>
#include <fcntl.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <thread>
#include <unistd.h>

static bool HidesWhenMade = false; // as network drives

extern "C" int statx(int folder, const char* name, int flags, unsigned mask, struct statx* facts) noexcept
{
    const long result = syscall(SYS_statx, folder, name, flags, mask, facts);
    if (HidesWhenMade)
        facts->stx_mask &= ~STATX_BTIME;
    return int(result);
}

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

// The system tells of each move in two parts, and files that leave the watched folders have only the first.
TEST(MovedFiles, AFolderIsFollowedAlsoWhileFilesLeaveTheOneAroundIt)
{
    constexpr int Times = 1000;
    const TTestFolder folder, elsewhere;
    folder.MakeFolder("Album");
    folder.Write("photo");
    const TShownFolders shown({ folder.Path() });
    const qint64 before = MovedFiles().Count();
    std::atomic<bool> isOver = false;
    std::thread other([&] {
        for (int i = 0; i < Times; ++i) {
            QDir(folder.Path()).rename(i % 2 ? "Lake" : "Album", i % 2 ? "Album" : "Lake");
            std::this_thread::sleep_for(std::chrono::microseconds(500));
        }
        isOver = true;
    });
    while (!isOver) {
        rename(qPrintable(folder.Path("photo")), qPrintable(elsewhere.Path("photo")));
        (void)MovedFiles().Count();
        rename(qPrintable(elsewhere.Path("photo")), qPrintable(folder.Path("photo")));
    }
    other.join();
    EXPECT_EQ(MovedFiles().Count() - before, Times);
}

TEST(MovedFiles, AnotherProgramHearsAllInOrder)
{
    TMovedFiles here, there;
    QStringList heard;
    QObject::connect(&there, &TMovedFiles::Moved, [&](const TFileMoves& moves) {
        for (const TFileMove& move : moves)
            heard += move.To;
    });
    QStringList told;
    for (int i = 0; i < 1000; ++i)
        told += QStringLiteral("/pictures/%1").arg(i);
    std::thread worker([&] {
        for (const QString& path : told)
            here.Tell({ { "/old", path } });
    });
    WaitFor([&] { return heard.size() == told.size(); });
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

TEST(WatchedFolders, OnlyWhatIsNewOrComesBackIsTheSamePicture)
{
    const struct
    {
        const char* Case;
        std::vector<std::pair<const char*, const char*>> Moves; // "" where a file is made
        bool IsReplaced; // b
    } cases[] = {
        { "saved anew", { { "", "x" }, { "x", "b" } }, false },
        { "aside and back", { { "b", "b~k3f9qa" }, { "b~k3f9qa", "b" } }, false },
        { "another that was aside", { { "a", "a~" }, { "a~", "b" } }, true },
        { "another, by way of a name that was made for it", { { "", "x" }, { "a", "x" }, { "x", "b" } }, true },
        { "another, by way of b's backup",
            { { "b", "b~" }, { "b~", "b" }, { "b", "b~" }, { "a", "b~" }, { "b~", "b" } }, true },
    };
    for (const auto& [name, moves, isReplaced] : cases) {
        const TTestFolder folder;
        folder.Write("a");
        folder.Write("b");
        TWatchedFolders watches;
        watches.Add(folder.Path());
        for (const auto& [from, to] : moves)
            if (*from)
                ASSERT_EQ(rename(qPrintable(folder.Path(from)), qPrintable(folder.Path(to))), 0);
            else
                folder.Write(to);
        EXPECT_EQ(watches.Take().Replaced.contains(folder.Path("b")), isReplaced) << name;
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
    const auto many = WithSetting(TWatchedFolders::ManyEvents(), 300);
    const TTestFolder folder;
    const QByteArray a = QFile::encodeName(folder.Write("a")), b = QFile::encodeName(folder.Write("b"));
    const TTestFolder calm;
    TWatchedFolders watches;
    watches.Add(folder.Path());
    watches.Add(calm.Path());
    const auto names = [&] { return watches.Take().Names.value(folder.Path()); };
    const auto isToldTogether = [&] {
        for (int i = 0; i < 30; ++i) // of four events each
            EXPECT_EQ(renameat2(AT_FDCWD, a, AT_FDCWD, b, RENAME_EXCHANGE), 0);
        return names().contains(QByteArray());
    };
    EXPECT_FALSE(isToldTogether()); // somebody may rename as many photos
    TWatchedFolders::ManyEvents() = 60;
    EXPECT_TRUE(isToldTogether());
    calm.Write("d");
    EXPECT_EQ(watches.Take().Names.value(calm.Path()), QSet<QByteArray>({ "d" })); // with its moves
    WaitFor([] { return false; }, 2100);
    folder.Write("c");
    EXPECT_EQ(names(), QSet<QByteArray>({ "c" }));
}

TEST(FollowedFiles, AreFoundWhereTheSuiteHasMovedThem)
{
    const TTestFolder folder;
    const QString a = folder.Write("a"), b = folder.Write("b"), c = folder.Write("album/c"), d = folder.Write("d");
    const auto chosen = Follow({ a, b, c, d });
    const auto move = [&](const QString& from, const QString& to) {
        ASSERT_TRUE(QFile::rename(from, to));
        MovedFiles().Tell({ { from, to } });
    };
    QFile::remove(a);
    move(b, a);
    move(folder.Path("album"), folder.Path("trip"));
    move(folder.Path("trip/c"), folder.Path("trip/x"));
    ASSERT_TRUE(QFile::rename(d, folder.Path("y"))); // by another program, of which nobody hears
    EXPECT_EQ(chosen->Paths(), QStringList({ a, folder.Path("trip/x") }));
    EXPECT_EQ(chosen->Path(1), a);
    EXPECT_EQ(chosen->Path(3), "");
    EXPECT_NE(WhyMissing(a), WhyMissing(d));
}

TEST(FollowedFiles, WhatIsRenamedWhileItIsWrittenToIsWrittenToAgain)
{
    const TTestFolder folder;
    const auto held = Follow({ folder.Write("a"), folder.Write("b") });
    const TFollowedFiles& files = *held;
    const auto write = [&](const TFile& file) -> QString {
        const bool isFirst = file.Path == folder.Path("a") && QFile::rename(file.Path, folder.Path("x"));
        if (isFirst)
            MovedFiles().Tell({ { file.Path, folder.Path("x") } });
        return isFirst || file.Path == folder.Path("b") ? "failed" : "";
    };
    EXPECT_EQ(files.Write(0, write), "");
    EXPECT_EQ(files.Write(1, write), "failed");
}

TEST(FollowedFiles, WhatOthersSaveAnewIsTheSameFileAndNoOlderOne)
{
    const TTestFolder folder;
    const QString a = folder.Write("a"), b = folder.Write("b"), older = folder.Write("older");
    WaitFor([] { return false; }, 2100); // a new version is begun before it gets the name
    const QString begun = folder.Write("new");
    const auto held = Follow({ a, b });
    const TFollowedFiles& files = *held;
    const auto replace = [](const QString& path, const QString& by) {
        ASSERT_EQ(rename(qPrintable(by), qPrintable(path)), 0);
    };
    replace(a, begun);
    replace(b, older);
    EXPECT_EQ(files.Paths(), QStringList());
    EXPECT_EQ(files.FileOrNewVersion(0).Path, a);
    EXPECT_EQ(files.FileOrNewVersion(1).Path, "");
    HidesWhenMade = true;
    EXPECT_EQ(files.FileOrNewVersion(0).Path, ""); // it may be any other
    HidesWhenMade = false;
    int times = 0;
    const auto write = [&](const TFile& file) -> QString {
        if (++times == 1)
            replace(a, folder.Write("newer"));
        if (times == 2)
            folder.Write("a", "in place");
        return times == 3 && file.IsThere() ? "" : "failed";
    };
    EXPECT_EQ(files.Write(0, write), "");
    EXPECT_EQ(files.Write(1, write), WhyMissing(b));
}

static QByteArray Photo(const char* comment, const char* image)
{
    return QByteArray("\xFF\xD8\xFF\xFE\0\x03", 6) + comment + "\xFF\xDA" + image;
}

TEST(FollowedFiles, OnANetworkDriveAPictureThatOthersSaveAnewWhileItIsChangedIsChangedOnceMore)
{
    const auto drive = WithSetting(HidesWhenMade, true);
    const TTestFolder folder;
    const QString path = folder.Write("a.jpg", Photo("1", "one"));
    int times = 0;
    const auto write = [&](const TFile& file) -> QString {
        TSafeFile output(file);
        QFile old;
        if (!IEOpenToChange(output, file, old))
            return output.Error();
        const QByteArray content = old.readAll().replace("one", times == 0 ? "one" : "one, too");
        if (++times == 1)
            EXPECT_EQ(rename(qPrintable(folder.Write("new", Photo("2", "one"))), qPrintable(path)), 0);
        return output.Device().write(content) == content.size() && output.Commit() ? QString() : output.Error();
    };
    EXPECT_EQ(Follow({ path })->Write(0, write), "") << "nobody had seen it before";
    EXPECT_EQ(folder.Read("a.jpg"), Photo("2", "one, too"));
}

TEST(FollowedFiles, OnANetworkDriveThePictureThatWasSeenIsKnownAgainAndNoOtherTakenForIt)
{
    const auto drive = WithSetting(HidesWhenMade, true);
    const TTestFolder folder;
    const QString a = folder.Write("a.jpg", Photo("1", "one")), b = folder.Write("b.jpg", Photo("1", "two")),
                  c = folder.Write("c.jpg", Photo("1", "six"));
    for (const QString& path : { a, b })
        IENoteSeen(IEFileAt(path));
    const auto held = Follow({ a, b, c });
    const auto replace = [&](const QString& path, const QByteArray& content) {
        ASSERT_EQ(rename(qPrintable(folder.Write("new", content)), qPrintable(path)), 0);
    };
    QStringList written;
    const auto write = [&](qsizetype index) {
        return held->Write(index, [&](const TFile& file) {
            written += file.IsThere() ? file.Path : "another";
            return QString();
        });
    };
    replace(a, Photo("2", "two")); // others have renamed them, and saved them anew
    replace(b, Photo("2", "one"));
    replace(c, Photo("2", "six"));
    EXPECT_EQ(write(0), WhyMissing(a));
    EXPECT_EQ(write(1), WhyMissing(b));
    EXPECT_EQ(write(2), WhyMissing(c)) << "nobody has seen it";
    replace(a, Photo("3", "one"));
    EXPECT_EQ(write(0), "");
    HidesWhenMade = false; // Windows shares tell it
    replace(a, Photo("4", "two"));
    EXPECT_EQ(write(0), WhyMissing(a)) << "another picture, though it is new";
    EXPECT_EQ(written, QStringList(a));
}

TEST(FollowedFiles, OthersMayWriteTextsIntoAPictureThatWasSeenButNoOtherPicture)
{
    const TTestFolder folder;
    const auto write = [&folder](const char* comment, const char* image) {
        return folder.Write("a.jpg", QByteArray("\xFF\xD8\xFF\xFE\0\x03", 6) + comment + "\xFF\xDA" + image);
    };
    const QString path = write("1", "one");
    constexpr qint64 LongAgo = 1;
    const TFollowedFiles listed({ TFile { path, IEIdOfFile(path), LongAgo } });
    write("1", "two");
    EXPECT_EQ(listed.Path(0), path) << "nobody knows what it was";
    IENoteSeen(IEFileAt(path));
    for (const auto& [comment, image] : { std::pair("2", "two"), { "2", "one" }, { "3", "two" } }) {
        write(comment, image);
        EXPECT_EQ(listed.Path(0), image == QByteArrayView("two") ? path : QString()) << comment << image;
    }
    write("4", "one");
    const TFollowedFiles now({ TFile { path, IEIdOfFile(path), IEStampOfFile(path).Time / 1'000'000 } });
    EXPECT_EQ(now.Path(0), path) << "the list shows that one";
}
