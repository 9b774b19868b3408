#include "controls/commands/MovedFiles.h"
#include "controls/commands/FollowedFiles.h"

#include "tests/controls/files/Fixture.h"

#include <random>
#include <thread>
#include <unistd.h>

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

TEST(FollowedFiles, GoWhereTheSuiteMovesThem)
{
    const TTestFolder folder, target;
    const QString a = folder.Write("a"), b = folder.Write("b"), c = folder.Write("album/c");
    const TFollowedFiles files({ a, b, c });
    QFile::remove(a);
    QFile::rename(b, a);
    QFile::rename(folder.Path("album"), target.Path("album"));
    MovedFiles().Tell({ { b, a }, { folder.Path("album"), target.Path("album") } });
    EXPECT_EQ(files.Paths(), QStringList({ a, target.Path("album/c") }));
    EXPECT_EQ(files.Path(1), a);
    QFile::rename(target.Path("album/c"), target.Path("album/d")); // by another program
    EXPECT_EQ(files.Path(2), target.Path("album/d"));
}

TEST(FollowedFiles, AFileThatWasGoneBeforeIsNotTakenForItsSuccessor)
{
    const TTestFolder folder;
    const TFile chosen = IEFileAt(folder.Write("a"));
    const QString other = folder.Write("b");
    TWatchedFolders list;
    list.Add(folder.Path());
    ASSERT_EQ(rename(qPrintable(other), qPrintable(chosen.Path)), 0);
    TWatchedFolders::HearMoves(); // the list will read again soon
    EXPECT_EQ(TFollowedFiles({ chosen }).Path(0), "");
}

TEST(FollowedFiles, AreFoundAfterAnyNumberOfChanges)
{
    constexpr int Count = 8, Steps = 400;
    const TTestFolder folder;
    TWatchedFolders list;
    list.Add(folder.Path());
    list.Add(folder.MakeFolder("deep"));
    QStringList paths;
    for (int i = 0; i < Count; ++i)
        paths += folder.Write(QString::number(i), "old");
    const auto move = [](const QString& from, const QString& to) {
        ASSERT_EQ(rename(qPrintable(from), qPrintable(to)), 0);
    };
    const auto write = [](const QString& path) {
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        usleep(10'000); // or files could be made in one tick of the system's clock
    };
    std::unique_ptr<TFollowedFiles> held;
    std::mt19937 random(7);
    for (int step = 0; step < Steps; ++step) {
        if (step % 100 == 0) {
            QList<TFile> files;
            TWatchedFolders::HearMoves(); // as before each command
            for (const QString& path : std::as_const(paths))
                files += IEFileAt(path);
            held = std::make_unique<TFollowedFiles>(files);
        }
        QString &one = paths[random() % Count], &other = paths[random() % Count];
        const QString aside = folder.Path("aside");
        switch (random() % 5) {
        case 0: // changing places
            move(one, aside);
            if (&one != &other)
                move(other, one);
            move(aside, other);
            one.swap(other);
            break;
        case 1: // saved anew
            write(one + ".new");
            move(one + ".new", one);
            break;
        case 2: // beside a backup
            move(one, one + '~');
            write(one);
            QFile::remove(one + '~');
            break;
        case 3:
            move(one, folder.Path(QStringLiteral("%1n%2").arg(step % 2 ? "deep/" : "").arg(step)));
            one = folder.Path(QStringLiteral("%1n%2").arg(step % 2 ? "deep/" : "").arg(step));
            break;
        default:
            ASSERT_EQ(held->Path(&one - paths.data()), one) << step;
        }
    }
}
