#include "imaging/codecs/jpeg/JpegMetadata.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/io/annotations/ZidarUdAnnot.h"
#include "imaging/io/blocks/IptcInfo.h"
#include "imaging/io/blocks/MarkerList.h"
#include "imaging/io/blocks/PhotoshopResources.h"
#include "imaging/io/libjpeg/JpegEngine.h"
#include "imaging/io/metadata/ExifBlock.h"
#include "imaging/io/metadata/ExtendedXmp.h"
#include "imaging/io/params/IOParams.h"

namespace {

bool IsPhotoshopMarker(uint8_t type, const QByteArray& data)
{
    return type == iejmAPP13 && IEIsPhotoshopData(data);
}

std::vector<QByteArray> PhotoshopSegments(const TIEMarkerList& markers)
{
    std::vector<QByteArray> segments;
    for (int i = 0; i < markers.Count(); ++i)
        if (IsPhotoshopMarker(markers.MarkerType(i), markers.MarkerData(i)))
            segments.push_back(markers.MarkerData(i));
    return segments;
}

bool UpdateIPTC(TIEMarkerList& markers, const TIEIPTCInfoList& info)
{
    std::vector<QByteArray> segments = PhotoshopSegments(markers);
    if (!info.UserChanged && (info.Count() == 0 || markers.IndexOf(iejmAPP13) >= 0))
        return true;
    if (!IEReplaceIPTCRecords(segments, info))
        return false;
    markers.DeleteMarkers(IsPhotoshopMarker);
    for (const QByteArray& segment : segments)
        markers.AddMarker(iejmAPP13, segment);
    return true;
}

bool UpdateEXIF(TIEMarkerList& markers, const TIOParams& params)
{
    if (!params.EXIF_HasEXIFData)
        return true;
    const QByteArray block = BuildExifBlock(params, true, TIEMarkerList::MaxLength);
    for (int i = 0; i < markers.Count(); ++i)
        if (markers.MarkerType(i) == iejmAPP1 && IEIsExifData(markers.MarkerData(i)))
            return markers.SetMarker(i, iejmAPP1, block);
    return markers.AddMarker(iejmAPP1, block) >= 0;
}

// They tell of further images in the file that was read: their places, and how to lay a gain map over this one.
void DropLinksToOtherImages(TIEMarkerList& markers)
{
    markers.DeleteMarkers([](uint8_t type, const QByteArray& data) {
        return type == iejmAPP2 && (data.startsWith("MPF") || data.startsWith("urn:iso:std:iso:ts:21496:"));
    });
}

bool UpdateAnnotations(TIEMarkerList& markers, const TIOParams& params)
{
    markers.DeleteMarkers([](uint8_t type, const QByteArray& data) {
        return type == iejmAPP1 && TIEZidarUdAnnot::BufferContainsZidarUdAnnot(data);
    });
    const QByteArray block = params.ZidarUdAnnot->SaveToBuffer();
    return block.isEmpty() || markers.AddMarker(iejmAPP1, block) >= 0;
}

} // namespace

bool IEJpegReadIPTC(TIOParams& params)
{
    return IEReadIPTCRecords(PhotoshopSegments(*params.JPEG_MarkerList), *params.IPTC_Info);
}

bool IEJpegUpdateMarkers(TIOParams& params)
{
    TIEMarkerList& markers = *params.JPEG_MarkerList;
    if (const int i = markers.IndexOf(iejmAPP13); i >= 0) {
        QByteArray segment = markers.MarkerData(i);
        IEUpdatePhotoshopResolution(segment, params.DpiX, params.DpiY);
        markers.SetMarker(i, iejmAPP13, segment);
    }
    DropLinksToOtherImages(markers);
    IEJpegPutXMP(markers, params);
    return UpdateIPTC(markers, *params.IPTC_Info) && UpdateEXIF(markers, params) && UpdateAnnotations(markers, params);
}
