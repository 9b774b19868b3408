#include "carrowby/list/CustomShowLine.h"
#include "carrowby/list/FolderListing.h"
#include "carrowby/main/CarrowbyForm.h"
#include "controls/widgets/EntryList.h"
#include "imaging/io/hub/IO.h"
#include "platform/IniStore.h"
#include "suite/application/ShownControls.h"
#include "suite/launch/CustomShows.h"
#include "suite/launch/PathList.h"
#include "suite/metadata/ImageRecord.h"
#include "suite/wallpaper/Wallpaper.h"
#include "tests/suite/Fixture.h"
#include "tests/support/Program.h"

#include <QColorSpace>
#include <QComboBox>
#include <QLineEdit>
#include <QMenu>
#include <QScreen>
#include <QSpinBox>
#include <QTabWidget>
#include <QToolTip>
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
    void Open(const QStringList& arguments = {})
    {
        CarrowbyIni().WriteString(DefaultSection, u"Folder", Folder.Path("show"));
        Form = std::make_unique<TCarrowbyForm>();
        Options().Auto = false;
        Options().Step = 100;
        Options().Delay = 1;
        Options().LaunchAsMaximized = false;
        QObject::connect(&Show(), &TShow::SlideComesUp,
            [this](const TSlide& slide) { Seen += QFileInfo(slide.Wish.Path).baseName().toStdString(); });
        Form->Start(arguments);
        ASSERT_TRUE(WaitFor([&] { return !Form->Folders().Busy(); }));
    }
    TShow& Show() { return Form->Show(); }
    TCarrowbyOptions& Options() { return Form->Options(); }
    void Run(const char* command) { Form->Commands().Run(command); }

    // What each command brings up, "." where the show stands afterwards without a new picture.
    std::string Play(const std::string& keys)
    {
        const std::map<char, const char*> commands { { '>', "ChangeNextImage" }, { '<', "ChangePreviousImage" },
            { '1', "Skip22" }, { '4', "Skip51" }, { 'H', "BackToStart1" } };
        Seen.clear();
        for (const char key : keys) {
            const size_t before = Seen.size();
            Run(commands.at(key));
            EXPECT_TRUE(WaitFor([&] { return Seen.size() > before || !Show().Running(); }));
            if (Seen.size() == before)
                Seen += '.';
        }
        return Seen;
    }
    void WaitForPicture(const std::function<bool(const QImage&)>& wanted)
    {
        ASSERT_TRUE(WaitFor([&] { return !Form->Player().Busy() && wanted(Form->Player().Display()); }));
    }

    void WaitToSee(const char* seen)
    {
        ASSERT_TRUE(WaitFor([&] { return Seen == seen; })) << Seen;
    }
    QString Entry(char letter, const QString& fields = {}) const
    {
        return Folder.Path("show/") + letter + ".png" + fields;
    }
    TEntryList& List(const char* name) { return *Form->findChild<TEntryList*>(name); }

    std::unique_ptr<TCarrowbyForm> Form;
    std::string Seen;
};

TEST_F(Carrowby, TheFirstRunIsOneAlsoAfterAnotherProgramHasNamedAFolder)
{
    CarrowbyIni().WriteString(DefaultSection, u"Folder", Folder.Path());
    ASSERT_TRUE(CarrowbyIni().Flush());
    EXPECT_TRUE(TCarrowbyOptions().ClearOldImage);
}

TEST_F(Carrowby, TheOpenMenuStaysOnTheScreenWhenALongNameComesUp)
{
    Write("ab");
    Folder.WritePicture("show/" + QString(240, u'z') + ".png", { 40, 30 });
    Open();
    QMenu& menu = Form->Commands().Menu("PopupMenu1");
    const QRect screen = Form->screen()->geometry();
    menu.popup(screen.topRight());
    const int before = menu.width();
    Play(">>");
    EXPECT_GT(menu.width(), before);
    EXPECT_LE(menu.geometry().right(), screen.right());
}

