#include "imaging/io/metadata/NewMetadata.h"

#include "imaging/bitmap/PictureChange.h"
#include "imaging/io/metadata/MakersTexts.h"
#include "imaging/io/metadata/TrueRecord.h"
#include "imaging/io/metadata/Twins.h"
#include "imaging/io/metadata/XmpPacket.h"
#include "imaging/io/params/IOParams.h"
#include "imaging/io/params/IptcFields.h"

#include <map>

namespace {

using TProperties = std::map<std::pair<QString, QString>, std::vector<const TXmpNode*>>; // by their names

TProperties PropertiesOf(const TXmpPacket& packet)
{
    TProperties properties;
    for (const TXmpNode* property : packet.Properties())
        properties[{ property->Space, property->Name }].push_back(property);
    return properties;
}

bool SaysTheSame(const TXmpNode& a, const TXmpNode& b)
{
    return a.Space == b.Space && a.Name == b.Name && a.Text.trimmed() == b.Text.trimmed()
        && std::ranges::equal(a.Children, b.Children, SaysTheSame);
}

bool SayTheSame(const std::vector<const TXmpNode*>& a, const std::vector<const TXmpNode*>& b)
{
    return std::ranges::equal(
        a, b, [](const TXmpNode* one, const TXmpNode* other) { return SaysTheSame(*one, *other); });
}

// The file's packet as it follows the old picture, with the record's own properties where nobody has edited them.
QByteArray WithOwnProperties(
    const QByteArray& packet, const QByteArray& own, const QByteArray& saved, const QByteArray& inFile)
{
    TXmpPacket result(packet);
    const TXmpPacket ownPacket(own), savedPacket(saved), filePacket(inFile);
    if (own.isEmpty() || !ownPacket.IsReadable() || !result.IsReadable())
        return packet;
    TProperties now = PropertiesOf(result), before = PropertiesOf(savedPacket), written = PropertiesOf(filePacket);
    std::vector<const TXmpNode*> back;
    for (const auto& [name, properties] : PropertiesOf(ownPacket)) {
        if (!SayTheSame(before[name], written[name]) || SayTheSame(now[name], properties))
            continue;
        for (const TXmpNode* property : now[name])
            result.Remove(*property);
        back.insert(back.end(), properties.begin(), properties.end());
    }
    std::ranges::sort(back, {}, &TXmpNode::From);
    result.Add(ownPacket, back);
    return result.Result();
}

} // namespace

void IETakeNewMetadata(TIOParams& params, const TIOParams& own, const TIOParams& saved, const TIEPictureChange& change)
{
    constexpr int Keywords = 25;
    const QByteArray packet = params.XMP_Info;
    const bool areOwnKeywords =
        ReadIPTCFields(*params.IPTC_Info, 2, Keywords) == ReadIPTCFields(*saved.IPTC_Info, 2, Keywords);
    const bool isOwnArea = params.EXIF_SubjectArea == saved.EXIF_SubjectArea;
    const bool areOwnXPKeywords = params.EXIF_XPKeywords == saved.EXIF_XPKeywords;
    IEMovePlacesBack(params, change);
    IETakeMakersPeople(params, own);
    if (isOwnArea)
        params.EXIF_SubjectArea = own.EXIF_SubjectArea;
    if (areOwnXPKeywords)
        params.EXIF_XPKeywords = own.EXIF_XPKeywords;
    if (areOwnKeywords)
        WriteIPTCFields(*params.IPTC_Info, 2, Keywords, ReadIPTCFields(*own.IPTC_Info, 2, Keywords));
    params.SetXMP_Info(WithOwnProperties(params.XMP_Info, own.XMP_Info, saved.XMP_Info, packet));
    IERememberTwins(params);
}
