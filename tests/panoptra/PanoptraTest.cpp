#include "imaging/io/hub/IO.h"
#include "panoptra/main/PanoptraMain.h"
#include "panoptra/options/Options.h"
#include "platform/IniStore.h"
#include "suite/favorites/ImageList.h"
#include "suite/favorites/ThumbnailPane.h"
#include "suite/launch/PathList.h"
#include "tests/suite/Fixture.h"
#include "tests/support/Program.h"

#include <QJsonArray>
#include <QJsonObject>
#include <QScrollArea>
#include <QScrollBar>
#include <QtTest>

class QPlatformNativeInterface : public QObject // which no public header declares
{
public:
    virtual void* nativeResourceForIntegration(const QByteArray& resource);
};

namespace {

// Those that the platform of the tests plays from now on, by their names.
void SetMonitors(const QList<std::pair<QString, QRect>>& monitors)
{
    QJsonArray screens;
    for (const auto& [name, place] : monitors)
        screens += QJsonObject { { "name", name }, { "x", place.x() }, { "y", place.y() }, { "width", place.width() },
            { "height", place.height() } };
    QPlatformNativeInterface* const platform = QGuiApplication::platformNativeInterface();
    using TSet = void (*)(const QJsonObject&, QPlatformNativeInterface*);
    reinterpret_cast<TSet>(platform->nativeResourceForIntegration("setConfiguration"))(
        QJsonObject { { "screens", screens } }, platform);
}

class Panoptra : public TSuiteTest
{
protected:
    Panoptra()
    {
        TPictureView::Moment = 60000; // also on a busy machine, a small picture stands at once
        Install("Editor");
        Open();
    }
    ~Panoptra() override { TIniStore::FlushAll(); }

    void Open()
    {
        Form = std::make_unique<TPanoptraMain>();
        Form->Start({});
        List = Form->findChild<TImageList*>();
    }
    void Run(const char* command) { Form->Commands().Run(command); }
    TScreenForm& First() { return Form->Screens().Window(1); }

