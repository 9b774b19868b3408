#include "controls/files/browser/FileListModel.h"

#include "controls/commands/FollowedFiles.h"
#include "imaging/io/metadata/SeenPictures.h"
#include "imaging/io/registry/FileFormats.h"
#include "platform/BriefWork.h"
#include "platform/OpenFolder.h"
#include "platform/SafeFile.h"
#include "platform/Ticket.h"
#include "tests/controls/files/Fixture.h"
#include "tests/support/Setting.h"

#include <deque>
#include <dirent.h>
#include <dlfcn.h>
#include <fcntl.h>
#include <fstream>
#include <random>
#include <thread>
#include <unistd.h>

namespace {

QString Names(const TFileListModel& files)
{
    QStringList names;
    for (int row = 0; row < files.Count(); ++row)
        names.push_back(files.Entry(row).Name);
    return names.join(QLatin1Char(' '));
}

void SetModified(const QString& path, int secondsAgo)
{
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::ReadWrite));
    ASSERT_TRUE(file.setFileTime(QDateTime::currentDateTime().addSecs(-secondsAgo), QFile::FileModificationTime));
}

int NamesUntilError = -1; // of a folder, when its drive goes away; -1: it stays
const char* Unreadable = ""; // how the path of a folder ends

} // namespace

// Found before that of the system, which does the work.
extern "C" dirent* readdir(DIR* folder)
{
    static const auto read = reinterpret_cast<dirent* (*)(DIR*)>(dlsym(RTLD_NEXT, "readdir"));
    if (NamesUntilError != 0 && !(*Unreadable && PathOf(dirfd(folder)).endsWith(Unreadable))) {
        NamesUntilError -= NamesUntilError > 0;
        return read(folder);
    }
    errno = EIO;
    return nullptr;
}

TEST(FileFilter, TakesPatternsAsPeopleMeanThem)
{
    struct
    {
        const char* Patterns;
        const char* File;
        bool Listed;
    } const cases[] = {
        { "*.JPG|*.PNG", "photo.jpg", true },
        { "*.JPG|*.PNG", "photo.jpeg", false },
        { "*.jpg", "PHOTO.JPG", true },
        { ".JPG|.PNG", "photo.png", true },
        { "*.JP*", "photo.jpg", true },
        { "*.ICO|*.CUR", "arrow.cur", true },
        { "", "notes", false },
        { "*", "notes", true },
        { "*.*", "notes", true },
        { "*.png *.*", "photo.jpg", true },
        { "ph*", "Photo.jpg", true },
        { "ph*", "graph.jpg", false },
        { "photo.jpg", "photo.jpg", true },
        { "img_?.jpg", "IMG_12.JPG", false },
        { "*.jpg; png", "photo.PNG", true },
        { "beach", "My Beach 1.jpg", true },
        { "new york*", "New York 1.jpg", true },
        { "new york*", "york.jpg", false },
        { "*.png ph*", "photo.jpg", true },
        { "st. m", "St. Moritz 2.jpg", true },
        { "2019.05", "2019.05 Trip.jpg", true },
        { "trip [1]", "Trip [1].jpg", true },
        { "Gärten", "Ga\u0308rten.jpg", true },
        { "Straße", "Straße 1.jpg", true },
    };
    for (const auto& one : cases)
        EXPECT_EQ(TFileFilter(one.Patterns).Allows(one.File), one.Listed) << one.Patterns << " " << one.File;
    EXPECT_TRUE(TFileFilter().Allows("anything"));
}

TEST(FileListModel, WhatIsBeingRemovedIsNoLongerListedUnlessItStays)
{
    TTestFolder folder;
    const QString a = folder.Write("a"), b = folder.Write("b"), c = folder.Write("c");
    TFileListModel files;
    files.SetFolder(folder.Path());
    ASSERT_TRUE(files.FinishReading());
    files.BeginRemoval({ a, b });
    EXPECT_EQ(Names(files), "c");
    folder.Write("d"); // has the folder read again
    ASSERT_TRUE(WaitFor([&] { return Names(files) == "c d"; }));
    QFile::remove(a);
    files.EndRemoval({ a, b }, { b });
    EXPECT_TRUE(WaitFor([&] { return Names(files) == "b c d"; })) << qPrintable(Names(files));
}

TEST(FileListModel, SortsByEachColumnWithFoldersFirst)
{
    TTestFolder folder;
    folder.Write("img10.jpg", "four");
    folder.Write("img2.JPG", "longest");
    folder.Write("Abc.png", "1");
    folder.MakeFolder("zoo");
    folder.MakeFolder("Bar");
    SetModified(folder.Path("img10.jpg"), 30);
    SetModified(folder.Path("img2.JPG"), 10);
    SetModified(folder.Path("Abc.png"), 20);

    TFileListModel files;
    files.SetFolder(folder.Path());
    ASSERT_TRUE(files.FinishReading());
    EXPECT_EQ(Names(files), "Bar zoo Abc.png img2.JPG img10.jpg");
    EXPECT_EQ(files.FilesSize(), 12);
    files.SetOrder({ fcName, Qt::DescendingOrder });
    EXPECT_EQ(Names(files), "zoo Bar img10.jpg img2.JPG Abc.png");
    files.SetOrder({ fcSize, Qt::AscendingOrder });
    EXPECT_EQ(Names(files), "Bar zoo Abc.png img10.jpg img2.JPG");
    files.SetOrder({ fcDateModified, Qt::DescendingOrder });
    EXPECT_TRUE(Names(files).endsWith("img2.JPG Abc.png img10.jpg"));
    files.SetOrder({ fcType, Qt::AscendingOrder });
    EXPECT_EQ(Names(files), "Bar zoo img2.JPG img10.jpg Abc.png");
    EXPECT_EQ(files.Text(files.RowOf(folder.Path("Abc.png")), fcSize), "1 KB");
}

