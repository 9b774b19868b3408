#include "imaging/io/metadata/XmpPacket.h"

#include <gtest/gtest.h>

namespace {

constexpr TXmpName Rating = { Xmp::Basic, "Rating" }, Title = { Xmp::DublinCore, "title" },
                   Subject = { Xmp::DublinCore, "subject" }, City = { Xmp::Photoshop, "City" };

// With other prefixes than usual, and both ways to write a property.
const QByteArray Packet =
    "<?xpacket begin='\xEF\xBB\xBF' id='W5M0MpCehiHzreSzNTczkc9d'?>\r\n"
    "<x:xmpmeta xmlns:x='adobe:ns:meta/'><r:RDF xmlns:r='http://www.w3.org/1999/02/22-rdf-syntax-ns#'>\r\n"
    " <r:Description r:about='uuid:1' xmlns:b='http://ns.adobe.com/xap/1.0/' b:Rating = '3' b:Note='a > b'/>\n"
    " <r:Description r:about='uuid:1' xmlns:d='http://purl.org/dc/elements/1.1/'>\n"
    "  <d:title><r:Alt><r:li xml:lang='de'>Br\xC3\xBC"
    "cke</r:li><r:li xml:lang='x-default'>Bridge &amp; \xF0\x9F\x8C\x89</r:li>"
    "<r:li xml:lang='en'>Bridge &amp; \xF0\x9F\x8C\x89</r:li></r:Alt></d:title><!-- kept -->\n"
    "  <d:subject><r:Bag><r:li>a</r:li><r:li>b</r:li></r:Bag></d:subject></r:Description>\n"
    "</r:RDF></x:xmpmeta>  \n<?xpacket end='w'?>";

QByteArray With(QByteArray packet, const QByteArray& before, const QByteArray& after)
{
    EXPECT_TRUE(packet.contains(before));
    return packet.replace(before, after);
}

} // namespace

TEST(XmpPacket, PropertiesAreFoundByTheirNamespace)
{
    const TXmpPacket packet(Packet);
    ASSERT_TRUE(packet.IsReadable());
    EXPECT_EQ(packet.Texts(Rating), QStringList("3"));
    EXPECT_EQ(packet.Texts(Subject), QStringList({ "a", "b" }));
    EXPECT_EQ(packet.Texts(Title).size(), 3);
    EXPECT_FALSE(packet.Has(City));
    EXPECT_EQ(packet.Result(), Packet);
}

TEST(XmpPacket, AnEditChangesItsPropertyAndNothingElse)
{
    const auto edited = [](const std::function<void(TXmpPacket&)>& edit) {
        TXmpPacket packet(Packet);
        edit(packet);
        return packet.Result();
    };
    EXPECT_EQ(edited([](TXmpPacket& packet) { packet.Set(Rating, TXmpKind::Text, { "5" }); }),
        With(Packet, "b:Rating = '3'", "b:Rating = '5'"));
    EXPECT_EQ(edited([](TXmpPacket& packet) { packet.Remove(Rating); }), With(Packet, " b:Rating = '3'", ""));
    // What said the same says the same, and another language keeps its text.
    EXPECT_EQ(edited([](TXmpPacket& packet) { packet.Set(Title, TXmpKind::Alt, { "<Quay>" }); }),
        With(Packet, "Bridge &amp; \xF0\x9F\x8C\x89", "&lt;Quay&gt;"));
    EXPECT_EQ(edited([](TXmpPacket& packet) { packet.Set(Subject, TXmpKind::Bag, { "c" }); }),
        With(Packet, "<r:li>a</r:li><r:li>b</r:li>", "<r:li>c</r:li>"));

    const QByteArray added = edited([](TXmpPacket& packet) { packet.Set(City, TXmpKind::Text, { "Bern" }); });
    EXPECT_EQ(TXmpPacket(added).Texts(City), QStringList("Bern"));
    EXPECT_EQ(TXmpPacket(added).Texts(Rating), QStringList("3"));
    EXPECT_TRUE(added.contains("r:about=\"uuid:1\"><photoshop:City"));
}

