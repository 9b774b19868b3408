#include "imaging/io/metadata/Twins.h"

#include "imaging/io/blocks/IptcInfo.h"
#include "imaging/io/metadata/XmpPacket.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/params/IptcFields.h"

#include <gtest/gtest.h>

namespace {

constexpr TXmpName Stars = { Xmp::Basic, "Rating" }, Caption = { Xmp::DublinCore, "description" },
                   Keywords = { Xmp::DublinCore, "subject" }, Latitude = { Xmp::Exif, "GPSLatitude" };

struct Twins : testing::Test
{
    Twins()
    {
        TXmpPacket packet({});
        packet.Set(Stars, TXmpKind::Text, { "3" });
        packet.Set(Caption, TXmpKind::Alt, { "Harbour" });
        packet.Set(Keywords, TXmpKind::Bag, { "boat", "sea" });
        packet.Set(Latitude, TXmpKind::Text, { "46,57.0N" });
        packet.Set({ Xmp::Exif, "GPSAltitude" }, TXmpKind::Text, { "12/1" });
        packet.Set({ Xmp::Exif, "GPSMapDatum" }, TXmpKind::Text, { "WGS-84" });
        Params.SetXMP_Info(packet.Result());
        Params.EXIF_XPRating = 2; // they disagree already
        Params.EXIF_ImageDescription = "Harbour";
        Params.EXIF_GPSVersionID = "2.2.0.0";
        Params.EXIF_GPSLatitudeRef = "N";
        Params.EXIF_GPSLatitudeDegrees = 46.95;
        WriteIPTCField(*Params.IPTC_Info, 2, 120, "Harbour");
        Params.KeepAsRead();
    }

    QStringList Now(TXmpName name) const { return TXmpPacket(IEFollowTwins(Params.XMP_Info, Params)).Texts(name); }

    TIOParams Params;
};

} // namespace

TEST_F(Twins, OnlyWhatWasChangedFollows)
{
    EXPECT_EQ(IEFollowTwins(Params.XMP_Info, Params), Params.XMP_Info);
    Params.EXIF_XPRating = 5;
    EXPECT_EQ(Now(Stars), QStringList("5"));
    QByteArray expected = Params.XMP_Info;
    EXPECT_EQ(IEFollowTwins(Params.XMP_Info, Params), expected.replace(">3<", ">5<"));
    Params.EXIF_Copyright = "Ada"; // the packet has no place for it
    EXPECT_EQ(IEFollowTwins(Params.XMP_Info, Params), expected);
}

TEST_F(Twins, TheEditedOneCountsAndAClearedOneLeavesTheOther)
{
    WriteIPTCField(*Params.IPTC_Info, 2, 120, "Quay");
    EXPECT_EQ(Now(Caption), QStringList("Quay"));
    WriteIPTCField(*Params.IPTC_Info, 2, 120, {});
    EXPECT_EQ(Now(Caption), QStringList("Harbour"));
    Params.EXIF_ImageDescription.clear();
    EXPECT_EQ(Now(Caption), QStringList());
}

TEST_F(Twins, KeywordsThatOnlyOnePlaceHasStay)
{
    Params.EXIF_XPKeywords = "quay;sea";
    EXPECT_EQ(Now(Keywords), QStringList({ "boat", "sea", "quay" }));
    WriteIPTCFields(*Params.IPTC_Info, 2, 25, { "sea" });
    Params.SetXMP_Info(IEFollowTwins(Params.XMP_Info, Params));
    Params.KeepAsRead();
    Params.EXIF_XPKeywords = "pier";
    EXPECT_EQ(Now(Keywords), QStringList({ "boat", "sea", "pier" }));
}

TEST_F(Twins, AKeywordThatIptcHasCutGoesWithIt)
{
    const QString whole(70, u'x'), cut = whole.first(64);
    WriteIPTCFields(*Params.IPTC_Info, 2, 25, { "boat", whole });
    Params.SetXMP_Info(IEFollowTwins(Params.XMP_Info, Params));
    WriteIPTCFields(*Params.IPTC_Info, 2, 25, { "boat", cut });
    Params.KeepAsRead();
    WriteIPTCFields(*Params.IPTC_Info, 2, 25, { "sea", cut });
    EXPECT_TRUE(Now(Keywords).contains(whole));
    WriteIPTCFields(*Params.IPTC_Info, 2, 25, { "sea" });
    EXPECT_FALSE(Now(Keywords).contains(whole));
}

TEST_F(Twins, SeveralAuthorsAreTheSameInOneTextAndInAList)
{
    Params.EXIF_Artist = "Ann; Bob";
    WriteIPTCFields(*Params.IPTC_Info, 2, 80, { "Ann", "Bob" });
    Params.KeepAsRead();
    Params.EXIF_Artist = "Ann; Cid";
    IEMakeTwinsAgree(Params);
    EXPECT_EQ(ReadIPTCFields(*Params.IPTC_Info, 2, 80), QStringList({ "Ann", "Cid" }));
}

