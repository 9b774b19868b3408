#include "search/rules/TypedDate.h"

#include "platform/DateTexts.h"
#include "platform/PlainDigits.h"

#include <QLocale>
#include <QRegularExpression>

namespace {

constexpr int FirstShortYear = 1970; // "69" is 2069

const QRegularExpression& Words()
{
    static const QRegularExpression words("[\\p{L}\\p{M}]+\\.?");
    return words;
}

QString Bare(const QString& word)
{
    return QString(word).remove(u'.').toLower();
}

// 1 to 12, as the user's language or English writes it, also cut short; 0: it is none.
int MonthNamed(const QString& word)
{
    const QString typed = Bare(word);
    for (const QLocale& locale : { QLocale(), QLocale::c() }) {
        QList<int> begun;
        for (int month = 1; month <= 12; ++month)
            for (const auto format : { QLocale::LongFormat, QLocale::ShortFormat })
                for (const QString& name :
                    { Bare(locale.monthName(month, format)), Bare(locale.standaloneMonthName(month, format)) }) {
                    if (name == typed)
                        return month;
                    if (typed.size() >= 3 && name.startsWith(typed) && !begun.contains(month))
                        begun += month;
                }
        if (begun.size() == 1)
            return begun.first();
    }
    return 0;
}

// Days of the week, and what stands between the numbers, as in "5 de julio de 2010" or "2010年7月5日".
bool IsPartOfDates(const QString& word)
{
    const QLocale locale;
    static const QRegularExpression values("\\b(d+|M+|y+)\\b");
    QString left = Bare(word), parts = "st nd rd th of " + locale.dateFormat(QLocale::LongFormat).replace(values, " ");
    for (const auto format : { QLocale::LongFormat, QLocale::ShortFormat })
        for (int day = 1; day <= 7; ++day)
            for (const QLocale& each : { locale, QLocale::c() }) {
                parts += u' ' + each.dayName(day, format);
                left.remove(Bare(each.dayName(day, format))); // which may stand without a space
            }
    if (const QString month = locale.monthName(1); month.contains(u'1'))
        parts += u' ' + month;
    for (auto part = Words().globalMatch(parts); part.hasNext() && !left.isEmpty();)
        if (const QString each = Bare(part.next().captured()); each == left || each == Bare(word))
            left.clear();
    return left.isEmpty();
}

// "July 5, 2010" as "2010-7-5", and "July 2010" as "2010-7". Empty where a word is none of a date.
QString InNumbers(const QString& plain)
{
    QString numbers;
    int month = 0;
    qsizetype end = 0;
    for (auto words = Words().globalMatch(plain); words.hasNext();) {
        const QRegularExpressionMatch word = words.next();
        numbers += QStringView(plain).sliced(end, word.capturedStart() - end);
        end = word.capturedEnd();
        const int named = month ? 0 : MonthNamed(word.captured());
        if (!named && !IsPartOfDates(word.captured()))
            return {};
        numbers += named ? u'M' : u' ';
        month = named ? named : month;
    }
    static const QRegularExpression atEnds("^\\W+|\\W+$");
    numbers = (numbers + plain.sliced(end)).simplified().remove(atEnds);
    if (!month)
        return numbers.replace(u' ', u'-');
    static const QRegularExpression forms[] = {
        QRegularExpression(R"(^(?<d>\d\d?)\W*M\W*(?<y>\d{4}|\d\d)$)"),
        QRegularExpression(R"(^M\W*(?<d>\d\d?)\W+(?<y>\d{4}|\d\d)$)"),
        QRegularExpression(R"(^(?<y>\d{4})\W*M\W*(?<d>\d\d?)?$)"),
        QRegularExpression(R"(^M\W*(?<y>\d{4})(?<d>)$)"),
    };
    for (const QRegularExpression& form : forms)
        if (const QRegularExpressionMatch match = form.match(numbers); match.hasMatch()) {
            const int year = match.captured("y").toInt();
            const QString day = match.captured("d");
            return QString::number(year >= 100 ? year : year + (year < FirstShortYear % 100 ? 2000 : 1900)) + u'-'
                + QString::number(month) + (day.isEmpty() ? QString() : u'-' + day);
        }
    return {};
}

// As many digits of the time as were typed.
QString TimeDigits(const QString& text)
{
    static const QRegularExpression numbers("(?<!\\d)\\d");
    const QTime time = TypedTime(text);
    return time.isValid() ? time.toString("HHmmss").left(2 * text.count(numbers)) : QString();
}

// As "2010", "201007" and "2010070" do, but neither "201013" nor "20100230".
bool BeginsDate(const QString& digits)
{
    const QString date = digits.left(8);
    return QDate::fromString(date + QStringLiteral("00000101").sliced(date.size()), "yyyyMMdd").isValid();
}

} // namespace

