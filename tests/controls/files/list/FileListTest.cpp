#include "controls/files/list/FileList.h"

#include "controls/commands/Occasion.h"
#include "controls/files/list/ListCommands.h"
#include "controls/files/transfer/TransferWindow.h"
#include "controls/widgets/ProgressWindow.h"
#include "tests/controls/files/Fixture.h"
#include "tests/support/Messages.h"

#include <QApplication>
#include <QHeaderView>
#include <QLineEdit>
#include <QMenu>
#include <QMimeData>
#include <QScrollBar>
#include <QToolTip>
#include <QtTest>

#include <sys/syscall.h>
#include <unistd.h>

static QByteArray Refused; // what keeps its name

extern "C" int renameat2(int folder, const char* name, int newFolder, const char* newName, unsigned flags)
{
    if (!Refused.isEmpty() && QByteArrayView(name).startsWith(Refused)) {
        errno = EACCES;
        return -1;
    }
    return int(syscall(SYS_renameat2, folder, name, newFolder, newName, flags));
}

namespace {

class FileList : public testing::Test
{
protected:
    void Show(int count, TViewStyle style = elsThumbnail)
    {
        for (int i = 0; i < count; ++i)
            Folder.Write(QStringLiteral("f%1.txt").arg(i, 4, 10, QLatin1Char('0')), QByteArray(i % 7, 'x'));
        List = std::make_unique<TFileList>(style);
        List->SetBrowser(&Browser);
        List->resize(700, 500);
        List->show();
        ASSERT_TRUE(Browser.BrowseTo(Folder.Path()));
        Browser.Files().FinishReading();
        QCoreApplication::processEvents();
        ASSERT_GE(List->Count(), count);
    }

    void Press(int key, const QString& text = {}, Qt::KeyboardModifiers modifiers = {}, QWidget* target = nullptr)
    {
        QKeyEvent press(QEvent::KeyPress, key, modifiers, text);
        QCoreApplication::sendEvent(target ? target : List.get(), &press);
    }

    void Mouse(
        QEvent::Type type, QPoint place, Qt::MouseButton button = Qt::LeftButton, Qt::KeyboardModifiers modifiers = {})
    {
        Qt::MouseButtons held = type == QEvent::MouseButtonRelease ? Qt::NoButton : Qt::LeftButton;
        QMouseEvent event(type, place, List->viewport()->mapToGlobal(place), button, held, modifiers);
        QCoreApplication::sendEvent(List->viewport(), &event);
    }

    void Click(int row, Qt::KeyboardModifiers modifiers = {})
    {
        QPoint place = List->visualRect(Browser.Files().index(row, 0)).center();
        Mouse(QEvent::MouseButtonPress, place, Qt::LeftButton, modifiers);
        Mouse(QEvent::MouseButtonRelease, place, Qt::LeftButton, modifiers);
    }

    TTestFolder Folder;
    TFolderBrowser Browser;
    std::unique_ptr<TFileList> List;
};

} // namespace

TEST_F(FileList, EveryStyleGivesEachItemItsPlace)
{
    Show(200);
    for (int style = elsIcon; style <= elsFilmStrip; ++style) {
        SCOPED_TRACE(style);
        List->SetViewStyle(TViewStyle(style));
        for (int row : { 0, 1, 57, 199 }) {
            List->SelectRow(row);
            QModelIndex index = Browser.Files().index(row, 0);
            QRect place = List->visualRect(index);
            EXPECT_TRUE(List->viewport()->rect().intersects(place)) << row;
            EXPECT_EQ(List->indexAt(List->viewport()->rect().intersected(place).center()), index) << row;
        }
        EXPECT_FALSE(List->grab().isNull());
        // Each arrow leads back to where the opposite one came from.
        List->SelectRow(100);
        for (auto [there, back] : { std::pair(Qt::Key_Down, Qt::Key_Up), std::pair(Qt::Key_Right, Qt::Key_Left) }) {
            Press(there);
            Press(back);
            EXPECT_EQ(List->SelectedRow(), 100);
        }
        Press(Qt::Key_End);
        EXPECT_EQ(List->SelectedRow(), 199);
        Press(Qt::Key_Home);
        EXPECT_EQ(List->SelectedRow(), 0);
    }
}

TEST_F(FileList, AllIsAlsoWhatTheDiskIsStillTelling)
{
    constexpr int Many = 5000; // take longer than a step into their folder waits
    Show(Many);
    ASSERT_TRUE(Browser.BrowseTo(QDir::rootPath()) && Browser.BrowseTo(Folder.Path()));
    List->SelectAll();
    EXPECT_EQ(List->SelectedCount(), Many);
}

