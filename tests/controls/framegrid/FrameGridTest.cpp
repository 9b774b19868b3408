#include "controls/framegrid/FrameGrid.h"

#include "imaging/io/hub/IO.h"
#include "imaging/processing/engine/Proc.h"
#include "tests/controls/files/Fixture.h"

#include <QAccessible>
#include <QScrollBar>
#include <QSignalSpy>
#include <QTest>

namespace {

// Page i is 20 + i wide, and as red as 5 * i.
TIEBitmap Page(int i)
{
    TIEBitmap page;
    EXPECT_TRUE(page.Allocate(20 + i, 30, ie24RGB, TColor(5 * i)));
    return page;
}

struct FrameGrid : testing::Test
{
    FrameGrid()
    {
        Grid.SetThumbSize({ 60, 60 });
        Grid.resize(240, 200);
        Grid.show();
    }

    void Load(int pages)
    {
        TZidarUdMIO io;
        for (int i = 0; i < pages; ++i)
            io.IEMBitmap()->Add(Page(i));
        ASSERT_TRUE(io.SaveToFile(Path));
        ASSERT_TRUE(Grid.MIO().LoadFromFileAuto(Path));
    }
    std::vector<int> Pages()
    {
        std::vector<int> pages;
        for (int i = 0; i < Grid.ImageCount(); ++i)
            pages.push_back(Grid.ImageWidth(i) - 20);
        return pages;
    }
    void Click(int index, Qt::KeyboardModifiers modifiers = {})
    {
        QTest::mouseClick(Grid.viewport(), Qt::LeftButton, modifiers, Grid.ImageRect(index).center());
    }
    bool Shows(int index, QColor color)
    {
        return WaitFor(
            [&] { return Grid.viewport()->grab().toImage().pixelColor(Grid.ImageRect(index).center()) == color; });
    }

    QTemporaryDir Folder;
    const QString Path = Folder.filePath("pages.tif");
    TZidarUdMView Grid;
};

using TInts = std::vector<int>;

} // namespace

TEST_F(FrameGrid, PagesAreDecodedWhenSeenAndSurviveTheirFile)
{
    Load(40);
    QFile::remove(Path);
    EXPECT_TRUE(Shows(1, QColor(5, 0, 0)));
    Grid.SelectSeek(iskLast);
    EXPECT_TRUE(Shows(39, QColor(195, 0, 0)));
    TIEBitmap copy;
    ASSERT_TRUE(Grid.CopyToIEBitmap(20, copy));
    EXPECT_EQ(copy.Width(), 40);
    EXPECT_TRUE(Grid.IEMBitmap().Peek(20).Source);

    ASSERT_TRUE(Grid.MIO().SaveToFile(Path));
    EXPECT_TRUE(Grid.IEMBitmap().Peek(20).Source); // a save takes the memory of one page
    TZidarUdMIO saved;
    ASSERT_TRUE(saved.LoadFromFile(Path));
    EXPECT_EQ(saved.IEMBitmap()->Frame(33).Bitmap->GetPixels(0, 0).r, 165);
}

TEST_F(FrameGrid, AFileChangedInPlaceIsNeverSavedAsIfItWereWhole)
{
    Grid.hide();
    Load(3);
    ASSERT_TRUE(QFile::resize(Path, 100));
    TIEBitmap copy;
    EXPECT_FALSE(Grid.CopyToIEBitmap(2, copy));
    EXPECT_FALSE(Grid.MIO().SaveToFile(Folder.filePath("other.tif")));
}

TEST_F(FrameGrid, TextsAndSelectionFollowTheirFrames)
{
    Load(4);
    Grid.SetImageTopText(1, "one");
    Grid.SetSelectedImage(1);
    Grid.MoveImage(1, 2);
    EXPECT_EQ(Grid.SelectedImage(), 2);
    EXPECT_EQ(Grid.ImageTexts(2).Top, "one");
    ASSERT_TRUE(Grid.MIO().LoadFromFileAuto(Path)); // behind the selected frame
    EXPECT_EQ(Pages(), TInts({ 0, 2, 1, 0, 1, 2, 3, 3 }));
    Grid.DeleteImage(2);
    EXPECT_EQ(Grid.SelectedImage(), 2);
    EXPECT_EQ(Grid.ImageTexts(2).Top, "");
    Grid.InsertImage(0);
    Grid.SetImage(0, 29, 5);
    EXPECT_EQ(Grid.SelectedImage(), 0);
    EXPECT_EQ(Pages().front(), 9);
    Grid.Clear();
    EXPECT_EQ(Grid.SelectedImage(), -1);
}

