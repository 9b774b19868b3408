// The roads between the programs.
#include "imaging/io/hub/IO.h"
#include "tests/support/Program.h"
#include "tests/together/Process.h"

namespace {

const QColor Red(220, 20, 20), Blue(20, 20, 220), NotRed(35, 235, 235), RatingSign(0xFFD54A);

class Roads : public TProgramTest
{
protected:
    Roads()
    {
        qputenv("QT_PLUGIN_PATH", qgetenv("PROGRAMS") + "/probe");
        qputenv("QT_QPA_GENERIC_PLUGINS", "probe");
    }

    void TearDown() override
    {
        for (const auto& process : fStarted) {
            process->kill();
            process->waitForFinished();
        }
    }

    void Launch(const QString& program, const QStringList& arguments = {})
    {
        fStarted.push_back(std::make_unique<QProcess>());
        Start(*fStarted.back(), program, arguments);
    }
    TProcess Named(const char* name) const { return { Runtime.path(), name }; }
    bool FindAndSelect(const QString& name)
    {
        return Search.Enter("Edit_Filename", name) && Search.Choose("Find") && Search.Says(name)
            && Search.Choose("SelectAll1");
    }
    int RatingOf(const QString& path) const
    {
        TZidarUdIO io;
        return io.ParamsFromFile(path) ? io.Params().EXIF_XPRating : -2;
    }