TEST_F(FileList, SelectsByMouseAndCommands)
{
    Show(30);
    int changes = 0;
    QObject::connect(List.get(), &TFileList::ItemSelectionChanged, [&] { ++changes; });
    Click(3);
    Click(5, Qt::ControlModifier);
    EXPECT_EQ(List->SelectedRows(), std::vector<int>({ 3, 5 }));
    EXPECT_EQ(List->SelectedFile(), "f0003.txt");
    EXPECT_EQ(List->SelectionSize(), 8);
    EXPECT_EQ(changes, 2);
    Click(2);
    Click(9, Qt::ShiftModifier); // a range in reading order, not a rectangle
    EXPECT_EQ(List->SelectedCount(), 8);
    List->InvertSelection();
    EXPECT_EQ(List->SelectedCount(), 22);
    List->SelectAll();
    EXPECT_EQ(List->SelectedPaths().size(), 30);
    List->DeselectAll();
    EXPECT_EQ(List->SelectedPath(), QString());

    // A rectangle over the first two columns and lines, from the gap at the corner.
    QRect last = List->visualRect(Browser.Files().index(1, 0));
    Mouse(QEvent::MouseButtonPress, { 0, 0 });
    Mouse(QEvent::MouseMove, { 20, 20 });
    Mouse(QEvent::MouseMove, { last.center().x(), last.bottom() + 60 });
    Mouse(QEvent::MouseButtonRelease, { last.center().x(), last.bottom() + 60 });
    EXPECT_EQ(List->SelectedCount(), 4);
}

TEST_F(FileList, TheFirstKeySelectsTheFirstFile)
{
    Show(20, elsReport);
    for (const Qt::Key key : { Qt::Key_Down, Qt::Key_Home }) {
        List->SelectRow(0);
        List->DeselectAll();
        Press(key);
        EXPECT_EQ(List->SelectedRow(), 0) << key;
    }
}

TEST_F(FileList, AtTheEndsAKeySelectsOneOfManyToo)
{
    Show(20, elsReport);
    for (const auto& [key, row] : { std::pair(Qt::Key_Home, 0), { Qt::Key_Up, 0 }, { Qt::Key_PageUp, 0 },
             { Qt::Key_End, 19 }, { Qt::Key_Down, 19 }, { Qt::Key_PageDown, 19 } }) {
        List->SelectRow(row);
        List->SelectAll();
        Press(key);
        EXPECT_EQ(List->SelectedRows(), std::vector<int>({ row })) << key;
    }
}

TEST_F(FileList, SortsWithoutAMouse)
{
    Show(3, elsReport);
    List->setFocus();
    Press(Qt::Key_Tab);
    QWidget* titles = List->Header();
    ASSERT_EQ(List->focusWidget(), titles);
    for (const Qt::Key key : { Qt::Key_Right, Qt::Key_Return, Qt::Key_Return })
        Press(key, {}, {}, titles);
    EXPECT_EQ(Browser.Files().Order().Column, fcSize);
    EXPECT_EQ(Browser.Files().Order().Direction, Qt::DescendingOrder);
    EXPECT_EQ(titles->accessibleName(), "Size, sorted descending");
    Press(Qt::Key_Down, {}, {}, titles);
    EXPECT_EQ(List->focusWidget(), List.get());
}

TEST_F(FileList, BeginsAtItsTopInANewOrderUnlessSomethingIsSelected)
{
    Show(200, elsReport);
    List->SelectRow(150);
    List->DeselectAll();
    Browser.Files().SetOrder({ fcName, Qt::DescendingOrder });
    EXPECT_EQ(List->verticalScrollBar()->value(), 0);
    List->SelectRow(150);
    Browser.Files().SetOrder({ fcName, Qt::AscendingOrder });
    EXPECT_GT(List->verticalScrollBar()->value(), 0);
}

TEST_F(FileList, TypingFindsTheNextName)
{
    for (const char* name : { "xab.jpg", "ABC.jpg", "abd.jpg", "b.jpg" })
        Folder.Write(name);
    Show(0, elsReport);
    ASSERT_EQ(List->Count(), 4);
    Press(Qt::Key_A, "a");
    Press(Qt::Key_B, "b");
    EXPECT_EQ(List->SelectedFile(), "ABC.jpg");
    Press(Qt::Key_D, "d");
    EXPECT_EQ(List->SelectedFile(), "abd.jpg");
}

