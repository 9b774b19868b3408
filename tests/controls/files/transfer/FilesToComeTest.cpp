#include "controls/files/transfer/FilesToCome.h"

#include "controls/files/transfer/FileOperations.h"
#include "controls/files/transfer/FileTransfer.h"
#include "tests/controls/files/Fixture.h"
#include "tests/support/Follow.h"
#include "tests/support/NetworkDrive.h"

#include <QStandardPaths>

#include <csignal>
#include <fcntl.h>
#include <future>
#include <sys/stat.h>
#include <sys/wait.h>

namespace {

struct FilesToCome : testing::Test
{
    FilesToCome()
    {
        QStandardPaths::setTestModeEnabled(false);
        qputenv("XDG_DATA_HOME", Folder.Path("data").toUtf8());
        Folder.MakeFolder("to");
    }

    // As when the command is given: it runs later.
    void Begin(TFileTransfer::TKind kind, const QStringList& names)
    {
        Transfer.emplace();
        Transfer->Kind = kind;
        Transfer->Sources = Follow(Paths(names));
        Transfer->Target = Follow({ Folder.Path("to") });
        Transfer->Announce();
    }

    QStringList Remove(TFileTransfer::TKind kind, const QStringList& names) const
    {
        TFileTransfer removal;
        removal.Kind = kind;
        removal.Sources = Follow(Paths(names));
        removal.NoteSources();
        removal.Run();
        return removal.Errors;
    }

    QStringList Paths(const QStringList& names) const
    {
        QStringList paths;
        for (const QString& name : names)
            paths += Folder.Path(name);
        return paths;
    }

