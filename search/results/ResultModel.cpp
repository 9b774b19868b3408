#include "search/results/ResultModel.h"

#include "controls/files/disk/FileTypes.h"
#include "imaging/io/registry/FileFormats.h"

#include <QFile>

namespace {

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

// What files are sorted by, besides their names.
std::pair<qint64, QString> SortValueOf(const TFileEntry& entry, int column)
{
    const qint64 numbers[] = { 0, entry.Size, 0, entry.Modified, entry.Attributes, entry.Accessed, entry.Created, 0,
        0 };
    return { numbers[column], column == rcType ? entry.Type->Name : column == rcPath ? entry.Folder : QString() };
}

void SortResults(TFileEntries& files, TFileOrder order, const std::atomic<bool>& stopped)
{
    struct TFile
    {
        qint64 Number;
        QCollatorSortKey Text, Name;
        TFileEntryPointer Entry;
    };
    const QCollator collator = MakeNameCollator();
    std::vector<TFile> keys;
    keys.reserve(files.size());
    QString textBefore;
    for (TFileEntryPointer& entry : files) {
        if (stopped)
            return;
        const auto [number, text] = SortValueOf(*entry, order.Column);
        const bool sameText = !keys.empty() && text == textBefore;
        keys.push_back({ number, sameText ? QCollatorSortKey(keys.back().Text) : collator.sortKey(text),
            collator.sortKey(entry->Name), std::move(entry) });
        textBefore = text;
    }
    const auto before = [](const TFile& a, const TFile& b) {
        if (a.Number != b.Number)
            return a.Number < b.Number;
        const int byText = a.Text.compare(b.Text);
        return (byText ? byText : a.Name.compare(b.Name)) < 0;
    };
    std::stable_sort(keys.begin(), keys.end(), [&](const TFile& a, const TFile& b) {
        return order.Direction == Qt::AscendingOrder ? before(a, b) : before(b, a);
    });
    std::ranges::transform(keys, files.begin(), [](TFile& file) { return std::move(file.Entry); });
}

QString FolderOf(const QString& path)
{
    return path.first(std::max<qsizetype>(path.lastIndexOf(u'/'), 0));
}

} // namespace

TFileEntry EntryOf(const TFindData& file, const QString& folder)
{
    TFileEntry entry;
    entry.Name = file.Name;
    entry.Folder = folder;
    entry.Id = file.Id;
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
{ }

bool TResultModel::IsImage(int row) const
{
    return Entry(row).Type->IsPicture || (fImagesOnly && IEMayBeUnnamedDICOM(Entry(row).Name));
}

QHash<QString, TFileEntries> TResultModel::ListedIn(const QSet<QString>& folders) const
{
    QHash<QString, TFileEntries> listed;
    for (const QString& folder : folders)
        listed.insert(folder, {});
    for (const TFileEntryPointer& entry : Entries())
        if (const auto files = listed.find(entry->Folder); files != listed.end() && entry->ForeignName.isEmpty())
            files->push_back(entry);
    return listed;
}

void TResultModel::FollowFolders(const TFileMoves& moves, const QSet<QString>& gone)
{
    QHash<QString, QString> folders;
    for (const TFileEntryPointer& entry : Entries())
        folders.insert(entry->Folder, {});
    const QStringList before = folders.keys(), now = NewPaths(before, moves);
    for (qsizetype i = 0; i < before.size(); ++i)
        folders[before[i]] = now[i].isEmpty() ? before[i] : now[i];
    QSet<QString> sources; // of single files
    for (const TFileMove& move : moves)
        sources += FolderOf(move.From);
    TFileEntries concerned;
    QStringList paths;
    for (const TFileEntryPointer& entry : Entries())
        if (const QString& folder = folders[entry->Folder];
            folder != entry->Folder || gone.contains(folder) || sources.contains(entry->Folder)) {
            concerned.push_back(entry);
            paths += entry->Path();
        }
    paths = NewPaths(paths, moves);
    TFileChanges changes;
    for (size_t i = 0; i < concerned.size(); ++i) {
        const TFileEntry& was = *concerned[i];
        const QString path =
            paths[qsizetype(i)].isEmpty() ? folders[was.Folder] + u'/' + was.Name : paths[qsizetype(i)];
        if (path == was.Path() && !gone.contains(was.Folder))
            continue;
        TFileEntry followed = was;
        followed.Folder = FolderOf(path);
        followed.Name = path.sliced(followed.Folder.size() + 1);
        followed.IsReplaced = true;
        changes.Changed.push_back({ concerned[i], std::make_shared<TFileEntry>(std::move(followed)) });
    }
    Apply(std::move(changes));
}

TResultModel::TSorter TResultModel::Sorter() const
{
    return [order = Order()](
               TFileEntries& files, const std::atomic<bool>& stopped) { SortResults(files, order, stopped); };
}

const std::vector<TColumnDesign>& TResultModel::Columns() const
{
    static const QString date = UsualDateText();
    static const std::vector<TColumnDesign> columns = { { tr("Name"), 200, true, false, "IMG_20260715_10.jpg" },
        { tr("Size"), 80, true, false, "99,999 KB" }, { tr("Type"), 120, true, false, "JPEG image" },
        { tr("Modified"), 120, true, false, date }, { tr("Attributes"), 60, true },
        { tr("Accessed"), 180, false, false, date }, { tr("Created"), 120, false, false, date },
        { tr("DOS Name"), 80, false }, { tr("Path"), 200, true } };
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