    TTestFolder Pictures;
    const QString Folder = Pictures.MakeFolder("two \"words\"");
    const QString RedFile = Pictures.WritePicture("two \"words\"/a red.jpg", { 400, 300 }, Red);
    const QString BlueFile = Pictures.WritePicture("two \"words\"/blüe.jpg", { 400, 300 }, Blue);
    std::vector<std::unique_ptr<QProcess>> fStarted;
    const TProcess Viewer = Named("Viewer"), Editor = Named("Editor"), Carrowby = Named("Carrowby"),
                   Search = Named("Search"), Panoptra = Named("PanoptraViewer"), Kestrane = Named("Kestrane");
};

TEST_F(Roads, EditorSavesWhatViewerHandedOverAndViewerShowsIt)
{
    Launch("Viewer", { RedFile });
    ASSERT_TRUE(Viewer.Shows(Red) && Viewer.Choose("Editor1"));
    ASSERT_TRUE(Editor.Shows(Red) && Editor.Choose("Negative1") && Editor.Shows(NotRed));
    ASSERT_TRUE(Editor.Choose("FileSaveAsItem") && Editor.ChooseFile("a red.jpg", "Save") && Editor.Choose("Yes"));
    ASSERT_TRUE(Viewer.Shows(NotRed));

    ASSERT_TRUE(Viewer.Choose("NextImage1") && Viewer.Shows(Blue) && Viewer.Choose("Editor1"));
    ASSERT_TRUE(Editor.Shows(Blue));
    EXPECT_TRUE(Editor.Choose("FileCloseItem") && Editor.Shows(NotRed)); // it is the same Editor
}

TEST_F(Roads, ViewersFolderGoesToCarrowbyAndSearch)
{
    Launch("Viewer", { Folder });
    ASSERT_TRUE(Viewer.Says("a red.jpg") && Viewer.Choose("Carrowby1"));
    EXPECT_TRUE(Carrowby.Choose("StartShowAction") && Carrowby.Shows(Blue));
    ASSERT_TRUE(Viewer.Choose("FileSearch1"));
    EXPECT_TRUE(FindAndSelect("blüe.jpg"));
}

TEST_F(Roads, ResultsOfSearchGoToTheOthers)
{
    Launch("Search", { Folder });
    ASSERT_TRUE(FindAndSelect("blüe.jpg"));
    EXPECT_TRUE(Search.Choose("Editor1") && Editor.Shows(Blue));
    EXPECT_TRUE(Search.Choose("Carrowby1") && Carrowby.Shows(Blue));
    EXPECT_TRUE(Search.Choose("PanoptraViewer1") && Panoptra.Says(BlueFile));
}

TEST_F(Roads, AListOfFavoritesIsReadByTheOthers)
{
    const QString list = Pictures.Path("list.VFL");
    Launch("Search", { Folder });
    ASSERT_TRUE(FindAndSelect("blüe.jpg") && Search.Choose("SaveFavoritesButton") && Search.ChooseFile(list, "Save"));
    ASSERT_TRUE(WaitFor([&] { return QFile::exists(list); }));

    Launch("PanoptraViewer");
    EXPECT_TRUE(Panoptra.Choose("LoadFavorites1") && Panoptra.ChooseFile(list, "Open") && Panoptra.Says(BlueFile));
    Launch("Viewer", { Pictures.Path() });
    ASSERT_TRUE(Viewer.Choose("Favorites1") && Viewer.Choose("LoadFavorites1") && Viewer.ChooseFile(list, "Open"));
    EXPECT_TRUE(Viewer.Says(BlueFile));
    Launch("Carrowby");
    ASSERT_TRUE(Carrowby.Choose("OK") && Carrowby.Choose("LoadCustomShow1") && Carrowby.ChooseFile(list, "Open"));
    EXPECT_TRUE(Carrowby.Shows(Blue));
}

TEST_F(Roads, ARatingMadeInOneShowsInTheOthers)
{
    const auto hasSign = [this] { return Viewer.Ask({ "shows", RatingSign.name(), "40" }); };
    const auto rates = [&](const TProcess& program) {
        return program.Choose("N4Good1") && WaitFor([&] { return RatingOf(RedFile) == 4; })
            && Viewer.Shows(RatingSign, 40) && Viewer.Choose("Unrated1")
            && WaitFor([&] { return RatingOf(RedFile) <= 0; }) && WaitFor(std::not_fn(hasSign));
    };
    Launch("Viewer", { RedFile });
    ASSERT_TRUE(Viewer.Shows(Red) && Viewer.Choose("ShowRatingColorLabels1"));
    ASSERT_FALSE(hasSign());
    Launch("Editor", { RedFile });
    EXPECT_TRUE(Editor.Shows(Red) && rates(Editor));
    Launch("Search", { Folder });
    EXPECT_TRUE(FindAndSelect("a red.jpg") && rates(Search));
    EXPECT_TRUE(Search.Choose("Carrowby1") && Carrowby.Shows(Red) && rates(Carrowby));
}

TEST_F(Roads, KestraneChangesTheProfileOfAClosedProgramOnly)
{
    Home.Write(Setting("Viewer.ini"), "[Mine]\nValue=1\n");
    Launch("Kestrane");
    ASSERT_TRUE(Kestrane.Enter("ViewerEdit", "Work") && Kestrane.Choose("ViewerSaveButton"));
    ASSERT_TRUE(Kestrane.Enter("ViewerComboBox", "Work"));

    Home.Write(Setting("Viewer.ini"), "");
    Launch("Viewer", { Folder });
    ASSERT_TRUE(Viewer.HasWindow() && Kestrane.Choose("ViewerLoadButton"));
    ASSERT_TRUE(Kestrane.Says("Close Viewer First") && Kestrane.Choose("OK") && Viewer.End());
    EXPECT_NE(Home.Read(Setting("Viewer.ini")), "[Mine]\nValue=1\n");
    ASSERT_TRUE(Kestrane.Choose("ViewerLoadButton"));
    EXPECT_TRUE(WaitFor([&] { return Home.Read(Setting("Viewer.ini")) == "[Mine]\nValue=1\n"; }));
}

TEST_F(Roads, PortableProgramsAndInstalledOnesKeepApart)
{
    const TTestFolder stick;
    for (const QString program : { "Viewer", "Search", "Kestrane" })
        ASSERT_TRUE(QFile::copy(qEnvironmentVariable("PROGRAMS") + '/' + program, stick.Path(program)));
    Home.Write(Setting("Viewer.ini"), "installed");
    Launch("Editor");
    ASSERT_TRUE(Editor.HasWindow());
    Launch(stick.Path("Viewer"), { "/portable" });
    ASSERT_TRUE(Viewer.HasWindow() && Viewer.Choose("FileSearch1") && Search.Choose("Enable Filters"));
    ASSERT_TRUE(Search.End());
    EXPECT_TRUE(stick.Read("Search.ini").replace('\0', "").contains("CheckBox_EnableFilters_Checked=TRUE"));
    fStarted.back()->kill(); // which leaves Portable.txt there
    ASSERT_TRUE(fStarted.back()->waitForFinished());
    stick.Write("Viewer.ini", "travels");

    Launch("Viewer", { RedFile });
    ASSERT_TRUE(Viewer.Shows(Red));
    Launch(stick.Path("Kestrane"));
    ASSERT_TRUE(Kestrane.Choose("ViewerCurrentConfigResetButton") && Kestrane.Choose("Yes"));
    EXPECT_TRUE(WaitFor([&] { return !QFile::exists(stick.Path("Viewer.ini")); }));
    EXPECT_TRUE(Kestrane.End() && Viewer.End() && Editor.End());
    EXPECT_FALSE(stick.Names({}).contains("Portable.txt"));
    EXPECT_TRUE(Home.Read(Setting("Viewer.ini")).startsWith("installed"));
    EXPECT_FALSE(Home.Names(Setting({})).contains("Search.ini"));
    EXPECT_EQ(Home.Names("XDG_DATA_HOME"), QStringList("Torvane Viewer"));
}

TEST_F(Roads, WhatIsOpenedWhileAProgramClosesOpensInTheNext)
{
    Launch("Editor", { RedFile });
    ASSERT_TRUE(Editor.Shows(Red) && Editor.Choose("Negative1") && Editor.Shows(NotRed));
    fStarted.back()->terminate();
    ASSERT_TRUE(Editor.Says("Save changes"));
    fStarted.back()->terminate(); // which gives no answer
    Launch("Editor", { BlueFile });
    QThread::msleep(1000);
    ASSERT_TRUE(Editor.Choose("No"));
    EXPECT_TRUE(Editor.Shows(Blue));
}

// On a busy machine the window manager hears of both dialogs when they are gone.
TEST_F(Roads, AfterAFileWasReplacedTheKeysAreEditorsWhereverTheyWereBefore)
{
    QProcess server;
    QProcess& manager = *fStarted.emplace_back(std::make_unique<QProcess>());
    server.start("Xvfb", { "-displayfd", "1" });
    ASSERT_TRUE(server.waitForReadyRead(60000));
    qputenv("DISPLAY", ':' + server.readLine().trimmed());
    manager.start("openbox", { "--startup", "echo" });
    ASSERT_TRUE(manager.waitForReadyRead(60000));
    const auto hasKeys = [](const QByteArray& title) {
        QProcess looking;
        looking.start("xdotool", { "getwindowfocus", "getwindowname" });
        return looking.waitForFinished() && looking.readAll().startsWith(title);
    };
    Launch("Viewer", { "-platform", "xcb", Folder });
    ASSERT_TRUE(Viewer.Says("a red.jpg") && WaitFor([&] { return hasKeys("two"); }));
    Launch("Editor", { "-platform", "xcb", RedFile });
    ASSERT_TRUE(Editor.Shows(Red) && Editor.Choose("FileSaveAsItem") && Editor.ChooseFile("a red.jpg", "Save"));
    ASSERT_TRUE(Editor.Says("already exists"));
    QThread::msleep(500); // until the question has the keys
    kill(pid_t(manager.processId()), SIGSTOP);
    EXPECT_TRUE(Editor.Choose("Yes") && Editor.Says("Torvane Editor"));
    kill(pid_t(manager.processId()), SIGCONT);
    EXPECT_TRUE(WaitFor([&] { return hasKeys("Torvane Editor"); }));
    TearDown();
    server.terminate();
    server.waitForFinished();
}

} // namespace
