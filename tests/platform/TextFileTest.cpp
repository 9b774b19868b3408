#include "platform/TextFile.h"

#include <QFile>
#include <QTemporaryDir>
#include <gtest/gtest.h>

TEST(TextFile, ReadsEachEncoding)
{
    struct
    {
        QByteArray Content;
        QString Text;
        TIETextEncoding Encoding;
    } const cases[] = {
        { QByteArray("\xFF\xFE\xE4\x00\xAC\x20", 6), QStringLiteral("ä€"), teUTF16LE },
        { QByteArray("\xFE\xFF\x00\xE4\x20\xAC", 6), QStringLiteral("ä€"), teUTF16BE },
        { "\xEF\xBB\xBF\xC3\xA4", QStringLiteral("ä"), teUTF8 },
        { "\xC3\xA4", QStringLiteral("ä"), te8Bit },
        { "\xE4 \x80 \x93", QStringLiteral("ä € “"), te8Bit },
        { "", QString(), te8Bit },
        { "\xFF", QStringLiteral("ÿ"), te8Bit },
    };
    for (const auto& c : cases) {
        TIETextEncoding encoding = teUTF8;
        EXPECT_EQ(IEDecodeText(c.Content, &encoding), c.Text) << c.Text.toStdString();
        EXPECT_EQ(encoding, c.Encoding);
        if (encoding != te8Bit) {
            EXPECT_EQ(IEEncodeText(c.Text, encoding), c.Content);
        }
    }
    EXPECT_EQ(IEEncodeText(u"ä", te8Bit), "\xC3\xA4");
}

TEST(TextFile, WritesLinesAsOtherProgramsReadThem)
{
    QTemporaryDir folder;
    const QString path = folder.filePath(QStringLiteral("EditorFiles.txt"));
    const QStringList lines { QStringLiteral("/ä"), QString(), QStringLiteral("/b") };
    ASSERT_TRUE(IEWriteTextFile(path, lines, teUTF16LE));
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    EXPECT_EQ(file.readAll(), QByteArray("\xFF\xFE/\0\xE4\0\r\0\n\0\r\0\n\0/\0b\0\r\0\n\0", 22));
    QStringList read;
    EXPECT_TRUE(IEReadTextFile(path, read));
    EXPECT_EQ(read, lines);
    EXPECT_FALSE(IEReadTextFile(folder.filePath(QStringLiteral("none")), read));
    EXPECT_TRUE(read.isEmpty());
    EXPECT_EQ(IESplitLines(u"a\nb\r\rc"), QStringList({ "a", "b", "", "c" }));
}

TEST(TextFile, LeavesOutPathsThatAListCantHold)
{
    QStringList paths { "/a", "/b\nc", "/d;e", "/f" };
    EXPECT_EQ(IETakeUnlistablePaths(paths, u";"), QStringList({ "/b\nc", "/d;e" }));
    EXPECT_EQ(paths, QStringList({ "/a", "/f" }));
}
