#include "viewer/fullview/BigPicture.h"

#include "controls/widgets/ProgressWindow.h"
#include "imaging/io/hub/IO.h"
#include "suite/picture/PictureView.h"
#include "suite/picture/ZoomCommands.h"
#include "viewer/options/Options.h"

#include <QStatusBar>
#include <QtTest>

namespace {

struct TestList : TFullViewList
{
    struct TItem
    {
        QString Path;
        bool Folder = false;
    };
    int Count() const override { return int(Items.size()); }
    QString PathAt(int index) const override { return Items[size_t(index)].Path; }
    bool IsFolder(int index) const override { return Items[size_t(index)].Folder; }
    bool IsUpToDate(int /*index*/) override { return !IsOutdated; }
    int Selected() const override { return Selection; }
    void Select(int index) override { Selection = index; }
    void HasShown(const TFile& file) override { Last = file; }
    void Returned(int index) override { ReturnedTo.push_back(index); }

    std::vector<TItem> Items;
    int Selection = 0;
    bool IsOutdated = false;
    std::vector<int> ReturnedTo;
    TFile Last;
};

class BigPicture : public ::testing::Test
{
protected:
    BigPicture() { TPictureView::Moment = 60000; } // also on a busy machine, a small picture stands at once

    QString AddPicture(const QString& name, int width, int height, int orientation = 1)
    {
        TIEBitmap bitmap(width, height);
        TZidarUdIO io(bitmap);
        io.Params().EXIF_HasEXIFData = true;
        io.Params().SetOrientation(orientation);
        const QString path = fFolder.filePath(name);
        EXPECT_TRUE(io.SaveToFile(path));
        fList.Items.push_back({ path });
        return path;
    }
    int Shown() { return fWindow.Picture().CurrentBitmap().Width(); }
    QString Status() { return fWindow.findChildren<QLabel*>().last()->text(); }
    QString CheckedZoom()
    {
        QStringList checked;
        for (const QAction* item : fZoomMenu.actions())
            if (item->isChecked())
                checked << item->text();
        return checked.join(", ");
    }
    void Open(int index)
    {
        fList.Selection = index;
        ASSERT_TRUE(fWindow.Open(fList));
        QTest::qWait(0); // the window gets its size
    }
    void TearDown() override { Options().FullScreen.Reset(); }
    void SetUp() override { fWindow.Picture().ZoomCommands().AddTo(fZoomMenu); }

    QTemporaryDir fFolder;
    TestList fList;
    TBigPicture fWindow;
    QMenu fZoomMenu;
};

} // namespace

TEST_F(BigPicture, WalksTheListAndReturnsToTheLastPicture)
{
    AddPicture("a.jpg", 101, 50);
    fList.Items.push_back({ fFolder.filePath("b.zip") });
    AddPicture("c.jpg", 103, 50);
    Open(0);
    fWindow.Commands().Run("PreviousImage1");
    EXPECT_EQ(Shown(), 101);
    fWindow.Commands().Run("NextImage1");
    EXPECT_EQ(Shown(), 0);
    EXPECT_EQ(Status(), "b.zip");
    fWindow.Commands().Run("NextImage1");
    EXPECT_EQ(Shown(), 103);
    EXPECT_EQ(Status(), "c.jpg -  (103 x 50) - 1:1");
    fWindow.Commands().Run("NextImage1");
    EXPECT_EQ(Shown(), 103);
    ASSERT_TRUE(QTest::qWaitForWindowActive(&fWindow));
    QTest::keyClick(&fWindow.Picture(), Qt::Key_Left); // nothing is to be scrolled
    EXPECT_EQ(Status(), "b.zip");
    QTest::keyClick(&fWindow.Picture(), Qt::Key_Right);
    EXPECT_EQ(Shown(), 103);
    QTest::keyClick(&fWindow.Picture(), Qt::Key_Delete);
    EXPECT_TRUE(fWindow.statusBar()->currentMessage().startsWith("Press Esc first"));
    fWindow.close();
    EXPECT_EQ(fList.ReturnedTo, std::vector { 2 });
    EXPECT_FALSE(fWindow.IsOpen());
}