TEST_F(FileList, RenamesInPlace)
{
    Show(3, elsReport);
    int edited = 0, opened = 0;
    QObject::connect(List.get(), &TFileList::Editing, [&] { ++edited; });
    QObject::connect(List.get(), &TFileList::ItemEnter, [&] { ++opened; });
    List->SelectAll();
    EXPECT_FALSE(List->EditSelected());
    List->SelectRow(1);
    ASSERT_TRUE(List->EditSelected());
    EXPECT_EQ(edited, 1);
    auto* editor = List->findChild<QLineEdit*>();
    ASSERT_TRUE(editor);
    EXPECT_EQ(editor->selectedText(), "f0001"); // the extension rarely is to change
    editor->insert("zz");
    Press(Qt::Key_Down, {}, {}, editor);
    EXPECT_TRUE(List->IsEditing());
    EXPECT_EQ(List->SelectedRow(), 1);
    QFile::remove(Folder.Path("f0000.txt")); // by another program
    EXPECT_TRUE(WaitFor([&] { return List->Count() == 2; }));
    Press(Qt::Key_Return, {}, {}, editor);
    EXPECT_TRUE(WaitFor([&] { return !List->IsEditing(); }));
    EXPECT_EQ(opened, 0);
    EXPECT_TRUE(QFile::exists(Folder.Path("zz.txt")));
    EXPECT_EQ(List->SelectedFile(), "zz.txt");
    EXPECT_TRUE(WaitFor([&] { return List->SelectedRow() == 1; }));
}

TEST_F(FileList, TabGoesOnWithTheNextName)
{
    Show(3, elsReport);
    List->SelectRow(0);
    ASSERT_TRUE(List->EditSelected());
    for (const char* name : { "a", "b", "c" }) {
        ASSERT_TRUE(List->IsEditing());
        auto* editor = qobject_cast<QLineEdit*>(List->indexWidget(List->currentIndex()));
        ASSERT_TRUE(editor);
        editor->insert(name);
        Press(Qt::Key_Tab, {}, {}, editor);
    }
    EXPECT_TRUE(WaitFor([&] {
        return QDir(Folder.Path({})).entryList(QDir::Files) == QStringList({ "a.txt", "b.txt", "c.txt" });
    }));
}

TEST_F(FileList, AClickThatEndsARenameSelectsWhatWasSeen)
{
    Show(9, elsReport);
    Click(1);
    ASSERT_TRUE(List->EditSelected());
    auto* editor = List->findChild<QLineEdit*>();
    editor->setText("zz.txt");
    const QPoint place = List->visualRect(Browser.Files().index(4, 0)).center();
    List->viewport()->setFocus(); // as a click does before it arrives
    Mouse(QEvent::MouseButtonPress, place);
    EXPECT_TRUE(WaitFor([&] { return Browser.Files().RowOf(Folder.Path("zz.txt")) == 8; }));
    Mouse(QEvent::MouseMove, place + QPoint(1, 1));
    Mouse(QEvent::MouseButtonRelease, place + QPoint(1, 1));
    EXPECT_EQ(List->SelectedPaths(), QStringList(Folder.Path("f0004.txt")));
}

TEST_F(FileList, TheSelectionBelongsToFiles)
{
    Show(30, elsReport);
    TFileListModel& files = Browser.Files();
    const auto write = [&](const char* name, int size) {
        return [this, name, size] { Folder.Write(name, QByteArray(size, 'x')); };
    };
    const std::function<void()> changes[] = {
        [&] {
            files.SetOrder({ fcSize, Qt::DescendingOrder });
        },
        write("f0011.txt", 4000), // which then leads
        write("a.txt", 2000),
        [&] { QFile::remove(Folder.Path("f0002.txt")); },
        [&] { QFile::rename(Folder.Path("f0003.txt"), Folder.Path("0.txt")); },
        [&] { files.SetFilter("*.TXT|*.JPG"); },
        [&] {
            files.SetOrder({ fcName, Qt::AscendingOrder });
        },
        [&] { files.Rename(files.RowOf(Folder.Path("f0005.txt")), "zz.txt"); },
        [&] {
            files.SetOrder({ fcDateModified, Qt::DescendingOrder });
        },
    };
    List->SelectPath(Folder.Path("f0012.txt"));
    List->SelectPath(Folder.Path("f0011.txt")); // by code, as stepping does
    Click(files.RowOf(Folder.Path("f0020.txt")), Qt::ControlModifier);
    for (size_t i = 0; i < std::size(changes); ++i) {
        SCOPED_TRACE(i);
        changes[i]();
        WaitFor([] { return false; }, 700);
        QStringList selected = List->SelectedPaths();
        selected.sort();
        EXPECT_EQ(selected, QStringList({ Folder.Path("f0011.txt"), Folder.Path("f0020.txt") }));
        EXPECT_EQ(List->PathAt(List->currentIndex().row()), Folder.Path("f0020.txt"));
    }
    List->SelectPath(Folder.Path("f0012.txt"));
    const int row = List->SelectedRow();
    Press(Qt::Key_Down, {}, Qt::ShiftModifier);
    EXPECT_EQ(List->SelectedRows(), std::vector({ row, row + 1 }));
}

