#include "platform/IniStore.h"
#include "suite/launch/CustomShows.h"
#include "suite/launch/ExternalProgramsChooser.h"
#include "suite/launch/LaunchCommands.h"
#include "suite/launch/ListFiles.h"
#include "suite/launch/OpenWithCommands.h"
#include "suite/launch/PathList.h"
#include "suite/options/CommonOptions.h"
#include "tests/suite/Fixture.h"

#include <QFileDialog>
#include <QScopeGuard>

#include <sys/resource.h>
#include <thread>

namespace {

using Launch = TSuiteTest;
const TCommandNames Launchers = { "Carrowby1", "Editor1", "FileSearch1", "PanoptraViewer1", "Kestrane1" };
const QString GridFile = "ExternalProgramConfigs.ini";

TEST_F(Launch, MissingProgramsAreNotOfferedAndChangeNothing)
{
    Install("Search");
    AddLaunchCommands(Commands, *this, Launchers);
    Commands.Update();
    EXPECT_FALSE(Commands["Editor1"].isVisible());
    EXPECT_TRUE(Commands["FileSearch1"].isVisible());
    EXPECT_TRUE(Commands["PanoptraViewer1"].isVisible());
    WriteUnicodePathList(SettingsFile(CustomShowList), {});
    StartCarrowby(&Window, "/a");
    StartEditor(&Window, { "/a.jpg" });
    EXPECT_EQ(Folder.Names("config/Torvane Viewer"), QStringList(CustomShowList));
    EXPECT_EQ(Setting(CustomShowList), "\xFF\xFE");
}

TEST_F(Launch, TheSelectionIsHandedOverOnceAndNeverSplit)
{
    Install("Editor");
    Install("Search");
    AddLaunchCommands(Commands, *this, Launchers);
    Selected = { "/a b/ä", "/x\n/etc/passwd", "/y|z", "/c" };
    Commands.Run("Editor1");
    EXPECT_EQ(Starts("Editor"), "\n");
    EXPECT_EQ(Messages.Texts.size(), 1);
    constexpr char16_t Expected[] = u"\uFEFF/a b/ä\r\n/c\r\n";
    EXPECT_EQ(Setting(EditorFilesList), QByteArray(reinterpret_cast<const char*>(Expected), sizeof(Expected) - 2));
    StartEditor(&Window, { "/d;e" }); // while the first are still waiting
    EXPECT_EQ(ClaimUnicodePathList(SettingsFile(EditorFilesList)), QStringList({ "/a b/ä", "/c", "/d;e" }));
    EXPECT_TRUE(Folder.Names("config/Torvane Viewer").isEmpty());
    EXPECT_TRUE(ClaimUnicodePathList(SettingsFile(EditorFilesList)).isEmpty());
    StartEditor(&Window, QStringList(30, "/e")); // which isn't agreed to
    EXPECT_EQ(Messages.Texts.size(), 2);
    EXPECT_FALSE(QFile::exists(SettingsFile(EditorFilesList)));
    Commands.Run("FileSearch1");
    EXPECT_EQ(Starts("Search"), "[/a b]\n");
}

TEST_F(Launch, AShowThatCannotBeReadForTheMomentIsNotTakenForNone)
{
    const QStringList own { "/a.png", "/b.png" };
    const auto whileNothingOpens = [](const std::function<void()>& work) {
        rlimit handles;
        getrlimit(RLIMIT_NOFILE, &handles);
        const rlimit none { 0, handles.rlim_max };
        setrlimit(RLIMIT_NOFILE, &none);
        const auto end = qScopeGuard([&] { setrlimit(RLIMIT_NOFILE, &handles); });
        EXPECT_THROW(work(), std::runtime_error);
    };
    HandOverCustomShow(own);
    whileNothingOpens(PutCustomShowAside);
    EXPECT_EQ(ReadPathList(SettingsFile(CustomShowList)), own);
    PutCustomShowAside();
    whileNothingOpens([&] { ForgetCustomShow({ "/c.png" }); });
    EXPECT_EQ(ReadPathList(SettingsFile(KeptCustomShowList)), own);
}

TEST_F(Launch, OneProgramAtATimeFollowsThePicturesOfShows)
{
    HandOverCustomShow({ "/trip/a.png", "/b.png" });
    const auto stored = [] { return ReadPathList(SettingsFile(CustomShowList)); };
    TShowKeeper carrowby;
    TShowKeeper().Follow({ { "/b.png", "/c.png" } });
    EXPECT_EQ(stored().last(), "/b.png");
    carrowby.Follow({ { "/b.png", "/c.png" }, { "/trip", "/tour" } });
    EXPECT_EQ(stored(), QStringList({ "/tour/a.png", "/c.png" }));
}

TEST_F(Launch, AShowKeepsAPictureWhoseMoveItHasFollowedAlready)
{
    const QString before = Folder.Path("a.png"), now = Folder.Write("b.png"), gone = Folder.Path("c.png");
    const struct
    {
        const char* Case;
        QStringList Entries, Followed;
    } cases[] = {
        { "not yet", { before + "|1|" }, { now + "|1|" } },
        { "already", { now + "|1|" }, { now + "|1|" } },
        { "another picture of the show has replaced it", { now, before }, { "", now } },
        { "it is gone since", { gone }, { "" } },
    };
    const TFileMoves moves = { { before, now }, { before, gone } };
    EXPECT_EQ(FollowedShow({ now }, moves), QStringList(QString())) << "later, another picture has its name";
    ExpectFollowedMoves();
    for (const auto& [name, entries, followed] : cases)
        EXPECT_EQ(FollowedShow(entries, moves), followed) << name;
}

TEST_F(Launch, ProgramsThatChangeShowsAtOnceLoseNothing)
{
    constexpr int Times = 40;
    const auto rename = [](const QString& name) {
        for (int i = 0; i < Times; ++i)
            TShowKeeper::FollowOwn({ { name + QString::number(i), name + QString::number(i + 1) } });
    };
    HandOverCustomShow({ "/a0", "/b0" });
    PutCustomShowAside();
    std::thread other(rename, "/b");
    rename("/a");
    other.join();
    EXPECT_EQ(ReadPathList(SettingsFile(KeptCustomShowList)), QStringList({ "/a40", "/b40" }));

    other = std::thread(rename, "/a40/");
    for (int i = 0; i < Times; ++i) {
        HandOverCustomShow({ "/a40/0", "/of another program" + QString::number(i) });
        PutCustomShowAside();
    }
    other.join();
    EXPECT_EQ(ReadPathList(SettingsFile(KeptCustomShowList)).filter("another").size(), Times);
}

TEST_F(Launch, CarrowbyGetsTheFolderAsItsOptionSays)
{
    Install("Carrowby");
    WriteUnicodePathList(SettingsFile(CustomShowList), {});
    StartCarrowby(&Window, "/a");
    EXPECT_EQ(Setting("Carrowby.ini").trimmed(), "[Carrowby]\r\nFolder=/a");
    EXPECT_FALSE(QFile::exists(SettingsFile(CustomShowList)));
    TIniStore& store = TIniStore::ForFile(SettingsFile("Carrowby.ini"));
    for (const auto& [append, folders] : { std::pair("TRUE", "/a;/b"), { "maybe", "/a;/b" }, { "FALSE", "/b" } }) {
        store.WriteString(u"Carrowby Options", u"AppendToCurrentFolders_Down", append);
        StartCarrowby(&Window, "/b");
        EXPECT_EQ(store.ReadString(u"Carrowby", u"Folder"), folders);
    }
    StartCarrowby(&Window, "/c;/d ");
    EXPECT_EQ(store.ReadString(u"Carrowby", u"Folder"), "\"/c;/d \"");
    EXPECT_EQ(Starts("Carrowby", 5), "\n\n\n\n\n");
}

TEST_F(Launch, KestraneTakesTheWindowsPlaceOnlyAfterYes)
{
    Install("Kestrane");
    Window.show();
    for (const bool yes : { false, true }) {
        Messages.Answer = yes ? "Yes" : "No";
        StartKestrane(Window);
        EXPECT_EQ(Window.isVisible(), !yes);
    }
    EXPECT_EQ(Starts("Kestrane"), "\n");
}

TEST_F(Launch, AChosenProgramGetsTheFileAsOneArgument)
{
    TOptionGroup options;
    TOpenWithOptions items(&options);
    AddOpenWithCommands(Commands, *this, items);
    Selected = { "/a \"b\" $(c).jpg" };
    TExternalProgramsChooserForm& form = GetExternalProgramsChooserForm(Window);
    QTimer::singleShot(0, &form, [&] {
        form.findChild<QTableWidget*>()->setCurrentCell(1, 0);
        form.findChild<QLineEdit*>("ProgramPathEdit")->setText(Install("P&aint.sh"));
        form.findChild<QLineEdit*>("ProgramParametersEdit")->setText("-new \"x y\"");
        form.findChild<QPushButton*>("ChangeButton")->click();
        form.reject();
    });
    Commands.Run("ChooseExternalPrograms1");
    EXPECT_EQ(Commands["OpenWithProgram2"].text(), "P&&aint");
    EXPECT_FALSE(Commands["OpenWithProgram1"].isEnabled());
    EXPECT_EQ(Setting(GridFile).count("\r\n"), 32);
    EXPECT_TRUE(Setting(GridFile).startsWith("3\r\n10\r\nProgram Name\r\n1.\r\nP&aint\r\n3.\r\n"));
    Commands.Run("OpenWithProgram2");
    EXPECT_EQ(Starts("P&aint.sh"), "[-new][x y][/a \"b\" $(c).jpg]\n");

    QFile::remove(Folder.Path("bin/P&aint.sh"));
    Commands.Run("OpenWithProgram2");
    EXPECT_TRUE(Messages.Texts.value(0).contains("is missing"));
    EXPECT_EQ(FileNameWithoutExtension("/x.y/a.exe.b.exe"), "a.b.exe");
}

TEST_F(Launch, ProgramsChosenElsewhereAreOfferedOnceTheUserComesBack)
{
    const auto choose = [&](const QString& name) {
        Folder.Write("config/Torvane Viewer/" + GridFile, "1\n2\nProgram Name\n" + name.toUtf8());
    };
    choose("Paint");
    TOptionGroup options;
    TOpenWithOptions items(&options);
    AddOpenWithCommands(Commands, *this, items);
    EXPECT_EQ(Commands["OpenWithProgram1"].text(), "Paint");
    choose("Draw");
    Q_EMIT qApp->applicationStateChanged(Qt::ApplicationActive);
    EXPECT_EQ(Commands["OpenWithProgram1"].text(), "Draw");
    EXPECT_TRUE(items.Enabled[0]);

    TExternalProgramsChooserForm& form = GetExternalProgramsChooserForm(Window);
    form.show();
    choose("Scan");
    form.close();
    EXPECT_EQ(form.Programs().Columns[pcName][1], "Scan");
}

TEST_F(Launch, DialogsDoNotBeginAmongThePrograms)
{
    QTimer::singleShot(0, qApp, [] { QApplication::activeModalWidget()->close(); });
    GetExternalProgramsChooserForm(Window).findChild<QPushButton*>("BrowseButton")->click();
    EXPECT_EQ(QFileDialog().directory().path(), QDir::homePath());
}

TEST_F(Launch, TheGridFileIsNotTrustedAndNeverHoldsTheWindow)
{
    TExternalProgramsChooserForm& form = GetExternalProgramsChooserForm(Window);
    for (const auto& [content, rows, name] : { std::tuple("3\n12\nN\nA", 12, "A"), { "1\n2\nN\nB", 10, "B" },
             { "3\n2000000000\nN\nC", 10, "1." }, { "text", 10, "1." } }) {
        Folder.Write("config/Torvane Viewer/" + GridFile, content);
        EXPECT_EQ(form.Programs().RowCount(), rows);
        EXPECT_EQ(form.Programs().Columns[pcName][1], name);
        EXPECT_EQ(form.Programs().ColCount(), 3);
    }
    EXPECT_EQ(Setting(GridFile + ".damaged2"), "text");

    QDir().mkpath(SettingsFile(GridFile));
    form.show();
    form.findChild<QLineEdit*>("ProgramPathEdit")->setText("/a");
    form.accept();
    EXPECT_FALSE(form.isVisible());
    EXPECT_EQ(Messages.Texts.size(), 1);
}

TEST_F(Launch, AListNamesFilesAndNothingElse)
{
    QImage(20, 20, QImage::Format_RGB32).save(Folder.Path("a.png"));
    for (const QString& path : { Folder.Path("a.png"), Folder.Write("poem.txt", "Roses are red"), Folder.Path("gone") })
        EXPECT_THROW(ReadListFile(path), std::runtime_error) << path.toStdString();
    const QString list = Folder.Write("a.vfl", "/a.png|1|\n\nhttps://example.org/b.png|2|\n/c.png");
    EXPECT_EQ(ReadListFile(list, &Window), QStringList({ "/a.png|1|", "/c.png" }));
    ASSERT_EQ(Messages.Texts.size(), 1);
    EXPECT_TRUE(Messages.Texts[0].contains("https://example.org/b.png"));
    EXPECT_TRUE(ReadListFile(Folder.Write("empty.vfl", "")).isEmpty());
}

TEST_F(Launch, AnEntryWhoseNewNameNoListCanHoldStandsForNoOtherFile)
{
    const TFileMove away { "/sun.png", "/sun|set.png" };
    EXPECT_EQ(FollowedEntries({ "/sun.png|1|" }, { away }), QStringList("/sun.png|1|")); // it may come back
    EXPECT_EQ(FollowedEntries({ "/sun.png|1|" }, { away, { "/moon.png", "/sun.png" } }), QStringList(QString()));
}

TEST_F(Launch, MailNamesWhatItLeavesOutAndTellsWhenNobodyTakesIt)
{
    const QString picture = Folder.Write("a b.jpg");
    SendFilesByMail(Window, { picture });
    ASSERT_TRUE(WaitFor([&] { return Messages.Texts.size() == 1; }));
    EXPECT_TRUE(Messages.Texts[0].startsWith("No mail program"));

    Install("xdg-email", "exit 3");
    SendFilesByMail(Window, { Folder.Write("empty.jpg", ""), picture, Folder.Path("gone.jpg") });
    EXPECT_EQ(Starts("xdg-email"), "[--utf8][--attach][~/a b.jpg][mailto:]\n");
    ASSERT_TRUE(WaitFor([&] { return Messages.Texts.size() == 3; }));
    EXPECT_TRUE(Messages.Texts[1].contains("empty.jpg") && Messages.Texts[1].contains("gone.jpg"));
}

} // namespace
