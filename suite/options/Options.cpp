#include "suite/options/Options.h"

#include "controls/widgets/ColorButton.h"
#include "platform/ColorText.h"
#include "platform/IniStore.h"

TOptionGroup::TOptionGroup(TOptionGroup* parent, const QString& suffix)
    : fParent(parent)
    , fSuffix(suffix)
{
    for (TOptionGroup* above = parent; above; above = above->fParent)
        above->fGroups.push_back(this);
}

void TOptionGroup::Read(TIniStore& store, QStringView section)
{
    ChangeAtOnce([&] {
        for (TOptionBase* option : fOptions) // first, since a stored choice overrules the default one
            option->TakeDefault();
        for (TOptionBase* option : fOptions) {
            option->Read(store, section);
            if (!store.HasKey(section, option->Key))
                std::ignore = option->TakeChange(); // another computer may store its own before
        }
    });
}

void TOptionGroup::Write(TIniStore& store, QStringView section) const
{
    for (TOptionBase* option : fOptions)
        if (option->TakeChange() || !store.HasKey(section, option->Key))
            option->Write(store, section);
}

void TOptionGroup::Reset()
{
    ChangeAtOnce([this] {
        for (TOptionBase* option : fOptions)
            option->Reset();
    });
}

void TOptionGroup::Watch(const QObject* context, const std::function<void()>& apply) const
{
    connect(this, &TOptionGroup::Changed, context, apply);
    apply();
}

void TOptionGroup::ChangeAtOnce(const std::function<void()>& change)
{
    const auto silence = [this](bool silent) {
        fSilent = silent;
        for (TOptionGroup* group : fGroups)
            group->fSilent = silent;
    };
    silence(true);
    change();
    silence(false);
    for (TOptionGroup* group : fGroups)
        Q_EMIT group->Changed();
    Notify();
}

void TOptionGroup::Notify()
{
    for (TOptionGroup* group = this; group && !group->fSilent; group = group->fParent)
        Q_EMIT group->Changed();
}

TOptionBase::TOptionBase(TOptionGroup* group, const QString& name, const QString& caption, const QString& hint,
    const QString& key, const char* property)
    : Name(name + group->fSuffix)
    , Caption(caption)
    , Hint(hint)
    , Key(key.isEmpty() ? Name + '_' + property : key)
    , fGroup(*group)
{
    for (; group; group = group->fParent)
        group->fOptions.push_back(this);
}

// ---- Yes or no

TCheckOption::TCheckOption(
    TOptionGroup* group, const QString& name, const QString& caption, bool initial, const TOptionExtras<bool>& extras)
    : TOption(group, name, caption, initial, extras, "Checked")
{ }

std::optional<bool> TCheckOption::Stored(TIniStore& store, QStringView section) const
{
    const bool value = store.ReadBoolean(section, Key, false);
    return value == store.ReadBoolean(section, Key, true) ? std::optional(value) : std::nullopt;
}

void TCheckOption::Write(TIniStore& store, QStringView section) const
{
    store.WriteBoolean(section, Key, fValue);
}

TRadioOption::TRadioOption(TOptionGroup* group, const QString& name, const QString& caption, bool initial,
    const char* choice, const TOptionExtras<bool>& extras)
    : TCheckOption(group, name, caption, initial, extras)
    , fChoice(choice)
{ }

bool TRadioOption::Take(const bool& value)
{
    if (!value || fValue)
        return false;
    for (TOptionBase* sibling : Siblings())
        if (auto* radio = dynamic_cast<TRadioOption*>(sibling); radio && radio->fChoice == fChoice)
            radio->fValue = radio == this;
    return true;
}

// With the others of its choice: another program may have chosen one of them meanwhile.
void TRadioOption::Write(TIniStore& store, QStringView section) const
{
    for (const TOptionBase* sibling : Siblings())
        if (const auto* radio = dynamic_cast<const TRadioOption*>(sibling); radio && radio->fChoice == fChoice)
            radio->TCheckOption::Write(store, section);
}

// ---- Numbers

TNumberOption::TNumberOption(TOptionGroup* group, const QString& name, const QString& caption, int initial,
    TOptionRange range, const TOptionExtras<int>& extras, const char* property)
    : TOption(group, name, caption, initial, extras, property)
    , Range(range)
{ }

bool TNumberOption::Take(const int& value)
{
    return TOption::Take(std::clamp(value, Range.Lowest, Range.Highest));
}

std::optional<int> TNumberOption::Stored(TIniStore& store, QStringView section) const
{
    const int value = store.ReadInteger(section, Key, std::numeric_limits<int>::min());
    return value >= Range.Lowest && value <= Range.Highest ? std::optional(value) : std::nullopt;
}

void TNumberOption::Write(TIniStore& store, QStringView section) const
{
    store.WriteInteger(section, Key, fValue);
}

TSliderOption::TSliderOption(TOptionGroup* group, const QString& name, const QString& caption, int initial,
    TOptionRange range, int unit, const TOptionExtras<int>& extras)
    : TNumberOption(group, name, caption, initial, range, extras, "Position")
    , Unit(unit)
{ }

TListOption::TListOption(TOptionGroup* group, const QString& name, const QString& caption, int initial,
    const QStringList& items, const TOptionExtras<int>& extras)
    : TNumberOption(group, name, caption, initial, { 0, int(items.size()) - 1 }, extras, "ItemIndex")
    , Items(items)
{ }

// ---- Texts and colours

TTextOption::TTextOption(TOptionGroup* group, const QString& name, const QString& caption, const QString& initial,
    const TOptionExtras<QString>& extras, const char* property)
    : TOption(group, name, caption, initial, extras, property)
{ }

std::optional<QString> TTextOption::Stored(TIniStore& store, QStringView section) const
{
    return store.HasKey(section, Key) ? std::optional(store.ReadString(section, Key)) : std::nullopt;
}

void TTextOption::Write(TIniStore& store, QStringView section) const
{
    store.WriteString(section, Key, fValue);
}

TColorOption::TColorOption(TOptionGroup* group, const QString& name, const QString& caption, int32_t initial,
    const TOptionExtras<int32_t>& extras, const char* property)
    : TOption(group, name, caption, initial, extras, property)
{ }

QColor TColorOption::Color() const
{
    return ShownColor(fValue);
}

std::optional<int32_t> TColorOption::Stored(TIniStore& store, QStringView section) const
{
    return IETextToColor(store.ReadString(section, Key));
}

void TColorOption::Write(TIniStore& store, QStringView section) const
{
    store.WriteColor(section, Key, fValue);
}
