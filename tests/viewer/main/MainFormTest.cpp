#include "viewer/main/MainForm.h"

#include "controls/files/tree/FolderTree.h"
#include "platform/IniStore.h"
#include "suite/settings/SettingsFolders.h"
#include "tests/controls/files/Fixture.h"
#include "viewer/fullview/BigPicture.h"
#include "viewer/main/FileFilters.h"
#include "viewer/main/Preview.h"
#include "viewer/options/Options.h"

#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QStandardPaths>
#include <QStatusBar>
#include <QTabWidget>

namespace {

class MainForm : public testing::Test
{
protected:
    MainForm()
    {
        QStandardPaths::setTestModeEnabled(false);
        qputenv("XDG_CONFIG_HOME", Home.Path("config").toUtf8());
        qputenv("XDG_DATA_HOME", Home.Path("data").toUtf8());
        Options() = {};
        Options().LaunchAsMaximized = false;
    }

    void Start()
    {
        Form = std::make_unique<TMainForm1>();
        Form->Start({ Pictures.Path() });
        Form->Browser().Files().FinishReading();
        ASSERT_TRUE(Form->isVisible());
    }
    bool Shows(const QString& path)
    {
        return WaitFor([&] { return Preview().Path() == path && !Preview().IsEmpty(); });
    }
    TPreview& Preview() { return *Form->findChild<TPreview*>(); }
    QString Status(int panel)
    {
        return Form->statusBar()->findChildren<QLabel*>(Qt::FindDirectChildrenOnly)[panel]->text();
    }
    void Trigger(const char* command) { Form->findChild<QAction*>(command)->trigger(); }

    TTestFolder Home, Pictures;
    std::unique_ptr<TMainForm1> Form;
};

} // namespace

TEST_F(MainForm, TheSelectedPictureIsShownReducedAndItsStoredSizeTold)
{
    const QString large = Pictures.WritePicture("large.jpg", { 4000, 3000 }), note = Pictures.Write("note.jpg", "text");
    Start();
    ASSERT_TRUE(Form->ActiveList().SelectPath(large));
    ASSERT_TRUE(Shows(large));
    EXPECT_LT(Preview().Image1().IEBitmap().Width(), 4000);
    EXPECT_TRUE(Status(3).startsWith("large.jpg -  (4000 x 3000) - 1:")) << Status(3).toStdString();
    EXPECT_TRUE(Status(2).startsWith("Loaded in: "));

    const int width = Preview().Image1().IEBitmap().Width();
    Form->resize(Form->size() * 3);
    EXPECT_TRUE(WaitFor([&] { return Preview().Image1().IEBitmap().Width() > width; }));

    Form->ActiveList().SelectPath(note);
    EXPECT_TRUE(WaitFor([&] { return Preview().IsEmpty(); }));
    EXPECT_TRUE(Status(3).startsWith("note.jpg - ")) << Status(3).toStdString(); // and why it can't be shown
    EXPECT_FALSE(Status(3).contains("4000"));
    Form->ActiveList().SelectAll();
    EXPECT_TRUE(WaitFor([&] { return Status(3).isEmpty(); }));
    EXPECT_TRUE(Status(0).startsWith("Selected: 2 ("));
}

TEST_F(MainForm, ImageInfoTellsOfTheSelectedFileAlone)
{
    const QString picture = Pictures.WritePicture("large.jpg", { 600, 400 }), note = Pictures.Write("note.jpg", "text");
    Start();
    Form->ActiveList().SelectPath(picture);
    Trigger("ImageInfo1");
    const auto text = [&] { return Form->findChild<QPlainTextEdit*>("Memo1")->toPlainText(); };
    EXPECT_TRUE(text().startsWith("Name: large.jpg\nSize: ")) << text().toStdString();
    EXPECT_TRUE(
        text().contains("\nPixel X Dimension: 600\nPixel Y Dimension: 400\nMegapixels: 0.24\nAspect Ratio: 1.50\n"));
    Form->ActiveList().SelectPath(note);
    EXPECT_TRUE(WaitFor([&] { return text().startsWith("Name: note.jpg\nSize: 1 KB\nPixel X Dimension: \n"); }))
        << text().toStdString();
}

