#include "imaging/io/blocks/PhotoshopResources.h"

#include "imaging/io/blocks/IptcInfo.h"
#include "imaging/io/blocks/MarkerList.h"
#include "platform/ByteReader.h"

#include <QCryptographicHash>
#include <QStringList>

namespace {

constexpr QByteArrayView Signature("8BIM"), RecordsHead("8BIM\4\4");
constexpr uint16_t ResolutionInfo = 0x03ED;
constexpr uint16_t IPTCRecords = 0x0404;
constexpr uint16_t IPTCChecksum = 0x0425;

struct TResource
{
    uint16_t Id = 0;
    qsizetype Begin = 0, Data = 0, DataSize = 0, End = 0;
};

// The next resource of a block of them; false at the end, and before what isn't one.
bool NextResource(TByteReader& reader, TResource& resource)
{
    if (reader.AtEnd())
        return false;
    resource.Begin = qsizetype(reader.Position());
    const bool isPhotoshops = reader.Bytes(Signature.size()) == Signature;
    const auto id = reader.BE<uint16_t>();
    resource.Id = isPhotoshops ? id : 0;
    const uint8_t nameLength = reader.Byte();
    reader.Skip(nameLength | 1); // the length byte and the name fill an even number of bytes
    resource.DataSize = qsizetype(reader.BE<uint32_t>());
    resource.Data = qsizetype(reader.Position());
    reader.Skip(size_t(resource.DataSize));
    if (reader.Failed())
        return false;
    if (resource.DataSize % 2 && !reader.AtEnd())
        reader.Skip(1);
    resource.End = qsizetype(reader.Position());
    return true;
}

QByteArray Kept(QByteArrayView resources, const TIEResourceTest& keeps, bool keepsRest)
{
    QByteArray kept;
    TByteReader reader(resources);
    TResource resource;
    while (NextResource(reader, resource))
        if (keeps(resource.Id, resources.sliced(resource.Data, resource.DataSize)))
            kept += resources.sliced(resource.Begin, resource.End - resource.Begin);
    if (reader.Failed() && keepsRest) // not a resource
        kept += resources.sliced(resource.Begin);
    return kept;
}

QByteArray WithoutIPTC(QByteArrayView resources)
{
    const auto isOther = [](uint16_t id, QByteArrayView) { return id != IPTCRecords && id != IPTCChecksum; };
    return Kept(resources, isOther, true);
}

// The resources of the segments. One that doesn't begin with a resource goes on where the one before ended.
std::vector<QByteArray> JoinSegments(const std::vector<QByteArray>& segments)
{
    std::vector<QByteArray> blocks;
    for (const QByteArray& segment : segments) {
        const QByteArray resources = segment.sliced(IEPhotoshopHeader.size());
        if (blocks.empty() || resources.startsWith(Signature))
            blocks.emplace_back();
        blocks.back() += resources;
    }
    return blocks;
}

std::vector<QByteArray> SplitIntoSegments(const std::vector<QByteArray>& blocks)
{
    const qsizetype perSegment = TIEMarkerList::MaxLength - IEPhotoshopHeader.size();
    std::vector<QByteArray> segments;
    for (const QByteArray& block : blocks)
        for (qsizetype i = 0; i < block.size(); i += perSegment)
            segments.push_back(IEPhotoshopHeader.toByteArray() + block.mid(i, perSegment));
    return segments;
}

bool LoadRecords(const QByteArray& block, TIEIPTCInfoList& info)
{
    return info.LoadFromStandardBuffer(IEPhotoshopHeader.toByteArray() + block);
}

bool HasRecordsResource(const QByteArray& block)
{
    const qsizetype begin = block.indexOf(RecordsHead);
    TByteReader reader(QByteArrayView(block).sliced(begin < 0 ? block.size() : begin));
    TResource resource;
    return NextResource(reader, resource);
}

// Programs that find another checksum take the records in place of XMP's whole texts. A wrong one stays wrong.
void FollowRecords(QByteArray& block, const QByteArray& before, const QByteArray& now)
{
    const auto checksum = [](const QByteArray& of) { return QCryptographicHash::hash(of, QCryptographicHash::Md5); };
    TByteReader reader(block);
    TResource resource;
    while (NextResource(reader, resource))
        if (resource.Id == IPTCChecksum && block.mid(resource.Data, resource.DataSize) == checksum(before)) {
            block.replace(resource.Data, resource.DataSize, checksum(now));
            return;
        }
}

// In the block's first IPTC resource. What stands there behind the old records stays.
void PutRecords(QByteArray& block, const QByteArray& oldRecords, const QByteArray& records)
{
    const qsizetype begin = block.indexOf(RecordsHead);
    TByteReader reader(QByteArrayView(block).sliced(begin + 6));
    reader.Skip(reader.Byte() | 1);
    const auto size = qsizetype(reader.BE<uint32_t>());
    const qsizetype data = begin + 6 + qsizetype(reader.Position());
    const QByteArray before = block.mid(data, size);
    const QByteArray rest =
        !oldRecords.isEmpty() && before.startsWith(oldRecords) ? before.sliced(oldRecords.size()) : QByteArray();
    const QByteArray now = records + rest;
    IEStoreBE32(block.data() + data - 4, uint32_t(now.size()));
    block.replace(data, std::min(size + size % 2, block.size() - data), now + QByteArray(now.size() % 2, '\0'));
    FollowRecords(block, before, now);
}

} // namespace

