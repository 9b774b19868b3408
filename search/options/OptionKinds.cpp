#include "search/options/OptionKinds.h"

#include "platform/IniStore.h"

#include <QRegularExpression>
#include <QtEndian>

#include <cmath>

namespace {

constexpr const char* CheckBoxStateText[] = { "cbUnchecked", "cbGrayed", "cbChecked" }; // by Qt::CheckState

// IEEE 754 extended precision: 64 bits of mantissa with the leading one, then 15 of exponent and the sign.
constexpr int ExtendedSize = 10, ExtendedBias = 16383, ExtendedSign = 0x8000;
constexpr TDateTime LastDay = 2'958'465; // of the year 9999

QByteArray ExtendedOf(double value)
{
    QByteArray bytes(ExtendedSize, 0);
    if (value == 0)
        return bytes;
    int exponent = 0;
    const double mantissa = std::frexp(std::abs(value), &exponent);
    qToLittleEndian(quint64(std::ldexp(mantissa, 64)), bytes.data());
    qToLittleEndian(quint16((exponent - 1 + ExtendedBias) | (value < 0 ? ExtendedSign : 0)), bytes.data() + 8);
    return bytes;
}

double ValueOfExtended(const QByteArray& bytes)
{
    const int top = qFromLittleEndian<quint16>(bytes.data() + 8);
    const double value =
        std::ldexp(double(qFromLittleEndian<quint64>(bytes.data())), (top & ~ExtendedSign) - ExtendedBias - 63);
    return top & ExtendedSign ? -value : value;
}

// Without a zone, so that every time exists on every day.
QDateTime Now(TDateTimeOption::TPart part)
{
    const int seconds = part == TDateTimeOption::Time ? QTime(0, 0).secsTo(QTime::currentTime()) : 0;
    return { QDate::currentDate(), QTime(0, 0).addSecs(seconds), Qt::UTC };
}

} // namespace

std::optional<int> TBoundedOption::Stored(TIniStore& store, QStringView section) const
{
    return store.ReadInteger(section, Key, Default);
}

TStateOption::TStateOption(TOptionGroup* group, const QString& name, const QString& caption, Qt::CheckState initial)
    : TOption(group, name, caption, initial, {}, "State")
{ }

std::optional<Qt::CheckState> TStateOption::Stored(TIniStore& store, QStringView section) const
{
    const QString text = store.ReadString(section, Key, CheckBoxStateText[Default]);
    for (const Qt::CheckState state : { Qt::Unchecked, Qt::Checked })
        if (text == CheckBoxStateText[state])
            return state;
    return Qt::PartiallyChecked;
}

void TStateOption::Write(TIniStore& store, QStringView section) const
{
    store.WriteString(section, Key, CheckBoxStateText[fValue]);
}

TDateTimeOption::TDateTimeOption(TOptionGroup* group, const QString& name, TPart part)
    : TOption(group, name, {}, Now(part), {}, part == Date ? "Date" : "Time")
    , Part(part)
{ }

void TDateTimeOption::Reset()
{
    *this = Now(Part);
}

std::optional<QDateTime> TDateTimeOption::Stored(TIniStore& store, QStringView section) const
{
    const QString text = store.ReadString(section, Key);
    fUnreadable = text.contains(QRegularExpression("[^0-9A-Fa-f]"));
    if (fUnreadable || text.size() < 2 * ExtendedSize)
        return std::nullopt;
    const TDateTime value = ValueOfExtended(QByteArray::fromHex(text.toLatin1()));
    if (!(value >= 0 && value <= LastDay))
        return std::nullopt;
    return QDateTime(QDate(1899, 12, 30), QTime(0, 0), Qt::UTC).addSecs(std::llround(value * 86'400));
}

void TDateTimeOption::Write(TIniStore& store, QStringView section) const
{
    store.WriteString(section, Key, ExtendedOf(EncodeDateTime(fValue.date(), fValue.time())).toHex().toUpper());
}

TLinesOption::TLinesOption(TOptionGroup* group, const QString& name, const char* property)
    : TOption(group, name, {}, {}, {}, property)
{ }

std::optional<QStringList> TLinesOption::Stored(TIniStore& store, QStringView section) const
{
    return store.ReadList(section, Key);
}

void TLinesOption::Write(TIniStore& store, QStringView section) const
{
    store.WriteList(section, Key, fValue);
}
