#include "suite/metadata/ImageRecord.h"

#include "imaging/io/blocks/IptcInfo.h"
#include "imaging/io/blocks/MarkerList.h"
#include "imaging/io/hub/IO.h"
#include "imaging/io/libjpeg/JpegEngine.h"
#include "imaging/io/tiff/TagsHandler.h"
#include "platform/BackgroundWork.h"

#include <QObject>

TImageRecord::TImageRecord(const QString& path)
    : fPath(path)
    , fIO(std::make_unique<TZidarUdIO>())
{
    try {
        fIsRead = fIO->ParamsFromFile(path);
        fError = fIO->Error();
    } catch (const std::exception&) {
        fError = ReasonOf(std::current_exception());
    }
    if (fIsRead)
        return;
    fIO = std::make_unique<TZidarUdIO>(); // a reader that gave up may have left half of its values
    if (fError.isEmpty())
        fError = QObject::tr("The file is damaged, or no image.");
}

TImageRecord::~TImageRecord() = default;

TIOParams& TImageRecord::Params() const
{
    return fIO->Params();
}

void TImageRecord::GiveMetadataTo(TIOParams& params) const
{
    const TIOParams& newer = Params();
    const TIOEXIFFields older = params;
    static_cast<TIOEXIFFields&>(params) = newer;
    params.EXIF_Orientation = older.EXIF_Orientation;
    params.EXIF_AppliedOrientation = older.EXIF_AppliedOrientation;
    params.EXIF_XResolution = older.EXIF_XResolution;
    params.EXIF_YResolution = older.EXIF_YResolution;
    params.EXIF_ResolutionUnit = older.EXIF_ResolutionUnit;
    params.EXIF_MakerNote->Assign(*newer.EXIF_MakerNote);
    params.EXIF_Bitmap = newer.EXIF_Bitmap;
    params.IPTC_Info->Assign(*newer.IPTC_Info);
    params.SetXMP_Info(newer.XMP_Info);
    params.PNG_TextKeys = newer.PNG_TextKeys;
    params.PNG_TextValues = newer.PNG_TextValues;
    params.TIFF_DocumentName = newer.TIFF_DocumentName;
    params.TIFF_ImageDescription = newer.TIFF_ImageDescription;
    for (const uint8_t type : { iejmAPP1, iejmAPP13, iejmCOM }) { // the others tell how to decode it
        params.JPEG_MarkerList->DeleteMarkerInstances(type);
        for (int i = 0; i < newer.JPEG_MarkerList->Count(); ++i)
            if (newer.JPEG_MarkerList->MarkerType(i) == type)
                params.JPEG_MarkerList->AddMarker(type, newer.JPEG_MarkerList->MarkerData(i));
    }
}