TEST_F(FileList, TheSelectedFileStaysInItsPlaceInTheViewWhateverComesOrGoesBeforeIt)
{
    Show(900);
    TFileListModel& files = Browser.Files();
    const QString path = Folder.Path("f0512.txt");
    const auto place = [&] { return List->visualRect(files.index(files.RowOf(path), 0)).top(); };
    List->SelectPath(path);
    const auto standsAmong = [&, before = place()](int count) {
        return WaitFor([&] { return List->Count() == count && place() == before; });
    };
    for (int i = 0; i < 100; ++i)
        Folder.Write(QStringLiteral("a%1.txt").arg(i));
    EXPECT_TRUE(standsAmong(1000));
    files.SetFilter("f*2.txt");
    EXPECT_TRUE(standsAmong(90));
    files.SetFilter("*");
    EXPECT_TRUE(standsAmong(1000));
    const QRect cell = List->visualRect(List->currentIndex());
    QFile::remove(path);
    EXPECT_TRUE(WaitFor([&] { return List->Count() == 999; }));
    EXPECT_EQ(List->visualRect(List->currentIndex()), cell) << "the next one takes its place";
}

TEST_F(FileList, WhatIsLookedAtStaysInSightWhileTheListGetsWiderAndNarrower)
{
    Show(900);
    QScrollBar& bar = *List->verticalScrollBar();
    const auto cell = [&](int row) { return List->visualRect(Browser.Files().index(row, 0)); };
    List->SelectRow(500);
    for (const bool isChosen : { true, false }) {
        const int row = isChosen ? 500 : List->indexAt({ 60, 20 }).row(), top = cell(row).top(), scrolled = bar.value();
        for (const QSize size : { QSize(1100, 500), { 400, 500 }, { 900, 300 }, { 200, 500 }, { 700, 500 } }) {
            List->resize(size);
            EXPECT_TRUE(cell(row).top() == top || size.height() == 300) << size.width();
            EXPECT_TRUE(List->viewport()->rect().intersects(cell(row))) << size.width();
        }
        EXPECT_EQ(bar.value(), scrolled);
        bar.setValue(3000);
    }
}

TEST_F(FileList, WhoRenamesOrDeletesFilesFarDownStaysThere)
{
    Show(200, elsReport);
    List->SelectRow(199);
    const QPoint place(60, 100);
    QTest::mouseClick(List->viewport(), Qt::LeftButton, {}, place);
    const int row = List->SelectedRow();
    ASSERT_GT(row, 150);
    const auto standsThere = [&](const QString& name) {
        return WaitFor([&] { return List->SelectedFile() == name && List->indexAt(place) == List->currentIndex(); });
    };
    ASSERT_TRUE(List->EditSelected());
    QTest::keyClicks(List->findChild<QLineEdit*>(), "f0100b");
    QTest::keyClick(List->findChild<QLineEdit*>(), Qt::Key_Return);
    ASSERT_TRUE(WaitFor([&] { return List->SelectedRow() == 101; }));
    EXPECT_TRUE(standsThere("f0100b.txt"));
    for (const char* next : { "f0101.txt", "f0102.txt", "f0103.txt" }) {
        DeleteSelected(*List);
        EXPECT_TRUE(standsThere(next)) << next;
    }
    const int last = List->SelectedRow();
    Click(last - 3);
    Click(last, Qt::ControlModifier);
    DeleteSelected(*List);
    EXPECT_TRUE(standsThere("f0104.txt"));

    ASSERT_TRUE(List->EditSelected());
    QTest::keyClick(List->findChild<QLineEdit*>(), Qt::Key_Escape);
    List->verticalScrollBar()->setValue(0);
    const QString arrived = Folder.Write("a.txt");
    ASSERT_TRUE(WaitFor([&] { return List->Files()->RowOf(arrived) == 0; }));
    EXPECT_EQ(List->verticalScrollBar()->value(), 0);
}