// Down and Delete would meet another photo than the next one.
TEST(FileListModel, PhotosInTheOrderInWhichTheyWereTakenStayThereWhileSomebodyRatesThem)
{
    TTestFolder folder;
    const QStringList names = { "9", "8", "7", "6", "5", "4" };
    TFileListModel files;
    const auto tell = [&](const QString& name) { // as a thumbnail's maker does
        TPictureFacts facts;
        facts.Taken = QDate(2026, 6, 20).startOfDay().addSecs(60 * names.indexOf(name));
        const QString path = folder.Path(name);
        files.SetFacts(path, files.Entry(files.RowOf(path)).Modified, std::make_shared<TPictureFacts>(facts));
    };
    for (const QString& name : names)
        folder.Write(name);
    files.SetFolder(folder.Path());
    ASSERT_TRUE(files.FinishReading());
    files.SetOrder({ fcDateTaken, Qt::AscendingOrder });
    for (const QString& name : names)
        tell(name);
    ASSERT_TRUE(WaitFor([&] { return Names(files) == names.join(' '); }));

    files.HasStepped();
    for (const char* rated : { "8", "7", "6" })
        folder.Write(rated, "with a star");
    ASSERT_TRUE(WaitFor([&] { return files.FilesSize() == 3 + 3 * 11; }));
    EXPECT_TRUE(files.Entry(1).LacksFacts());
    tell("8");
    EXPECT_FALSE(WaitFor([&] { return Names(files) != names.join(' '); }, 2000)) << Names(files).toStdString();
}

// Whoever has rated photos in the full view goes on from there in the list.
TEST(FileListModel, OnlyWhatIsNewGoesToItsPlaceAfterAWalk)
{
    TTestFolder folder;
    folder.Write("a", "1");
    folder.Write("b", "22");
    folder.Write("c", "333");
    TFileListModel files;
    files.SetFolder(folder.Path());
    ASSERT_TRUE(files.FinishReading());
    files.SetOrder({ fcSize, Qt::AscendingOrder });

    files.HasStepped();
    files.KeepOrder(true);
    folder.Write("a", "with a star");
    folder.Write("new", "");
    folder.Write("newer", "4444");
    ASSERT_TRUE(WaitFor([&] { return files.FilesSize() == 20 && files.Count() == 5; }));
    EXPECT_FALSE(WaitFor([&] { return !Names(files).startsWith("a b c "); }, 500)) << Names(files).toStdString();
    files.KeepOrder(false);
    EXPECT_TRUE(WaitFor([&] { return Names(files) == "new a b c newer"; })) << Names(files).toStdString();
    files.PutInOrder();
    EXPECT_EQ(Names(files), "new b c newer a");
}

TEST(FileListModel, WhatIsNewGoesToItsPlaceAlsoWhereTheFolderWasRenamedDuringAWalk)
{
    TTestFolder folder;
    folder.MakeFolder("album");
    folder.Write("album/a", "1");
    folder.Write("album/b", "22");
    TFileListModel files;
    files.SetFolder(folder.Path("album"));
    ASSERT_TRUE(files.FinishReading());
    files.SetOrder({ fcSize, Qt::AscendingOrder });
    files.HasStepped();
    folder.Write("album/a", "with a star");
    ASSERT_TRUE(WaitFor([&] { return files.FilesSize() == 13; }));
    ASSERT_TRUE(QDir().rename(folder.Path("album"), folder.Path("trip")));
    MovedFiles().Tell({ { folder.Path("album"), folder.Path("trip") } });
    ASSERT_TRUE(WaitFor([&] { return files.Folder() == folder.Path("trip"); }));
    folder.Write("trip/new", "333");
    EXPECT_TRUE(WaitFor([&] { return Names(files) == "a b new"; })) << Names(files).toStdString();
}

// It is listed before it has its size, and often its time.
TEST(FileListModel, WhatIsCopiedIntoTheFolderGoesToItsPlaceWhenItIsComplete)
{
    TTestFolder folder;
    folder.Write("a", "1");
    folder.Write("b", "22");
    TFileListModel files;
    files.SetFolder(folder.Path());
    ASSERT_TRUE(files.FinishReading());
    files.SetOrder({ fcSize, Qt::AscendingOrder });

    files.HasStepped();
    folder.Write("new", "");
    ASSERT_TRUE(WaitFor([&] { return Names(files) == "new a b"; })) << Names(files).toStdString();
    folder.Write("new", "333");
    EXPECT_TRUE(WaitFor([&] { return Names(files) == "a b new"; })) << Names(files).toStdString();

    files.HasStepped({ files.index(2, 0), files.index(2, 0) });
    folder.Write("new", "");
    ASSERT_TRUE(WaitFor([&] { return files.FilesSize() == 3; }));
    EXPECT_FALSE(WaitFor([&] { return Names(files) != "a b new"; }, 2000)) << Names(files).toStdString();
}

