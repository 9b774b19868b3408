#include "suite/metadata/NumberTexts.h"

#include <cmath>

QString GeneralText(double value)
{
    if (value == 0)
        return "0"; // also the negative one
    QString text = QString::number(value, 'g', 15);
    if (text.endsWith("e-05")) { // the last magnitude that is written plainly
        const QString sign = value < 0 ? "-" : "";
        return sign + "0.0000" + text.chopped(4).remove('-').remove('.');
    }
    return text;
}

QString FixedText(double value, int decimals, int width)
{
    return QString::number(value, 'f', decimals).leftJustified(width);
}

QString FormatExposureTime(double seconds)
{
    const QString general = GeneralText(seconds);
    if (seconds == 0 || seconds >= 1)
        return general;
    const double denominator = std::nearbyint(1 / seconds);
    if (denominator == 0)
        return FixedText(seconds, 2);
    constexpr const char* Tenths[] = { "1/10", "1/5", "3/10", "4/10", "1/2", "6/10", "7/10", "8/10", "9/10" };
    if (general.size() == 3 && general.startsWith("0."))
        return Tenths[general[2].digitValue() - 1];
    return "1/" + GeneralText(denominator);
}

QString FormatShutterSpeed(double apexValue)
{
    if (apexValue < 0)
        return FixedText(std::exp2(-apexValue), 2);
    return "1/" + GeneralText(std::nearbyint(std::exp2(apexValue)));
}

QString ExifDateText(QString stored)
{
    for (int i = 0; i < 2; i++)
        if (const qsizetype colon = stored.indexOf(':'); colon >= 0)
            stored.remove(colon, 1);
    return stored.replace(':', '.');
}

QString PositionText(const TCoordinateTexts& latitude, const TCoordinateTexts& longitude, const QString& beforeShortRef)
{
    const bool isShort =
        latitude.Seconds == "0" && longitude.Seconds == "0" && latitude.Degrees != "0" && longitude.Degrees != "0";
    const auto text = [&](const TCoordinateTexts& part) {
        return part.Degrees + ' ' + part.Minutes + (isShort ? beforeShortRef : ' ' + part.Seconds) + part.Ref;
    };
    return text(latitude) + ',' + text(longitude);
}
