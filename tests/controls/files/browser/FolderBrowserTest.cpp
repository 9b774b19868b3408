#include "controls/files/browser/FolderBrowser.h"

#include "tests/controls/files/Fixture.h"

#include <cerrno>
#include <sys/inotify.h>
#include <sys/syscall.h>
#include <unistd.h>

static bool AreWatchesUsedUp = false; // by other programs

extern "C" int inotify_add_watch(int queue, const char* path, uint32_t events) noexcept
{
    if (AreWatchesUsedUp)
        errno = ENOSPC;
    return AreWatchesUsedUp ? -1 : int(syscall(SYS_inotify_add_watch, queue, path, events));
}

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

TEST(FolderBrowser, AFolderThatCannotBeWatchedIsReadAgainWhenItsWindowIsUsed)
{
    const QScopedValueRollback usedUp(AreWatchesUsedUp, true);
    const TTestFolder folder;
    TFolderBrowser browser;
    ASSERT_TRUE(browser.BrowseTo(folder.Path()));
    ASSERT_TRUE(browser.Files().FinishReading());
    const QString added = folder.Write("new.txt");
    Q_EMIT qGuiApp->applicationStateChanged(Qt::ApplicationActive);
    EXPECT_TRUE(WaitFor([&] { return browser.Files().RowOf(added) >= 0; }));
}
