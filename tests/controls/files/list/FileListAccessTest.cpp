#include "controls/files/list/FileList.h"

#include "tests/controls/files/Fixture.h"

#include <QAccessible>

// A screen reader finds the files as rows with columns, and keeps hold of a file that moves to another row.
TEST(FileListAccess, FilesAreRowsOfATable)
{
    TTestFolder folder;
    folder.Write("b.txt");
    folder.Write("c.txt");
    TFolderBrowser browser;
    TDetailsList list;
    list.SetBrowser(&browser);
    list.show();
    ASSERT_TRUE(browser.BrowseTo(folder.Path()));
    ASSERT_TRUE(browser.Files().FinishReading());

    QAccessibleInterface& table = *QAccessible::queryAccessibleInterface(&list);
    ASSERT_TRUE(table.tableInterface());
    EXPECT_EQ(table.role(), QAccessible::Table);
    const int columns = table.tableInterface()->columnCount();
    EXPECT_EQ(table.childCount(), 3 * columns);
    EXPECT_EQ(table.child(0)->text(QAccessible::Name), "Name");
    EXPECT_EQ(table.child(0)->role(), QAccessible::ColumnHeader);

    list.SelectRow(1);
    QAccessibleInterface* file = table.child(2 * columns);
    EXPECT_EQ(file->text(QAccessible::Name), "c.txt");
    EXPECT_TRUE(file->state().selected);
    EXPECT_EQ(table.indexOfChild(file), 2 * columns);
    EXPECT_EQ(file->tableCellInterface()->columnHeaderCells(), QList { table.child(0) });
    EXPECT_EQ(table.childAt(file->rect().center().x(), file->rect().center().y()), file);

    browser.Files().Adopt(folder.Write("a.txt"));
    EXPECT_EQ(file->tableCellInterface()->rowIndex(), 2);
    EXPECT_EQ(table.tableInterface()->cellAt(2, 0), file);
    EXPECT_EQ(table.tableInterface()->selectedRows(), QList { 2 });
    const QAccessibleInterface* gone = table.tableInterface()->cellAt(9, 0); // Qt looks into it
    ASSERT_TRUE(gone);
    EXPECT_FALSE(gone->isValid());
    EXPECT_EQ(table.tableInterface()->rowDescription(-1), ""); // of the row that it says it is in

    list.SetViewStyle(elsThumbnail);
    EXPECT_EQ(table.role(), QAccessible::List);
    EXPECT_EQ(table.childCount(), 3);
    EXPECT_EQ(file->role(), QAccessible::ListItem);
}
