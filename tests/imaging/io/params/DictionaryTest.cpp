#include "imaging/io/params/Dictionary.h"

#include <QTemporaryFile>

TEST(Dictionary, NestsAndComesBackFromJson)
{
    TIEDictionary dictionary;
    dictionary.Insert("PDF:Password", QString("a \"b\" \n ü"));
    dictionary.Insert("a/b/c", QString("deep"));
    TIEDictionary inner;
    inner.Insert("x", QString("1"));
    dictionary.Insert("a/inner", inner);

    TIEDictionary copy;
    ASSERT_TRUE(copy.ParseJson(dictionary.ToJson()));
    EXPECT_EQ(copy.GetString("PDF:Password"), "a \"b\" \n ü");
    EXPECT_EQ(copy.GetDictionary("a").GetString("b/c"), "deep");
    EXPECT_EQ(copy.GetString("a/inner/x"), "1");
    EXPECT_EQ(copy.GetString("a/none/x", "absent"), "absent");
    copy.Remove("a/b");
    copy.Remove("none/at/all");
    EXPECT_FALSE(copy.HasKey("a/b/c"));
    EXPECT_EQ(copy.Keys(), (QStringList { "PDF:Password", "a" }));
    EXPECT_FALSE(copy.ParseJson("{ damaged"));
    EXPECT_TRUE(copy.HasKey("a/inner"));
}

TEST(Dictionary, ReadsXmlPackets)
{
    TIEDictionary dictionary;
    ASSERT_TRUE(dictionary.ParseXml("<?xpacket begin='' id='W5M0'?><x:xmpmeta xmlns:x='adobe:ns:meta/'><rdf:RDF>"
                                    "<rdf:Description xmp:Rating='4'><dc:subject><rdf:Bag><rdf:li>sea</rdf:li>"
                                    "<rdf:li xml:lang='en'>sky</rdf:li></rdf:Bag></dc:subject></rdf:Description>"
                                    "</rdf:RDF></x:xmpmeta>\n   <?xpacket end='w'?>"));
    const TIEDictionary description = dictionary.GetDictionary("x:xmpmeta/rdf:RDF/rdf:Description");
    EXPECT_EQ(description.GetString("xmp:Rating"), "4");
    EXPECT_EQ(description.GetStrings("dc:subject/rdf:Bag/rdf:li"), (QStringList { "sea", "sky" }));
}

TEST(Dictionary, RefusesHarmfulXml)
{
    TIEDictionary dictionary;
    dictionary.Insert("kept", QString("value"));
    QString bomb = "<!DOCTYPE a [<!ENTITY e0 '0123456789'>";
    for (int i = 1; i < 12; i++)
        bomb += QString("<!ENTITY e%1 '%2'>").arg(i).arg(QString("&e%1;").arg(i - 1).repeated(10));
    const QString cases[] = {
        "",
        "<a><b></a>",
        bomb + "]><a>&e11;</a>",
        QString("<a>").repeated(100'000),
    };
    for (const QString& xml : cases)
        EXPECT_FALSE(dictionary.ParseXml(xml)) << xml.left(60).toStdString();
    EXPECT_EQ(dictionary.GetString("kept"), "value");

    QTemporaryFile file;
    ASSERT_TRUE(file.open());
    file.write("secret");
    file.close();
    dictionary.ParseXml("<!DOCTYPE a [<!ENTITY e SYSTEM 'file://" + file.fileName() + "'>]><a>x&e;</a>");
    EXPECT_FALSE(dictionary.ToJson().contains("secret"));
}
