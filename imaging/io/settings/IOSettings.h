// Settings of loading and saving that hold for the whole process. Programs set them at start, before any work. No
// header includes this one.
#pragma once

#include "imaging/bitmap/Pixels.h"
#include "platform/Module.h"

#include <QString>

enum TIEImagingEngine : uint8_t { ieenAuto, ieenNative, ieenDLL, ieenWIC, ieenLegacy, ieenNone };

enum TIEMakerNotesHandling : uint8_t {
    iemhDiscard,
    iemhDecodeOrDiscardRaw,
    iemhDecodeOrMaintainRaw,
    iemhDecodeAndSaveRaw,
    iemhMaintainRawOnly
};
enum TIEInteropIndexUsage : uint8_t { ieiiIgnore, ieiiApplyOnly, ieiiApplyAndReset };
// Where the window of a DICOM image that tells none comes from.
enum TIEDICOMWindowingStrategy : uint8_t {
    iewsUseProvidedPixelRanges,
    iewsCalculateFromBitsStored,
    iewsCalculateFromActualPixels
};

struct TIEIOSettings
{
    bool AutoSetBitDepth = true; // a save takes the bit depth from the bitmap
    bool AutoOptimizeOnSave = true;

    // A load may decode so many bytes, and so many more for each byte of its file.
    int64_t DecodingBudgetBase = int64_t(512) << 20;
    int64_t DecodingBudgetPerByte = 2000;

    TColor EMFBackgroundColor = clWhite;
    int MaxImageEMFSize = 16000;
    int64_t MaxImageEMFMatrixSize = 100000000;

    TIEDICOMWindowingStrategy DICOMWindowingStrategy = iewsUseProvidedPixelRanges;
    bool DICOMKeepMainImageTag = false; // the pixel data goes into the tag list too

    bool UTF8EncodeImagingAnnot = true;
    int ObjectsTIFFTag = 40101;
    TIEMakerNotesHandling EXIFMakerNotesHandling = iemhDecodeOrMaintainRaw;
    TIEInteropIndexUsage EXIFInteroperabilityIndexUsage = ieiiApplyOnly;
    QString WICFileTypes; // further extensions of the system's codecs, "*.JXL;*.ABC"

    // The engine in force for each format that has more than one.
    TIEImagingEngine ActiveJPEGEngine = ieenNative;
    TIEImagingEngine ActivePNGEngine = ieenNative;
    TIEImagingEngine ActiveJPEG2000Engine = ieenNative;
    TIEImagingEngine ActiveCameraRawEngine = ieenDLL;
    TIEImagingEngine ActiveWebPEngine = ieenDLL;
    TIEImagingEngine ActiveHeifEngine = ieenWIC;
    TIEImagingEngine ActivePDFEngine = IsModuleInstalled("pdf") ? ieenDLL : ieenNone;

    // For downloads. Without an address the environment's proxy serves.
    QString ProxyAddress; // "host:port"
    QString ProxyUser;
    QString ProxyPassword;
};

TIEIOSettings& IEIOSettings();
