#include "tests/viewer/Fixture.h"

#include "controls/files/transfer/FileOperations.h"
#include "controls/widgets/ProgressWindow.h"
#include "platform/TextFile.h"
#include "viewer/commands/FileListing.h"
#include "viewer/commands/ShellToolbar.h"

#include <QHeaderView>
#include <QLineEdit>
#include <QToolButton>

using ViewerCommands = TViewerTest;

TEST_F(ViewerCommands, SelectAllThenDeleteTakesWhatLooksSelectedAndAFolderIsAskedFor)
{
    for (const char* name : { "trip/a.png", "trip/b.png", "trip/notes.txt" })
        Pictures.Write(name);
    Start({ Pictures.Path("trip") });
    TMessageCatcher messages;
    Panes().Tree().setFocus();
    Press(Qt::Key_Delete);
    ASSERT_EQ(messages.Texts.size(), 1);
    EXPECT_TRUE(messages.Texts[0].contains("\"trip\" holds 3 items")) << qPrintable(messages.Texts[0]);
    EXPECT_FALSE(LongWorkRunning());

    Form->activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(Form.get()));
    Press(Qt::Key_A, Qt::ControlModifier);
    messages.Answer = "Delete";
    Press(Qt::Key_Delete, Qt::ShiftModifier);
    ASSERT_TRUE(WaitFor([] { return !LongWorkRunning(); }));
    EXPECT_EQ(Pictures.Names("trip"), QStringList("notes.txt"));
}

TEST_F(ViewerCommands, WhatIsSelectedBesidePicturesTakesNoCommandAway)
{
    for (const char* name : { "1.avi", "2.png", "3.png", "4.mp4" })
        Pictures.Write(name);
    Pictures.MakeFolder("0.jpg");
    Start();
    Trigger("FilterPopupMenuFilter3");
    ASSERT_TRUE(Panes().Browser().Files().FinishReading());
    Trigger("SelectAll1");
    ASSERT_EQ(List().SelectedCount(), 5);
    EXPECT_EQ(Panes().SelectedPaths().size(), 4);
    EXPECT_EQ(Panes().SelectedPath(), Pictures.Path("2.png"));
    for (const char* command :
        { "Work1", "RenameSelected1", "SetImageInfo1", "GenerateImageInfotoCSV1", "AddToFavorites1", "EmailSelected1" })
        EXPECT_TRUE(Form->Commands()[command].isEnabled()) << command;
}

TEST_F(ViewerCommands, TheFilmsThatAllPicturesOfACardLeaveBehindAreListedAsTheLineSays)
{
    for (const char* name : { "1.png", "2.png", "3.mov" })
        Pictures.Write(name);
    Start();
    Trigger("SelectAll1");
    Trigger("Copy1");
    PasteFiles(Form.get(), Home.MakeFolder("album"));
    TCommands& commands = Form->Commands();
    QStringList way;
    for (const QAction* step : { commands.Menu("View1").menuAction(), commands.Menu("FilterPopupMenu").menuAction(),
             &commands["FilterPopupMenuFilter3"] })
        way += step->text().remove('&');
    EXPECT_TRUE(WaitFor([&] { return BoxInBar(way.join(" \u203A ")); }));
    Trigger("FilterPopupMenuFilter3");
    ASSERT_TRUE(Panes().Browser().Files().FinishReading());
    List().SelectPath(Pictures.Path("3.mov"));
    EXPECT_EQ(Panes().SelectedPath(), Pictures.Path("3.mov"));
    EXPECT_TRUE(commands["Play1"].isEnabled());
}

TEST_F(ViewerCommands, RefreshBringsToItsPlaceWhatWasWrittenToWhileSomebodyWalkedTheList)
{
    const QString first = Pictures.Write("1.png", "1"), second = Pictures.Write("2.png", "22");
    Start();
    List().setFocus();
    List().Files()->SetOrder({ fcSize, Qt::AscendingOrder });
    List().SelectPath(first);
    Pictures.Write("1.png", "333");
    ASSERT_TRUE(WaitFor([&] { return List().Files()->Entry(0).Size == 3; }));
    Press(Qt::Key_F5);
    EXPECT_TRUE(WaitFor([&] { return List().PathAt(0) == second && List().PathAt(1) == first; }));
}

TEST_F(ViewerCommands, KeysEditANameInsteadOfFiles)
{
    const QString path = Pictures.Write("abc.png");
    Start();
    List().SelectPath(path);
    for (const Qt::Key key : { Qt::Key_F2, Qt::Key_Home, Qt::Key_Delete, Qt::Key_Return })
        Press(key);
    EXPECT_TRUE(WaitFor([&] { return Pictures.Names() == QStringList("bc.png"); }));
}

TEST_F(ViewerCommands, WhoeverLooksAtAPhotoOrAtTheTitlesOfItsListMeansIt)
{
    const QString a = Pictures.WritePicture("a.png"), b = Pictures.WritePicture("b.png"),
                  c = Pictures.WritePicture("c.png");
    Start();
    List().SelectPath(a);
    PreviewPicture().setFocus();
    Press(Qt::Key_Delete);
    EXPECT_TRUE(WaitFor([&] { return !QFile::exists(a) && List().SelectedPath() == b; }));
    List().Header()->setFocus();
    Press(Qt::Key_Delete);
    EXPECT_TRUE(WaitFor([&] { return !QFile::exists(b) && List().SelectedPath() == c; }));
    Trigger("ExpandedView1"); // nobody sees there what is chosen
    PreviewPicture().setFocus();
    Press(Qt::Key_Delete);
    EXPECT_FALSE(Form->Commands()["Delete1"].isEnabled());
    EXPECT_TRUE(QFile::exists(c));
}

