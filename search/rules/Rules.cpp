#include "search/rules/Rules.h"

#include "suite/metadata/Fields.h"
#include "suite/metadata/ImageRecord.h"

#include <QFile>
#include <QScopeGuard>

#include <cmath>
#include <fcntl.h>
#include <unistd.h>

namespace {

std::optional<double> NumberOf(const QString& text)
{
    bool isNumber = false;
    const double number = text.toDouble(&isNumber);
    return isNumber && std::isfinite(number) ? std::optional(number) : std::nullopt;
}

QString WithLowerAToZ(QString text)
{
    for (QChar& letter : text)
        if (letter >= u'A' && letter <= u'Z')
            letter = letter.toLower();
    return text;
}

bool Compares(const TRule& rule, const TField& field, const TIOParams& params)
{
    const std::optional<double> number = field.Number ? field.Number(params) : NumberOf(RuleText(field, params));
    const std::optional<double> bound = NumberOf(rule.Value);
    return number && bound && (rule.Operator == roAtLeast ? *number >= *bound : *number <= *bound);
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
    const TField& field = *RuleFields()[size_t(Field)];
    if (Operator == roAtLeast || Operator == roAtMost)
        return Compares(*this, field, params);
    const QString text = RuleText(field, params);
    switch (Operator) {
    case roContains:
        return text.contains(Value, Qt::CaseInsensitive);
    case roNotContaining:
        return !text.contains(Value, Qt::CaseInsensitive);
    case roIs:
        return text == Value;
    case roStartsWith:
        return text.startsWith(Value, Qt::CaseInsensitive);
    case roEndsWith:
        return WithLowerAToZ(text).endsWith(WithLowerAToZ(Value));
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
