#include "imaging/io/params/IOParams.h"

#include "imaging/bitmap/Bitmap.h"
#include "imaging/bitmap/Exception.h"
#include "imaging/bitmap/GlobalSettings.h"
#include "imaging/io/annotations/ImagingAnnot.h"
#include "imaging/io/annotations/ZidarUdAnnot.h"
#include "imaging/io/blocks/IptcInfo.h"
#include "imaging/io/blocks/MarkerList.h"
#include "imaging/io/dicom/DicomTags.h"
#include "imaging/io/icc/IccProfile.h"
#include "imaging/io/params/ExifTexts.h"
#include "imaging/io/registry/FileFormats.h"
#include "imaging/io/tiff/TagsHandler.h"
#include "platform/Streams.h"
#include "platform/TextFile.h"

namespace {

constexpr uint8_t APP1 = 0xE1; // EXIF and XMP
constexpr uint8_t APP2 = 0xE2; // the colour profile
constexpr uint8_t APP13 = 0xED; // IPTC
constexpr uint8_t COM = 0xFE;

template <typename T> void AssignOptional(std::unique_ptr<T>& to, const std::unique_ptr<T>& from)
{
    to = from ? std::make_unique<T>(*from) : nullptr;
}

// What it holds stays as it is, so that copies can share a large file.
std::unique_ptr<QIODevice> CopyOfStream(QIODevice* source)
{
    if (!source)
        return nullptr;
    if (auto* memory = qobject_cast<QBuffer*>(source)) {
        auto buffer = std::make_unique<TIEMemoryStream>();
        buffer->buffer() = memory->data();
        return buffer;
    }
    if (auto* const file = qobject_cast<QFileDevice*>(source); file && file->flush()) {
        auto same = std::make_unique<QFile>(QStringLiteral("/proc/self/fd/%1").arg(file->handle()));
        if (same->open(QIODevice::ReadOnly))
            return same;
    }
    auto copy = std::make_unique<TIETemporaryFileStream>(IEGlobalSettings().TemporaryFolder);
    const qint64 position = source->pos();
    source->seek(0);
    constexpr qint64 Chunk = 1 << 20;
    for (QByteArray part = source->read(Chunk); !part.isEmpty(); part = source->read(Chunk))
        if (copy->write(part) != part.size())
            throw EIEException("No space for a temporary file");
    source->seek(position);
    copy->seek(0);
    return copy;
}

} // namespace

TIOParamDefaults& IEIOParamDefaults()
{
    static TIOParamDefaults defaults;
    return defaults;
}

TIOParams::TIOParams()
    : JPEG_MarkerList(std::make_unique<TIEMarkerList>())
    , IPTC_Info(std::make_unique<TIEIPTCInfoList>())
    , EXIF_MakerNote(std::make_unique<TIETagsHandler>())
    , ZidarUdAnnot(std::make_unique<TIEZidarUdAnnot>(this))
{
    TakeProcessDefaults();
    TakeColorSettings();
    UpdateDpi(dpiResetToDefault);
}

TIOParams::TIOParams(std::function<TIEBitmap*()> presentBitmap)
    : TIOParams()
{
    fPresentBitmap = std::move(presentBitmap);
}

TIOParams::TIOParams(TIEBitmap* attachTo)
    : TIOParams()
{
    fBitmap = attachTo;
    TakeSizeOfBitmap();
}

TIOParams::~TIOParams() = default;

void TIOParams::TakeSizeOfBitmap()
{
    if (const TIEBitmap* bitmap = IEBitmap()) {
        Width = bitmap->Width();
        Height = bitmap->Height();
    }
}

void TIOParams::SetDefaultParams()
{
    const QSize size(Width, Height);
    const QSize resolution = fBitmap ? QSize(DpiX, DpiY) : QSize(0, 0); // a bitmap's own record keeps it
    static_cast<TIOFields&>(*this) = {};
    Width = size.width();
    Height = size.height();
    TakeSizeOfBitmap();
    UpdateDpi(resolution.width(), resolution.height());
    TakeProcessDefaults();
    JPEG_MarkerList->Clear();
    IPTC_Info->Clear();
    EXIF_MakerNote->Clear();
    EXIF_Bitmap.reset();
    TIFF_PhotoshopImageSourceData.reset();
    ColorMap.clear();
    fInputICC.reset();
    fOutputICC.reset();
    fDefaultICC.reset();
    ResetInfo(ierAnnotations | ierDicomTags);
    fDict.Clear();
    fXMPInDict.clear();
}

void TIOParams::TakeColorSettings()
{
    EnableCMS = IEGlobalSettings().EnableCMS;
}

