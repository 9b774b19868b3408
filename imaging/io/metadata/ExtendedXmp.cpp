#include "imaging/io/metadata/ExtendedXmp.h"

#include "imaging/io/blocks/MarkerList.h"
#include "imaging/io/libjpeg/JpegEngine.h"
#include "imaging/io/metadata/XmpBlock.h"
#include "imaging/io/metadata/XmpPacket.h"
#include "imaging/io/params/IOParams.h"
#include "platform/ByteReader.h"

#include <QCryptographicHash>
#include <QRegularExpression>

#include <map>
#include <set>

namespace {

// Behind it stand the digest, the whole length and the place of this piece.
constexpr QByteArrayView ExtensionIdentifier("http://ns.adobe.com/xmp/extension/\0", 35);
constexpr qsizetype DigestSize = 32;
constexpr qsizetype PieceHeadSize = ExtensionIdentifier.size() + DigestSize + 8;
constexpr qsizetype PieceSize = 65400;

bool IsPieceData(uint8_t type, const QByteArray& data)
{
    return type == iejmAPP1 && data.size() > PieceHeadSize && data.startsWith(ExtensionIdentifier);
}

bool IsPiece(const TIEMarkerList& markers, int index)
{
    return IsPieceData(markers.MarkerType(index), markers.MarkerData(index));
}

bool IsPacket(const TIEMarkerList& markers, int index)
{
    return markers.MarkerType(index) == iejmAPP1 && IEIsXMPData(markers.MarkerData(index));
}

int PlaceOfPacket(const TIEMarkerList& markers) // the record's; where there is none, the list's end
{
    int place = 0;
    while (place < markers.Count() && !IsPacket(markers, place))
        ++place;
    return place;
}

QByteArray DigestOfPiece(const QByteArray& data)
{
    return data.sliced(ExtensionIdentifier.size(), DigestSize);
}

// Those that the packet may name: its words of their length.
std::set<QByteArray> DigestsIn(const QByteArray& packet)
{
    std::set<QByteArray> digests;
    const auto isPart = [](char c) { return std::isalnum(uint8_t(c)); };
    for (auto at = packet.begin(); (at = std::find_if(at, packet.end(), isPart)) != packet.end();) {
        const auto end = std::find_if_not(at, packet.end(), isPart);
        if (end - at == DigestSize)
            digests.emplace(at, DigestSize);
        at = end;
    }
    return digests;
}

QByteArray Reference(const QByteArray& digest)
{
    return "<?xpacket begin=\"\xEF\xBB\xBF\" id=\"W5M0MpCehiHzreSzNTczkc9d\"?><x:xmpmeta xmlns:x=\"adobe:ns:meta/\">"
           "<rdf:RDF xmlns:rdf=\"http://www.w3.org/1999/02/22-rdf-syntax-ns#\"><rdf:Description rdf:about=\"\" "
           "xmlns:xmpNote=\"http://ns.adobe.com/xmp/note/\" xmpNote:HasExtendedXMP=\""
        + digest + "\"/></rdf:RDF></x:xmpmeta><?xpacket end=\"w\"?>";
}

// Packets end in blanks, as room for later changes.
QByteArray WithoutPadding(const QByteArray& packet)
{
    const qsizetype trailer = packet.lastIndexOf("<?xpacket end");
    return trailer < 0 ? packet : packet.first(trailer).trimmed() + packet.sliced(trailer);
}

QByteArray DigestOf(const QByteArray& packet)
{
    return QCryptographicHash::hash(packet, QCryptographicHash::Md5).toHex().toUpper();
}

void AddPieces(TIEMarkerList& markers, const QByteArray& packet, const QByteArray& digest)
{
    for (qsizetype at = 0; at < packet.size(); at += PieceSize) {
        QByteArray numbers(8, Qt::Uninitialized);
        IEStoreBE32(numbers.data(), uint32_t(packet.size()));
        IEStoreBE32(numbers.data() + 4, uint32_t(at));
        markers.AddMarker(iejmAPP1, ExtensionIdentifier.toByteArray() + digest + numbers + packet.mid(at, PieceSize));
    }
}

constexpr TXmpName HasExtended = { { "http://ns.adobe.com/xmp/note/", "xmpNote" }, "HasExtendedXMP" };

QByteArray WithoutEmptyDescriptions(const QByteArray& packet)
{
    static const QRegularExpression empty(
        QStringLiteral("<(\\w+):Description \\1:about=\"[^\"]*\"></\\1:Description>"));
    return QString::fromLatin1(packet).remove(empty).toLatin1();
}

struct TDivided
{
    QByteArray Packet, Extension;
};

// Many programs read only the packet: so it keeps all but its largest properties. What it had in an extension before
// stays in there. A packet that is too long even without properties leaves as a whole.
TDivided Divide(const QByteArray& packet, const QByteArray& extensionBefore)
{
    constexpr qsizetype RoomForReference = 1000, Largest = TIEMarkerList::MaxLength - RoomForReference;
    const TDivided whole = { Reference(DigestOf(packet)), packet };
    TXmpPacket rest(packet), extension(extensionBefore);
    std::vector<const TXmpNode*> properties = rest.Properties();
    if (!rest.IsReadable() || !extension.IsReadable())
        return whole;
    const auto length = [](const TXmpNode* property) { return property->To - property->From; };
    std::ranges::stable_sort(properties, std::greater(), length);
    size_t moved = 0;
    for (qsizetype size = packet.size(); size > Largest && moved < properties.size(); ++moved)
        size -= length(properties[moved]);
    properties.resize(moved);
    std::ranges::sort(properties, {}, &TXmpNode::From);
    extension.Add(rest, properties);
    for (const TXmpNode* property : properties)
        rest.Remove(*property);
    TDivided divided = { {}, extension.Result() };
    rest.Remove(HasExtended);
    const QByteArray kept = WithoutEmptyDescriptions(rest.Result());
    if (kept.size() > Largest)
        return whole;
    TXmpPacket named(kept);
    named.Set(HasExtended, TXmpKind::Text, { QString::fromLatin1(DigestOf(divided.Extension)) });
    divided.Packet = named.Result();
    return divided;
}

// Of the pieces with the digest that the packet names; empty where they aren't all there.
QByteArray ExtensionOf(const QByteArray& packet, const TIEMarkerList& markers)
{
    const std::set<QByteArray> digests = DigestsIn(packet);
    QByteArray extension;
    qsizetype length = 0;
    for (int i = 0; i < markers.Count(); ++i) {
        const QByteArray& data = markers.MarkerData(i);
        if (!IsPiece(markers, i) || !digests.contains(DigestOfPiece(data))
            || IELoadBE32(data.constData() + PieceHeadSize - 4) != extension.size())
            continue;
        length = IELoadBE32(data.constData() + PieceHeadSize - 8);
        extension += data.sliced(PieceHeadSize);
    }
    return length == extension.size() ? extension : QByteArray();
}

} // namespace