QDate TypedDate(const QString& text)
{
    const auto dense = [](const QString& date) { return InPlainDigits(date).simplified().replace(". ", "."); };
    const QString plain = dense(text),
                  own = dense(ShownDateFormat()).replace("dd", "d").replace("MM", "M"); // which also read "07"
    const QString ownShort = QString(own).replace("yyyy", "yy");
    for (const QString& typed : { plain, InNumbers(plain) })
        for (const QString& format :
            { own, ownShort, QStringLiteral("d.M.yyyy"), QStringLiteral("d.M.yy"), QStringLiteral("yyyy-M-d"),
                QStringLiteral("yyyy/M/d"), QStringLiteral("yyyy:M:d"), QStringLiteral("yyyyMMdd") })
            if (const QDate date = QLocale().toDate(typed, format); date >= FirstTypedDate)
                return !format.contains("yyyy") && date.year() < FirstShortYear ? date.addYears(100) : date;
    return {};
}

QTime TypedTime(const QString& text)
{
    static const QRegularExpression form(R"(^(\D*)(\d\d?)(?:\s*[:.h]?\s*(\d\d))?(?:\s*[:.]?\s*(\d\d))?\s*h?\s*(\D*)$)");
    static const QRegularExpression units(
        "\\s*(uhr(?=\\s*\\d|$)|[時时點点시分분])\\s*", QRegularExpression::CaseInsensitiveOption),
        seconds("\\s*[秒초]|:$"); // "15 Uhr", "15時30分"
    const QRegularExpressionMatch match =
        form.match(InPlainDigits(text).replace(units, ":").remove(seconds).simplified());
    static const QRegularExpression between("[.\\s]"); // as in "p. m."
    const QString half = (match.captured(1) + match.captured(5)).toLower().remove(between);
    const auto isHalf = [&](const QString& own, const char* english) {
        return half == InPlainDigits(own).toLower().remove(between) || half == english;
    };
    int hour = match.captured(2).toInt();
    if (!half.isEmpty()) {
        const bool isAfternoon = isHalf(QLocale().pmText(), "pm");
        if (hour < 1 || hour > 12 || !(isAfternoon || isHalf(QLocale().amText(), "am")))
            return {};
        hour = hour % 12 + (isAfternoon ? 12 : 0);
    }
    return match.hasMatch() ? QTime(hour, match.captured(3).toInt(), match.captured(4).toInt()) : QTime();
}

QString TypedDateDigits(const QString& text, bool anyPart)
{
    const QString plain = InPlainDigits(text).simplified().replace(u'：', u':');
    for (qsizetype end = plain.size(); end > 0; end = plain.lastIndexOf(u' ', end - 1))
        if (const QDate date = TypedDate(plain.left(end)); date.isValid())
            if (const QString time = TimeDigits(plain.mid(end)); end == plain.size() || !time.isEmpty())
                return date.toString("yyyyMMdd") + time;
    static const QRegularExpression dayFirst("^(\\d\\d?)\\.-?(\\d\\d?)\\.?$"), monthFirst("^(\\d\\d?)\\D(\\d{4})$"),
        single("\\b(?=\\d\\b)"), others("\\D"), yearFirst("^\\d{4}");
    QString numbers = InNumbers(plain).replace(monthFirst, "\\2-\\1").replace(dayFirst, "\\2-\\1"); // "5.7."
    const bool beginsDate = numbers.contains(yearFirst);
    numbers.replace(single, "0").remove(others);
    if (anyPart)
        return !numbers.isEmpty() && !beginsDate && plain.contains(u':') ? u':' + numbers : numbers;
    return beginsDate && BeginsDate(numbers) ? numbers : QString();
}

QString SameInEveryLanguage(const QString& text)
{
    constexpr std::pair<int, char> Separators[] = { { 4, ':' }, { 7, ':' }, { 10, ' ' }, { 13, ':' }, { 16, ':' } };
    static const QRegularExpression others("\\D");
    QString date = TypedDateDigits(text, false);
    if (date.isEmpty() || date == InPlainDigits(text).remove(others))
        return text;
    for (const auto& [place, separator] : Separators)
        if (date.size() > place)
            date.insert(place, QLatin1Char(separator));
    return date;
}