TEST_F(BigPicture, ArrowKeysScrollWhereTheyCanAndStepElse)
{
    AddPicture("tall.png", 100, 5000);
    AddPicture("wide.png", 5000, 101);
    AddPicture("last.png", 102, 50);
    Open(0);
    fWindow.OriginalSize2Click();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&fWindow));
    QTest::keyClick(&fWindow.Picture(), Qt::Key_Right);
    ASSERT_EQ(Shown(), 5000);
    const auto place = [&] { return fWindow.Picture().VisibleRect().left(); };
    for (double before = -1; place() > before;) {
        before = place();
        QKeyEvent held(QEvent::KeyPress, Qt::Key_Right, {}, {}, true);
        QApplication::sendEvent(&fWindow.Picture(), &held);
    }
    EXPECT_EQ(Shown(), 5000); // a held key stops at the edge
    QTest::keyClick(&fWindow.Picture(), Qt::Key_Left);
    EXPECT_EQ(Shown(), 5000);
    QTest::keyClick(&fWindow.Picture(), Qt::Key_Right);
    QTest::keyClick(&fWindow.Picture(), Qt::Key_Right);
    EXPECT_EQ(Shown(), 102);
}

TEST_F(BigPicture, NoCommandMeetsAFileThatHasReplacedThePicture)
{
    const QString path = AddPicture("a.jpg", 101, 50);
    Open(0);
    fList.Items[0].Path = "elsewhere";
    fList.Selection = -1; // it has left the list
    fList.OnChange();
    EXPECT_EQ(fWindow.SelectedPaths(), QStringList(path));
    fList.Items[0].Path = path;
    fList.OnChange();
    EXPECT_EQ(fWindow.SelectedPaths(), QStringList());
    EXPECT_EQ(Shown(), 0);
}

TEST_F(BigPicture, CommandsTakeThePictureThatIsSeen)
{
    const QString first = AddPicture("a.jpg", 101, 50), second = AddPicture("b.jpg", 102, 50);
    Open(0);
    ASSERT_TRUE(QFile::rename(second, first + '~') && QFile::remove(first) && QFile::rename(first + '~', first));
    const QList<TFile> seen = fWindow.SelectedFiles();
    ASSERT_EQ(seen.size(), 1);
    EXPECT_FALSE(seen[0].IsThere()); // though another one has its name

    fList.IsOutdated = true;
    fWindow.Commands().Run("NextImage1");
    EXPECT_EQ(Shown(), 0);
    EXPECT_TRUE(fWindow.SelectedFiles().isEmpty());
    QTest::keyClick(&fWindow, Qt::Key_5, Qt::ControlModifier | Qt::ShiftModifier);
    EXPECT_TRUE(fWindow.statusBar()->currentMessage().contains("nothing was done"));
    fList.IsOutdated = false;
    fList.Items = { { first } };
    fList.Selection = 0;
    fList.OnChange();
    EXPECT_EQ(Shown(), 102);
    EXPECT_TRUE(fWindow.SelectedFiles().value(0).IsThere());
}

TEST_F(BigPicture, TellsTheListWhichPictureWasSeenLast)
{
    const QString first = AddPicture("a.jpg", 101, 50), second = AddPicture("b.jpg", 102, 50);
    Open(0);
    const TFileId seen = IEIdOfFile(first);
    ASSERT_TRUE(QFile::remove(first) && QFile::rename(second, first));
    fWindow.close();
    EXPECT_TRUE(fList.Last.Path == first && IEIsSameFile(fList.Last.Id, seen));
}

TEST_F(BigPicture, APictureCanBeRatedWhileItIsStillRead)
{
    AddPicture("a.jpg", 40, 30);
    const QString next = AddPicture("b.jpg", 3000, 2000);
    Open(0);
    TPictureView::Moment = 0;
    fWindow.Commands().Run("NextImage1");
    if (!fWindow.Picture().IsLoading())
        GTEST_SKIP() << "It was read ahead in time";
    fWindow.Commands().Run("N5Excellent1");
    ASSERT_TRUE(QTest::qWaitFor([] { return !QuietWorkRunning(); }, 60000));
    TZidarUdIO io;
    ASSERT_TRUE(io.ParamsFromFile(next));
    EXPECT_EQ(io.Params().EXIF_XPRating, 5);
}

