#include "modules/scanner/driver/SaneOptions.h"

#include <cmath>

namespace {

double ValueOf(SANE_Word word, const SANE_Option_Descriptor& form)
{
    return form.type == SANE_TYPE_FIXED ? SANE_UNFIX(word) : word;
}

} // namespace

TSaneOptions::TOption TSaneOptions::Find(const char* name, bool isText) const
{
    for (int index = 1; const SANE_Option_Descriptor* form = sane_get_option_descriptor(fDevice, index); ++index) {
        const bool isNumber =
            (form->type == SANE_TYPE_INT || form->type == SANE_TYPE_FIXED) && form->size == sizeof(SANE_Word);
        const bool fits = isText ? form->type == SANE_TYPE_STRING && form->size > 0 : isNumber;
        if (fits && SANE_OPTION_IS_ACTIVE(form->cap) && qstrcmp(form->name, name) == 0)
            return { index, form };
    }
    return {};
}

QString TSaneOptions::Text(const char* name) const
{
    const TOption option = Find(name, true);
    if (!option.Form)
        return {};
    QByteArray text(option.Form->size, '\0');
    sane_control_option(fDevice, option.Index, SANE_ACTION_GET_VALUE, text.data(), nullptr);
    return QString::fromLatin1(text.constData());
}

QStringList TSaneOptions::Texts(const char* name) const
{
    QStringList texts;
    if (const auto* form = Find(name, true).Form; form && form->constraint_type == SANE_CONSTRAINT_STRING_LIST)
        for (const SANE_String_Const* text = form->constraint.string_list; *text; ++text)
            texts += QString::fromLatin1(*text);
    return texts;
}

void TSaneOptions::SetText(const char* name, const QString& text) const
{
    if (!Texts(name).contains(text))
        return;
    const TOption option = Find(name, true);
    QByteArray value = text.toLatin1().leftJustified(option.Form->size, '\0');
    sane_control_option(fDevice, option.Index, SANE_ACTION_SET_VALUE, value.data(), nullptr);
}

double TSaneOptions::Number(const char* name) const
{
    const TOption option = Find(name, false);
    if (!option.Form)
        return 0;
    SANE_Word word = 0;
    sane_control_option(fDevice, option.Index, SANE_ACTION_GET_VALUE, &word, nullptr);
    return ValueOf(word, *option.Form);
}

QList<double> TSaneOptions::Numbers(const char* name) const
{
    const SANE_Option_Descriptor* form = Find(name, false).Form;
    if (IsRange(name))
        return { ValueOf(form->constraint.range->min, *form), ValueOf(form->constraint.range->max, *form) };
    QList<double> numbers;
    if (form && form->constraint_type == SANE_CONSTRAINT_WORD_LIST)
        for (int i = 1; i <= form->constraint.word_list[0]; ++i)
            numbers += ValueOf(form->constraint.word_list[i], *form);
    std::sort(numbers.begin(), numbers.end());
    return numbers;
}

bool TSaneOptions::IsRange(const char* name) const
{
    const SANE_Option_Descriptor* form = Find(name, false).Form;
    return form && form->constraint_type == SANE_CONSTRAINT_RANGE;
}

bool TSaneOptions::IsInMillimetres(const char* name) const
{
    const SANE_Option_Descriptor* form = Find(name, false).Form;
    return form && form->unit == SANE_UNIT_MM;
}

void TSaneOptions::SetNumber(const char* name, double value) const
{
    const TOption option = Find(name, false);
    if (!option.Form)
        return;
    SANE_Word word = option.Form->type == SANE_TYPE_FIXED ? SANE_FIX(value) : SANE_Word(std::lround(value));
    sane_control_option(fDevice, option.Index, SANE_ACTION_SET_VALUE, &word, nullptr);
}
