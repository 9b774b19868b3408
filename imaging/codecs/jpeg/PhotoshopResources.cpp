#include "imaging/codecs/jpeg/PhotoshopResources.h"

#include "platform/ByteReader.h"

namespace {

constexpr uint16_t IPTCRecords = 0x0404;
constexpr uint16_t IPTCChecksum = 0x0425;

} // namespace

QByteArray IEWithoutIPTCResources(QByteArrayView resources)
{
    QByteArray kept;
    TByteReader reader(resources, std::endian::big);
    while (!reader.AtEnd()) {
        const size_t begin = reader.Position();
        reader.Skip(4); // signature
        const uint16_t id = reader.Number<uint16_t>();
        const uint8_t nameLength = reader.Byte();
        reader.Skip(nameLength | 1); // the length byte and the name fill an even number of bytes
        const uint32_t size = reader.Number<uint32_t>();
        reader.Skip(size);
        if (reader.Failed()) // not a resource: nothing that could be judged
            return kept += resources.sliced(qsizetype(begin));
        if (size % 2 && !reader.AtEnd())
            reader.Skip(1);
        if (id != IPTCRecords && id != IPTCChecksum)
            kept += resources.sliced(qsizetype(begin), qsizetype(reader.Position() - begin));
    }
    return kept;
}
