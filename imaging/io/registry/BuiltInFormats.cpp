#include "imaging/io/registry/BuiltInFormats.h"

namespace {
constexpr TIEBuiltInFormat BuiltInFormats[] = {
    { ioTIFF, "TIFF Image" },
    { ioGIF, "GIF Image" },
    { ioJPEG, "JPEG Image" },
    { ioPCX, "PaintBrush" },
    { ioBMP, "Windows Bitmap" },
    { ioBMPRAW, "Raw Bitmap" },
    { ioICO, "Windows Icon" },
    { ioCUR, "Windows Cursor" },
    { ioPNG, "Portable Network Graphics" },
    { ioDICOM, "DICOM Medical Image" },
    { ioWMF, "Windows Metafile" },
    { ioEMF, "Enhanced Metafile" },
    { ioTGA, "Targa Image" },
    { ioPXM, "Portable Pixmap" },
    { ioWBMP, "Wireless Bitmap" },
    { ioJP2, "JPEG2000" },
    { ioJ2K, "JPEG2000 Code Stream" },
    { ioPS, "PostScript" },
    { ioPDF, "Adobe PDF" },
    { ioDCX, "Multipage PCX" },
    { ioRAW, "Camera Raw Image" },
    { ioPSD, "Photoshop PSD" },
    { ioIEV, "Vector Objects File" },
    { ioALL, "Vector Advanced File" },
    { ioIEN, "ZidarUd Layers" },
    { ioSVG, "Scalable Vector Graphics" },
    { ioHDP, "Microsoft HD Photo" },
    { ioDDS, "DirectDraw Surface" },
    { ioHEIF, "High Efficiency Image File" },
    { ioWEBP, "WebP" },
    { ioOtherWIC, "Other Windows Images" }, // its extensions are the global settings' WICFileTypes
    { ioZIP, "Zip Archive" },
};
}

std::span<const TIEBuiltInFormat> IEBuiltInFormats()
{
    return BuiltInFormats;
}
