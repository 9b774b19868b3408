// The parameters of a description as texts, one by one and in one line.
#include "imaging/bitmap/Exception.h"
#include "imaging/bitmap/Rounding.h"
#include "imaging/processing/effects/EffectKind.h"
#include "platform/ColorText.h"

#include <QLocale>

#include <cmath>

namespace {

QString WithoutControls(QString text)
{
    text.removeIf([](QChar c) { return c.unicode() < 32 || c.unicode() == 127; });
    return text;
}

QString PlainKey(const QString& prop)
{
    QString key = WithoutControls(prop).toUpper();
    if (key.startsWith("IPP_"))
        key.remove(0, 4);
    if (const QString filter = "USERFILTER_VALUES"; key.startsWith(filter)) {
        const auto digit = [&](int i) { return QString::number(key.mid(filter.size() + i, 1).toInt()); };
        return filter + digit(0) + digit(1);
    }
    return key == "EQUALIZATION_EQUALIZEBUTTON" ? "EQUALIZATION_AUTOEQUALIZE"
        : key == "SMOOTH_RADIUS"                ? "SMOOTH_STRENGTH"
                                                : key;
}

struct TWriteText
{
    QString operator()(const auto* number) const { return QString::number(int(*number)); }
    QString operator()(const bool* flag) const { return *flag ? "true" : "false"; }
    QString operator()(const double* real) const { return QString::number(*real, 'f', QLocale::FloatingPointShortest); }
    QString operator()(const TRGB* c) const { return QStringLiteral("%1, %2, %3").arg(c->r).arg(c->g).arg(c->b); }
    QString operator()(TIEColorPlace color) const { return IEColorToText(*color); }
    QString operator()(const QByteArray* text) const { return QString::fromLatin1(*text); }
};

// None unless all of them are numbers.
QList<int> NumbersIn(const QString& text)
{
    QList<int> numbers;
    for (const QString& part : text.split(',')) {
        bool valid = false;
        numbers += part.toInt(&valid);
        if (!valid)
            return {};
    }
    return numbers;
}

struct TReadText
{
    QString Text;
    double Fallback;

    template <typename T> void operator()(T* number) const
    {
        bool valid = false;
        const int value = Text.toInt(&valid);
        if constexpr (std::is_enum_v<T>)
            valid = valid && unsigned(value) <= IELastOrdinal(T());
        else if constexpr (sizeof(T) == 1)
            valid = valid && value == IELimit255(value);
        *number = T(valid ? value : int(Fallback));
    }

    void operator()(bool* flag) const
    {
        const QString word = Text.toUpper();
        *flag = word == "1" || word == "TRUE" || word == "T"
            || (Fallback != 0 && word != "0" && word != "FALSE" && word != "F");
    }

    void operator()(double* real) const
    {
        bool valid = false;
        const double value = QString(Text).replace(',', '.').toDouble(&valid);
        *real = valid && std::isfinite(value) ? value : Fallback;
    }

    void operator()(TRGB* color) const
    {
        const QList<int> rgb = NumbersIn(Text);
        *color = rgb.size() < 3 ? TRGB() : TRGB { IELimit255(rgb[2]), IELimit255(rgb[1]), IELimit255(rgb[0]) };
    }

    void operator()(TIEColorPlace place) const
    {
        const std::optional<TColor> color = IETextToColor(Text);
        if (!color)
            throw EIEException("'" + Text.toStdString() + "' is not a valid color");
        *place = *color;
    }

    void operator()(QByteArray* text) const { *text = Text.toLatin1(); }
};

QStringList KeysOfLine(const TIEImageEffect& effect, const TIEEffectFields& fields)
{
    const TIEEffectKind& kind = IEKindOf(effect.Operation);
    if (kind.LineKeys)
        return QString(kind.LineKeys).split(' ', Qt::SkipEmptyParts);
    QStringList keys;
    for (const TIEEffectField& field : fields)
        if (field.Effect == effect.Operation && *field.Key)
            keys += field.Key;
    return keys;
}

// "1,2,1,2,4,2,1,2,1/16"
QString FilterText(const TGraphFilter& filter)
{
    QStringList values;
    for (const auto& row : filter.Values)
        for (const int32_t value : row)
            values += QString::number(value);
    return values.join(',') + '/' + QString::number(filter.Divisor);
}

void ReadFilter(const QString& values, const QString& divisor, TGraphFilter& filter)
{
    const QList<int> numbers = NumbersIn(values);
    if (numbers.size() != 9)
        return;
    for (size_t i = 0; i < 9; ++i)
        filter.Values[i / 3][i % 3] = numbers[qsizetype(i)];
    filter.Divisor = divisor.toInt();
}

} // namespace

TIEEffectField TIEImageEffect::FieldNamed(const QString& prop) const
{
    const QString key = PlainKey(prop);
    for (const TIEEffectField& field : Fields())
        if (*field.Key && key.compare(QLatin1StringView(field.Key), Qt::CaseInsensitive) == 0)
            return field;
    throw EIEException("Invalid Property");
}

QString TIEImageEffect::GetProperty(const QString& prop) const
{
    const TIEEffectField field = FieldNamed(prop);
    const auto* color = std::get_if<TIEColorPlace>(&field.Place);
    if (color && color->Color == &Transparency_SourceColor)
        return QString::number(Transparency_SourceColor);
    return std::visit(TWriteText(), field.Place);
}

void TIEImageEffect::SetProperty(const QString& prop, const QString& value)
{
    const TIEEffectField field = FieldNamed(prop);
    std::visit(TReadText { WithoutControls(value), field.Fallback }, field.Place);
    if (field.Effect == peFFT && std::holds_alternative<int*>(field.Place))
        FFT_Selection.clear();
}

bool TIEImageEffect::MatchesProperty(const QString& prop, const QString& value) const
{
    try {
        return GetProperty(prop).compare(value, Qt::CaseInsensitive) == 0;
    } catch (const EIEException&) {
        return false;
    }
}

QString TIEImageEffect::AsString() const
{
    QStringList parts = { IEPreviewEffectToStr(Operation, true), Enabled ? "1" : "0" };
    for (const QString& key : KeysOfLine(*this, Fields()))
        parts += GetProperty(key);
    parts.resize(parts.size() - IEKindOf(Operation).UnusedKeys(*this));
    if (Operation == peUserFilt)
        parts += FilterText(UserFilter_Values);
    return parts.join('/');
}

void TIEImageEffect::SetAsString(const QString& text)
{
    const QStringList parts = text.split('/');
    fValidEffect = IEStrToPreviewEffect(parts[0], Operation) && parts.size() >= 2;
    qsizetype next = 1;
    for (const QString& key : QStringList("Enabled") + KeysOfLine(*this, Fields()))
        SetProperty(key, parts.value(next++));
    if (Operation == peUserFilt)
        ReadFilter(parts.value(2), parts.value(3), UserFilter_Values);
}
