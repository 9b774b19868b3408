#include "imaging/io/blocks/IptcInfo.h"
#include "platform/Streams.h"

#include <gtest/gtest.h>

TEST(IptcInfo, StandardFormWithAndWithoutResourceHeader)
{
    TIEIPTCInfoList list;
    EXPECT_TRUE(list.SaveToStandardBuffer(true).isEmpty());
    list.AddBufferItem(2, 0, "version"); // never written
    list.AddStringItem(2, 120, "abc");

    const QByteArray dataSet("\x1C\x02\x78\0\3abc", 8);
    EXPECT_EQ(list.SaveToStandardBuffer(true), QByteArray("Photoshop 3.0\0008BIM\4\4\0\0\0\0\0\x08", 26) + dataSet);
    EXPECT_EQ(list.SaveToStandardBuffer(false), QByteArray("\x1C\2\0\0\2\0\2", 7) + dataSet + '\0');
}

TEST(IptcInfo, ReadsBackWhatItWrites)
{
    TIEIPTCInfoList list;
    list.AddBufferItem(2, 202, QByteArray(70000, 'x'));
    list.AddStringItem(2, 25, QStringLiteral("sky"));
    // A block of 0x1C.. bytes: its size holds the byte that data sets start with.
    list.AddBufferItem(2, 25, QByteArray(0x1C02 - 1, 'y'));
    for (const bool header : { true, false }) {
        TIEIPTCInfoList loaded;
        ASSERT_TRUE(loaded.LoadFromStandardBuffer(list.SaveToStandardBuffer(header)));
        EXPECT_FALSE(loaded.UserChanged);
        const int first = header ? 0 : 1; // after the record version
        ASSERT_EQ(loaded.Count(), 3 + first);
        EXPECT_EQ(loaded.GetItemData(first), list.GetItemData(0));
        EXPECT_EQ(loaded.StringItem(first + 1), QStringLiteral("sky"));
    }
    TIEMemoryStream stream;
    ASSERT_TRUE(list.SaveToStream(stream));
    stream.seek(0);
    TIEIPTCInfoList loaded;
    ASSERT_TRUE(loaded.LoadFromStream(stream));
    EXPECT_EQ(loaded.GetItemData(2), list.GetItemData(2));
    EXPECT_EQ(loaded.IndexOf(2, 25), 1);
}

TEST(IptcInfo, WhatWasReadWithItsVersionStaysAsItWas)
{
    const QByteArray block("\x1C\1\x5A\0\3\x1B%G\x1C\2\0\0\2\0\4\x1C\2\5\0\0", 20);
    TIEIPTCInfoList list;
    ASSERT_TRUE(list.LoadFromStandardBuffer(block));
    EXPECT_EQ(list.SaveToStandardBuffer(false), block);
}

TEST(IptcInfo, TruncatedDataSetEndsTheList)
{
    TIEIPTCInfoList list;
    EXPECT_TRUE(list.LoadFromStandardBuffer(QByteArrayView("\x1C\2\5\0\1A\x1C\2\7\0\x20"
                                                           "B",
        12)));
    EXPECT_EQ(list.Count(), 1);
    EXPECT_FALSE(list.LoadFromStandardBuffer(QByteArrayView("\x1C\2\5\x80\4\xFF\xFF\xFF\xFF", 9)));
    EXPECT_FALSE(list.LoadFromStandardBuffer({}));
    EXPECT_EQ(list.GetItemData(3), QByteArray());
}

TEST(IptcInfo, ChangedTextsSayThatTheyAreUTF8)
{
    TIEIPTCInfoList old;
    ASSERT_TRUE(old.LoadFromStandardBuffer(QByteArrayView("\x1C\2\5\0\1\xFC", 6)));
    EXPECT_EQ(old.StringItem(0), QStringLiteral("ü"));
    EXPECT_TRUE(old.SaveToStandardBuffer(true).endsWith("\1\xFC")); // as it was
    old.AddStringItem(2, 25, QStringLiteral("Größe"));

    TIEIPTCInfoList loaded;
    ASSERT_TRUE(loaded.LoadFromStandardBuffer(old.SaveToStandardBuffer(true)));
    ASSERT_EQ(loaded.Count(), 3);
    EXPECT_EQ(loaded.GetItemData(loaded.IndexOf(1, 90)), "\x1B%G");
    EXPECT_EQ(loaded.GetItemData(1), "ü");
    EXPECT_EQ(loaded.StringItem(2), QStringLiteral("Größe"));
}

TEST(IptcInfo, ADeclarationOfLatin1GivesWayToUTF8)
{
    TIEIPTCInfoList list;
    ASSERT_TRUE(list.LoadFromStandardBuffer(QByteArrayView("\x1C\1\x5A\0\3\x1B-A\x1C\2\5\0\1\xFC", 14)));
    list.AddStringItem(2, 25, QStringLiteral("Größe"));
    ASSERT_TRUE(list.LoadFromStandardBuffer(list.SaveToStandardBuffer(true)));
    ASSERT_EQ(list.Count(), 3);
    EXPECT_EQ(list.GetItemData(0), "\x1B%G");
    EXPECT_EQ(list.GetItemData(1), "ü");
    EXPECT_TRUE(list.SaveToStandardBuffer(false).startsWith("\x1C\1\x5A")); // record 1 comes first
}
