#include "imaging/io/metadata/XmpBlock.h"

#include "imaging/io/blocks/IptcInfo.h"
#include "imaging/io/blocks/MarkerList.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/params/IptcFields.h"
#include "platform/TextFile.h"

#include <QXmlStreamReader>

#include <span>

namespace {

constexpr QByteArrayView Identifier("http://ns.adobe.com/xap/1.0/\0", 29);
constexpr qsizetype ComparedLength = 24; // whatever the version

// The IPTC fields that the IPTC Photo Metadata Standard maps to XMP, by their data set in record 2.
struct TProperty
{
    int DataSet;
    const char* Name;
    const char* List = nullptr; // its kind; none: a plain text
};
constexpr int Caption = 120, DateCreated = 55, TimeCreated = 60, Program = 65, ProgramVersion = 70;
constexpr TProperty Properties[] = {
    { 5, "dc:title", "Alt" },
    { 10, "photoshop:Urgency" },
    { 15, "photoshop:Category" },
    { 20, "photoshop:SupplementalCategories", "Bag" },
    { 25, "dc:subject", "Bag" },
    { 40, "photoshop:Instructions" },
    { DateCreated, "photoshop:DateCreated" },
    { Program, "xmp:CreatorTool" },
    { 80, "dc:creator", "Seq" },
    { 85, "photoshop:AuthorsPosition" },
    { 90, "photoshop:City" },
    { 92, "Iptc4xmpCore:Location" },
    { 95, "photoshop:State" },
    { 100, "Iptc4xmpCore:CountryCode" },
    { 101, "photoshop:Country" },
    { 103, "photoshop:TransmissionReference" },
    { 105, "photoshop:Headline" },
    { 110, "photoshop:Credit" },
    { 115, "photoshop:Source" },
    { 116, "dc:rights", "Alt" },
    { Caption, "dc:description", "Alt" },
    { 122, "photoshop:CaptionWriter" },
};

// "20200102" and "103000+0100" as "2020-01-02T10:30:00+01:00"
QString CreationTime(const TIOParams& params)
{
    QString date = ReadIPTCField(*params.IPTC_Info, 2, DateCreated);
    QString time = ReadIPTCField(*params.IPTC_Info, 2, TimeCreated);
    if (date.size() != 8)
        return date;
    date.insert(6, u'-').insert(4, u'-');
    if (time.size() != 11)
        return date;
    return date + u'T' + time.insert(9, u':').insert(4, u':').insert(2, u':');
}

QStringList TextsOf(const TIOParams& params, int dataSet)
{
    constexpr uint8_t COM = 0xFE;
    QStringList texts =
        dataSet == DateCreated ? QStringList(CreationTime(params)) : ReadIPTCFields(*params.IPTC_Info, 2, dataSet);
    if (dataSet == Program && !texts.isEmpty())
        texts = { (texts[0] + u' ' + ReadIPTCField(*params.IPTC_Info, 2, ProgramVersion)).trimmed() };
    if (const int comment = params.JPEG_MarkerList->IndexOf(COM); dataSet == Caption && texts.isEmpty() && comment >= 0)
        texts += IEDecode8Bit(params.JPEG_MarkerList->MarkerData(comment));
    texts.removeAll(QString());
    return texts;
}

QByteArray Element(const TProperty& property, const QStringList& texts)
{
    const QByteArray name = property.Name;
    QByteArray content;
    for (const QString& text : texts) {
        const QByteArray escaped = text.toHtmlEscaped().toUtf8();
        if (!property.List)
            return '<' + name + '>' + escaped + "</" + name + '>';
        const bool hasLanguages = QByteArrayView(property.List) == "Alt";
        content += (hasLanguages ? "<rdf:li xml:lang=\"x-default\">" : "<rdf:li>") + escaped + "</rdf:li>";
        if (hasLanguages)
            break;
    }
    const QByteArray list = QByteArray("rdf:") + property.List;
    return '<' + name + "><" + list + '>' + content + "</" + list + "></" + name + '>';
}

QByteArray PacketWith(std::span<const TProperty> properties, const TIOParams& params)
{
    constexpr QByteArrayView End = "</rdf:RDF>";
    QByteArray packet = params.XMP_Info, elements;
    for (const TProperty& property : properties)
        if (const QStringList texts = TextsOf(params, property.DataSet);
            !texts.isEmpty() && !packet.contains(property.Name))
            elements += Element(property, texts);
    if (elements.isEmpty())
        return packet;
    if (packet.isEmpty())
        packet = "<x:xmpmeta xmlns:x=\"adobe:ns:meta/\">"
                 "<rdf:RDF xmlns:rdf=\"http://www.w3.org/1999/02/22-rdf-syntax-ns#\"></rdf:RDF></x:xmpmeta>";
    const qsizetype end = packet.lastIndexOf(End);
    return end < 0 ? packet
                   : packet.insert(end,
                       "<rdf:Description rdf:about=\"\" xmlns:dc=\"http://purl.org/dc/elements/1.1/\""
                       " xmlns:xmp=\"http://ns.adobe.com/xap/1.0/\""
                       " xmlns:photoshop=\"http://ns.adobe.com/photoshop/1.0/\""
                       " xmlns:Iptc4xmpCore=\"http://iptc.org/std/Iptc4xmpCore/1.0/xmlns/\">"
                           + elements + "</rdf:Description>");
}

} // namespace

