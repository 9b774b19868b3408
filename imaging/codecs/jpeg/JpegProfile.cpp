#include "imaging/codecs/jpeg/JpegProfile.h"

#include "imaging/io/blocks/MarkerList.h"
#include "imaging/io/icc/IccProfile.h"
#include "imaging/io/libjpeg/JpegEngine.h"
#include "imaging/io/params/IOParams.h"

#include <map>

namespace {

// Each part begins with this text and its zero byte, its number from 1 on, and the count of parts.
constexpr QByteArrayView ProfileHeader("ICC_PROFILE\0", 12);
constexpr qsizetype NumberAt = 12;
constexpr qsizetype DataAt = 14;
constexpr qsizetype BytesPerMarker = 32000;

} // namespace

void IEJpegReadICCProfile(TIOParams& params)
{
    const TIEMarkerList& markers = *params.JPEG_MarkerList;
    std::map<uint8_t, QByteArrayView> parts;
    for (int i = 0; i < markers.Count(); ++i) {
        const QByteArrayView data = markers.MarkerData(i);
        if (markers.MarkerType(i) == iejmAPP2 && data.size() > DataAt && data.startsWith(ProfileHeader))
            parts.emplace(uint8_t(data[NumberAt]), data.sliced(DataAt));
    }
    QByteArray profile;
    for (const auto& [number, data] : parts)
        profile.append(data.data(), data.size());
    if (!profile.isEmpty())
        params.InputICCProfile().LoadFromBuffer(profile);
}

void IEJpegAddICCMarkers(TIOParams& params)
{
    TIEMarkerList& markers = *params.JPEG_MarkerList;
    markers.DeleteMarkerInstances(iejmAPP2);
    const QByteArray& profile = params.InputICCProfile().Raw();
    const qsizetype count = (profile.size() + BytesPerMarker - 1) / BytesPerMarker;
    if (count > 255)
        return; // more than the numbers allow
    for (qsizetype i = 0; i < count; ++i) {
        QByteArray data = ProfileHeader.toByteArray();
        data += char(i + 1);
        data += char(count);
        data += profile.mid(i * BytesPerMarker, BytesPerMarker);
        markers.AddMarker(iejmAPP2, data);
    }
}