TEST_F(FileList, APhotoThatArrivesAsTheLastOneGetsItsThumbnail)
{
    Show(3);
    const QString arrived = Folder.WritePicture("last.png");
    EXPECT_TRUE(WaitFor([&] {
        const int row = List->Files()->RowOf(arrived);
        return row == 3 && List->Files()->Entry(row).Facts;
    }));
}

TEST_F(FileList, ARangeThatGoesOnLeavesOutWhatHasArrivedWithinIt)
{
    Show(9);
    Click(2);
    Press(Qt::Key_Right, {}, Qt::ShiftModifier);
    Press(Qt::Key_Right, {}, Qt::ShiftModifier);
    const QString arrived = Folder.Write("f0003b.txt");
    ASSERT_TRUE(WaitFor([&] { return List->Files()->RowOf(arrived) == 4; }));
    Press(Qt::Key_Right, {}, Qt::ShiftModifier);
    EXPECT_EQ(List->SelectedRows(), std::vector({ 2, 3, 5, 6 })) << "it may be deleted before anybody sees it";
    Press(Qt::Key_Left, {}, Qt::ShiftModifier);
    EXPECT_EQ(List->SelectedRows(), std::vector({ 2, 3, 5 }));
    Click(2);
    Click(6, Qt::ShiftModifier);
    EXPECT_EQ(List->SelectedRows(), std::vector({ 2, 3, 4, 5, 6 })) << "a new range takes what is there";
    List->SelectRow(2);
    Press(Qt::Key_Right, {}, Qt::ShiftModifier);
    EXPECT_EQ(List->SelectedRows(), std::vector({ 2, 3 }));
}

TEST_F(FileList, OnlyOnesOwnDeletingSelectsTheNext)
{
    Show(6);
    List->SelectRow(3);
    DeleteSelected(*List);
    EXPECT_EQ(List->SelectedFile(), "f0004.txt") << "the next key is meant for it";
    ASSERT_TRUE(WaitFor([&] { return !QFile::exists(Folder.Path("f0003.txt")) && !QuietWorkRunning(); }));
    for (const char* name : { "f0004.txt", "f0003.txt" }) { // the second was deleted here, and has come back
        Folder.Write("f0003.txt");
        EXPECT_TRUE(WaitFor([&] { return List->SelectPath(Folder.Path("f0003.txt")); }));
        List->SelectPath(Folder.Path(name));
        QFile::remove(Folder.Path(name));
        EXPECT_TRUE(WaitFor([&] { return List->Files()->RowOf(Folder.Path(name)) < 0; }));
        WaitFor([] { return false; }, 100);
        EXPECT_EQ(List->SelectedCount(), 0) << name;
    }
}

TEST_F(FileList, WhatADeleteIsRefusedIsChosenAgainAndThenStaysChosenUntilADeleteWorks)
{
    TMessageCatcher messages;
    const struct
    {
        QStringList Chosen;
        const char* Refused;
        int Deletes; // quickly in a row
        const char* Next; // for which the next key is meant at once
        const char* Selected;
        int Row; // -1: it may still wait for the hands to rest
    } cases[] = { { { "f0011.txt" }, "f0011", 1, "f0010.txt", "f0011.txt", 11 },
        { { "f0001.txt" }, "f0001", 1, "f0001.txt", "f0001.txt", 1 },
        { { "f0002.txt", "f0003.txt", "f0004.txt" }, "f0003", 1, "f0002.txt", "f0003.txt", 2 },
        { { "f0003.txt" }, "none", 1, "f0003.txt", "f0005.txt", 2 },
        { { "f0005.txt" }, "f0005", 2, "f0007.txt", "f0007.txt", -1 } };
    Show(12);
    for (const auto& [chosen, refused, deletes, next, selected, row] : cases) {
        Refused = refused;
        List->SelectPath(Folder.Path(chosen.first()));
        for (const QString& name : chosen)
            List->SelectAlso({ Folder.Path(name) });
        for (int i = 0; i < deletes; ++i) {
            const TOccasion key(TOccasion::Command);
            DeleteSelected(*List);
        }
        EXPECT_EQ(List->SelectedFile(), next) << refused;
        ASSERT_TRUE(WaitFor([] { return !QuietWorkRunning() && !LongWorkRunning(); }));
        EXPECT_EQ(List->SelectedPaths().join(' ').toStdString(), Folder.Path(selected).toStdString()) << refused;
        EXPECT_TRUE(row < 0 || List->SelectedRow() == row) << refused << ": " << List->SelectedRow();
    }
    Refused.clear();
}

