#include "suite/settings/SizeTexts.h"

TEST(SizeTexts, SizesHaveAUnitOfTheirOwn)
{
    const std::tuple<TSizeFormatType, qint64, const char*> cases[] = {
        { sfAuto, 0, "0 KB" },
        { sfAuto, 1536, "2 KB" },
        { sfAuto, 1048576, "1,024 KB" },
        { sfAuto, 1048577, "1.00 MB" },
        { sfAuto, qint64(5) << 30, "5.00 GB" },
        { sfAuto, qint64(38) << 40, "38.00 TB" },
        { sfByte, 1234, "1,234 bytes" },
        { sfMB, 1536 * 1024, "1.50 MB" },
    };
    for (const auto& [format, size, text] : cases)
        EXPECT_EQ(FormatFileSize(format, 2, size, LocaleOfLists).toStdString(), text);
    EXPECT_EQ(FormatFileSize(sfAuto, 2, 1048577, QLocale(QLocale::German)), "1,00 MB");
}

TEST(SizeTexts, FieldsAndQuotes)
{
    const QString line = "/a.jpg|5|x";
    EXPECT_EQ(GetDelimitedField(line, '|', 2), "/a.jpg");
    EXPECT_EQ(GetDelimitedField(line, '|', 3), "5");
    EXPECT_EQ(GetDelimitedField(line, '|', 4), "");
    EXPECT_EQ(StripQuotes("\"a\""), "a");
    EXPECT_EQ(StripQuotes("\"a'"), "\"a'");
    EXPECT_EQ(StripQuotes("'"), "'");
    EXPECT_EQ(CompareTextPrefix("IMG_2", "img_1", 4), 0);
}
