#include "platform/FreeName.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

#include <cerrno>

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
