#include "imaging/io/metadata/XmpBlock.h"

#include "imaging/io/params/IOParams.h"

namespace {

constexpr QByteArrayView Identifier("http://ns.adobe.com/xap/1.0/\0", 29);
constexpr qsizetype ComparedLength = 24; // whatever the version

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
