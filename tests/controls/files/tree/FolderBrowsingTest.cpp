#include "controls/files/browser/AddressBox.h"
#include "controls/files/list/FileList.h"
#include "controls/files/tree/FolderTree.h"

#include "tests/controls/files/Fixture.h"

#include <QAbstractItemView>
#include <QCompleter>
#include <QDragMoveEvent>
#include <QLineEdit>
#include <QMimeData>
#include <QtTest>

TEST(FolderBrowsing, OneControlMovesTheOthers)
{
    TTestFolder folder;
    folder.Write("album/2024/a.jpg");
    folder.MakeFolder("other");
    TFolderBrowser browser;
    TFolderTree tree;
    TFileList list(elsReport);
    TAddressBox address;
    tree.SetBrowser(&browser);
    list.SetBrowser(&browser);
    address.SetBrowser(&browser);

    ASSERT_TRUE(browser.BrowseTo(folder.Path("album")));
    EXPECT_EQ(tree.SelectedPath(), folder.Path("album"));
    EXPECT_EQ(address.currentText(), folder.Path("album"));
    browser.Files().FinishReading();
    EXPECT_EQ(list.PathAt(0), folder.Path("album/2024"));

    // From the tree.
    tree.expand(tree.currentIndex());
    ASSERT_TRUE(WaitFor([&] { return tree.model()->rowCount(tree.currentIndex()) == 1; }));
    tree.setCurrentIndex(tree.model()->index(0, 0, tree.currentIndex()));
    EXPECT_EQ(browser.Folder(), folder.Path("album/2024"));

    // From the address box: a file is shown in its folder.
    address.lineEdit()->setText(' ' + folder.Path("album/2024/a.jpg") + ' ');
    QKeyEvent enter(QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier);
    QCoreApplication::sendEvent(address.lineEdit(), &enter);
    EXPECT_TRUE(WaitFor([&] { return list.SelectedFile() == "a.jpg"; }));
    EXPECT_EQ(address.currentText(), folder.Path("album/2024"));

    // Up, with the folder we came from selected; back and forward.
    ASSERT_TRUE(browser.GoUp());
    EXPECT_EQ(list.SelectedPath(), folder.Path("album/2024"));
    browser.BrowseTo(folder.Path("other"));
    browser.History().Back();
    EXPECT_EQ(tree.SelectedPath(), folder.Path("album"));
    EXPECT_TRUE(browser.History().CanGoForward());
    browser.History().Forward();
    EXPECT_EQ(browser.Folder(), folder.Path("other"));
    EXPECT_FALSE(browser.History().CanGoForward());
}

TEST(FolderBrowsing, TheAddressLeadsOnlyWhereSomebodyMeansToGo)
{
    TTestFolder folder;
    folder.MakeFolder("album");
    folder.MakeFolder("beach");
    TFolderBrowser browser;
    TAddressBox address;
    address.SetBrowser(&browser);
    for (const char* name : { "beach", "album" })
        ASSERT_TRUE(browser.BrowseTo(folder.Path(name)));
    address.show();
    const auto hasKeys = [&] {
        address.activateWindow();
        address.setFocus();
        return WaitFor([&] { return address.hasFocus(); });
    };
    ASSERT_TRUE(hasKeys());
    QTest::keyClick(&address, Qt::Key_Down);
    EXPECT_TRUE(address.view()->isVisible());
    address.hidePopup();
    const QPointF middle = address.rect().center();
    QWheelEvent turn(middle, address.mapToGlobal(middle), {}, { 0, -120 }, Qt::NoButton, {}, Qt::NoScrollPhase, false);
    QCoreApplication::sendEvent(&address, &turn);
    ASSERT_TRUE(hasKeys());
    address.setEditText(folder.Path("beach")); // which is a recent one
    address.clearFocus();
    EXPECT_EQ(browser.Folder(), folder.Path("album"));

    ASSERT_TRUE(hasKeys());
    address.clearEditText();
    QTest::keyClicks(&address, folder.Path() + '/');
    QWidget* const proposals = address.completer()->popup();
    ASSERT_TRUE(WaitFor([&] { return proposals->isVisible(); }));
    for (const Qt::Key key : { Qt::Key_Up, Qt::Key_Return }) // the last one
        QTest::keyClick(proposals, key);
    EXPECT_EQ(browser.Folder(), folder.Path("beach"));
    EXPECT_EQ(address.currentText(), folder.Path("beach"));
}