TEST(FileListModel, FollowsTheFolderWithoutStartingAnew)
{
    TTestFolder folder;
    for (const char* name : { "a", "b", "c", "d" })
        folder.Write(name);
    TFileListModel files;
    files.SetFolder(folder.Path());
    ASSERT_TRUE(files.FinishReading());
    QPersistentModelIndex c(files.index(2, 0));
    int resets = 0;
    QObject::connect(&files, &QAbstractItemModel::modelReset, [&] { ++resets; });

    folder.Write("bb");
    QFile::remove(folder.Path("a"));
    QFile::rename(folder.Path("d"), folder.Path("0"));
    EXPECT_TRUE(WaitFor([&] { return Names(files) == "0 b bb c"; })) << Names(files).toStdString();
    EXPECT_EQ(c.row(), 3);

    // Written in place, without any name changing.
    folder.Write("b", QByteArray(5000, 'x'));
    EXPECT_TRUE(WaitFor([&] { return files.Entry(1).Size == 5000; }));
    EXPECT_EQ(resets, 0);
}

// The one table of what other programs do to a chosen file: where a list that shows it finds it, and where a command
// does that was given it before. That leaves alone whatever else has its name.
TEST(FileListModel, AChosenFileIsFollowedWhateverOtherProgramsDo)
{
    const TTestFolder elsewhere;
    const auto move = [](const QString& from, const QString& to) {
        EXPECT_EQ(rename(qPrintable(from), qPrintable(to)), 0);
    };
    struct
    {
        const char* What;
        std::function<void(const TTestFolder&)> Change;
        const char* Names;
        const char* Followed; // by the list, from what is chosen at first
        const char* Held = Followed; // by the command; with "/" in the other folder
        const char* Chosen = "b";
    } const cases[] = {
        { "renamed", [&](auto& folder) { move(folder.Path("b"), folder.Path("z")); }, "trip a c d z", "z" },
        { "saved anew by this program, and then renamed",
            [&](auto& folder) {
                ASSERT_TRUE(IEReplaceFile(folder.Path("b"), "rated"));
                move(folder.Path("b"), folder.Path("z"));
            },
            "trip a c d z", "z" },
        { "renumbered",
            [&](auto& folder) {
                QFile::remove(folder.Path("a"));
                for (const char* name : { "b", "c", "d" })
                    move(folder.Path(name), folder.Path(QString(QChar(name[0] - 1))));
            },
            "trip a b c", "a" },
        { "exchanged",
            [&](auto& folder) {
                move(folder.Path("b"), folder.Path("x"));
                move(folder.Path("c"), folder.Path("b"));
                move(folder.Path("x"), folder.Path("c"));
            },
            "trip a b c d", "c" },
        { "exchanged in one step",
            [](auto& folder) {
                EXPECT_EQ(renameat2(AT_FDCWD, qPrintable(folder.Path("b")), AT_FDCWD, qPrintable(folder.Path("c")),
                              RENAME_EXCHANGE),
                    0);
            },
            "trip a b c d", "c", "" },
        { "exchanged, and both saved anew",
            [&](auto& folder) {
                EXPECT_EQ(renameat2(AT_FDCWD, qPrintable(folder.Path("b")), AT_FDCWD, qPrintable(folder.Path("c")),
                              RENAME_EXCHANGE),
                    0);
                for (const char* name : { "b", "c" }) {
                    folder.Write("x", "new");
                    move(folder.Path("x"), folder.Path(name));
                }
            },
            "trip a b c d", "" },
        { "exchanged in one step, and then renamed",
            [&](auto& folder) {
                EXPECT_EQ(renameat2(AT_FDCWD, qPrintable(folder.Path("b")), AT_FDCWD, qPrintable(folder.Path("c")),
                              RENAME_EXCHANGE),
                    0);
                move(folder.Path("c"), folder.Path("z"));
            },
            "trip a b d z", "z", "" },
        { "moved elsewhere, and its name given to a new one",
            [&](auto& folder) {
                move(folder.Path("b"), elsewhere.Path("b"));
                folder.Write("b", "new");
            },
            "trip a b c d", "", "" },
        { "in a folder that moved elsewhere, and both made anew",
            [&](auto& folder) {
                move(folder.Path("trip"), elsewhere.Path("trip"));
                folder.MakeFolder("trip");
            },
            "trip a b c d", "", "", "trip" },
        { "saved anew",
            [&](auto& folder) {
                folder.Write("x", "new");
                move(folder.Path("x"), folder.Path("b"));
            },
            "trip a b c d", "b", "" },
        { "saved anew beside a backup",
            [&](auto& folder) {
                move(folder.Path("b"), folder.Path("b~"));
                folder.Write("b", "new");
            },
            "trip a b b~ c d", "b", "" },
        { "deleted and written anew",
            [](auto& folder) {
                QFile::remove(folder.Path("b"));
                folder.Write("b", "new");
            },
            "trip a b c d", "b", "" },
        { "renamed, and its name given to a new one",
            [&](auto& folder) {
                move(folder.Path("b"), folder.Path("z"));
                folder.Write("b", "new");
            },
            "trip a b c d z", "z" },
        { "replaced by a file from elsewhere", [&](auto& folder) { move(elsewhere.Write("new"), folder.Path("b")); },
            "trip a b c d", "" },
        { "replaced by a file from elsewhere that was then saved anew",
            [&](auto& folder) {
                move(elsewhere.Write("new"), folder.Path("b"));
                folder.Write("x", "new");
                move(folder.Path("x"), folder.Path("b"));
            },
            "trip a b c d", "" },
        { "renamed, and its name given to a file from elsewhere",
            [&](auto& folder) {
                move(folder.Path("b"), folder.Path("z"));
                move(elsewhere.Write("new"), folder.Path("b"));
            },
            "trip a b c d z", "z" },
        { "replaced by another listed file", [&](auto& folder) { move(folder.Path("c"), folder.Path("b")); },
            "trip a b d", "" },
        { "replaced by another listed file, which keeps its name too",
            [&](auto& folder) {
                EXPECT_EQ(link(qPrintable(folder.Path("c")), qPrintable(folder.Path("x"))), 0);
                move(folder.Path("x"), folder.Path("b"));
            },
            "trip a b c d", "" },
        { "deleted", [](auto& folder) { QFile::remove(folder.Path("b")); }, "trip a c d", "" },
        { "a folder renamed, and a new one made",
            [&](auto& folder) {
                move(folder.Path("trip"), folder.Path("trip old"));
                folder.MakeFolder("trip");
            },
            "trip trip old a b c d", "trip old", "trip old", "trip" },
        { "a folder made anew",
            [](auto& folder) {
                QDir(folder.Path("trip")).removeRecursively();
                folder.MakeFolder("trip");
            },
            "trip a b c d", "", "", "trip" },
    };
    struct TChosen
    {
        explicit TChosen(const char* name)
        {
            for (const char* file : { "a", "b", "c", "d" })
                Folder.Write(file, file);
            Folder.MakeFolder("trip");
            Files.SetFolder(Folder.Path());
            EXPECT_TRUE(Files.FinishReading());
            Row = Files.index(Files.RowOf(Folder.Path(name)), 0);
            Picture = Files.Entry(Row.row()).Picture();
            Held = std::make_unique<TFollowedFiles>(QList<TFile> { Files.Entry(Row.row()).File() });
        }
        std::string Followed() const
        {
            return Row.isValid() ? Files.Path(Row.row()).mid(Folder.Path().size() + 1).toStdString() : "";
        }

        TTestFolder Folder;
        TFileListModel Files;
        QPersistentModelIndex Row;
        quint64 Picture;
        std::unique_ptr<const TFollowedFiles> Held;
    };
    for (const bool beforeCommand : { false, true }) {
        std::deque<TChosen> chosen;
        for (const auto& one : cases)
            chosen.emplace_back(one.Chosen);
        WaitFor([] { return false; }, 20); // or files could be made in one tick of the system's clock
        const auto each = [&](const auto& check) {
            for (size_t i = 0; i < chosen.size(); ++i) {
                SCOPED_TRACE(cases[i].What + std::string(beforeCommand ? ", and a command follows at once" : ""));
                check(cases[i], chosen[i], *cases[i].Held ? chosen[i].Folder.Path(cases[i].Held) : QString());
            }
        };
        each([](const auto& one, TChosen& file, const QString& meant) {
            one.Change(file.Folder);
            std::thread([&] { EXPECT_EQ(file.Held->Path(0), meant); }).join();
        });
        if (beforeCommand) {
            MovedFiles().BeginCommand();
            each([](const auto& one, TChosen& file, const QString&) { EXPECT_EQ(file.Followed(), one.Followed); });
        }
        each([](const auto& one, TChosen& file, const QString& meant) {
            EXPECT_TRUE(WaitFor([&] { return Names(file.Files) == one.Names && file.Followed() == one.Followed; }))
                << qPrintable(Names(file.Files)) << ": " << file.Followed();
            EXPECT_EQ(file.Held->Path(0), meant);
            EXPECT_TRUE(!file.Row.isValid() || file.Files.Entry(file.Row.row()).Picture() == file.Picture);
        });
    }
}

