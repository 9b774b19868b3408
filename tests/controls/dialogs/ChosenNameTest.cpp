#include "controls/dialogs/files/ChosenName.h"

#include "controls/dialogs/files/DeleteInDialog.h"
#include "tests/controls/files/Fixture.h"
#include "tests/support/Dialogs.h"
#include "tests/support/Messages.h"

#include <QCompleter>
#include <QDialogButtonBox>
#include <QFileDialog>
#include <QFileSystemModel>
#include <QLineEdit>
#include <QMessageBox>
#include <QPushButton>
#include <QStandardPaths>
#include <QTest>
#include <QTreeView>

namespace {

struct ChosenName : testing::Test
{
    // Lists a, b, c and d, files or folders.
    QFileDialog& Open(QFileDialog::FileMode mode, QFileDialog::AcceptMode acceptMode = QFileDialog::AcceptOpen)
    {
        Folder.emplace();
        for (const char* name : { "a", "b", "c", "d" })
            if (mode == QFileDialog::Directory)
                Folder->MakeFolder(name);
            else
                Folder->Write(name);
        Dialog = std::make_unique<QFileDialog>(nullptr, QString(), Folder->Path());
        Dialog->setOptions(QFileDialog::DontUseNativeDialog);
        Dialog->setViewMode(QFileDialog::Detail);
        Dialog->setFileMode(mode);
        Dialog->setAcceptMode(acceptMode);
        Dialog->show();
        KeepChosenName(*Dialog);
        EXPECT_TRUE(WaitFor([&] { return Listed() == "abcd"; }));
        return *Dialog;
    }

    QTreeView& List() { return Control<QTreeView>(*Dialog, "treeView"); }
    QLineEdit& Name() { return Control<QLineEdit>(*Dialog, "fileNameEdit"); }
    QModelIndex Row(int row) { return List().model()->index(row, 0, List().rootIndex()); }
    QString Listed()
    {
        QString names;
        for (int row = 0; Row(row).isValid(); ++row)
            names += Row(row).data().toString();
        return names;
    }
    void Click(int row)
    {
        List().setFocus();
        QTest::mouseClick(List().viewport(), Qt::LeftButton, {}, List().visualRect(Row(row)).center());
    }
    void TakeAway(const QString& name)
    {
        EXPECT_TRUE(QFile::remove(Folder->Path(name)) || QDir().rmdir(Folder->Path(name)));
        EXPECT_TRUE(WaitFor([&] { return !Listed().contains(name); }));
    }

    std::optional<TTestFolder> Folder;
    std::unique_ptr<QFileDialog> Dialog;
};

} // namespace

TEST_F(ChosenName, TheNeighbourOfAFileThatGoesIsNotChosen)
{
    for (const auto mode :
        { QFileDialog::AnyFile, QFileDialog::ExistingFile, QFileDialog::ExistingFiles, QFileDialog::Directory }) {
        SCOPED_TRACE(mode);
        const bool isSaving = mode == QFileDialog::AnyFile;
        QFileDialog& dialog = Open(mode, isSaving ? QFileDialog::AcceptSave : QFileDialog::AcceptOpen);
        dialog.setOption(QFileDialog::DontConfirmOverwrite);
        Click(1);
        TakeAway("b");
        EXPECT_EQ(Name().text(), "b");
        EXPECT_EQ(dialog.selectedFiles(), QStringList(Folder->Path("b")));
        QTest::keyClick(&List(), Qt::Key_Down); // goes on from where it was
        EXPECT_EQ(Name().text(), "c");

        Click(0);
        TakeAway("a");
        QString told;
        if (!isSaving)
            WhenShown({}, [&told](QDialog& message) { told = dynamic_cast<QMessageBox&>(message).text(); });
        QTest::keyClick(&List(), Qt::Key_Return);
        EXPECT_EQ(told.section('\n', 0, 0), isSaving ? "" : "a");
        EXPECT_EQ(dialog.isVisible(), !isSaving);
        EXPECT_EQ(dialog.directory().path(), Folder->Path());
    }
}

TEST_F(ChosenName, WhoTypesIsNotDisturbedByFilesThatComeAndGo)
{
    const QFileDialog& dialog = Open(QFileDialog::AnyFile, QFileDialog::AcceptSave);
    Click(1);
    Name().setFocus();
    Name().selectAll();
    QTest::keyClicks(&Name(), "new");
    Name().setSelection(1, 1);
    TakeAway("b");
    TakeAway("a");
    EXPECT_EQ(Name().selectedText(), "e");
    EXPECT_EQ(dialog.selectedFiles(), QStringList(Folder->Path("new")));
}

TEST_F(ChosenName, ArrowKeysGoOnAmongTheProposalsWhileFilesCome)
{
    Open(QFileDialog::AnyFile, QFileDialog::AcceptSave);
    for (const char* name : { "lake 1", "lake 2" })
        Folder->Write(name);
    EXPECT_TRUE(WaitFor([&] { return Listed().contains("lake 2"); }));
    Name().setFocus();
    QTest::keyClicks(&Name(), "lak");
    QAbstractItemView& proposals = *Name().completer()->popup();
    EXPECT_TRUE(WaitFor([&] { return proposals.isVisible(); }));
    QTest::keyClick(&proposals, Qt::Key_Down);
    EXPECT_EQ(Name().text(), "lake 1");
    Folder->Write("other");
    EXPECT_TRUE(WaitFor([&] { return Listed().contains("other"); }));
    QCoreApplication::processEvents();
    QTest::keyClick(&proposals, Qt::Key_Down);
    EXPECT_EQ(Name().text(), "lake 2");
}

