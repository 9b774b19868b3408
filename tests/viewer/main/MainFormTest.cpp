#include "tests/viewer/Fixture.h"

#include "controls/files/list/ListCommands.h"
#include "controls/widgets/ProgressWindow.h"
#include "platform/IniStore.h"
#include "viewer/fullview/BigPicture.h"

#include <QHeaderView>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QThread>

using MainForm = TViewerTest;

TEST_F(MainForm, TheSelectedPictureIsShownReducedAndItsStoredSizeTold)
{
    const QString large = Pictures.WritePicture("large.jpg", { 4000, 3000 }), note = Pictures.Write("note.jpg", "text");
    Start();
    ASSERT_TRUE(List().SelectPath(large));
    ASSERT_TRUE(Shows(large));
    EXPECT_LT(PreviewPicture().CurrentBitmap().Width(), 4000);
    EXPECT_TRUE(Status(3).startsWith("large.jpg -  (4000 x 3000) - 1:")) << Status(3).toStdString();
    EXPECT_TRUE(Status(2).startsWith("Loaded in: "));

    EXPECT_LT(PreviewPicture().Zoom(), 50); // of the photo
    Form->resize(Form->size() * 3);
    EXPECT_TRUE(WaitFor([&] { return Status(3).startsWith("large.jpg -  (4000 x 3000) - 1:1"); })); // it is sharp again

    List().SelectPath(note);
    EXPECT_TRUE(WaitFor([&] { return PreviewPicture().IsEmpty(); }));
    EXPECT_TRUE(Status(3).startsWith("note.jpg - ")) << Status(3).toStdString(); // and why it can't be shown
    EXPECT_FALSE(Status(3).contains("4000"));
    List().SelectAll();
    EXPECT_TRUE(WaitFor([&] { return Status(3).isEmpty(); }));
    EXPECT_TRUE(Status(0).startsWith("Selected: 2 ("));
}

TEST_F(MainForm, ImageInfoTellsOfTheSelectedFileAlone)
{
    const QString picture = Pictures.WritePicture("large.jpg", { 600, 400 }), note = Pictures.Write("note.jpg", "text");
    Start();
    List().SelectPath(picture);
    ASSERT_TRUE(Shows(picture));
    Trigger("ImageInfo1");
    const auto text = [&] { return Form->findChild<QPlainTextEdit*>("Memo1")->toPlainText(); };
    EXPECT_TRUE(WaitFor([&] { return text().startsWith("Name: large.jpg\nSize: "); })) << text().toStdString();
    EXPECT_TRUE(
        text().contains("\nPixel X Dimension: 600\nPixel Y Dimension: 400\nMegapixels: 0.24\nAspect Ratio: 1.50\n"));
    List().SelectPath(note);
    EXPECT_TRUE(WaitFor([&] {
        return text().startsWith("Name: note.jpg\nSize: 1 KB\nThe image is damaged")
            && text().contains("Pixel X Dimension: \n");
    })) << text().toStdString();
}

TEST_F(MainForm, TheTabsShareTheSelection)
{
    const QString a = Pictures.WritePicture("a.png"), b = Pictures.WritePicture("b.png");
    Start();
    List().SelectPath(a);
    Trigger("ModeSwitch1");
    ASSERT_TRUE(Panes().OnThumbview());
    EXPECT_EQ(List().SelectedPath(), a);
    List().SelectPath(b);
    Trigger("ModeSwitch1");
    EXPECT_EQ(List().SelectedPaths(), QStringList(b));
    EXPECT_TRUE(Shows(b));
    List().SelectAll();
    Trigger("ModeSwitch1");
    EXPECT_EQ(List().SelectedPaths(), QStringList({ a, b }));
}

TEST_F(MainForm, ANameBeingTypedIsTakenWhenTheTabChanges)
{
    const QString a = Pictures.WritePicture("a.png");
    Start();
    TMessageCatcher messages;
    List().SelectPath(a);
    for (const char* name : { "b.png", "c.png" }) {
        ASSERT_TRUE(List().EditSelected());
        List().findChild<QLineEdit*>()->setText(name);
        Trigger("ModeSwitch1");
        EXPECT_EQ(List().SelectedPath(), Pictures.Path(name));
    }
    WaitFor([] { return false; }, 100);
    EXPECT_EQ(messages.Texts, QStringList());
}

TEST_F(MainForm, AfterADeletedPictureTheNextOneIsShown)
{
    const QString a = Pictures.WritePicture("a.png"), b = Pictures.WritePicture("b.png"),
                  c = Pictures.WritePicture("c.png");
    Start();
    List().SelectPath(b);
    ASSERT_TRUE(Shows(b));
    DeleteSelected(List());
    EXPECT_TRUE(Shows(c));
    DeleteSelected(List());
    EXPECT_TRUE(Shows(a));
}

