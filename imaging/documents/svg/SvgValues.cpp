#include "imaging/documents/svg/SvgValues.h"

#include "imaging/bitmap/Rounding.h"

#include <QColor>
#include <QtMath>

#include <algorithm>

namespace {

constexpr double LargestNumber = 1e15;
constexpr double PixelsPerFontEm = 16;

using TNamedNumber = std::pair<QStringView, double>;
constexpr TNamedNumber Units[] = { { u"", 1 }, { u"px", 1 }, { u"in", 96 }, { u"cm", 37.795 }, { u"mm", 3.7795 },
    { u"pt", 1.3333 }, { u"pc", 16 }, { u"em", 18 } };
constexpr TNamedNumber FontSizesInPoints[] = { { u"xx-small", 6 }, { u"x-small", 8 }, { u"small", 10 },
    { u"medium", 12 }, { u"large", 14 }, { u"x-large", 18 }, { u"xx-large", 24 } };

bool IsDigit(QChar c)
{
    return c >= u'0' && c <= u'9';
}

// What stands in the brackets of a colour: three numbers or percentages, and maybe the opacity.
struct TChannels
{
    double Numbers[3] = {};
    int Percentages = 0;
    double Opacity = 1;
};

std::optional<TChannels> ReadChannels(QStringView text)
{
    TIESVGScanner scanner(text);
    TChannels channels;
    for (double& channel : channels.Numbers) {
        const std::optional<double> number = scanner.Number();
        if (!number)
            return {};
        channel = *number;
        if (scanner.Next() == u'%') {
            scanner.Skip();
            ++channels.Percentages;
        } else if (scanner.Rest().startsWith(u"deg")) {
            scanner = TIESVGScanner(scanner.Rest().sliced(3));
        }
    }
    if (scanner.Next() == u'/')
        scanner.Skip();
    channels.Opacity = IESVGReadOpacity(scanner.Rest(), 1);
    return channels;
}

std::optional<TIESVGColor> ColorOfRGB(const TChannels& channels)
{
    if (channels.Percentages % 3 != 0)
        return {};
    const auto level = [&](int i) {
        return IERound(std::clamp(channels.Numbers[i] * (channels.Percentages > 0 ? 2.55 : 1), 0.0, 255.0));
    };
    return TIESVGColor { level(0) | level(1) << 8 | level(2) << 16, channels.Opacity };
}

TIESVGColor ColorOfHSL(const TChannels& channels)
{
    const auto share = [&](int i) { return float(std::clamp(channels.Numbers[i] / 100, 0.0, 1.0)); };
    const double turns = channels.Numbers[0] / 360;
    const QColor color = QColor::fromHslF(float(turns - std::floor(turns)), share(1), share(2));
    return { color.red() | color.green() << 8 | color.blue() << 16, channels.Opacity };
}

QTransform TransformItem(QStringView name, const std::vector<double>& n)
{
    if (n.empty())
        return {};
    if (name == u"translate")
        return QTransform::fromTranslate(n[0], n.size() > 1 ? n[1] : 0);
    if (name == u"scale")
        return QTransform::fromScale(n[0], n.size() > 1 ? n[1] : n[0]);
    if (name == u"rotate" && n.size() == 3)
        return QTransform::fromTranslate(n[1], n[2]).rotate(n[0]).translate(-n[1], -n[2]);
    if (name == u"rotate")
        return QTransform().rotate(n[0]);
    if (name == u"matrix" && n.size() == 6)
        return { n[0], n[1], n[2], n[3], n[4], n[5] };
    const double slope = std::tan(qDegreesToRadians(n[0]));
    return { 1, name == u"skewY" ? slope : 0, name == u"skewX" ? slope : 0, 1, 0, 0 };
}

} // namespace

QChar TIESVGScanner::Next()
{
    while (fAt < fText.size() && (fText[fAt].unicode() <= u' ' || fText[fAt] == u','))
        ++fAt;
    return fAt < fText.size() ? fText[fAt] : QChar();
}

std::optional<double> TIESVGScanner::Number()
{
    Next();
    qsizetype end = fAt;
    const auto take = [&](char16_t one, char16_t other) {
        const bool isThere = end < fText.size() && (fText[end] == one || fText[end] == other);
        end += isThere;
        return isThere;
    };
    const auto takeSign = [&] { return take(u'-', u'+') && fText[end - 1] == u'-' ? -1 : 1; };
    const auto takeDigits = [&](double& value) {
        const qsizetype first = end;
        for (; end < fText.size() && IsDigit(fText[end]); ++end)
            value = value * 10 + (fText[end].unicode() - u'0');
        return end - first;
    };

    const int sign = takeSign();
    double digits = 0, exponent = 0;
    const qsizetype whole = takeDigits(digits), decimals = take(u'.', u'.') ? takeDigits(digits) : 0;
    if (whole + decimals == 0)
        return {};
    if (const qsizetype beforeExponent = end; take(u'e', u'E')) {
        const int exponentSign = takeSign();
        if (takeDigits(exponent) == 0) // the unit em
            end = beforeExponent;
        exponent *= exponentSign;
    }
    const double value = exponent == double(decimals) ? digits : digits / std::pow(10.0, double(decimals) - exponent);
    if (!(value < LargestNumber))
        return {};
    fAt = end;
    return sign * value;
}

