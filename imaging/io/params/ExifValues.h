// Single EXIF and GPS values of a record: numbers with the tag that says they are there, coordinates, dates.
#pragma once

#include "imaging/io/params/ExifFields.h"

#include <QDateTime>

#include <span>
#include <variant>

struct TIEExifNumber
{
    int Tag;
    std::variant<double TIOEXIFFields::*, int TIOEXIFFields::*> Field;
    double Absent; // what the field holds when the value is absent

    double Value(const TIOEXIFFields& exif) const;
};

// The numbers whose presence EXIF_Tags tells, by tag.
std::span<const TIEExifNumber> IEExifNumbers();

bool IEHasExifTag(const TIOEXIFFields& exif, int tag);
void IESetExifTag(TIOEXIFFields& exif, int tag, bool present);

// Sets a number and its tag: IESetExifNumber(params, &TIOParams::EXIF_FNumber, 2.8). The value that stands for absence
// takes it away.
void IESetExifNumber(TIOEXIFFields& exif, double TIOEXIFFields::*field, double value);
void IESetExifNumber(TIOEXIFFields& exif, int TIOEXIFFields::*field, int value);

// Decimal degrees, negative in the south and west; 0 when absent.
double EXIF_GPSLatitude(const TIOEXIFFields& exif);
double EXIF_GPSLongitude(const TIOEXIFFields& exif);
void SetEXIF_GPSLatitude(TIOEXIFFields& exif, double degrees);
void SetEXIF_GPSLongitude(TIOEXIFFields& exif, double degrees);

// Brings minutes and seconds of the position and the destination below 60 and the letters in line with the sign.
// Coordinates that are absent stay so.
void AdjustGPSCoordinates(TIOEXIFFields& exif);

// EXIF's own form, "2024:01:31 15:45:00". A text that is no date gives an invalid date, and an invalid date no text.
// A camera's clock knows no time zone and shows hours that ours skips, so its time counts as UTC.
QDateTime IEEXIFDateToDateTime(QByteArrayView text);
QByteArray IEDateTimeToEXIFDate(const QDateTime& date);

// The date texts as dates.
QDateTime EXIF_DateTime2(const TIOEXIFFields& exif);
QDateTime EXIF_DateTimeOriginal2(const TIOEXIFFields& exif);
QDateTime EXIF_DateTimeDigitized2(const TIOEXIFFields& exif);
void SetEXIF_DateTime2(TIOEXIFFields& exif, const QDateTime& date);
void SetEXIF_DateTimeOriginal2(TIOEXIFFields& exif, const QDateTime& date);
void SetEXIF_DateTimeDigitized2(TIOEXIFFields& exif, const QDateTime& date);
