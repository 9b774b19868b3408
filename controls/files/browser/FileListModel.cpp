#include "controls/files/browser/FileListModel.h"

#include "controls/commands/FollowedFiles.h"
#include "controls/files/disk/FileTypes.h"
#include "controls/files/transfer/FileOperations.h"
#include "controls/files/transfer/TransferWindow.h"
#include "imaging/io/metadata/SeenPictures.h"
#include "platform/DateTexts.h"
#include "platform/Volumes.h"

#include <QLocale>

#include <malloc.h>
#include <numeric>
#include <thread>

namespace {

const std::vector<TColumnDesign>& FolderColumns()
{
    const auto tr = [](const char* text) { return TFileListModel::tr(text); };
    static const QString date = TFileListModel::UsualDateText();
    static const std::vector<TColumnDesign> columns = { { tr("Name"), 170, true, false, "IMG_20260715_10.jpg" },
        { tr("Size"), 76, true, false, "99,999 KB" }, { tr("Type"), 110, true, false, "JPEG image" },
        { tr("Date Modified"), 150, true, false, date }, { tr("Date Created"), 150, false, false, date },
        { tr("Dimensions"), 100, false, true, "6000 x 4000" }, { tr("Date Taken"), 150, false, true, date },
        { tr("Camera"), 130, false, true } };
    return columns;
}

QString KilobytesText(qint64 size)
{
    return QLocale().toString((size + 1023) / 1024) + QLatin1String(" KB");
}

QString FactText(const TPictureFacts& facts, int column)
{
    switch (column) {
    case fcDimensions:
        return facts.Size.isEmpty() ? QString()
                                    : QStringLiteral("%1 x %2").arg(facts.Size.width()).arg(facts.Size.height());
    case fcDateTaken:
        return ShownDateTime(facts.Taken);
    default:
        return facts.Camera;
    }
}

} // namespace

TFileListModel::TFileListModel(QObject* parent)
    : QAbstractTableModel(parent)
    , fContent(*this)
{
    connect(&MovedFiles(), &TMovedFiles::CommandBegins, this, [this] {
        if (fIsWalked)
            HasStepped(); // the next key is meant for what stands there now
        fContent.CatchUp();
    });
    fPlaceSoon.setSingleShot(true);
    connect(&fPlaceSoon, &QTimer::timeout, this, &TFileListModel::PlaceMisplaced);
}

TFileListModel::~TFileListModel() = default;

void TFileListModel::SetFolder(const QString& folder, const QString& first)
{
    fContent.Stop();
    fContent.Request.Folder = folder;
    fContent.Request.Expanded.clear();
    fListedAhead = false;
    Clear();
    fContent.Start();
    if (fContent.IsReading() && !first.isEmpty())
        Adopt(first);
}

void TFileListModel::Adopt(const QString& path)
{
    if (RowOf(path) >= 0)
        return;
    fListedAhead = true;
    TFolderRequest request = fContent.Request;
    const qsizetype slash = path.lastIndexOf(QLatin1Char('/'));
    request.Folder = path.left(std::max<qsizetype>(slash, 1));
    request.Expanded.clear();
    request.Names = { QFile::encodeName(path.mid(slash + 1)) };
    TFolderReader reader;
    reader.OnBatch = [this](TFolderBatch&& batch) { Found(std::move(batch.Entries)); };
    reader.Start(request);
    reader.Finish(1000);
}

bool TFileListModel::FinishReading(int milliseconds)
{
    return fContent.Finish(milliseconds);
}

void TFileListModel::RereadAndRefresh()
{
    fContent.Refresh();
}

TFileEntries TFileListModel::Known(const QByteArrayList& names) const
{
    if (names.isEmpty())
        return fEntries;
    TFileEntries known;
    for (const QByteArray& name : names)
        if (const int row = RowOf(Folder() + QLatin1Char('/') + QFile::decodeName(name)); row >= 0)
            known.push_back(fEntries[size_t(row)]);
    return known;
}

void TFileListModel::SetFilter(const QString& patterns)
{
    fContent.Request.Filter = TFileFilter(patterns);
    ShowAtOnce();
    fContent.Change();
}

