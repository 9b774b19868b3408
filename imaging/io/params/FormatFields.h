// The options and facts of an image, one plain structure for each format.
#pragma once

#include "imaging/bitmap/Pixels.h"
#include "imaging/io/registry/ParamTypes.h"
#include "platform/FileId.h"

#include <QDateTime>
#include <QRect>
#include <QStringList>

#include <array>
#include <memory>
#include <vector>

class TIOParams;
struct TIESavedRecord;

// Some values have a name in every format that knows them; the names share one place, whichever is written.
struct TIOCommonFields
{
    QString Filename; // of the file read or written
    TFileStamp FileStamp; // of the one that was opened to read it, whoever has its name by now
    TFileId FileId; // the same one; never a link
    int FileType = 0; // TIEFileType of the file read or written
    int Width = 0; // pixels of the image read; readers write the field, callers who want another size SetWidth()
    int Height = 0;
    int BitsPerSample = 8;
    int SamplesPerPixel = 3;
    int DpiX = 300; // written through UpdateDpi()
    int DpiY = 300;
    union {
        int OriginalWidth = 0; // of the stored image, before a scaled load
        int JPEG_OriginalWidth;
    };
    union {
        int OriginalHeight = 0;
        int JPEG_OriginalHeight;
    };
    union {
        int ImageIndex = 0; // the page or frame to read, or where a new one goes
        int TIFF_ImageIndex;
        int GIF_ImageIndex;
        int ICO_ImageIndex;
        int CUR_ImageIndex;
    };
    union {
        int ImageCount = 0; // pages or frames in the file
        int TIFF_ImageCount;
        int GIF_ImageCount;
        int AVI_FrameCount;
        int MEDIAFILE_FrameCount;
    };

    // How to read
    bool AutoScaleImport = false; // readers that can scale while decoding scale to LoadToWidth x LoadToHeight
    int LoadToWidth = 0; // 0 is the full size
    int LoadToHeight = 0;
    bool GetThumbnail = false; // an embedded thumbnail will do instead of the image
    bool GetMetaData = true;
    bool IsResource = false; // a bitmap or icon without its file header, as programs carry them
    bool EnableAdjustOrientation = false; // turn the image upright by its stored orientation
    bool NativePixelFormat = false; // keep the stored pixel format instead of converting to ie24RGB

    // How to write, for formats without an option of their own
    union {
        double ImageQuality = 0.8; // 0 to 1
        double HDP_ImageQuality;
    };
    union {
        bool Lossless = false;
        bool HDP_Lossless;
    };

    TIEWicCodecInfo WIC_CodecInfo; // the outside codec that read the image
    QByteArray XMP_Info; // the XMP packet
    std::vector<std::pair<QRectF, std::vector<float>>> XMP_Faces; // how they looked then, as metadata/Faces.h keeps it

    // Snapshots, which copies share. What differs from them was edited.
    std::shared_ptr<const TIOParams> AsRead; // EXIF, IPTC and XMP, by KeepAsRead()
    std::shared_ptr<const TIESavedRecord> AsSaved; // in the file, where the picture had changed: metadata/NewMetadata.h
};

struct TIOTIFFFields
{
    TIOTIFFCompression TIFF_Compression = ioTIFF_UNCOMPRESSED; // compression of the TIFF page
    int TIFF_SubIndex = -1; // of a sub-image of the page
    int TIFF_NewSubfileType = 0;
    TIOTIFFPhotometInterpret TIFF_PhotometInterpret = ioTIFF_RGB;
    int TIFF_PlanarConf = 1; // 1: the samples of a pixel lie together, 2: each in a plane of its own
    int TIFF_XPos = 0; // where the image lies on the page
    int TIFF_YPos = 0;
    int TIFF_GetTile = -1; // the single tile to read; -1 reads the whole page
    QByteArray TIFF_DocumentName;
    QByteArray TIFF_ImageDescription;
    QByteArray TIFF_PageName;
    int TIFF_PageNumber = -1; // the page's number and the count of pages as the file tells them
    int TIFF_PageCount = -1;
    int TIFF_Orientation = 1; // 1 to 8
    bool TIFF_EnableAdjustOrientation = false; // the reader applies TIFF_Orientation
    int TIFF_JPEGQuality = 80; // quality of JPEG-compressed TIFF pages
    TIOJPEGColorspace TIFF_JPEGColorSpace = ioJPEG_YCbCr; // colour space of JPEG-compressed TIFF pages
    int TIFF_ZIPCompression = 1; // deflate effort of ZIP pages: 0 fastest, 1 default, 2 best
    int TIFF_StripCount = 0; // number of strips of the TIFF writer (0 = the writer chooses)
    int TIFF_FillOrder = 1; // 1: the first pixel of a byte is its highest bit, 2: its lowest
    TIOByteOrder TIFF_ByteOrder = ioLittleEndian;
    QByteArray TIFF_PhotoshopImageResources; // the page's image-resource block as it stands
    bool TIFF_BigTIFF = false; // 64-bit offsets
    bool TIFF_Normalize32fImages = true;
};

