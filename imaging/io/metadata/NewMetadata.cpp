#include "imaging/io/metadata/NewMetadata.h"

#include "imaging/io/metadata/MakersTexts.h"
#include "imaging/io/metadata/TrueRecord.h"
#include "imaging/io/metadata/Twins.h"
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

// Those that only the save has removed come back among the file's, unless somebody has cleared them all.
QStringList WithOwnKeywords(QStringList inFile, const QStringList& own, const QStringList& saved)
{
    if (inFile == saved)
        return own;
    if (!inFile.join(QString()).isEmpty())
        for (const QString& keyword : own)
            if (!saved.contains(keyword) && !inFile.contains(keyword))
                inFile += keyword;
    return inFile;
}

QByteArray WithOwnKeywords(const QByteArray& packet, const TXmpPacket& own, const TXmpPacket& saved)
{
    TXmpPacket result(packet);
    const auto bringBack = [&](TXmpName name, TXmpKind kind) {
        const QStringList now = result.Texts(name), all = WithOwnKeywords(now, own.Texts(name), saved.Texts(name));
        if (all != now)
            result.Set(name, kind, all);
    };
    bringBack({ Xmp::DublinCore, "subject" }, TXmpKind::Bag);
    for (const auto& [name, kind] : IEKeywordTrees)
        bringBack(name, kind);
    return result.Result();
}

} // namespace

void IENoteSaved(TIOParams& params, const TIOParams& inFile, const TIEPictureChange& change)
{
    const auto saved = std::make_shared<TIESavedRecord>();
    saved->InFile.AssignMetadata(inFile);
    saved->Change = change;
    params.AsSaved = saved;
}

void IETakeNewMetadata(TIOParams& params, const TIOParams& inFile)
{
    constexpr int Keywords = 25;
    TIOParams own;
    own.AssignMetadata(params);
    params.AssignMetadata(inFile);
    const auto keep = [&](auto... fields) { ((params.*fields = own.*fields), ...); };
    using P = TIOParams;
    keep(&P::EXIF_Orientation, &P::EXIF_AppliedOrientation, &P::EXIF_IsThumbnailChosen);
    keep(&P::EXIF_XResolution, &P::EXIF_YResolution, &P::EXIF_ResolutionUnit);
    params.KeepAsRead();
    if (!params.AsSaved)
        return;

    const TIOParams& saved = params.AsSaved->InFile;
    IEMovePlacesBack(params, params.AsSaved->Change);
    IETakeMakersPeople(params, own, saved);
    params.SetXMP_Info(
        WithOwnKeywords(WithOwnProperties(params.XMP_Info, own.XMP_Info, saved.XMP_Info, inFile.XMP_Info),
            TXmpPacket(own.XMP_Info), TXmpPacket(saved.XMP_Info)));
    if (inFile.EXIF_SubjectArea == saved.EXIF_SubjectArea)
        params.EXIF_SubjectArea = own.EXIF_SubjectArea;
    const auto inWindows = [](const TIOParams& record) { return record.EXIF_XPKeywords.split(u';'); };
    const auto inIPTC = [](const TIOParams& record) { return ReadIPTCFields(*record.IPTC_Info, 2, Keywords); };
    params.EXIF_XPKeywords = WithOwnKeywords(inWindows(params), inWindows(own), inWindows(saved)).join(u';');
    WriteIPTCFields(*params.IPTC_Info, 2, Keywords, WithOwnKeywords(inIPTC(params), inIPTC(own), inIPTC(saved)));
}