void TFileListModel::SetFileObjects(bool folders, bool nonFolders, bool hidden)
{
    if (fContent.Request.Folders == folders && fContent.Request.NonFolders == nonFolders
        && fContent.Request.Hidden == hidden)
        return;
    fContent.Request.Folders = folders;
    fContent.Request.NonFolders = nonFolders;
    fContent.Request.Hidden = hidden;
    ShowAtOnce();
    fContent.Change();
}

void TFileListModel::SetExpanded(int row, bool expanded)
{
    if (!expanded) {
        Collapse(Path(row));
        return;
    }
    fContent.Request.Expanded += Entry(row).File();
    ShowAtOnce();
    if (VolumeAnswers(Path(row)))
        fContent.WatchAlso(Path(row));
    fContent.Refresh();
    fContent.Finish(25);
}

QStringList TFileListModel::ExpandedFolders() const
{
    QStringList paths;
    for (const TFile& open : fContent.Request.Expanded)
        paths += open.Path;
    return paths;
}

void TFileListModel::CollapseAll()
{
    for (const QString& folder : ExpandedFolders())
        Collapse(folder);
}

void TFileListModel::Collapse(const QString& folder)
{
    const auto isWithin = [&](const QString& path) { return (path + '/').startsWith(folder + '/'); };
    if (fContent.Request.Expanded.removeIf([&](const TFile& open) { return isWithin(open.Path); }) == 0)
        return;
    std::vector<bool> leaving;
    for (const TFileEntryPointer& entry : fEntries)
        leaving.push_back(entry->Parent && isWithin(entry->Folder));
    Remove(leaving);
    if (fContent.IsRereading()) { // with what was open
        fContent.Stop();
        fContent.Refresh();
    }
}

int TFileListModel::ChildCount(const QString& folder) const
{
    if (fContent.Request.Expanded.isEmpty())
        return folder == Folder() ? Count() : 0;
    return int(std::count_if(fEntries.begin(), fEntries.end(),
        [&](const auto& entry) { return folder == Folder() ? !entry->Parent : entry->Folder == folder; }));
}

void TFileListModel::HasBeenRead(bool structureChanged)
{
    fListedAhead = false;
    if (structureChanged)
        Q_EMIT StructureChange();
    Q_EMIT EnumFinished(Count());
}

void TFileListModel::FolderIsGone()
{
    Remove(std::vector<bool>(fEntries.size(), true));
    Q_EMIT EnumFinished(0);
}

void TFileListModel::FolderHasMoved(const QString& to)
{
    const TFileMoves move = { { Folder(), to } };
    QHash<const TFileEntry*, TFileEntryPointer> moved; // open folders stand in many entries
    const auto follow = [&](const auto& self, const TFileEntryPointer& entry) -> TFileEntryPointer {
        if (!entry || moved.contains(entry.get()))
            return moved.value(entry.get());
        TFileEntry now = *entry;
        now.Folder = NewPath(entry->Folder, move);
        now.Parent = self(self, entry->Parent);
        return moved[entry.get()] = std::make_shared<TFileEntry>(std::move(now));
    };
    fIndex.Clear();
    fRows.clear();
    for (TFileEntryPointer& entry : fEntries) {
        const TFileEntryPointer stayed = fStayed.take(entry.get());
        entry = follow(follow, entry);
        if (stayed)
            fStayed.insert(entry.get(), stayed);
    }
    if (Sorting())
        Sort();
    if (Count() > 0)
        Q_EMIT dataChanged(index(0, 0), index(Count() - 1, columnCount() - 1));
    for (TFile& open : fContent.Request.Expanded)
        open.Path = NewPath(open.Path, move);
    fContent.FollowTo(to);
    Q_EMIT FolderMoved(to);
}