void TIOParams::TakeProcessDefaults()
{
    const TIOParamDefaults& defaults = IEIOParamDefaults();
    SetEnableAdjustOrientation(defaults.EnableAdjustOrientation);
    SetImageQuality(defaults.JPEG_Quality / 100.0);
    JPEG_DCTMethod = defaults.JPEG_DCTMethod;
    JPEG_Scale = defaults.JPEG_Scale;
    PNG_Filter = defaults.PNG_Filter;
    PSD_LoadLayers = defaults.PSD_LoadLayers;
    DICOM_Range = defaults.DICOM_Range;
    RAW_AutoAdjustColors = defaults.RAW_AutoAdjustColors;
    RAW_HalfSize = defaults.RAW_HalfSize;
    RAW_GetEmbeddedJpeg = defaults.RAW_GetEmbeddedJpeg;
    RAW_EmbeddedJpegMinWidth = defaults.RAW_EmbeddedJpegMinWidth;
    RAW_EmbeddedJpegMinHeight = defaults.RAW_EmbeddedJpegMinHeight;
    RAW_EmbeddedJpegLoading = defaults.RAW_EmbeddedJpegLoading;
    RAW_Interpolation = defaults.RAW_Interpolation;
    RAW_QuickInterpolate = defaults.RAW_QuickInterpolate;
    RAW_UseAutoWB = defaults.RAW_UseAutoWB;
    RAW_UseCameraWB = defaults.RAW_UseCameraWB;
}

void TIOParams::Assign(const TIOParams& source)
{
    if (&source == this)
        return;
    static_cast<TIOFields&>(*this) = source;
    UpdateDpi(dpiCheckValidity);
    JPEG_MarkerList->Assign(*source.JPEG_MarkerList);
    IPTC_Info->Assign(*source.IPTC_Info);
    EXIF_MakerNote->Assign(*source.EXIF_MakerNote);
    EXIF_Bitmap = source.EXIF_Bitmap;
    AssignOptional(fInputICC, source.fInputICC);
    AssignOptional(fOutputICC, source.fOutputICC);
    AssignOptional(fDefaultICC, source.fDefaultICC);
    AssignOptional(fDicomTags, source.fDicomTags);
    DICOM_FallbackCompression = source.DICOM_Compression();
    if (source.fImagingAnnot)
        ImagingAnnot().Assign(*source.fImagingAnnot);
    else
        fImagingAnnot.reset();
    ZidarUdAnnot->Assign(*source.ZidarUdAnnot);
    TIFF_PhotoshopImageSourceData = CopyOfStream(source.TIFF_PhotoshopImageSourceData.get());
    ColorMap = source.ColorMap;
    fDict = source.fDict;
    fXMPInDict = source.fXMPInDict;
}

void TIOParams::AssignMetadata(const TIOParams& source)
{
    static_cast<TIOEXIFFields&>(*this) = source;
    EXIF_MakerNote->Assign(*source.EXIF_MakerNote);
    EXIF_Bitmap = source.EXIF_Bitmap;
    IPTC_Info->Assign(*source.IPTC_Info);
    SetXMP_Info(source.XMP_Info);
    PNG_TextKeys = source.PNG_TextKeys;
    PNG_TextValues = source.PNG_TextValues;
    TIFF_DocumentName = source.TIFF_DocumentName;
    TIFF_ImageDescription = source.TIFF_ImageDescription;
    for (const uint8_t type : { APP1, APP13, COM }) { // the others tell how to decode it
        JPEG_MarkerList->DeleteMarkerInstances(type);
        for (int i = 0; i < source.JPEG_MarkerList->Count(); ++i)
            if (source.JPEG_MarkerList->MarkerType(i) == type)
                JPEG_MarkerList->AddMarker(type, source.JPEG_MarkerList->MarkerData(i));
    }
}

void TIOParams::KeepAsRead()
{
    const auto asRead = std::make_shared<TIOParams>();
    static_cast<TIOEXIFFields&>(*asRead) = *this;
    asRead->IPTC_Info->Assign(*IPTC_Info);
    asRead->XMP_Info = AsRead ? AsRead->XMP_Info : XMP_Info;
    AsRead = asRead;
}

void TIOParams::AssignInfo(const TIOParams& source)
{
    AssignMetadata(source);
    TIFF_Orientation = source.TIFF_Orientation;
    AssignOptional(fInputICC, source.fInputICC);
    UpdateDpi(source.DpiX, source.DpiY);
}

