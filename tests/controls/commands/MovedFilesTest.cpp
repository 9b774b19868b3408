#include "controls/commands/MovedFiles.h"
#include "controls/commands/FollowedFiles.h"

#include "tests/controls/files/Fixture.h"

#include <thread>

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
