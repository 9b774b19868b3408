// The enumerations of the parameter record. Their ordinals are stored.
#pragma once

#include <QString>

#include <cstdint>

// File type ids, as the format registry and stored files know them.
enum TIEFileType : int {
    ioUnknown = 0,
    ioTIFF,
    ioGIF,
    ioJPEG,
    ioPCX,
    ioBMP,
    ioICO,
    ioCUR,
    ioPNG,
    ioWMF,
    ioEMF,
    ioTGA,
    ioPXM,
    ioJP2,
    ioJ2K,
    ioAVI,
    ioWBMP,
    ioPS,
    ioPDF,
    ioDCX,
    ioRAW,
    ioBMPRAW,
    ioWMV,
    ioMPEG,
    ioPSD,
    ioIEV,
    ioIEN,
    ioALL,
    ioDICOM,
    ioHDP,
    ioSVG = 31,
    ioDDS,
    ioHEIF,
    ioWEBP,
    ioOtherWIC = 99,
    ioZIP = 8292 // archives of all kinds
};

enum TIOTIFFCompression : uint8_t {
    ioTIFF_UNCOMPRESSED,
    ioTIFF_CCITT1D,
    ioTIFF_G3FAX1D,
    ioTIFF_G3FAX2D,
    ioTIFF_G4FAX,
    ioTIFF_LZW,
    ioTIFF_OLDJPEG,
    ioTIFF_JPEG,
    ioTIFF_PACKBITS,
    ioTIFF_ZIP,
    ioTIFF_DEFLATE,
    ioTIFF_UNKNOWN
};
enum TIOTIFFPhotometInterpret : uint8_t {
    ioTIFF_WHITEISZERO,
    ioTIFF_BLACKISZERO,
    ioTIFF_RGB,
    ioTIFF_RGBPALETTE,
    ioTIFF_TRANSPMASK,
    ioTIFF_CMYK,
    ioTIFF_YCBCR,
    ioTIFF_CIELAB
};
enum TIOJPEGColorspace : uint8_t { ioJPEG_RGB, ioJPEG_GRAYLEV, ioJPEG_YCbCr, ioJPEG_CMYK, ioJPEG_YCbCrK };
enum TIOByteOrder : uint8_t { ioBigEndian, ioLittleEndian };
enum TIEGIFAction : uint8_t { ioGIF_None, ioGIF_DontRemove, ioGIF_DrawBackground, ioGIF_RestorePrev };
enum TIOJPEGDctMethod : uint8_t { ioJPEG_ISLOW, ioJPEG_IFAST, ioJPEG_FLOAT };
enum TIOJPEGCromaSubsampling : uint8_t { ioJPEG_MEDIUM, ioJPEG_HIGH, ioJPEG_NONE };
enum TIOJPEGScale : uint8_t { ioJPEG_AUTOCALC, ioJPEG_FULLSIZE, ioJPEG_HALF, ioJPEG_QUARTER, ioJPEG_EIGHTH };
enum TIOJ2000ColorSpace : uint8_t { ioJ2000_GrayLev, ioJ2000_RGB, ioJ2000_YCbCr };
enum TIOJ2000ScalableBy : uint8_t { ioJ2000_Rate, ioJ2000_Resolution };
enum TIOPCXCompression : uint8_t { ioPCX_UNCOMPRESSED, ioPCX_RLE };
enum TIOBMPVersion : uint8_t { ioBMP_BM, ioBMP_BM3, ioBMP_BMOS2V1, ioBMP_BMOS2V2, ioBMP_V3, ioBMP_V4, ioBMP_V5 };
enum TIOBMPCompression : uint8_t { ioBMP_UNCOMPRESSED, ioBMP_RLE };
enum TIOICOFormat : uint8_t { ieifICO, ieifPNG };
enum TIOPNGFilter : uint8_t {
    ioPNG_FILTER_NONE,
    ioPNG_FILTER_SUB,
    ioPNG_FILTER_PAETH,
    ioPNG_FILTER_UP,
    ioPNG_FILTER_AVG,
    ioPNG_FILTER_ALL
};
enum TIEDicomRange : uint8_t { iedrAdjust, iedrSetBlackWhite };
enum TIEDicomCompression : uint8_t {
    iedcUncompressed_Implicit,
    iedcUncompressed,
    iedcUncompressed_BE,
    iedcRLE,
    iedcLSJPEG1,
    iedcLSJPEG2,
    iedcJPEG,
    iedcJPEG12Bit,
    iedcJPEG2000,
    iedcLosslessJPEG2000,
    iedcMPEG
};
enum TIOPSCompression : uint8_t { ioPS_RLE, ioPS_G4FAX, ioPS_G3FAX2D, ioPS_JPEG };
// A set: the values are joined with |.
using TIOPDFImageOptions = int;
enum { iepioShrinkOnly = 1 << 0, iepioCentered = 1 << 1 };
enum TIOPDFCompression : uint8_t { ioPDF_UNCOMPRESSED, ioPDF_RLE, ioPDF_G4FAX, ioPDF_G3FAX2D, ioPDF_JPEG, ioPDF_LZW };
enum TIERAWInterpolation : uint8_t {
    ieRAWInterpolationLinear,
    ieRAWInterpolationVNG,
    ieRAWInterpolationPPG,
    ieRAWInterpolationAHD,
    ieRAWInterpolationDCB
};
enum TIERAWOutputColorSpace : uint8_t { iercsRAW, iercsSRGB, iercsADOBE, iercsWIDE, iercsPROPHOTO, iercsXYZ };
enum TIERAWEmbeddedJpegLoading : uint8_t { ierlDefault, ierlScaled, ierlWIC, ierlWICScaled };
enum TIERAWHighlight : uint8_t {
    ieRAWHighlightClip,
    ieRAWHighlightUnclip,
    ieRAWHighlightBlend,
    ieRAWHighlightRebuild1,
    ieRAWHighlightRebuild2,
    ieRAWHighlightRebuild3,
    ieRAWHighlightRebuild4,
    ieRAWHighlightRebuild5,
    ieRAWHighlightRebuild6,
    ieRAWHighlightRebuild7
};
enum TIOBMPRAWChannelOrder : uint8_t { coRGB, coBGR };
enum TIOBMPRAWPlanes : uint8_t { plInterleaved, plPlanar };
enum TIOBMPRAWDataFormat : uint8_t { dfBinary, dfTextDecimal, dfTextHex };
enum TIOPDFPaperSize : uint8_t {
    iepA0,
    iepA1,
    iepA2,
    iepA3,
    iepA4,
    iepA5,
    iepA6,
    iepB5,
    iepLetter,
    iepLegal,
    iepLedger,
    iepTabloid,
    iepAuto,
    iepUnknown
};
enum TIEPageLayout : uint8_t { ielPortrait, ielLandscape };
// A set: the values are joined with |.
using TIEMetaInfoItems = int;
enum {
    ierAnnotations = 1 << 0,
    ierDicomTags = 1 << 1,
    ierEXIF = 1 << 2,
    ierICC = 1 << 3,
    ierIPTC = 1 << 4,
    ierJPEGMarkers = 1 << 5,
    ierXMP = 1 << 6,
    ierOtherTextMeta = 1 << 7,
    ierOtherResources = 1 << 8
};
enum TIEDpiAction : uint8_t { dpiResetToDefault, dpiCheckValidity };

struct TIEWicCodecInfo
{
    QString Name;
    QString Author;
    QString Version;
};