TEST_F(FileList, DeleteForGoodIsForWhatIsStillAsItWasRefused)
{
    for (const char* name : { "f_whole/a", "f_rated/a", "f_rated/b", "f_filled/a" })
        Folder.Write(name);
    Show(6);
    QStringList paths;
    for (const char* name : { "f0000.txt", "f0001.txt", "f0002.txt", "f0003.txt", "f0004.txt", "f0005.txt", "f_whole",
             "f_rated", "f_filled" })
        paths += Folder.Path(name);
    Refused = "f";
    const auto refuse = [&](const QStringList& files) {
        StartTransfer(List.get(), TFileTransfer::Trash, files, {});
        ASSERT_TRUE(WaitFor([] { return !QuietWorkRunning() && !LongWorkRunning(); }));
    };
    refuse(paths);
    Folder.Write("f0000.txt", "rated");
    Folder.Write("f0001.txt", "rated, and then deleted all the same");
    StartTransfer(List.get(), TFileTransfer::Trash, { paths[5] }, {});
    KeepRefused({ paths[5] }); // before the refusal has come
    refuse({ paths[1] });
    Refused.clear();
    KeepRefused({ paths[4] }); // it got the star that it had
    ASSERT_TRUE(QFile::rename(paths[2], Folder.Path("kept.txt")));
    Folder.Write("f_rated/a", "rated");
    Folder.Write("f_filled/b");
    ASSERT_TRUE(BoxInBar("could not be moved to the trash"));
    for (QAbstractButton* button : BoxInBar()->buttons())
        if (button->text().remove('&') == "Delete for Good")
            button->click();
    ASSERT_TRUE(WaitFor([] { return !LongWorkRunning() && BoxInBar("Not everything"); }));
    EXPECT_EQ(
        Folder.Names(), QStringList({ "f0000.txt", "f0004.txt", "f0005.txt", "f_filled", "f_rated", "kept.txt" }));
    EXPECT_EQ(Folder.Names("f_rated") + Folder.Names("f_filled"), QStringList({ "a", "b" }));
    EXPECT_EQ(BoxInBar()->informativeText().count("It has"), 4) << qPrintable(BoxInBar()->informativeText());
    delete BoxInBar();
}

TEST_F(FileList, StepsGoOnFromTheOneOfTwoThatStays)
{
    Show(6, elsReport);
    Click(2);
    Click(3, Qt::ShiftModifier);
    QFile::remove(Folder.Path("f0003.txt"));
    ASSERT_TRUE(WaitFor([&] { return List->Count() == 5; }));
    EXPECT_EQ(List->SelectedFile(), "f0002.txt");
    Press(Qt::Key_Down);
    EXPECT_EQ(List->SelectedFile(), "f0004.txt") << "passed over, nobody sees it";
}

TEST_F(FileList, TypingANameEndsWithItsFileAndStartsNothing)
{
    Show(6, elsReport);
    int opened = 0;
    QObject::connect(List.get(), &TFileList::ItemEnter, [&] { ++opened; });
    List->SelectRow(3);
    ASSERT_TRUE(List->EditSelected());
    List->findChild<QLineEdit*>()->setText("ne");
    Folder.Write("f0003.txt", "written meanwhile");
    EXPECT_TRUE(WaitFor([&] { return Browser.Files().Entry(3).Size == 17; }));
    ASSERT_TRUE(List->IsEditing());
    EXPECT_EQ(List->findChild<QLineEdit*>()->text(), "ne");
    QFile::remove(Folder.Path("f0003.txt"));
    EXPECT_TRUE(WaitFor([&] { return List->Count() == 5; }));
    List->setFocus();
    Press(Qt::Key_F, "f");
    Press(Qt::Key_Tab);
    EXPECT_EQ(List->focusWidget(), List.get()); // else Return would sort
    Press(Qt::Key_Return);
    EXPECT_EQ(List->SelectedCount(), 0);
    EXPECT_EQ(opened, 0);
}

