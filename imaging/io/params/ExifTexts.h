// EXIF and GPS values as people read and write them. An absent value is an empty text, and an empty text takes the
// value away. A text that makes no sense raises EIEException and changes nothing.
#pragma once

#include "imaging/io/params/ExifValues.h"

class TIOParams;

QString EXIF_ExposureTime2(const TIOEXIFFields& exif); // "1/250", "3"
QString EXIF_FNumber2(const TIOEXIFFields& exif); // "f/2.8"
QString EXIF_ShutterSpeedValue2(const TIOEXIFFields& exif); // "1/256", "2"
QString EXIF_ApertureValue2(const TIOEXIFFields& exif); // "f/2.8"
QString EXIF_MaxApertureValue2(const TIOEXIFFields& exif);
QString EXIF_XResolution2(const TIOEXIFFields& exif); // the size of a dot in inches, "1/300"
QString EXIF_YResolution2(const TIOEXIFFields& exif);
QString EXIF_GPSLatitude_Str(const TIOEXIFFields& exif); // 33° 30' 12.5" S
QString EXIF_GPSLongitude_Str(const TIOEXIFFields& exif);

void SetEXIF_ExposureTime2(TIOEXIFFields& exif, const QString& text); // also "1/250 second"
void SetEXIF_FNumber2(TIOEXIFFields& exif, const QString& text); // what is no number takes the value away
void SetEXIF_ShutterSpeedValue2(TIOEXIFFields& exif, const QString& text);
void SetEXIF_ApertureValue2(TIOEXIFFields& exif, const QString& text);
void SetEXIF_MaxApertureValue2(TIOEXIFFields& exif, const QString& text);
void SetEXIF_XResolution2(TIOParams& params, const QString& text); // also the record's resolution
void SetEXIF_YResolution2(TIOParams& params, const QString& text);