TEST_F(Twins, KeywordsGoAndComeInTheListsOfPhotoManagersToo)
{
    constexpr TXmpName Tree = { Xmp::Lightroom, "hierarchicalSubject" }, Tags = { Xmp::DigiKam, "TagsList" },
                       Persons = { Xmp::IptcExtension, "PersonInImage" };
    TXmpPacket packet(Params.XMP_Info);
    packet.Set(Tree, TXmpKind::Bag, { "things|boat", "things", "Anna" });
    packet.Set(Tags, TXmpKind::Seq, { "things/boat", "people/Anna", "old/harbour" });
    packet.Set(Persons, TXmpKind::Bag, { "Anna" });
    Params.SetXMP_Info(packet.Result());
    Params.EXIF_XPKeywords = "boat;Anna";
    WriteIPTCFields(*Params.IPTC_Info, 2, 25, { "boat", "Anna", "sea" });
    Params.KeepAsRead();
    EXPECT_EQ(IEFollowTwins(Params.XMP_Info, Params), Params.XMP_Info);
    WriteIPTCFields(*Params.IPTC_Info, 2, 25, { "sea", "quay" });
    IEMakeTwinsAgree(Params);
    EXPECT_EQ(Params.EXIF_XPKeywords, "quay");
    EXPECT_EQ(Now(Tree), QStringList({ "things", "quay" }));
    EXPECT_EQ(Now(Tags), QStringList({ "old/harbour", "quay" }));
    EXPECT_EQ(Now(Keywords), QStringList({ "sea", "quay" }));
    EXPECT_EQ(Now(Persons), QStringList("Anna"));
}

TEST_F(Twins, AListOfAPhotoManagerIsThereAlsoWithAllNewKeywords)
{
    constexpr TXmpName Tree = { Xmp::Lightroom, "hierarchicalSubject" };
    TXmpPacket packet(Params.XMP_Info);
    packet.Set(Tree, TXmpKind::Bag, { "things|boat" });
    Params.SetXMP_Info(packet.Result());
    WriteIPTCFields(*Params.IPTC_Info, 2, 25, { "boat" });
    Params.KeepAsRead();
    WriteIPTCFields(*Params.IPTC_Info, 2, 25, { "AC/DC" });
    for (int time = 0; time < 2; ++time) { // as for EXIF and IPTC
        Params.SetXMP_Info(IEFollowTwins(Params.XMP_Info, Params));
        EXPECT_EQ(TXmpPacket(Params.XMP_Info).Texts(Tree), QStringList("AC/DC"));
    }
    WriteIPTCFields(*Params.IPTC_Info, 2, 25, { "AC/DC", "DC" });
    EXPECT_EQ(Now(Tree), QStringList({ "AC/DC", "DC" }));
}

TEST_F(Twins, ACaptionTypedInOnePlaceIsThatOfAll)
{
    Params.EXIF_ImageDescription.clear();
    WriteIPTCField(*Params.IPTC_Info, 2, 105, "News");
    Params.KeepAsRead();
    Params.EXIF_ImageDescription = "Quay";
    IEMakeTwinsAgree(Params);
    EXPECT_EQ(ReadIPTCField(*Params.IPTC_Info, 2, 120), "Quay");
    EXPECT_EQ(ReadIPTCField(*Params.IPTC_Info, 2, 105), "News");
    EXPECT_EQ(Now(Caption), QStringList("Quay"));

    Params.EXIF_ImageDescription = "NIKON"; // beside a caption that the others share
    WriteIPTCField(*Params.IPTC_Info, 2, 120, "Harbour");
    Params.KeepAsRead();
    Params.EXIF_ImageDescription = "Quay";
    IEMakeTwinsAgree(Params);
    EXPECT_EQ(ReadIPTCField(*Params.IPTC_Info, 2, 120), "Harbour");
    EXPECT_EQ(Now(Caption), QStringList("Harbour"));
}

TEST_F(Twins, ALongNameStaysWholeBesideASecondOne)
{
    constexpr TXmpName Authors = { Xmp::DublinCore, "creator" };
    const QString whole = "Wolfeschlegelsteinhausen, Hubert Blaine", cut = whole.first(32);
    TXmpPacket packet(Params.XMP_Info);
    packet.Set(Authors, TXmpKind::Seq, { whole });
    Params.SetXMP_Info(packet.Result());
    Params.EXIF_Artist = whole.toUtf8();
    WriteIPTCFields(*Params.IPTC_Info, 2, 80, { cut });
    Params.KeepAsRead();
    WriteIPTCFields(*Params.IPTC_Info, 2, 80, { "Ann", cut });
    IEMakeTwinsAgree(Params);
    EXPECT_EQ(Params.EXIF_Artist, "Ann; " + whole.toUtf8());
    EXPECT_EQ(Now(Authors), QStringList({ "Ann", whole }));
}

TEST_F(Twins, AClearedPlaceIsNowhere)
{
    constexpr TXmpName OfDrone = { { "http://www.dji.com/drone-dji/1.0/", "drone-dji" }, "GpsLatitude" };
    TXmpPacket packet(Params.XMP_Info);
    packet.Set(OfDrone, TXmpKind::Text, { "46.95" });
    Params.SetXMP_Info(packet.Result());
    Params.KeepAsRead();
    EXPECT_EQ(Now(OfDrone), QStringList("46.95"));
    Params.EXIF_GPSLatitudeDegrees = 0.5;
    EXPECT_EQ(Now(Latitude), QStringList("0,30.00000000N"));
    EXPECT_EQ(Now({ Xmp::Exif, "GPSAltitude" }), QStringList());
    EXPECT_EQ(Now(OfDrone), QStringList());
    Params.EXIF_GPSVersionID.clear();
    EXPECT_FALSE(IEFollowTwins(Params.XMP_Info, Params).toUpper().contains("GPS"));
    EXPECT_FALSE(IEWithoutPlace(Params.XMP_Info).toUpper().contains("GPS"));
}
