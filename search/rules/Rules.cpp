#include "search/rules/Rules.h"

#include "platform/PlainDigits.h"
#include "suite/metadata/Fields.h"
#include "suite/metadata/ImageRecord.h"

#include <QFile>
#include <QScopeGuard>

#include <cmath>
#include <fcntl.h>
#include <unistd.h>

namespace {

// Also of "2,8" and "1/100"
std::optional<double> NumberOf(const QString& text)
{
    const QStringList parts = InPlainDigits(text).replace(',', '.').split('/');
    bool isNumber = false;
    const double number = parts[0].toDouble(&isNumber) / (parts.size() > 1 ? parts[1].toDouble() : 1);
    return isNumber && std::isfinite(number) ? std::optional(number) : std::nullopt;
}

// What people and makers write, also when it looks like a number.
bool HoldsWords(const TField& field)
{
    static const QStringList labels { "Image Description", "Make", "Model", "Software", "Copyright", "User Comment",
        "Artist", "XP Title", "XP Comment", "XP Author", "XP Keywords", "XP Subject", "XMP Info", "Other Info" };
    return field.DataSet || labels.contains(field.Label);
}

// "4" is "4.0", "50" is "50.0 mm", and "1/60" what is shown so. But the keyword "007" isn't "7", nor the title "1.10"
// "1.1".
bool IsSameNumber(const TField& field, const QString& text, const QString& typed)
{
    if (HoldsWords(field))
        return false;
    const auto numberOf = [&](const QString& all) { return NumberOf(field.Number ? all.section(u' ', 0, 0) : all); };
    const std::optional<double> number = numberOf(text);
    return number && number == numberOf(typed);
}

// In Turkish "i" and "ı" have capitals of their own, which Qt doesn't pair with them.
QString WithPlainI(QString text)
{
    return text.replace(u'İ', u'i').replace(u'ı', u'i');
}

QString WithLowerAToZ(QString text)
{
    for (QChar& letter : text)
        if (letter >= u'A' && letter <= u'Z')
            letter = letter.toLower();
    return text;
}

QString DigitsOf(QString text)
{
    return text.removeIf([](QChar letter) { return letter < u'0' || letter > u'9'; });
}

bool Compares(TRuleOperator test, const auto& value, const auto& bound)
{
    return test == roAtLeast ? value >= bound : value <= bound;
}

// No text spells a path that isn't UTF-8: such a file is read by the name that the system gives its handle.
TImageRecord RecordOf(const QByteArray& nativePath)
{
    if (const QString path = QFile::decodeName(nativePath); QFile::encodeName(path) == nativePath)
        return TImageRecord(path);
    const int handle = open(nativePath.constData(), O_PATH | O_CLOEXEC);
    if (handle < 0)
        return TImageRecord(QString());
    const auto closing = qScopeGuard([handle] { close(handle); });
    return TImageRecord("/proc/self/fd/" + QString::number(handle));
}

} // namespace

const QStringList& RuleFieldLabels()
{
    static const QStringList labels = [] {
        QStringList all;
        for (const TField* field : RuleFields())
            all += field->Label;
        return all;
    }();
    return labels;
}

QStringList RuleOperatorTexts()
{
    return { QObject::tr("Contains"), QObject::tr("not Containing"), QObject::tr("is"), QObject::tr("Starts with"),
        QObject::tr("Ends with"), ">=", "<=" };
}

bool TRule::HoldsFor(const TIOParams& params) const
{
    if (Operator == roNotContaining)
        return !TRule { Field, roContains, Value }.HoldsFor(params);
    const TField& field = *RuleFields()[size_t(Field)];
    if (Operator >= roAtLeast && field.Number) {
        const std::optional<double> number = field.Number(params), bound = NumberOf(Value);
        return number && bound && Compares(Operator, *number, *bound);
    }
    return std::ranges::any_of(RuleTexts(field, params), [&](const QString& text) {
        return field.IsDate ? HoldsForDate(text)
                            : HoldsForText(text) || (Operator == roIs && IsSameNumber(field, text, Value));
    });
}

bool TRule::HoldsForText(const QString& text) const
{
    switch (Operator) {
    case roContains:
        return WithPlainI(text).contains(WithPlainI(Value), Qt::CaseInsensitive);
    case roIs:
        return text == Value;
    case roStartsWith:
        return WithPlainI(text).startsWith(WithPlainI(Value), Qt::CaseInsensitive);
    case roEndsWith:
        return WithLowerAToZ(text).endsWith(WithLowerAToZ(Value));
    case roAtLeast:
    case roAtMost: {
        const std::optional<double> number = NumberOf(text), bound = NumberOf(Value);
        return number && bound && Compares(Operator, *number, *bound);
    }
    default:
        return false;
    }
}

bool TRule::HoldsForDate(const QString& text) const
{
    const QString date = DigitsOf(text), digits = DigitsOf(Value);
    if (date.isEmpty() || digits.isEmpty())
        return false;
    const auto isAt = [&](int place) { return QStringView(date).mid(place).startsWith(digits); };
    switch (Operator) {
    case roContains: { // 2007 is neither in July 2020 nor at 20:07
        constexpr int Year = 0, Month = 4, Hour = 8;
        return digits.size() < 4 ? date.contains(digits) : isAt(Month) || isAt(Value.startsWith(u':') ? Hour : Year);
    }
    case roIs:
    case roStartsWith:
        return isAt(0);
    case roEndsWith:
        return date.endsWith(digits);
    case roAtLeast:
    case roAtMost:
        return Compares(Operator, date.left(digits.size()), digits);
    default:
        return false;
    }
}

bool TRules::HoldFor(const QByteArray& nativePath) const
{
    const TImageRecord record = RecordOf(nativePath);
    return size_t(std::ranges::count_if(Rows, [&](const TRule& rule) { return rule.HoldsFor(record.Params()); }))
        >= Needed;
}
