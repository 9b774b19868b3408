#include "controls/files/list/FileList.h"

#include "tests/controls/files/Fixture.h"
#include "tests/support/Mouse.h"

TEST(FileListInput, ADoubleClickOpensOnlyWhatWasClickedFirst)
{
    TTestFolder folder;
    const QString a = folder.Write("a.txt"), b = folder.Write("b.txt");
    TFolderBrowser browser;
    TDetailsList list;
    list.SetBrowser(&browser);
    list.show();
    ASSERT_TRUE(browser.BrowseTo(folder.Path()));
    ASSERT_TRUE(browser.Files().FinishReading());
    QStringList opened;
    QObject::connect(&list, &TFileList::ItemDblClick, [&](const QString& path) { opened += path; });

    QCoreApplication::processEvents(); // the rows get their places
    const TMouse mouse { list.viewport() };
    const QPoint first = list.visualRect(browser.Files().index(0, fcName)).center();
    mouse.DoubleClick(first);
    EXPECT_EQ(opened, QStringList(a));
    mouse.Click(first);
    browser.Files().SetOrder({ fcName, Qt::DescendingOrder });
    mouse.Send(QEvent::MouseButtonDblClick, first);
    mouse.Release(first);
    EXPECT_EQ(opened, QStringList(a));
    EXPECT_EQ(list.SelectedPaths(), QStringList(b));
}