std::optional<double> TIESVGScanner::Flag()
{
    const QChar digit = Next();
    if (digit != u'0' && digit != u'1')
        return {};
    Skip();
    return digit == u'1';
}

std::vector<double> IESVGReadNumbers(QStringView text)
{
    std::vector<double> numbers;
    for (TIESVGScanner scanner(text); const std::optional<double> number = scanner.Number();) {
        numbers.push_back(*number);
        if (scanner.Rest().startsWith(u"px"))
            scanner = TIESVGScanner(scanner.Rest().sliced(2));
    }
    return numbers;
}

double IESVGReadLength(QStringView text, double hundredPercent, double fallback)
{
    TIESVGScanner scanner(text);
    const std::optional<double> number = scanner.Number();
    if (!number)
        return fallback;
    const QStringView unit = scanner.Rest().trimmed();
    if (unit == u"%")
        return *number * hundredPercent / 100;
    const auto known = std::ranges::find(Units, unit, &TNamedNumber::first);
    return known == std::end(Units) ? fallback : *number * known->second;
}

double IESVGReadFontSize(QStringView text, double fallback)
{
    if (const auto keyword = std::ranges::find(FontSizesInPoints, text, &TNamedNumber::first);
        keyword != std::end(FontSizesInPoints))
        return keyword->second * 4 / 3;
    if (text.endsWith(u"em"))
        return IESVGReadLength(text.chopped(2), 0, fallback / PixelsPerFontEm) * PixelsPerFontEm;
    return IESVGReadLength(text, fallback, fallback);
}

double IESVGReadOpacity(QStringView text, double fallback)
{
    TIESVGScanner scanner(text);
    const std::optional<double> number = scanner.Number();
    return number ? std::clamp(scanner.Next() == u'%' ? *number / 100 : *number, 0.0, 1.0) : fallback;
}

std::optional<TIESVGColor> IESVGReadColor(QStringView text)
{
    const qsizetype bracket = text.indexOf(u'(');
    for (const QStringView function : { u"rgb", u"rgba", u"hsl", u"hsla" })
        if (text.left(bracket).compare(function, Qt::CaseInsensitive) == 0) {
            const std::optional<TChannels> channels = ReadChannels(text.sliced(bracket + 1));
            return !channels ? std::nullopt : function[0] == u'r' ? ColorOfRGB(*channels) : ColorOfHSL(*channels);
        }
    if (text.size() > 2 && text.startsWith(u'"') && text.endsWith(u'"'))
        text = text.sliced(1).chopped(1);
    if (text.compare(u"none", Qt::CaseInsensitive) == 0 || text.compare(u"transparent", Qt::CaseInsensitive) == 0)
        return TIESVGColor();
    const QColor color = QColor::fromString(text);
    if (!color.isValid() || (text.startsWith(u'#') && text.size() != 4 && text.size() != 7))
        return {};
    return TIESVGColor { color.red() | color.green() << 8 | color.blue() << 16 };
}

QTransform IESVGReadTransforms(QStringView list)
{
    QTransform all;
    for (const QStringView item : list.tokenize(u')')) {
        TIESVGScanner scanner(item);
        scanner.Next();
        const QStringView call = scanner.Rest();
        if (const qsizetype bracket = call.indexOf(u'('); bracket > 0)
            all = TransformItem(call.first(bracket).trimmed(), IESVGReadNumbers(call.sliced(bracket + 1))) * all;
    }
    return all;
}

std::optional<QRectF> IESVGReadViewBox(QStringView text)
{
    constexpr double Least = 1e-9;
    const std::vector<double> n = IESVGReadNumbers(text);
    if (n.size() < 4 || n[2] < Least || n[3] < Least)
        return {};
    return QRectF(n[0], n[1], n[2], n[3]);
}

QTransform IESVGFitViewBox(const QRectF& viewBox, const QRectF& viewport, QStringView preserveAspectRatio)
{
    double scaleX = viewport.width() / viewBox.width(), scaleY = viewport.height() / viewBox.height();
    if (preserveAspectRatio != u"none")
        scaleX = scaleY = preserveAspectRatio.endsWith(u"slice") ? std::max(scaleX, scaleY) : std::min(scaleX, scaleY);
    const auto share = [&](QStringView least, QStringView most) {
        return preserveAspectRatio.contains(least) ? 0 : preserveAspectRatio.contains(most) ? 1 : 0.5;
    };
    return { scaleX, 0, 0, scaleY,
        viewport.x() - viewBox.x() * scaleX + (viewport.width() - viewBox.width() * scaleX) * share(u"xMin", u"xMax"),
        viewport.y() - viewBox.y() * scaleY
            + (viewport.height() - viewBox.height() * scaleY) * share(u"YMin", u"YMax") };
}

double IESVGStrokeFactor(const QTransform& transform)
{
    return (std::hypot(transform.m11(), transform.m12()) + std::hypot(transform.m21(), transform.m22())) / 2;
}
