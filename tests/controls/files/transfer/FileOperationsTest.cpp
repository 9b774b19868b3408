#include "controls/files/transfer/FileOperations.h"

#include "controls/commands/Occasion.h"
#include "controls/files/transfer/TransferWindow.h"
#include "controls/widgets/ProgressWindow.h"
#include "tests/controls/files/Fixture.h"
#include "tests/support/Messages.h"

#include <QClipboard>
#include <QMimeData>
#include <QStandardPaths>
#include <QUrl>
#include <QWidget>

#include <sys/stat.h>

TEST(FileOperations, PastesTheFilesOfThisMachineThatAreNamed)
{
    const TTestFolder folder;
    const QString to = folder.MakeFolder("to");
    const auto address = [&](const char* host, const char* name) {
        return QUrl(QStringLiteral("file://%1%2").arg(host, folder.Path(name)));
    };
    for (const char* name : { "a", "b", "c", "d" })
        folder.Write(name);
    auto* data = new QMimeData;
    data->setUrls({ address("", "a"), address("localhost", "b"), address("elsewhere", "c"), address("", "d%00e") });
    QGuiApplication::clipboard()->setMimeData(data);
    QWidget window;
    PasteFiles(&window, to);
    EXPECT_TRUE(WaitFor([&] { return folder.Names("to").size() >= 2; }));
    EXPECT_EQ(folder.Names("to"), QStringList({ "a", "b" }));
}

TEST(FileOperations, AnotherSpellingNeverTakesTheNameOfAnotherFile)
{
    const TTestFolder folder;
    const TFile a = IEFileAt(folder.Write("a", "one"));
    folder.Write("A", "another");
    EXPECT_NE(RenameFile(a, "A"), QString());
    EXPECT_EQ(folder.Read("a") + folder.Read("A"), "oneanother");
    QFile::remove(folder.Path("A"));
    EXPECT_EQ(RenameFile(a, "A"), QString());
    EXPECT_EQ(folder.Names(), QStringList("A"));
}

TEST(FileOperations, WhatWasCutIsPastedAlsoFromAnotherVolume)
{
    const TTestFolder folder;
    const QTemporaryDir other("/dev/shm/transferXXXXXX");
    const QString a = folder.Write("a");
    PutFilesOnClipboard({ IEFileAt(a) }, true);
    QWidget window;
    bool isDone = false;
    StartTransfer(&window, TFileTransfer::Move, { a }, other.path(), [&isDone] { isDone = true; });
    EXPECT_TRUE(WaitFor([&] { return isDone; }));
    PasteFiles(&window, folder.MakeFolder("to"));
    EXPECT_TRUE(WaitFor([&] { return QDir(other.path()).isEmpty(); }));
    EXPECT_EQ(folder.Names("to"), QStringList("a"));
}

TEST(FileOperations, WhatCouldNotBeMovedCanBePastedElsewhere)
{
    const TTestFolder folder;
    const QString to = folder.MakeFolder("to");
    PutFilesOnClipboard({ IEFileAt(folder.Write("a")), IEFileAt(folder.Write("b")) }, true);
    TMessageCatcher messages;
    QWidget window;
    const auto paste = [&](const QString& target) {
        PasteFiles(&window, target);
        EXPECT_TRUE(WaitFor([] { return !LongWorkRunning(); }));
    };
    paste(folder.Path("gone"));
    EXPECT_TRUE(WaitFor([] { return QGuiApplication::clipboard()->mimeData() != nullptr; }));
    EXPECT_EQ(folder.Names(), QStringList({ "a", "b", "to" }));
    paste(to);
    EXPECT_EQ(folder.Names("to"), QStringList({ "a", "b" }));
    paste(folder.MakeFolder("other")); // what was moved stays there
    EXPECT_EQ(folder.Names("to"), QStringList({ "a", "b" }));
}

TEST(FileOperations, WhatFileManagersHaveCutIsMoved)
{
    const TTestFolder folder;
    const QString to = folder.MakeFolder("to");
    QWidget window;
    for (const auto& [format, says] : { std::pair("x-special/gnome-copied-files", "cut\n"),
             { "x-special/mate-copied-files", "cut\n" }, { "application/x-kde-cutselection", "1" } }) {
        auto* data = new QMimeData;
        data->setUrls({ QUrl::fromLocalFile(folder.Write("a")) });
        data->setData(format, says);
        QGuiApplication::clipboard()->setMimeData(data);
        PasteFiles(&window, to);
        EXPECT_TRUE(WaitFor([] { return !LongWorkRunning(); })); // the name is there before it is done
        EXPECT_EQ(folder.Names("to"), QStringList("a")) << format;
        EXPECT_EQ(folder.Names(), QStringList("to")) << format;
        QFile::remove(to + "/a");
    }
}

TEST(FileOperations, WhatTheTrashRefusesIsToldOnce)
{
    const TTestFolder folder;
    QWidget window;
    window.resize(800, 600);
    window.show();
    for (const char* name : { "a\uFFFD", "b\uFFFD", "c\uFFFD" }) // no valid UTF-8
        EXPECT_TRUE(DeleteFiles(&window, { { folder.Path(name), {} } }, false));
    EXPECT_TRUE(WaitFor([] { return !QuietWorkRunning() && BoxInBar(); }));
    EXPECT_EQ(BoxInBar()->informativeText().count(QChar::ReplacementCharacter), 3);
    delete BoxInBar();
}

TEST(FileOperations, TheQuestionCountsNamesInAnOldEncoding)
{
    const TTestFolder folder;
    const QByteArray trip = QFile::encodeName(folder.MakeFolder("trip"));
    for (const char* name : { "/caf\xE8.jpg", "/caf\xE9.jpg" })
        ASSERT_EQ(mkdir((trip + name).constData(), 0700), 0);
    TMessageCatcher messages;
    messages.Answer = "Cancel";
    QWidget window;
    EXPECT_FALSE(DeleteFiles(&window, { IEFileAt(folder.Path("trip")) }, true));
    EXPECT_TRUE(messages.Texts.value(0).contains("holds 2 items")) << qPrintable(messages.Texts.join('|'));
}

TEST(FileOperations, WhatTheTrashRefusesCanBeDeletedForGood)
{
    const TTestFolder folder;
    QStandardPaths::setTestModeEnabled(false);
    qputenv("XDG_DATA_HOME", folder.Path("data").toUtf8());
    folder.Write("data/Trash/files/a");
    folder.Write("stays");
    TMessageCatcher messages;
    messages.Answer = "Move to Trash";
    QWidget window;
    EXPECT_TRUE(DeleteFiles(&window, { IEFileAt(folder.Path("data")) }, false)); // the trash lies in it
    messages.Answer = "Delete for Good";
    EXPECT_TRUE(WaitFor([&] { return folder.Names() == QStringList("stays"); }))
        << qPrintable(messages.Texts.join('|'));
}
