// What is so of all files of a format: one row says all of it, and what the programs list, offer, associate, recognise,
// convert before saving and name as lost follows from there. Reading and writing is the codec's (FileFormats.h).
#pragma once

#include "imaging/io/registry/FormatRow.h"

#include <QStringList>

#include <algorithm>
#include <span>
#include <vector>

namespace TIEFormatRows {
using enum TIEExtension::TUse;
inline constexpr TIEPixelFormats BitsOrColors(ie1g, ie24RGB);
inline constexpr TIEPixelFormats GrayOrDeepColors(ie1g, ie8g, ie16g, ie24RGB, ie48RGB);

// In the order in which lookups meet them. A new format's id is the next number, which its codec's header names.
// clang-format off
inline constexpr TIEFormat All[] = {
    { .FileType = ioTIFF, .FullName = "TIFF Image",
        .DialogName = "Tiff", .PlaceToOpen = 1, .PlaceToSave = 1, .PatternsShown = 3,
        .Extensions = { { "TIF", 6, 2 }, { "TIFF", 6, 1 }, { "FAX", 16, 3 }, { "G3N", 13, 5, 1 }, { "G3F", 13, 4, 2 },
            { "XIF", 13, 6, 4 } },
        .StreamName = "TIFF",
        .Alpha = ieahNotInBits,
        .Holds = ierAnnotations | ierEXIF | ierICC | ierIPTC | ierXMP | ierOtherTextMeta | ierOtherResources
            | iehOrientation | iehResolution | iehPages },
    { .FileType = ioGIF, .FullName = "GIF Image",
        .DialogName = "CompuServe Bitmap", .PlaceToOpen = 2, .PlaceToSave = 2,
        .Extensions = { { "GIF", 5 } },
        .Signature = "GIF",
        .Alpha = ieahOnOff,
        .MostColors = 256,
        .Holds = ierOtherTextMeta | iehPages | iehDelays },
    { .FileType = ioJPEG, .FullName = "JPEG Image",
        .DialogName = "JPEG", .PlaceToOpen = 3, .PlaceToSave = 3, .PatternsShown = 2,
        .Extensions = { { "JPG", 2, 2, 1 }, { "JPEG", 2, 1, 3 }, { "JPE", 2, 3, 2 }, { "JIF", 4, 4, 1 },
            { "JFIF", 4, 5, 4 } },
        .Signature = "\xFF\xD8\xFF", .StreamName = "JFIF",
        .Pixels = { ie1g, ie8g, ie24RGB },
        .Holds = ierAnnotations | ierEXIF | ierICC | ierIPTC | ierXMP | ierJPEGMarkers | iehOrientationInEXIF
            | iehResolution,
        .IsLossy = true },
    { .FileType = ioPCX, .FullName = "PaintBrush",
        .PlaceToOpen = 4, .PlaceToSave = 4,
        .Extensions = { { "PCX", 10 } },
        .StreamName = "PCX2",
        .Pixels = BitsOrColors,
        .Holds = iehResolution },
    { .FileType = ioBMP, .FullName = "Windows Bitmap",
        .PlaceToOpen = 6, .PlaceToSave = 6, .PatternsShown = 1,
        .Extensions = { { "BMP", 1, 0, 1 }, { "DIB", 1, 0, 3 }, { "RLE", 1, 0, 2 } },
        .Pixels = { ie1g, ie8p, ie8g, ie24RGB, ie32RGB },
        .Alpha = ieahNotInBits,
        .Holds = iehResolution },
    { .FileType = ioBMPRAW, .FullName = "Raw Bitmap" },
    { .FileType = ioICO, .FullName = "Windows Icon",
        .PlaceToOpen = 7, .PlaceToSave = 7,
        .Extensions = { { "ICO", 8 } },
        .Pixels = BitsOrColors,
        .Alpha = ieahFull,
        .LargestSide = 256, // other programs take the pixels of a larger one for those of such a picture
        .Holds = iehResolution | iehPages },
    { .FileType = ioCUR, .FullName = "Windows Cursor",
        .PlaceToOpen = 8,
        .Extensions = { { "CUR", 9 } } },
    { .FileType = ioPNG, .FullName = "Portable Network Graphics",
        .PlaceToOpen = 9, .PlaceToSave = 8,
        .Extensions = { { "PNG", 18 } },
        .Signature = "\x89PNG\r\n\x1A\n",
        .Alpha = ieahFull,
        .Holds = ierEXIF | ierICC | ierXMP | ierOtherTextMeta | iehOrientationInEXIF | iehResolution },
    { .FileType = ioDICOM, .FullName = "DICOM Medical Image",
        .DialogName = "DICOM Bitmap", .PlaceToOpen = 18, .PatternsShown = 2,
        .Extensions = { { "DCM", 19, 2 }, { "DIC", 19, 3 }, { "DICOM", 19, 1 }, { "V2", 0, 4 } },
        .Holds = ierDicomTags | iehPages },
    { .FileType = ioWMF, .FullName = "Windows Metafile",
        .PlaceToOpen = 10,
        .Extensions = { { "WMF", 4, 0, 3 } } },
    { .FileType = ioEMF, .FullName = "Enhanced Metafile",
        .DialogName = "Enhanced Windows Metafile", .PlaceToOpen = 11,
        .Extensions = { { "EMF", 4, 0, 2 } } },
    { .FileType = ioTGA, .FullName = "Targa Image",
        .DialogName = "Targa Bitmap", .PlaceToOpen = 12, .PlaceToSave = 9, .PatternsShown = 2,
        .Extensions = { { "TGA", 7, 2, 1 }, { "TARGA", 7, 1, 2 }, { "VDA", 7, 3, 5 }, { "ICB", 7, 4, 4 },
            { "VST", 7, 5, 3 }, { "PIX", 13, 6, 3 } },
        .Pixels = BitsOrColors,
        .Alpha = ieahNotInBits,
        .Holds = ierOtherTextMeta },
    { .FileType = ioPXM, .FullName = "Portable Pixmap",
        .DialogName = "Portable Pixmap, GrayMap, BitMap", .PlaceToOpen = 15, .PlaceToSave = 11,
        .Extensions = { { "PXM", 12, 1, 4 }, { "PPM", 12, 4, 1 }, { "PGM", 12, 3, 2 }, { "PBM", 12, 2, 3 } },
        .Pixels = { ie1g, ie8g, ie24RGB, ie48RGB },
        .Holds = ierOtherTextMeta },
    { .FileType = ioWBMP, .FullName = "Wireless Bitmap",
        .PlaceToOpen = 16, .PlaceToSave = 12,
        .Extensions = { { "WBMP", 17 } },
        .Pixels = BitsOrColors,
        .LargestSide = 255,
        .MostColors = 2 },
    { .FileType = ioJP2, .FullName = "JPEG2000",
        .PlaceToOpen = 17, .PlaceToSave = 13,
        .Extensions = { { "JP2", 3 } },
        .Pixels = GrayOrDeepColors,
        .Holds = ierEXIF | ierICC | ierXMP | iehResolution }, // no program turns it by its EXIF data
    { .FileType = ioJ2K, .FullName = "JPEG2000 Code Stream",
        .PlaceToOpen = 17, .PlaceToSave = 14,
        .Extensions = { { "J2K", 3 }, { "JPC", 3 }, { "J2C", 3 } },
        .Pixels = GrayOrDeepColors },
    { .FileType = ioPS, .FullName = "PostScript",
        .DialogName = "PostScript Level 2", .PlaceToSave = 18,
        .Extensions = { { "PS", Saved }, { "EPS", Saved } },
        .Pixels = BitsOrColors,
        .Holds = iehPages },
    { .FileType = ioPDF, .FullName = "Adobe PDF",
        .PlaceToSave = 19,
        .Extensions = { { "PDF", Shown }, { "PDFA", Known }, { "EPDF", Known } },
        .Signature = "%PDF-",
        .Alpha = ieahNotInBits,
        .Holds = ierOtherTextMeta | iehPages | iehLayers },
    { .FileType = ioDCX, .FullName = "Multipage PCX",
        .PlaceToOpen = 5, .PlaceToSave = 5,
        .Extensions = { { "DCX", 11 } },
        .Pixels = BitsOrColors,
        .Holds = iehResolution | iehPages },
    { .FileType = ioRAW, .FullName = "Camera Raw Image",
        .DialogName = "Camera RAW", .PlaceToOpen = 22, .PatternsShown = 7,
        .Extensions = { { "CRW", 23 }, { "CR2", 23 }, { "CR3", 23 }, { "DNG", 23 }, { "NEF", 23 }, { "RAW", 23 },
            { "RAF", 23 }, { "X3F", 23 }, { "ORF", 23 }, { "SRF", 23 }, { "MRW", 23 }, { "DCR", 23 }, { "BAY", 23 },
            { "PEF", 23 }, { "SR2", 23 }, { "ARW", 23 }, { "KDC", 23 }, { "MEF", 23 }, { "3FR", 23 }, { "K25", 23 },
            { "ERF", 23 }, { "CAM", 23 }, { "CS1", 23 }, { "DC2", 23 }, { "DCS", 23 }, { "FFF", 23 }, { "MDC", 23 },
            { "MOS", 23 }, { "NRW", 23 }, { "PTX", 23 }, { "PXN", 23 }, { "RDC", 23 }, { "RW2", 23 }, { "RWL", 23 },
            { "IIQ", 23 }, { "SRW", 23 } },
        .Holds = ierEXIF },
    { .FileType = ioPSD, .FullName = "Photoshop PSD",
        .DialogName = "Photoshop", .PlaceToOpen = 13, .PlaceToSave = 10,
        .Extensions = { { "PSD", 14 }, { "PSB", 14 } },
        .Pixels = { ie1g, ie8p, ie8g, ie16g, ie24RGB, ieCMYK, ie48RGB, ieCIELab, ie32RGB },
        .Alpha = ieahFull,
        .Holds = ierEXIF | ierICC | ierIPTC | ierXMP | iehOrientationInEXIF | iehResolution | iehLayers },
    { .FileType = ioIEV, .FullName = "Vector Objects File",
        .Extensions = { { "IEV", Known } } },
    { .FileType = ioALL, .FullName = "Vector Advanced File",
        .Extensions = { { "ALL", Known } } },
    { .FileType = ioIEN, .FullName = "ZidarUd Layers",
        .PlaceToOpen = 23, .PlaceToSave = 16, .PatternsShown = 2,
        .Extensions = { { "IEN", Shown }, { "ZIDARUD", Known }, { "LYR", Known } },
        .Alpha = ieahFull,
        .Holds = ierEXIF | ierICC | ierIPTC | ierXMP | ierOtherTextMeta | iehOrientation | iehResolution | iehLayers },
    { .FileType = ioSVG, .FullName = "Scalable Vector Graphics",
        .PlaceToOpen = 14, .PlaceToSave = 17,
        .Extensions = { { "SVG", 15 } },
        .Alpha = ieahFull,
        .Holds = iehLayers },
    { .FileType = ioHDP, .FullName = "Microsoft HD Photo",
        .DialogName = "Microsoft HD Photo and JPEG XR", .PlaceToOpen = 19, .PlaceToSave = 15, .PatternsShown = 2,
        .Extensions = { { "WDP", 21, 2 }, { "HDP", 21, 1 }, { "JXR", 21, 3 } },
        .Alpha = ieahFull,
        .Holds = ierEXIF | ierICC | ierXMP | iehOrientation | iehResolution,
        .IsLossy = true },
    { .FileType = ioDDS, .FullName = "DirectDraw Surface",
        .DialogName = "WIC", .PlaceToOpen = 21,
        .Extensions = { { "DDS", 22 } },
        .Alpha = ieahFull,
        .Holds = iehPages },
    { .FileType = ioHEIF, .FullName = "High Efficiency Image File",
        .DialogName = "WIC", .PlaceToOpen = 21, .PatternsShown = 3,
        .Extensions = { { "HEIC", 22, 1 }, { "HEIF", 22, 2 }, { "HEICS", 22, 4 }, { "AVCS", 22, 7 }, { "HEIFS", 22, 5 },
            { "AVIF", 22, 3 }, { "AVIFS", 22, 6 } },
        .Pixels = { ie24RGB, ie32RGB },
        .Alpha = ieahFull,
        .Holds = ierEXIF | ierICC | ierXMP | iehOrientation | iehPages,
        .IsLossy = true },
    { .FileType = ioWEBP, .FullName = "WebP",
        .PlaceToOpen = 20,
        .Extensions = { { "WEBP", 20 } },
        .Signature = "RIFF????WEBP",
        .Pixels = { ie24RGB, ie32RGB },
        .Alpha = ieahFull,
        .Holds = ierEXIF | ierICC | ierXMP | iehOrientationInEXIF | iehPages | iehDelays,
        .IsLossy = true },
    { .FileType = ioOtherWIC, .FullName = "Other Windows Images", // its extensions are the global settings' WICFileTypes
        .Holds = iehPages },
    { .FileType = ioZIP, .FullName = "Zip Archive", // archives of all kinds
        .Extensions = { { "ZIP", Known }, { "ZIPX", Known }, { "7Z", Known }, { "RAR", Known } },
        .Holds = iehPages },
};
// clang-format on
static_assert(
    std::ranges::all_of(All,
        [](const TIEFormat& format) { return std::ranges::count(All, format.FileType, &TIEFormat::FileType) == 1; }),
    "Another format has the same FileType");

inline constexpr TIEFormat OfPlugIns = { .Pixels = BitsOrColors, .Alpha = ieahFull };
} // namespace TIEFormatRows

