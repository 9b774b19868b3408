#include "platform/RenameByGnome.h"

#include <QDir>
#include <QScopeGuard>
#include <QTemporaryDir>
#include <gtest/gtest.h>

#include <cerrno>
#include <fcntl.h>
#include <unistd.h>

TEST(RenameByGnome, TellsWhatTheServerHasDone)
{
    const QTemporaryDir tools, photos;
    const QByteArray path = qgetenv("PATH");
    const auto end = qScopeGuard([&path] { qputenv("PATH", path); });
    const int folder = open(qPrintable(photos.path()), O_PATH | O_DIRECTORY);
    const auto put = [&](const char* name) { return QFile(photos.filePath(name)).open(QIODevice::WriteOnly); };
    const auto rename = [&](const char* name, const char* newName) {
        return RenameByGnome(folder, name, folder, newName);
    };
    ASSERT_TRUE(put("photo") && put("taken") && QDir(photos.path()).mkdir("sub"));
    qputenv("PATH", QFile::encodeName(tools.path()));
    EXPECT_EQ(rename("photo", "new"), ENOPKG);

    const auto answer = [&](const char* script) {
        QFile gio(tools.filePath("gio"));
        ASSERT_TRUE(gio.open(QIODevice::WriteOnly | QIODevice::Truncate));
        gio.write("#!/bin/sh\n[ \"$1\" = rename ] || exit 2\n" + QByteArray(script));
        gio.setPermissions(QFile::ReadOwner | QFile::ExeOwner | QFile::WriteOwner);
    };
    const char* const move = "/bin/mv -nT \"$2\" \"${2%/*}/$3\"\n";
    answer(move);
    EXPECT_EQ(rename("photo", "a photo"), 0);
    EXPECT_TRUE(QFile::exists(photos.filePath("a photo")));
    answer((QByteArray(move) + "exit 1\n").constData()); // the connection broke before the answer
    EXPECT_EQ(rename("a photo", "photo"), 0);
    answer("exit 1\n");
    EXPECT_EQ(rename("photo", "taken"), EEXIST);
    EXPECT_EQ(rename("photo", "new"), EACCES);
    EXPECT_EQ(rename("gone", "new"), ENOENT);
    const int other = open(qPrintable(photos.filePath("sub")), O_PATH | O_DIRECTORY);
    EXPECT_EQ(RenameByGnome(folder, "photo", other, "photo"), EXDEV);
    close(other);
    close(folder);
}