TEST_F(BigPicture, ShowsWhatIsLeftOfADamagedPictureAndSaysSo)
{
    AddPicture("a.jpg", 101, 50);
    const QString path = AddPicture("b.png", 400, 400);
    ASSERT_TRUE(QFile::resize(path, QFileInfo(path).size() / 2));
    Open(0);
    fWindow.Commands().Run("NextImage1");
    EXPECT_EQ(Shown(), 400);
    EXPECT_TRUE(Status().startsWith("b.png -  (400 x 400) - 1:1 - The image is damaged")) << qPrintable(Status());
    ASSERT_TRUE(QFile::remove(path));
    fWindow.Commands().Run("PreviousImage1");
    fWindow.Commands().Run("NextImage1");
    EXPECT_EQ(Shown(), 0);
    EXPECT_TRUE(Status().startsWith("b.png - ")) << qPrintable(Status());
}

TEST_F(BigPicture, FoldersEndTheWalkAndArchivesAreNotReturnedTo)
{
    fList.Items.push_back({ fFolder.path(), true });
    AddPicture("a.jpg", 101, 50);
    fList.Items.push_back({ fFolder.filePath("b.zip") });
    EXPECT_FALSE(fWindow.Open(fList)); // the folder
    Open(1);
    fWindow.Commands().Run("PreviousImage1");
    EXPECT_EQ(fList.Selection, 1);
    EXPECT_EQ(Shown(), 101);
    fWindow.Commands().Run("NextImage1");
    fWindow.close();
    EXPECT_EQ(fList.ReturnedTo, std::vector { 1 });
}

TEST_F(BigPicture, FitsAndTicksByThePictureSizeAndTheMode)
{
    AddPicture("small.jpg", 80, 60);
    AddPicture("large.jpg", 2000, 1500);
    Options().FullScreen.JpegScale = ioJPEG_FULLSIZE;
    Open(0);
    const auto fitted = [&] {
        const QSize view = fWindow.Picture().ClientSize();
        return 100 * std::min(view.width() / 80.0, view.height() / 60.0);
    };
    EXPECT_EQ(fWindow.Picture().Zoom(), 100);
    EXPECT_EQ(CheckedZoom(), "100 %");

    Options().FullScreen.AutoFitSmallImages = true;
    fWindow.ShrinkToFit2Click();
    EXPECT_DOUBLE_EQ(fWindow.Picture().Zoom(), fitted());
    EXPECT_TRUE(CheckedZoom().startsWith("Custom: "));
    fWindow.FullScreenView1Click();
    QTest::qWait(0);
    EXPECT_DOUBLE_EQ(fWindow.Picture().Zoom(), fitted());
    EXPECT_EQ(CheckedZoom(), "100 %");

    fWindow.Commands().Run("NextImage1");
    const double shrunk = fWindow.Picture().Zoom();
    EXPECT_LT(shrunk, 100);
    fWindow.Unhide1Click(); // smaller by the bars
    QTest::qWait(0);
    EXPECT_LT(fWindow.Picture().Zoom(), shrunk);
    EXPECT_TRUE(fWindow.Picture().IsFitted());
    fWindow.FullScreenView1Click();
    fWindow.Picture().ZoomCommands().SetPresetZoom(40);
    fWindow.Unhide1Click();
    EXPECT_EQ(fWindow.Picture().Zoom(), 40);
    fWindow.OriginalSize2Click();
    EXPECT_EQ(fWindow.Picture().Zoom(), 100);
    EXPECT_EQ(CheckedZoom(), "100 %");
}

TEST_F(BigPicture, StepsThroughThePresetsOrByOnePercent)
{
    AddPicture("a.jpg", 500, 500);
    Open(0);
    TZoomCommands& zoom = fWindow.Picture().ZoomCommands();
    struct TCase
    {
        int Preset;
        bool In;
        int Expected;
    };
    for (const TCase& c : { TCase { 100, true, 150 }, { 800, true, 1600 }, { 1600, true, 1600 }, { 75, false, 50 },
             { 10, false, 5 }, { 5, false, 5 } }) {
        zoom.SetPresetZoom(c.Preset);
        QTest::keyClick(fWindow.Picture().viewport(), c.In ? '+' : '-');
        EXPECT_EQ(fWindow.Picture().Zoom(), c.Expected);
        EXPECT_EQ(CheckedZoom(), QString("%1 %").arg(c.Expected));
    }
    zoom.SetPresetZoom(200);
    fZoomMenu.actions().last()->trigger(); // "Custom:"
    EXPECT_EQ(fWindow.Picture().Zoom(), 200);
    zoom.StepZoomIn();
    EXPECT_EQ(fWindow.Picture().Zoom(), 201);
    EXPECT_EQ(CheckedZoom(), "Custom: 201 %");
}

