#include "imaging/io/blocks/MarkerList.h"
#include "platform/Streams.h"

#include <gtest/gtest.h>

namespace {

const QByteArray Exif("Exif\0\0II*\0", 10);

QByteArray ProfilePart(char number)
{
    return QByteArray("ICC_PROFILE\0", 12) + number + "\2part";
}

QByteArray Types(const TIEMarkerList& list)
{
    QByteArray types;
    for (int i = 0; i < list.Count(); ++i)
        types.append(char(list.MarkerType(i)));
    return types;
}

} // namespace

TEST(MarkerList, SortsTypesProfilePartsAndTheExifBlock)
{
    TIEMarkerList list;
    list.AddMarker(0xE1, "xmp");
    list.AddMarker(0xE0, "JFIF");
    list.AddMarker(0xE1, Exif);
    list.AddMarker(0xE2, ProfilePart(2));
    list.AddMarker(0xE2, ProfilePart(1));
    EXPECT_EQ(list.IndexOf(0xE1), 0);
    EXPECT_EQ(list.IndexOf(0xFE), -1);

    list.Sort();
    EXPECT_EQ(Types(list), "\xE0\xE1\xE1\xE2\xE2");
    EXPECT_EQ(list.MarkerData(1), Exif);
    EXPECT_EQ(list.MarkerData(2), "xmp");
    EXPECT_EQ(list.MarkerData(3), ProfilePart(1));

    const uint8_t profile[] = { 0xE2 };
    list.ClearExcept(profile);
    EXPECT_EQ(Types(list), "\xE2\xE2");
}

TEST(MarkerList, RefusesWhatAMarkerCannotHold)
{
    TIEMarkerList list;
    EXPECT_EQ(list.AddMarker(0xE1, QByteArray(TIEMarkerList::MaxLength, 'x')), 0);
    EXPECT_EQ(list.AddMarker(0xE1, QByteArray(TIEMarkerList::MaxLength + 1, 'x')), -1);
    EXPECT_FALSE(list.SetMarker(0, 0xE5, QByteArray(70000, 'x')));
    EXPECT_EQ(Types(list), "\xE1");
    EXPECT_EQ(list.MarkerLength(0), 65533);
}

TEST(MarkerList, StreamFormIsReadBackAndDamageEndsIt)
{
    TIEMarkerList list;
    list.AddMarker(0xFE, "a comment");
    list.AddMarker(0xE4, "");
    TIEMemoryStream stream;
    ASSERT_TRUE(list.SaveToStream(stream));
    EXPECT_EQ(stream.data(), QByteArray("\0\2\0\0\0\xFE\x09\0\0\0a comment\xE4\0\0\0\0", 24));

    TIEMarkerList loaded;
    stream.seek(0);
    ASSERT_TRUE(loaded.LoadFromStream(stream));
    EXPECT_EQ(Types(loaded), "\xFE\xE4");
    EXPECT_EQ(loaded.MarkerData(0), "a comment");

    TIEBlockStream damaged(QByteArrayView("\0\xFF\xFF\xFF\xFF\xFE\x09\0\0\0a com", 15));
    EXPECT_FALSE(loaded.LoadFromStream(damaged));
    EXPECT_EQ(loaded.Count(), 0);
}
