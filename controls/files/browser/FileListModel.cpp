#include "controls/files/browser/FileListModel.h"

#include "controls/files/disk/FileTypes.h"
#include "controls/files/disk/FolderWatch.h"
#include "controls/files/disk/Volumes.h"
#include "controls/files/transfer/FileOperations.h"

#include <QLocale>
#include <QMimeData>
#include <QUrl>

#include <numeric>

namespace {

constexpr int WaitForSmallFolder = 25; // milliseconds in which most folders are read; spares a flash of emptiness
constexpr int SortAgainAfter = 500; // milliseconds, while facts about pictures arrive

const std::vector<TColumnDesign>& FolderColumns()
{
    const auto tr = [](const char* text) { return TFileListModel::tr(text); };
    static const std::vector<TColumnDesign> columns = { { tr("Name"), 170, true }, { tr("Size"), 76, true },
        { tr("Type"), 110, true }, { tr("Date Modified"), 150, true }, { tr("Date Created"), 150, false },
        { tr("Dimensions"), 100, false, true }, { tr("Date Taken"), 150, false, true },
        { tr("Camera"), 130, false, true } };
    return columns;
}

QString KilobytesText(qint64 size)
{
    return QLocale(QLocale::English).toString((size + 1023) / 1024) + QLatin1String(" KB");
}

QString FactText(const TPictureFacts& facts, int column)
{
    switch (column) {
    case fcDimensions:
        return facts.Size.isEmpty() ? QString()
                                    : QStringLiteral("%1 x %2").arg(facts.Size.width()).arg(facts.Size.height());
    case fcDateTaken:
        return QLocale().toString(facts.Taken, QLocale::ShortFormat);
    default:
        return facts.Camera;
    }
}

bool SameFile(const TFileEntry& a, const TFileEntry& b)
{
    return a.Modified == b.Modified && a.Size == b.Size && a.IsBroken == b.IsBroken;
}

} // namespace

TFileListModel::TFileListModel(QObject* parent)
    : QAbstractTableModel(parent)
    , fWatch(std::make_unique<TFolderWatch>())
{
    fReader.OnBatch = [this](TFolderBatch&& batch) { ApplyBatch(std::move(batch)); };
    connect(fWatch.get(), &TFolderWatch::Changed, this, &TFileListModel::RereadAndRefresh);
    connect(fWatch.get(), &TFolderWatch::Gone, this, [this] {
        QString folder = Folder();
        fReader.Stop();
        Remove(std::vector<bool>(fEntries.size(), true));
        fState = fsMissing;
        Q_EMIT FolderGone(folder);
        Q_EMIT EnumFinished(0);
    });
    fFactsArrived.setSingleShot(true);
    fFactsArrived.setInterval(SortAgainAfter);
    connect(&fFactsArrived, &QTimer::timeout, this, &TFileListModel::Sort);
}

TFileListModel::~TFileListModel() = default;

void TFileListModel::SetFolder(const QString& folder, const QString& first)
{
    fRequest.Folder = folder;
    fRequest.Paths.clear();
    Start(first);
}

void TFileListModel::SetFiles(const QStringList& paths)
{
    fRequest.Folder.clear();
    fRequest.Paths = paths;
    Start({});
}

void TFileListModel::Start(const QString& first)
{
    fReader.Stop();
    beginResetModel();
    fEntries.clear();
    fRows.clear();
    fRequest.Expanded.clear();
    fFilesSize = 0;
    fRereading = fReadAgain = fFirstListed = false;
    fState = fsReading;
    endResetModel();

    // Watched first, so that nothing that happens while reading is missed.
    fWatch->Watch(fRequest.Folder);
    if (fRequest.Folder.isEmpty() && fRequest.Paths.isEmpty()) {
        fState = fsReady;
        Q_EMIT EnumFinished(0);
        return;
    }
    fRequest.InBatches = true;
    fReadOrder = fRequest.Order;
    fReader.Start(fRequest);
    if (!fReader.Finish(WaitForSmallFolder) && !first.isEmpty()) {
        Adopt(first);
        fFirstListed = true;
    }
}

void TFileListModel::Adopt(const QString& path)
{
    if (RowOf(path) >= 0)
        return;
    TFolderRequest request = fRequest;
    request.Paths = { path };
    TFolderReader reader;
    reader.OnBatch = [this](TFolderBatch&& batch) { Add(std::move(batch.Entries)); };
    reader.Start(request);
    reader.Finish(1000);
}

bool TFileListModel::FinishReading(int milliseconds)
{
    return fReader.Finish(milliseconds);
}

