// The parameter and metadata record of one image: filled by readers, read by writers.
#pragma once

#include "imaging/bitmap/ResampleFilter.h"
#include "imaging/io/params/Dictionary.h"
#include "imaging/io/params/ExifFields.h"
#include "imaging/io/params/FormatFields.h"
#include "imaging/io/params/ParamDefaults.h"
#include "imaging/io/params/Thumbnail.h"

#include <QIODevice>

#include <functional>
#include <memory>
#include <vector>

class TIEBitmap;
class TIEDicomTags;
class TIEICC;
class TIEImagingAnnot;
class TIEIPTCInfoList;
class TIEMarkerList;
class TIETagsHandler;
class TIEZidarUdAnnot;

// What can be copied and reset as a whole. Readers and writers use the fields directly; the setters of TIOParams are
// for callers that change an option, and keep linked fields together.
struct TIOFields : TIOCommonFields,
                   TIOTIFFFields,
                   TIOGIFFields,
                   TIOJPEGFields,
                   TIOJ2000Fields,
                   TIOPCXFields,
                   TIOBMPFields,
                   TIOICOFields,
                   TIOCURFields,
                   TIOPNGFields,
                   TIODICOMFields,
                   TIOTGAFields,
                   TIOPXMFields,
                   TIOAVIFields,
                   TIOPSFields,
                   TIOPDFFields,
                   TIORAWFields,
                   TIOBMPRAWFields,
                   TIOHEIFFields,
                   TIOPSDFields,
                   TIOIENFields,
                   TIOSVGFields,
                   TIOEXIFFields
{ };

class TIOParams : public TIOFields
{
public:
    TIOParams();
    explicit TIOParams(std::function<TIEBitmap*()> presentBitmap); // for an owner whose bitmap changes
    explicit TIOParams(TIEBitmap* attachTo);
    explicit TIOParams(const QString& fileName); // Read()
    ~TIOParams();
    TIOParams(const TIOParams&) = delete;
    TIOParams& operator=(const TIOParams&) = delete;

    void SetDefaultParams();
    void Assign(const TIOParams& source); // everything but the attachment and what a reader counted
    void AssignMetadata(const TIOParams& source); // EXIF, IPTC, XMP and texts
    void AssignInfo(const TIOParams& source); // and colour profile, orientation and resolution
    void AssignCompressionInfo(const TIOParams& source, bool includePDFInfo = true);

    // What a file says of itself, without its pixels, read with the options of this record: hub/ReadRecord.cpp. False
    // when it can't be read.
    bool Read(const QString& fileName, bool useExtension = false); // the type by the content or by the extension
    bool Read(const QString& fileName, int fileType);
    bool Read(QIODevice& stream, int fileType = ioUnknown);
    bool Read(QByteArrayView buffer, int fileType = ioUnknown);

    // ---- The record itself as a stream, of this version or an earlier one: paramstream/ParamStream.cpp. Failures
    // raise EIEException; what an earlier version doesn't hold keeps its value. Saving makes the DICOM tags and the
    // profiles.
    void SaveToStream(QIODevice& stream);
    void LoadFromStream(QIODevice& stream, bool checkMagicString = true);
    void SaveToFile(const QString& fileName);
    void LoadFromFile(const QString& fileName, bool checkMagicString = true);

    // ---- Metadata objects: always there
    const std::unique_ptr<TIEMarkerList> JPEG_MarkerList;
    const std::unique_ptr<TIEIPTCInfoList> IPTC_Info;
    const std::unique_ptr<TIETagsHandler> EXIF_MakerNote;
    const std::unique_ptr<TIEZidarUdAnnot> ZidarUdAnnot;
    // There when the image has them
    TIEThumbnail EXIF_Bitmap;
    std::unique_ptr<QIODevice> TIFF_PhotoshopImageSourceData;
    std::vector<TRGB> ColorMap; // palette of the image read

    // ---- What a reader or a media file told; neither reset nor copied
    int JPEG_WarningTot = 0;
    int JPEG_WarningCode = 0;
    double MEDIAFILE_FrameDelayTime = 0; // milliseconds

