#include "imaging/io/params/ExifTexts.h"

#include "imaging/bitmap/Exception.h"
#include "imaging/io/params/IOParams.h"

#include <cmath>

namespace {

constexpr int ExposureTimeTag = 0x829A;
constexpr int ShutterSpeedTag = 0x9201;
constexpr int ApertureTag = 0x9202;
constexpr int MaxApertureTag = 0x9205;

QString PlainNumber(double value)
{
    return QString::number(value, 'g', 15);
}

// With as many decimals as asked for, a small number with as many as show its first digit.
QString ShortNumber(double value, int decimals = 1)
{
    const double size = std::abs(value);
    if (size > 0 && size < 1)
        decimals = std::clamp(int(std::ceil(-std::log10(size))), decimals, 10);
    QString text = QString::number(value, 'f', decimals);
    while (text.endsWith('0'))
        text.chop(1);
    if (text.endsWith('.'))
        text.chop(1);
    return text == "-0" || text.isEmpty() ? QStringLiteral("0") : text;
}

// A positive number; "," does for ".".
double ParseNumber(QString text)
{
    bool valid = false;
    const double value = text.replace(',', '.').toDouble(&valid);
    if (!valid || !std::isfinite(value) || value <= 0)
        throw EIEException("Not a float");
    return value;
}

QString WithoutEnding(QString text, std::initializer_list<QLatin1StringView> endings)
{
    text = text.trimmed();
    for (const QLatin1StringView ending : endings)
        if (text.endsWith(ending, Qt::CaseInsensitive))
            text.chop(ending.size());
    return text.trimmed();
}

QString WithoutSeconds(const QString& text)
{
    return WithoutEnding(text, { QLatin1StringView(" seconds"), QLatin1StringView(" second") });
}

// "1/250": the 250.
double ParseFraction(const QString& text)
{
    if (!text.startsWith("1/"))
        throw EIEException("Not a fraction");
    return ParseNumber(text.mid(2));
}

// The value stands there although it may equal the one for absence.
void SetPresent(TIOEXIFFields& exif, double TIOEXIFFields::*field, int tag, double value)
{
    exif.*field = value;
    IESetExifTag(exif, tag, true);
}

bool IsAbsent(const TIOEXIFFields& exif, double value, double absent, int tag)
{
    return (value == absent && !IEHasExifTag(exif, tag)) || !std::isfinite(value);
}

// The f-number is the square root of 2 to the power of the value.
QString ApertureText(const TIOEXIFFields& exif, double value, double absent, int tag)
{
    if (IsAbsent(exif, value, absent, tag) || value <= -1000 || value >= 10000)
        return {};
    const QString number = ShortNumber(std::exp2(value / 2));
    return number == "0" ? QString() : "f/" + number;
}

void SetAperture(TIOEXIFFields& exif, double TIOEXIFFields::*field, int tag, QString text)
{
    text = text.trimmed();
    if (text.isEmpty())
        return IESetExifNumber(exif, field, (TIOEXIFFields()).*field);
    if (text.startsWith("f/", Qt::CaseInsensitive))
        text.remove(0, 2);
    SetPresent(exif, field, tag, 2 * std::log2(ParseNumber(text)));
}

QString ResolutionText(double value)
{
    return value > 0 && std::isfinite(value) ? "1/" + PlainNumber(value) : QString();
}

double ParseResolution(const QString& text)
{
    return ParseFraction(WithoutEnding(text, { QLatin1StringView(" inch") }));
}

QString CoordinateText(const QByteArray& ref, double degrees, double minutes, double seconds)
{
    const QString letter = QString::fromLatin1(ref).remove(QChar(0)).trimmed().toUpper();
    if (degrees == 0 && letter.isEmpty())
        return {};
    return QString("%1° %2' %3\" %4")
        .arg(std::trunc(degrees), 0, 'f', 0)
        .arg(std::trunc(minutes), 0, 'f', 0)
        .arg(ShortNumber(seconds, 2), letter);
}

} // namespace

QString EXIF_ExposureTime2(const TIOEXIFFields& exif)
{
    const double time = exif.EXIF_ExposureTime;
    if (!(time > 0) || !std::isfinite(time))
        return {};
    return time > 1 ? PlainNumber(std::round(time)) : "1/" + PlainNumber(std::round(1 / time));
}

