#include "search/rules/TypedDate.h"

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
    const QString own = ShownDateFormat().replace("dd", "d").replace("MM", "M"); // which also read "07"
    const QString ownShort = QString(own).replace("yyyy", "yy");
    for (const QString& format : { own, ownShort, QStringLiteral("d.M.yyyy"), QStringLiteral("d.M.yy"),
             QStringLiteral("d MMM yyyy"), QStringLiteral("d MMMM yyyy"), QStringLiteral("yyyy-M-d"),
             QStringLiteral("yyyy:M:d"), QStringLiteral("yyyyMMdd") })
        for (const QLocale& locale : { QLocale(), QLocale::c() })
            if (const QDate date = locale.toDate(text.simplified(), format); date >= FirstTypedDate)
                return !format.contains("yyyy") && date.year() < FirstShortYear ? date.addYears(100) : date;
    return {};
}

QString TypedDateDigits(const QString& text)
{
    if (const QDate date = TypedDate(text); date.isValid())
        return date.toString("yyyyMMdd");
    static const QRegularExpression single("\\b(?=\\d\\b)"), others("\\D");
    return QString(text).replace(single, "0").remove(others);
}
