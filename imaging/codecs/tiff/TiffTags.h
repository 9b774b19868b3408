// The numbers of the TIFF format. Those that EXIF data has too stand in imaging/io/metadata/ExifTagTables.h.
#pragma once

enum TIETIFFTagID : int {
    tagNewSubfileType = 254,
    tagFillOrder = 266,
    tagDocumentName = 269,
    tagImageDescription = 270,
    tagRowsPerStrip = 278,
    tagPlanarConfiguration = 284,
    tagPageName = 285,
    tagXPosition = 286,
    tagYPosition = 287,
    tagT4Options = 292,
    tagT6Options = 293,
    tagPageNumber = 297,
    tagSoftware = 305,
    tagPredictor = 317,
    tagColorMap = 320,
    tagTileWidth = 322,
    tagTileLength = 323,
    tagTileOffsets = 324,
    tagTileByteCounts = 325,
    tagCleanFaxData = 327,
    tagSubIFDs = 330,
    tagExtraSamples = 338,
    tagSampleFormat = 339,
    tagJPEGTables = 347,
    tagJPEGProc = 512,
    tagJPEGQTables = 519,
    tagJPEGDCTables = 520,
    tagJPEGACTables = 521,
    tagYCbCrSubSampling = 530,
    tagXMP = 700,
    tagImagingAnnot = 32932,
    tagIPTC = 33723,
    tagPhotoshopResources = 34377,
    tagICCProfile = 34675,
    tagPhotoshopSourceData = 37724
};

enum TIETIFFCompression : int {
    iecompNone = 1,
    iecompCCITTRLE = 2,
    iecompCCITTG3 = 3,
    iecompCCITTG4 = 4,
    iecompLZW = 5,
    iecompOldJPEG = 6,
    iecompJPEG = 7,
    iecompDeflate = 8,
    iecompPackBits = 32773,
    iecompOldDeflate = 32946,
    iecompLZMA = 34925,
    iecompZstandard = 50000,
    iecompWebP = 50001
};

enum TIETIFFPhotometric : int {
    iephWhiteIsZero,
    iephBlackIsZero,
    iephRGB,
    iephPalette,
    iephMask,
    iephCMYK,
    iephYCbCr,
    iephCIELab = 8,
    iephICCLab = 9
};

enum TIETIFFSampleFormat : int { iesfUnsigned = 1, iesfSigned = 2, iesfFloat = 3 };