TEST_F(BigPicture, FitsWhatTheSliderCannotShow)
{
    AddPicture("panorama.jpg", 60000, 10);
    Options().FullScreen.JpegScale = ioJPEG_FULLSIZE;
    Open(0);
    EXPECT_NEAR(fWindow.Picture().Zoom(), fWindow.Picture().ClientSize().width() / 600.0, 1e-9);
    EXPECT_EQ(fWindow.findChild<QSlider*>()->value(), 5);
    fWindow.Picture().ZoomCommands().StepZoomIn();
    EXPECT_EQ(fWindow.Picture().Zoom(), 5);
}

TEST_F(BigPicture, MouseZoomsWhileHeldAndWheelFollowsItsOption)
{
    AddPicture("a.jpg", 300, 300);
    AddPicture("b.jpg", 301, 300);
    Options().FullScreen.MouseInteract = miopQuickZoom;
    Open(0);
    QWidget* const view = fWindow.Picture().viewport();
    QTest::mousePress(view, Qt::RightButton);
    EXPECT_EQ(fWindow.Picture().Zoom(), 100);
    QTest::mouseRelease(view, Qt::RightButton);
    int told = 0;
    QObject::connect(
        &fWindow.Picture().ZoomCommands(), &TZoomCommands::ZoomChanged, &fWindow, [&](int percent) { told = percent; });
    QTest::mousePress(view, Qt::LeftButton);
    EXPECT_TRUE(fWindow.Picture().Zoom() == 200 && told == 200);
    QTest::mouseRelease(view, Qt::LeftButton);
    EXPECT_TRUE(fWindow.Picture().Zoom() == 100 && told == 100);

    Options().FullScreen.MouseWheel = mwopNextPreviousImage;
    const QPointF place = view->rect().center();
    QWheelEvent event(
        place, view->mapToGlobal(place), {}, { 0, -120 }, Qt::NoButton, Qt::NoModifier, Qt::NoScrollPhase, false);
    QApplication::sendEvent(view, &event);
    EXPECT_EQ(Shown(), 301);

    QMouseEvent secondPress(QEvent::MouseButtonDblClick, place, place, Qt::BackButton, Qt::BackButton, {});
    QApplication::sendEvent(view, &secondPress);
    EXPECT_EQ(Shown(), 300);
}

TEST_F(BigPicture, PhotosStandUprightUnlessSomebodyWantsThemAsStored)
{
    AddPicture("a.jpg", 200, 100, 6);
    Open(0);
    EXPECT_EQ(Shown(), 100);
    fWindow.Commands().Run("RotateCCW1");
    EXPECT_EQ(Shown(), 200);
    fWindow.Commands().Run("RotatebyEXIFOrientation1");
    EXPECT_EQ(Shown(), 100);
    fWindow.close();
    Options().FullScreen.RotatebyEXIFOrientation = false;
    Open(0);
    EXPECT_EQ(Shown(), 200);
    fWindow.Commands().Run("RotatebyEXIFOrientation1");
    EXPECT_EQ(Shown(), 100);
}

TEST_F(BigPicture, ATurnOutlastsAnotherModeButNotAnotherPicture)
{
    AddPicture("a.jpg", 4000, 2000);
    AddPicture("b.jpg", 200, 100);
    Open(0);
    ASSERT_LT(Shown(), 4000);
    fWindow.Commands().Run("RotateCW1");
    fWindow.OriginalSize2Click();
    EXPECT_EQ(fWindow.Picture().PageSize(), QSize(2000, 4000));
    EXPECT_EQ(fWindow.Picture().Zoom(), 100);
    fWindow.Commands().Run("NextImage1");
    EXPECT_EQ(Shown(), 200);
}