    // ---- Colour profiles: made on first use, the output profile as sRGB
    TIEICC& InputICCProfile();
    TIEICC& OutputICCProfile();
    TIEICC& DefaultICCProfile();
    bool InputICCProfile_Assigned() const { return fInputICC != nullptr; }
    bool OutputICCProfile_Assigned() const { return fOutputICC != nullptr; }
    bool DefaultICCProfile_Assigned() const { return fDefaultICC != nullptr; }
    void FreeInputICCProfile();
    // The global setting as it was when the load or save began: codecs ask here, so that one image is treated one way.
    bool EnableCMS = false;
    void TakeColorSettings();

    // ---- Made on first use
    TIEImagingAnnot& ImagingAnnot();
    bool ImagingAnnot_Assigned() const { return fImagingAnnot != nullptr; }
    TIEDicomTags& DICOM_Tags();
    const TIEDicomTags* DICOM_TagsOpt() const { return fDicomTags.get(); }
    bool DICOM_Tags_Assigned() const { return fDicomTags != nullptr; }

    // ---- Kept in the DICOM tags
    TIEDicomCompression DICOM_Compression() const;
    void SetDICOM_Compression(TIEDicomCompression compression);
    double DICOM_FrameTime() const; // milliseconds
    void SetDICOM_FrameTime(double milliseconds);

    // Whoever has read a record calls this: what differs later has been edited. XMP stays as it was beside the picture
    // that was read, since it tells who is there.
    void KeepAsRead();

    // ---- Kinds of metadata
    void ResetInfo(TIEMetaInfoItems items = 0); // an empty set means all
    TIEMetaInfoItems ContainsInfo() const;
    TIEMetaInfoItems SupportsInfo() const; // what files of the type FileType can hold
    void ResetEXIF();
    // Makes EXIF_Bitmap a small copy of the image that the record belongs to; empty without one.
    void UpdateEXIFThumbnail(int width, int height, TResampleFilter filter, bool maintainAspectRatio);
    void CheckHasEXIFData(); // sets EXIF_HasEXIFData when enough values are there

    // ---- Linked options
    void SetWidth(int width); // also the size wanted from a scaled load
    void SetHeight(int height);
    void SetOrientation(int orientation); // EXIF_Orientation and TIFF_Orientation
    void SetOrientationApplied(); // by a reader that has turned the pixels upright
    int OrientationOf(const TIEBitmap& picture) const; // which may have been turned since it was read
    void SetEnableAdjustOrientation(bool enable);
    void SetGetThumbnail(bool get);
    void SetJPEG_GetExifThumbnail(bool get);
    void SetImageQuality(double quality); // 0 to 1, or percent
    int ImageDelayTime() const; // milliseconds
    void SetImageDelayTime(int milliseconds);

    void UpdateDpi(double x, double y); // -1 keeps; an impossible value becomes the default resolution
    void UpdateDpi(TIEDpiAction action);
    void SetEXIF_XResolution(double resolution); // also DpiX
    void SetEXIF_YResolution(double resolution);
    void UpdateBitDepth(TIEPixelFormat format, int outputFileType);
    void SetBitDepthFromPixelFormat(TIEPixelFormat format);
    void OptimizeLoadingParams(int displayWidth, int displayHeight, bool allowThumbnails = true);

    void SetImageIndex(int index) { ImageIndex = index; }
    void SetImageCount(int count) { ImageCount = count; }
    void SetXMP_Info(const QByteArray& packet) { XMP_Info = packet; }

    // General keys and values, and under "XMP" what XMP_Info holds.
    TIEDictionary& Dict();

    TIEBitmap* IEBitmap() const; // the owner's or the attached one

private:
    void TakeSizeOfBitmap();
    void TakeProcessDefaults();

    std::function<TIEBitmap*()> fPresentBitmap;
    TIEBitmap* fBitmap = nullptr;
    TIEDictionary fDict;
    QByteArray fXMPInDict; // the packet that fDict holds
    std::unique_ptr<TIEICC> fInputICC;
    std::unique_ptr<TIEICC> fOutputICC;
    std::unique_ptr<TIEICC> fDefaultICC;
    std::unique_ptr<TIEDicomTags> fDicomTags;
    std::unique_ptr<TIEImagingAnnot> fImagingAnnot;
};