TEST(FileListModel, ARowNeverTakesAnotherFileWhateverHappensWhileItIsRead)
{
    constexpr int Files = 5001, Burst = 200; // milliseconds
    struct
    {
        TTestFolder Folder;
        TFileListModel Files;
        QPersistentModelIndex Chosen;
    } lists[4]; // side by side, since most of the time is waiting
    for (auto& [folder, files, chosen] : lists) {
        for (int i = 0; i < Files; ++i)
            folder.Write(QString::number(i), "other");
        files.SetFolder(folder.Path());
        ASSERT_TRUE(files.FinishReading());
    }
    std::mt19937 random(3);
    for (int i = 0; i < 10; ++i) {
        const QString one = QString::number(i), other = QString::number(i + 1000);
        for (auto& [folder, files, chosen] : lists) {
            chosen = files.index(files.RowOf(folder.Path(one)), 0);
            ASSERT_EQ(rename(qPrintable(folder.Write("new", "chosen")), qPrintable(folder.Path(one))), 0);
        }
        WaitFor([] { return false; }, Burst - 10 + int(random() % 20));
        for (auto& [folder, files, chosen] : lists)
            ASSERT_EQ(renameat2(AT_FDCWD, qPrintable(folder.Path(one)), AT_FDCWD, qPrintable(folder.Path(other)),
                          RENAME_EXCHANGE),
                0);
        MovedFiles().BeginCommand();
        for (auto& [folder, files, chosen] : lists)
            if (chosen.isValid())
                EXPECT_EQ(folder.Read(files.Entry(chosen.row()).Name), "chosen") << i;
    }
}