// What was renamed or listed here while the folder was read is newer than what was read: it stays, and is read again.
void TFileListModel::Apply(TFileChanges&& changes)
{
    const auto isOutdated = [this](const TFileEntryPointer& was) {
        const int row = RowOf(*was);
        const bool outdated =
            row < 0 || was->Id.Number != Entry(row).Id.Number || was->IsReplaced != Entry(row).IsReplaced;
        if (outdated)
            fContent.ReadAgain();
        return outdated;
    };
    std::vector<bool> leaving(fEntries.size(), false);
    for (const TFileEntryPointer& gone : changes.Gone)
        if (!isOutdated(gone))
            leaving[size_t(RowOf(*gone))] = true;
    Remove(leaving);

    std::erase_if(changes.Changed, [&](const TFileChanges::TChange& change) { return isOutdated(change.Was); });
    for (TFile& open : fContent.Request.Expanded)
        for (const auto& [was, now] : changes.Changed)
            if (was->Id.Number == open.Id.Number && was->Path() == open.Path) {
                open.Path = now->Path();
                break;
            }
    std::vector<int> rows;
    for (const TFileChanges::TChange& change : changes.Changed)
        rows.push_back(RowOf(*change.Was));
    for (const TFileChanges::TChange& change : changes.Changed) // all at first, since names may change hands
        fIndex.Remove(*change.Was);
    leaving.assign(fEntries.size(), false);
    for (size_t i = 0; i < rows.size(); ++i) {
        const TFileEntry& was = Entry(rows[i]);
        TFileEntryPointer now = std::move(changes.Changed[i].Now);
        if (was.Facts) {
            TFileEntry known = *now;
            known.Facts = was.Facts;
            known.HasOldFacts = was.HasOldFacts || was.Id.Number != now->Id.Number || was.Modified != now->Modified
                || was.Size != now->Size;
            now = std::make_shared<TFileEntry>(std::move(known));
        }
        const bool staysInPlace =
            fIsWalked && fContent.Request.Order.Column != fcName && !fArrived.contains(was.Path());
        leaving[size_t(rows[i])] = !Put(rows[i], std::move(now), staysInPlace);
    }
    if (!rows.empty()) {
        const auto [first, last] = std::minmax_element(rows.begin(), rows.end());
        Q_EMIT dataChanged(index(*first, 0), index(*last, columnCount() - 1));
    }
    if (MovedFiles().CommandIsBeginning() && !changes.Unseen.empty()) {
        std::vector<bool> unseen(fEntries.size(), false);
        for (const TFileEntryPointer& file : changes.Unseen)
            if (const int row = RowOf(*file); row >= 0)
                unseen[size_t(row)] = true;
        Q_EMIT Unseen(unseen);
    }
    Remove(leaving);
    Found(std::move(changes.Added));
}

void TFileListModel::NoteReplaced(const QStringList& paths)
{
    for (const QString& path : paths)
        if (const int row = RowOf(path); row >= 0) {
            TFileEntry entry = Entry(row);
            entry.IsReplaced = true;
            Change(row, std::move(entry), fcDimensions);
        }
}

void TFileListModel::Found(TFileEntries&& added)
{
    if (!fRemoved.isEmpty())
        std::erase_if(added, [this](const TFileEntryPointer& entry) { return fRemoved.contains(entry->Path()); });
    if (fContent.IsRereading() || fListedAhead)
        std::erase_if(added, [this](const TFileEntryPointer& entry) { return RowOf(*entry) >= 0; });
    if (fContent.IsRereading())
        for (const TFileEntryPointer& entry : added)
            fArrived += entry->Path();
    std::vector<int> rows(added.size());
    std::iota(rows.begin(), rows.end(), Count());
    Append(std::move(added));
    const bool waits = fContent.IsRereading() && StandsStill();
    if (waits || !fMisplaced.empty()) // there is no order to find a place in
        for (const int row : rows)
            NoteMisplaced(row);
    if (!waits)
        PlaceRows(std::move(rows));
}

void TFileListModel::HasShown(const TFile& file)
{
    const int row = RowOf(file.Path);
    if (row < 0 || fContent.IsUpToDate(file))
        return;
    TFileEntry entry = Entry(row);
    entry.Id = file.Id;
    entry.IsReplaced = true;
    Change(row, std::move(entry), fcDimensions);
}

void TFileListModel::Clear()
{
    beginResetModel();
    fSorting.Abandon();
    fMisplaced.clear();
    fArrived.clear();
    fStayed.clear();
    fIsWalked = false;
    fRemoved.clear();
    fIndex.Clear();
    fRows = {};
    Free(std::exchange(fEntries, {}));
    endResetModel();
}

// Many take a moment, and the system gets their memory back only when asked to take it.
void TFileListModel::Free(TFileEntries&& files)
{
    if (files.size() < ManyFiles)
        return;
    fFreeing.Start([some = std::make_shared<TFileEntries>(std::move(files))](TWorker& worker) {
        const std::weak_ptr<const TFileEntry> last = some->back();
        some->clear();
        while (!last.expired() && !worker.Stopped()) // a reading or sorting that was given up still holds them
            std::this_thread::sleep_for(std::chrono::milliseconds(100));
        malloc_trim(0);
    });
}

