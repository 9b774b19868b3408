#include "search/results/ResultModel.h"

#include "controls/files/disk/FileTypes.h"

#include <QFile>

#include <numeric>

namespace {

constexpr TFileOrder OrderOfFinding { TFileColumn(-1) };
constexpr int WaitForShortList = 15; // milliseconds
constexpr size_t RowsCopiedAtOnce = 20'000;

constexpr std::pair<TFileAttribute, char> AttributeLetters[] = { { faReadonly, 'R' }, { faHidden, 'H' },
    { faSystem, 'S' }, { faArchive, 'A' }, { faSparseFile, 'P' }, { faReparsePoint, 'L' } };

QString AttributesText(quint32 attributes)
{
    QString text;
    for (const auto& [attribute, letter] : AttributeLetters)
        if (attributes & attribute)
            text += QLatin1Char(letter);
    return text;
}

// What a row is sorted by, copied so that the list may change meanwhile.
struct TSortValues
{
    qint64 Number = 0;
    QString Text;
    QString Name;
};

TSortValues SortValuesOf(const TFileEntry& entry, int column)
{
    const qint64 numbers[] = { 0, entry.Size, 0, entry.Modified, entry.Attributes, entry.Accessed, entry.Created, 0,
        0 };
    return { numbers[column],
        column == rcType       ? entry.Type->Name
            : column == rcPath ? entry.Folder
                               : QString(),
        entry.Name };
}

std::vector<int> SortedRows(const std::vector<TSortValues>& values, Qt::SortOrder direction, const TWorker& worker)
{
    const QCollator collator = MakeNameCollator();
    std::vector<std::pair<QCollatorSortKey, QCollatorSortKey>> keys;
    for (size_t row = 0; row < values.size(); ++row) {
        if (worker.Stopped())
            return {};
        const bool sameText = row > 0 && values[row].Text == values[row - 1].Text;
        keys.emplace_back(sameText ? QCollatorSortKey(keys.back().first) : collator.sortKey(values[row].Text),
            collator.sortKey(values[row].Name));
    }
    const auto before = [&](size_t a, size_t b) {
        if (values[a].Number != values[b].Number)
            return values[a].Number < values[b].Number;
        const int byText = keys[a].first.compare(keys[b].first);
        return (byText ? byText : keys[a].second.compare(keys[b].second)) < 0;
    };
    std::vector<int> rows(values.size());
    std::iota(rows.begin(), rows.end(), 0);
    std::stable_sort(rows.begin(), rows.end(), [&](int a, int b) {
        return direction == Qt::AscendingOrder ? before(size_t(a), size_t(b)) : before(size_t(b), size_t(a));
    });
    return rows;
}

} // namespace

TFileEntry EntryOf(const TFindData& file, const QString& folder)
{
    TFileEntry entry;
    entry.Name = file.Name;
    entry.Folder = folder;
    entry.Size = file.Size;
    entry.Modified = file.Modified;
    entry.Created = file.Created;
    entry.Accessed = file.Accessed;
    entry.Attributes = file.Attributes;
    entry.IsHidden = file.Attributes & faHidden;
    entry.Type = &FileTypeOf(file.Name, false);
    if (file.Name.contains(QChar::ReplacementCharacter) && QFile::encodeName(entry.Path()) != file.NativePath) {
        entry.ForeignName = file.NativePath.mid(file.NativePath.lastIndexOf('/') + 1);
        entry.IsBroken = true;
    }
    return entry;
}

TResultModel::TResultModel(QObject* parent)
    : TFileListModel(parent)
{
    SetOrder(OrderOfFinding);
}

void TResultModel::Clear()
{
    fSorting.Abandon();
    fFreeing.Start([entries = std::make_shared<TFileEntries>(TakeAll())](TWorker&) { entries->clear(); });
}

QHash<QString, std::vector<TResultModel::TListed>> TResultModel::ListedIn(const QSet<QString>& folders) const
{
    QHash<QString, std::vector<TListed>> listed;
    for (const QString& folder : folders)
        listed.insert(folder, {});
    for (int row = 0; row < Count(); ++row) {
        const TFileEntry& entry = Entry(row);
        if (const auto files = listed.find(entry.Folder); files != listed.end() && entry.ForeignName.isEmpty())
            files->push_back({ entry.Name, entry.Size, entry.Modified, entry.Attributes });
    }
    return listed;
}

void TResultModel::Apply(TResultsByFolder changes)
{
    if (changes.isEmpty())
        return;
    std::vector<bool> leaving(size_t(Count()), false);
    for (int row = 0; row < Count(); ++row) {
        const auto files = changes.find(Entry(row).Folder);
        if (files == changes.end() || !files->contains(Entry(row).Name))
            continue;
        if (std::optional<TFileEntry> now = files->take(Entry(row).Name))
            Replace(row, std::move(*now));
        else
            leaving[size_t(row)] = true;
    }
    Remove(leaving);
    TFileEntries added;
    for (auto& files : changes)
        for (std::optional<TFileEntry>& file : files)
            if (file)
                added.push_back(std::make_unique<TFileEntry>(std::move(*file)));
    Append(std::move(added));
    Sort();
}

// Whatever moves or removes rows sorts anew; rows that were added meanwhile stay at the end.
void TResultModel::Sort()
{
    const TFileOrder order = Order();
    if (order.Column == OrderOfFinding.Column)
        return;
    const size_t count = size_t(Count());
    const auto values = std::make_shared<std::vector<TSortValues>>();
    values->reserve(count);
    const auto copySome = [this, values, order, count] {
        for (const size_t end = std::min(count, values->size() + RowsCopiedAtOnce); values->size() < end;)
            values->push_back(SortValuesOf(Entry(int(values->size())), order.Column));
    };
    copySome();
    fSorting.Start(
        [=](TWorker& worker) {
            while (values->size() < count)
                if (!worker.Ask(copySome))
                    return std::vector<int>();
            return SortedRows(std::exchange(*values, {}), order.Direction, worker);
        },
        [this](std::vector<int> rows) {
            while (int(rows.size()) < Count())
                rows.push_back(int(rows.size()));
            Q_EMIT AboutToSort();
            Rearrange(rows);
            Q_EMIT Sorted();
        });
    if (count <= RowsCopiedAtOnce)
        fSorting.Finish(WaitForShortList);
}

const std::vector<TColumnDesign>& TResultModel::Columns() const
{
    static const std::vector<TColumnDesign> columns = { { tr("Name"), 200, true }, { tr("Size"), 80, true },
        { tr("Type"), 120, true }, { tr("Modified"), 120, true }, { tr("Attributes"), 60, true },
        { tr("Accessed"), 180, false }, { tr("Created"), 120, false }, { tr("DOS Name"), 80, false },
        { tr("Path"), 200, true } };
    return columns;
}

QString TResultModel::Text(int row, int column) const
{
    const TFileEntry& entry = Entry(row);
    switch (column) {
    case rcAttributes:
        return AttributesText(entry.Attributes);
    case rcAccessed:
        return DateText(entry.Accessed);
    case rcCreated:
        return DateText(entry.Created);
    case rcDosName: // a file has only one name here
        return entry.Name;
    case rcPath:
        return entry.Folder.isEmpty() ? QStringLiteral("/") : entry.Folder;
    default:
        return TFileListModel::Text(row, column);
    }
}