TEST(XmpPacket, ATextInPlaceOfAStructureOrAnAddressIsWrittenAsOne)
{
    const QByteArray before = "b:Rating = '3' b:Note='a > b'/>";
    for (const QByteArray& rating : {
             QByteArray("<b:Rating r:parseType='Resource'><r:value>3</r:value><b:By>Ann</b:By></b:Rating>"),
             QByteArray("<b:Rating r:resource='http://three'/>"),
             QByteArray("<b:Rating><r:Seq><r:li r:parseType='Resource'><r:value>3</r:value></r:li></r:Seq></b:Rating>"),
         }) {
        TXmpPacket packet(With(Packet, before, '>' + rating + "</r:Description>"));
        EXPECT_EQ(packet.Texts(Rating), rating.contains("value") ? QStringList("3") : QStringList());
        packet.Set(Rating, TXmpKind::Text, { "5" });
        EXPECT_TRUE(packet.Result().contains(">5</xmp:Rating>")) << packet.Result().toStdString();
        EXPECT_FALSE(packet.Result().contains("b:Rating"));
        EXPECT_EQ(TXmpPacket(packet.Result()).Texts(Rating), QStringList("5"));
    }
}

TEST(XmpPacket, TheTextOfAStructureStandsInItsValue)
{
    const QByteArray rating = "<b:Rating r:parseType='Resource'> <r:value>3</r:value> <b:By>Ann</b:By></b:Rating>";
    TXmpPacket packet(With(Packet, "b:Rating = '3' b:Note='a > b'/>", '>' + rating + "</r:Description>"));
    packet.SetText(*packet.Properties(Rating).front(), "5");
    EXPECT_TRUE(packet.Result().contains("<r:value>5</r:value> <b:By>Ann</b:By></b:Rating>"));
}

TEST(XmpPacket, WhatCannotBeReadStays)
{
    QByteArray attributes; // would take a minute
    for (int i = 0; i < 100'000; ++i)
        attributes += " b:a" + QByteArray::number(i) + "='>'";
    for (const QByteArray& broken :
        { QByteArray("<x:xmpmeta xmlns:x='adobe:ns:meta/'><r:RDF"), QByteArray("\0\0\0", 3), QByteArray("<a/>"),
            QByteArray("<a>").repeated(100'000), With(Packet, " b:Rating", attributes + " b:Rating"),
            "<!-- don't -->" + With(Packet, " b:Rating", attributes + " b:Rating") }) {
        TXmpPacket packet(broken);
        EXPECT_FALSE(packet.IsReadable());
        packet.Set(City, TXmpKind::Text, { "Bern" });
        EXPECT_EQ(packet.Result(), broken);
    }
}

TEST(XmpPacket, OddPacketsAreEditedAndStayOdd)
{
    for (const QByteArray& whole : { "\xEF\xBB\xBF" + Packet, Packet + QByteArray(9, '\0'),
             With(Packet, "<r:li>a</r:li>", QByteArray("<r:li>a\0\x1B</r:li>", 16)) }) {
        TXmpPacket packet(whole);
        packet.Set(Rating, TXmpKind::Text, { "5" });
        EXPECT_EQ(packet.Result(), With(whole, "b:Rating = '3'", "b:Rating = '5'"));
    }
}

TEST(XmpPacket, AnAttributeBetweenApostrophesTakesAnyText)
{
    TXmpPacket packet(Packet);
    packet.Set({ Xmp::Basic, "Note" }, TXmpKind::Text, { "It's \"new\"\nhere" });
    EXPECT_EQ(TXmpPacket(packet.Result()).Texts({ Xmp::Basic, "Note" }), QStringList("It's \"new\"\nhere"));
}

TEST(XmpPacket, PacketsInOtherEncodingsKeepThem)
{
    const QByteArray wide = QStringEncoder(QStringEncoder::Utf16BE)(QString::fromUtf8(Packet));
    TXmpPacket packet(wide);
    packet.Set(Rating, TXmpKind::Text, { "5" });
    EXPECT_EQ(packet.Result().size(), wide.size());
    EXPECT_EQ(TXmpPacket(packet.Result()).Texts(Rating), QStringList("5"));

    const QByteArray damaged = With(Packet, "\xC3\xBC", "\xFC");
    TXmpPacket bytes(damaged);
    bytes.Set(Rating, TXmpKind::Text, { "5" });
    EXPECT_EQ(bytes.Result(), With(damaged, "= '3'", "= '5'"));
}

TEST(XmpPacket, AnEmptyOneIsBegunWhenSomethingIsAdded)
{
    TXmpPacket packet({});
    packet.Remove(City);
    EXPECT_TRUE(packet.Result().isEmpty());
    packet.Set(City, TXmpKind::Text, { "Bern" });
    packet.Set(Subject, TXmpKind::Bag, { "a", "b" });
    EXPECT_EQ(TXmpPacket(packet.Result()).Texts(City), QStringList("Bern"));
    EXPECT_EQ(TXmpPacket(packet.Result()).Texts(Subject), QStringList({ "a", "b" }));
}