TEST_F(MainForm, TheFullViewLeavesTheListWhereItEnded)
{
    const QString a = Pictures.WritePicture("a.png"), c = Pictures.WritePicture("c.png");
    Pictures.Write("b.zip");
    ViewerIni().WriteString(u"ViewerOptions", u"CustomFilter", "*.PNG|*.ZIP");
    Start();
    Trigger("FilterPopupMenuFilter1");
    Panes().Browser().Files().FinishReading();
    ASSERT_TRUE(WaitFor([&] { return List().Count() == 3; }));
    List().SelectPath(a);
    Form->OpenInFullView();
    ASSERT_TRUE(GetBigPicture().IsOpen());
    for (int step = 0; step < 3; ++step)
        GetBigPicture().Commands().Run("NextImage1");
    GetBigPicture().close();
    EXPECT_EQ(List().SelectedPath(), c);
    EXPECT_TRUE(Shows(c));
    EXPECT_TRUE(Form->isVisible());
}

TEST_F(MainForm, ClosingKeepsTheLayoutForTheNextStart)
{
    Pictures.WritePicture("a.png");
    Start();
    Panes().Browser().Files().FinishReading();
    std::vector<TColumnState> columns = List().ColumnStates();
    columns[2].Visible = false;
    columns[0].Width = 333;
    ASSERT_TRUE(List().SetColumnStates(columns));
    Form->resize(700, 640);
    Trigger("FilterPopupMenuFilter7");
    Form->close();
    EXPECT_TRUE(QFile::exists(SettingsFile("Viewer.ini")));
    EXPECT_EQ(Home.Read("config/Torvane Viewer/ViewerWindowColumnStates.ini").first(2), "\xff\xfe");

    Start({});
    EXPECT_EQ(Form->size(), QSize(700, 640));
    EXPECT_EQ(Panes().Browser().Folder(), Pictures.Path());
    EXPECT_FALSE(List().ColumnStates()[2].Visible);
    EXPECT_EQ(List().ColumnStates()[0].Width, 333);
    EXPECT_EQ(Form->findChild<QLineEdit*>("EditFilter")->text(), "*.JPG|*.JPE|*.JPEG");
}

TEST_F(MainForm, ThePreviewFollowsItsFileAndComesBackAfterEscape)
{
    const QString path = Pictures.WritePicture("<b>a\nb.png", { 40, 30 });
    Start();
    List().SelectPath(path);
    ASSERT_TRUE(Shows(path));
    Pictures.WritePicture("<b>a\nb.png", { 90, 70 });
    EXPECT_TRUE(WaitFor([&] { return Status(3).startsWith("<b>a b.png -  (90 x 70)"); })) << qPrintable(Status(3));

    Press(Qt::Key_Escape);
    EXPECT_TRUE(PreviewPicture().IsEmpty());
    EXPECT_FALSE(Form->Commands()["RotateCW1"].isEnabled());
    QTest::mouseClick(List().viewport(), Qt::LeftButton, {}, List().visualRect(List().currentIndex()).center());
    EXPECT_TRUE(Shows(path));
    EXPECT_TRUE(Form->Commands()["RotateCW1"].isEnabled());

    for (const Qt::Key key : { Qt::Key_Escape, Qt::Key_F12, Qt::Key_F12 })
        Press(key);
    EXPECT_TRUE(Shows(path));
}

TEST_F(MainForm, APictureFromAnotherStartHasTheKeys)
{
    const QString a = Pictures.WritePicture("a.jpg");
    Start();
    Panes().Tree().setFocus();
    static_cast<TProgramForm&>(*Form).OpenAgain({ a });
    EXPECT_EQ(List().SelectedPath(), a);
    EXPECT_EQ(Form->focusWidget(), &List());
}

TEST_F(MainForm, AnotherStartWithAFileThatIsGoneEndsNoFullView)
{
    const QString a = Pictures.WritePicture("a.jpg");
    Start();
    List().SelectPath(a);
    ASSERT_TRUE(Shows(a));
    Form->OpenInFullView();
    {
        const TOccasion news(TOccasion::News);
        static_cast<TProgramForm&>(*Form).OpenAgain({ Pictures.Path("gone.jpg") });
    }
    EXPECT_TRUE(WaitFor([] { return BoxInBar(); }));
    EXPECT_TRUE(GetBigPicture().IsOpen());
    GetBigPicture().close();
}

TEST_F(MainForm, AnotherStartWithAFileThatIsGoneLeavesTheKeysToAToolWindow)
{
    const QString a = Pictures.WritePicture("a.jpg");
    Start();
    List().SelectPath(a);
    ASSERT_TRUE(Shows(a));
    Form->Commands()["ImageInfo1"].trigger();
    auto* info = Form->findChild<QWidget*>("ImageInfoForm");
    info->activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(info));
    const TOccasion news(TOccasion::News);
    static_cast<TProgramForm&>(*Form).OpenAgain({ Pictures.Path("gone.jpg") });
    QCoreApplication::processEvents();
    EXPECT_TRUE(info->isActiveWindow());
}

