#include "search/options/Options.h"

#include "platform/IniStore.h"
#include "search/rules/Rules.h"
#include "suite/settings/UnicodeSettings.h"

namespace {

constexpr struct
{
    TFileAttribute Attribute;
    const char *Name, *Caption;
} Attributes[] = { { faReadonly, "Readonly_attribute", "Readonly" }, { faHidden, "Hidden_attribute", "Hidden" },
    { faReparsePoint, "ReparsePoint_attribute", "Link" } };

TOptionExtras<bool> VisibilityOf(const TOptionBase& control)
{
    return { .Key = control.Name + "_Visible" };
}

} // namespace

TDateSizeOptions::TAttributeBox::TAttributeBox(
    TOptionGroup* group, TFileAttribute attribute, const QString& name, const QString& caption)
    : Attribute(attribute)
    , State(group, name, caption, attribute == faHidden ? Qt::Unchecked : Qt::PartiallyChecked)
{ }

TDateSizeOptions::TDateSizeOptions(TOptionGroup* parent)
    : TOptionGroup(parent)
{
    for (const auto& [attribute, name, caption] : ::Attributes)
        Attributes.emplace_back(this, attribute, name, caption);
}

TRuleOptions::TRow::TRow(TOptionGroup* group, int number)
    : Field(group, QStringLiteral("MetadataRuleBox%1").arg(number), {}, -1, { -1, int(RuleFieldLabels().size()) - 1 },
        {}, "ItemIndex")
    , FieldVisible(group, Field.Name, {}, false, VisibilityOf(Field))
    , Operator(
          group, QStringLiteral("MetadataRuleOperatorBox%1").arg(number), {}, -1, { -1, roAtMost }, {}, "ItemIndex")
    , OperatorVisible(group, Operator.Name, {}, false, VisibilityOf(Operator))
    , Value(group, QStringLiteral("MetadataRuleValue%1").arg(number), {})
    , ValueVisible(group, Value.Name, {}, false, VisibilityOf(Value))
{ }

TRuleOptions::TRuleOptions(TOptionGroup* parent)
    : TOptionGroup(parent)
{
    for (int number = 1; number <= MostRows; ++number)
        Rows.emplace_back(this, number);
}

int TRuleOptions::PresentRows() const
{
    return int(
        std::find_if(Rows.begin(), Rows.end(), [](const TRow& row) { return !row.FieldVisible; }) - Rows.begin());
}

void TRuleOptions::AddRule()
{
    const size_t count = size_t(PresentRows());
    if (count == MostRows || (count > 0 && Rows[count - 1].Field < 0))
        return;
    if (Rows[count].Operator < 0)
        Rows[count].Operator = roContains;
    ShowRows(int(count) + 1);
}

void TRuleOptions::RemoveRule()
{
    ShowRows(PresentRows() - 1);
}

void TRuleOptions::ShowRows(int count)
{
    for (int number = 0; TRow & row : Rows) {
        for (TCheckOption* visible : { &row.FieldVisible, &row.OperatorVisible, &row.ValueVisible })
            *visible = number < count;
        ++number;
    }
    HelpVisible = count >= 1;
    MatchVisible = count >= 2;
}

void TSearchOptions::ReadFromAppStorage(TIniStore& store)
{
    Read(store, OptionsSection);
    const std::array pickers = { &DateSize.FromDate, &DateSize.FromTime, &DateSize.ToDate, &DateSize.ToTime };
    if (std::ranges::any_of(pickers, &TDateTimeOption::WasUnreadable))
        std::ranges::for_each(pickers, &TDateTimeOption::Reset);
    if (Font.FontSize.Value().toInt() <= 0)
        Font.FontSize.Reset();
}

void TSearchOptions::WriteToAppStorage(TIniStore& store) const
{
    Write(store, OptionsSection);
}

TIniStore& SearchIni()
{
    return UnicodeSettings("Search.ini");
}

TSearchOptions& Options()
{
    static TSearchOptions options;
    [[maybe_unused]] static const bool read = (options.ReadFromAppStorage(SearchIni()), true);
    return options;
}
