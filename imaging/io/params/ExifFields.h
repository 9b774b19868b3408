// The EXIF and GPS values of an image as plain data. ExifValues.h sets single ones, ExifTexts.h shows them as texts.
#pragma once

#include <QByteArray>
#include <QString>

#include <array>
#include <vector>

// An entry of an EXIF block as it was read.
struct TIEExifEntry
{
    enum TDirectory : uint8_t { Image, Exif, GPS, Interop, Thumbnail };
    TDirectory Directory;
    uint16_t Tag;
    uint16_t Type; // TIETagType
    QByteArray Data; // little-endian
    bool operator==(const TIEExifEntry&) const = default;
};

// A value that is absent is -1, or what stands beside it here; a text is empty. Some of these are possible values too
// (a shutter speed value of -1 is two seconds), so EXIF_Tags tells which numbers are there: a reader adds the tag of
// every one that it finds, a writer writes only those. The numbers with such a tag: IEExifNumbers().
struct TIOEXIFFields
{
    bool EXIF_HasEXIFData = false;
    std::vector<int> EXIF_Tags;

    // ---- The image
    int EXIF_Orientation = 0; // 1 to 8; 0: none
    QByteArray EXIF_ImageDescription;
    QByteArray EXIF_Make; // of the camera
    QByteArray EXIF_Model;
    double EXIF_XResolution = 0;
    double EXIF_YResolution = 0;
    int EXIF_ResolutionUnit = 0; // 2: inch, 3: centimetre
    QByteArray EXIF_Software;
    QByteArray EXIF_Artist;
    QByteArray EXIF_DateTime; // of the last change, "2024:01:31 15:45:00"
    std::array<double, 2> EXIF_WhitePoint = { -1, -1 };
    std::array<double, 6> EXIF_PrimaryChromaticities = { -1, -1, -1, -1, -1, -1 };
    std::array<double, 3> EXIF_YCbCrCoefficients = { -1, -1, -1 };
    int EXIF_YCbCrPositioning = -1;
    std::array<double, 6> EXIF_ReferenceBlackWhite = { -1, -1, -1, -1, -1, -1 };
    QByteArray EXIF_Copyright;

    // ---- The exposure
    double EXIF_ExposureTime = -1; // seconds
    double EXIF_FNumber = -1;
    int EXIF_ExposureProgram = -1;
    std::array<int, 2> EXIF_ISOSpeedRatings = {};
    QByteArray EXIF_ExifVersion; // "0230"
    QByteArray EXIF_DateTimeOriginal; // when the picture was taken
    QByteArray EXIF_DateTimeDigitized;
    double EXIF_CompressedBitsPerPixel = 0;
    double EXIF_ShutterSpeedValue = -1; // the time is 2 ^ -value
    double EXIF_ApertureValue = -1; // the f-number is 2 ^ (value / 2)
    double EXIF_BrightnessValue = -1000;
    double EXIF_ExposureBiasValue = -1000;
    double EXIF_MaxApertureValue = -1000;
    double EXIF_SubjectDistance = -1; // metres
    int EXIF_MeteringMode = -1;
    int EXIF_LightSource = -1;
    int EXIF_Flash = -1;
    double EXIF_FocalLength = -1; // millimetres
    QByteArray EXIF_SubsecTime; // digits behind the seconds of the three dates
    QByteArray EXIF_SubsecTimeOriginal;
    QByteArray EXIF_SubsecTimeDigitized;
    QByteArray EXIF_FlashPixVersion;
    int EXIF_ColorSpace = -1; // 1: sRGB
    int EXIF_ExifImageWidth = 0;
    int EXIF_ExifImageHeight = 0;
    QByteArray EXIF_RelatedSoundFile;
    double EXIF_FocalPlaneXResolution = -1;
    double EXIF_FocalPlaneYResolution = -1;
    int EXIF_FocalPlaneResolutionUnit = -1;
    double EXIF_ExposureIndex = -1;
    int EXIF_SensingMethod = -1;
    int EXIF_FileSource = -1;
    int EXIF_SceneType = -1;

    // ---- What people wrote about it
    QString EXIF_UserComment;
    QByteArray EXIF_UserCommentCode; // the eight bytes that name the comment's encoding
    int EXIF_XPRating = -1; // 0 to 5
    QString EXIF_XPTitle;
    QString EXIF_XPComment;
    QString EXIF_XPAuthor;
    QString EXIF_XPKeywords;
    QString EXIF_XPSubject;

