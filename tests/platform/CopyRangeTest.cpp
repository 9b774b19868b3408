#include "platform/CopyRange.h"
#include "platform/Streams.h"

#include <gtest/gtest.h>

TEST(CopyRange, CopiesFromAndToPlacesInFilesAndMemory)
{
    QByteArray content(3 << 20, '\0');
    for (qsizetype i = 0; i < content.size(); ++i)
        content[i] = char(i * 7 + i / 251);
    TIEMemoryStream memory;
    TIETemporaryFileStream file;
    for (QIODevice* from : { static_cast<QIODevice*>(&memory), static_cast<QIODevice*>(&file) }) {
        from->write(content);
        TIEMemoryStream toMemory;
        TIETemporaryFileStream toFile;
        for (QIODevice* to : { static_cast<QIODevice*>(&toMemory), static_cast<QIODevice*>(&toFile) }) {
            to->write("before");
            ASSERT_TRUE(IECopyRange(*from, 1001, *to, 2 << 20));
            to->write("between");
            ASSERT_TRUE(IECopyRange(*from, 5, *to, 10));
            EXPECT_FALSE(IECopyRange(*from, content.size() - 5, *to, 2 << 20));
            to->seek(0);
            const QByteArray expected =
                "before" + content.sliced(1001, 2 << 20) + "between" + content.sliced(5, 10) + content.last(5);
            EXPECT_TRUE(to->readAll() == expected);
        }
    }
}
