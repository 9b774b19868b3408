// The options and facts of an image, one plain structure for each format.
#pragma once

#include "imaging/bitmap/Pixels.h"
#include "imaging/io/params/ParamTypes.h"

#include <QDateTime>
#include <QSize>
#include <QStringList>

#include <array>

struct TIOCommonFields
{
    int BitsPerSample = 8; // bits of each sample of the image read or to write
    QString Filename; // name of the file read or written
    int SamplesPerPixel = 3; // samples (channels) per pixel
    int Width = 0; // image size in pixels
    int Height = 0;
    bool AutoScaleImport = false; // readers that can scale while decoding scale to LoadToWidth x LoadToHeight
    int LoadToWidth = 0; // wanted size for a scaled load (0 = full size)
    int LoadToHeight = 0;
    int FileType = 0; // file type id of the last file read or written
    int ImageCount = 0; // number of images (frames, pages) in the file
    bool GetThumbnail = false; // readers return an embedded thumbnail instead of the full image when they have one
    bool GetMetaData = true; // readers also read metadata
    bool IsResource =
        false; // the image comes from an executable resource: the BMP and icon readers expect no file header
    bool EnableAdjustOrientation = false; // readers turn the image upright by its stored orientation
    int OriginalWidth = 0; // size of the stored image before any scaled load
    int OriginalHeight = 0;
    int MEDIAFILE_FrameCount = 0; // frames of a media file
    double ImageQuality = 0.8; // quality 0..1 for formats with a quality
    bool Lossless = false; // lossless compression where the format has it
    TIEWicCodecInfo WIC_CodecInfo; // name, author and version of the system codec that read the image
    bool NativePixelFormat = false; // readers keep the stored pixel format instead of converting to 24-bit RGB
    int ImageIndex = 0; // image (frame, page) to read; the write accessor sets all per-format index fields
    int DpiX = 300; // resolution in dots per inch
    int DpiY = 300;
    QByteArray XMP_Info; // the XMP packet; written through SetXMP_Info
};

struct TIOTIFFFields
{
    TIOTIFFCompression TIFF_Compression = ioTIFF_UNCOMPRESSED; // compression of the TIFF page
    int TIFF_ImageIndex = 0; // page to read or replace
    int TIFF_SubIndex = -1; // index of a sub-image of the page
    int TIFF_NewSubfileType = 0; // value of the TIFF NewSubfileType tag
    TIOTIFFPhotometInterpret TIFF_PhotometInterpret = ioTIFF_RGB; // photometric interpretation of the page
    int TIFF_PlanarConf = 1; // planar configuration (1 chunky, 2 planar)
    int TIFF_XPos = 0; // page position (XPosition/YPosition tags)
    int TIFF_YPos = 0;
    int TIFF_GetTile = -1; // index of the single tile to read; -1 reads the whole page
    QByteArray TIFF_DocumentName; // TIFF text tags of the page
    QByteArray TIFF_ImageDescription;
    QByteArray TIFF_PageName;
    int TIFF_PageNumber = -1; // values of the PageNumber tag
    int TIFF_PageCount = -1;
    int TIFF_Orientation = 1; // TIFF orientation 1..8
    bool TIFF_EnableAdjustOrientation = false; // TIFF reader applies TIFF_Orientation
    int TIFF_JPEGQuality = 80; // quality of JPEG-compressed TIFF pages
    TIOJPEGColorspace TIFF_JPEGColorSpace = ioJPEG_YCbCr; // colour space of JPEG-compressed TIFF pages
    int TIFF_ZIPCompression = 1; // deflate effort of ZIP pages: 0 fastest, 1 default, 2 best
    int TIFF_StripCount = 0; // number of strips of the TIFF writer (0 = the writer chooses)
    int TIFF_ImageCount = 0; // pages in the file
    int TIFF_FillOrder = 1; // value of the FillOrder tag
    TIOByteOrder TIFF_ByteOrder = ioLittleEndian; // byte order of the file read or to write
    QByteArray TIFF_PhotoshopImageResources; // raw Photoshop image-resource block of the page
    bool TIFF_BigTIFF = false; // the file is (or is to be written as) BigTIFF
    bool TIFF_Normalize32fImages = true; // normalise 32-bit floating-point pages
};

struct TIOGIFFields
{
    QByteArray GIF_Version = "GIF89a"; // GIF signature text read or to write
    int GIF_ImageIndex = 0; // frame to read
    int GIF_XPos = 0; // frame position on the logical screen
    int GIF_YPos = 0;
    int GIF_DelayTime = 0; // frame delay in hundredths of a second
    bool GIF_FlagTranspColor = false; // the frame has a transparent colour
    TRGB GIF_TranspColor; // transparent colour of the frame
    bool GIF_Interlaced = false; // frame is interlaced
    int GIF_WinWidth = 0; // logical screen size
    int GIF_WinHeight = 0;
    TRGB GIF_Background; // logical screen background colour
    int GIF_Ratio = 0; // pixel aspect ratio byte of the logical screen
    QStringList GIF_Comments; // comment extensions
    TIEGIFAction GIF_Action = ioGIF_DrawBackground; // disposal method of the frame
    bool GIF_RAWLoad = false; // the I/O hub reads the GIF frame with the plain GIF frame reader
    int GIF_ImageCount = 0; // frames in the file
};

