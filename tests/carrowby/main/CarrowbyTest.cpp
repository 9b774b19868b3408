#include "carrowby/list/FolderListing.h"
#include "carrowby/main/CarrowbyForm.h"
#include "imaging/io/hub/IO.h"
#include "platform/IniStore.h"
#include "suite/launch/PathList.h"
#include "suite/metadata/ImageRecord.h"
#include "suite/wallpaper/Wallpaper.h"
#include "tests/suite/Fixture.h"
#include "tests/support/Program.h"

#include <QLineEdit>
#include <QScreen>
#include <QSpinBox>
#include <QtTest>

namespace {

class Carrowby : public TSuiteTest
{
protected:
    ~Carrowby() override
    {
        Form.reset();
        TIniStore::FlushAll();
    }

    // Pictures named by one letter each.
    void Write(const QString& letters, QSize size = { 40, 30 }, const QString& folder = "show")
    {
        Folder.MakeFolder(folder);
        for (const QChar letter : letters)
            Folder.WritePicture(folder + '/' + letter + ".png", size);
    }
    void Open()
    {
        CarrowbyIni().WriteString(DefaultSection, u"Folder", Folder.Path("show"));
        Form = std::make_unique<TCarrowbyForm>();
        Options().Auto = false;
        Options().Step = 100;
        Options().Delay = 1;
        Options().LaunchAsMaximized = false;
        QObject::connect(&Show(), &TShow::SlideComesUp,
            [this](const TSlide& slide) { Seen += QFileInfo(slide.Wish.Path).baseName().toStdString(); });
        Form->Start({});
        ASSERT_TRUE(WaitFor([&] { return !Form->Folders().Busy(); }));
    }
    TShow& Show() { return Form->Show(); }
    TCarrowbyOptions& Options() { return Form->Options(); }
    void Run(const char* command) { Form->Commands().Run(command); }

    // What each command brings up, "." where the show stands afterwards without a new picture.
    std::string Play(const std::string& keys)
    {
        const std::map<char, const char*> commands { { '>', "ChangeNextImage" }, { '<', "ChangePreviousImage" },
            { '1', "Skip22" }, { '4', "Skip51" } };
        Seen.clear();
        for (const char key : keys) {
            const size_t before = Seen.size();
            Run(commands.at(key));
            EXPECT_TRUE(WaitFor([&] { return Seen.size() > before || !Show().Running(); }, 10000));
            if (Seen.size() == before)
                Seen += '.';
        }
        return Seen;
    }
    void WaitForPicture(const std::function<bool(const QImage&)>& wanted)
    {
        ASSERT_TRUE(WaitFor([&] { return !Form->Player().Busy() && wanted(Form->Player().Display()); }, 10000));
    }

