// Favorites, compare window, frame strip and video window, as the main window opens them.
#include "controls/commands/MovedFiles.h"
#include "controls/framegrid/FrameGrid.h"
#include "suite/favorites/ImageList.h"
#include "suite/launch/CustomShows.h"
#include "suite/launch/Launchers.h"
#include "suite/launch/ListFiles.h"
#include "suite/launch/PathList.h"
#include "tests/support/Dialogs.h"
#include "tests/viewer/Fixture.h"
#include "viewer/compare/CompareForm.h"
#include "viewer/favorites/FavoritesForm.h"
#include "viewer/frames/MultipageviewForm.h"
#include "viewer/fullview/BigPicture.h"
#include "viewer/video/VideoForm.h"

#include <QSlider>

#ifdef SUITE_SANITIZE
#include <sanitizer/lsan_interface.h>
#endif

namespace {

class ToolWindows : public TViewerTest
{
protected:
    QString Picture(const QString& name, QColor color = Qt::red, QSize size = { 40, 30 })
    {
        QImage image(size, QImage::Format_RGB32);
        image.fill(color);
        EXPECT_TRUE(image.save(Pictures.Path(name), "PNG"));
        return Pictures.Path(name);
    }
    QString Pages() // 20, 30 and 40 pixels wide
    {
        TZidarUdMView grid;
        for (const int width : { 20, 30, 40 })
            grid.AppendImage(TIEBitmap(QImage(Picture("page.png", Qt::blue, { width, 10 }))));
        EXPECT_TRUE(grid.MIO().SaveToFile(Pictures.Path("pages.tif")));
        return Pictures.Path("pages.tif");
    }
    void StartWithVideos()
    {
        Start();
        Trigger("FilterPopupMenuFilter3");
        Panes().Browser().Files().FinishReading();
    }
    TImageList& OpenFavorites(const QStringList& entries)
    {
        Start();
        Form->Favorites().List().AddEntries(entries);
        Trigger("Favorites1");
        return Form->Favorites().List();
    }
    void InFavorites(const char* command) { Form->Favorites().Commands().Run(command); }
    static void Select(TImageList& list, std::initializer_list<int> rows)
    {
        list.clearSelection();
        for (const int row : rows)
            list.selectionModel()->select(list.model()->index(row, 0), QItemSelectionModel::Select);
    }
    static QString Label(QWidget& window, const char* name) { return Control<QLabel>(window, name).text(); }
};

TEST_F(ToolWindows, AddsTheSelectionButNoVideoAndNoNameThatAListWouldSplit)
{
    const QString a = Picture("a.png");
    Picture("b|c.png");
    Picture("clip.avi");
    StartWithVideos();
    List().selectAll();
    ASSERT_EQ(List().SelectedCount(), 3);
    TMessageCatcher messages;
    Trigger("AddToFavorites1");
    EXPECT_EQ(Form->Favorites().List().Entries(), QStringList(a));
    EXPECT_EQ(messages.Texts.size(), 1);
    EXPECT_TRUE(Form->HasUnsavedWork());
    EXPECT_FALSE(Form->close()); // it would lose them
    EXPECT_EQ(messages.Texts.size(), 2);
    messages.Answer = "Close";
    EXPECT_TRUE(Form->close());
}

TEST_F(ToolWindows, FavoritesArePreviewedAndWalkedInTheFullView)
{
    const QString a = Picture("a.png"), b = Picture("b.png"), c = Picture("c.png");
    TImageList& list = OpenFavorites({ c + "|5|fade", a, b });
    EXPECT_EQ(Form->Favorites().windowTitle(), "Favorites - 0 / 3");
    list.Choose(0);
    ASSERT_TRUE(Shows(c));
    EXPECT_TRUE(Status(3).startsWith(c + " -  (40 x 30)"));

    InFavorites("FullScreen1");
    TBigPicture& full = GetBigPicture();
    EXPECT_FALSE(full.Commands()["AddToFavorites1"].isEnabled());
    for (const QString& next : { a, b, b }) {
        full.Commands().Run("NextImage1");
        EXPECT_EQ(full.Picture().Path(), next);
    }
    const QString renamed = Pictures.Path("renamed.png");
    ASSERT_TRUE(QFile::rename(b, renamed));
    MovedFiles().Tell({ { b, renamed } });
    EXPECT_TRUE(WaitFor([&] { return full.SelectedPaths() == QStringList(renamed); }));
    full.close();
    EXPECT_EQ(Form->Favorites().windowTitle(), "Favorites - 3 / 3");
    EXPECT_TRUE(Shows(renamed));
}

TEST_F(ToolWindows, EachProgramGetsItsOwnPartOfTheFavorites)
{
    const QScopedValueRollback folder(ProgramsFolder(), Home.MakeFolder("bin"));
    for (const char* program : { "Editor", "Carrowby", "PanoptraViewer" })
        ASSERT_TRUE(QFile::link("/bin/true", ProgramPath(program)));
    const QStringList entries = { "/a.png", "/b.png|3|x", "/c.png", "/d.png", "/e.png" };
    Select(OpenFavorites(entries), { 1, 3 });
    for (const char* command : { "Editor1", "Carrowby1", "PanoptraViewer1" })
        InFavorites(command);
    EXPECT_EQ(ReadListFile(SettingsFile(EditorFilesList)), QStringList({ "/b.png", "/d.png" }));
    EXPECT_EQ(ReadListFile(SettingsFile(CustomShowList)), entries);
    EXPECT_EQ(ReadListFile(SettingsFile(PanoptraViewerFilesList)),
        QStringList({ "/a.png", "/b.png", "/c.png", "/d.png", "/e.png" }));
}

TEST_F(ToolWindows, TwoFavoritesWhoseNamesDifferInCaseAreNoDuplicates)
{
    const QString upper = Picture("A.png"), lower = Picture("a.png");
    TImageList& list = OpenFavorites({ upper, lower, upper });
    InFavorites("RemoveDuplicates1");
    EXPECT_EQ(list.Entries(), QStringList({ upper, lower }));
}

TEST_F(ToolWindows, FavoritesAreThinnedOutAndOnlyDeletedFilesLeaveThem)
{
    const QString a = Picture("A.png"), b = Picture("b.png"), gone = Pictures.Path("gone.png");
    TImageList& list = OpenFavorites({ b, gone, a, Pictures.Path("a.png"), Pictures.Path("B.png") });
    InFavorites("RemoveDuplicates1");
    EXPECT_EQ(list.Entries(), QStringList({ a, b, gone }));

    TMessageCatcher messages;
    messages.Answer = "Yes";
    List().selectAll();
    Select(list, { 1, 2 });
    InFavorites("DeleteAll1");
    ASSERT_TRUE(WaitFor([&] { return list.Count() == 2 && List().Count() == 1; }));
    EXPECT_FALSE(QFile::exists(b));
    EXPECT_TRUE(messages.Texts.value(1).contains(gone));
    EXPECT_EQ(messages.Texts.size(), 2) << "all else went as it should";
    InFavorites("RemoveNonExistentImages1");
    EXPECT_EQ(list.Entries(), QStringList(a));
}

TEST_F(ToolWindows, FavoritesFollowTheirFilesAlsoDuringAQuestion)
{
    const QString one = Picture("1.png"), two = Picture("2.png"), three = Picture("3.png"), four = Picture("4.png");
    TImageList& list = OpenFavorites({ one, three + "|5|fade", four });
    Select(list, { 1 });
    WhenShown({}, [&](QDialog& box) {
        QFile::remove(one);
        for (const auto& [from, to] : { std::pair(two, one), { three, two }, { four, three } }) {
            QFile::rename(from, to);
            MovedFiles().Tell({ { from, to } });
        }
        dynamic_cast<QMessageBox&>(box).button(QMessageBox::Yes)->click();
    });
    InFavorites("DeleteAll1");
    ASSERT_TRUE(WaitFor([&] { return list.Count() == 1; }));
    EXPECT_EQ(list.Entries(), QStringList(three));
    EXPECT_EQ(Pictures.Names(), QStringList({ "1.png", "3.png" }));
}

TEST_F(ToolWindows, TheChosenThumbnailIsTheEntryThatCommandsActOn)
{
    const QString a = Picture("a.png"), b = Picture("b.png"), c = Picture("c.png");
    TImageList& list = OpenFavorites({ a, b, c });
    InFavorites("BrowseAll1");
    auto& pane = Control<TZidarUdMView>(Form->Favorites(), "VirtualExplorerEasyListview1");
    const auto click = [&](int index) {
        QTest::mouseClick(pane.viewport(), Qt::LeftButton, {}, pane.ImageRect(index).center());
    };
    click(1);
    EXPECT_EQ(list.SelectedPaths(), QStringList(b));
    InFavorites("ClearSelection1");
    EXPECT_EQ(list.SelectedPaths(), QStringList(c));
    EXPECT_EQ(pane.SelectedImage(), 2);
    click(1);
    EXPECT_EQ(list.SelectedPaths(), QStringList());

    const auto shows = [&](QColor color) {
        const QImage cell = pane.viewport()->grab(pane.ImageRect(0)).toImage();
        for (int y = 0; y < cell.height(); ++y)
            if (cell.pixelColor(cell.width() / 2, y) == color)
                return true;
        return false;
    };
    ASSERT_TRUE(WaitFor([&] { return shows(Qt::red); }));
    ASSERT_EQ(rename(qPrintable(Picture("other.png", Qt::blue)), qPrintable(a)), 0); // by another program
    EXPECT_TRUE(WaitFor([&] { return shows(Qt::blue); }));
}

TEST_F(ToolWindows, ComparesTheLaterFavoriteWithTheEarlierInItsSize)
{
    TImageList& list = OpenFavorites(
        { Picture("large.png", Qt::red, { 80, 60 }), Picture("a.png"), Picture("b.png", QColor(245, 0, 0)) });
    TCompareForm1& form = GetCompareForm(Form->Favorites());
    Select(list, { 0, 1 });
    InFavorites("CompareButton1");
    EXPECT_EQ(Label(form, "Label14"), "No"); // alike, but one has more pixels
    EXPECT_EQ(Label(form, "Label6"), "0.00 (min) , 0.00 (max)");
    EXPECT_EQ(Label(form, "Label16"), "99.9 %");
    EXPECT_TRUE(Label(form, "StatusPanel2").startsWith("large.png -  (80 x 60)"));
    EXPECT_EQ(form.findChild<QSlider*>()->value(), std::lround(Control<TZidarUdView>(form, "ZidarUdView2").Zoom()));
    form.Commands().Run("RotateCWButton");
    EXPECT_EQ(Control<TZidarUdView>(form, "ZidarUdView2").BitmapRect().size(), QSize(30, 40));
    form.close();

    Select(list, { 1, 2 });
    InFavorites("CompareButton1");
    EXPECT_EQ(Label(form, "Label14"), "No");
    EXPECT_EQ(Label(form, "Label10"), "0 (min) , 10 (max)");
    form.close();

    Select(list, { 1, 2 }); // another program saves one of them anew
    InFavorites("CompareButton1");
    form.Commands().Run("RotateCWButton");
    const QString now = Picture("now.png", Qt::red);
    ASSERT_EQ(rename(qPrintable(now), qPrintable(Pictures.Path("b.png"))), 0);
    EXPECT_TRUE(WaitFor([&] { return Label(form, "Label14") == "Yes"; }));
    EXPECT_EQ(Control<TZidarUdView>(form, "ZidarUdView1").BitmapRect().size(), QSize(30, 40));

    Picture("b.png", Qt::green);
    EXPECT_TRUE(WaitFor([&] { return Label(form, "Label14") == "No"; }));
    const QString a = Picture("a.png", Qt::blue), b = Pictures.Path("b.png"), aside = Pictures.Path("aside");
    for (const auto& [from, to] : { std::pair(a, aside), { b, a }, { aside, b } }) // it gives them each other's names
        ASSERT_EQ(rename(qPrintable(from), qPrintable(to)), 0);
    const TIEBitmap& second = Control<TZidarUdView>(form, "ZidarUdView2").CurrentBitmap();
    EXPECT_TRUE(WaitFor([&] { return !second.IsEmpty() && second.GetPixels(0, 0) == TRGB { 255, 0, 0 }; }));
    EXPECT_TRUE(Label(form, "StatusPanel2").startsWith("b.png"));
    ASSERT_TRUE(QFile::remove(b));
    EXPECT_TRUE(WaitFor([&] { return Label(form, "StatusPanel2") == "b.png - This file is gone."; }));
    EXPECT_FALSE(second.IsEmpty());
    form.close();

    form.Open(Picture("wide.png", Qt::red, { 90, 60 }), Picture("tall.png", Qt::red, { 60, 120 }));
    EXPECT_EQ(Label(form, "Label16"), "99.9 %");
    EXPECT_EQ(Control<TZidarUdView>(form, "ZidarUdView2").BitmapRect().size(), QSize(30, 60));
    form.close();

    const QString scan = Pictures.Write("scan.pbm", "P1 2 2 0 1 1 0\n");
    form.Open(scan, scan);
    EXPECT_EQ(Label(form, "Label14"), "Yes");
}

TEST_F(ToolWindows, BrowseAllFillsAPaneThatTheListHasOutgrown)
{
    TImageList& list = OpenFavorites({ Picture("b.png") });
    InFavorites("BrowseAll1");
    const auto& pane = Control<TZidarUdMView>(Form->Favorites(), "VirtualExplorerEasyListview1");
    list.AddEntries({ Picture("a.png") });
    EXPECT_EQ(pane.ImageCount(), 1);
    InFavorites("BrowseAll1");
    EXPECT_EQ(pane.ImageCount(), 2);
    InFavorites("BrowseAll1");
    EXPECT_TRUE(pane.isHidden());
}

TEST_F(ToolWindows, TheStripDocksShowsFramesAndClosesAtASinglePicture)
{
    Options().General.ImageInfoandMultipageViewDockable = true;
    const QString pages = Pages();
    Start();
    Form->resize(1400, 800);
    List().SelectPath(pages);
    ASSERT_TRUE(Shows(pages) && WaitFor([&] { return Form->Commands()["MultipageView1"].isEnabled(); }));
    Trigger("MultipageView1");
    auto& strip = Control<TMultipageviewForm1>(*Form, "MultipageviewForm1");
    EXPECT_FALSE(strip.isFloating());
    EXPECT_FALSE(Form->Commands()["ExpandedView1"].isVisible());
    ASSERT_TRUE(WaitFor([&] { return !strip.IsReading(); }));
    strip.Seek(1);
    EXPECT_EQ(PreviewPicture().CurrentBitmap().Width(), 30);
    EXPECT_TRUE(Status(3).contains("(30 x 10)"));
    PreviewPicture().SetZoom(300);
    PreviewPicture().ReadAgain();
    EXPECT_EQ(PreviewPicture().CurrentBitmap().Width(), 30);
    EXPECT_EQ(PreviewPicture().Zoom(), 300);

    const QString animation = Pictures.Path("animation.gif");
    ASSERT_TRUE(strip.Frames().MIO().SaveToFile(animation));
    ASSERT_TRUE(WaitFor([&] { return List().SelectPath(animation); }) && Shows(animation));
    ASSERT_TRUE(WaitFor([&] { return strip.Path() == animation && !strip.IsReading(); }));
    EXPECT_EQ(strip.Frames().ImageCount(), 3);
    EXPECT_EQ(strip.Frames().SelectedImage(), 0);

    List().SelectPath(Pictures.Path("page.png"));
    EXPECT_TRUE(WaitFor([&] { return !strip.IsShown(); }));
}

TEST_F(ToolWindows, WhatHasFloatedIsDockedAtItsOwnWidthAndCanBeClosed)
{
    const QString pages = Pages();
    Start();
    Form->resize(1600, 800);
    List().SelectPath(pages);
    ASSERT_TRUE(Shows(pages) && WaitFor([&] { return Form->Commands()["MultipageView1"].isEnabled(); }));
    const QByteArray commands[] = { "MultipageView1", "ImageInfo1" };
    const auto shown = [&] { return Form->findChildren<TToolWindow*>(Qt::FindDirectChildrenOnly); };
    for (const bool dockable : { false, true }) {
        Options().General.ImageInfoandMultipageViewDockable = dockable;
        for (const QByteArray& command : commands)
            Trigger(command);
        for (const TToolWindow* window : shown())
            EXPECT_TRUE(window->IsShown() && window->isFloating() != dockable);
        EXPECT_TRUE(!dockable || WaitFor([&] { return shown()[0]->width() == 545 && shown()[1]->width() == 545; }));
        for (const QByteArray& command : commands)
            Trigger(command);
        for (const TToolWindow* window : shown())
            EXPECT_FALSE(window->IsShown());
    }
}

TEST_F(ToolWindows, TheFloatingStripTakesClicksOverTheFullViewWhichWalksItsFrames)
{
    const QString pages = Pages();
    Start();
    List().SelectPath(pages);
    Form->OpenInFullView();
    TBigPicture& full = GetBigPicture();
    ASSERT_TRUE(WaitFor([&] { return full.Commands()["MultipageView1"].isEnabled(); }));
    full.Commands().Run("MultipageView1");
    auto& strip = Control<TMultipageviewForm1>(full, "MultipageviewForm1");
    strip.resize(700, 500);
    ASSERT_TRUE(strip.isFloating() && QTest::qWaitForWindowExposed(&strip));
    TZidarUdMView& grid = strip.Frames();
    ASSERT_TRUE(WaitFor([&] { return grid.ImageCount() > 2; }));
    QTest::mouseClick(
        strip.windowHandle(), Qt::LeftButton, {}, grid.viewport()->mapTo(&strip, grid.ImageRect(2).center()));
    EXPECT_TRUE(WaitFor([&] { return full.Picture().CurrentBitmap().Width() == 40; }));
    full.Commands().Run("PreviousImage1");
    EXPECT_TRUE(WaitFor([&] { return full.Picture().CurrentBitmap().Width() == 30; }));
    QTest::keyClick(strip.windowHandle(), Qt::Key_Escape);
    EXPECT_FALSE(strip.IsShown());
    EXPECT_TRUE(full.IsOpen());
    full.Commands().Run("MultipageView1");
    EXPECT_TRUE(strip.IsShown());
    full.close();
    EXPECT_FALSE(strip.IsShown());
}

TEST_F(ToolWindows, DeleteInTheStripWhereOnePageIsSelectedThrowsOutNoFile)
{
    const QString pages = Pages();
    for (const bool dockable : { false, true }) {
        Options().General.ImageInfoandMultipageViewDockable = dockable;
        Start();
        List().SelectPath(pages);
        List().setFocus();
        ASSERT_TRUE(Shows(pages) && WaitFor([&] { return Form->Commands()["MultipageView1"].isEnabled(); }));
        Trigger("MultipageView1");
        auto& strip = Control<TMultipageviewForm1>(*Form, "MultipageviewForm1");
        strip.activateWindow();
        strip.Frames().setFocus();
        ASSERT_TRUE(WaitFor([&] { return strip.Frames().hasFocus(); }));
        QTest::keyClick(strip.window()->windowHandle(), Qt::Key_Delete);
        QCoreApplication::processEvents();
        EXPECT_FALSE(Form->Commands()["Delete1"].isEnabled());
        Form->activateWindow();
        PreviewPicture().setFocus(); // which shows that page
        ASSERT_TRUE(WaitFor([&] { return PreviewPicture().hasFocus(); }));
        Press(Qt::Key_Delete);
        EXPECT_TRUE(QFile::exists(pages));
        ASSERT_TRUE(WaitFor([&] { return !strip.IsReading(); }));
        strip.Seek(1);
        ASSERT_TRUE(WaitFor([&] { return PreviewPicture().Frame() == 1; }));
        Trigger("MultipageView1"); // the page stays, without the strip
        PreviewPicture().setFocus();
        Press(Qt::Key_Delete);
        EXPECT_TRUE(QFile::exists(pages));
    }
}

TEST_F(ToolWindows, AVideoPlaysToItsEndAndADamagedOneSaysSo)
{
    const QString clip = Pictures.Path("clip.avi");
    ASSERT_EQ(QProcess::execute("ffmpeg",
                  { "-v", "error", "-f", "lavfi", "-i", "color=blue:s=64x48:d=0.4", "-f", "lavfi", "-i", "sine=d=0.4",
                      clip }),
        0);
    StartWithVideos();
    ASSERT_TRUE(List().SelectPath(clip));
    TVideoForm& form = GetVideoForm(*Form);
    QSignalSpy ended(&form.Player(), &TIEVideoPlayer::Ended), failed(&form.Player(), &TIEVideoPlayer::Failed);
    Trigger("Play1");
    EXPECT_EQ(form.windowTitle(), "Playing: clip.avi");
    ASSERT_TRUE(ended.wait(10000));
    const QImage last = Control<TZidarUdView>(form, "Image1").CurrentBitmap().ToQImage();
    ASSERT_EQ(last.size(), QSize(64, 48));
    EXPECT_GT(last.pixelColor(9, 9).blue(), 200);
    EXPECT_FALSE(form.Player().Connected());

    // Uncompressed as Editor writes it, of an odd width, and with a single picture, which has no rate.
    const QStringList red { "-v", "error", "-y", "-f", "lavfi", "-i", "color=red:s=64x48:d=0.4" };
    for (const QString kind :
        { "-c:v rawvideo -pix_fmt bgr24", "-c:v msmpeg4 -s 53x31", "-c:v mpeg1video -frames 1 -f mpeg" }) {
        ASSERT_EQ(QProcess::execute("ffmpeg", red + kind.split(' ') + QStringList(clip)), 0);
        form.Commands().Run("PlayButton");
        ASSERT_TRUE(ended.wait(10000));
        const QColor end = Control<TZidarUdView>(form, "Image1").CurrentBitmap().ToQImage().pixelColor(50, 30);
        EXPECT_TRUE(end.red() > 230 && end.green() < 20 && end.blue() < 20) << (kind + end.name()).toStdString();
    }
    EXPECT_TRUE(failed.isEmpty());

    ASSERT_TRUE(QFile::resize(clip, 20));
    form.Commands().Run("PlayButton");
    EXPECT_TRUE(failed.wait(10000));
}

} // namespace