TEST_F(ChosenName, AFileThatIsRenamedInTheDialogIsNotReplaced)
{
    const QFileDialog& dialog = Open(QFileDialog::AnyFile, QFileDialog::AcceptSave);
    Click(1);
    auto& files = *dialog.findChild<QFileSystemModel*>();
    EXPECT_TRUE(files.setData(files.index(Folder->Path("b")), "old", Qt::EditRole));
    EXPECT_EQ(dialog.selectedFiles(), QStringList(Folder->Path("b")));
}

TEST_F(ChosenName, WhatWasAgreedToCounts)
{
    QFileDialog& dialog = Open(QFileDialog::AnyFile, QFileDialog::AcceptSave);
    dialog.hide();
    WhenShown("QFileDialog", [&](QDialog& shown) {
        Click(1);
        WhenShown({}, [&](QDialog& question) {
            List().setCurrentIndex(Row(2)); // whatever it shows by now
            dynamic_cast<QMessageBox&>(question).button(QMessageBox::Yes)->click();
        });
        shown.accept();
    });
    EXPECT_EQ(WaitForFiles(dialog), QStringList(Folder->Path("b")));
}

TEST_F(ChosenName, WhoOpensAllThatIsMarkedGetsTheFiles)
{
    enum TWay { ByButton, InList, InName };
    for (const TWay way : { ByButton, InList, InName }) {
        QFileDialog& dialog = Open(QFileDialog::ExistingFiles);
        for (const char* name : { "Album", "Beach" })
            Folder->MakeFolder(name);
        EXPECT_TRUE(WaitFor([&] { return Listed() == "AlbumBeachabcd"; }));
        Click(0);
        List().selectAll();
        if (way == ByButton)
            dialog.findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Open)->click();
        else
            QTest::keyClick(way == InList ? static_cast<QWidget*>(&List()) : &Name(), Qt::Key_Return);
        EXPECT_EQ(dialog.result(), QDialog::Accepted);
        EXPECT_EQ(dialog.selectedFiles().size(), 4);
    }
}

TEST_F(ChosenName, EnterAfterAnotherNameForAFileOpensNothing)
{
    QFileDialog& dialog = Open(QFileDialog::ExistingFiles);
    Click(1);
    List().edit(Row(1));
    auto* const name = List().viewport()->findChild<QLineEdit*>();
    ASSERT_TRUE(name);
    name->setText("e");
    QTest::keyClick(name, Qt::Key_Return);
    EXPECT_TRUE(WaitFor([&] { return Folder->Names() == QStringList({ "a", "c", "d", "e" }); }));
    EXPECT_TRUE(dialog.isVisible());
}

TEST_F(ChosenName, DeleteMovesWhatIsMarkedToTheTrash)
{
    const TTestFolder home;
    QStandardPaths::setTestModeEnabled(false);
    qputenv("XDG_DATA_HOME", home.Path().toUtf8());
    TMessageCatcher messages;
    const auto remove = [&](const char* answer) {
        messages.Answer = answer;
        messages.Texts.clear();
        Dialog->activateWindow(); // after a question nobody else does it here
        EXPECT_TRUE(QTest::qWaitForWindowActive(Dialog.get()));
        QTest::keyClick(&List(), Qt::Key_Delete);
        return messages.Texts.join('|');
    };
    for (const auto mode : { QFileDialog::AnyFile, QFileDialog::Directory }) {
        QFileDialog& dialog = Open(mode);
        DeleteToTrash(dialog);
        List().setFocus();
        EXPECT_EQ(remove("Move to Trash"), ""); // nothing is marked, or the folder that is shown
        Click(1);
        dialog.setOption(QFileDialog::ReadOnly);
        EXPECT_EQ(remove("Move to Trash"), "");
        dialog.setOption(QFileDialog::ReadOnly, false);
        EXPECT_EQ(remove("Cancel").section('\n', 0, 0), "Move \"b\" to the trash?");
        EXPECT_FALSE(remove("Move to Trash").contains('|'));
        EXPECT_TRUE(WaitFor([&] { return Listed() == "acd"; }));
        EXPECT_FALSE(List().selectionModel()->hasSelection());
        EXPECT_EQ(home.Names("Trash/files").size(), mode == QFileDialog::AnyFile ? 1 : 2);
    }
}

TEST_F(ChosenName, ARenamedPhotoKeepsItsExtension)
{
    Open(QFileDialog::ExistingFile);
    Folder->Write("e.jpg");
    ASSERT_TRUE(WaitFor([&] { return Row(4).isValid(); }));
    Click(4);
    QTest::keyClick(&List(), Qt::Key_F2);
    auto* const editor = List().findChild<QLineEdit*>();
    ASSERT_TRUE(editor);
    QTest::keyClicks(editor, "Rome 24.12.2026"); // all was marked
    QTest::keyClick(editor, Qt::Key_Return);
    EXPECT_TRUE(WaitFor([&] { return QFile::exists(Folder->Path("Rome 24.12.2026.jpg")); }));
}
