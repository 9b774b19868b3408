#include "imaging/io/params/IptcFields.h"

#include "imaging/io/blocks/IptcInfo.h"

TEST(IptcFields, KeywordsAreAListInOneText)
{
    TIEIPTCInfoList iptc;
    iptc.AddStringItem(2, 25, "old");
    iptc.AddStringItem(2, 120, "caption");
    WriteIPTCField(iptc, 2, 25, "x, y,z,,");
    EXPECT_EQ(ReadIPTCField(iptc, 2, 25), "x, y, z");
    EXPECT_EQ(iptc.Count(), 4);
    WriteIPTCField(iptc, 2, 25, "");
    EXPECT_EQ(iptc.Count(), 1);
    EXPECT_EQ(ReadIPTCField(iptc, 2, 120), "caption");
}

TEST(IptcFields, OtherTextsAreReplacedAndDeleted)
{
    TIEIPTCInfoList iptc;
    WriteIPTCField(iptc, 2, 5, "");
    EXPECT_EQ(iptc.Count(), 0);
    WriteIPTCField(iptc, 2, 5, "Zürich, Lake");
    EXPECT_EQ(ReadIPTCField(iptc, 2, 5), "Zürich, Lake");
    iptc.UserChanged = false;
    WriteIPTCField(iptc, 2, 5, "Zürich, Lake");
    EXPECT_FALSE(iptc.UserChanged);
    WriteIPTCField(iptc, 2, 5, "Bern");
    EXPECT_EQ(ReadIPTCFields(iptc, 2, 5), QStringList("Bern"));
    WriteIPTCField(iptc, 2, 5, "");
    EXPECT_EQ(iptc.Count(), 0);
    iptc.AddBufferItem(2, 120, QByteArray("caf\xE9\r\n\0", 7)); // foreign 8-bit text
    EXPECT_EQ(ReadIPTCField(iptc, 2, 120), "café \n");
}
