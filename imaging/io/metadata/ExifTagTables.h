// The tags of the EXIF group and their fields.
#pragma once

#include "imaging/io/params/ExifValues.h"

enum TIEExifTagID : int {
    tagImageWidth = 256,
    tagImageLength = 257,
    tagBitsPerSample = 258,
    tagCompression = 259,
    tagPhotometric = 262,
    tagStripOffsets = 273,
    tagOrientation = 274,
    tagSamplesPerPixel = 277,
    tagStripByteCounts = 279,
    tagXResolution = 282,
    tagYResolution = 283,
    tagResolutionUnit = 296,
    tagWhitePoint = 318,
    tagPrimaryChromaticities = 319,
    tagJPEGData = 513,
    tagJPEGDataLength = 514,
    tagYCbCrCoefficients = 529,
    tagYCbCrPositioning = 531,
    tagReferenceBlackWhite = 532,
    tagXMPPacket = 700,
    tagRating = 18246,
    tagRatingPercent = 18249,
    tagExifIFD = 34665,
    tagGPSIFD = 34853,

    tagISOSpeedRatings = 34855,
    tagExifVersion = 36864,
    tagShutterSpeed = 37377,
    tagBrightness = 37379,
    tagExposureBias = 37380,
    tagSubjectArea = 37396,
    tagMakerNote = 37500,
    tagUserComment = 37510,
    tagInteropIFD = 40965,
    tagSubjectLocation = 41492,
    tagFileSource = 41728,
    tagSceneType = 41729,
    tagCFAPattern = 41730,

    tagGPSVersionID = 0,
    tagGPSAltitudeRef = 5,
    tagGPSAltitude = 6,
    tagGPSTimeStamp = 7,

    tagInteropIndex = 1,
    tagInteropVersion = 2
};

struct TTextTag
{
    int Tag;
    QByteArray TIOEXIFFields::*Field;
};
struct TWideTextTag
{
    int Tag;
    QString TIOEXIFFields::*Field;
};
struct TGPSValue
{
    int RefTag; // 0: none
    QByteArray TIOEXIFFields::*Ref;
    int Tag;
    std::array<double TIOEXIFFields::*, 3> Numbers;
};

// ---- The page's directory
inline constexpr TTextTag IEImageTexts[] = {
    { 270, &TIOEXIFFields::EXIF_ImageDescription },
    { 271, &TIOEXIFFields::EXIF_Make },
    { 272, &TIOEXIFFields::EXIF_Model },
    { 305, &TIOEXIFFields::EXIF_Software },
    { 306, &TIOEXIFFields::EXIF_DateTime },
    { 315, &TIOEXIFFields::EXIF_Artist },
    { 33432, &TIOEXIFFields::EXIF_Copyright },
};
inline constexpr TWideTextTag IEImageWideTexts[] = {
    { 40091, &TIOEXIFFields::EXIF_XPTitle },
    { 40092, &TIOEXIFFields::EXIF_XPComment },
    { 40093, &TIOEXIFFields::EXIF_XPAuthor },
    { 40094, &TIOEXIFFields::EXIF_XPKeywords },
    { 40095, &TIOEXIFFields::EXIF_XPSubject },
};
inline constexpr TIEExifNumber IEImageNumbers[] = {
    { tagYCbCrPositioning, &TIOEXIFFields::EXIF_YCbCrPositioning, -1 },
    { tagRating, &TIOEXIFFields::EXIF_XPRating, -1 },
};

// ---- The EXIF directory
inline constexpr TTextTag IEExifTexts[] = {
    { 36867, &TIOEXIFFields::EXIF_DateTimeOriginal },
    { 36868, &TIOEXIFFields::EXIF_DateTimeDigitized },
    { 37520, &TIOEXIFFields::EXIF_SubsecTime },
    { 37521, &TIOEXIFFields::EXIF_SubsecTimeOriginal },
    { 37522, &TIOEXIFFields::EXIF_SubsecTimeDigitized },
    { 40964, &TIOEXIFFields::EXIF_RelatedSoundFile },
    { 42016, &TIOEXIFFields::EXIF_ImageUniqueID },
    { 42032, &TIOEXIFFields::EXIF_CameraOwnerName },
    { 42033, &TIOEXIFFields::EXIF_BodySerialNumber },
    { 42035, &TIOEXIFFields::EXIF_LensMake },
    { 42036, &TIOEXIFFields::EXIF_LensModel },
    { 42037, &TIOEXIFFields::EXIF_LensSerialNumber },
};
inline constexpr TTextTag IEExifVersions[] = {
    { tagExifVersion, &TIOEXIFFields::EXIF_ExifVersion },
    { 40960, &TIOEXIFFields::EXIF_FlashPixVersion },
};
// Those whose value alone tells whether they are there; IEExifNumbers() has the others.
inline constexpr TIEExifNumber IEPlainExifNumbers[] = {
    { 41986, &TIOEXIFFields::EXIF_ExposureMode, -1 },
    { 41987, &TIOEXIFFields::EXIF_WhiteBalance, -1 },
    { 41988, &TIOEXIFFields::EXIF_DigitalZoomRatio, -1 },
    { 41989, &TIOEXIFFields::EXIF_FocalLengthIn35mmFilm, -1 },
    { 41990, &TIOEXIFFields::EXIF_SceneCaptureType, -1 },
    { 41991, &TIOEXIFFields::EXIF_GainControl, -1 },
    { 41992, &TIOEXIFFields::EXIF_Contrast, -1 },
    { 41993, &TIOEXIFFields::EXIF_Saturation, -1 },
    { 41994, &TIOEXIFFields::EXIF_Sharpness, -1 },
    { 41996, &TIOEXIFFields::EXIF_SubjectDistanceRange, -1 },
    { 42240, &TIOEXIFFields::EXIF_Gamma, -1 },
};

// ---- The GPS directory
inline constexpr TTextTag IEGPSTexts[] = {
    { 8, &TIOEXIFFields::EXIF_GPSSatellites },
    { 18, &TIOEXIFFields::EXIF_GPSMapDatum },
    { 29, &TIOEXIFFields::EXIF_GPSDateStamp },
};
inline constexpr TTextTag IEGPSMiniTexts[] = {
    { 9, &TIOEXIFFields::EXIF_GPSStatus },
    { 10, &TIOEXIFFields::EXIF_GPSMeasureMode },
};
extern const std::array<TGPSValue, 12> IEGPSValues;

// The character codes that begin a user comment.
constexpr qsizetype IECommentCodeSize = 8;
inline const QByteArray IEUnicodeCommentCode("UNICODE\0", IECommentCodeSize);
inline const QByteArray IEUndefinedCommentCode(IECommentCodeSize, '\0');

bool IEHasExifField(TIEExifEntry::TDirectory directory, int tag);
// Pixels, sub-directories, maker note, other metadata: tags that are written by whoever knows what they point to.
bool IEIsOwnedElsewhere(TIEExifEntry::TDirectory directory, int tag);
// Entries of a camera file's first directory that say how its raw data are to be read: they mean nothing, or something
// wrong, beside the developed picture.
bool IEDescribesRawData(int tag);