void TFileListModel::Append(TFileEntries&& added)
{
    if (added.empty())
        return;
    beginInsertRows({}, Count(), Count() + int(added.size()) - 1);
    if (!fIndex.IsEmpty())
        for (const TFileEntryPointer& entry : added)
            fIndex.Insert(*entry);
    std::move(added.begin(), added.end(), std::back_inserter(fEntries));
    endInsertRows();
}

void TFileListModel::Change(int row, TFileEntry&& entry, int firstColumn)
{
    fIndex.Remove(Entry(row));
    Put(row, std::make_shared<TFileEntry>(std::move(entry)), firstColumn > fContent.Request.Order.Column);
    Q_EMIT dataChanged(index(row, firstColumn), index(row, columnCount() - 1));
}

// In place of one that the index has forgotten. False when another row has its name.
bool TFileListModel::Put(int row, TFileEntryPointer&& now, bool staysInPlace)
{
    TFileEntryPointer& entry = fEntries[size_t(row)];
    const TFileEntryPointer stayed = fStayed.take(entry.get()), placed = stayed ? stayed : entry;
    const bool isMisplaced =
        !KnowsPlaces() || fContent.Request.Order(placed, now) || fContent.Request.Order(now, placed);
    if (isMisplaced && staysInPlace)
        fStayed.insert(now.get(), placed);
    else if (isMisplaced)
        NoteMisplaced(row);
    fRows.remove(entry.get());
    entry = std::move(now);
    fRows.insert(entry.get(), row);
    if (fIndex.IsEmpty())
        return true;
    if (fIndex.Find(*entry).Entry)
        return false;
    fIndex.Insert(*entry);
    return true;
}

void TFileListModel::Remove(const std::vector<bool>& leaving)
{
    const size_t count = size_t(std::count(leaving.begin(), leaving.end(), true));
    if (count == 0)
        return;
    Q_EMIT AboutToRemove(leaving);
    std::vector<int> rows(fEntries.size());
    std::iota(rows.begin(), rows.end(), 0);
    std::stable_partition(rows.begin(), rows.end(), [&](int row) { return !leaving[size_t(row)]; });
    Rearrange(rows);
    const auto staying = fEntries.end() - ptrdiff_t(count);
    beginRemoveRows({}, Count() - int(count), Count() - 1);
    for (auto entry = staying; entry != fEntries.end(); ++entry) {
        fStayed.remove(entry->get());
        if (fIndex.Find(**entry).Entry == entry->get())
            fIndex.Remove(**entry);
    }
    TFileEntries gone(std::make_move_iterator(staying), std::make_move_iterator(fEntries.end()));
    fEntries.erase(staying, fEntries.end());
    Free(std::move(gone));
    endRemoveRows();
}

int TFileListModel::RowOf(const QString& path) const
{
    const qsizetype slash = path.lastIndexOf(QLatin1Char('/'));
    TFileEntry like;
    like.Folder = path.left(slash);
    like.Name = path.mid(slash + 1);
    return RowOf(like);
}

int TFileListModel::RowOf(const TFileEntry& like) const
{
    if (fIndex.IsEmpty()) {
        fIndex.Reserve(fEntries.size());
        for (const TFileEntryPointer& entry : fEntries)
            fIndex.Insert(*entry);
    }
    const TFileEntry* found = fIndex.Find(like).Entry;
    if (!found)
        return -1;
    if (const int row = fRows.value(found, -1); row >= 0 && row < Count() && &Entry(row) == found)
        return row;
    NumberRows();
    return fRows.value(found);
}

void TFileListModel::NumberRows() const
{
    fRows.clear();
    fRows.reserve(Count());
    for (int row = 0; row < Count(); ++row)
        fRows.insert(&Entry(row), row);
}