    const TTestFolder Folder;
    std::optional<TFileTransfer> Transfer;
};

TEST_F(FilesToCome, WhatIsThrownOutIsCopiedFromTheTrash)
{
    const struct
    {
        QStringList Chosen, Thrown;
        QString Expected;
    } cases[] = {
        { { "1/a", "2/a" }, { "1/a", "2/a" }, "a" },
        { { "1/a", "1/b" }, { "1" }, "b" },
        { { "1/deep/c" }, { "1" }, "c" },
        { { "1" }, { "1" }, "1/deep/c" },
        { { "1" }, { "1/b", "1/deep" }, "1/deep/c" },
    };
    for (const auto& one : cases) {
        for (const char* name : { "1/a", "1/b", "1/deep/c", "2/a" })
            Folder.Write(name, name);
        Begin(TFileTransfer::Copy, one.Chosen);
        EXPECT_EQ(Remove(TFileTransfer::Trash, one.Thrown), QStringList());
        Transfer->Run();
        EXPECT_EQ(Transfer->Errors.join(' ').toStdString(), "") << one.Expected.toStdString();
        EXPECT_TRUE(Folder.Read("to/" + one.Expected).endsWith(one.Expected.right(1).toUtf8()));
        EXPECT_EQ(Folder.Names("to").size(), one.Chosen.size());
        QDir(Folder.Path("to")).removeRecursively();
        Folder.MakeFolder("to");
    }
}

TEST_F(FilesToCome, WhatHasLeftTheTrashIsFoundAtItsOldPlaceOrNamed)
{
    const QString a = Folder.Write("a"), b = Folder.Write("b");
    Begin(TFileTransfer::Copy, { "a", "b" });
    EXPECT_EQ(Remove(TFileTransfer::Trash, { "a", "b" }), QStringList());
    ASSERT_TRUE(QFile::rename(Folder.Path("data/Trash/files/a"), a));
    QFile::remove(Folder.Path("data/Trash/files/b"));
    Transfer->Run();
    EXPECT_EQ(Folder.Names("to"), QStringList("a"));
    ASSERT_EQ(Transfer->Errors.size(), 1);
    EXPECT_TRUE(Transfer->Errors[0].startsWith(b + ": "));
}

TEST_F(FilesToCome, ACopiedFolderHasWhatIsRenamedOrMovedAwayMeanwhile)
{
    const QStringList names = { "a", "b", "c" };
    for (const QString& name : names)
        Folder.Write("from/" + name, name.toUtf8());
    Folder.MakeFolder("other");
    Begin(TFileTransfer::Copy, { "from" });
    Transfer->OnProgress = [&](const QString& path, int) {
        const QString turn = path.section('/', -1);
        if (!names.contains(turn) || !Folder.Names("other").isEmpty())
            return;
        const QStringList left = names.filter(QRegularExpression("[^" + turn + "]"));
        EXPECT_EQ(RenameFile({ Folder.Path("from/" + left[0]), {} }, "new"), QString());
        EXPECT_EQ(GiveName(Folder.Path("from/" + left[1]).toUtf8(), Folder.Path("other/x").toUtf8()), 0);
    };
    Transfer->Run();
    EXPECT_EQ(Transfer->Errors, QStringList());
    EXPECT_EQ(Folder.Names("other"), QStringList("x"));
    EXPECT_EQ(Folder.Read("to/from/a") + Folder.Read("to/from/b") + Folder.Read("to/from/c"), "abc");
}

TEST_F(FilesToCome, OnlyWhatHasArrivedIsDeletedForGood)
{
    for (const auto kind : { TFileTransfer::Copy, TFileTransfer::Move })
        for (const QStringList& chosen : { QStringList { "from/a", "from/b", "from/c" }, { "from" } }) {
            for (const char* name : { "from/a", "from/b", "from/c", "to/b", "to/from/b" })
                Folder.Write(name, name);
            Begin(kind, chosen);
            const QStringList tooEarly = Remove(TFileTransfer::Delete, { "from" });
            EXPECT_EQ(tooEarly.size(), 3);
            EXPECT_TRUE(tooEarly.value(0).contains("/from/") && tooEarly.value(0).endsWith("so it stays."));
            Transfer->OnConflict = [&](const QString&, const QString&) {
                const QStringList errors = Remove(TFileTransfer::Delete, { "from" });
                EXPECT_FALSE(errors.isEmpty());
                EXPECT_EQ(Folder.Names("from").size(), errors.size());
                return TFileTransfer::Skip;
            };
            Transfer->Run();
            EXPECT_EQ(Transfer->Errors, QStringList());
            const QString to = chosen.size() == 1 ? "to/from/" : "to/";
            EXPECT_EQ(Folder.Read(to + "a") + Folder.Read(to + "b") + Folder.Read(to + "c"),
                "from/a" + to.toUtf8() + "bfrom/c");
            EXPECT_EQ(Remove(TFileTransfer::Delete, { "from", "to" }), QStringList());
            Folder.MakeFolder("to");
        }
}

TEST_F(FilesToCome, ACopyIsDeletedAlsoOnADriveThatKnowsFilesBySizeAndTime)
{
    const TNetworkDrive drive;
    if (!drive.IsMounted)
        GTEST_SKIP();
    QStringList photos;
    for (const char* name : { "a", "b" })
        ASSERT_TRUE(IEReplaceFile(photos.emplace_back(drive.Here(name)), name));
    QDir().mkdir(drive.Here("to"));
    Transfer.emplace();
    Transfer->Sources = Follow(photos);
    Transfer->Target = Follow({ drive.Here("to") });
    Transfer->OnProgress = [&](const QString& path, int) {
        if (path != photos[1] || !QFile::exists(drive.Here("to/a")))
            return;
        TFileTransfer removal;
        removal.Kind = TFileTransfer::Delete;
        removal.Sources = Follow({ drive.Here("to/a"), photos[1] });
        removal.NoteSources();
        removal.Run();
        EXPECT_EQ(removal.Errors.size(), 1); // what is still to come
    };
    Transfer->Run();
    EXPECT_EQ(QDir(drive.Here("to")).entryList(QDir::Files), QStringList("b"));
}

TEST_F(FilesToCome, OnSuchADriveOnlyTheChosenOnesStayOfPhotosOfOneSizeAndTime)
{
    const TNetworkDrive drive;
    if (!drive.IsMounted)
        GTEST_SKIP();
    for (const char* name : { "a", "b", "c" }) {
        ASSERT_TRUE(IEReplaceFile(drive.Here(name), "raw"));
        const timespec times[] = { { 1'700'000'000, 0 }, { 1'700'000'000, 0 } };
        ASSERT_EQ(utimensat(AT_FDCWD, drive.Here(name).toUtf8().constData(), times, 0), 0);
    }
    Transfer.emplace();
    Transfer->Sources = Follow({ drive.Here("a"), drive.Here("b") });
    Transfer->Target = Follow({ Folder.Path("to") });
    Transfer->Announce();
    ASSERT_EQ(RenameFile({ drive.Here("b"), {} }, "new"), QString());
    TFileTransfer removal;
    removal.Kind = TFileTransfer::Delete;
    removal.Sources = Follow({ drive.Here("a"), drive.Here("new"), drive.Here("c") });
    removal.NoteSources();
    removal.Run();
    EXPECT_EQ(removal.Errors.size(), 2);
    EXPECT_EQ(QDir(drive.Here("")).entryList(QDir::Files), QStringList({ "a", "new" }));
}

TEST_F(FilesToCome, WhatIsMovedStaysForTheTrashAndIsNotAskedAbout)
{
    Folder.Write("from/a");
    Folder.Write("b");
    Begin(TFileTransfer::Move, { "from", "b" });
    TFileTransfer before, after;
    for (TFileTransfer* removal : { &before, &after }) {
        removal->Kind = TFileTransfer::Trash;
        removal->Sources = Follow(Paths({ "from", "b" }));
    }
    before.Run();
    Transfer->Run();
    after.Run();
    for (const TFileTransfer* removal : { &before, &after }) {
        EXPECT_EQ(removal->Errors.size(), 2);
        EXPECT_TRUE(removal->Failed.isEmpty());
    }
    EXPECT_EQ(Folder.Names("to"), QStringList({ "b", "from" }));
    EXPECT_EQ(Remove(TFileTransfer::Trash, { "to/b" }), QStringList());
}

TEST_F(FilesToCome, ALaterCommandGetsWhatADeletionLeaves)
{
    for (const auto kind : { TFileTransfer::Trash, TFileTransfer::Delete })
        for (const auto later : { TFileTransfer::Copy, TFileTransfer::Move }) {
            Folder.Write("from/a");
            Folder.Write("from/b");
            TFileTransfer removal;
            removal.Kind = kind;
            removal.Sources = Follow(Paths({ "from/a" }));
            removal.NoteSources();
            Begin(later, { "from" });
            removal.Run();
            Transfer->Run();
            EXPECT_EQ(removal.Errors + Transfer->Errors, QStringList());
            EXPECT_EQ(Folder.Names("to/from"), QStringList("b"));
            EXPECT_EQ(Remove(TFileTransfer::Delete, { "to/from" }), QStringList());
        }
    Folder.Write("from/a");
    Folder.Write("from/b");
    TFileTransfer removal;
    removal.Kind = TFileTransfer::Delete;
    removal.Sources = Follow({ Folder.Path("from") });
    removal.NoteSources();
    Begin(TFileTransfer::Copy, { "from/b" }); // somebody rescues it
    removal.Run();
    EXPECT_EQ(Folder.Names("from"), QStringList("b"));
}

TEST_F(FilesToCome, OtherProgramsLeaveThemAloneUntilTheProgramEnds)
{
    for (const char* name : { "a", "from/deep/b", "from/deep/taken", "all/0", "all/new", "all/below/c" })
        Folder.Write(name);
    const pid_t other = fork();
    if (other == 0) {
        QList<TFile> chosen = { { Folder.Path("a"), {} }, IEFileAt(Folder.Path("from")) };
        for (int i = 0; i < 1500; ++i)
            chosen += { Folder.Path("all/" + QString::number(i)), {} };
        TFilesToCome files;
        files.Add(chosen, false);
        const TOpenFolder deep(Folder.Path("from/deep").toUtf8());
        files.NoteTaken({ deep, Folder.Path("from/deep/taken").toUtf8() });
        Folder.Write("ready");
        pause();
    }
    ASSERT_TRUE(WaitFor([&] { return QFile::exists(Folder.Path("ready")); }));
    for (const auto kind : { TFileTransfer::Delete, TFileTransfer::Trash })
        EXPECT_EQ(Remove(kind, { "a", "from/deep/b" }).size(), 2);
    EXPECT_EQ(Remove(TFileTransfer::Trash, { "all" }).size(), 1);
    EXPECT_EQ(Remove(TFileTransfer::Trash, { "all/new", "from/deep/taken" }), QStringList());
    EXPECT_EQ(Remove(TFileTransfer::Delete, { "all/below" }), QStringList());
    EXPECT_EQ(Folder.Names("all"), QStringList("0"));
    kill(other, SIGKILL);
    waitpid(other, nullptr, 0);
    EXPECT_EQ(Remove(TFileTransfer::Delete, { "a", "from", "all" }), QStringList());
}

TEST_F(FilesToCome, ADriveThatHangsHoldsUpNoOtherOne)
{
    Folder.Write("a");
    const TOpenFolder hanging(Folder.Path().toUtf8());
    auto going = std::make_optional(TFilesToCome().NoteThrownOut(hanging, "b", "c"));
    for (const char* name : { "from/a", "from/b" })
        Folder.Write(name);
    const auto other = std::async(std::launch::async, [this] {
        std::ignore = Remove(TFileTransfer::Trash, { "a" });
        Begin(TFileTransfer::Copy, { "from" });
        Transfer->OnProgress = [this](const QString& path, int) {
            if (QFileInfo(path).isFile())
                QFile::remove(Folder.Path(path.endsWith('a') ? "from/b" : "from/a"));
        };
        Transfer->Run();
    });
    EXPECT_EQ(other.wait_for(std::chrono::seconds(10)), std::future_status::ready);
    going.reset();
}

TEST_F(FilesToCome, TensOfThousandsFromManyFoldersAreAnnouncedAtOnce)
{
    constexpr int All = 40'000, Folders = 1000;
    QList<TFile> chosen;
    for (int i = 0; i < All; ++i)
        chosen += { QString("/photos/%1/%2.jpg").arg(i % Folders).arg(i), {} };
    const QDeadlineTimer patience(5000); // it takes less than a second
    TFilesToCome files;
    files.Add(chosen, false);
    files.Clear();
    EXPECT_FALSE(patience.hasExpired());
}

} // namespace