void SetEXIF_ExposureTime2(TIOEXIFFields& exif, const QString& text)
{
    const QString time = WithoutSeconds(text);
    if (time.isEmpty())
        return IESetExifNumber(exif, &TIOEXIFFields::EXIF_ExposureTime, -1);
    if (time.contains("1/")) {
        SetPresent(exif, &TIOEXIFFields::EXIF_ExposureTime, ExposureTimeTag, 1 / ParseFraction(time));
        return;
    }
    bool valid = false;
    const int seconds = time.toInt(&valid);
    if (!valid || seconds <= 0)
        throw EIEException("'" + time.toStdString() + "' is not a valid number of seconds");
    SetPresent(exif, &TIOEXIFFields::EXIF_ExposureTime, ExposureTimeTag, seconds);
}

QString EXIF_FNumber2(const TIOEXIFFields& exif)
{
    const double number = exif.EXIF_FNumber;
    return number == 0 || number == -1 || !std::isfinite(number) ? QString() : "f/" + PlainNumber(number);
}

void SetEXIF_FNumber2(TIOEXIFFields& exif, const QString& text)
{
    QString number = text.trimmed();
    if (number.startsWith('f', Qt::CaseInsensitive))
        number.remove(0, 1);
    if (number.startsWith('/'))
        number.remove(0, 1);
    bool valid = false;
    const double value = number.replace(',', '.').toDouble(&valid);
    IESetExifNumber(exif, &TIOEXIFFields::EXIF_FNumber, valid && value > 0 && std::isfinite(value) ? value : -1);
}

// The time is 2 to the power of minus the value.
QString EXIF_ShutterSpeedValue2(const TIOEXIFFields& exif)
{
    const double value = exif.EXIF_ShutterSpeedValue;
    if (IsAbsent(exif, value, -1, ShutterSpeedTag) || std::abs(value) >= 1000)
        return {};
    return value > 0 ? "1/" + ShortNumber(std::exp2(value)) : ShortNumber(std::exp2(-value));
}

void SetEXIF_ShutterSpeedValue2(TIOEXIFFields& exif, const QString& text)
{
    const QString time = WithoutSeconds(text);
    if (time.isEmpty())
        return IESetExifNumber(exif, &TIOEXIFFields::EXIF_ShutterSpeedValue, -1);
    const double value = time.contains("1/") ? std::log2(ParseFraction(time)) : -std::log2(ParseNumber(time));
    SetPresent(exif, &TIOEXIFFields::EXIF_ShutterSpeedValue, ShutterSpeedTag, value);
}

QString EXIF_ApertureValue2(const TIOEXIFFields& exif)
{
    return ApertureText(exif, exif.EXIF_ApertureValue, -1, ApertureTag);
}

void SetEXIF_ApertureValue2(TIOEXIFFields& exif, const QString& text)
{
    SetAperture(exif, &TIOEXIFFields::EXIF_ApertureValue, ApertureTag, text);
}

QString EXIF_MaxApertureValue2(const TIOEXIFFields& exif)
{
    return ApertureText(exif, exif.EXIF_MaxApertureValue, -1000, MaxApertureTag);
}

void SetEXIF_MaxApertureValue2(TIOEXIFFields& exif, const QString& text)
{
    SetAperture(exif, &TIOEXIFFields::EXIF_MaxApertureValue, MaxApertureTag, text);
}

QString EXIF_XResolution2(const TIOEXIFFields& exif)
{
    return ResolutionText(exif.EXIF_XResolution);
}

QString EXIF_YResolution2(const TIOEXIFFields& exif)
{
    return ResolutionText(exif.EXIF_YResolution);
}

void SetEXIF_XResolution2(TIOParams& params, const QString& text)
{
    params.SetEXIF_XResolution(ParseResolution(text));
}

void SetEXIF_YResolution2(TIOParams& params, const QString& text)
{
    params.SetEXIF_YResolution(ParseResolution(text));
}

QString EXIF_GPSLatitude_Str(const TIOEXIFFields& exif)
{
    return CoordinateText(exif.EXIF_GPSLatitudeRef, exif.EXIF_GPSLatitudeDegrees, exif.EXIF_GPSLatitudeMinutes,
        exif.EXIF_GPSLatitudeSeconds);
}

QString EXIF_GPSLongitude_Str(const TIOEXIFFields& exif)
{
    return CoordinateText(exif.EXIF_GPSLongitudeRef, exif.EXIF_GPSLongitudeDegrees, exif.EXIF_GPSLongitudeMinutes,
        exif.EXIF_GPSLongitudeSeconds);
}
