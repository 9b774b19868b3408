#include "suite/metadata/Topics.h"

#include "imaging/io/metadata/XmpPacket.h"
#include "imaging/io/params/IOParams.h"
#include "suite/metadata/Fields.h"
#include "suite/metadata/MetadataEdit.h"

namespace {

// Namespaces that tell of nothing else, and words in the names of others.
QRegularExpression InXMP(const char* pattern)
{
    return QRegularExpression(pattern, QRegularExpression::CaseInsensitiveOption);
}

// A region may also tell where the camera has focused.
bool IsPerson(const TXmpNode& item)
{
    const TXmpNode* const type = item.Find({ Xmp::Regions, "Type" });
    return !type || (type->Text != u"Focus" && type->Text != u"BarCode");
}

} // namespace

std::span<const TTopic> Topics()
{
    static const TTopic topics[] = {
        { "Captions and comments (with the color label)", mpCaptions,
            { "Image Description", "User Comment", "XP Title", "XP Comment", "XP Subject", "Object name",
                "Caption/Abstract" },
            { 105, 121 }, // the headline, a second caption
            InXMP(R"( ((image)?(title|description)|caption|headline|notes|(richtext)?comment|alttext\w*|extdescr\w*)$)"
                  R"(|(iptc|media|prism)\S* (shown)?event)"),
            { 0xA436 } }, // the title
        { "All keywords", mpKeywords, { "XP Keywords", "Keywords" }, {},
            InXMP(R"(/keywords\b| \w*keyword)"
                  R"(| (hierarchicalsubject|weightedflatsubject|tagslist|tagstructure|catalogsets|categories)$)") },
        { "Names of people and contacts", mpPeople, {}, { 118 }, // whom to ask
            InXMP(R"(/photo/1\.2\b|/faceinfo\b|/regions\b| (imageregion|modelage)$)"
                  R"(| \w*(person|people|organi[sz]ation|modelinfo|patient|physician|photographer|imageeditor))"
                  R"(| \w*(ownername|contactinfo|imagecreator|lasteditor))"),
            { 0xA437, 0xA438 } }, // photographer and editor
        { "Places", mpPlaces,
            { "City", "Province/State", "Country/Primary Location Code", "Country/Primary Location Name",
                "GPS Latitude Degrees", "GPS Longitude Degrees" },
            { 26, 27, 92 }, // by code and name, a part of the city
            InXMP(R"(/cell\b| ((dcterms|shot)?location(created|shown)?|coverage|geography|earthpos|countrycode)$)") },
        { "Author", mpAuthor, { "Artist", "XP Author", "By-line", "By-line Title" }, {},
            InXMP(R"( \w*(author|contributor|artist(?!ic))|(?<!/pdf/1\.3/) creator$)") },
        { "Rights", mpRights, { "Copyright", "Credit", "Source", "Copyright Notice" }, {},
            InXMP(
                R"(/rights\b|usagerights|useplus\.org\S* (?!imagecreator)|creativecommons|/xap/1\.0/plus\b)"
                R"(| \w*(publisher|owner(?!name)|copyright|encrights|artwork|licen[cs]e|credit|attribution)| rights$)") },
    };
    return topics;
}

QByteArray WithoutTopic(const TIOParams& params, const TTopic& topic)
{
    QStringList told;
    for (const QString& label : topic.Fields)
        if (const QString text = FieldOf(label).Cell(params); !text.isEmpty())
            told += QStringList(text) + SplitSemicolonList(text);
    const auto isTold = [&told](const TXmpNode& property) {
        const QStringList texts = property.Texts();
        return !texts.isEmpty() && std::ranges::all_of(texts, [&](const QString& text) { return told.contains(text); });
    };
    TXmpPacket edited(params.XMP_Info);
    for (const TXmpNode* property : edited.Properties())
        if (!property->Space.contains("/camera-raw-") // its presets have authors, too
            && topic.InXMP.match(property->Space + u' ' + property->Name).hasMatch() && !isTold(*property))
            edited.RemoveItems(*property, IsPerson);
    return edited.Result();
}