struct TIOGIFFields
{
    QByteArray GIF_Version = "GIF89a"; // GIF signature text read or to write
    int GIF_XPos = 0; // of the frame on the logical screen
    int GIF_YPos = 0;
    int GIF_DelayTime = 0; // hundredths of a second
    bool GIF_FlagTranspColor = false; // the frame has the transparent colour that follows
    TRGB GIF_TranspColor;
    bool GIF_Interlaced = false;
    int GIF_WinWidth = 0; // the logical screen
    int GIF_WinHeight = 0;
    TRGB GIF_Background;
    int GIF_Ratio = 0; // aspect ratio byte of the logical screen
    QStringList GIF_Comments;
    TIEGIFAction GIF_Action = ioGIF_DrawBackground; // what becomes of the frame before the next one
    bool GIF_RAWLoad = false; // the frame as stored, not drawn over those before it
};

struct TIOJPEGFields
{
    TIOJPEGColorspace JPEG_ColorSpace = ioJPEG_YCbCr;
    int JPEG_Quality = 80; // 1 to 100
    TIOJPEGDctMethod JPEG_DCTMethod = ioJPEG_ISLOW;
    TIOJPEGCromaSubsampling JPEG_CromaSubsampling = ioJPEG_HIGH;
    bool JPEG_OptimalHuffman = false; // the writer computes its own Huffman tables: smaller and slower
    int JPEG_Smooth = 0; // smoothing before compression, 0 to 100
    bool JPEG_Progressive = false;
    TIOJPEGScale JPEG_Scale = ioJPEG_FULLSIZE; // reduction while decoding
    int JPEG_ScaleUsed = 1; // the reduction the reader chose: 1, 2, 4 or 8
    QRect JPEG_Part; // what to decode, before the picture is turned; the reader widens it to whole blocks. Null: all
    bool JPEG_EnableAdjustOrientation = false; // the reader applies EXIF_Orientation
    bool JPEG_GetExifThumbnail = false; // the reader returns the EXIF thumbnail
};

struct TIOJ2000Fields
{
    TIOJ2000ColorSpace J2000_ColorSpace = ioJ2000_RGB;
    double J2000_Rate = 0.95; // size of the file as a part of the uncompressed one
    TIOJ2000ScalableBy J2000_ScalableBy = ioJ2000_Rate; // what the file's first part gives: all of it coarse, or small
    int J2000_SubSamplingH = 1;
    int J2000_SubSamplingV = 1;
    int J2000_Reduce = 0; // halvings while decoding; -1: as many as LoadToWidth and LoadToHeight allow
    double J2000_Quality = 100;
};

struct TIOPCXFields
{
    int PCX_Version = 5;
    TIOPCXCompression PCX_Compression = ioPCX_RLE;
};

struct TIOBMPFields
{
    TIOBMPVersion BMP_Version = ioBMP_BM3;
    TIOBMPCompression BMP_Compression = ioBMP_UNCOMPRESSED;
    bool BMP_HandleTransparency = false; // the fourth byte of a pixel is alpha
};

constexpr std::array<QSize, 32> IENoSizes()
{
    std::array<QSize, 32> sizes;
    sizes.fill(QSize(0, 0)); // a new QSize is -1 x -1
    return sizes;
}

struct TIOICOFields
{
    TRGB ICO_Background = { 255, 255, 255 }; // behind transparent pixels
    TIOICOFormat ICO_Format = ieifICO;
    std::array<QSize, 32> ICO_Sizes = IENoSizes(); // of the images to write, ended by 0 x 0
    std::array<int, 32> ICO_BitCount = { 8 };
};

struct TIOCURFields
{
    int CUR_XHotSpot = 0;
    int CUR_YHotSpot = 0;
    TRGB CUR_Background = { 255, 255, 255 }; // behind transparent pixels
};

struct TIOPNGFields
{
    bool PNG_Interlaced = false;
    TRGB PNG_Background;
    TIOPNGFilter PNG_Filter = ioPNG_FILTER_NONE;
    int PNG_Compression = 5; // 0 to 9
    QStringList PNG_TextKeys; // of the text chunks; each has its value at the same index
    QStringList PNG_TextValues;
    QStringList PNG_Chunks; // other chunks kept
};

struct TIODICOMFields
{
    double DICOM_WindowCenterOffset = 0; // offset added to the window centre by the DICOM reader
    TIEDicomRange DICOM_Range = iedrAdjust; // how DICOM sample values are mapped to the display range
    int DICOM_JPEGQuality = 80; // quality of JPEG-compressed DICOM writes
    double DICOM_J2000Rate = 0.07; // rate of JPEG 2000-compressed DICOM writes
    double DICOM_RescaleIntercept = 0;
    double DICOM_RescaleSlope = 1;
    double DICOM_WindowCenter = 0; // display window
    double DICOM_WindowWidth = 0;
    TIEDicomCompression DICOM_FallbackCompression = iedcUncompressed; // where the tags name no known one
    bool DICOM_ContainsImage = true; // the DICOM data set holds pixel data
    bool DICOM_RangeAdjusted = false; // the reader adjusted the range
    int DICOM_BitsStored = -1; // bits stored per sample
};