QByteArrayView IEGetXMPPayload(QByteArrayView markerData)
{
    const qsizetype end = markerData.indexOf('\0');
    const bool isXMP =
        markerData.size() > Identifier.size() && markerData.startsWith(Identifier.first(ComparedLength)) && end >= 0;
    return isXMP ? markerData.sliced(end + 1) : QByteArrayView();
}

bool IEIsXMPData(QByteArrayView markerData)
{
    return !IEGetXMPPayload(markerData).isEmpty();
}

bool IEReadXMPFromBuffer(QByteArrayView markerData, TIOParams& params)
{
    const QByteArrayView packet = IEGetXMPPayload(markerData);
    if (packet.isEmpty())
        return false;
    params.SetXMP_Info(packet.toByteArray());
    return true;
}

QByteArray IEBuildXMPBlock(const TIOParams& params)
{
    return IEBuildXMPBlock(params.XMP_Info);
}

QByteArray IEBuildXMPBlock(const QByteArray& packet)
{
    return packet.isEmpty() ? packet : Identifier.toByteArray() + packet;
}

bool IEHasPlaceInXMP(int dataSet)
{
    return dataSet == TimeCreated || dataSet == ProgramVersion
        || std::ranges::find(Properties, dataSet, &TProperty::DataSet) != std::end(Properties);
}

// A property is an attribute, an element with a text, or one with a list of them.
QStringList IETextsInXMP(const QByteArray& packet, int dataSet)
{
    const auto property = std::ranges::find(Properties, dataSet, &TProperty::DataSet);
    if (property == std::end(Properties) || !packet.contains(property->Name))
        return {};
    const QString name = property->Name;
    QStringList texts;
    QString text;
    bool isWithin = false;
    for (QXmlStreamReader xml(packet); !xml.atEnd(); xml.readNext()) {
        const bool isProperty = xml.qualifiedName() == name;
        if (xml.isStartElement()) {
            texts += xml.attributes().value(name).toString();
            isWithin |= isProperty;
            text.clear();
        } else if (isWithin && xml.isCharacters()) {
            text += xml.text();
        } else if (isWithin && xml.isEndElement()) {
            texts += std::exchange(text, {}).trimmed();
            isWithin = !isProperty;
        }
    }
    texts.removeAll(QString());
    return texts;
}

QByteArray IEXMPWithTexts(const TIOParams& params)
{
    return PacketWith(Properties, params);
}

QByteArray IEXMPWithComment(const TIOParams& params)
{
    const auto caption = std::ranges::find(Properties, int(Caption), &TProperty::DataSet);
    return ReadIPTCField(*params.IPTC_Info, 2, Caption).isEmpty() ? PacketWith({ caption, 1 }, params)
                                                                  : params.XMP_Info;
}