TEST(FileListModel, AFileThatCameWhileListedGoesWithItsNameToo)
{
    TTestFolder folder;
    TFileListModel files;
    files.SetFolder(folder.Path());
    const QString a = folder.Write("a", "first"), b = folder.Write("b"), aside = folder.Path("x");
    ASSERT_TRUE(WaitFor([&] { return files.Count() == 2; }));
    const QPersistentModelIndex first(files.index(files.RowOf(a), 0));
    ASSERT_TRUE(QFile::rename(a, aside) && QFile::rename(b, a) && QFile::rename(aside, b));
    MovedFiles().BeginCommand();
    EXPECT_EQ(files.Path(first.row()), b);
    ASSERT_TRUE(QFile::rename(a, aside) && QFile::rename(b, a) && QFile::rename(aside, b));
    EXPECT_TRUE(files.setData(first, "new name", Qt::EditRole));
    EXPECT_EQ(folder.Read("new name"), "first");
}

TEST(FileListModel, ANewNameIsForThePictureThatWasSeenNotForOneThatOthersHaveWrittenIntoItsFile)
{
    const TTestFolder folder;
    const auto write = [&folder](const char* comment, const char* image) {
        return folder.Write("a.jpg", QByteArray("\xFF\xD8\xFF\xFE\0\x03", 6) + comment + "\xFF\xDA" + image);
    };
    const QString path = write("1", "one");
    SetModified(path, 60);
    IENoteSeen(IEFileAt(path));
    TFileListModel files;
    files.SetFolder(folder.Path());
    ASSERT_TRUE(WaitFor([&] { return files.Count() == 1; }));
    write("2", "two");
    EXPECT_FALSE(files.setData(files.index(0, 0), "b.jpg", Qt::EditRole));
    EXPECT_TRUE(QFile::exists(path));
    write("3", "one"); // with another text
    EXPECT_TRUE(files.setData(files.index(0, 0), "b.jpg", Qt::EditRole));
    EXPECT_FALSE(QFile::exists(path));
}

TEST(FileListModel, WhatIsDoneHereOutlastsAReadingThatBeganEarlier)
{
    TTestFolder folder;
    for (int i = 0; i < 3000; ++i)
        folder.Write(QStringLiteral("f%1").arg(i, 4, 10, QLatin1Char('0')));
    TFileListModel files;
    files.SetFolder(folder.Path());
    ASSERT_TRUE(files.FinishReading());
    int left = 0;
    QObject::connect(&files, &QAbstractItemModel::rowsAboutToBeRemoved, [&] { ++left; });
    for (int i = 0; i < 20; ++i) {
        const QString name = QStringLiteral("n%1").arg(i);
        files.RereadAndRefresh();
        WaitFor([] { return false; }, i % 5);
        const QPersistentModelIndex renamed(files.index(i * 100, 0));
        ASSERT_TRUE(files.Rename(renamed.row(), name));
        files.Adopt(folder.MakeFolder("new" + name));
        const QPersistentModelIndex made(files.index(files.RowOf(folder.Path("new" + name)), 0));
        files.FinishReading();
        ASSERT_TRUE(renamed.isValid() && made.isValid());
        EXPECT_EQ(files.Entry(renamed.row()).Name, name);
    }
    files.FinishReading();
    EXPECT_EQ(files.Count(), 3020);
    EXPECT_EQ(left, 0);
}

TEST(FileListModel, BringsSingleFilesOfManyToTheirPlaces)
{
    TTestFolder folder;
    constexpr int Files = 6000;
    for (int i = 0; i < Files; ++i)
        folder.Write(QStringLiteral("f%1").arg(i * 2, 5, 10, QLatin1Char('0')), QByteArray(i % 50, 'x'));
    TFileListModel files;
    files.SetFolder(folder.Path());
    ASSERT_TRUE(files.FinishReading());
    files.SetOrder({ fcSize, Qt::DescendingOrder });
    EXPECT_TRUE(WaitFor([&] { return !files.Sorting(); }));
    const auto inOrder = [&] {
        for (int row = 1; row < files.Count(); ++row)
            if (files.Order()(files.Entry(row), files.Entry(row - 1)))
                return false;
        return true;
    };
    EXPECT_TRUE(inOrder());
    for (int i = 0; i < 40; ++i)
        folder.Write(QStringLiteral("f%1").arg(i * 77, 5, 10, QLatin1Char('0')), QByteArray(i, 'y')); // some are new
    QFile::remove(folder.Path("f00002"));
    EXPECT_TRUE(WaitFor([&] { return files.Count() == Files + 20 - 1 && inOrder(); }));
    const qint64 before = files.FilesSize();
    folder.Write("f00004", QByteArray(1000, 'z'));
    EXPECT_TRUE(WaitFor([&] { return files.Entry(0).Name == "f00004" && files.FilesSize() > before; }));
}

