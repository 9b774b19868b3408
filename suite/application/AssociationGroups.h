// The groups of file types that Viewer can be made the handler of. Their order is that of Associate's command line.
#pragma once

#include <array>

inline constexpr std::array AssociationGroups = {
    ".bmp .rle .dib",
    ".jpg .jpe .jpeg",
    ".jp2 .j2k .jpc .j2c",
    ".jif .emf .wmf",
    ".gif",
    ".tif .tiff",
    ".tga .targa .vst .icb .vda",
    ".ico",
    ".cur",
    ".pcx",
    ".dcx",
    ".ppm .pgm .pbm .pxm",
    ".g3n .g3f .pix .xif",
    ".psd .psb",
    ".svg",
    ".fax",
    ".wbmp",
    ".png",
    ".dcm .dic .dicom",
    ".webp",
    ".wdp .hdp .jxr",
    ".dds .heic .heif .heics .avcs .heifs",
    (".crw .cr2 .cr3 .dng .nef .raw .raf .x3f .orf .srf .mrw .dcr .bay .pef .sr2 .arw .kdc .mef .3fr .k25 .erf .cam "
     ".cs1 .dc2 .dcs .fff .mdc .mos .nrw .ptx .pxn .rdc .rw2 .rwl .iiq .srw"),
};