struct TIOJPEGFields
{
    TIOJPEGColorspace JPEG_ColorSpace = ioJPEG_YCbCr; // colour space of the JPEG read or to write
    int JPEG_Quality = 80; // quality 1..100 of the JPEG writer
    TIOJPEGDctMethod JPEG_DCTMethod = ioJPEG_ISLOW;
    TIOJPEGCromaSubsampling JPEG_CromaSubsampling = ioJPEG_HIGH; // chroma subsampling of the writer
    bool JPEG_OptimalHuffman = false; // writer computes optimal Huffman tables
    int JPEG_Smooth = 0; // smoothing factor of the JPEG writer
    bool JPEG_Progressive = false; // progressive JPEG
    TIOJPEGScale JPEG_Scale = ioJPEG_FULLSIZE; // decoding scale
    int JPEG_ScaleUsed = 1; // scale denominator the reader used (1, 2, 4, 8)
    bool JPEG_EnableAdjustOrientation = false; // JPEG reader applies EXIF_Orientation
    bool JPEG_GetExifThumbnail = false; // JPEG reader returns the EXIF thumbnail
};

struct TIOJ2000Fields
{
    TIOJ2000ColorSpace J2000_ColorSpace = ioJ2000_RGB; // JPEG 2000 colour space
    double J2000_Rate = 0.95; // JPEG 2000 compression rate
    TIOJ2000ScalableBy J2000_ScalableBy = ioJ2000_Rate; // JPEG 2000 progression
    int J2000_SubSamplingH = 1; // JPEG 2000 subsampling
    int J2000_SubSamplingV = 1;
    int J2000_Reduce = 0; // resolution reduction of the reader (-1 = reader chooses from LoadToWidth/LoadToHeight)
    double J2000_Quality = 100; // JPEG 2000 quality
};

struct TIOPCXFields
{
    int PCX_Version = 5; // PCX version byte
    TIOPCXCompression PCX_Compression = ioPCX_RLE; // PCX compression
};

struct TIOBMPFields
{
    TIOBMPVersion BMP_Version = ioBMP_BM3; // BMP header version
    TIOBMPCompression BMP_Compression = ioBMP_UNCOMPRESSED; // BMP compression
    bool BMP_HandleTransparency = false; // the BMP alpha channel is used
};

struct TIOICOFields
{
    int ICO_ImageIndex = 0; // icon image to read
    TRGB ICO_Background = { 255, 255, 255 }; // background for transparent icon pixels
    TIOICOFormat ICO_Format = ieifICO; // icon images stored as bitmaps or PNG
    std::array<QSize, 32> ICO_Sizes; // sizes of the images of an icon to write
    std::array<int, 32> ICO_BitCount = { 8 }; // bit depths of the images of an icon to write
};

struct TIOCURFields
{
    int CUR_ImageIndex = 0; // cursor image to read
    int CUR_XHotSpot = 0; // cursor hot spot
    int CUR_YHotSpot = 0;
    TRGB CUR_Background = { 255, 255, 255 }; // background for transparent cursor pixels
};

struct TIOPNGFields
{
    bool PNG_Interlaced = false; // Adam7 interlacing
    TRGB PNG_Background; // background colour (bKGD)
    TIOPNGFilter PNG_Filter = ioPNG_FILTER_NONE; // row filter of the writer
    int PNG_Compression = 5; // zlib compression level of the PNG writer
    QStringList PNG_TextKeys; // keys and values of text chunks, paired by index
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
    TIEDicomCompression DICOM_Compression = iedcUncompressed; // DICOM transfer syntax
    bool DICOM_ContainsImage = true; // the DICOM data set holds pixel data
    bool DICOM_RangeAdjusted = false; // the reader adjusted the range
    int DICOM_BitsStored = -1; // bits stored per sample
};

struct TIOTGAFields
{
    int TGA_XPos = 0; // image origin
    int TGA_YPos = 0;
    bool TGA_Compressed = true; // RLE compression
    QByteArray TGA_Descriptor; // image ID text
    QByteArray TGA_Author; // author name (extension area)
    QDateTime TGA_Date = QDate::currentDate().startOfDay(); // date-time stamp (extension area)
    QByteArray TGA_ImageName; // job name (extension area)
    TRGB TGA_Background; // key colour
    double TGA_AspectRatio = 1; // pixel aspect ratio
    double TGA_Gamma = 2.2; // gamma value
    bool TGA_GrayLevel = false; // image is grey-scale
};

struct TIOPXMFields
{
    QStringList PXM_Comments; // comment lines of PBM/PGM/PPM files
};