// Or the next command would wait for all the others.
TEST(FileListModel, OfVeryManyOnlyThoseAreReadAgainThatAreRemoved)
{
    TTestFolder folder, elsewhere;
    for (int i = 0; i <= TFolderContent::ManyFiles; ++i)
        folder.Write(QStringLiteral("f%1").arg(i));
    const QString written = elsewhere.Write("f"), seen = folder.Path("g");
    ASSERT_EQ(link(qPrintable(written), qPrintable(seen)), 0); // so that the system doesn't tell of what is written
    TFileListModel files;
    files.SetFolder(folder.Path());
    ASSERT_TRUE(files.FinishReading());
    const auto size = [&] { return files.Entry(files.RowOf(seen)).Size; };
    const qint64 before = size();
    elsewhere.Write("f", "longer than before");
    files.BeginRemoval({ folder.Path("f1") });
    ASSERT_TRUE(files.FinishReading());
    EXPECT_EQ(size(), before);
    QFile::remove(folder.Path("f1"));
    files.EndRemoval({ folder.Path("f1") }, {});
    ASSERT_TRUE(files.FinishReading());
    EXPECT_EQ(size(), before);
    EXPECT_TRUE(WaitFor([&] { return size() > before; })); // when nothing more has happened for a while
}

TEST(FileListModel, SaysWhenTheFolderIsGoneAndSeesItComeBack)
{
    TTestFolder folder;
    folder.Write("sub/a");
    TFileListModel files;
    files.SetFolder(folder.Path("sub"));
    ASSERT_TRUE(files.FinishReading());
    ASSERT_TRUE(QDir(folder.Path("sub")).removeRecursively());
    EXPECT_TRUE(WaitFor([&] { return files.State() == fsMissing && files.Count() == 0; }));

    folder.Write("sub/b");
    EXPECT_TRUE(WaitFor([&] { return files.State() == fsReady && Names(files) == "b"; }));
    files.SetFolder(folder.Path("never"));
    files.FinishReading();
    EXPECT_EQ(files.State(), fsMissing);
}

TEST(FileListModel, KeepsWhatItKnowsWhileTheFolderCanNotBeReadToItsEnd)
{
    TTestFolder folder;
    for (const char* name : { "a", "b", "c", "d" })
        folder.Write(name);
    TFileListModel files, later;
    files.SetFolder(folder.Path());
    ASSERT_TRUE(files.FinishReading());
    {
        const auto away = WithSetting(NamesUntilError, 3);
        files.RereadAndRefresh();
        ASSERT_TRUE(files.FinishReading());
        EXPECT_EQ(files.State(), fsFailed);
        EXPECT_EQ(Names(files), "a b c d");
        NamesUntilError = 4;
        later.SetFolder(folder.Path());
        ASSERT_TRUE(later.FinishReading());
        EXPECT_EQ(later.State(), fsFailed);
        EXPECT_TRUE(later.Count() > 0 && later.Count() < 4) << later.Count();
    }
    for (const TFileListModel* list : { &files, &later })
        EXPECT_TRUE(WaitFor([&] { return list->State() == fsReady && Names(*list) == "a b c d"; }));
}

TEST(FileListModel, WhatWasOnlyAsideIsStillTheSameWhenItIsSavedAnew)
{
    TTestFolder folder;
    folder.Write("photo", "old");
    TFileListModel files;
    files.SetFolder(folder.Path());
    ASSERT_TRUE(files.FinishReading());
    const QPersistentModelIndex chosen(files.index(0, 0));
    const auto rename = [&folder](const char* from, const char* to) {
        return ::rename(qPrintable(folder.Path(from)), qPrintable(folder.Path(to))) == 0;
    };
    folder.Write(".saved", "longer");
    EXPECT_TRUE(rename("photo", "photo~") && rename("photo~", "photo") && rename(".saved", "photo"));
    EXPECT_TRUE(WaitFor([&] { return files.Count() == 1 && files.Entry(0).Size == 6; }));
    EXPECT_TRUE(chosen.isValid());
}

TEST(FileListModel, AnOpenFolderThatCanNotBeReadKeepsWhatWasInItAndHoldsUpNothingElse)
{
    TTestFolder folder;
    for (const char* name : { "open/in/a", "open/b", "c" })
        folder.Write(name);
    TFileListModel files;
    files.SetFolder(folder.Path());
    for (const char* name : { "open", "open/in" }) {
        ASSERT_TRUE(files.FinishReading());
        files.SetExpanded(files.RowOf(folder.Path(name)), true);
    }
    ASSERT_TRUE(files.FinishReading());
    ASSERT_EQ(Names(files), "open in a b c");
    {
        const auto away = WithSetting(Unreadable, "/open");
        folder.Write("d");
        EXPECT_TRUE(WaitFor([&] { return files.State() == fsFailed && Names(files) == "open in a b c d"; }));
    }
    folder.Write("open/in/e");
    EXPECT_TRUE(WaitFor([&] { return files.State() == fsReady && Names(files) == "open in a e b c d"; }));
}

