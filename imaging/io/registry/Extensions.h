// Every extension that the suite knows. The formats' registry, the lists and filters of the programs and the file
// associations are all made of this one table.
#pragma once

#include "imaging/io/registry/ParamTypes.h"

#include <QStringList>

#include <algorithm>
#include <vector>

struct TIEExtension
{
    enum TUse : int8_t {
        Known = -2, // recognised, but never offered
        Saved = -1, // offered for saving only
        Shown = 0 // among the images that programs list, but Associate leaves its files alone
    };

    const char* Name; // in capitals
    int FileType;
    int Use; // from 1 on shown too, and the group of file types that Associate registers it with
    int Place = 0; // among those of its format, the first of which is suggested; 0 for all: as the rows stand
    int PlaceInGroup = 0;
};

inline constexpr int IEAssociationGroupCount = 23;

// clang-format off
inline constexpr TIEExtension IEExtensions[] = {
    { "TIF", ioTIFF, 6, 2 }, { "TIFF", ioTIFF, 6, 1 }, { "FAX", ioTIFF, 16, 3 }, { "G3N", ioTIFF, 13, 5, 1 },
    { "G3F", ioTIFF, 13, 4, 2 }, { "XIF", ioTIFF, 13, 6, 4 },
    { "GIF", ioGIF, 5 },
    { "JPG", ioJPEG, 2, 2, 1 }, { "JPEG", ioJPEG, 2, 1, 3 }, { "JPE", ioJPEG, 2, 3, 2 }, { "JIF", ioJPEG, 4, 4, 1 },
    { "JFIF", ioJPEG, 4, 5, 4 },
    { "PCX", ioPCX, 10 },
    { "BMP", ioBMP, 1, 0, 1 }, { "DIB", ioBMP, 1, 0, 3 }, { "RLE", ioBMP, 1, 0, 2 },
    { "ICO", ioICO, 8 },
    { "CUR", ioCUR, 9 },
    { "PNG", ioPNG, 18 },
    { "DCM", ioDICOM, 19, 2 }, { "DIC", ioDICOM, 19, 3 }, { "DICOM", ioDICOM, 19, 1 }, { "V2", ioDICOM, 0, 4 },
    { "WMF", ioWMF, 4, 0, 3 },
    { "EMF", ioEMF, 4, 0, 2 },
    { "TGA", ioTGA, 7, 2, 1 }, { "TARGA", ioTGA, 7, 1, 2 }, { "VDA", ioTGA, 7, 3, 5 }, { "ICB", ioTGA, 7, 4, 4 },
    { "VST", ioTGA, 7, 5, 3 }, { "PIX", ioTGA, 13, 6, 3 },
    { "PXM", ioPXM, 12, 1, 4 }, { "PPM", ioPXM, 12, 4, 1 }, { "PGM", ioPXM, 12, 3, 2 }, { "PBM", ioPXM, 12, 2, 3 },
    { "WBMP", ioWBMP, 17 },
    { "JP2", ioJP2, 3 },
    { "J2K", ioJ2K, 3 }, { "JPC", ioJ2K, 3 }, { "J2C", ioJ2K, 3 },
    { "DCX", ioDCX, 11 },
    { "CRW", ioRAW, 23 }, { "CR2", ioRAW, 23 }, { "CR3", ioRAW, 23 }, { "DNG", ioRAW, 23 }, { "NEF", ioRAW, 23 },
    { "RAW", ioRAW, 23 }, { "RAF", ioRAW, 23 }, { "X3F", ioRAW, 23 }, { "ORF", ioRAW, 23 }, { "SRF", ioRAW, 23 },
    { "MRW", ioRAW, 23 }, { "DCR", ioRAW, 23 }, { "BAY", ioRAW, 23 }, { "PEF", ioRAW, 23 }, { "SR2", ioRAW, 23 },
    { "ARW", ioRAW, 23 }, { "KDC", ioRAW, 23 }, { "MEF", ioRAW, 23 }, { "3FR", ioRAW, 23 }, { "K25", ioRAW, 23 },
    { "ERF", ioRAW, 23 }, { "CAM", ioRAW, 23 }, { "CS1", ioRAW, 23 }, { "DC2", ioRAW, 23 }, { "DCS", ioRAW, 23 },
    { "FFF", ioRAW, 23 }, { "MDC", ioRAW, 23 }, { "MOS", ioRAW, 23 }, { "NRW", ioRAW, 23 }, { "PTX", ioRAW, 23 },
    { "PXN", ioRAW, 23 }, { "RDC", ioRAW, 23 }, { "RW2", ioRAW, 23 }, { "RWL", ioRAW, 23 }, { "IIQ", ioRAW, 23 },
    { "SRW", ioRAW, 23 },
    { "PSD", ioPSD, 14 }, { "PSB", ioPSD, 14 },
    { "SVG", ioSVG, 15 },
    { "PDF", ioPDF, 0 },
    { "WDP", ioHDP, 21, 2 },
    { "WEBP", ioWEBP, 20 },
    { "HDP", ioHDP, 21, 1 }, { "JXR", ioHDP, 21, 3 },
    { "DDS", ioDDS, 22 },
    { "HEIC", ioHEIF, 22, 1 }, { "HEIF", ioHEIF, 22, 2 }, { "HEICS", ioHEIF, 22, 4 }, { "AVCS", ioHEIF, 22, 7 },
    { "HEIFS", ioHEIF, 22, 5 }, { "AVIF", ioHEIF, 22, 3 }, { "AVIFS", ioHEIF, 22, 6 },
    { "PS", ioPS, TIEExtension::Saved }, { "EPS", ioPS, TIEExtension::Saved },
    { "PDFA", ioPDF, TIEExtension::Known }, { "EPDF", ioPDF, TIEExtension::Known },
    { "IEV", ioIEV, TIEExtension::Known },
    { "ALL", ioALL, TIEExtension::Known },
    { "IEN", ioIEN, TIEExtension::Saved }, { "ZIDARUD", ioIEN, TIEExtension::Known },
    { "LYR", ioIEN, TIEExtension::Known },
    { "ZIP", ioZIP, TIEExtension::Known }, { "ZIPX", ioZIP, TIEExtension::Known }, { "7Z", ioZIP, TIEExtension::Known },
    { "RAR", ioZIP, TIEExtension::Known },
};
// clang-format on

// In capitals, without dots.
inline QStringList IEExtensionsWhere(auto belongs, int TIEExtension::*order = nullptr)
{
    std::vector<TIEExtension> found;
    std::ranges::copy_if(IEExtensions, std::back_inserter(found), belongs);
    if (order)
        std::ranges::stable_sort(found, {}, order);
    QStringList names;
    for (const TIEExtension& extension : found)
        names += QString::fromLatin1(extension.Name);
    return names;
}

inline QStringList IEExtensionsOfGroup(int group)
{
    return IEExtensionsWhere([=](const TIEExtension& each) { return each.Use == group; }, &TIEExtension::PlaceInGroup);
}