TEST_F(FrameGrid, TheSelectionKeepsTheOrderOfClicksAndIsSavedSo)
{
    Load(6);
    const QSignalSpy selects(&Grid, &TZidarUdMView::ImageSelect);
    Grid.EnableMultiSelect = true;
    Click(4);
    Click(0, Qt::ControlModifier);
    Click(2, Qt::ControlModifier);
    ASSERT_TRUE(Grid.MIO().SaveToFile(Path, true));
    Click(0, Qt::ShiftModifier);
    EXPECT_EQ(Grid.MultiSelectedImages(), TInts({ 2, 1, 0 }));
    QTest::keyClick(&Grid, Qt::Key_Down);
    EXPECT_EQ(Grid.MultiSelectedImages(), TInts({ 3 }));
    Grid.SelectSeek(iskRight);
    EXPECT_EQ(selects.count(), 5);

    Grid.Clear();
    ASSERT_TRUE(Grid.MIO().LoadFromFileAuto(Path));
    EXPECT_EQ(Pages(), TInts({ 4, 0, 2 }));
}

TEST_F(FrameGrid, TheEngineWorksOnTheSelectedFrameAndUndoFindsItAgain)
{
    Load(3);
    TZidarUdProc& proc = Grid.Proc();
    Grid.SetSelectedImage(1);
    EXPECT_TRUE(Shows(1, QColor(5, 0, 0)));
    proc.Negative();
    EXPECT_TRUE(Shows(1, QColor(250, 255, 255)));
    Grid.SelectSeek(iskRight);
    proc.Undo(true);
    EXPECT_TRUE(Shows(1, QColor(5, 0, 0)));
    EXPECT_EQ(Pages(), TInts({ 0, 1, 2 }));
    Grid.Clear();
    proc.Negative();
}

TEST_F(FrameGrid, PlayingKeepsEachDelayAndGoesRound)
{
    Load(3);
    for (int i = 0; i < 3; ++i)
        Grid.SetImageDelayTime(i, i == 1 ? 300 : 10);
    TInts order;
    QElapsedTimer clock;
    QObject::connect(&Grid, &TZidarUdMView::PlayFrame, [&](int index) {
        order.push_back(index);
        if (order.size() == 4)
            Grid.SetPlaying(false);
    });
    clock.start();
    Grid.SetPlaying(true);
    ASSERT_TRUE(WaitFor([&] { return !Grid.Playing(); }));
    EXPECT_EQ(order, TInts({ 0, 1, 2, 0 }));
    EXPECT_GE(clock.elapsed(), 315);
}

TEST_F(FrameGrid, AFolderGivesItsPicturesByName)
{
    for (const int i : { 10, 2 }) {
        TIEBitmap page = Page(i);
        ASSERT_TRUE(TZidarUdIO(page).SaveToFile(Folder.filePath(QString("m%1.png").arg(i))));
    }
    QFile(Folder.filePath("notes.txt")).open(QIODevice::WriteOnly);
    Grid.FillFromDirectory(Folder.path());
    EXPECT_EQ(Pages(), TInts({ 2, 10 }));
    EXPECT_TRUE(Shows(1, QColor(50, 0, 0)));
    EXPECT_TRUE(Grid.MIO().LoadFromFiles({ Grid.ImageFileName(0) }, false, true));
    EXPECT_EQ(Grid.ImageTexts(2).Bottom, "m2.png");
}

TEST_F(FrameGrid, AScreenReaderFindsTheFramesAsItemsOfAList)
{
    Load(3);
    Grid.SetImageTopText(1, "Second");
    Grid.SetSelectedImage(1);
    QAccessibleInterface& list = *QAccessible::queryAccessibleInterface(&Grid);
    EXPECT_EQ(list.role(), QAccessible::List);
    ASSERT_EQ(list.childCount(), 3);
    QAccessibleInterface* frame = list.child(1);
    EXPECT_EQ(frame->text(QAccessible::Name), "Second");
    EXPECT_TRUE(frame->state().selected);
    EXPECT_FALSE(list.child(0)->state().selected);
    EXPECT_FALSE(list.child(0)->text(QAccessible::Name).isEmpty());
    EXPECT_EQ(list.indexOfChild(frame), 1);
    EXPECT_EQ(list.childAt(frame->rect().center().x(), frame->rect().center().y()), frame);

    Grid.Clear();
    EXPECT_FALSE(frame->isValid());
    EXPECT_EQ(list.childCount(), 0);
}
