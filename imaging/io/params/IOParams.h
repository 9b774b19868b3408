// The parameter and metadata record of one image: filled by readers, read by writers.
#pragma once

#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/io/params/ExifFields.h"
#include "imaging/io/params/FormatFields.h"

#include <QIODevice>

#include <memory>
#include <span>

class TIEBitmap;
class TIEDictionary;
class TIEICC;
class TIEIPTCInfoList;
class TIEMarkerList;
class TIETagsHandler;
class TZidarUdIO;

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
                   TIOPSDFields,
                   TIOIENFields,
                   TIOSVGFields,
                   TIOEXIFFields
{ };

class TIOParams : public TIOFields
{
public:
    TIOParams();
    explicit TIOParams(TZidarUdIO* attachTo);
    explicit TIOParams(TIEBitmap* attachTo);
    ~TIOParams();
    TIOParams(const TIOParams&) = delete;
    TIOParams& operator=(const TIOParams&) = delete;

    void SetDefaultParams();
    void Assign(const TIOParams& source); // everything but the attachment
    void AssignCompressionInfo(const TIOParams& source, bool includePDFInfo = true);

    // ---- Metadata objects: always there
    const std::unique_ptr<TIEMarkerList> JPEG_MarkerList;
    const std::unique_ptr<TIEIPTCInfoList> IPTC_Info;
    const std::unique_ptr<TIETagsHandler> EXIF_MakerNote;
    // There when the image has them
    std::unique_ptr<TIEBitmap> EXIF_Bitmap; // the thumbnail
    std::unique_ptr<QIODevice> TIFF_PhotoshopImageSourceData;
    std::vector<TRGB> ColorMap; // palette of the image read

    // ---- Colour profiles: made on first use, the output profile as sRGB
    TIEICC& InputICCProfile();
    TIEICC& OutputICCProfile();
    TIEICC& DefaultICCProfile();
    bool InputICCProfile_Assigned() const { return fInputICC != nullptr; }
    bool OutputICCProfile_Assigned() const { return fOutputICC != nullptr; }
    bool DefaultICCProfile_Assigned() const { return fDefaultICC != nullptr; }
    void FreeInputICCProfile();

    // ---- Kinds of metadata
    void ResetInfo(TIEMetaInfoItems items = 0); // an empty set means all
    TIEMetaInfoItems ContainsInfo() const;
    TIEMetaInfoItems SupportsInfo() const; // what the present file type can store
    void ResetEXIF();
    void CheckHasEXIFData();

    // ---- Linked options
    void SetWidth(int width); // also the size wanted from a scaled load
    void SetHeight(int height);
    void SetImageIndex(int index);
    void SetImageCount(int count);
    void SetOrientation(int orientation); // EXIF_Orientation and TIFF_Orientation
    void SetEnableAdjustOrientation(bool enable);
    void SetGetThumbnail(bool get);
    void SetImageQuality(double quality); // 0 to 1, or percent
    int ImageDelayTime() const; // milliseconds
    void SetImageDelayTime(int milliseconds);

    void UpdateDpi(double x, double y); // -1 keeps; an impossible value becomes the default resolution
    void UpdateBitDepth(TIEPixelFormat format, int outputFileType);
    void SetBitDepthFromPixelFormat(TIEPixelFormat format);
    void OptimizeLoadingParams(int displayWidth, int displayHeight, bool allowThumbnails = true);

    // ---- XMP and the general dictionary, kept in step
    void SetXMP_Info(const QByteArray& packet);
    TIEDictionary& Dict();

    TZidarUdIO* ZidarUdIO() const { return fHub; }
    TIEBitmap* IEBitmap() const; // of the hub or the attached one

private:
    TZidarUdIO* fHub = nullptr;
    TIEBitmap* fBitmap = nullptr;
    std::unique_ptr<TIEDictionary> fDict;
    bool fPendingXMPMerge = false;
    std::unique_ptr<TIEICC> fInputICC;
    std::unique_ptr<TIEICC> fOutputICC;
    std::unique_ptr<TIEICC> fDefaultICC;
};