inline std::span<const TIEFormat> IEFormats()
{
    return TIEFormatRows::All;
}

inline const TIEFormat& IEFormatOf(int fileType)
{
    const auto found = std::ranges::find(TIEFormatRows::All, fileType, &TIEFormat::FileType);
    return found == std::end(TIEFormatRows::All) ? TIEFormatRows::OfPlugIns : *found;
}

// Of file types that Associate registers together.
inline constexpr int IEAssociationGroupCount = [] {
    int last = 0;
    for (const TIEFormat& format : TIEFormatRows::All)
        for (const TIEExtension& extension : format.Extensions)
            last = std::max(last, extension.Use);
    return last;
}();

// In capitals, without dots. `belongs` is asked about each extension with its format.
QStringList IEExtensionsWhere(auto belongs, int TIEExtension::*order = nullptr)
{
    std::vector<TIEExtension> found;
    for (const TIEFormat& format : IEFormats())
        for (const TIEExtension& extension : format.Extensions)
            if (belongs(extension, format))
                found.push_back(extension);
    if (order)
        std::ranges::stable_sort(found, {}, order);
    QStringList names;
    for (const TIEExtension& extension : found)
        names += QString::fromLatin1(extension.Name);
    return names;
}

inline QStringList IEExtensionsOfGroup(int group)
{
    const auto belongs = [=](const TIEExtension& each, const TIEFormat&) { return each.Use == group; };
    return IEExtensionsWhere(belongs, &TIEExtension::PlaceInGroup);
}