    std::unique_ptr<TPanoptraMain> Form;
    TImageList* List;
};

TEST_F(Panoptra, AHandedOverListAppearsOnceAndInOrder)
{
    QStringList paths;
    for (int i = 0; i < 10000; ++i)
        paths += QStringLiteral("/photos/%1.jpg").arg(i);
    WriteUnicodePathList(
        SettingsFile(PanoptraViewerFilesList), paths + QStringList { "/a.avi", "/a.txt", "/a.jpg|1|b.jpg" });
    ASSERT_TRUE(WaitFor([&] { return List->Count() > 0; }));
    Form->OpenAgain({});
    EXPECT_EQ(List->Entries(), paths);
    EXPECT_EQ(Form->windowTitle(), "Torvane Panoptra Viewer - 0 / 10000");
    EXPECT_TRUE(First().isHidden());
}

TEST_F(Panoptra, EntriesAreMovedDeletedAndHandedOnAsPaths)
{
    List->AddEntries({ "/a.png", "/b.png|3|4|", "/film.AVI", "/c.png", "/d.mp4" });
    for (const int row : { 0, 1, 3 })
        List->selectionModel()->select(List->model()->index(row, 0), QItemSelectionModel::Select);
    Run("MoveUp1");
    EXPECT_EQ(List->Entries(), QStringList({ "/a.png", "/b.png|3|4|", "/d.mp4", "/c.png" }));
    Run("MoveDown1");
    Run("Editor1");
    EXPECT_EQ(ClaimUnicodePathList(SettingsFile(EditorFilesList)), QStringList({ "/a.png", "/b.png", "/d.mp4" }));
    Run("ClearSelection1");
    EXPECT_EQ(List->SelectedPaths(), QStringList("/c.png"));
    EXPECT_EQ(Form->windowTitle(), "Torvane Panoptra Viewer - 1 / 1");
}

TEST_F(Panoptra, TheChosenPictureIsShownTurnedAndStepped)
{
    TZidarUdIO photo; // taken upright
    ASSERT_TRUE(photo.LoadFromFile(Folder.WritePicture("a.png", { 20, 60 })));
    photo.Params().EXIF_HasEXIFData = true;
    photo.Params().SetOrientation(6);
    ASSERT_TRUE(photo.SaveToFile(Folder.Path("a.png")));
    List->AddEntries({ Folder.WritePicture("a.png.png", { 40, 30 }) + "|1|", Folder.Path("a.png") });
    QTest::mouseClick(List->viewport(), Qt::LeftButton, {}, { 20, 5 });
    Run("RotateCW1");
    EXPECT_EQ(First().Picture().CurrentBitmap().Width(), 30);
    for (int time = 0; time < 2; ++time)
        First().Commands().Run("NextImage1");
    EXPECT_EQ(First().Picture().CurrentBitmap().Width(), 60);
    Form->Screens().Window(2).Picture().ShowSameAs(First().Picture());
    EXPECT_EQ(Form->Screens().Window(2).Picture().CurrentBitmap().Width(), 60);

    const QSize before = Form->size();
    Run("BrowseAll1");
    auto& pane = *Form->findChild<TThumbnailPane*>();
    ASSERT_EQ(pane.ImageCount(), 2);
    EXPECT_EQ(pane.ImageSize(1), QSize(60, 20));
    Q_EMIT pane.ImageSelect(1);
    EXPECT_EQ(List->SelectedPaths(), QStringList(Folder.Path("a.png")));
    Run("ClearSelection1");
    EXPECT_EQ(First().Picture().CurrentBitmap().Width(), 40);
    Run("ClearAll1");
    EXPECT_TRUE(pane.isHidden());
    EXPECT_EQ(Form->size(), before);
}

TEST_F(Panoptra, WindowsComeBackFromFullScreenAndToTheirSavedPlaces)
{
    const QRect place(40, 50, 300, 200);
    Form->Screens().ShowOnScreenWindows(Folder.WritePicture("a.png"));
    First().SetPlacement(place);
    Form->SaveSettings();
    First().showMaximized();
    Run("ImageWindowstoFullScreen1");
    EXPECT_TRUE(First().isFullScreen() && First().isVisible());
    First().Commands().Run("ImageWindowstoFullScreen1");
    EXPECT_EQ(First().windowState(), Qt::WindowMaximized);
    EXPECT_TRUE(Form->Commands()["ZoomIn1"].isEnabled());

    Open();
    Form->SaveSettings(); // of a run that showed nothing
    Form->Screens().ShowOnScreenWindows(Folder.Path("a.png"));
    Run("RestoreSavedPositions1");
    EXPECT_EQ(First().frameGeometry(), place);
}

TEST_F(Panoptra, WithoutSavedPlacesThoseBeforeTheFullScreenCount)
{
    const QRect place(40, 50, 300, 200);
    Form->Screens().ShowOnScreenWindows(Folder.WritePicture("a.png"));
    First().SetPlacement(place);
    for (const char* command : { "ImageWindowstoFullScreen1", "ImageWindowstoFullScreen1", "RestoreDefaultPositions1",
             "RestoreSavedPositions1" })
        Run(command);
    EXPECT_EQ(First().frameGeometry(), place);

    Run("ImageWindowstoFullScreen1");
    First().close();
    Form->Screens().ShowOnScreenWindows(Folder.Path("a.png"));
    EXPECT_EQ(First().frameGeometry(), place);
    Run("ImageWindowstoFullScreen1");
    EXPECT_TRUE(First().isFullScreen());
}

TEST_F(Panoptra, APlaceOnAMonitorThatIsGoneIsBroughtBackOntoOne)
{
    Form->Screens().ShowOnScreenWindows(Folder.WritePicture("a.png"));
    Run("ImageWindowstoFullScreen1");
    First().SetPlacement({ 9000, 50, 300, 200 });
    Run("ImageWindowstoFullScreen1");
    EXPECT_TRUE(First().screen()->geometry().contains(First().frameGeometry()));
    EXPECT_TRUE(First().close()); // refusing, it would keep the program from ending with the session
}

TEST_F(Panoptra, AMonitorThatGoesTakesOnlyItsOwnWindowAlong)
{
    const std::pair<QString, QRect> list { "list", { 0, 0, 800, 600 } }, left { "left", { 800, 0, 800, 600 } },
        right { "right", { 1600, 0, 800, 600 } };
    const auto shown = [&] {
        QStringList monitors;
        for (int number = 1; number <= TScreenWindows::Count; ++number)
            if (TScreenForm& window = Form->Screens().Window(number); window.isVisible())
                monitors += window.screen()->name() + ' ' + QString::number(window.Picture().CurrentBitmap().Width());
        monitors.sort();
        return monitors.join(", ").toStdString();
    };
    Folder.WritePicture("a.png", { 10, 10 });
    Folder.WritePicture("b.png", { 20, 10 });
    for (const auto& [gone, stays] : { std::pair(left, right), { right, left } }) {
        SetMonitors({ list, left, right });
        Form->Screens().ShowOnScreenWindows(Folder.Path("a.png"));
        QCoreApplication::processEvents(); // a new window gets its first place
        First().SetPlacement({ 850, 50, 300, 200 });
        Form->Screens().Window(2).SetPlacement({ 1650, 50, 300, 200 });
        EXPECT_EQ(shown(), "left 10, right 10");
        SetMonitors({ list, stays });
        const std::string name = stays.first.toStdString();
        EXPECT_EQ(shown(), name + " 10");
        Form->Screens().ShowOnScreenWindows(Folder.Path("b.png"));
        EXPECT_EQ(shown(), name + " 20");
        SetMonitors({ list, left, right });
        Form->Screens().ShowOnScreenWindows(Folder.Path("a.png"));
        EXPECT_EQ(shown(), "left 10, right 10");
        EXPECT_EQ(Form->Screens().Window(2).frameGeometry().size(), QSize(300, 200)); // that has come back
    }
    Run("ImageWindowstoFullScreen1");
    SetMonitors({ list, right });
    EXPECT_EQ(shown(), "right 10");
    SetMonitors({ list, left, right });
    Form->Screens().ShowOnScreenWindows(Folder.Path("b.png"));
    EXPECT_EQ(shown(), "left 20, right 20");
    EXPECT_TRUE(First().isFullScreen() && Form->Screens().Window(2).isFullScreen());
    SetMonitors({ list });
    EXPECT_EQ(shown(), "list 20");
}

TEST_F(Panoptra, DownBeginsWithTheFirstEntry)
{
    List->AddEntries({ "/a.png", "/b.png" });
    List->selectionModel()->setCurrentIndex(List->model()->index(0, 0), QItemSelectionModel::NoUpdate);
    QTest::keyClick(List, Qt::Key_Down);
    EXPECT_EQ(List->SelectedPaths(), QStringList("/a.png"));
}

TEST_F(Panoptra, TheOptionsFitIntoTheirWindow)
{
    QTimer::singleShot(0, Form.get(), [this] {
        const QScrollArea& page = *Form->findChild<QScrollArea*>();
        EXPECT_EQ(page.horizontalScrollBar()->maximum() + page.verticalScrollBar()->maximum(), 0);
        page.window()->close();
    });
    Run("Options1");
}

using PanoptraProgram = TProgramTest;

TEST_F(PanoptraProgram, TakesItsListAndKeepsItsSettings)
{
    const QString list = Home.Write(Setting(PanoptraViewerFilesList), "/a.jpg\r\n");
    QProcess process;
    StartFirst(process, "PanoptraViewer");
    Run("PanoptraViewer");
    End(process);
    EXPECT_FALSE(QFile::exists(list));
    EXPECT_TRUE(Home.Read(Setting("PanoptraViewer.ini")).contains("Form5Width=778"));
}

} // namespace