// Nobody tells of what another computer does on a network drive: a command finds it when it looks.
TEST(FileChanges, ACommandIsMeantForThePictureThatWasSeenAlsoWhenOthersHaveSavedItAnew)
{
    const TTestFolder folder;
    qint64 time = 0;
    const auto entry = [&](const char* name) {
        TFileEntry file;
        file.Folder = folder.Path();
        file.Name = name;
        file.Id = IEIdOfFile(file.Path());
        file.Modified = ++time;
        return std::make_shared<const TFileEntry>(file);
    };
    const auto photo = [](const char* comment, const char* image) {
        return QByteArray("\xFF\xD8\xFF\xFE\0\x03", 6) + comment + "\xFF\xDA" + image;
    };
    TFileEntries before, now;
    for (const char* name : { "renamed", "same", "other", "unseen", "tagged", "filled" }) {
        folder.Write(name, photo("1", "image"));
        if (name != QByteArrayView("unseen"))
            IENoteSeen(IEFileAt(folder.Path(name)));
        before.push_back(entry(name));
    }
    QFile::rename(folder.Path("renamed"), folder.Path("now"));
    for (const auto& [name, image] : { std::pair("same", "image"), { "other", "other" }, { "unseen", "image" } })
        ASSERT_EQ(rename(qPrintable(folder.Write("new", photo("2", image))), qPrintable(folder.Path(name))), 0);
    folder.Write("tagged", photo("2", "image")); // in place
    folder.Write("filled", photo("2", "other"));
    for (const char* name : { "now", "same", "other", "unseen", "tagged", "filled" })
        now.push_back(entry(name));
    for (const bool forCommand : { false, true }) {
        QStringList unseen;
        const TFileChanges changes = CompareFiles(before, now, forCommand);
        EXPECT_EQ(changes.Changed.size(), 6u);
        for (const TFileEntryPointer& file : changes.Unseen)
            unseen += file->Name;
        EXPECT_EQ(unseen, forCommand ? QStringList({ "filled", "other", "unseen" }) : QStringList());
    }
}

TEST(FileListModel, ACommandNeverMeetsAFolderThatHasTakenThePlace)
{
    TTestFolder folder;
    folder.Write("album/sub/a");
    TFileListModel files;
    files.SetFolder(folder.Path("album/sub"));
    ASSERT_TRUE(files.FinishReading());
    ASSERT_TRUE(QDir().rename(folder.Path("album"), folder.Path("old")));
    folder.Write("album/sub/a", "another");
    MovedFiles().BeginCommand();
    EXPECT_EQ(files.Count(), 0);
    EXPECT_TRUE(WaitFor([&] { return files.Count() == 1 && files.Entry(0).Size == 7; }));
}

// Neither its size nor its time tells it.
TEST(FileListModel, AFileThatIsOverwrittenInPlaceHasChanged)
{
    TTestFolder folder;
    const QString path = folder.Write("a.jpg", "one");
    TFileListModel files;
    files.SetFolder(folder.Path());
    ASSERT_TRUE(files.FinishReading());
    const TFileEntry before = files.Entry(0);
    QThread::msleep(20); // the kernel's times of files go in steps
    QFile file(path);
    const QDateTime time = QFileInfo(path).lastModified();
    ASSERT_TRUE(file.open(QIODevice::ReadWrite) && file.write("two") == 3 && file.flush()
        && file.setFileTime(time, QFileDevice::FileModificationTime));
    file.close();
    EXPECT_TRUE(WaitFor([&] { return files.Entry(0).Altered > before.Altered; }));
    EXPECT_EQ(files.Entry(0).Modified, before.Modified);
}

TEST(FileListModel, DicomFilesWithoutASuffixAreListedAsSuch)
{
    const QByteArray dicom = QByteArray(128, 0) + "DICM";
    TTestFolder folder;
    for (const char* name : { "IM0001", "1.2.840.7", "other.txt" })
        folder.Write(name, dicom);
    folder.Write("README", QByteArray(200, 'x'));
    TFileListModel files;
    files.SetFolder(folder.Path());
    for (const auto& [filter, names] : { std::pair("*.JPG|*.DCM", "1.2.840.7 IM0001"), { "*.JPG", "" } }) {
        files.SetFilter(filter);
        files.FinishReading();
        EXPECT_EQ(Names(files), names);
    }
    EXPECT_TRUE(IsKnownImageFormat(folder.Path("IM0001")));
    EXPECT_FALSE(IsKnownImageFormat(folder.Path("README")));
    EXPECT_FALSE(IsKnownImageFormat(folder.Path()));
}

TEST(FileListModel, FilterAndFileObjectsApplyAtOnce)
{
    TTestFolder folder;
    for (const char* name : { "a.jpg", "b.png", "c.txt", ".hidden.jpg", "sub/x.jpg" })
        folder.Write(name);
    TFileListModel files;
    files.SetFolder(folder.Path());
    files.SetFilter("*.JPG|*.PNG");
    files.FinishReading();
    EXPECT_EQ(Names(files), "sub a.jpg b.png");
    files.SetFileObjects(false, true, true);
    files.FinishReading();
    EXPECT_EQ(Names(files), ".hidden.jpg a.jpg b.png");
    files.SetFilter("IMG");
    files.FinishReading();
    EXPECT_EQ(files.Count(), 0);
    EXPECT_TRUE(files.EmptyText().contains("the filter")) << qPrintable(files.EmptyText());
}

TEST(FileListModel, RenamesWithoutReplacingAnything)
{
    TTestFolder folder;
    folder.Write("a.jpg", "one");
    folder.Write("b.jpg", "two");
    TFileListModel files;
    files.SetFolder(folder.Path());
    ASSERT_TRUE(files.FinishReading());
    for (const char* bad : { "b.jpg", "", "..", "sub/a.jpg" }) {
        QString error;
        EXPECT_FALSE(files.Rename(0, bad, &error)) << bad;
        EXPECT_FALSE(error.isEmpty());
    }
    EXPECT_EQ(folder.Read("b.jpg"), "two");
    QPersistentModelIndex renamed(files.index(0, 0));
    EXPECT_TRUE(files.Rename(0, "z.jpg"));
    EXPECT_EQ(folder.Read("z.jpg"), "one");
    EXPECT_EQ(renamed.row(), 0); // a click that ends the typing meets what was seen
    folder.Write("m.jpg"); // comes while the other still stands there
    files.RereadAndRefresh();
    EXPECT_TRUE(WaitFor([&] { return Names(files) == "b.jpg m.jpg z.jpg"; }));
    EXPECT_EQ(renamed.row(), 2);
}

