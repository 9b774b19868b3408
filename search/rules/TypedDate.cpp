#include "search/rules/TypedDate.h"

#include "platform/PlainDigits.h"

#include <QLocale>
#include <QRegularExpression>

namespace {

constexpr int FirstShortYear = 1970; // "69" is 2069

} // namespace

QString ShownDateFormat()
{
    QString format = QLocale().dateFormat(QLocale::ShortFormat);
    return format.contains("yyyy") ? format : format.replace("yy", "yyyy");
}

QDate TypedDate(const QString& text)
{
    const QString plain = InPlainDigits(text).simplified(),
                  own = InPlainDigits(ShownDateFormat()).replace("dd", "d").replace("MM", "M"); // which also read "07"
    const QString ownShort = QString(own).replace("yyyy", "yy");
    for (const QString& format : { own, ownShort, QStringLiteral("d.M.yyyy"), QStringLiteral("d.M.yy"),
             QStringLiteral("d MMM yyyy"), QStringLiteral("d MMMM yyyy"), QStringLiteral("yyyy-M-d"),
             QStringLiteral("yyyy/M/d"), QStringLiteral("yyyy:M:d"), QStringLiteral("yyyyMMdd") })
        for (const QLocale& locale : { QLocale(), QLocale::c() })
            if (const QDate date = locale.toDate(plain, format); date >= FirstTypedDate)
                return !format.contains("yyyy") && date.year() < FirstShortYear ? date.addYears(100) : date;
    return {};
}

QTime TypedTime(const QString& text)
{
    static const QRegularExpression form(R"(^(\d\d?)(?:\s*[:.h]?\s*(\d\d))?(?:\s*[:.]?\s*(\d\d))?\s*h?\s*(\D*)$)");
    const QRegularExpressionMatch match = form.match(InPlainDigits(text).simplified());
    static const QRegularExpression between("[.\\s]"); // as in "p. m."
    const QString half = match.captured(4).toLower().remove(between);
    const auto isHalf = [&](const QString& own, const char* english) {
        return half == InPlainDigits(own).toLower().remove(between) || half == english;
    };
    int hour = match.captured(1).toInt();
    if (!half.isEmpty()) {
        const bool isAfternoon = isHalf(QLocale().pmText(), "pm");
        if (hour < 1 || hour > 12 || !(isAfternoon || isHalf(QLocale().amText(), "am")))
            return {};
        hour = hour % 12 + (isAfternoon ? 12 : 0);
    }
    return match.hasMatch() ? QTime(hour, match.captured(2).toInt(), match.captured(3).toInt()) : QTime();
}

QString TypedDateDigits(const QString& text)
{
    if (const QDate date = TypedDate(text); date.isValid())
        return date.toString("yyyyMMdd");
    static const QRegularExpression single("\\b(?=\\d\\b)"), others("\\D");
    return InPlainDigits(text).replace(single, "0").remove(others);
}
