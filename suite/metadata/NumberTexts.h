// The forms in which values of metadata are written. The decimal separator is always ".".
#pragma once

#include <QString>

QString GeneralText(double value); // the shortest, with at most 15 significant digits
QString FixedText(double value, int decimals, int width = 0); // padded on the right

QString FormatExposureTime(double seconds); // "1/250", "3/10", "2"
QString FormatShutterSpeed(double apexValue); // "1/256", "4.00"
QString ExifDateText(QString stored); // "2005:07:23 14:30:00" is "20050723 14.30.00"

// One coordinate of a place.
struct TCoordinateTexts
{
    QString Degrees, Minutes, Seconds, Ref;
};
// "48 51 29.5N,2 17 40.2E"; where neither has seconds "48 51N,2 17E", with `beforeShortRef` in front of the letters.
QString PositionText(
    const TCoordinateTexts& latitude, const TCoordinateTexts& longitude, const QString& beforeShortRef = {});
