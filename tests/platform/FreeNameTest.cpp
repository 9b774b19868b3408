#include "platform/FreeName.h"

#include <QDir>
#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace {

TEST(FreeName, ManyNamesakesTakeFewQuestions)
{
    for (const int taken : { 1, 2, 3, 100, 8000 }) {
        int questions = 0;
        EXPECT_EQ(FreeNumber(2, [&](int number) { return ++questions, number <= taken; }), taken + 1);
        EXPECT_LE(questions, 30);
    }
}

TEST(FreeName, ALongNameGivesWayToItsNumber)
{
    const QString title(125, QChar(0xE4)); // of two bytes each
    EXPECT_EQ(FreeName((title + ".jpg").toUtf8()), (title.first(123) + " (2).jpg").toUtf8());
}

TEST(FreeName, ANameThatADiskRefusesSaysWhy)
{
    const QTemporaryDir folder;
    const QString name = folder.filePath("12:30.jpg");
    EXPECT_TRUE(WhyNotNamed(name, ENOENT).contains("\":\""));
    EXPECT_TRUE(WhyNotNamed(name, EINVAL).contains("\":\""));
    EXPECT_EQ(WhyNotNamed(name, ENOSPC), qt_error_string(ENOSPC));
    EXPECT_EQ(WhyNotNamed(folder.filePath("gone/12:30.jpg"), ENOENT), qt_error_string(ENOENT));
}

TEST(FreeName, MovingReplacesNothing)
{
    const QTemporaryDir folder;
    const auto path = [&](const char* name) { return QFile::encodeName(folder.filePath(name)); };
    const QDir dir(folder.path());
    for (const char* name : { "file", "other" })
        ASSERT_TRUE(QFile(folder.filePath(name)).open(QIODevice::WriteOnly));
    ASSERT_TRUE(dir.mkdir("folder") && dir.mkdir("empty") && QFile::link("nowhere", folder.filePath("link")));
    for (const char* taken : { "other", "empty", "link" }) {
        EXPECT_EQ(MoveWithoutReplacing(path("file"), path(taken)), EEXIST) << taken;
        EXPECT_EQ(MoveWithoutReplacing(path("folder"), path(taken)), EEXIST) << taken;
    }
    EXPECT_EQ(MoveWithoutReplacing(path("file"), path("new file")), 0);
    EXPECT_EQ(MoveWithoutReplacing(path("folder"), path("new folder")), 0);
    EXPECT_EQ(MoveWithoutReplacing(path("link"), path("new link")), 0);
    EXPECT_EQ(MoveWithoutReplacing(path("gone"), path("free")), ENOENT);
    const TFileId meant = IEIdOfFile(AT_FDCWD, path("new file")), other = IEIdOfFile(AT_FDCWD, path("new folder"));
    const auto move = [&](const TFileId& id) {
        return MoveWithoutReplacing(AT_FDCWD, path("new file").constData(), AT_FDCWD, path("free").constData(), id);
    };
    EXPECT_EQ(move(other), ESTALE);
    EXPECT_EQ(move(meant), 0);
    EXPECT_EQ(dir.entryList(QDir::AllEntries | QDir::System | QDir::NoDotAndDotDot, QDir::Name),
        QStringList({ "empty", "free", "new folder", "new link", "other" }));
}

} // namespace
