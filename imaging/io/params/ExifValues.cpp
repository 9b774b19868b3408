#include "imaging/io/params/ExifValues.h"

#include <algorithm>
#include <cmath>

namespace {

using T = TIOEXIFFields;

constexpr TIEExifNumber Numbers[] = {
    { 0x829A, &T::EXIF_ExposureTime, -1 },
    { 0x829D, &T::EXIF_FNumber, -1 },
    { 0x8822, &T::EXIF_ExposureProgram, -1 },
    { 0x9102, &T::EXIF_CompressedBitsPerPixel, 0 },
    { 0x9201, &T::EXIF_ShutterSpeedValue, -1 },
    { 0x9202, &T::EXIF_ApertureValue, -1 },
    { 0x9203, &T::EXIF_BrightnessValue, -1000 },
    { 0x9204, &T::EXIF_ExposureBiasValue, -1000 },
    { 0x9205, &T::EXIF_MaxApertureValue, -1000 },
    { 0x9206, &T::EXIF_SubjectDistance, -1 },
    { 0x9207, &T::EXIF_MeteringMode, -1 },
    { 0x9208, &T::EXIF_LightSource, -1 },
    { 0x9209, &T::EXIF_Flash, -1 },
    { 0x920A, &T::EXIF_FocalLength, -1 },
    { 0xA001, &T::EXIF_ColorSpace, -1 },
    { 0xA002, &T::EXIF_ExifImageWidth, 0 },
    { 0xA003, &T::EXIF_ExifImageHeight, 0 },
    { 0xA20E, &T::EXIF_FocalPlaneXResolution, -1 },
    { 0xA20F, &T::EXIF_FocalPlaneYResolution, -1 },
    { 0xA210, &T::EXIF_FocalPlaneResolutionUnit, -1 },
    { 0xA215, &T::EXIF_ExposureIndex, -1 },
    { 0xA217, &T::EXIF_SensingMethod, -1 },
    { 0xA300, &T::EXIF_FileSource, -1 },
    { 0xA301, &T::EXIF_SceneType, -1 },
};

template <typename Number> void SetNumber(TIOEXIFFields& exif, Number TIOEXIFFields::*field, Number value)
{
    exif.*field = value;
    for (const TIEExifNumber& number : Numbers)
        if (const auto* candidate = std::get_if<Number TIOEXIFFields::*>(&number.Field);
            candidate && *candidate == field)
            IESetExifTag(exif, number.Tag, value != number.Absent);
}

struct TCoordinate
{
    QByteArray T::*Ref;
    double T::*Degrees;
    double T::*Minutes;
    double T::*Seconds;
    const char* Positive;
    const char* Negative;

    bool IsAbsent(const T& exif) const
    {
        return (exif.*Ref).isEmpty() && exif.*Degrees == 0 && exif.*Minutes == 0 && exif.*Seconds == 0;
    }
    double Value(const T& exif) const
    {
        const double value = exif.*Degrees + exif.*Minutes / 60 + exif.*Seconds / 3600;
        return (exif.*Ref).startsWith(Negative) ? -value : value;
    }
    void Set(T& exif, double value) const
    {
        exif.*Ref = value < 0 ? Negative : Positive;
        // Seconds to the millionth, three hundredths of a millimetre: 33.3 degrees are 18 minutes, not 17' 59.999...".
        const double millionths = std::round(std::abs(value) * 3600e6);
        exif.*Degrees = std::floor(millionths / 3600e6);
        exif.*Minutes = std::floor(std::fmod(millionths, 3600e6) / 60e6);
        exif.*Seconds = std::fmod(millionths, 60e6) / 1e6;
    }
};

constexpr TCoordinate Latitude = { &T::EXIF_GPSLatitudeRef, &T::EXIF_GPSLatitudeDegrees, &T::EXIF_GPSLatitudeMinutes,
    &T::EXIF_GPSLatitudeSeconds, "N", "S" };
constexpr TCoordinate Longitude = { &T::EXIF_GPSLongitudeRef, &T::EXIF_GPSLongitudeDegrees,
    &T::EXIF_GPSLongitudeMinutes, &T::EXIF_GPSLongitudeSeconds, "E", "W" };
constexpr TCoordinate DestLatitude = { &T::EXIF_GPSDestLatitudeRef, &T::EXIF_GPSDestLatitudeDegrees,
    &T::EXIF_GPSDestLatitudeMinutes, &T::EXIF_GPSDestLatitudeSeconds, "N", "S" };
constexpr TCoordinate DestLongitude = { &T::EXIF_GPSDestLongitudeRef, &T::EXIF_GPSDestLongitudeDegrees,
    &T::EXIF_GPSDestLongitudeMinutes, &T::EXIF_GPSDestLongitudeSeconds, "E", "W" };

void SetPosition(TIOEXIFFields& exif, const TCoordinate& coordinate, double degrees)
{
    coordinate.Set(exif, degrees);
    if (degrees != 0 && exif.EXIF_GPSVersionID.isEmpty())
        exif.EXIF_GPSVersionID = "2.2.0.0";
}

} // namespace

