#include "viewer/main/FileFilters.h"

const TFileFilterEntry FileFilterEntries[FileFilterCount] = {
    { "Custom Filter", "" },
    { "All Known Image Formats",
        "*.TIF|*.TIFF|*.FAX|*.G3N|*.G3F|*.XIF|*.GIF|*.JPG|*.JPEG|*.JPE|*.JIF|*.PCX|*.BMP|*.DIB|*.RLE|"
        "*.ICO|*.CUR|*.PNG|*.DCM|*.DIC|*.DICOM|*.V2|*.WMF|*.EMF|*.TGA|*.TARGA|*.VDA|*.ICB|*.VST|*.PIX|"
        "*.PXM|*.PPM|*.PGM|*.PBM|*.WBMP|*.JP2|*.J2K|*.JPC|*.J2C|*.DCX|*.CRW|*.CR2|*.CR3|*.DNG|*.NEF|"
        "*.RAW|*.RAF|*.X3F|*.ORF|*.SRF|*.MRW|*.DCR|*.BAY|*.PEF|*.SR2|*.ARW|*.KDC|*.MEF|*.3FR|*.K25|*.ERF|"
        "*.CAM|*.CS1|*.DC2|*.DCS|*.FFF|*.MDC|*.MOS|*.NRW|*.PTX|*.PXN|*.RDC|*.RW2|*.RWL|*.IIQ|*.SRW|*.PSD|"
        "*.PSB|*.SVG|*.WDP|*.WEBP|*.HDP|*.JXR|*.DDS|*.HEIC|*.HEIF|*.HEICS|*.AVCS|*.HEIFS" },
    { "All Known Image+Video Formats",
        "*.TIF|*.TIFF|*.FAX|*.G3N|*.G3F|*.XIF|*.GIF|*.JPG|*.JPEG|*.JPE|*.JIF|*.PCX|*.BMP|*.DIB|*.RLE|"
        "*.ICO|*.CUR|*.PNG|*.DCM|*.DIC|*.DICOM|*.V2|*.WMF|*.EMF|*.TGA|*.TARGA|*.VDA|*.ICB|*.VST|*.PIX|"
        "*.PXM|*.PPM|*.PGM|*.PBM|*.WBMP|*.JP2|*.J2K|*.JPC|*.J2C|*.DCX|*.CRW|*.CR2|*.CR3|*.DNG|*.NEF|"
        "*.RAW|*.RAF|*.X3F|*.ORF|*.SRF|*.MRW|*.DCR|*.BAY|*.PEF|*.SR2|*.ARW|*.KDC|*.MEF|*.3FR|*.K25|*.ERF|"
        "*.CAM|*.CS1|*.DC2|*.DCS|*.FFF|*.MDC|*.MOS|*.NRW|*.PTX|*.PXN|*.RDC|*.RW2|*.RWL|*.IIQ|*.SRW|*.PSD|"
        "*.PSB|*.SVG|*.WDP|*.WEBP|*.HDP|*.JXR|*.DDS|*.HEIC|*.HEIF|*.HEICS|*.AVCS|*.HEIFS|*.AVI|*.MPE|"
        "*.MPG|*.MPEG|*.WMV" },
    { "Standard Windows BitMap (*.BMP)", "*.BMP" },
    { "Standard Windows RLE (*.RLE)", "*.RLE" },
    { "Standard Windows DIB (*.DIB)", "*.DIB" },
    { "JPEG (*.JPG;*.JPE;*.JPEG)", "*.JPG|*.JPE|*.JPEG" },
    { "JPEG2000 (*.JP2;*.J2K;*.JPC;*.J2C)", "*.JP2|*.J2K|*.JPC|*.J2C" },
    { "JIF (*.JIF)", "*.JIF" },
    { "MetaFiles (*.EMF;*.WMF)", "*.EMF|*.WMF" },
    { "Icon and Cursor (*.ICO;*.CUR)", "*.ICO|*.CUR" },
    { "Compuserve (*.GIF)", "*.GIF" },
    { "Tif (*.TIF;*.TIFF;*.G3N;*.G3F;*.XIF)", "*.TIF|*.TIFF|*.G3N|*.G3F|*.XIF" },
    { "Truevision (*.TGA;*.VST;*.ICB;*.VDA)", "*.TGA|*.VST|*.ICB|*.VDA" },
    { "ZSoft Paintbrush (*.PCX)", "*.PCX" },
    { "Multipage PCX (*.DCX)", "*.DCX" },
    { "Portable pixel/gray map (*.PPM;*.PGM;*.PBM;*.PXM)", "*.PPM|*.PGM|*.PBM|*.PXM" },
    { "PIX (*.PIX)", "*.PIX" },
    { "Photoshop (*.PSD;*.PSB)", "*.PSD|*.PSB" },
    { "Scalable Vector Graphics (*.SVG)", "*.SVG" },
    { "GFI fax image (*.FAX)", "*.FAX" },
    { "Portable Network Graphic (*.PNG)", "*.PNG" },
    { "Wireless Bitmap (*.WBMP)", "*.WBMP" },
    { "DICOM Bitmap (*.DCM;*.DIC;*.DICOM)", "*.DCM|*.DIC|*.DICOM" },
    { "WebP (*.WEBP)", "*.WEBP" },
    { "Microsoft HD Photo and JPEG XR (*.WDP;*.HDP;*.JXR)", "*.WDP|*.HDP|*.JXR" },
    { "WIC (*.DDS;*.HEIC;*.HEIF;*.HEICS;*.AVCS;*.HEIFS)", "*.DDS|*.HEIC|*.HEIF|*.HEICS|*.AVCS|*.HEIFS" },
    { "Camera RAW (*.CRW;*.CR2;*.CR3;*.NEF;*.RAW..)",
        "*.CRW|*.CR2|*.CR3|*.DNG|*.NEF|*.RAW|*.RAF|*.X3F|*.ORF|*.SRF|*.MRW|*.DCR|*.BAY|*.PEF|*.SR2|*.ARW|"
        "*.KDC|*.MEF|*.3FR|*.K25|*.ERF|*.CAM|*.CS1|*.DC2|*.DCS|*.FFF|*.MDC|*.MOS|*.NRW|*.PTX|*.PXN|*.RDC|"
        "*.RW2|*.RWL|*.IIQ|*.SRW" },
    { "Video (*.AVI;*.MPE;*.MPG;*.MPEG;*.WMV)", "*.AVI|*.MPE|*.MPG|*.MPEG|*.WMV" },
};