TEST_F(ViewerCommands, TheFilterGoesWithItsTextAndTheKeysGoBackToTheList)
{
    Pictures.Write("a.png");
    Pictures.Write("b.jpg");
    Start();
    Trigger("ShowFilterButton");
    auto& field = *Form->findChild<QLineEdit*>("EditFilter");
    EXPECT_TRUE(field.hasFocus());
    field.setText("*.jpg");
    Press(Qt::Key_Return);
    EXPECT_TRUE(WaitFor([&] { return List().Count() == 1; }));
    field.findChild<QToolButton*>()->click();
    EXPECT_TRUE(WaitFor([&] { return List().Count() == 2; }));
    Trigger("ShowFilterButton");
    EXPECT_TRUE(List().hasFocus());
}

TEST_F(ViewerCommands, TheShellToolBarKeepsTwentyFolders)
{
    QStringList folders;
    for (int number = 1; number <= 25; ++number)
        folders += Pictures.MakeFolder(QString::number(number));
    ASSERT_TRUE(WriteFolderList(SettingsFile("ViewerToolBarSettings.cfg"), folders));
    Start();
    auto& bar = *Form->findChild<TShellToolbar*>();
    Trigger("AddShellToolBarButton");
    EXPECT_EQ(bar.Folders(), folders.first(20));
    Trigger("RemoveShellButton2");
    EXPECT_EQ(Form->Commands()["RemoveShellButton2"].text(), "2. 3");
    bar.actions()[1]->trigger();
    EXPECT_EQ(Panes().ShownFolder(), folders[2]);
    Press(Qt::Key_R, Qt::ControlModifier | Qt::AltModifier);
    Trigger("AddShellToolBarButton");
    Form->close();
    EXPECT_EQ(ReadFolderList(SettingsFile("ViewerToolBarSettings.cfg")), QStringList(folders[2]));
}

TEST_F(ViewerCommands, ListingsEscapeNamesAndHaveTheirEncodings)
{
    Pictures.Write("<i>{ä},\"x\\.png");
    Start();
    const std::tuple<TListingForm, QByteArray, QString> cases[] = {
        { lfHtml, "\xef\xbb\xbf<!DOCTYPE HTML>\r\n", "<td>&lt;i&gt;{ä},&quot;x\\.png</td>" },
        { lfUnicode, "\xff\xfeN", "\r\n<i>{ä},\"x\\.png\t1 KB\t" },
        { lfRtf, "{\\rtf1", " <i>\\{\\u228?\\},\"x\\\\.png\\cell" },
        { lfCsv, "\xef\xbb\xbfName,Size,", "\r\n\"<i>{ä},\"\"x\\.png\",1 KB," },
        { lfText, "Name\tSize\tType\tDate Modified\r\n", "{ä}" },
    };
    for (const auto& [form, beginning, part] : cases) {
        const QByteArray content = ListingContent(List(), form);
        EXPECT_TRUE(content.startsWith(beginning) && IEDecodeText(content).contains(part)) << content.constData();
    }
    EXPECT_EQ(ListingFileName("/a/list.txt", lfCsv), "/a/list.csv");
    EXPECT_EQ(ListingFileName("/a.b/list", lfRtf), "/a.b/list.rtf");
    EXPECT_EQ(ListingFileName("/a.b/list", lfHtml), "/a.b/list.html");
    EXPECT_EQ(ListingFileName("/a/list.htm", lfHtml), "/a/list.htm");
}

TEST_F(ViewerCommands, AListingTellsOfPicturesThatWereNeverInSight)
{
    for (int number = 100; number < 200; ++number)
        Pictures.WritePicture(QStringLiteral("%1.png").arg(number), { 7, 5 });
    Start();
    List().Header()->showSection(fcDimensions);
    ASSERT_TRUE(CompleteListing(List(), {}));
    EXPECT_EQ(ListingContent(List(), lfText).count(List().Files()->Text(0, fcDimensions).toUtf8() + "\r\n"), 100);
}

// A script stands in for the desktop's program, and asks as that does.
TEST_F(ViewerCommands, ANetworkDriveGetsItsPasswordThroughThePipe)
{
    QFile::setPermissions(Home.Write("bin/gio",
                              "#!/bin/sh\nprintf 'Password required\\nUser [me]: '; read user\n"
                              "while printf 'Password: '; read word; do [ \"$word\" = right ] && break; done\n"
                              "echo \"$*\" > \"$0.arguments\"\n"),
        QFile::ReadOwner | QFile::ExeOwner);
    const QByteArray path = qgetenv("PATH");
    qputenv("PATH", Home.Path("bin").toUtf8() + ':' + path);
    Start();
    QTimer::singleShot(0, [] {
        auto& dialog = *QApplication::activeModalWidget();
        const auto connectWith = [&](const char* password) {
            dialog.findChild<QLineEdit*>("Password")->setText(password);
            Q_EMIT dialog.findChild<QDialogButtonBox*>()->accepted();
        };
        dialog.findChild<QLineEdit*>("Address")->setText("\\\\nas\\my photos");
        connectWith("wrong");
        EXPECT_TRUE(WaitFor([&] { return dialog.findChild<QLabel*>()->text().contains("refuses"); }));
        connectWith("right");
    });
    Trigger("MapNetworkDrive1");
    qputenv("PATH", path);
    EXPECT_EQ(Home.Read("bin/gio.arguments"), "mount smb://nas/my%20photos\n");
}