bool IEIsPhotoshopData(QByteArrayView segment)
{
    return segment.startsWith(IEPhotoshopHeader);
}

QByteArray IEKeepResources(QByteArrayView resources, const TIEResourceTest& keeps)
{
    return Kept(resources, keeps, false);
}

std::vector<QByteArray> IEKeepResources(const std::vector<QByteArray>& segments, const TIEResourceTest& keeps)
{
    std::vector<QByteArray> blocks = JoinSegments(segments);
    for (QByteArray& block : blocks)
        block = IEKeepResources(block, keeps);
    return SplitIntoSegments(blocks);
}

void IEKeepResources(TIEMarkerList& markers, const TIEResourceTest& keeps)
{
    constexpr uint8_t APP13 = 0xED;
    std::vector<QByteArray> segments;
    markers.DeleteMarkers([&](uint8_t type, const QByteArray& data) {
        const bool isMeant = type == APP13 && IEIsPhotoshopData(data);
        if (isMeant)
            segments.push_back(data);
        return isMeant;
    });
    for (const QByteArray& segment : IEKeepResources(segments, keeps))
        markers.AddMarker(APP13, segment);
}

bool IEReadIPTCRecords(const std::vector<QByteArray>& segments, TIEIPTCInfoList& info)
{
    return std::ranges::any_of(
        JoinSegments(segments), [&](const QByteArray& block) { return LoadRecords(block, info); });
}

bool IEReplaceIPTCRecords(std::vector<QByteArray>& segments, const TIEIPTCInfoList& info)
{
    std::vector<QByteArray> blocks = JoinSegments(segments);
    TIEIPTCInfoList old;
    const auto read = std::ranges::find_if(blocks, [&](const QByteArray& block) { return LoadRecords(block, old); });
    const QByteArray oldRecords = old.DataSets(), records = info.DataSets();
    if (records == oldRecords)
        return true;
    const QByteArray resource = info.SaveToStandardBuffer(true);
    if (resource.size() > TIEMarkerList::MaxLength
        && oldRecords.size() + IEPhotoshopHeader.size() < TIEMarkerList::MaxLength)
        return false;
    if (info.Count() == 0)
        std::ranges::transform(blocks, blocks.begin(), WithoutIPTC); // or the next would be read in their place
    else if (read != blocks.end())
        PutRecords(*read, oldRecords, records);
    else if (blocks.empty())
        blocks.push_back(resource.mid(IEPhotoshopHeader.size()));
    else if (HasRecordsResource(blocks[0])) // without any
        PutRecords(blocks[0], {}, records);
    else
        blocks[0].prepend(resource.mid(IEPhotoshopHeader.size()));
    segments = SplitIntoSegments(blocks);
    return true;
}

QByteArray IEEditIPTCRecords(const QByteArray& resources, const std::function<void(TIEIPTCInfoList& info)>& edit)
{
    TIEIPTCInfoList info;
    if (!LoadRecords(resources, info))
        return resources;
    const QByteArray before = info.DataSets();
    edit(info);
    QByteArray edited = resources;
    if (const QByteArray now = info.DataSets(); now != before)
        PutRecords(edited, before, now);
    return edited;
}

QString IEEditRawProfile(const QString& text, const std::function<QByteArray(const QByteArray& block)>& edit)
{
    const QStringList lines = text.trimmed().split(u'\n');
    const QByteArray block = QByteArray::fromHex(lines.mid(2).join(QString()).toLatin1()), edited = edit(block);
    if (edited == block && !block.isEmpty())
        return text;
    return edited.isEmpty() ? QString()
                            : u'\n' + lines[0] + u'\n' + QString::number(edited.size()).rightJustified(8) + u'\n'
            + QString::fromLatin1(edited.toHex()) + u'\n';
}

void IEUpdatePhotoshopResolution(QByteArray& segment, int dpiX, int dpiY)
{
    if (!IEIsPhotoshopData(segment))
        return;
    TByteReader reader(QByteArrayView(segment).sliced(IEPhotoshopHeader.size()));
    TResource resource;
    while (NextResource(reader, resource)) {
        if (resource.Id != ResolutionInfo || resource.DataSize < 16)
            continue;
        char* data = segment.data() + IEPhotoshopHeader.size() + resource.Data;
        for (const int dpi : { dpiX, dpiY }) {
            IEStoreBE32(data, uint32_t(dpi) << 16); // 16.16 fixed point
            IEStoreBE16(data + 4, 1); // per inch
            IEStoreBE16(data + 6, 1); // sizes are shown in inches
            data += 8;
        }
        return;
    }
}