void TFileListModel::RereadAndRefresh()
{
    if (fReader.Reading()) {
        fReadAgain = true;
        return;
    }
    if (fRequest.Folder.isEmpty() && fRequest.Paths.isEmpty())
        return;
    if (fState != fsReady) // the folder may be back
        fWatch->Watch(fRequest.Folder);
    fRereading = true;
    fRequest.InBatches = false;
    fReadOrder = fRequest.Order;
    fReader.Start(fRequest);
}

void TFileListModel::SetFilter(const QString& patterns)
{
    fRequest.Filter = TFileFilter(patterns);
    fReader.Stop();
    RereadAndRefresh();
    fReader.Finish(WaitForSmallFolder);
}

void TFileListModel::SetFileObjects(bool folders, bool nonFolders, bool hidden)
{
    if (fRequest.Folders == folders && fRequest.NonFolders == nonFolders && fRequest.Hidden == hidden)
        return;
    fRequest.Folders = folders;
    fRequest.NonFolders = nonFolders;
    fRequest.Hidden = hidden;
    fReader.Stop();
    RereadAndRefresh();
    fReader.Finish(WaitForSmallFolder);
}

void TFileListModel::SetExpanded(int row, bool expanded)
{
    if (!expanded) {
        Collapse(Path(row));
        return;
    }
    fRequest.Expanded += Path(row);
    if (VolumeAnswers(Path(row)))
        fWatch->WatchAlso(Path(row));
    RereadAndRefresh();
    fReader.Finish(WaitForSmallFolder);
}

void TFileListModel::CollapseAll()
{
    for (const QString& folder : ExpandedFolders())
        Collapse(folder);
}

void TFileListModel::Collapse(const QString& folder)
{
    const auto isWithin = [&](const QString& path) { return (path + '/').startsWith(folder + '/'); };
    if (fRequest.Expanded.removeIf(isWithin) == 0)
        return;
    std::vector<bool> leaving;
    for (const auto& entry : fEntries)
        leaving.push_back(entry->Parent && isWithin(entry->Folder));
    Remove(leaving);
    if (fRereading) { // with what was open
        fReader.Stop();
        RereadAndRefresh();
    }
}

int TFileListModel::ChildCount(const QString& folder) const
{
    if (fRequest.Expanded.isEmpty())
        return folder == Folder() ? Count() : 0;
    return int(std::count_if(fEntries.begin(), fEntries.end(),
        [&](const auto& entry) { return folder == Folder() ? !entry->Parent : entry->Folder == folder; }));
}

void TFileListModel::ApplyBatch(TFolderBatch&& batch)
{
    bool structureChanged = false;
    if (fRereading) {
        structureChanged = ApplyAll(std::move(batch.Entries));
    } else {
        if (fFirstListed)
            std::erase_if(batch.Entries, [this](const auto& entry) { return RowOf(entry->Folder, entry->Name) >= 0; });
        Add(std::move(batch.Entries));
    }
    fState = batch.State;
    if (batch.State == fsReading)
        return;
    fFilesSize = batch.FilesSize;
    fRereading = fFirstListed = false;
    if (structureChanged)
        Q_EMIT StructureChange();
    Q_EMIT EnumFinished(Count());
    if (std::exchange(fReadAgain, false))
        RereadAndRefresh();
}

bool TFileListModel::ApplyAll(TFileEntries&& now)
{
    std::vector<bool> leaving(fEntries.size(), true);
    TFileEntries added;
    int firstChanged = Count();
    int lastChanged = -1;
    for (std::unique_ptr<TFileEntry>& entry : now) {
        int row = RowOf(entry->Folder, entry->Name);
        if (row < 0 || Entry(row).IsFolder != entry->IsFolder) {
            added.push_back(std::move(entry));
            continue;
        }
        leaving[size_t(row)] = false;
        fEntries[size_t(row)]->Parent = entry->Parent;
        if (SameFile(Entry(row), *entry))
            continue;
        entry->Name = Entry(row).Name; // the same text, to which fRows points
        *fEntries[size_t(row)] = std::move(*entry);
        firstChanged = std::min(firstChanged, row);
        lastChanged = std::max(lastChanged, row);
    }
    if (lastChanged >= 0)
        Q_EMIT dataChanged(index(firstChanged, 0), index(lastChanged, fcCount - 1));
    bool structureChanged = !added.empty() || std::find(leaving.begin(), leaving.end(), true) != leaving.end();
    Remove(leaving);
    if (lastChanged >= 0)
        Sort();
    Add(std::move(added));
    return structureChanged;
}

// New rows are appended and then moved to their places in one rearrangement, so that the cost doesn't grow with the
// number of gaps they go into. Remove does the same the other way round.
void TFileListModel::Add(TFileEntries&& added)
{
    if (added.empty())
        return;
    if (!(fReadOrder == fRequest.Order)) // changed since the reading began
        std::sort(added.begin(), added.end(), fRequest.Order);
    size_t before = fEntries.size();
    Append(std::move(added));
    if (before == 0 || !fRequest.Order(fEntries[before], fEntries[before - 1]))
        return;
    std::vector<int> rows(fEntries.size());
    std::iota(rows.begin(), rows.end(), 0);
    std::inplace_merge(rows.begin(), rows.begin() + ptrdiff_t(before), rows.end(),
        [this](int a, int b) { return fRequest.Order(Entry(a), Entry(b)); });
    Rearrange(rows);
}