TEST(FileListModel, ARenamedPhotoKeepsItsExtensionUnlessAnotherIsTyped)
{
    const struct
    {
        const char *Old, *Typed, *New; // nothing new: it is refused
    } cases[] = {
        { "a.jpg", "Dinner with Anna", "Dinner with Anna.jpg" },
        { "a.JPG", "Rome 24.12.2026", "Rome 24.12.2026.JPG" },
        { "a.png", "notes v1.2", "notes v1.2.png" },
        { "a.jpg", "St. Anna", "St. Anna.jpg" },
        { "a.jpg", "Washington D.C", "Washington D.C.jpg" },
        { "a.mp4", "Beach.", "Beach.mp4" },
        { "a.jpg", "Beach. ", "Beach.jpg" },
        { "a.jpeg", "a.jpg", "a.jpg" },
        { "a.png", "b.JPG ", "b.JPG" },
        { "a.jpg", "A", "A.jpg" },
        { "a.jpg", "a.jpg.bak", "a.jpg.bak" },
        { "a.jpg", "www.rome.it", "www.rome.it.jpg" },
        { "a.jpg", ".hidden", ".hidden.jpg" },
        { "a.jpg", ".jpg", "" },
        { "a.jpg", ".", "" },
        { "a.jpg", "taken", "" },
        { "notes.txt", "to do", "to do" },
        { "2026.05/", "Rome 2026.05", "Rome 2026.05" },
        { "album.jpg/", "Rome", "Rome" },
    };
    for (const auto& [old, typed, now] : cases) {
        const TTestFolder folder;
        if (QString(old).endsWith('/'))
            folder.MakeFolder(QString(old).chopped(1));
        else
            folder.Write(old);
        TFileListModel files;
        files.SetFolder(folder.Path());
        ASSERT_TRUE(files.FinishReading());
        folder.Write("taken.jpg", "another one");
        QString error;
        EXPECT_EQ(files.Rename(0, typed, &error), *now != '\0') << typed << qPrintable(error);
        EXPECT_EQ(error.contains("\"taken.jpg\""), typed == QByteArray("taken"));
        if (*now)
            EXPECT_TRUE(folder.Names().contains(now) && files.Entry(0).Name == now) << now;
        EXPECT_EQ(folder.Read("taken.jpg"), "another one");
    }
}

TEST(FileListModel, ANewNameWaitsForWhatIsBeingWrittenIntoTheFile)
{
    TTestFolder folder;
    const QString path = folder.Write("a.jpg", "one");
    TFileListModel files;
    files.SetFolder(folder.Path());
    ASSERT_TRUE(files.FinishReading());
    const auto brief = WithSetting(MomentForDisk, 200);
    auto writing = std::make_unique<TTicket>(QStringList(path));
    EXPECT_TRUE(files.Rename(0, "b.jpg"));
    EXPECT_TRUE(QFile::exists(path));
    writing.reset();
    EXPECT_TRUE(WaitFor([&] { return Names(files) == "b.jpg"; }));
}

TEST(FileListModel, ListsWhatCanNotBeOpened)
{
    TTestFolder folder;
    ASSERT_TRUE(QFile::link("/nowhere/at/all", folder.Path("broken.jpg")));
    folder.Write("two\nlines.jpg");
    TFileListModel files;
    files.SetFolder(folder.Path());
    ASSERT_TRUE(files.FinishReading());
    ASSERT_EQ(files.Count(), 2);
    EXPECT_TRUE(files.Entry(0).IsBroken);
    EXPECT_FALSE(files.Entry(1).IsBroken);
}

TEST(FileListModel, RenamesFilesWhoseNamesAreNotUtf8)
{
    TTestFolder folder;
    for (const QByteArray name : { "caf\xE8.jpg", "caf\xE9.jpg" }) // the same as texts
        std::ofstream((QFile::encodeName(folder.Path()) + '/' + name).constData()) << name.constData();
    TFileListModel files;
    files.SetFolder(folder.Path());
    ASSERT_TRUE(files.FinishReading());
    ASSERT_EQ(files.Count(), 2);
    const QByteArray second = files.Entry(1).ForeignName;
    EXPECT_TRUE(files.Entry(1).IsBroken);
    ASSERT_TRUE(files.Rename(1, "a.jpg"));
    EXPECT_EQ(folder.Read("a.jpg"), second);
    EXPECT_TRUE(WaitFor([&] { return !files.Entry(0).IsBroken; }));
    EXPECT_TRUE(files.Rename(1, "b.jpg"));
}

TEST(FileListModel, ALinkToItsOwnFolderOpensOnce)
{
    TTestFolder folder;
    folder.Write("photo");
    ASSERT_TRUE(QFile::link(folder.Path(), folder.Path("all")));
    TFileListModel files;
    files.SetFolder(folder.Path());
    ASSERT_TRUE(files.FinishReading());
    files.SetExpanded(files.RowOf(folder.Path("all")), true);
    ASSERT_TRUE(files.FinishReading());
    EXPECT_EQ(Names(files), "all all photo photo");
}