TEST(FolderBrowsing, TheRootEndsTheWayUp)
{
    TFolderBrowser browser;
    ASSERT_TRUE(browser.BrowseTo(TFolderBrowser::DesktopFolder()));
    EXPECT_FALSE(browser.CanGoUp());
    browser.SetRootFolder(rfDrives);
    ASSERT_TRUE(browser.BrowseTo("/"));
    EXPECT_FALSE(browser.GoUp());
}

TEST(FolderBrowsing, TheTreeFollowsTheDisk)
{
    TTestFolder folder;
    folder.MakeFolder("b");
    folder.MakeFolder("d");
    TFolderBrowser browser;
    TFolderTree tree;
    tree.SetBrowser(&browser);
    ASSERT_TRUE(browser.BrowseTo(folder.Path("d")));
    QModelIndex parent = tree.currentIndex().parent();
    auto names = [&] {
        QStringList all;
        for (int row = 0; row < tree.model()->rowCount(parent); ++row)
            all.push_back(tree.model()->index(row, 0, parent).data().toString());
        return all.join(' ');
    };
    EXPECT_TRUE(WaitFor([&] { return names() == "b d"; })) << names().toStdString();
    folder.MakeFolder("c");
    folder.MakeFolder("e");
    QDir().rmdir(folder.Path("b"));
    EXPECT_TRUE(WaitFor([&] { return names() == "c d e"; })) << names().toStdString();
    EXPECT_EQ(tree.SelectedPath(), folder.Path("d"));
}

TEST(FolderBrowsing, ARenamedFolderStaysOpenAndShown)
{
    TTestFolder folder;
    for (const char* name : { "a/inner", "b", "c" })
        folder.MakeFolder(name);
    TFolderBrowser browser;
    TFolderTree tree;
    tree.SetBrowser(&browser);
    tree.resize(300, 2000);
    tree.show();
    ASSERT_TRUE(browser.BrowseTo(folder.Path("a/inner")));
    const QPersistentModelIndex a(tree.currentIndex().parent());
    ASSERT_TRUE(WaitFor([&] { return tree.model()->rowCount(a.parent()) == 3; }));
    ASSERT_TRUE(tree.model()->setData(a, "z", Qt::EditRole));
    EXPECT_EQ(a.row(), 0); // a click that ends the typing meets what was seen
    EXPECT_TRUE(WaitFor([&] { return a.row() == 2 && browser.Folder() == folder.Path("z/inner"); }));
    WaitFor([] { return false; }, 700); // and all has been read again
    EXPECT_EQ(a.data().toString(), "z");
    EXPECT_TRUE(tree.isExpanded(a));
    EXPECT_EQ(tree.SelectedPath(), folder.Path("z/inner"));
    EXPECT_EQ(tree.model()->rowCount(a.parent()), 3);
}

TEST(FolderBrowsing, WhatIsNotHighlightedIsNoTarget)
{
    TTestFolder folder;
    folder.MakeFolder("a");
    TFolderBrowser browser;
    TFolderTree tree;
    tree.SetBrowser(&browser);
    ASSERT_TRUE(browser.BrowseTo(folder.Path("a")));
    EXPECT_TRUE(tree.IsOnMovable());
    tree.clearSelection(); // as a click beside the folders does
    EXPECT_FALSE(tree.IsOnMovable() || tree.EditSelected());
    EXPECT_EQ(tree.SelectedPaths(), QStringList());
    QKeyEvent rename(QEvent::KeyPress, Qt::Key_F2, Qt::NoModifier);
    QCoreApplication::sendEvent(&tree, &rename);
    EXPECT_FALSE(tree.IsEditing());
}