double TIEExifNumber::Value(const TIOEXIFFields& exif) const
{
    return std::visit([&](auto field) { return double(exif.*field); }, Field);
}

std::span<const TIEExifNumber> IEExifNumbers()
{
    return Numbers;
}

bool IEHasExifTag(const TIOEXIFFields& exif, int tag)
{
    return std::ranges::find(exif.EXIF_Tags, tag) != exif.EXIF_Tags.end();
}

void IESetExifTag(TIOEXIFFields& exif, int tag, bool present)
{
    if (!present)
        std::erase(exif.EXIF_Tags, tag);
    else if (!IEHasExifTag(exif, tag))
        exif.EXIF_Tags.push_back(tag);
}

void IESetExifNumber(TIOEXIFFields& exif, double TIOEXIFFields::*field, double value)
{
    SetNumber(exif, field, value);
}

void IESetExifNumber(TIOEXIFFields& exif, int TIOEXIFFields::*field, int value)
{
    SetNumber(exif, field, value);
}

double EXIF_GPSLatitude(const TIOEXIFFields& exif)
{
    return Latitude.Value(exif);
}

double EXIF_GPSLongitude(const TIOEXIFFields& exif)
{
    return Longitude.Value(exif);
}

void SetEXIF_GPSLatitude(TIOEXIFFields& exif, double degrees)
{
    SetPosition(exif, Latitude, degrees);
}

void SetEXIF_GPSLongitude(TIOEXIFFields& exif, double degrees)
{
    SetPosition(exif, Longitude, degrees);
}

void AdjustGPSCoordinates(TIOEXIFFields& exif)
{
    for (const TCoordinate& coordinate : { Latitude, Longitude, DestLatitude, DestLongitude })
        if (!coordinate.IsAbsent(exif))
            coordinate.Set(exif, coordinate.Value(exif));
}

QDateTime IEEXIFDateToDateTime(QByteArrayView text)
{
    // Written by hand: a date is read for every photo of a folder that is sorted by it.
    text = text.trimmed();
    int fields[6];
    constexpr int Starts[6] = { 0, 5, 8, 11, 14, 17 };
    for (int i = 0; i < 6; i++) {
        const int length = i == 0 ? 4 : 2;
        if (text.size() < Starts[i] + length)
            return {};
        fields[i] = 0;
        for (const char c : text.sliced(Starts[i], length)) {
            if (c < '0' || c > '9')
                return {};
            fields[i] = fields[i] * 10 + (c - '0');
        }
    }
    const QDateTime read({ fields[0], fields[1], fields[2] }, { fields[3], fields[4], fields[5] }, Qt::UTC);
    return read.isValid() ? read : QDateTime();
}

QByteArray IEDateTimeToEXIFDate(const QDateTime& date)
{
    return date.isValid() ? date.toString(QStringLiteral("yyyy:MM:dd HH:mm:ss")).toLatin1() : QByteArray();
}

QDateTime EXIF_DateTime2(const TIOEXIFFields& exif)
{
    return IEEXIFDateToDateTime(exif.EXIF_DateTime);
}

void SetEXIF_DateTime2(TIOEXIFFields& exif, const QDateTime& date)
{
    exif.EXIF_DateTime = IEDateTimeToEXIFDate(date);
}

QDateTime EXIF_DateTimeOriginal2(const TIOEXIFFields& exif)
{
    return IEEXIFDateToDateTime(exif.EXIF_DateTimeOriginal);
}

void SetEXIF_DateTimeOriginal2(TIOEXIFFields& exif, const QDateTime& date)
{
    exif.EXIF_DateTimeOriginal = IEDateTimeToEXIFDate(date);
}

QDateTime EXIF_DateTimeDigitized2(const TIOEXIFFields& exif)
{
    return IEEXIFDateToDateTime(exif.EXIF_DateTimeDigitized);
}

void SetEXIF_DateTimeDigitized2(TIOEXIFFields& exif, const QDateTime& date)
{
    exif.EXIF_DateTimeDigitized = IEDateTimeToEXIFDate(date);
}