void TIOParams::AssignCompressionInfo(const TIOParams& source, bool includePDFInfo)
{
    const auto copy = [&](auto... fields) { ((this->*fields = source.*fields), ...); };
    using P = TIOParams;
    copy(&P::BitsPerSample, &P::SamplesPerPixel, &P::ImageQuality, &P::Lossless);
    copy(&P::TIFF_Compression, &P::TIFF_PhotometInterpret, &P::TIFF_PlanarConf, &P::TIFF_EnableAdjustOrientation,
        &P::TIFF_JPEGQuality, &P::TIFF_JPEGColorSpace, &P::TIFF_FillOrder, &P::TIFF_ZIPCompression, &P::TIFF_StripCount,
        &P::TIFF_Normalize32fImages);
    SetOrientation(source.TIFF_Orientation);
    copy(&P::JPEG_ColorSpace, &P::JPEG_Quality, &P::JPEG_DCTMethod, &P::JPEG_CromaSubsampling, &P::JPEG_OptimalHuffman,
        &P::JPEG_Smooth, &P::JPEG_Progressive);
    static_cast<TIOJ2000Fields&>(*this) = source;
    static_cast<TIOPCXFields&>(*this) = source;
    static_cast<TIOBMPFields&>(*this) = source;
    copy(&P::GIF_Interlaced, &P::ICO_Format, &P::PNG_Interlaced, &P::PNG_Filter, &P::PNG_Compression,
        &P::TGA_Compressed, &P::TGA_GrayLevel, &P::PS_Compression, &P::PDF_Compression);
    if (includePDFInfo)
        copy(&P::PDF_ImageOptions, &P::PDF_PaperWidth, &P::PDF_PaperHeight, &P::PDF_PageMargin);
    SetDICOM_Compression(source.DICOM_Compression());
    copy(&P::DICOM_Range, &P::DICOM_JPEGQuality, &P::DICOM_J2000Rate, &P::IEN_Compression, &P::SVG_ImageCompression,
        &P::PSD_LargeDocumentFormat);
}

TIEICC& TIOParams::InputICCProfile()
{
    if (!fInputICC)
        fInputICC = std::make_unique<TIEICC>();
    return *fInputICC;
}

TIEICC& TIOParams::OutputICCProfile()
{
    if (!fOutputICC) {
        fOutputICC = std::make_unique<TIEICC>();
        fOutputICC->Assign_sRGBProfile();
    }
    return *fOutputICC;
}

TIEICC& TIOParams::DefaultICCProfile()
{
    if (!fDefaultICC)
        fDefaultICC = std::make_unique<TIEICC>();
    return *fDefaultICC;
}

TIEImagingAnnot& TIOParams::ImagingAnnot()
{
    if (!fImagingAnnot) {
        fImagingAnnot = std::make_unique<TIEImagingAnnot>();
        fImagingAnnot->Parent = this;
    }
    return *fImagingAnnot;
}

void TIOParams::FreeInputICCProfile()
{
    fInputICC.reset();
}

void TIOParams::ResetInfo(TIEMetaInfoItems items)
{
    const auto chosen = [=](TIEMetaInfoItems item) { return items == 0 || (items & item); };
    const auto clear = [this](auto... texts) { ((this->*texts).clear(), ...); };
    using P = TIOParams;

    if (chosen(ierIPTC))
        IPTC_Info->Clear();
    if (chosen(ierJPEGMarkers)) {
        if (chosen(ierICC))
            JPEG_MarkerList->Clear();
        else
            JPEG_MarkerList->ClearExcept({ &APP2, 1 });
    }
    if (chosen(ierEXIF))
        ResetEXIF();
    if (items == 0) {
        AsRead.reset();
        AsSaved.reset();
        TIFF_Orientation = 1;
        PSD_SavedChannels.reset();
    }
    if (chosen(ierAnnotations)) {
        fImagingAnnot.reset();
        ZidarUdAnnot->Clear();
    }
    if (chosen(ierDicomTags)) {
        fDicomTags.reset();
        DICOM_ContainsImage = true; // a file of tags only must not keep the next picture from being saved
        DICOM_RescaleIntercept = 0;
        DICOM_RescaleSlope = 1;
        DICOM_WindowCenter = 0;
        DICOM_WindowWidth = 0;
    }
    if (chosen(ierOtherTextMeta)) {
        clear(&P::GIF_Comments, &P::PNG_TextKeys, &P::PNG_TextValues, &P::PNG_Chunks, &P::PXM_Comments);
        clear(&P::TIFF_DocumentName, &P::TIFF_ImageDescription, &P::TIFF_PageName, &P::TGA_Descriptor, &P::TGA_Author,
            &P::TGA_ImageName, &P::IEN_Description, &P::PS_Title, &P::RAW_Camera);
        clear(&P::PDF_Title, &P::PDF_Author, &P::PDF_Subject, &P::PDF_Keywords, &P::PDF_Creator, &P::PDF_Producer,
            &P::PDF_CreateDate, &P::PDF_ModifyDate, &P::PDF_FileVersion);
        WIC_CodecInfo = {};
    }
    if (chosen(ierXMP))
        XMP_Info.clear();
    if (chosen(ierICC))
        fInputICC.reset();
    if (chosen(ierOtherResources)) {
        TIFF_PhotoshopImageResources.clear();
        TIFF_PhotoshopImageSourceData.reset();
    }
}