TEST_F(MainForm, ItAppearsWhenWorkIsToOutlastAFullViewThatStoodAlone)
{
    Form = std::make_unique<TMainForm1>();
    Form->Start({ Pictures.WritePicture("a.png") });
    ASSERT_TRUE(GetBigPicture().IsOpen() && !Form->isVisible());
    RunWithProgress(Form.get(), "Work",
        [](TWorker& worker) {
            while (!worker.Stopped())
                QThread::msleep(1);
        },
        {});
    const TMessageCatcher messages;
    GetBigPicture().close();
    EXPECT_TRUE(messages.Texts.contains("Work on files is still going on. Stop it and close?"));
    EXPECT_TRUE(Form->isVisible());
}

TEST_F(MainForm, KeysAndMouseButtonsStepAfterAClickOnThePreview)
{
    const QString a = Pictures.WritePicture("a.png"), b = Pictures.WritePicture("b.png"),
                  c = Pictures.WritePicture("c.png");
    Start();
    List().SelectPath(a);
    for (const auto& [key, path] : { std::pair(Qt::Key_Down, b), { Qt::Key_End, c }, { Qt::Key_Home, a } }) {
        PreviewPicture().setFocus();
        Press(key);
        EXPECT_TRUE(Shows(path));
        EXPECT_TRUE(List().hasFocus());
    }
    QTest::mouseClick(Form->windowHandle(), Qt::ForwardButton);
    EXPECT_TRUE(Shows(b));

    Panes().Browser().BrowseTo(Home.Path());
    Trigger("ModeSwitch1");
    QTest::mouseClick(Form->windowHandle(), Qt::BackButton);
    EXPECT_EQ(Panes().ShownFolder(), Pictures.Path());
}

TEST_F(MainForm, AMissingFileOnTheCommandLineIsNamed)
{
    TMessageCatcher messages;
    Form = std::make_unique<TMainForm1>();
    Form->Start({ "/no/such.jpg" });
    ASSERT_TRUE(WaitFor([&] { return !messages.Texts.isEmpty(); }));
    EXPECT_EQ(messages.Texts, QStringList("There is no file or folder \"/no/such.jpg\"."));
    EXPECT_TRUE(Form->isVisible());
}

TEST_F(MainForm, SettingsThatCannotBeWrittenAreReportedOnceAndItCloses)
{
    Start();
    Home.MakeFolder("config/Torvane Viewer/Viewer.ini");
    TMessageCatcher messages;
    EXPECT_TRUE(Form->close());
    EXPECT_EQ(messages.Texts.size(), 1);
    QDir().rmdir(SettingsFile("Viewer.ini"));
    TIniStore::FlushAll();
}

TEST_F(MainForm, TheLeftSideKeepsALeastWidthAndTheNamesTakeWhatIsSpare)
{
    ViewerIni().WriteInteger(OptionsSection, u"PreviewThumbviewSize_Width", 5000);
    Start();
    EXPECT_GE(List().width(), 280);
    Form->resize(1100, 720);
    Panes().SetTabWidth(300);
    EXPECT_TRUE(
        WaitFor([&] { return List().width() > 700 && List().Header()->length() == List().viewport()->width(); }));
}

TEST_F(MainForm, FoldersOpenWithinTheDetailsList)
{
    for (const char* name : { "a/in/deep.png", "a/z.png", "b/x.png", "c.png" })
        Pictures.Write(name);
    Start();
    const auto lists = [&](const QString& names) {
        return WaitFor([&] {
            QStringList listed;
            for (int row = 0; row < List().Count(); ++row)
                listed += List().Files()->Entry(row).Name;
            return listed.join(' ') == names;
        });
    };
    List().SelectRow(0);
    Press(Qt::Key_Right);
    ASSERT_TRUE(lists("a in z.png b c.png"));
    EXPECT_TRUE(Status(1).startsWith("Total Objects: 2"));
    List().SetExpanded(1, true);
    ASSERT_TRUE(lists("a in deep.png z.png b c.png"));
    Pictures.Write("a/new.png");
    ASSERT_TRUE(lists("a in deep.png new.png z.png b c.png"));
    List().Files()->SetOrder({ fcName, Qt::DescendingOrder });
    ASSERT_TRUE(lists("b a in deep.png z.png new.png c.png"));

    List().SelectPath(Pictures.Path("a/z.png"));
    Trigger("ModeSwitch1");
    EXPECT_TRUE(lists("in z.png new.png"));
    EXPECT_EQ(Panes().SelectedPath(), Pictures.Path("a/z.png"));
}
