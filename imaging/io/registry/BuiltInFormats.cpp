#include "imaging/io/registry/BuiltInFormats.h"

namespace {
constexpr TIEBuiltInFormat BuiltInFormats[] = {
    { ioTIFF, "TIFF Image", "TIFF;TIF;FAX;G3F;G3N" },
    { ioGIF, "GIF Image", "GIF" },
    { ioJPEG, "JPEG Image", "JPEG;JPG;JPE;JIF;JFIF" },
    { ioPCX, "PaintBrush", "PCX" },
    { ioBMP, "Windows Bitmap", "BMP;DIB;RLE" },
    { ioBMPRAW, "Raw Bitmap", "" },
    { ioICO, "Windows Icon", "ICO" },
    { ioCUR, "Windows Cursor", "CUR" },
    { ioPNG, "Portable Network Graphics", "PNG" },
    { ioDICOM, "DICOM Medical Image", "DICOM;DCM;DIC;V2" },
    { ioWMF, "Windows Metafile", "WMF" },
    { ioEMF, "Enhanced Metafile", "EMF" },
    { ioTGA, "Targa Image", "TARGA;TGA;VDA;ICB;VST" },
    { ioPXM, "Portable Pixmap", "PXM;PBM;PGM;PPM" },
    { ioWBMP, "Wireless Bitmap", "WBMP" },
    { ioJP2, "JPEG2000", "JP2" },
    { ioJ2K, "JPEG2000 Code Stream", "J2K;JPC;J2C" },
    { ioPS, "PostScript", "PS;EPS" },
    { ioPDF, "Adobe PDF", "PDF;PDFA;EPDF" },
    { ioDCX, "Multipage PCX", "DCX" },
    { ioRAW, "Camera Raw Image",
        "CRW;CR2;CR3;DNG;NEF;RAW;RAF;X3F;ORF;SRF;MRW;DCR;BAY;PEF;SR2;ARW;KDC;MEF;3FR;K25;ERF;CAM;CS1;DC2;DCS;FFF;MDC;"
        "MOS;NRW;PTX;PXN;RDC;RW2;RWL;IIQ;SRW" },
    { ioPSD, "Photoshop PSD", "PSD;PSB" },
    { ioIEV, "Vector Objects File", "IEV" },
    { ioALL, "Vector Advanced File", "ALL" },
    { ioIEN, "ZidarUd Layers", "IEN;ZIDARUD;LYR" },
    { ioSVG, "Scalable Vector Graphics", "SVG" },
    { ioHDP, "Microsoft HD Photo", "HDP;WDP;JXR" },
    { ioDDS, "DirectDraw Surface", "DDS" },
    { ioHEIF, "High Efficiency Image File", "HEIC;HEIF;AVIF;HEICS;HEIFS;AVIFS;AVCS" },
    { ioWEBP, "WebP", "WEBP" },
    { ioOtherWIC, "Other Windows Images", "" }, // extensions: the global settings' WICFileTypes
    { ioZIP, "Zip Archive", "ZIP;ZIPX;7Z;RAR" },
};
}

std::span<const TIEBuiltInFormat> IEBuiltInFormats()
{
    return BuiltInFormats;
}
