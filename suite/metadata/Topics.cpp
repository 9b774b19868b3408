#include "suite/metadata/Topics.h"

#include "imaging/io/metadata/XmpPacket.h"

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
            InXMP(R"( (title|caption|(image)?description|headline|notes|(richtext)?comment|alttext\w*|extdescr\w*)$)"
                  R"(|(iptc|media|prism)\S* (shown)?event)") },
        { "Keywords and people", mpPeople, { "XP Keywords", "Keywords" }, {},
            InXMP(R"(/photo/1\.2\b|/faceinfo\b|/regions\b|/keywords\b)"
                  R"(| \w*(person|people|keyword|organi[sz]ation|modelinfo|patient|physician))"
                  R"(| (hierarchicalsubject|weightedflatsubject|tagslist|tagstructure|catalogsets|categories)$)"
                  R"(| (imageregion|modelage)$)") },
        { "Places", mpPlaces,
            { "City", "Province/State", "Country/Primary Location Code", "Country/Primary Location Name",
                "GPS Latitude Degrees", "GPS Longitude Degrees" },
            { 26, 27, 92 }, // by code and name, a part of the city
            InXMP(R"(/cell\b| ((dcterms|shot)?location(created|shown)?|coverage|geography|earthpos|countrycode)$)") },
        { "Author and rights", mpRights,
            { "Copyright", "Artist", "XP Author", "By-line", "By-line Title", "Credit", "Source", "Writer/Editor",
                "Copyright Notice" },
            { 118 }, // whom to ask
            InXMP(
                R"(/rights\b|usagerights|useplus\.org|creativecommons|/xap/1\.0/plus\b)"
                R"(| \w*(author|contributor|publisher|owner|copyright|encrights|artist(?!ic)|photographer|contactinfo))"
                R"(| \w*(artwork|licen[cs]e|credit|attribution|lasteditor)| rights$|(?<!/pdf/1\.3/) creator$)") },
    };
    return topics;
}

QByteArray WithoutTopic(const QByteArray& packet, const TTopic& topic)
{
    TXmpPacket edited(packet);
    for (const TXmpNode* property : edited.Properties())
        if (!property->Space.contains("/camera-raw-") // its presets have authors, too
            && topic.InXMP.match(property->Space + u' ' + property->Name).hasMatch())
            edited.RemoveItems(*property, IsPerson);
    return edited.Result();
}
