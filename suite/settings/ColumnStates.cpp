#include "suite/settings/ColumnStates.h"

#include "controls/files/list/FileList.h"
#include "platform/IniStore.h"
#include "suite/settings/SizeTexts.h"

namespace {

constexpr int MaxWidth = 10000;

bool ReadState(const QString& value, TColumnState& state)
{
    const QStringList fields = StripQuotes(value.trimmed()).split(QLatin1Char(','));
    int numbers[4];
    if (fields.size() != 4)
        return false;
    for (int i = 0; i < 4; ++i) {
        bool valid = false;
        numbers[i] = fields[i].toInt(&valid);
        if (!valid)
            return false;
    }
    state = { numbers[0] != 0, numbers[1], numbers[2], numbers[3] };
    return state.Width >= 0 && state.Width <= MaxWidth;
}

} // namespace

QString ColumnStateText(const TColumnState& column)
{
    return QStringLiteral("%1,%2,%3,%4")
        .arg(int(column.Visible))
        .arg(column.Index)
        .arg(column.Position)
        .arg(column.Width);
}

void SaveColumnStates(const TFileList& list, TIniStore& store, const QString& section)
{
    store.EraseSection(section);
    int key = 0;
    for (const TColumnState& column : list.ColumnStates())
        store.WriteString(section, QString::number(key++), ColumnStateText(column));
}

void LoadColumnStates(TFileList& list, TIniStore& store, const QString& section)
{
    std::vector<TColumnState> states;
    for (int key = 0; store.HasKey(section, QString::number(key)); ++key)
        if (!ReadState(store.ReadString(section, QString::number(key)), states.emplace_back()))
            return;
    list.SetColumnStates(states);
}