struct TIOAVIFields
{
    int AVI_FrameCount = 0; // frames of an AVI file
    double AVI_FrameDelayTime = 0; // AVI frame delay in milliseconds
};

struct TIOPSFields
{
    int PS_PaperWidth = 595; // PostScript page width in points
    int PS_PaperHeight = 842; // PostScript page height in points
    TIOPSCompression PS_Compression = ioPS_G4FAX; // PostScript image compression
    QByteArray PS_Title = "No Title"; // PostScript document title
};

struct TIOPDFFields
{
    int PDF_PaperWidth = 595; // PDF page width in points
    int PDF_PaperHeight = 842; // PDF page height in points
    int PDF_PageMargin = 0; // PDF page margin in points
    TIOPDFImageOptions PDF_ImageOptions = 0; // placement of the image on the page
    TIOPDFCompression PDF_Compression = ioPDF_G4FAX; // PDF image compression
    QString PDF_Title; // PDF document information
    QString PDF_Author;
    QString PDF_Subject;
    QString PDF_Keywords;
    QString PDF_Creator;
    QString PDF_Producer;
    QString PDF_CreateDate; // PDF dates in PDF date text form
    QString PDF_ModifyDate;
    QString PDF_FileVersion; // PDF version text
};

struct TIORAWFields
{
    bool RAW_HalfSize = false; // camera RAW decoded at half size
    double RAW_Gamma = 2.222; // RAW gamma
    double RAW_GammaToeSlope = 4.5; // RAW gamma toe slope
    double RAW_Bright = 1; // RAW brightness
    double RAW_RedScale = 1; // RAW channel multipliers
    double RAW_BlueScale = 1;
    bool RAW_QuickInterpolate = true; // fast interpolation
    TIERAWInterpolation RAW_Interpolation = ieRAWInterpolationLinear; // demosaicing method
    bool RAW_UseAutoWB = false; // automatic white balance
    bool RAW_UseCameraWB = false; // white balance of the camera
    bool RAW_FourColorRGB = false; // four-colour interpolation
    TIERAWOutputColorSpace RAW_OutputColorSpace = iercsSRGB; // output colour space
    bool RAW_GetEmbeddedJpeg = false; // read the embedded JPEG instead of the RAW data
    TIERAWEmbeddedJpegLoading RAW_EmbeddedJpegLoading = ierlDefault; // how the embedded JPEG is read
    int RAW_EmbeddedJpegMinWidth = 800; // smallest embedded JPEG accepted
    int RAW_EmbeddedJpegMinHeight = 800;
    QByteArray RAW_Camera; // camera name read from the RAW file
    bool RAW_GetExifThumbnail = false; // read the EXIF thumbnail of the RAW file
    bool RAW_AutoAdjustColors = false; // automatic colour adjustment
    QByteArray RAW_ExtraParams; // extra decoder parameters
    bool RAW_AutoBright = true; // automatic brightness
    TIERAWHighlight RAW_Highlight = ieRAWHighlightClip; // highlight mode
    std::array<double, 4> RAW_UserWhiteBalance = {}; // four white-balance multipliers
    bool RAW_FallbackToEmbeddedJpeg = true; // read the embedded JPEG when the RAW data cannot be decoded
};

struct TIOBMPRAWFields
{
    TIOBMPRAWChannelOrder BMPRAW_ChannelOrder = coRGB; // channel order of headerless raw data
    TIOBMPRAWPlanes BMPRAW_Planes = plInterleaved; // interleaved or planar raw data
    int BMPRAW_RowAlign = 8; // row alignment in bits
    int BMPRAW_HeaderSize = 0; // bytes skipped before the raw data
    TIOBMPRAWDataFormat BMPRAW_DataFormat = dfBinary; // binary, decimal text or hexadecimal text samples
};

struct TIOPSDFields
{
    bool PSD_LoadLayers = false; // read PSD layers as layers
    bool PSD_ReplaceLayers = true; // loaded layers replace the existing ones
    bool PSD_HasPremultipliedAlpha = false; // the PSD alpha is premultiplied
    bool PSD_HasMergedImage = true; // the PSD holds a merged image
    bool PSD_LargeDocumentFormat = false; // PSB (large document) format
    QByteArray PSD_SelectLayer; // name of the single layer to read
};

struct TIOIENFields
{
    int IEN_LayerCount = 0; // layer count of a layered file read (read-only property)
    int IEN_Version = 0; // version of a layered file read (read-only property)
    int IEN_SaveAsVersion = -1; // version to write layered files as (-1 = current)
    int IEN_Compression = -1; // compression of layered files (-1 = default)
    QString IEN_Description; // description of the layered file
    bool IEN_GetThumbnail = false; // read the thumbnail of a layered file
    bool IEN_StoreBackground = true; // store the background layer
};

struct TIOSVGFields
{
    int SVG_ImageCompression = 8; // file type id used for raster images inside written SVG files
    QString SVG_Title; // SVG title
    int SVG_TagCount = 0; // element count of an SVG read
};
