// The EXIF and GPS values of an image as plain data. -1 (for some APEX values -1000, for counts 0, for texts empty)
// stands for "absent"; EXIF_Tags tells an absent value from one that happens to equal it.
#pragma once

#include <QByteArray>
#include <QString>

#include <array>
#include <vector>

struct TIOEXIFFields
{
    bool EXIF_HasEXIFData = false;
    int EXIF_Orientation = 0; // EXIF orientation 1..8 (0 = none)
    QByteArray EXIF_ImageDescription;
    QByteArray EXIF_Make; // camera maker and model
    QByteArray EXIF_Model;
    double EXIF_XResolution = 0; // resolution
    double EXIF_YResolution = 0;
    int EXIF_ResolutionUnit = 0;
    QByteArray EXIF_Software;
    QByteArray EXIF_Artist;
    QByteArray EXIF_DateTime; // modification date-time text
    std::array<double, 2> EXIF_WhitePoint = { -1, -1 };
    std::array<double, 6> EXIF_PrimaryChromaticities = { -1, -1, -1, -1, -1, -1 };
    std::array<double, 3> EXIF_YCbCrCoefficients = { -1, -1, -1 };
    int EXIF_YCbCrPositioning = -1;
    std::array<double, 6> EXIF_ReferenceBlackWhite = { -1, -1, -1, -1, -1, -1 };
    QByteArray EXIF_Copyright;
    double EXIF_ExposureTime = -1; // exposure time in seconds
    double EXIF_FNumber = -1;
    int EXIF_ExposureProgram = -1;
    std::array<int, 2> EXIF_ISOSpeedRatings = {};
    QByteArray EXIF_ExifVersion; // four-character version texts
    QByteArray EXIF_DateTimeOriginal; // date-time texts
    QByteArray EXIF_DateTimeDigitized;
    double EXIF_CompressedBitsPerPixel = 0;
    double EXIF_ShutterSpeedValue = -1; // APEX values
    double EXIF_ApertureValue = -1;
    double EXIF_BrightnessValue = -1000;
    double EXIF_ExposureBiasValue = -1000;
    double EXIF_MaxApertureValue = -1000;
    double EXIF_SubjectDistance = -1; // subject distance in metres
    int EXIF_MeteringMode = -1;
    int EXIF_LightSource = -1;
    int EXIF_Flash = -1;
    double EXIF_FocalLength = -1; // focal length in millimetres
    QByteArray EXIF_SubsecTime; // sub-second texts
    QByteArray EXIF_SubsecTimeOriginal;
    QByteArray EXIF_SubsecTimeDigitized;
    QByteArray EXIF_FlashPixVersion; // four-character version texts
    int EXIF_ColorSpace = -1;
    int EXIF_ExifImageWidth = 0;
    int EXIF_ExifImageHeight = 0;
    QByteArray EXIF_RelatedSoundFile;
    double EXIF_FocalPlaneXResolution = -1; // focal plane resolution
    double EXIF_FocalPlaneYResolution = -1;
    int EXIF_FocalPlaneResolutionUnit = -1;
    double EXIF_ExposureIndex = -1;
    int EXIF_SensingMethod = -1;
    int EXIF_FileSource = -1;
    int EXIF_SceneType = -1;
    QString EXIF_UserComment; // user comment text
    QByteArray EXIF_UserCommentCode; // character code of the user comment
    int EXIF_XPRating = -1; // rating 0..5 (-1 = none)
    QString EXIF_XPTitle; // Windows XP title, comment, author, keywords, subject
    QString EXIF_XPComment;
    QString EXIF_XPAuthor;
    QString EXIF_XPKeywords;
    QString EXIF_XPSubject;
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
    QByteArray EXIF_GPSVersionID; // GPS version text, for example "2.2.0.0"
    QByteArray EXIF_GPSLatitudeRef; // hemisphere letter "N"/"S" or "E"/"W"
    double EXIF_GPSLatitudeDegrees = 0; // position in degrees, minutes, seconds
    double EXIF_GPSLatitudeMinutes = 0;
    double EXIF_GPSLatitudeSeconds = 0;
    QByteArray EXIF_GPSLongitudeRef; // hemisphere letter "N"/"S" or "E"/"W"
    double EXIF_GPSLongitudeDegrees = 0; // position in degrees, minutes, seconds
    double EXIF_GPSLongitudeMinutes = 0;
    double EXIF_GPSLongitudeSeconds = 0;
    QByteArray EXIF_GPSAltitudeRef; // altitude reference text
    double EXIF_GPSAltitude = 0; // altitude in metres
    double EXIF_GPSTimeStampHour = 0; // UTC time of the fix
    double EXIF_GPSTimeStampMinute = 0;
    double EXIF_GPSTimeStampSecond = 0;
    QByteArray EXIF_GPSSatellites;
    QByteArray EXIF_GPSStatus;
    QByteArray EXIF_GPSMeasureMode;
    double EXIF_GPSDOP = 0;
    QByteArray EXIF_GPSSpeedRef; // reference letter of the value that follows
    double EXIF_GPSSpeed = 0;
    QByteArray EXIF_GPSTrackRef; // reference letter of the value that follows
    double EXIF_GPSTrack = 0;
    QByteArray EXIF_GPSImgDirectionRef; // reference letter of the value that follows
    double EXIF_GPSImgDirection = 0;
    QByteArray EXIF_GPSMapDatum;
    QByteArray EXIF_GPSDestLatitudeRef; // hemisphere letter "N"/"S" or "E"/"W"
    double EXIF_GPSDestLatitudeDegrees = 0; // destination position in degrees, minutes, seconds
    double EXIF_GPSDestLatitudeMinutes = 0;
    double EXIF_GPSDestLatitudeSeconds = 0;
    QByteArray EXIF_GPSDestLongitudeRef; // hemisphere letter "N"/"S" or "E"/"W"
    double EXIF_GPSDestLongitudeDegrees = 0; // destination position in degrees, minutes, seconds
    double EXIF_GPSDestLongitudeMinutes = 0;
    double EXIF_GPSDestLongitudeSeconds = 0;
    QByteArray EXIF_GPSDestBearingRef; // reference letter of the value that follows
    double EXIF_GPSDestBearing = 0;
    QByteArray EXIF_GPSDestDistanceRef; // reference letter of the value that follows
    double EXIF_GPSDestDistance = 0;
    QByteArray EXIF_GPSDateStamp;
    QByteArray EXIF_InteropIndex; // interoperability index and version
    QByteArray EXIF_InteropVersion;
    QByteArray EXIF_CameraOwnerName;
    QByteArray EXIF_BodySerialNumber;
    QByteArray EXIF_LensMake;
    QByteArray EXIF_LensModel;
    QByteArray EXIF_LensSerialNumber;
    double EXIF_Gamma = -1;
    std::array<int, 4> EXIF_SubjectArea = { -1, -1, -1, -1 };
    int EXIF_SubjectLocationX = -1;
    int EXIF_SubjectLocationY = -1;
    std::vector<int> EXIF_Tags; // ids of the numeric EXIF values that are set: absence and an unusual value differ
};