TFileEntries TFileListModel::TakeAll()
{
    beginResetModel();
    TFileEntries entries = std::exchange(fEntries, {});
    fRows.clear();
    endResetModel();
    return entries;
}

void TFileListModel::Append(TFileEntries&& added)
{
    if (added.empty())
        return;
    beginInsertRows({}, Count(), Count() + int(added.size()) - 1);
    std::move(added.begin(), added.end(), std::back_inserter(fEntries));
    fRows.clear();
    endInsertRows();
}

void TFileListModel::Replace(int row, TFileEntry entry)
{
    fRows.clear();
    *fEntries[size_t(row)] = std::move(entry);
    Q_EMIT dataChanged(index(row, 0), index(row, columnCount() - 1));
}

void TFileListModel::Remove(const std::vector<bool>& leaving)
{
    size_t count = size_t(std::count(leaving.begin(), leaving.end(), true));
    if (count == 0)
        return;
    Q_EMIT AboutToRemove(leaving);
    std::vector<int> rows(fEntries.size());
    std::iota(rows.begin(), rows.end(), 0);
    std::stable_partition(rows.begin(), rows.end(), [&](int row) { return !leaving[size_t(row)]; });
    Rearrange(rows);
    size_t staying = fEntries.size() - count;
    beginRemoveRows({}, int(staying), Count() - 1);
    fEntries.resize(staying);
    fRows.clear();
    endRemoveRows();
}

void TFileListModel::Sort()
{
    std::vector<int> rows(fEntries.size());
    std::iota(rows.begin(), rows.end(), 0);
    std::sort(rows.begin(), rows.end(), [this](int a, int b) { return fRequest.Order(Entry(a), Entry(b)); });
    Rearrange(rows);
}

void TFileListModel::Rearrange(const std::vector<int>& order)
{
    if (std::is_sorted(order.begin(), order.end()))
        return;
    Q_EMIT layoutAboutToBeChanged({}, VerticalSortHint);
    std::vector<int> newRows(order.size());
    TFileEntries entries;
    entries.reserve(order.size());
    for (int row : order) {
        newRows[size_t(row)] = int(entries.size());
        entries.push_back(std::move(fEntries[size_t(row)]));
    }
    fEntries = std::move(entries);
    fRows.clear();
    const QModelIndexList from = persistentIndexList();
    QModelIndexList to;
    to.reserve(from.size());
    for (const QModelIndex& old : from)
        to.push_back(index(newRows[size_t(old.row())], old.column()));
    changePersistentIndexList(from, to);
    Q_EMIT layoutChanged({}, VerticalSortHint);
}

void TFileListModel::SetOrder(TFileOrder order)
{
    fRequest.Order = order;
    Sort();
    Q_EMIT OrderChanged();
}

void TFileListModel::sort(int column, Qt::SortOrder order)
{
    SetOrder({ TFileColumn(column), order });
}

int TFileListModel::RowOf(const QString& path) const
{
    qsizetype slash = path.lastIndexOf(QLatin1Char('/'));
    return RowOf(QStringView(path).left(slash), QStringView(path).mid(slash + 1));
}

int TFileListModel::RowOf(QStringView folder, QStringView name) const
{
    if (fRows.isEmpty()) {
        fRows.reserve(Count());
        for (int row = 0; row < Count(); ++row)
            fRows.insert(Entry(row).Name, row);
    }
    for (auto found = fRows.constFind(name); found != fRows.constEnd() && found.key() == name; ++found)
        if (Entry(*found).Folder == folder)
            return *found;
    return -1;
}

bool TFileListModel::Rename(int row, const QString& newName, QString* error)
{
    const TFileEntry& old = Entry(row);
    if (newName == old.Name)
        return true;
    Collapse(old.Path()); // the rows that leave stand after this one
    if (QString problem = RenameFile(old.Path(), newName, old.ForeignName); !problem.isEmpty()) {
        if (error)
            *error = problem;
        return false;
    }
    TFileEntry& entry = *fEntries[size_t(row)];
    entry.Name = newName;
    if (!std::exchange(entry.ForeignName, {}).isEmpty())
        entry.IsBroken = !QFile::exists(entry.Path());
    entry.IsHidden = newName.startsWith(QLatin1Char('.'));
    entry.Type = &FileTypeOf(newName, entry.IsFolder);
    entry.Key = MakeNameCollator().sortKey(newName);
    fRows.clear();
    Q_EMIT dataChanged(index(row, 0), index(row, columnCount() - 1));
    Sort();
    return true;
}