TEST(FolderBrowsing, AFolderOpensUnderDraggedFiles)
{
    TTestFolder folder;
    for (int number = 10; number < 50; ++number) // all beside each other
        folder.MakeFolder(QStringLiteral("%1/inner").arg(number));
    TFolderBrowser browser;
    TFolderTree tree;
    tree.SetBrowser(&browser);
    tree.resize(300, 500);
    tree.show();
    ASSERT_TRUE(browser.BrowseTo(folder.Path("30")));
    ASSERT_TRUE(WaitFor([&] { return tree.model()->rowCount(tree.currentIndex().parent()) == 40; }));
    tree.ScrollToSelected();
    QMimeData data;
    data.setUrls({ QUrl::fromLocalFile(folder.Path("10")) });
    const QPersistentModelIndex target(tree.currentIndex());
    const auto drag = [&] {
        QDragMoveEvent move(tree.visualRect(target).center(), Qt::CopyAction, &data, Qt::LeftButton, {});
        QCoreApplication::sendEvent(tree.viewport(), &move);
    };
    QDragEnterEvent enter({}, Qt::CopyAction, &data, Qt::LeftButton, {});
    QCoreApplication::sendEvent(tree.viewport(), &enter);
    drag();
    ASSERT_TRUE(QDir(folder.Path("45")).removeRecursively()); // meanwhile another one vanishes
    EXPECT_TRUE(WaitFor([&] { return tree.isExpanded(target); }));
    drag();
    EXPECT_FALSE(WaitFor([&] { return !tree.isExpanded(target); }, 1500)); // and it stays open
}

TEST(FolderBrowsing, TheFirstSubfolderIsSeenAtOnce)
{
    TTestFolder folder;
    folder.MakeFolder("a");
    TFolderBrowser browser;
    TFolderTree tree;
    tree.SetBrowser(&browser);
    ASSERT_TRUE(browser.BrowseTo(folder.Path("a")));
    ASSERT_TRUE(WaitFor([&] { return !tree.model()->hasChildren(tree.currentIndex()); }));
    browser.Files().Adopt(folder.MakeFolder("a/b"));
    EXPECT_TRUE(tree.model()->hasChildren(tree.currentIndex()));
}

TEST(FolderBrowsing, AFolderThatAnotherProgramRenamesStaysShownWithItsSelection)
{
    TTestFolder folder;
    for (const char* name : { "album/a.jpg", "album/b.jpg", "album/sub/c.jpg" })
        folder.Write(name);
    TFolderBrowser browser;
    TFolderTree tree;
    TFileList list(elsReport);
    tree.SetBrowser(&browser);
    list.SetBrowser(&browser);
    ASSERT_TRUE(browser.BrowseTo(folder.Path("album")));
    browser.Files().FinishReading();
    browser.Files().SetExpanded(0, true);
    ASSERT_TRUE(WaitFor([&] { return list.SelectPath(folder.Path("album/sub/c.jpg")); }));
    const QPersistentModelIndex album(tree.currentIndex());
    tree.expand(album);
    WaitFor([] { return false; }, 300); // until the folders around it are watched
    ASSERT_TRUE(QDir().rename(folder.Path("album"), folder.Path("trip")));
    folder.Write("album/b.jpg", "another");
    EXPECT_TRUE(WaitFor([&] { return tree.SelectedPath() == folder.Path("trip"); }));
    EXPECT_EQ(list.SelectedPath(), folder.Path("trip/sub/c.jpg"));
    EXPECT_TRUE(album == tree.currentIndex() && tree.isExpanded(album));
    EXPECT_EQ(browser.History().Item(0), folder.Path("trip"));
    EXPECT_FALSE(browser.History().CanGoForward() || browser.History().CanGoBack());
    folder.Write("trip/d.jpg");
    EXPECT_TRUE(WaitFor([&] { return list.Count() == 5; }));
}