struct TIOTGAFields
{
    int TGA_XPos = 0; // image origin
    int TGA_YPos = 0;
    bool TGA_Compressed = true;
    QByteArray TGA_Descriptor; // the image ID
    QByteArray TGA_Author;
    QDateTime TGA_Date = QDate::currentDate().startOfDay();
    QByteArray TGA_ImageName; // the extension area's job name
    TRGB TGA_Background;
    double TGA_AspectRatio = 1;
    double TGA_Gamma = 2.2;
    bool TGA_GrayLevel = false;
};

// PBM, PGM and PPM files.
struct TIOPXMFields
{
    QStringList PXM_Comments;
};

struct TIOAVIFields
{
    double AVI_FrameDelayTime = 0; // milliseconds
};

struct TIOPSFields
{
    int PS_PaperWidth = 595; // points
    int PS_PaperHeight = 842;
    TIOPSCompression PS_Compression = ioPS_G4FAX;
    QByteArray PS_Title = "No Title";
};

struct TIOPDFFields
{
    int PDF_PaperWidth = 595; // points
    int PDF_PaperHeight = 842;
    int PDF_PageMargin = 0;
    TIOPDFImageOptions PDF_ImageOptions = 0;
    TIOPDFCompression PDF_Compression = ioPDF_G4FAX;
    QString PDF_Title;
    QString PDF_Author;
    QString PDF_Subject;
    QString PDF_Keywords;
    QString PDF_Creator;
    QString PDF_Producer;
    QString PDF_CreateDate; // "D:20240131154500+01'00'"
    QString PDF_ModifyDate;
    QString PDF_FileVersion;
};

// Camera RAW files.
struct TIORAWFields
{
    bool RAW_HalfSize = false; // four sensor cells give one pixel: fast
    double RAW_Gamma = 2.222;
    double RAW_GammaToeSlope = 4.5;
    double RAW_Bright = 1;
    double RAW_RedScale = 1; // multipliers of the channels
    double RAW_BlueScale = 1;
    bool RAW_QuickInterpolate = true;
    TIERAWInterpolation RAW_Interpolation = ieRAWInterpolationLinear;
    bool RAW_UseAutoWB = false;
    bool RAW_UseCameraWB = false;
    bool RAW_FourColorRGB = false;
    TIERAWOutputColorSpace RAW_OutputColorSpace = iercsSRGB;
    bool RAW_GetEmbeddedJpeg = false; // instead of developing the sensor data
    TIERAWEmbeddedJpegLoading RAW_EmbeddedJpegLoading = ierlDefault;
    int RAW_EmbeddedJpegMinWidth = 800; // the smallest that will do
    int RAW_EmbeddedJpegMinHeight = 800;
    QByteArray RAW_Camera; // name of the camera, as read
    bool RAW_GetExifThumbnail = false;
    bool RAW_AutoAdjustColors = false;
    QByteArray RAW_ExtraParams; // for the decoder, as it takes them
    bool RAW_AutoBright = true;
    TIERAWHighlight RAW_Highlight = ieRAWHighlightClip;
    std::array<double, 4> RAW_UserWhiteBalance = {}; // multipliers; all 0: not used
    bool RAW_FallbackToEmbeddedJpeg = true; // when the sensor data can't be developed
};

// Pixels without any header.
struct TIOBMPRAWFields
{
    TIOBMPRAWChannelOrder BMPRAW_ChannelOrder = coRGB;
    TIOBMPRAWPlanes BMPRAW_Planes = plInterleaved;
    int BMPRAW_RowAlign = 8; // bits to which rows are filled up
    int BMPRAW_HeaderSize = 0; // bytes to skip
    TIOBMPRAWDataFormat BMPRAW_DataFormat = dfBinary;
};

struct TIOHEIFFields
{
    bool HEIF_HEVCCompression = true; // else AV1, as AVIF files have it
};

struct TPSDSavedChannels;

struct TIOPSDFields
{
    bool PSD_LoadLayers = false;
    bool PSD_ReplaceLayers = true; // the loaded layers take the place of those there
    bool PSD_HasPremultipliedAlpha = false;
    bool PSD_HasMergedImage = true;
    bool PSD_LayersAreUnread = false; // as read: only the merged image shows all of what they do
    bool PSD_LargeDocumentFormat = false;
    QByteArray PSD_SelectLayer; // name of the only layer to read
    std::shared_ptr<const TPSDSavedChannels> PSD_SavedChannels; // selections and spot colours, as read
};

// The layered files of the suite.
struct TIOIENFields
{
    int IEN_LayerCount = 0; // as read
    int IEN_Version = 0; // as read
    int IEN_SaveAsVersion = -1; // -1: the current one
    int IEN_Compression = -1; // -1: the default
    QString IEN_Description;
    bool IEN_GetThumbnail = false;
    bool IEN_StoreBackground = true;
};

struct TIOSVGFields
{
    int SVG_ImageCompression = ioPNG; // file type of the images inside a written file
    QString SVG_Title;
    int SVG_TagCount = 0; // elements of the file read
};