TEST_F(MainForm, TheTabsShareTheSelection)
{
    const QString a = Pictures.WritePicture("a.png"), b = Pictures.WritePicture("b.png");
    Start();
    Form->ActiveList().SelectPath(a);
    Form->ModeSwitch1Execute();
    ASSERT_TRUE(Form->OnThumbview());
    EXPECT_EQ(Form->ActiveList().SelectedPath(), a);
    Form->ActiveList().SelectPath(b);
    Form->ModeSwitch1Execute();
    EXPECT_EQ(Form->ActiveList().SelectedPaths(), QStringList(b));
    EXPECT_TRUE(Shows(b));
}

TEST_F(MainForm, AfterADeletedPictureTheNextOneIsShown)
{
    const QString a = Pictures.WritePicture("a.png"), b = Pictures.WritePicture("b.png"),
                  c = Pictures.WritePicture("c.png");
    Start();
    Form->ActiveList().SelectPath(b);
    ASSERT_TRUE(Shows(b));
    QFile::remove(b);
    Form->ActiveList().RereadAndRefresh();
    EXPECT_TRUE(Shows(c));
    QFile::remove(c);
    Form->ActiveList().RereadAndRefresh();
    EXPECT_TRUE(Shows(a));
}

TEST_F(MainForm, TheFullViewLeavesTheListWhereItEnded)
{
    const QString a = Pictures.WritePicture("a.png"), c = Pictures.WritePicture("c.png");
    Pictures.Write("b.zip");
    ViewerIni().WriteString(u"ViewerOptions", u"CustomFilter", "*.PNG|*.ZIP");
    Start();
    Form->SetFilter(ffCustom);
    Form->Browser().Files().FinishReading();
    ASSERT_TRUE(WaitFor([&] { return Form->ActiveList().Count() == 3; }));
    Form->ActiveList().SelectPath(a);
    Form->OpenInFullView();
    ASSERT_TRUE(GetBigPicture().IsOpen());
    for (int step = 0; step < 3; ++step)
        GetBigPicture().NextImageExecute();
    GetBigPicture().close();
    EXPECT_EQ(Form->ActiveList().SelectedPath(), c);
    EXPECT_TRUE(Shows(c));
    EXPECT_TRUE(Form->isVisible());
}

TEST_F(MainForm, ClosingKeepsTheLayoutForTheNextStart)
{
    Pictures.WritePicture("a.png");
    Start();
    Form->Browser().Files().FinishReading();
    std::vector<TColumnState> columns = Form->ActiveList().ColumnStates();
    columns[2].Visible = false;
    columns[0].Width = 333;
    ASSERT_TRUE(Form->ActiveList().SetColumnStates(columns));
    Form->resize(700, 640);
    Form->SetFilter(6);
    Form->close();
    EXPECT_TRUE(QFile::exists(SettingsFile("Viewer.ini")));
    EXPECT_EQ(Home.Read("config/Torvane Viewer/ViewerWindowColumnStates.ini").first(2), "\xff\xfe");

    Form = std::make_unique<TMainForm1>();
    Form->Start({});
    EXPECT_EQ(Form->size(), QSize(700, 640));
    EXPECT_EQ(Form->Browser().Folder(), Pictures.Path());
    EXPECT_FALSE(Form->ActiveList().ColumnStates()[2].Visible);
    EXPECT_EQ(Form->ActiveList().ColumnStates()[0].Width, 333);
    EXPECT_EQ(Form->findChild<QLineEdit*>("EditFilter")->text(), "*.JPG|*.JPE|*.JPEG");
}

TEST_F(MainForm, ADamagedSettingLosesOnlyItself)
{
    TIniStore& store = TIniStore::ForFile(Home.Path("some.ini"));
    store.WriteString(u"ViewerOptions", u"ZoomFilterForPreview_ItemIndex", "many");
    store.WriteString(u"ViewerOptions", u"JpegScaleForPreview_ItemIndex", "7");
    store.WriteString(u"ViewerOptions", u"BackgroundColor_SelectedColor", "clNoSuch");
    store.WriteString(u"ViewerOptions", u"LaunchAsMaximized_Checked", "FALSE");
    store.WriteString(u"ViewerOptions", u"StyleComboBox_ItemIndex", "3");
    TOptions options;
    options.Read(store);
    TOptions expected;
    expected.LaunchAsMaximized = false;
    expected.Style = 3;
    EXPECT_EQ(options, expected);
}
