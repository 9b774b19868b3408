#include "imaging/codecs/jpeg/PhotoshopResources.h"

#include "imaging/io/blocks/IptcInfo.h"
#include "imaging/io/blocks/MarkerList.h"
#include "platform/ByteReader.h"

namespace {

constexpr QByteArrayView Header("Photoshop 3.0\0", 14);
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
    reader.Skip(4); // signature
    resource.Id = reader.BE<uint16_t>();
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

QByteArray WithoutIPTC(QByteArrayView resources)
{
    QByteArray kept;
    TByteReader reader(resources);
    TResource resource;
    while (NextResource(reader, resource))
        if (resource.Id != IPTCRecords && resource.Id != IPTCChecksum)
            kept += resources.sliced(resource.Begin, resource.End - resource.Begin);
    if (reader.Failed()) // not a resource: kept as it is
        kept += resources.sliced(resource.Begin);
    return kept;
}

} // namespace

bool IEIsPhotoshopData(QByteArrayView segment)
{
    return segment.startsWith(Header);
}

bool IEReplaceIPTCRecords(std::vector<QByteArray>& segments, const TIEIPTCInfoList& info)
{
    const QByteArray records = info.SaveToStandardBuffer(true);
    if (records.size() > TIEMarkerList::MaxLength)
        return false;
    QByteArray others; // a resource may reach from one segment into the next
    for (const QByteArray& segment : segments)
        others += segment.mid(Header.size());
    const QByteArray resources = records.mid(Header.size()) + WithoutIPTC(others);
    const qsizetype perSegment = TIEMarkerList::MaxLength - Header.size();
    segments.clear();
    for (qsizetype i = 0; i < resources.size(); i += perSegment)
        segments.push_back(Header.toByteArray() + resources.mid(i, perSegment));
    return true;
}

void IEUpdatePhotoshopResolution(QByteArray& segment, int dpiX, int dpiY)
{
    if (!IEIsPhotoshopData(segment))
        return;
    TByteReader reader(QByteArrayView(segment).sliced(Header.size()));
    TResource resource;
    while (NextResource(reader, resource)) {
        if (resource.Id != ResolutionInfo || resource.DataSize < 16)
            continue;
        char* data = segment.data() + Header.size() + resource.Data;
        for (const int dpi : { dpiX, dpiY }) {
            IEStoreBE32(data, uint32_t(dpi) << 16); // 16.16 fixed point
            IEStoreBE16(data + 4, 1); // per inch
            IEStoreBE16(data + 6, 1); // sizes are shown in inches
            data += 8;
        }
        return;
    }
}