bool IEJpegEditFurtherXMP(
    TIEMarkerList& markers, TIOParams& params, const std::function<QByteArray(const QByteArray&)>& edit)
{
    std::map<QByteArray, QByteArray> packets; // by their digests; the pieces come in their order
    for (int i = 0; i < markers.Count(); ++i)
        if (IsPiece(markers, i))
            packets[DigestOfPiece(markers.MarkerData(i))] += markers.MarkerData(i).sliced(PieceHeadSize);
    for (auto each = packets.begin(); each != packets.end();) {
        const QByteArray edited = edit(each->second);
        each = edited == std::exchange(each->second, edited) ? packets.erase(each) : std::next(each);
    }
    markers.DeleteMarkers([&](uint8_t type, const QByteArray& data) {
        return IsPieceData(type, data) && packets.contains(DigestOfPiece(data));
    });
    const std::set<QByteArray> named = DigestsIn(params.XMP_Info);
    for (const auto& [digest, edited] : packets) {
        const QByteArray newDigest = DigestOf(edited);
        AddPieces(markers, edited, newDigest);
        if (named.contains(digest))
            params.SetXMP_Info(QByteArray(params.XMP_Info).replace(digest, newDigest));
    }
    bool isChanged = !packets.empty();
    for (int i = markers.Count() - 1, first = PlaceOfPacket(markers); i > first; --i) {
        if (!IsPacket(markers, i))
            continue;
        const QByteArray packet = IEGetXMPPayload(markers.MarkerData(i)).toByteArray(), edited = edit(packet);
        if (edited == packet)
            continue;
        if (edited.isEmpty() || !markers.SetMarker(i, iejmAPP1, IEBuildXMPBlock(edited)))
            markers.DeleteMarker(i);
        isChanged = true;
    }
    return isChanged;
}

bool IEJpegIsXMP(QByteArrayView markerData)
{
    return IEIsXMPData(markerData) || markerData.startsWith(ExtensionIdentifier);
}

void IEJpegPutXMP(TIEMarkerList& markers, const TIOParams& params)
{
    const QByteArray& packet = params.XMP_Info;
    markers.DeleteMarkers([digests = DigestsIn(packet)](uint8_t type, const QByteArray& data) {
        return IsPieceData(type, data) && !digests.contains(DigestOfPiece(data));
    });
    const int place = PlaceOfPacket(markers);
    if (place < markers.Count())
        markers.DeleteMarker(place);
    if (packet.isEmpty() || markers.InsertMarker(place, iejmAPP1, IEBuildXMPBlock(packet))
        || markers.InsertMarker(place, iejmAPP1, IEBuildXMPBlock(WithoutPadding(packet))))
        return;
    const TDivided divided = Divide(WithoutPadding(packet), ExtensionOf(packet, markers));
    markers.DeleteMarkers(IsPieceData);
    markers.InsertMarker(std::min(place, markers.Count()), iejmAPP1, IEBuildXMPBlock(divided.Packet));
    AddPieces(markers, divided.Extension, DigestOf(divided.Extension));
}

// Where the digest is an attribute, another program has divided the packet in its own way, and it stays so.
void IEJpegTakeExtendedXMP(const TIEMarkerList& markers, TIOParams& params)
{
    const QByteArray extension = ExtensionOf(params.XMP_Info, markers);
    if (extension.isEmpty())
        return;
    if (params.XMP_Info == Reference(DigestOf(extension)))
        return params.SetXMP_Info(extension);
    TXmpPacket packet(params.XMP_Info);
    const std::vector<const TXmpNode*> names = packet.Properties(HasExtended);
    if (names.size() != 1 || names[0]->IsAttribute)
        return;
    const TXmpPacket extended(extension);
    packet.Remove(HasExtended);
    packet.Add(extended, extended.Properties());
    params.SetXMP_Info(WithoutEmptyDescriptions(packet.Result()));
}