void TFileListModel::SetFacts(const QString& path, qint64 modified, std::shared_ptr<const TPictureFacts> facts)
{
    int row = RowOf(path);
    if (row < 0 || Entry(row).Modified != modified)
        return;
    fEntries[size_t(row)]->Facts = std::move(facts);
    Q_EMIT dataChanged(index(row, fcDimensions), index(row, fcCount - 1));
    if (NeedsPictureFacts(fRequest.Order.Column) && !fFactsArrived.isActive())
        fFactsArrived.start();
}

QString TFileListModel::Text(int row, int column) const
{
    const TFileEntry& entry = Entry(row);
    switch (column) {
    case fcName:
        return entry.Name;
    case fcSize:
        return entry.IsFolder ? QString() : KilobytesText(entry.Size);
    case fcType:
        return entry.Type->Name;
    case fcDateModified:
        return DateText(entry.Modified);
    case fcDateCreated:
        return DateText(entry.Created);
    default:
        return entry.Facts ? FactText(*entry.Facts, column) : QString();
    }
}

QString TFileListModel::ColumnTitle(int column)
{
    return FolderColumns()[size_t(column)].Title;
}

const std::vector<TColumnDesign>& TFileListModel::Columns() const
{
    return FolderColumns();
}

QString TFileListModel::DateText(qint64 milliseconds)
{
    return milliseconds ? QLocale().toString(QDateTime::fromMSecsSinceEpoch(milliseconds), QLocale::ShortFormat)
                        : QString();
}

QString TFileListModel::EmptyText() const
{
    switch (fState) {
    case fsReading:
        return tr("Reading the folder...");
    case fsMissing:
        return tr("This folder no longer exists.");
    case fsNoAccess:
        return tr("You may not look into this folder.");
    default:
        return Folder().isEmpty() ? QString() : tr("Nothing to show here.");
    }
}

int TFileListModel::rowCount(const QModelIndex& parent) const
{
    return parent.isValid() ? 0 : Count();
}

int TFileListModel::columnCount(const QModelIndex& parent) const
{
    return parent.isValid() ? 0 : int(Columns().size());
}

QVariant TFileListModel::data(const QModelIndex& index, int role) const
{
    if (!index.isValid())
        return {};
    switch (role) {
    case Qt::DisplayRole:
    case Qt::EditRole:
        return Text(index.row(), index.column());
    case Qt::DecorationRole:
        return index.column() == fcName ? FileTypeIcon(*Entry(index.row()).Type) : QVariant();
    case Qt::TextAlignmentRole:
        return int(Qt::AlignVCenter | (index.column() == fcSize ? Qt::AlignRight : Qt::AlignLeft));
    default:
        return {};
    }
}

bool TFileListModel::setData(const QModelIndex& index, const QVariant& value, int role)
{
    if (role != Qt::EditRole || index.column() != fcName)
        return false;
    QString error;
    if (Rename(index.row(), value.toString(), &error))
        return true;
    Q_EMIT RenameFailed(error);
    return false;
}

QVariant TFileListModel::headerData(int section, Qt::Orientation orientation, int role) const
{
    if (orientation != Qt::Horizontal || section < 0 || section >= columnCount())
        return {};
    if (role == Qt::DisplayRole)
        return Columns()[size_t(section)].Title;
    if (role == Qt::TextAlignmentRole)
        return int(Qt::AlignVCenter | (section == fcSize ? Qt::AlignRight : Qt::AlignLeft));
    return {};
}

Qt::ItemFlags TFileListModel::flags(const QModelIndex& index) const
{
    if (!index.isValid())
        return Qt::ItemIsDropEnabled;
    Qt::ItemFlags flags = Qt::ItemIsEnabled | Qt::ItemIsSelectable | Qt::ItemIsDragEnabled | Qt::ItemNeverHasChildren;
    if (index.column() == fcName)
        flags |= Qt::ItemIsEditable;
    if (Entry(index.row()).IsFolder)
        flags |= Qt::ItemIsDropEnabled;
    return flags;
}

QMimeData* TFileListModel::mimeData(const QModelIndexList& indexes) const
{
    QList<QUrl> urls;
    for (const QModelIndex& index : indexes)
        if (index.column() == fcName)
            urls.push_back(QUrl::fromLocalFile(Path(index.row())));
    auto* data = new QMimeData;
    data->setUrls(urls);
    return data;
}

QStringList TFileListModel::mimeTypes() const
{
    return { QStringLiteral("text/uri-list") };
}

Qt::DropActions TFileListModel::supportedDragActions() const
{
    return Qt::CopyAction | Qt::MoveAction | Qt::LinkAction;
}
