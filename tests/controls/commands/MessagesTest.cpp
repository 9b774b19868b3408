#include "controls/commands/Messages.h"

#include "tests/support/Messages.h"

#include <gtest/gtest.h>

TEST(Messages, AQuestionAboutManyFilesShowsTen)
{
    QStringList paths;
    for (int i = 0; i < 202; ++i)
        paths += QStringLiteral("/photos/%1.jpg").arg(i);
    TMessageCatcher messages;
    messages.Answer = "Replace";
    EXPECT_TRUE(Confirm(nullptr, "Batch", "Replace 202 files?", paths.join('\n'), "&Replace"));
    const QStringList lines = messages.Texts.value(0).split('\n');
    EXPECT_EQ(lines.size(), 12);
    EXPECT_TRUE(lines.last().contains("and 192 more"));
}
