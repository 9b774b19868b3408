#include "suite/metadata/Fields.h"

#include "imaging/io/blocks/IptcInfo.h"
#include "imaging/io/params/ExifValues.h"
#include "imaging/io/params/IOParams.h"
#include "suite/metadata/ImageRecord.h"
#include "suite/metadata/NumberTexts.h"
#include "suite/metadata/Tags.h"

#include <gtest/gtest.h>

TEST(MetadataFields, TimesReadAsPhotographersWriteThem)
{
    for (const auto& [seconds, text] : { std::pair(0.004, "1/250"), { 0.5, "1/2" }, { 2, "2" }, { 0.3, "3/10" },
             { 0.0333, "1/30" }, { 0, "0" }, { -3, "-3.00" } })
        EXPECT_EQ(FormatExposureTime(seconds).toStdString(), text);
    for (const auto& [value, text] : { std::pair(8.0, "1/256"), { 6.97, "1/125" }, { -3, "8.00" } })
        EXPECT_EQ(FormatShutterSpeed(value).toStdString(), text);
    EXPECT_EQ(GeneralText(-0.000025), "-0.000025");
}

TEST(MetadataFields, GridsAndRulesDiffer)
{
    TIOParams p;
    EXPECT_EQ(FieldOf("Shutter Speed Value").Text(p), "");
    EXPECT_EQ(RuleTexts(*RuleFields()[2], p), QStringList("<Megapixels>"));
    p.EXIF_ShutterSpeedValue = -1;
    IESetExifTag(p, 0x9201, true);
    p.EXIF_FocalLength = 5.4;
    p.EXIF_FNumber = 2.8;
    p.EXIF_BrightnessValue = 3.5;
    p.EXIF_DateTime = "2005:07:23 14:30:00";
    p.EXIF_GPSLatitudeDegrees = 48;
    p.EXIF_UserComment = "hidden without a code";
    p.IPTC_Info->AddStringItem(2, 25, "sea");
    p.IPTC_Info->AddStringItem(2, 25, "sky");
    const struct
    {
        const char *Label, *Cell, *Text;
    } cases[] = { { "Shutter Speed Value", "2.00 sec", "2.00 sec" }, { "Focal Length", "5.4  mm.", "5.4  mm" },
        { "FNumber", "2.8 ", "2.8" }, { "Brightness Value", "3.50    ", "3.50    " },
        { "Date & Time", "2005:07:23 14:30:00", "20050723 14.30.00" }, { "GPS Latitude Degrees", "", "" },
        { "User Comment", "", "" }, { "Keywords", "sea; sky", "sea" } };
    for (const auto& c : cases) {
        EXPECT_EQ(FieldOf(c.Label).Cell(p).toStdString(), c.Cell);
        EXPECT_EQ(FieldOf(c.Label).Text(p).toStdString(), c.Text);
    }
}

TEST(MetadataFields, RulesReadKeywordsInIptcAndXmp)
{
    TIOParams p;
    const auto texts = [&](const char* label) { return RuleTexts(FieldOf(label), p).join('|').toStdString(); };
    EXPECT_EQ(texts("Keywords"), "");
    p.IPTC_Info->AddStringItem(2, 25, "sea");
    EXPECT_EQ(texts("Keywords"), "sea");
    p.SetXMP_Info(R"(<?xpacket begin=""?><x:xmpmeta xmlns:x="adobe:ns:meta/">
        <rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#">
        <rdf:Description xmlns:dc="http://purl.org/dc/elements/1.1/" xmlns:photoshop="http://ns.adobe.com/photoshop/1.0/"
            photoshop:City="Rome"><photoshop:Source> Ann &amp; Ben </photoshop:Source>
        <dc:subject> <rdf:Bag> <rdf:li>sea</rdf:li> <rdf:li>sky</rdf:li> </rdf:Bag> </dc:subject>
        <dc:format>image/jpeg</dc:format></rdf:Description></rdf:RDF></x:xmpmeta><?xpacket end="w"?>)");
    EXPECT_EQ(texts("Keywords"), "sea|sky");
    EXPECT_EQ(texts("City"), "Rome");
    EXPECT_EQ(texts("Source"), "Ann & Ben");
    EXPECT_EQ(texts("Credit"), "");
}

TEST(MetadataTags, OverlaysShowAndNamesGuard)
{
    const auto record = std::make_shared<TImageRecord>("/none/2024/a.jpg.b.jpg");
    TIOParams& p = record->Params();
    p.EXIF_Model = "A/B";
    p.EXIF_XPComment = " <XP Comment> ";
    p.EXIF_ExposureTime = 0.3;
    p.EXIF_GPSVersionID = "2.2.0.0";
    p.EXIF_GPSLatitudeDegrees = 48;
    p.EXIF_GPSLatitudeRef = "N";
    p.EXIF_GPSLongitudeDegrees = 2;
    p.EXIF_GPSLongitudeRef = "E";
    const QString mask = "<Folder>,<File Name>,<Size>,<Model>,<XP Comment>,<Exposure Time>,<Megapixels>,<city>,"
                         "<GPS Latitude,Longitude>,<Position>";
    const TTagSource source { record->Path(), "3 / 12", record };
    EXPECT_EQ(ExpandTags(mask, OverlayTags(), source).toStdString(),
        "2024,a.jpg.b,,A/B, <XP Comment> ,3/10 sec,<Megapixels>,<city>,48 0N,2 0E,3 / 12");
    EXPECT_EQ(ExpandTags(mask, RenameTags(), source).toStdString(),
        "2024,a.jpg.b,,A_B,_XP Comment_,3_10 sec,<Megapixels>,<city>,48 0N,2 0E,<Position>");
    EXPECT_EQ(RenameTags().size(), 70u);

    p.EXIF_GPSLatitudeDegrees = p.EXIF_GPSLongitudeDegrees = 0;
    EXPECT_EQ(ExpandTags("<GPS Latitude,Longitude>", OverlayTags(), source), "0 0 0N,0 0 0E");
    p.EXIF_GPSLatitudeRef = p.EXIF_GPSLongitudeRef = "";
    EXPECT_EQ(ExpandTags("<GPS Latitude,Longitude>", OverlayTags(), source), "");
}
