#include "imaging/codecs/jpeg/JpegLayout.h"

#include "imaging/io/libjpeg/JpegEngine.h"
#include "platform/ByteReader.h"

bool IEJpegMarkerHasLength(uint8_t marker)
{
    return marker >= 0xC0 && marker != 0xFF && !(marker >= 0xD0 && marker <= iejmEOI);
}

QByteArray IEMakeJpegSegment(uint8_t marker, QByteArrayView data)
{
    QByteArray segment("\xFF\0\0\0", 4);
    segment[1] = char(marker);
    IEStoreBE16(segment.data() + 2, uint16_t(data.size() + 2));
    return segment += data;
}

TJpegLayout::TJpegLayout(QByteArrayView bytes)
    : fBytes(bytes)
    , fImageEnd(bytes.size())
{
    qsizetype at = 2;
    if (bytes.startsWith("\xFF\xD8\xFF"))
        while (ParseSegment(at)) { }
}

std::vector<TJpegSegment> TJpegLayout::Find(uint8_t marker, QByteArrayView start) const
{
    std::vector<TJpegSegment> found;
    for (const TJpegSegment& segment : fHead)
        if (segment.Marker == marker && Data(segment).startsWith(start))
            found.push_back(segment);
    return found;
}

bool TJpegLayout::ParseSegment(qsizetype& at)
{
    constexpr uint8_t StartOfImage = 0xD8;
    at = fBytes.indexOf('\xFF', at);
    if (at < 0 || at + 1 >= fBytes.size())
        return false;
    const uint8_t marker = uint8_t(fBytes[at + 1]);
    if (marker == 0xFF) { // any number of these may stand before a marker
        ++at;
        return true;
    }
    if (marker == iejmEOI) {
        fImageEnd = at + 2;
        return false;
    }
    if (!IEJpegMarkerHasLength(marker)) {
        at += 2;
        fDamaged = (marker > 0x01 && marker < 0xC0) || (marker == StartOfImage && !fInScan);
        return !fDamaged;
    }
    const qsizetype length = at + 4 <= fBytes.size() ? IELoadBE16(fBytes.data() + at + 2) : 0;
    if (length < 2 || at + 2 + length > fBytes.size())
        return false;
    fInScan = fInScan || marker == iejmSOS;
    if (!fInScan)
        fHead.push_back({ marker, at, at + 2 + length });
    at += 2 + length;
    return true;
}