TEST_F(FileList, WhoeverWalksItMeetsEachFileOnce)
{
    Show(6);
    const struct
    {
        int Row; // of the file that another program removes
        int Key;
        const char* Next;
    } cases[] = { { 3, Qt::Key_Right, "f0004.txt" }, { 3, Qt::Key_Left, "f0002.txt" }, { 3, Qt::Key_Left, "f0002.txt" },
        { 2, Qt::Key_Left, "f0001.txt" }, { 0, Qt::Key_Right, "f0001.txt" } };
    for (const auto& [row, key, next] : cases) {
        List->SelectRow(row);
        const int count = List->Count();
        QFile::remove(List->SelectedPath());
        EXPECT_TRUE(WaitFor([&] { return List->Count() == count - 1; }));
        EXPECT_EQ(List->SelectedCount(), 0);
        Press(key);
        EXPECT_EQ(List->SelectedFile(), next) << row;
    }
}

TEST_F(FileList, AStepGoesOnFromAPictureThatIsLeftOut)
{
    Show(6);
    List->SelectRow(3);
    Q_EMIT List->Files()->Unseen({ false, false, false, true, false, false });
    EXPECT_EQ(List->SelectedCount(), 0);
    EXPECT_TRUE(QToolTip::text().contains("1 chosen")) << qPrintable(QToolTip::text());
    Press(Qt::Key_Right);
    EXPECT_EQ(List->SelectedRows(), std::vector({ 4 })) << "quick keys would all be one photo early";
    Click(2);
    Click(4, Qt::ShiftModifier);
    TMessageCatcher messages;
    Q_EMIT List->Files()->Unseen({ false, false, true, false, false, false });
    EXPECT_EQ(List->SelectedRows(), std::vector({ 3, 4 }));
    EXPECT_TRUE(WaitFor([&] { return messages.Texts.join("").endsWith(Folder.Path("f0002.txt")); }));
}

TEST_F(FileList, SaysWhenACommandDoesNotMeetAllThatWasChosen)
{
    Show(3);
    TMessageCatcher messages;
    List->SelectAll();
    QFile::remove(Folder.Path("f0001.txt"));
    MovedFiles().BeginCommand();
    EXPECT_EQ(List->SelectedCount(), 2);
    EXPECT_TRUE(WaitFor([&] { return messages.Texts.join("").endsWith(Folder.Path("f0001.txt")); })) << "by name";
    QFile::remove(Folder.Path("f0000.txt"));
    QFile::remove(Folder.Path("f0002.txt"));
    MovedFiles().BeginCommand();
    EXPECT_TRUE(QToolTip::text().contains("2 chosen")) << qPrintable(QToolTip::text());
}

TEST_F(FileList, CutsCopiesAndDropsFiles)
{
    Folder.MakeFolder("album");
    Show(3);
    ASSERT_EQ(List->Count(), 4);
    List->SelectRow(1);
    CutSelected(*List);
    QFile::rename(Folder.Path("f0000.txt"), Folder.Path("x.txt")); // by another program
    QFile::rename(Folder.Path("f0001.txt"), Folder.Path("f0000.txt"));
    ASSERT_TRUE(Browser.BrowseTo(Folder.Path("album")));
    PasteInto(*List);
    EXPECT_TRUE(WaitFor([&] { return List->Count() == 1; }));
    EXPECT_TRUE(QFile::exists(Folder.Path("album/x.txt")));

    // Onto a folder in the list, with the key that means a copy.
    ASSERT_TRUE(Browser.BrowseTo(Folder.Path()));
    ASSERT_TRUE(WaitFor([&] { return Browser.Files().State() == fsReady; }));
    static_cast<QAbstractItemView&>(*List).doItemsLayout(); // rows that came late are laid out later still
    QPoint album = List->visualRect(Browser.Files().index(0, 0)).center();
    QMimeData data;
    data.setUrls({ QUrl::fromLocalFile(Folder.Path("f0002.txt")) });
    QDragEnterEvent enter(album, Qt::CopyAction, &data, Qt::LeftButton, Qt::ControlModifier);
    QCoreApplication::sendEvent(List->viewport(), &enter);
    Folder.MakeFolder("aaa"); // takes its place under the mouse
    EXPECT_TRUE(WaitFor([&] { return Browser.Files().Entry(0).Name == "aaa"; }));
    QDragMoveEvent key(album, Qt::CopyAction, &data, Qt::LeftButton, Qt::ControlModifier); // as a key sends it
    QCoreApplication::sendEvent(List->viewport(), &key);
    QDropEvent drop(album, Qt::CopyAction, &data, Qt::LeftButton, Qt::ControlModifier);
    QCoreApplication::sendEvent(List->viewport(), &drop);
    EXPECT_TRUE(WaitFor([&] { return QFile::exists(Folder.Path("album/f0002.txt")); }));
    EXPECT_TRUE(QFile::exists(Folder.Path("f0002.txt")));

    // Another program exchanges two folders while the menu asks what to do.
    const QPoint aaa = List->visualRect(Browser.Files().index(0, 0)).center();
    QDragEnterEvent again(aaa, Qt::MoveAction, &data, Qt::LeftButton, {});
    QCoreApplication::sendEvent(List->viewport(), &again);
    QDropEvent asking(aaa, Qt::MoveAction, &data, Qt::LeftButton, {});
    QCoreApplication::sendEvent(List->viewport(), &asking);
    EXPECT_FALSE(QApplication::activePopupWidget()) << "the drag can't end before the menu is answered";
    QTimer answer;
    answer.callOnTimeout([&] {
        auto* menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
        if (!menu)
            return;
        answer.stop();
        for (const auto& [from, to] : { std::pair("aaa", "x"), { "album", "aaa" }, { "x", "album" } })
            QFile::rename(Folder.Path(from), Folder.Path(to));
        menu->setActiveAction(menu->actions().front());
        QTest::keyClick(menu, Qt::Key_Return);
    });
    answer.start(10);
    EXPECT_TRUE(WaitFor([&] { return !QFile::exists(Folder.Path("f0002.txt")); }));
    EXPECT_EQ(Folder.Names("album"), QStringList("f0002.txt"));
}