// Whatever is done to their names, and however quickly, everybody goes with the folder that was shown.
TEST(FolderBrowsing, FoldersThatExchangeNamesStayWhatTheyAre)
{
    TTestFolder folder;
    for (const QString& name : { "a", "b", "c" })
        for (const QString& file : { "1.jpg", "2.jpg", "sub/3.jpg", "tub/3.jpg" })
            folder.Write(name + '/' + file, name.toUtf8() + file.toUtf8());
    TFolderBrowser browser;
    TFolderTree tree;
    TFileList list(elsReport);
    tree.SetBrowser(&browser);
    list.SetBrowser(&browser);
    ASSERT_TRUE(browser.BrowseTo(folder.Path("a")));
    browser.Files().FinishReading();
    browser.Files().SetExpanded(0, true);
    ASSERT_TRUE(WaitFor([&] { return list.Count() == 5; }));
    WaitFor([] { return false; }, 300); // until the folders around it are watched
    const auto move = [&](const QString& from, const QString& to) {
        ASSERT_TRUE(QDir().rename(folder.Path(from), folder.Path(to)));
    };
    QString shown = "a";
    for (const int pause : { 0, 1, 5, 30, 250 })
        for (const QString& file : { "2.jpg", "sub/3.jpg" }) {
            SCOPED_TRACE(pause);
            ASSERT_TRUE(WaitFor([&] { return list.SelectPath(folder.Path(shown + '/' + file)); }));
            for (const auto& [from, to] : { std::pair("a", "x"), { "b", "a" }, { "c", "b" }, { "x", "c" } }) {
                move(from, to);
                WaitFor([] { return false; }, pause);
            }
            for (const auto& [from, to] : { std::pair("sub", "x"), { "tub", "sub" }, { "x", "tub" } })
                for (const QString& name : { "a", "b", "c" })
                    move(name + '/' + from, name + '/' + to);
            const auto check = [&] {
                const QStringList selected = list.SelectedPaths();
                EXPECT_TRUE(
                    selected.isEmpty() || folder.Read(selected[0].mid(folder.Path().size() + 1)) == "a" + file.toUtf8())
                    << selected.join(' ').toStdString();
                return !selected.isEmpty();
            };
            MovedFiles().BeginCommand();
            check();
            shown = shown == "a" ? "c" : shown == "b" ? "a" : "b";
            EXPECT_TRUE(WaitFor([&] { return tree.SelectedPath() == folder.Path(shown); }));
            WaitFor([] { return false; }, 500); // and all has been read again
            EXPECT_EQ(browser.Folder(), folder.Path(shown));
            EXPECT_EQ(tree.SelectedPath(), folder.Path(shown));
            EXPECT_EQ(browser.History().Item(0), folder.Path(shown));
            EXPECT_TRUE(check() || pause < 250); // of faster changes a busy machine may lose the selection
            for (const auto& [from, to] : { std::pair("sub", "x"), { "tub", "sub" }, { "x", "tub" } })
                for (const QString& name : { "a", "b", "c" })
                    move(name + '/' + from, name + '/' + to);
            WaitFor([] { return false; }, 500);
        }
}

TEST(FolderBrowsing, ADeletedFolderStaysThePlaceShown)
{
    TTestFolder folder;
    folder.MakeFolder("a");
    folder.MakeFolder("b");
    TFolderBrowser browser;
    TFolderTree tree;
    tree.SetBrowser(&browser);
    ASSERT_TRUE(browser.BrowseTo(folder.Path("a")));
    ASSERT_TRUE(QDir().rmdir(folder.Path("a")));
    EXPECT_TRUE(WaitFor([&] { return tree.SelectedPath().isEmpty() && browser.Files().State() != fsReady; }));
    EXPECT_EQ(browser.Folder(), folder.Path("a"));
    folder.MakeFolder("a");
    EXPECT_TRUE(WaitFor([&] { return tree.SelectedPath() == folder.Path("a"); }));
}

TEST(FolderHistory, RecentFoldersSurviveWithAnyName)
{
    TTestFolder folder;
    TFolderHistory history;
    QString odd = folder.MakeFolder("two\nlines; 100%");
    history.Add(odd);
    history.Add("/gone");
    ASSERT_TRUE(history.SaveToFile(folder.Path("recent")));
    TFolderHistory again;
    ASSERT_TRUE(again.LoadFromFile(folder.Path("recent")));
    EXPECT_EQ(again.RecentFolders(), QStringList({ "/gone", odd }));
    EXPECT_EQ(again.NewestThatExists(), odd);
}