    // ---- More of the exposure
    int EXIF_ExposureMode = -1;
    int EXIF_WhiteBalance = -1;
    double EXIF_DigitalZoomRatio = -1;
    int EXIF_FocalLengthIn35mmFilm = -1;
    int EXIF_SceneCaptureType = -1;
    int EXIF_GainControl = -1;
    int EXIF_Contrast = -1;
    int EXIF_Saturation = -1;
    int EXIF_Sharpness = -1;
    int EXIF_SubjectDistanceRange = -1;
    QByteArray EXIF_ImageUniqueID;

    // ---- The place. Without a version there is no GPS data; a coordinate without a reference is absent.
    QByteArray EXIF_GPSVersionID; // "2.2.0.0"
    QByteArray EXIF_GPSLatitudeRef; // "N" or "S"
    double EXIF_GPSLatitudeDegrees = 0;
    double EXIF_GPSLatitudeMinutes = 0;
    double EXIF_GPSLatitudeSeconds = 0;
    QByteArray EXIF_GPSLongitudeRef; // "E" or "W"
    double EXIF_GPSLongitudeDegrees = 0;
    double EXIF_GPSLongitudeMinutes = 0;
    double EXIF_GPSLongitudeSeconds = 0;
    QByteArray EXIF_GPSAltitudeRef; // "0": above sea level, "1": below
    double EXIF_GPSAltitude = 0; // metres
    double EXIF_GPSTimeStampHour = 0; // UTC
    double EXIF_GPSTimeStampMinute = 0;
    double EXIF_GPSTimeStampSecond = 0;
    QByteArray EXIF_GPSSatellites;
    QByteArray EXIF_GPSStatus;
    QByteArray EXIF_GPSMeasureMode;
    double EXIF_GPSDOP = 0;
    QByteArray EXIF_GPSSpeedRef;
    double EXIF_GPSSpeed = 0;
    QByteArray EXIF_GPSTrackRef;
    double EXIF_GPSTrack = 0;
    QByteArray EXIF_GPSImgDirectionRef;
    double EXIF_GPSImgDirection = 0;
    QByteArray EXIF_GPSMapDatum;
    QByteArray EXIF_GPSDestLatitudeRef;
    double EXIF_GPSDestLatitudeDegrees = 0;
    double EXIF_GPSDestLatitudeMinutes = 0;
    double EXIF_GPSDestLatitudeSeconds = 0;
    QByteArray EXIF_GPSDestLongitudeRef;
    double EXIF_GPSDestLongitudeDegrees = 0;
    double EXIF_GPSDestLongitudeMinutes = 0;
    double EXIF_GPSDestLongitudeSeconds = 0;
    QByteArray EXIF_GPSDestBearingRef;
    double EXIF_GPSDestBearing = 0;
    QByteArray EXIF_GPSDestDistanceRef;
    double EXIF_GPSDestDistance = 0;
    QByteArray EXIF_GPSDateStamp;

    QByteArray EXIF_InteropIndex;
    QByteArray EXIF_InteropVersion;
    QByteArray EXIF_CameraOwnerName;
    QByteArray EXIF_BodySerialNumber;
    QByteArray EXIF_LensMake;
    QByteArray EXIF_LensModel;
    QByteArray EXIF_LensSerialNumber;
    double EXIF_Gamma = -1;
    std::array<int, 4> EXIF_SubjectArea = { -1, -1, -1, -1 }; // pixels: 2, 3 or 4 values
    int EXIF_SubjectLocationX = -1;
    int EXIF_SubjectLocationY = -1;
    std::vector<TIEExifEntry> EXIF_Entries; // written back where the fields still mean the same

    // ---- What tells a change from what the reader did
    QByteArray EXIF_Block; // the block that was read, without the "Exif" header: writers edit it
    std::array<double, 2> EXIF_AssumedResolution = {}; // what the fields got where the file names none, else 0
    int EXIF_AppliedOrientation = 0; // by which the reader turned the pixels upright; 0: it didn't
    bool EXIF_IsThumbnailChosen = false; // by a person since: it stays, whatever becomes of the picture
};
