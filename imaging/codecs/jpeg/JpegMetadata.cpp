#include "imaging/codecs/jpeg/JpegMetadata.h"

#include "imaging/io/annotations/ZidarUdAnnot.h"
#include "imaging/bitmap/Bitmap.h"
#include "imaging/codecs/jpeg/PhotoshopResources.h"
#include "imaging/io/blocks/IptcInfo.h"
#include "imaging/io/blocks/MarkerList.h"
#include "imaging/io/libjpeg/JpegEngine.h"
#include "imaging/io/metadata/ExifBlock.h"
#include "imaging/io/metadata/XmpBlock.h"
#include "imaging/io/params/IOParams.h"

namespace {

bool UpdateIPTC(TIEMarkerList& markers, const TIEIPTCInfoList& info)
{
    if (!info.UserChanged && !(markers.Count() == 0 && info.Count() > 0))
        return true;
    std::vector<QByteArray> segments;
    std::vector<int> places;
    for (int i = 0; i < markers.Count(); ++i)
        if (markers.MarkerType(i) == iejmAPP13 && IEIsPhotoshopData(markers.MarkerData(i))) {
            segments.push_back(markers.MarkerData(i));
            places.push_back(i);
        }
    if (!IEReplaceIPTCRecords(segments, info))
        return false;
    while (!places.empty()) {
        markers.DeleteMarker(places.back());
        places.pop_back();
    }
    for (const QByteArray& segment : segments)
        markers.AddMarker(iejmAPP13, segment);
    return true;
}

// Replaces the first marker that `isOld` accepts.
template <typename IsOld> bool ReplaceAPP1(TIEMarkerList& markers, const QByteArray& block, const IsOld& isOld)
{
    for (int i = 0; i < markers.Count(); ++i)
        if (markers.MarkerType(i) == iejmAPP1 && isOld(markers.MarkerData(i))) {
            markers.DeleteMarker(i);
            break;
        }
    return block.isEmpty() || markers.AddMarker(iejmAPP1, block) >= 0;
}

} // namespace

bool IEJpegBuildEXIF(const TIOParams& params, QByteArray& block)
{
    block = params.EXIF_HasEXIFData ? BuildExifBlock(params, true, TIEMarkerList::MaxLength) : QByteArray();
    return block.size() <= TIEMarkerList::MaxLength;
}

bool IEJpegUpdateMarkers(TIOParams& params)
{
    TIEMarkerList& markers = *params.JPEG_MarkerList;
    if (const int i = markers.IndexOf(iejmAPP13); i >= 0) {
        QByteArray segment = markers.MarkerData(i);
        IEUpdatePhotoshopResolution(segment, params.DpiX, params.DpiY);
        markers.SetMarker(i, iejmAPP13, segment);
    }
    QByteArray exif;
    return UpdateIPTC(markers, *params.IPTC_Info) && IEJpegBuildEXIF(params, exif)
        && (exif.isEmpty() || ReplaceAPP1(markers, exif, IEIsExifData))
        && ReplaceAPP1(markers, IEBuildXMPBlock(params), IEIsXMPData)
        && ReplaceAPP1(markers, params.ZidarUdAnnot->SaveToBuffer(),
            [](QByteArrayView data) { return TIEZidarUdAnnot::BufferContainsZidarUdAnnot(data); });
}