bool TFileListModel::Rename(int row, const QString& typed, QString* error, const TFile& seen)
{
    const TFileEntryPointer old = fEntries[size_t(row)];
    const QString newName = old->IsFolder ? typed : WithExtensionOf(old->Name, typed);
    if (newName == old->Name)
        return true;
    KeepRefused({ old->Path() });
    const auto rename = [old, newName, seen](const TFile& file) {
        return IEHoldsWhatWasSeen(seen) ? RenameFile(file, newName, old->ForeignName) : WhyMissing(seen.Path);
    };
    const auto late = [this](const QString& problem) {
        if (!problem.isEmpty())
            Q_EMIT RenameFailed(problem);
    };
    const std::optional<QString> problem = RenameInTurn(*this, old->File(), rename, late);
    if (!problem)
        return true; // the list follows when the volume has answered
    if (!problem->isEmpty()) {
        if (error)
            *error = *problem;
        return false;
    }
    if (fEntries[size_t(row)] == old)
        SetName(row, newName);
    return true;
}

void TFileListModel::SetName(int row, const QString& name)
{
    Collapse(Path(row)); // the rows that leave stand after this one
    if (fContent.IsReading())
        fContent.ReadAgain();
    TFileEntry entry = Entry(row);
    entry.Name = name;
    if (!std::exchange(entry.ForeignName, {}).isEmpty())
        entry.IsBroken = !QFile::exists(entry.Path());
    entry.IsHidden = name.startsWith(QLatin1Char('.'));
    entry.Type = &FileTypeOf(name, entry.IsFolder);
    entry.Key = MakeNameCollator().sortKey(name);
    Change(row, std::move(entry), fcName);
}

void TFileListModel::BeginRemoval(const QStringList& paths)
{
    for (const QString& path : paths)
        Collapse(path);
    TFileEntries removed;
    std::vector<bool> leaving(fEntries.size(), false);
    for (const QString& path : paths)
        if (const int row = RowOf(path); row >= 0) {
            leaving[size_t(row)] = true;
            removed.push_back(fEntries[size_t(row)]);
            fRemoved.insert(path, fStayed.value(removed.back().get(), removed.back())); // by which it finds its place
        }
    Remove(leaving);
    fContent.Recheck(removed); // for the sums
}

void TFileListModel::EndRemoval(const QStringList& paths, const QSet<QString>& left)
{
    TFileEntries removed, back;
    for (const QString& path : paths)
        if (const TFileEntryPointer entry = fRemoved.take(path)) {
            removed.push_back(entry);
            if (left.contains(path) && RowOf(path) < 0)
                back.push_back(entry);
        }
    Found(std::move(back));
    for (const QString& path : left)
        fArrived.remove(path);
    fContent.Recheck(removed);
}

void TFileListModel::SetFacts(const QString& path, qint64 modified, std::shared_ptr<const TPictureFacts> facts)
{
    const int row = RowOf(path);
    if (row < 0 || Entry(row).Modified != modified)
        return;
    TFileEntry entry = Entry(row);
    entry.Facts = std::move(facts);
    entry.HasOldFacts = false;
    Change(row, std::move(entry), fcDimensions);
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
    return milliseconds ? ShownDateTime(QDateTime::fromMSecsSinceEpoch(milliseconds)) : QString();
}

QString TFileListModel::UsualDateText()
{
    return ShownDateTime(QDateTime({ 2028, 12, 28 }, { 20, 28, 28 }));
}

QString TFileListModel::EmptyText() const
{
    switch (State()) {
    case fsReading:
        return tr("Reading the folder...");
    case fsMissing:
        return tr("This folder no longer exists.");
    case fsNoAccess:
        return tr("You may not look into this folder.");
    case fsFailed:
        return tr("This folder can't be read at the moment.");
    default:
        if (Folder().isEmpty())
            return {};
        return fContent.FilesSize() > 0 ? tr("Nothing to show here: the filter leaves out the files of this folder.")
                                        : tr("Nothing to show here.");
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
    const QPersistentModelIndex file(index);
    const TFile seen = Entry(index.row()).File();
    MovedFiles().BeginCommand();
    QString error = tr("The file is gone.");
    if (file.isValid() && Rename(file.row(), value.toString(), &error, seen))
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
    QList<TFile> files;
    for (const QModelIndex& index : indexes)
        if (index.column() == fcName)
            files += Entry(index.row()).File();
    return MakeDragData(files);
}

QStringList TFileListModel::mimeTypes() const
{
    return { QStringLiteral("text/uri-list") };
}

Qt::DropActions TFileListModel::supportedDragActions() const
{
    return Qt::CopyAction | Qt::MoveAction | Qt::LinkAction;
}