    std::unique_ptr<TCarrowbyForm> Form;
    std::string Seen;
};

TEST_F(Carrowby, FoldersAreListedSortedAndOnce)
{
    for (const char* name : { "p/c.JPG", "p/a.jpeg", "p/B.TIFF", "p/d.txt", "p/e|f.png", "p/q/d.png" })
        Folder.Write(name);
    QFile old(Folder.Write("p/old.png"));
    ASSERT_TRUE(old.open(QIODevice::Append));
    old.setFileTime(QDateTime::currentDateTime().addSecs(-600), QFile::FileModificationTime);

    const TFolderListing listing =
        ListFolderImages({ Folder.Path("p/q") + ';' + Folder.Path("p"), true, 0, 5 }, std::atomic(false));
    EXPECT_EQ(listing.Pictures.join(' ').remove(Folder.Path()).toStdString(), "/p/a.jpeg /p/B.TIFF /p/c.JPG /p/q/d.png");
    EXPECT_EQ(listing.Unlistable, QStringList(Folder.Path("p/e|f.png")));
}

TEST_F(Carrowby, TheShowGoesItsWayThroughTheList)
{
    struct TCase
    {
        const char* Letters;
        bool NonStop, AllowDirectionChange, Reverse;
        const char *Keys, *Seen;
    };
    for (const TCase& c : std::initializer_list<TCase> {
             { "abc", true, true, false, ">>>><<<>", "abcacbab" },
             { "abc", false, true, false, ">>>>>", "abc.a" },
             { "abc", false, true, false, ">>><<<<", "abcba.c" },
             { "abc", true, true, true, ">>>>", "cbac" },
             { "abc", true, false, false, ">>><>", "abcbc" },
             { "abcde", true, true, false, ">1>", "abd" },
             { "abc", true, false, false, ">>4>", "ab.a" },
             { "a", false, false, false, ">><", "aaa" },
         }) {
        QDir(Folder.Path("show")).removeRecursively();
        Write(c.Letters);
        Open();
        Options().NonStop = c.NonStop;
        Options().AllowDirectionChange = c.AllowDirectionChange;
        Options().ReverseChangeSet = c.Reverse;
        EXPECT_EQ(Play(c.Keys), c.Seen) << c.Keys;
    }
    EXPECT_EQ(Form->windowTitle(), "Torvane Carrowby - (40 x 30) - (1 / 1)");
    EXPECT_EQ(Messages.Texts, QStringList());
}

TEST(PictureList, RandomOrderAvoidsTheShownFileWhereItCan)
{
    TPictureList list;
    list.SetOrder(soRandom);
    list.SetEntries({ "/a", "/a|1|", "/b" });
    for (int i = 0; i < 50; ++i) {
        list.Step(true, "/a");
        EXPECT_EQ(list.Index, 2);
    }
    list.SetEntries({ "/a", "/a" });
    list.Step(true, "/a");
    EXPECT_GE(list.Index, 0);
}

TEST_F(Carrowby, ABrokenFileStopsTheShowAfterThePictureBeforeIt)
{
    Write("ac");
    Folder.Write("show/b.png", "no picture");
    Open();
    Options().Step = 10;
    Options().Delay = 20;
    EXPECT_EQ(Play(">"), "a");
    ASSERT_TRUE(WaitFor([&] { return !Messages.Texts.isEmpty(); }));
    EXPECT_TRUE(Messages.Texts[0].startsWith("Sorry, image is not valid"));
    EXPECT_FALSE(Show().Running());
    EXPECT_EQ(Form->Player().Display().pixelColor(5, 5), Qt::red);
    EXPECT_EQ(Show().SelectedPath(), Folder.Path("show/a.png"));
    EXPECT_EQ(Play(">"), "c");
}

TEST_F(Carrowby, ThePauseBringsTheNextPictureHoweverLongItIs)
{
    Write("abc");
    Open();
    Options().Auto = true;
    Options().ShowPause = 600;
    Options().TimeButton = "Hours";
    EXPECT_EQ(Options().PauseInterval(), 2'160'000'000);
    Play(">");
    QTest::qWait(300);
    EXPECT_EQ(Seen, "a");
    Options().ShowPause = 1;
    Options().TimeButton = "seconds";
    EXPECT_TRUE(WaitFor([&] { return Seen == "ab"; }, 10000));
}

TEST_F(Carrowby, TurningAPictureSkipsNone)
{
    Write("abc");
    Open();
    Play(">");
    Run("RotateCW1");
    WaitForPicture([](const QImage& shown) { return shown.size() == QSize(30, 40); });
    Run("RotateZero");
    WaitForPicture([](const QImage& shown) { return shown.size() == QSize(40, 30); });
    EXPECT_EQ(Play(">"), "b");
}

TEST_F(Carrowby, ALaterListingReplacesTheOneThatRuns)
{
    Write("ab");
    Write("xy", { 8, 8 }, "other");
    Open();
    Form->Folders().SetFolders(Folder.Path());
    CarrowbyIni().WriteString(DefaultSection, u"Folder", Folder.Path("other"));
    Form->OpenAgain({});
    ASSERT_TRUE(WaitFor([&] { return !Form->Folders().Busy(); }));
    EXPECT_EQ(Play(">>>"), "xyx");

    Options().WatchFolderChanges = true;
    Options().AutoStartShowafterFolderChanges = true;
    Write("w", { 8, 8 }, "other");
    EXPECT_TRUE(WaitFor([&] { return Seen == "xyxw"; }, 10000));
}

TEST_F(Carrowby, TheNextRunGoesOnAfterTheLastPictureShown)
{
    Write("abcd");
    Open();
    Options().StartfromLastImage = true;
    Play(">>");
    for (int run = 0; run < 2; ++run) { // the second shows nothing
        Form->SaveSettings();
        Open();
    }
    EXPECT_EQ(Play(">"), "c");
    TIniStore::FlushAll();
    EXPECT_TRUE(Setting("Carrowby.ini").startsWith("\xFF\xFE"));
    EXPECT_TRUE(CarrowbyIni().HasKey(OptionsSection, u"FontColor_Value"));
}

TEST_F(Carrowby, APhotoIsFittedTurnedAndCaptionedWithItsRealSize)
{
    const QString path = Folder.WritePicture("photo.jpg", { 1600, 400 }, Qt::blue);
    {
        const TImageRecord record(path);
        record.Params().EXIF_HasEXIFData = true;
        record.Params().EXIF_Orientation = 6;
        ASSERT_TRUE(record.IO().InjectJpegEXIF(path));
    }
    const TSlide slide = PrepareSlide(
        { path, { { 200, 100 }, { 200, 100 } }, { .ByEXIF = true }, siKeep, mcAverage, "<File Name> <Position>", "1 / 2" },
        std::atomic(false));
    EXPECT_EQ(slide.Size, QSize(400, 1600));
    EXPECT_EQ(slide.Picture.size(), QSize(25, 100));
    EXPECT_GT(slide.DominantColor >> 16, 240);
    EXPECT_EQ(slide.Info, "photo 1 / 2");

    EXPECT_EQ(FitImageToPlayer({ 20, 20 }, { 200, 100 }, siFit), QSize(200, 100));
    EXPECT_EQ(FitImageToPlayer({ 20, 20 }, { 200, 100 }, siFill), QSize(200, 200));
    EXPECT_EQ(FitImageToPlayer({ 20, 100 }, { 200, 100 }, siFit), QSize(20, 100));
    EXPECT_EQ(FitImageToPlayer({ 9000, 1 }, { 200, 100 }, siKeep), QSize(200, 1));
}

TEST_F(Carrowby, TheLineOfInformationStandsAtTheBottomOfAWidePicture)
{
    Write("a", { 4000, 1000 });
    Open();
    Options().SetImageInfo = true;
    Options().ImageInfoMask = "<Full Path>";
    Options().ImageInfoPosition = 1;
    Play(">");
    WaitForPicture([](const QImage& shown) {
        return shown.pixelColor(5, shown.height() - 6) == Qt::black && shown.pixelColor(5, 5) == Qt::red;
    });
}

TEST_F(Carrowby, ViewsReturnToTheWindowAsItWasAndThePictureFollows)
{
    Write("a", { 2000, 2000 });
    Open();
    Options().HideCursorInFullScreenView = true;
    const QRect place = Form->geometry();
    Play(">");
    for (const char* view : { "FullScreenView", "BorderOnlyView" }) {
        Run(view);
        WaitForPicture([&](const QImage& shown) { return shown.height() == std::min(Form->width(), Form->height()); });
        EXPECT_EQ(Form->Player().cursor() == Qt::BlankCursor, Form->isFullScreen());
        Run("NormalView");
        EXPECT_TRUE(WaitFor([&] { return Form->geometry() == place; }, 2000));
        EXPECT_NE(Form->Player().cursor(), Qt::BlankCursor);
    }
}

TEST_F(Carrowby, BareKeysYieldToAField)
{
    Write("ab");
    Open();
    Form->activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(Form.get()));
    auto* pause = Form->findChild<QSpinBox*>("ShowPause");
    pause->setFocus();
    QTest::keyClick(pause, Qt::Key_PageUp);
    EXPECT_EQ(Options().ShowPause, 15);
    EXPECT_FALSE(Show().Running());
    Form->Player().setFocus();
    QTest::keyClick(&Form->Player(), Qt::Key_PageDown);
    EXPECT_TRUE(Show().Running());
    QTest::keyClick(&Form->Player(), Qt::Key_Escape);
    EXPECT_FALSE(Show().Running());
}

TEST_F(Carrowby, TheShowGoesOnFromTheEntryThatWasSearched)
{
    Write("abcde");
    Open();
    Play(">><");
    QTimer::singleShot(0, [&] {
        auto* search = Form->findChild<QLineEdit*>("SearchEdit1");
        QTest::keyClicks(search, "D.PNG");
        QTest::keyClick(search, Qt::Key_Return);
    });
    Run("JumpToSpecificImage1");
    EXPECT_TRUE(WaitFor([&] { return Seen == "abad"; }, 10000));
    EXPECT_EQ(Play("<"), "c");
}

TEST_F(Carrowby, TheDesktopGetsTheShownPicture)
{
    const QSize screen(1920, 1080);
    EXPECT_EQ(SmartWallpaper({ 300, 2000 }, screen), (TWallpaperChoice { wsCentered, false }));
    EXPECT_EQ(SmartWallpaper({ 4000, 3000 }, screen), (TWallpaperChoice { wsCentered, true }));
    EXPECT_EQ(SmartWallpaper({ 100, 100 }, screen), (TWallpaperChoice { wsTiled, false }));
    EXPECT_EQ(SmartWallpaper({ 500, 450 }, screen), std::nullopt);

    Write("a", { 2000, 1000 });
    Write("b");
    Open();
    Options().SetDesktopMode = true;
    Options().SmartButton = true;
    Play(">");
    ASSERT_TRUE(WaitFor([] { return QFile::exists(WallpaperCopy()); }));
    const int width = QGuiApplication::primaryScreen()->size().width();
    EXPECT_EQ(QImage(WallpaperCopy()).size(), QSize(width, width / 2));
}

TEST_F(Carrowby, OtherProgramsGetTheShownPictureAndTheSessionGetsCarrowby)
{
    Install("Editor");
    Write("ab");
    Open();
    Play(">");
    Run("Editor1");
    EXPECT_FALSE(Show().Running());
    EXPECT_EQ(ClaimUnicodePathList(SettingsFile(EditorFilesList)), QStringList(Folder.Path("show/a.png")));

    Options().AutoRunwhenWindowsStarts = true;
    EXPECT_TRUE(Folder.Read("config/autostart/Carrowby.desktop").contains("bin/Carrowby"));
    Options().AutoRunwhenWindowsStarts = false;
    EXPECT_EQ(Folder.Names("config/autostart"), QStringList());
}

using CarrowbyProgram = TProgramTest;

TEST_F(CarrowbyProgram, RunsOnceAndKeepsItsSettings)
{
    Home.MakeFolder("show");
    Home.WritePicture("show/a.png");
    Home.Write(Setting("Carrowby.ini"),
        "[Carrowby]\nFolder=" + Home.Path("show").toUtf8() + "\n[Carrowby Options]\nAutoStartShow_Checked=yes\n");
    QProcess first;
    StartFirst(first, "Carrowby");
    Run("Carrowby");
    End(first);
    EXPECT_TRUE(IEDecodeText(Home.Read(Setting("Carrowby.ini"))).contains("AutoStartShow_Checked=TRUE"));
}

} // namespace
