#include "controls/files/browser/FolderBrowser.h"

#include "tests/controls/files/Fixture.h"

TEST(FolderBrowser, AFolderHasItsSizeWhateverIsListed)
{
    TTestFolder folder;
    folder.Write("a.txt", QByteArray(3000, 'x'));
    TFolderBrowser browser;
    browser.Files().SetFileObjects(true, false, false);
    ASSERT_TRUE(browser.BrowseTo(folder.Path()));
    ASSERT_TRUE(browser.Files().FinishReading());
    qint64 size = -1;
    QObject::connect(
        &browser, &TFolderBrowser::FolderSizeKnown, [&size](const QString&, qint64 bytes) { size = bytes; });
    browser.AskFolderSize(folder.Path());
    EXPECT_TRUE(WaitFor([&size] { return size >= 0; }));
    EXPECT_EQ(size, 3000);
}