TIEMetaInfoItems TIOParams::ContainsInfo() const
{
    const auto anyOf = [this](auto... texts) { return (!(this->*texts).isEmpty() || ...); };
    using P = TIOParams;

    const int markers = JPEG_MarkerList->Count();
    const bool otherMarkers = markers > 1 || (markers == 1 && JPEG_MarkerList->MarkerType(0) != APP2);
    const bool otherTexts = FileType == ioPDF
        ? anyOf(&P::PDF_Title, &P::PDF_Author, &P::PDF_Subject, &P::PDF_Keywords, &P::PDF_Creator, &P::PDF_Producer)
        : anyOf(&P::GIF_Comments, &P::PNG_TextKeys, &P::PNG_TextValues, &P::PNG_Chunks, &P::PXM_Comments,
            &P::TIFF_DocumentName, &P::TIFF_ImageDescription, &P::TIFF_PageName, &P::TGA_Descriptor, &P::TGA_Author,
            &P::TGA_ImageName, &P::IEN_Description);

    const bool annotations = (fImagingAnnot && fImagingAnnot->ObjectsCount() > 0) || !ZidarUdAnnot->IsEmpty();

    return (annotations ? ierAnnotations : 0) | (fDicomTags && fDicomTags->Count() >= 2 ? ierDicomTags : 0)
        | (EXIF_HasEXIFData ? ierEXIF : 0) | (fInputICC ? ierICC : 0) | (IPTC_Info->Count() ? ierIPTC : 0)
        | (otherMarkers ? ierJPEGMarkers : 0) | (XMP_Info.isEmpty() ? 0 : ierXMP) | (otherTexts ? ierOtherTextMeta : 0)
        | (!TIFF_PhotoshopImageResources.isEmpty() && TIFF_PhotoshopImageSourceData ? ierOtherResources : 0);
}

TIEMetaInfoItems TIOParams::SupportsInfo() const
{
    return IEMetaInfoSupport(FileType);
}

void TIOParams::ResetEXIF()
{
    static_cast<TIOEXIFFields&>(*this) = {};
    EXIF_XResolution = DpiX;
    EXIF_YResolution = DpiY;
    EXIF_MakerNote->Clear();
    EXIF_Bitmap.reset();
    for (int i = 0; i < JPEG_MarkerList->Count(); i++)
        if (JPEG_MarkerList->MarkerType(i) == APP1
            && JPEG_MarkerList->MarkerData(i).startsWith(QByteArrayView("Exif\0", 5))) {
            JPEG_MarkerList->DeleteMarker(i);
            break;
        }
}

void TIOParams::UpdateEXIFThumbnail(int width, int height, TResampleFilter filter, bool maintainAspectRatio)
{
    const TIEBitmap* const image = IEBitmap();
    EXIF_Bitmap = image
        ? IEMakeThumbnail(*image, { width, height }, filter, OrientationOf(*image), !maintainAspectRatio)
        : TIEThumbnail(std::make_unique<TIEBitmap>());
    EXIF_IsThumbnailChosen = false;
}

void TIOParams::CheckHasEXIFData()
{
    if (EXIF_HasEXIFData)
        return;
    int count = 0;
    for (const QByteArray* text : { &EXIF_Make, &EXIF_Model, &EXIF_Software, &EXIF_LensMake, &EXIF_LensModel,
             &EXIF_LensSerialNumber, &EXIF_DateTime, &EXIF_Artist })
        count += !text->isEmpty();
    for (const double number : { double(EXIF_FocalLengthIn35mmFilm), double(EXIF_MeteringMode),
             std::round(EXIF_FocalLength), std::trunc(EXIF_GPSLatitude(*this)), std::trunc(EXIF_GPSLongitude(*this)) })
        count += number != 0 && number != -1;
    count += !EXIF_MaxApertureValue2(*this).isEmpty();
    count += !EXIF_ApertureValue2(*this).isEmpty();
    EXIF_HasEXIFData = count >= 5;
}

TIEDictionary& TIOParams::Dict()
{
    if (XMP_Info != fXMPInDict) {
        const qsizetype end = XMP_Info.lastIndexOf('>') + 1; // what follows is padding, often of zeros
        TIEDictionary packet;
        packet.ParseXml(IEDecode8Bit(QByteArrayView(XMP_Info).first(end)));
        if (packet.IsEmpty())
            fDict.Remove("XMP");
        else
            fDict.Insert("XMP", packet);
        fXMPInDict = XMP_Info;
    }
    return fDict;
}

TIEBitmap* TIOParams::IEBitmap() const
{
    return fPresentBitmap ? fPresentBitmap() : fBitmap;
}