TEST_F(Carrowby, FoldersAreListedSortedAndOnce)
{
    for (const char* name : { "p/c.JPG", "p/a.jpeg", "p/B.TIFF", "p/d.txt", "p/e|f.png", "p/q/d.png" })
        Folder.Write(name);
    Folder.Write("p/IM0001", QByteArray(128, 0) + "DICM"); // as clinics name them
    Folder.Write("p/README", QByteArray(200, 'x'));
    QFile old(Folder.Write("p/old.png"));
    ASSERT_TRUE(old.open(QIODevice::Append));
    old.setFileTime(QDateTime::currentDateTime().addSecs(-600), QFile::FileModificationTime);

    const TFolderListing listing =
        ListFolderImages({ Folder.Path("p/q") + ';' + Folder.Path("p"), true, 0, 5 }, std::atomic(false));
    EXPECT_EQ(listing.Pictures.join(' ').remove(Folder.Path()).toStdString(),
        "/p/a.jpeg /p/B.TIFF /p/c.JPG /p/IM0001 /p/q/d.png");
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
             { "abcde", true, true, false, ">1>", "acd" },
             { "abcdefg", true, true, false, "1<>4>", "babde" },
             { "abc", true, true, false, "<<>", "cbc" },
             { "abc", false, true, false, "<>", "c." },
             { "abc", true, true, false, ">>H<H>", "ab.c.a" },
             { "abc", true, true, false, ">>H>", "ab.a" },
             { "abc", true, false, false, "<>", "ca" },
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

TEST_F(Carrowby, StepsInQuickSuccessionAllCount)
{
    Write("abcdefg");
    Open();
    Play(">");
    for (const char* step : { "ChangeNextImage", "ChangeNextImage", "Skip22", "ChangePreviousImage" })
        Run(step);
    EXPECT_TRUE(WaitFor([&] { return Seen.back() == 'd'; })) << Seen;
    EXPECT_EQ(Play(">"), "e");
}

TEST(PictureList, RandomOrderAvoidsTheShownFileWhereItCan)
{
    TPictureList list;
    list.SetOrder(soRandom);
    list.SetEntries({ "/a", "/a|1|", "/b" });
    for (int i = 0; i < 50; ++i)
        EXPECT_EQ(list.Next(true, 0, "/a").Index, 2);
    list.SetEntries({ "/a", "/a" });
    EXPECT_GE(list.Next(true, 0, "/a").Index, 0);
}

TEST(PictureList, AnotherOrderGoesOnFromTheSamePicture)
{
    TPictureList list;
    list.SetEntries({ "a", "b", "c", "d", "e" });
    list.Index = 1;
    list.SetOrder(soReverse);
    EXPECT_EQ(list.Entry(list.Next(true, 0, {}).Index), "a");
    list.SetOrder(soShuffle);
    EXPECT_EQ(list.Entry(list.Index), "b");
    EXPECT_EQ(list.Index, 3);
    list.SetOrder(soTurn);
    EXPECT_EQ(list.Entry(list.Next(true, 0, {}).Index), "c");
}

TEST_F(Carrowby, AShowBringsEachPictureOnceWhileOthersComeAndGo)
{
    Write("abcdefghijkl");
    Open();
    const QStringList all = Show().List().Entries();
    for (TRadioOption* order : { &Options().TurnChangeSet, &Options().ShuffleChangeSet }) {
        *order = true;
        Show().GoOnWith(all.first(10));
        Show().BackToStart();
        std::string seen = Play(">>>>>>");
        QStringList entries = all;
        for (const char gone : seen.substr(4))
            entries.removeOne(Entry(gone));
        Show().GoOnWith(entries);
        seen += Play(">>>>>>");
        std::ranges::sort(seen);
        EXPECT_EQ(seen, "abcdefghijkl");
    }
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

TEST_F(Carrowby, WhoGoesOnWhileABrokenFileIsStillReadGetsTheNextPicture)
{
    Write("ac");
    Folder.Write("show/b.png", "no picture");
    Open();
    Play(">");
    for (int i = 0; i < 2; ++i)
        Run("ChangeNextImage");
    EXPECT_TRUE(WaitFor([&] { return Seen.starts_with("ac"); })) << Seen;
}

TEST_F(Carrowby, ADeletedPictureIsMissedWhenItsTurnComes)
{
    Write("abc");
    Open();
    EXPECT_EQ(Play(">"), "a");
    WaitForPicture([](const QImage& shown) { return shown.pixelColor(5, 5) == Qt::red; });
    QTest::qWait(300); // the next one is ready
    QFile::remove(Entry('b'));
    QTest::qWait(800);
    EXPECT_TRUE(Messages.Texts.isEmpty());
    EXPECT_TRUE(Show().Running());
    EXPECT_EQ(Play(">"), ".");
    EXPECT_EQ(Messages.Texts.size(), 1);
    EXPECT_EQ(Play(">"), "c");
}

TEST_F(Carrowby, PicturesOfAListThatAreGoneAreToldTogetherAndThenPassed)
{
    Write("abc");
    WriteUnicodePathList(SettingsFile(CustomShowList), { Entry('x'), Entry('a'), Entry('y'), Entry('z'), Entry('b') });
    Open();
    ASSERT_TRUE(WaitFor([&] { return !Messages.Texts.isEmpty(); }));
    for (const char gone : { 'x', 'y', 'z' })
        EXPECT_TRUE(Messages.Texts[0].contains(Entry(gone))) << gone;
    EXPECT_EQ(Play(">>>"), "aba");
    EXPECT_EQ(Messages.Texts.size(), 1);
    for (const Qt::Key key : { Qt::Key_Space, Qt::Key_Return, Qt::Key_F5 }) {
        Show().Stop();
        QTest::keyClick(&Form->Player(), key);
        EXPECT_TRUE(Show().Running()) << key;
    }
}

TEST_F(Carrowby, ThePauseBringsTheNextPictureHoweverLongItIs)
{
    Write("abc");
    Open();
    Options().Auto = true;
    Options().ShowPause = 600;
    Options().TimeButton = "Hours";
    EXPECT_EQ(Show().Settings().PauseInterval(), 2'160'000'000);
    Play(">");
    QTest::qWait(300);
    EXPECT_EQ(Seen, "a");
    Options().ShowPause = 1;
    Options().TimeButton = "seconds";
    EXPECT_TRUE(WaitFor([&] { return Seen == "ab"; }));

    Form->Commands().Menu("PopupMenu1").popup({});
    QTest::qWait(1500);
    EXPECT_EQ(Seen, "ab"); // the menu is about what is on the screen
    QFile::remove(Entry('c'));
    QTest::qWait(1500);
    EXPECT_TRUE(Messages.Texts.isEmpty());
    EXPECT_TRUE(Show().Running());
    Form->Commands().Menu("PopupMenu1").close();
    EXPECT_TRUE(WaitFor([&] { return Messages.Texts.size() == 1; }));
    EXPECT_FALSE(Show().Running());
}

TEST_F(Carrowby, TurnsAddUpAndSkipNoPicture)
{
    Write("abc");
    Open();
    Play(">");
    Run("RotateCW1");
    WaitForPicture([](const QImage& shown) { return shown.size() == QSize(30, 40); });
    Run("RotateCW1");
    Run("RotateCW1"); // while the one before is still made
    Run("RotateCW1");
    WaitForPicture([](const QImage& shown) { return shown.size() == QSize(40, 30); });
    EXPECT_EQ(Show().Shown().Wish.Turn, Show().UsualTurn());
    Run("RotateCCW1");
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
    EXPECT_TRUE(WaitFor([&] { return Show().List().Count() == 3; }));
    EXPECT_EQ(Seen, "xyx"); // which stays its time
    EXPECT_EQ(Play(">>"), "yw");

    Write("x", { 9, 9 }, "other"); // as a rating does
    Folder.Write("other/notes.txt");
    QTest::qWait(600);
    EXPECT_TRUE(Show().Running());
    EXPECT_EQ(Play(">"), "x");
}

TEST_F(Carrowby, WhoBeginsToWatchAFolderGetsWhatHasComeSinceItWasListed)
{
    Write("ab");
    Open();
    Write("c");
    Options().WatchFolderChanges = true;
    EXPECT_TRUE(WaitFor([&] { return Show().List().Count() == 3; }));
}

TEST_F(Carrowby, TheNextRunGoesOnAfterTheLastPictureShown)
{
    Write("bcde");
    Open();
    Options().StartfromLastImage = true;
    Play(">>");
    for (int run = 0; run < 2; ++run) { // the second shows nothing
        Form->SaveSettings();
        Write("a");
        Open();
    }
    EXPECT_EQ(Play(">"), "d");
    Form->SaveSettings();
    QFile::remove(Entry('d'));
    Open();
    EXPECT_EQ(Play(">"), "e");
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
        record.Params().SetOrientation(6);
        ASSERT_TRUE(record.IO().InjectJpegEXIF(path));
    }
    const TSlide slide = PrepareSlide({ path, { { 200, 100 }, { 200, 100 } }, { .Upright = true }, siKeep, mcAverage,
                                          "<File Name> <Position>", "1 / 2" },
        std::atomic(false));
    EXPECT_EQ(slide.Size, QSize(400, 1600));
    EXPECT_EQ(slide.Picture.size(), QSize(25, 100));
    EXPECT_GT(slide.DominantColor >> 16, 240);
    EXPECT_EQ(slide.Info, "photo 1 / 2");
    const TTurn further { .Upright = true, .Landscape = rbRotateCW, .Quarters = 1 }; // it stands upright, as a portrait
    EXPECT_EQ(PrepareSlide({ path, { { 200, 100 }, { 200, 100 } }, further }, std::atomic(false)).Picture.size(),
        QSize(200, 50));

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

TEST_F(Carrowby, TheLineOfInformationStaysOnAScreenThatIsFilled)
{
    Write("a", { 20, 40 });
    Open();
    Options().AutoFillSmallImage = true;
    Options().SetImageInfo = true;
    Options().ImageInfoMask = "<Full Path>";
    Run("FullScreenView");
    Play(">");
    WaitForPicture([&](const QImage& shown) { return shown.height() == 2 * Form->width(); });
    const QImage screen = Form->Player().grab().toImage();
    EXPECT_EQ(screen.pixelColor(2, 2), Qt::red);
    EXPECT_EQ(screen.pixelColor(5, 5), Qt::black);
    Run("NormalView");
    EXPECT_TRUE(Form->Player().rect().contains(Form->Player().DisplayRect()));
}

TEST_F(Carrowby, TheDesktopIsFreeWhileTheWindowIsMinimised)
{
    const auto covered = [] {
        return std::ranges::any_of(QApplication::topLevelWidgets(),
            [](const QWidget* window) { return window->objectName() == "CarrowbyDesktop" && window->isVisible(); });
    };
    Write("a");
    Open();
    Options().HideDesktopInFullScreenView = true;
    Run("FullScreenView");
    EXPECT_TRUE(covered());
    Run("Minimize1");
    EXPECT_TRUE(WaitFor(std::not_fn(covered)));
    Form->showFullScreen();
    EXPECT_TRUE(WaitFor(covered));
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
        EXPECT_TRUE(WaitFor([&] { return Form->geometry() == place; }));
        EXPECT_NE(Form->Player().cursor(), Qt::BlankCursor);
    }
}

TEST_F(Carrowby, BareKeysYieldToAField)
{
    Write("ab");
    Open();
    Form->activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(Form.get()));
    ASSERT_TRUE(WaitFor([&] { return Form->Commands()["ChangeNextImage"].isEnabled(); }));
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
    EXPECT_TRUE(WaitFor([&] { return Seen == "abad"; }));
    EXPECT_EQ(Play("<"), "c");

    Options().WatchFolderChanges = true;
    Options().AutoStartShowafterFolderChanges = true;
    QTimer::singleShot(0, [&] { Write("f"); });
    Run("JumpToSpecificImage1"); // until the new list closes it
    EXPECT_TRUE(Show().Running());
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

TEST_F(Carrowby, TheDesktopsCopyKeepsColorsAndShowsNothingHidden)
{
    QImage picture(40, 30, QImage::Format_ARGB32);
    picture.fill(QColor(100, 200, 60)); // in sRGB there is less red in it
    picture.setColorSpace(QColorSpace::AdobeRgb);
    picture.setPixelColor(0, 0, QColor(255, 0, 255, 0));
    ASSERT_TRUE(picture.save(Folder.Path("a.png")));
    const TSlideWish wish { .Path = Folder.Path("a.png"), .Target = { { 40, 30 }, { 40, 30 } }, .IsForDesktop = true };
    const QImage copy = PrepareSlide(wish, false).Picture;
    EXPECT_EQ(copy.pixelColor(0, 0), QColor(Qt::white));
    EXPECT_LT(copy.pixelColor(20, 20).red(), 45);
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

TEST(CustomShowLine, OnlyAWholeLineHasSettings)
{
    EXPECT_EQ(CustomShowLine("/a", CustomShowSettings("/a|$B0|8|30|5|minutes|clCyan|2|#123456|").value()),
        "/a|176|8|30|5|Minutes|clAqua|2|$00563412|");
    for (const char* line : { "/a", "/a|", "/a|1|8|30|5|Seconds|clRed|2|clRed", "/a|x|8|30|5|Seconds|clRed|2|clRed|",
             "/a|1|8|30|5|Seconds|clRouge|2|clRed|" })
        EXPECT_FALSE(CustomShowSettings(line)) << line;
}

TEST_F(Carrowby, AListFileIsShownWithTheSettingsOfItsLines)
{
    Write("abc");
    const QStringList entries { Entry('c'), Entry('a', "|175|90|2|7|Hours|clNavy|3|clRed|"), Entry('b', "|junk|") };
    WriteUnicodePathList(Folder.Path("list.VFL"), entries);
    CarrowbyIni().WriteBoolean(OptionsSection, u"ManualStyle_Checked", true);
    CarrowbyIni().WriteInteger(OptionsSection, u"Style_Value", 12);
    Open({ "/multi", Folder.Path("list.VFL") });
    WaitToSee("c");
    WaitForPicture([](const QImage& shown) { return shown.pixelColor(5, 5) == Qt::red; });
    EXPECT_FALSE(Show().Running());
    EXPECT_EQ(ReadListFile(SettingsFile(CustomShowList)), entries);

    EXPECT_EQ(Play(">"), "a");
    EXPECT_EQ(Form->Player().Style(), 175);
    EXPECT_EQ(Form->Player().FrameWidth(), 3);
    EXPECT_EQ(Show().Settings().PauseInterval(), 7 * 3'600'000);
    Options().ManualStyle = true;
    EXPECT_EQ(Form->Player().Style(), 12);
    EXPECT_EQ(Show().Settings(), Options().ShowSettings());
    Options().CustomStyle = true;
    EXPECT_EQ(Play(">"), "b");
    EXPECT_EQ(Form->Player().Style(), 12);
    EXPECT_EQ(Form->Player().FrameWidth(), 0);
    EXPECT_EQ(Show().Settings(), Options().ShowSettings());
    EXPECT_EQ(Options().ShowPause, Options().ShowPause.Default);
    EXPECT_FALSE(Form->Commands()["MarkImage1"].isEnabled());
    EXPECT_EQ(Messages.Texts, QStringList());
}

TEST_F(Carrowby, AStoredShowWithoutTransitionsKeepsTheOtherSettingsOfItsLines)
{
    Write("a");
    WriteUnicodePathList(SettingsFile(CustomShowList), { Entry('a', "|175|90|2|7|Hours|clNavy|3|clRed|") });
    CarrowbyIni().WriteBoolean(OptionsSection, u"SetTransitionMode_Checked", false);
    CarrowbyIni().WriteBoolean(OptionsSection, u"CustomStyle_Checked", true);
    Open();
    WaitToSee("a");
    EXPECT_EQ(Form->Player().Style(), 0);
    EXPECT_EQ(Show().Settings().PauseInterval(), 7 * 3'600'000);
}

TEST_F(Carrowby, MarkedPicturesBecomeAShowUntilTheLastIsDeleted)
{
    Write("abc");
    Open();
    for (const char* keys : { ">>", ">" }) {
        Play(keys);
        Run("MarkImage1");
        EXPECT_TRUE(Form->HasUnsavedWork());
    }
    Run("StopShow");
    Seen.clear();
    Run("CreateCustomButton1");
    WaitToSee("b");
    EXPECT_EQ(Play(">>"), "cb");

    TEntryList& list = List("CustomShowListBox1");
    Run("StopShow");
    Run("ClearCustomShow1");
    EXPECT_EQ(Messages.Texts, QStringList("Clear the custom show?\nImages in the list: 2"));
    EXPECT_EQ(list.Count(), 2);
    list.Choose(0);
    QTest::keyClick(&list, Qt::Key_Delete);
    EXPECT_EQ(ListEntryPath(ReadListFile(SettingsFile(CustomShowList)).join('\n')), Entry('c'));
    QTest::keyClick(&list, Qt::Key_Delete);
    EXPECT_FALSE(QFile::exists(SettingsFile(CustomShowList)));
    ASSERT_TRUE(WaitFor([&] { return Show().List().Count() == 3; }));
    EXPECT_EQ(Play(">"), "a");
}

TEST_F(Carrowby, ARunningProgramTakesListsAndFoldersThatAreHandedOver)
{
    Write("abc");
    Open();
    Options().Auto = true;
    WriteUnicodePathList(SettingsFile(CustomShowList), { Entry('c'), Entry('b') });
    Form->OpenAgain({});
    WaitToSee("c");
    EXPECT_TRUE(Show().Running());
    Play(">");
    Form->OpenAgain({});
    EXPECT_TRUE(Show().Running());

    QFile::remove(SettingsFile(CustomShowList));
    Form->OpenAgain({});
    EXPECT_TRUE(WaitFor([&] { return Show().List().Count() == 3; }));
    EXPECT_TRUE(Form->Player().Display().isNull());
    EXPECT_EQ(Form->windowTitle(), "Torvane Carrowby");
    const auto& pages = *Form->findChild<QTabWidget*>("PageControl1");
    EXPECT_EQ(pages.tabText(pages.currentIndex()), "Browse *");
}

TEST_F(Carrowby, TheShowFollowsRenamedFiles)
{
    for (int i = 0; i < 4; ++i)
        Write(QChar(u'a' + i), { 40 + i, 30 });
    Open();
    Play(">>");
    const auto rename = [&](char from, char to) {
        QDir().rename(Entry(from), Entry(to));
        MovedFiles().Tell({ { Entry(from), Entry(to) } });
    };
    rename('b', 'x');
    EXPECT_EQ(Show().SelectedPath(), Entry('x'));
    QFile::remove(Entry('c'));
    rename('d', 'c');
    EXPECT_EQ(Play("><>"), "cxc");
    EXPECT_EQ(Show().Shown().Wish.Position, "3 / 3");
    QFile::remove(Entry('c'));
    rename('a', 'c');
    EXPECT_EQ(Show().SelectedPath(), "");
    EXPECT_EQ(Play(">"), "c");

    WriteUnicodePathList(SettingsFile(CustomShowList), { Entry('c', "|1|2|3|4|Hours|clRed|5|clRed|"), Entry('x') });
    Form->OpenAgain({});
    WaitToSee("cc");
    rename('c', 'y');
    EXPECT_EQ(Show().ShownImage(), Entry('y'));
    EXPECT_EQ(ReadListFile(SettingsFile(CustomShowList)).join('\n'),
        Entry('y', "|1|2|3|4|Hours|clRed|5|clRed|\n") + Entry('x'));
}

TEST_F(Carrowby, AKeptShowFollowsItsPicturesWhileAnotherIsShown)
{
    Write("abc");
    const QString settings = "|1|2|3|4|Hours|clRed|5|clRed|";
    HandOverCustomShow({ Entry('b') });
    HandOverCustomShow({ Entry('b', settings), Entry('a') });
    HandOverFoundImages({ Entry('c') });
    const auto exchange = [&](char one, char other) {
        for (const auto& [from, to] : { std::pair(one, 'x'), { other, one }, { 'x', other } }) {
            QDir().rename(Entry(from), Entry(to));
            MovedFiles().Tell({ { Entry(from), Entry(to) } });
        }
    };
    Open();
    exchange('a', 'b');
    EXPECT_EQ(ReadPathList(SettingsFile(KeptCustomShowList)),
        (QStringList { Entry('a', settings), Entry('b'), QString(), Entry('a') }));
    EXPECT_EQ(ReadPathList(SettingsFile(CustomShowList)), QStringList(Entry('c')));
}

TEST_F(Carrowby, AShowStaysWholeWhenItsPicturesWereMovedBeforeItWasRead)
{
    Write("bc");
    const QStringList show { Entry('b'), Entry('c') };
    HandOverCustomShow(show);
    Open();
    MovedFiles().Tell({ { Entry('x'), Entry('b') }, { Entry('y'), Entry('c') } });
    EXPECT_EQ(Show().List().Entries(), show);
    EXPECT_EQ(List("CustomShowListBox1").Entries(), show);
    EXPECT_EQ(ReadPathList(SettingsFile(CustomShowList)), show);
}

TEST_F(Carrowby, TheShowGoesOnInItsFolderUnderAnotherName)
{
    Write("abc");
    Open();
    for (const bool isWatched : { false, true }) {
        Options().WatchFolderChanges = isWatched;
        EXPECT_EQ(Play(">"), isWatched ? "b" : "a");
        const QString now = Folder.Path(isWatched ? "twice" : "once");
        ASSERT_TRUE(QDir().rename(Form->Folders().FolderPaths()[0], now));
        EXPECT_TRUE(WaitFor([&] { return Form->Folders().FolderPaths() == QStringList(now + '/'); }));
        EXPECT_TRUE(WaitFor([&] { return !Form->Folders().Busy() && Show().List().Count() == 3; }));
        EXPECT_TRUE(WaitFor([&] { return Show().SelectedPath().section('/', 0, -2) == now; }));
        EXPECT_EQ(CarrowbyIni().ReadString(DefaultSection, u"Folder"), now);
    }
}

TEST_F(Carrowby, TheShowGoesOnWhenAPictureGetsAnotherNameInAFolderTypedWithASlash)
{
    Write("abc");
    Open();
    CarrowbyIni().WriteString(DefaultSection, u"Folder", Folder.Path("show/"));
    Form->Folders().PollFolderKey();
    ASSERT_TRUE(WaitFor([&] { return !Form->Folders().Busy() && Show().List().Count() == 3; }));
    EXPECT_EQ(Play(">"), "a");
    QDir().rename(Entry('b'), Entry('x'));
    MovedFiles().Tell({ { Entry('b'), Entry('x') } });
    EXPECT_EQ(Form->Folders().Folders(), Folder.Path("show/")); // another one would be listed anew
    EXPECT_EQ(Play(">"), "x");
}

TEST_F(Carrowby, CommandsActOnTheShownPictureWhateverAnotherProgramCallsIt)
{
    Write("a", { 40, 30 });
    Write("b", { 50, 30 });
    Open();
    Play(">");
    QDir().rename(Entry('a'), Entry('x'));
    QDir().rename(Entry('b'), Entry('a'));
    EXPECT_EQ(Show().SelectedPaths(), QStringList(Entry('x')));
    EXPECT_TRUE(WaitFor([&] { return Show().ShownImage() == Entry('x'); }));

    Write("x", { 60, 30 });
    EXPECT_EQ(Show().SelectedPaths(), QStringList());
    EXPECT_TRUE(WaitFor([&] { return Show().Shown().Size.width() == 60; }));
    EXPECT_EQ(Show().SelectedPaths(), QStringList(Entry('x')));
}

TEST_F(Carrowby, QuickClicksAllCountAndADoubleClickStartsTheShowOnce)
{
    Write("abc");
    Open();
    const auto clickTwice = [this] {
        QTest::mouseClick(&Form->Player(), Qt::LeftButton);
        QTest::mouseDClick(&Form->Player(), Qt::LeftButton); // only the second press
    };
    clickTwice();
    WaitToSee("a");
    clickTwice();
    WaitToSee("abc");
}

TEST_F(Carrowby, CommandsActOnThePictureThatIsStillSeenWhileTheNextComesUp)
{
    Write("ab");
    Open();
    Options().ClearOldImage = false;
    Play(">");
    Options().Delay = 20;
    Options().Step = 1;
    Options().ShowPause = 1;
    Options().Auto = true;
    ASSERT_TRUE(WaitFor([&] { return Show().ShownImage() == Entry('b'); }));
    EXPECT_EQ(Show().SelectedPaths(), QStringList(Entry('a')));
    ASSERT_TRUE(WaitFor([&] { return !Form->Player().Busy(); }));
    EXPECT_EQ(Show().SelectedPaths(), QStringList(Entry('b')));

    ASSERT_TRUE(WaitFor([&] { return Show().ShownImage() == Entry('a'); }));
    EXPECT_EQ(Show().SelectedPaths(), QStringList(Entry('b')));
    Form->Commands().Menu("PopupMenu1").popup({}); // it names the one that comes up
    EXPECT_EQ(Show().SelectedPaths(), QStringList(Entry('a')));
}

TEST_F(Carrowby, AHandedOverListReplacesMarkedPicturesOnlyWhenAllowed)
{
    Write("abc");
    Open();
    Play(">");
    Run("MarkImage1");
    WriteUnicodePathList(SettingsFile(CustomShowList), { Entry('c') });
    EXPECT_FALSE(Form->close());
    Form->OpenAgain({});
    EXPECT_EQ(List("CustomShowListBox1").Count(), 1);
    Messages.Answer = "Replace";
    Form->OpenAgain({});
    EXPECT_EQ(Messages.Texts.size(), 3);
    WaitToSee("ac");
    EXPECT_EQ(List("CustomShowListBox1").Entries(), QStringList(Entry('c')));
    EXPECT_TRUE(Form->close());
    EXPECT_EQ(Messages.Texts.size(), 3);
}

TEST_F(Carrowby, AShowWithSettingsOfItsOwnOutlastsWhateverIsShownInstead)
{
    Write("abc");
    const QStringList own { Entry('b', "|1|2|3|4|Hours|clRed|5|clRed|"), Entry('a') };
    const auto kept = [&] { return List("CustomShowListBox1").Entries(); };
    WriteUnicodePathList(SettingsFile(CustomShowList), own);
    Open();
    Form->Folders().SetFolders(Form->Folders().Folders());
    EXPECT_FALSE(QFile::exists(SettingsFile(CustomShowList)));
    ASSERT_TRUE(Form->close());

    Open();
    EXPECT_EQ(Show().Source(), ssFolders);
    EXPECT_EQ(kept(), own);
    HandOverFoundImages({ Entry('c') });
    Form->OpenAgain({});
    EXPECT_EQ(
        Messages.Texts, QStringList("Another list is to be shown. Replace your custom show?\nImages in the list: 2"));
    EXPECT_EQ(kept(), own);
    ASSERT_TRUE(Form->close());

    Open();
    EXPECT_EQ(Show().Source(), ssFolders);
    EXPECT_EQ(kept(), own);
    Run("CreateCustomButton1");
    ASSERT_TRUE(Form->close());
    Open();
    EXPECT_EQ(Show().Source(), ssCustomShow);
    HandOverFoundImages({ Entry('c') });
    Form->OpenAgain({});
    ASSERT_TRUE(Form->close());
    Open();
    EXPECT_EQ(Show().Source(), ssCustomShow);
    EXPECT_EQ(kept(), own);
    ASSERT_TRUE(Form->close());

    const QStringList further { Entry('c', "|1|2|3|4|Hours|clRed|5|clRed|") };
    HandOverCustomShow(further);
    HandOverFoundImages({ Entry('c') });
    Open(); // with what was handed over
    EXPECT_EQ(kept(), QStringList(Entry('c')));
    Messages.Answer = "Clear";
    Run("ClearCustomShow1");
    ASSERT_TRUE(Form->close());
    Open();
    EXPECT_EQ(kept(), further + own);
    Run("ClearCustomShow1");
    ASSERT_TRUE(Form->close());
    Open();
    EXPECT_EQ(kept(), QStringList());
}

TEST_F(Carrowby, EnterBringsTheFolderBackWithItsTransitions)
{
    Write("ab");
    WriteUnicodePathList(Folder.Path("own.vfl"), { Entry('b', "|1|2|3|4|Hours|clRed|5|clRed|") });
    Open({ Folder.Path("own.vfl") });
    EXPECT_TRUE(Options().CustomStyle);
    ASSERT_TRUE(Form->close());

    Open();
    EXPECT_TRUE(Options().CustomStyle);
    auto* folder = Form->findChild<QComboBox*>("Edit_CurrentFolders")->lineEdit();
    Run("StartShowAction");
    QTest::keyClick(folder, Qt::Key_Return);
    EXPECT_EQ(Show().Source(), ssCustomShow);
    Run("StopShow");
    QTest::keyClick(folder, Qt::Key_Return);
    EXPECT_EQ(Show().Source(), ssFolders);
    EXPECT_TRUE(Options().RandomStyle);
    Run("CreateCustomButton1");
    EXPECT_TRUE(Options().CustomStyle);
}

TEST_F(Carrowby, EveryShowOfTheUsersIsKeptOnceAndWhatASearchHandsOverIsNot)
{
    Write("abc");
    const QStringList plain { Entry('b'), Entry('a') }, longer = plain + QStringList(Entry('c')), other { Entry('c') };
    const auto kept = [] {
        return QFile::exists(SettingsFile(KeptCustomShowList)) ? ReadListFile(SettingsFile(KeptCustomShowList))
                                                               : QStringList();
    };
    WriteUnicodePathList(Folder.Path("list.vfl"), other);
    for (int day = 0; day < 3; ++day) {
        HandOverCustomShow(plain);
        PutCustomShowAside();
        HandOverFoundImages({ Entry('a') });
        Open({ Folder.Path("list.vfl") });
        ASSERT_TRUE(Form->close());
    }
    EXPECT_EQ(kept(), plain);
    HandOverCustomShow(longer);
    PutCustomShowAside();
    EXPECT_EQ(kept(), longer + other);
    Open();
    EXPECT_EQ(List("CustomShowListBox1").Entries(), longer + other);
    HandOverCustomShow(plain);
    Form->OpenAgain({});
    Form->OpenAgain({ Folder.Path("list.vfl") }); // in place of the show that runs
    EXPECT_EQ(kept(), plain + longer);
    PutCustomShowAside();
    ASSERT_TRUE(Form->close());
    Open();
    Form->OpenAgain({ Folder.Path("list.vfl") }); // and of those that wait
    EXPECT_EQ(kept(), plain + longer);
}

TEST_F(Carrowby, AFurtherInstanceHasFoldersOfItsOwn)
{
    Write("abc");
    const QString other = Folder.MakeFolder("other");
    Open({ "/multi" });
    const QString folders = Form->Folders().Folders();
    Form->Folders().SetFolders(other);
    EXPECT_EQ(CarrowbyIni().ReadString(u"Carrowby", u"Folder"), folders);
    Form->Folders().PollFolderKey();
    EXPECT_EQ(Form->Folders().Folders(), other);
}

TEST_F(Carrowby, ALateClearLeavesAListThatHasArrivedMeanwhile)
{
    Write("abc");
    WriteUnicodePathList(SettingsFile(CustomShowList), { Entry('a'), Entry('b') });
    Open();
    WriteUnicodePathList(SettingsFile(CustomShowList), { Entry('c') }); // whose start waits for the answer
    Messages.Answer = "Clear";
    Run("ClearCustomShow1");
    Form->OpenAgain({});
    EXPECT_EQ(List("CustomShowListBox1").Entries(), QStringList(Entry('c')));
}

TEST_F(Carrowby, AShowThatFollowsItsFolderPassesDeletedPicturesInSilence)
{
    Write("abc");
    Open();
    Options().WatchFolderChanges = true;
    Play(">");
    QFile::remove(Entry('b'));
    EXPECT_NE(Play(">"), "b"); // "c", unless the folder has been listed anew by now
    EXPECT_EQ(Messages.Texts, QStringList());
}

TEST_F(Carrowby, TheEditorGivesAnEntrySettingsAndAppliesTheList)
{
    Write("ab");
    WriteUnicodePathList(SettingsFile(CustomShowList), { Entry('b'), Entry('a'), Entry('b') });
    Open();
    QTimer::singleShot(0, [&] {
        const auto* editor = Form->findChild<QDialog*>("CustomShowEditor");
        const auto run = [editor](const char* name) {
            QCoreApplication::processEvents();
            for (const QWidget* holder : editor->findChildren<QWidget*>())
                for (QAction* action : holder->actions())
                    if (action->objectName() == name)
                        return action->trigger();
        };
        run("RemoveDuplicates1");
        List("CustomShowEditorListBox1").Choose(1);
        auto* style = editor->findChild<QSpinBox*>("StyleEditor");
        PrepareControl(*style->parentWidget());
        style->setFocus();
        style->setValue(176);
        QTest::keyClick(style, Qt::Key_Return);
        run("ApplyButton1");
    });
    Run("ListEditor1");
    EXPECT_EQ(ReadListFile(SettingsFile(CustomShowList)),
        (QStringList { Entry('a'), Entry('b', "|176|8|30|5|Seconds|clDefault|0|clDefault|") }));
    EXPECT_TRUE(Options().CustomStyle);
}

TEST_F(Carrowby, AListHandedOverBesideTheEditorIsReplacedOnlyWhenAllowed)
{
    Write("abc");
    WriteUnicodePathList(SettingsFile(CustomShowList), { Entry('a') });
    Open();
    const auto editAndApply = [&] {
        int steps = 0;
        QTimer user;
        user.callOnTimeout([&] {
            auto* editor = Form->findChild<QDialog*>("CustomShowEditor");
            if (!editor->isVisible())
                return;
            if (++steps > 1) { // back in it
                editor->reject();
                EXPECT_TRUE(editor->isVisible()); // it asks, and the safe answer keeps the changes
                Messages.Answer = "Close";
                return editor->reject();
            }
            List("CustomShowEditorListBox1").Append({ Entry('b') });
            WriteUnicodePathList(SettingsFile(CustomShowList), { Entry('c') });
            Form->OpenAgain({});
            editor->accept();
        });
        user.start(10);
        Run("ListEditor1");
        return ReadListFile(SettingsFile(CustomShowList));
    };
    EXPECT_EQ(editAndApply(), QStringList(Entry('c')));
    EXPECT_EQ(List("CustomShowEditorListBox1").Entries(), (QStringList { Entry('a'), Entry('b') }));
    EXPECT_EQ(Messages.Texts.size(), 3);
    Messages.Answer = "Replace";
    WriteUnicodePathList(SettingsFile(CustomShowList), { Entry('a') });
    Form->OpenAgain({});
    EXPECT_EQ(editAndApply(), (QStringList { Entry('a'), Entry('b') }));
}

TEST_F(Carrowby, AListWithoutAShowStaysInTheEditorAndIsAskedAboutOnce)
{
    Write("a");
    Open();
    Messages.Answer = "Close";
    for (const bool adds : { true, false }) {
        QTimer::singleShot(0, [&] {
            auto* editor = Form->findChild<QDialog*>("CustomShowEditor");
            if (adds)
                List("CustomShowEditorListBox1").Append({ Entry('a') });
            EXPECT_EQ(Form->HasUnsavedWork(), adds);
            editor->reject();
            EXPECT_FALSE(editor->isVisible());
        });
        Run("ListEditor1");
        EXPECT_EQ(List("CustomShowEditorListBox1").Entries(), QStringList(Entry('a')));
        EXPECT_EQ(Messages.Texts.size(), 1);
    }
}

TEST_F(Carrowby, TheMultimediaFileStartsOnceForEachShow)
{
    QByteArray grid = "3\r\n30\r\n" + QByteArray("\r\n").repeated(30);
    for (const QByteArray& cell : { Install("play").toUtf8(), QByteArray("-q \"two words\"") })
        grid += QByteArray("\r\n").repeated(11) + cell + QByteArray("\r\n").repeated(19);
    Folder.Write("config/Torvane Viewer/CarrowbyProgramConfigs.ini", grid);
    CarrowbyIni().WriteString(DefaultSection, u"MediaFile", Folder.Path("a \"b.MP3"));
    Write("ab");
    Open();
    Options().SetMultimedia = true;
    Play(">><");
    const std::string start = "[-q][two words][~/a \"b.MP3]\n";
    EXPECT_EQ(Starts("play"), start);
    QTimer::singleShot(0, [&] { QTest::keyClick(Form->findChild<QLineEdit*>("SearchEdit1"), Qt::Key_Return); });
    Run("JumpToSpecificImage1");
    EXPECT_TRUE(Show().Running());
    Options().WatchFolderChanges = true;
    Options().AutoStartShowafterFolderChanges = true;
    Write("c");
    ASSERT_TRUE(WaitFor([&] { return Show().List().Count() == 3; }));
    EXPECT_TRUE(Show().Running());
    QCoreApplication::processEvents();
    Run("StopShow");
    QCoreApplication::processEvents();
    Play(">");
    Starts("play", 2);
    QTest::qWait(300);
    EXPECT_EQ(Starts("play", 2), start + start);
}

TEST_F(Carrowby, AShowWithoutItsMusicSaysSoWhenItHasEnded)
{
    CarrowbyIni().WriteString(DefaultSection, u"MediaFile", Folder.Path("song.mp3"));
    Write("ab");
    Open();
    Form->show();
    Options().SetMultimedia = true;
    Play(">");
    QTest::qWait(100);
    EXPECT_FALSE(QToolTip::isVisible());
    Run("StopShow");
    EXPECT_TRUE(WaitFor([] { return QToolTip::text().contains("Choose Programs"); }));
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
    const QString settings = IEDecodeText(Home.Read(Setting("Carrowby.ini")));
    EXPECT_TRUE(settings.contains("AutoStartShow_Checked=yes") && settings.contains("ClearOldImage_Checked="));
}

} // namespace