TEST_F(FileList, KeepsColumnStatesAndRefusesOthers)
{
    Show(1, elsReport);
    std::vector<TColumnState> states = List->ColumnStates();
    ASSERT_EQ(states.size(), size_t(fcCount));
    std::swap(states[0].Position, states[2].Position);
    states[1].Visible = false;
    states[1].Width = 77;
    states[5].Visible = true;
    ASSERT_TRUE(List->SetColumnStates(states));
    std::vector<TColumnState> now = List->ColumnStates();
    for (size_t i = 0; i < states.size(); ++i) {
        EXPECT_EQ(now[i].Visible, states[i].Visible) << i;
        EXPECT_EQ(now[i].Position, states[i].Position) << i;
        EXPECT_EQ(now[i].Width, states[i].Width) << i;
    }
    states.pop_back();
    EXPECT_FALSE(List->SetColumnStates(states));
    now[3].Position = 400;
    EXPECT_FALSE(List->SetColumnStates(now));
}

TEST_F(FileList, ColumnsGoWithTheLettersUntilSomebodyChangesThem)
{
    Show(1, elsReport);
    auto& header = *List->findChild<QHeaderView*>();
    header.resizeSection(fcType, 95);
    const std::vector<TColumnState> stored = List->ColumnStates();
    const auto datesFit = [&] {
        return header.sectionSize(fcDateModified) > List->fontMetrics().horizontalAdvance(Browser.Files().Text(0, 3));
    };
    const auto namesFit = [&] {
        return header.sectionSize(fcName) > List->fontMetrics().horizontalAdvance("DSC01234.jpg") + 40;
    };
    for (const int points : { 20, 14 }) {
        QFont letters = List->font();
        letters.setPointSize(points);
        List->setFont(letters);
        EXPECT_TRUE(datesFit() && namesFit());
        EXPECT_EQ(header.sectionSize(fcType), 95);
        EXPECT_EQ(List->ColumnStates()[fcDateModified].Width, stored[fcDateModified].Width);
        EXPECT_TRUE(List->SetColumnStates(stored)); // as at the next start
        EXPECT_TRUE(datesFit() && namesFit());
    }
}

TEST_F(FileList, AFileBrowsedToIsSelectedAtOnce)
{
    Show(50);
    Folder.Write("sub/other.txt");
    QString late = Folder.Write("zlate.txt");
    ASSERT_TRUE(Browser.BrowseTo(late)); // the folder hasn't been read again yet
    EXPECT_EQ(List->SelectedPath(), late);
    ASSERT_TRUE(Browser.BrowseTo(Folder.Path("sub/other.txt")));
    EXPECT_EQ(List->SelectedFile(), "other.txt");
    EXPECT_FALSE(Browser.BrowseTo(Folder.Path("never")));
    EXPECT_EQ(List->SelectedFile(), "other.txt");
    int changes = 0;
    QObject::connect(List.get(), &TFileList::ItemSelectionChanged, [&] { changes += List->SelectedCount() == 0; });
    ASSERT_TRUE(Browser.BrowseTo(Folder.Path()));
    EXPECT_GE(changes, 1); // the status must not go on telling of the old selection
}
