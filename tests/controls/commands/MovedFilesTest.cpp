#include "controls/commands/MovedFiles.h"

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

TEST(MovedFiles, ACommandFollowsItsFiles)
{
    const TFollowedFiles files({ "/1", "/2", "/3" });
    MovedFiles().Tell({ { "/2", "/1" } });
    EXPECT_EQ(files.Path(1), "/1");
    EXPECT_EQ(files.Paths(), QStringList({ "/1", "/3" }));
}

TEST(MovedFiles, ACommandFindsWhatAnotherProgramRenames)
{
    const TTestFolder folder;
    const QString a = folder.Write("a"), b = folder.Write("b"), c = folder.Write("c"), d = folder.Write("d");
    const QString e = folder.Path("e"), old = folder.Write("old");
    std::this_thread::sleep_for(std::chrono::milliseconds(2100)); // younger files are taken for saved ones
    std::unique_ptr<const TFollowedFiles> files;
    std::thread([&] { files = std::make_unique<const TFollowedFiles>(QStringList { a, b, c, d }); }).join();
    ASSERT_TRUE(QFile::remove(d) && QFile::rename(old, d));
    ASSERT_TRUE(QFile::rename(c, c + '~')); // a program that keeps what was there before
    folder.Write("c", "new");
    ASSERT_TRUE(QFile::rename(b, e) && QFile::rename(a, b));
    EXPECT_EQ(files->Paths(), QStringList({ b, e, c }));
    ASSERT_TRUE(QFile::remove(b)); // the command itself saves it anew
    folder.Write("b", "new");
    EXPECT_EQ(files->Path(1), e);
}
