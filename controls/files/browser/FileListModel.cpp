#include "controls/files/browser/FileListModel.h"

#include "controls/files/disk/FileTypes.h"
#include "controls/files/disk/FolderWatch.h"
#include "controls/files/disk/Volumes.h"
#include "controls/files/transfer/FileOperations.h"

#include <QDeadlineTimer>
#include <QLocale>

#include <malloc.h>
#include <numeric>
#include <thread>

namespace {

constexpr int WaitForSmallFolder = 25; // milliseconds in which most folders are read; spares a flash of emptiness
constexpr int LookAgainAfter = 1000; // milliseconds, for a folder that has gone
constexpr int ReadAllAfter = 2000; // milliseconds without a further change of single files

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

} // namespace

TFileListModel::TFileListModel(QObject* parent)
    : QAbstractTableModel(parent)
    , fWatch(std::make_unique<TFolderWatch>())
{
    fReader.OnBatch = [this](TFolderBatch&& batch) { ApplyBatch(std::move(batch)); };
    connect(fWatch.get(), &TFolderWatch::Changed, this, &TFileListModel::FolderChanged);
    connect(fWatch.get(), &TFolderWatch::Replaced, this, &TFileListModel::NoteReplaced);
    connect(fWatch.get(), &TFolderWatch::Gone, this, [this] {
        fReader.Stop();
        Remove(std::vector<bool>(fEntries.size(), true));
        fState = fsMissing;
        Q_EMIT EnumFinished(0);
        LookForFolder();
    });
    fLookSoon.setSingleShot(true);
    fLookSoon.setInterval(LookAgainAfter);
    connect(&fLookSoon, &QTimer::timeout, this, &TFileListModel::LookForFolder);
    connect(&MovedFiles(), &TMovedFiles::Moved, this, &TFileListModel::FollowMoves);
    connect(&MovedFiles(), &TMovedFiles::CommandBegins, this, &TFileListModel::CatchUp);
    fPlaceSoon.setSingleShot(true);
    connect(&fPlaceSoon, &QTimer::timeout, this, &TFileListModel::PlaceMisplaced);
    fReadAllSoon.setSingleShot(true);
    fReadAllSoon.setInterval(ReadAllAfter);
    connect(&fReadAllSoon, &QTimer::timeout, this, &TFileListModel::RereadAndRefresh);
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
    fReadAllSoon.stop();
    fLookSoon.stop();
    fLooking.Abandon();
    fRequest.Expanded.clear();
    fFilesSize = 0;
    fRereading = fReadAgain = fListedAhead = false;
    fState = fsReading;
    Clear();

    // Watched first, so that nothing that happens while reading is missed.
    fWatch->Watch(fRequest.Folder);
    if (fRequest.Folder.isEmpty() && fRequest.Paths.isEmpty()) {
        fState = fsReady;
        Q_EMIT EnumFinished(0);
        return;
    }
    fReader.Start(fRequest);
    if (!fReader.Finish(WaitForSmallFolder) && !first.isEmpty())
        Adopt(first);
}

void TFileListModel::Adopt(const QString& path)
{
    if (RowOf(path) >= 0)
        return;
    fListedAhead = true;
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

// It may be made again, or come back with its volume.
void TFileListModel::LookForFolder()
{
    fLooking.Start([folder = Folder()](TWorker&) { return QFileInfo(folder).isDir(); },
        [this](bool isBack) { isBack ? RereadAndRefresh() : fLookSoon.start(); });
}

void TFileListModel::RereadAndRefresh()
{
    if (fReader.Reading())
        fReadAgain = true;
    else
        Reread({});
}

void TFileListModel::FolderChanged(const QByteArrayList& names)
{
    if (names.isEmpty() || Count() < ManyFiles || !fRequest.Expanded.isEmpty()) {
        RereadAndRefresh();
        return;
    }
    fChangedNames += QSet<QByteArray>(names.begin(), names.end());
    fReadAllSoon.start(); // for the sum of all sizes
    if (!fReader.Reading())
        Reread(std::exchange(fChangedNames, {}).values());
}

void TFileListModel::CatchUp()
{
    constexpr int Patience = 300; // milliseconds
    fWatch->TellNow();
    for (const QDeadlineTimer end(Patience); fRereading && !end.hasExpired();)
        fReader.Finish(int(end.remainingTime()));
}

// With names, only those files are read.
void TFileListModel::Reread(const QByteArrayList& names)
{
    if (fRequest.Folder.isEmpty() && fRequest.Paths.isEmpty())
        return;
    if (fState != fsReady) // the folder may be back
        fWatch->Watch(fRequest.Folder);
    for (const QString& folder : std::as_const(fRequest.Expanded)) // or one of these
        fWatch->WatchAlso(folder);
    fRereading = true;
    TFolderRequest request = fRequest;
    request.InBatches = false;
    request.Names = names;
    request.Known = names.isEmpty() ? fEntries : TFileEntries();
    for (const QByteArray& name : names)
        if (const int row = RowOf(Folder() + QLatin1Char('/') + QFile::decodeName(name)); row >= 0)
            request.Known->push_back(fEntries[size_t(row)]);
    fReader.Start(request);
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
    for (const TFileEntryPointer& entry : fEntries)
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
    fState = fsReading;
    fWatch->Hear(); // what changed before it was read has been told by now
    if (fState == fsMissing)
        return;
    const bool structureChanged = !batch.Changes.Added.empty() || !batch.Changes.Gone.empty();
    if (fRereading)
        Apply(std::move(batch.Changes));
    else
        Add(std::move(batch.Entries));
    fState = batch.State;
    if (batch.State == fsReading)
        return;
    if (!fReadAllSoon.isActive())
        fFilesSize = batch.FilesSize;
    fRereading = fListedAhead = false;
    if (structureChanged)
        Q_EMIT StructureChange();
    Q_EMIT EnumFinished(Count());
    if (fReader.Reading())
        return;
    if (fState == fsMissing)
        fLookSoon.start();
    const QByteArrayList names = std::exchange(fChangedNames, {}).values();
    if (const bool all = std::exchange(fReadAgain, false); all || !names.isEmpty())
        Reread(all ? QByteArrayList() : names);
}

// What was renamed or listed here while the folder was read is newer than what was read: it stays, and is read again.
void TFileListModel::Apply(TFileChanges&& changes)
{
    const auto isOutdated = [this](const TFileEntryPointer& was) {
        const int row = RowOf(*was);
        const bool outdated =
            row < 0 || was->Id.Number != Entry(row).Id.Number || was->IsReplaced != Entry(row).IsReplaced;
        fReadAgain |= outdated;
        return outdated;
    };
    std::vector<bool> leaving(fEntries.size(), false);
    for (const TFileEntryPointer& gone : changes.Gone)
        if (!isOutdated(gone))
            leaving[size_t(RowOf(*gone))] = true;
    Remove(leaving);

    std::erase_if(changes.Changed, [&](const TFileChanges::TChange& change) { return isOutdated(change.Was); });
    std::vector<int> rows;
    for (const TFileChanges::TChange& change : changes.Changed)
        rows.push_back(RowOf(*change.Was));
    for (const TFileChanges::TChange& change : changes.Changed) // all at first, since names may change hands
        fIndex.Remove(*change.Was);
    leaving.assign(fEntries.size(), false);
    for (size_t i = 0; i < rows.size(); ++i) {
        const TFileEntry& was = Entry(rows[i]);
        TFileEntryPointer now = std::move(changes.Changed[i].Now);
        if (was.Facts && was.Id.Number == now->Id.Number && was.Modified == now->Modified && was.Size == now->Size) {
            TFileEntry known = *now;
            known.Facts = was.Facts;
            now = std::make_shared<TFileEntry>(std::move(known));
        }
        leaving[size_t(rows[i])] = !Put(rows[i], std::move(now));
    }
    if (!rows.empty()) {
        const auto [first, last] = std::minmax_element(rows.begin(), rows.end());
        Q_EMIT dataChanged(index(*first, 0), index(*last, columnCount() - 1));
    }
    Remove(leaving);
    Add(std::move(changes.Added));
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

void TFileListModel::Add(TFileEntries&& added)
{
    if (fRereading || fListedAhead)
        std::erase_if(added, [this](const TFileEntryPointer& entry) { return RowOf(*entry) >= 0; });
    std::vector<int> rows(added.size());
    std::iota(rows.begin(), rows.end(), Count());
    Append(std::move(added));
    PlaceRows(std::move(rows));
}

void TFileListModel::Clear()
{
    beginResetModel();
    fSorting.Abandon();
    fMisplaced.clear();
    fIndex.Clear();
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
    Put(row, std::make_shared<TFileEntry>(std::move(entry)));
    Q_EMIT dataChanged(index(row, firstColumn), index(row, columnCount() - 1));
}

// In place of one that the index has forgotten. False when another row has its name.
bool TFileListModel::Put(int row, TFileEntryPointer&& now)
{
    TFileEntryPointer& entry = fEntries[size_t(row)];
    if (!KnowsPlaces() || fRequest.Order(entry, now) || fRequest.Order(now, entry))
        NoteMisplaced(row);
    entry = std::move(now);
    entry->Place = row;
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
    for (auto entry = staying; entry != fEntries.end(); ++entry)
        if (fIndex.Find(**entry).Entry == entry->get())
            fIndex.Remove(**entry);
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
    if (found->Place < 0 || found->Place >= Count() || &Entry(found->Place) != found)
        for (int row = 0; row < Count(); ++row)
            Entry(row).Place = row;
    return found->Place;
}

bool TFileListModel::Rename(int row, const QString& newName, QString* error)
{
    const TFileEntryPointer old = fEntries[size_t(row)];
    if (newName == old->Name)
        return true;
    if (QString problem = RenameFile(old->Path(), newName, old->ForeignName); !problem.isEmpty()) {
        if (error)
            *error = problem;
        return false;
    }
    if (fEntries[size_t(row)] == old)
        SetName(row, newName);
    return true;
}

void TFileListModel::SetName(int row, const QString& name)
{
    Collapse(Path(row)); // the rows that leave stand after this one
    fReadAgain |= fReader.Reading();
    TFileEntry entry = Entry(row);
    entry.Name = name;
    if (!std::exchange(entry.ForeignName, {}).isEmpty())
        entry.IsBroken = !QFile::exists(entry.Path());
    entry.IsHidden = name.startsWith(QLatin1Char('.'));
    entry.Type = &FileTypeOf(name, entry.IsFolder);
    entry.Key = MakeNameCollator().sortKey(name);
    Change(row, std::move(entry), fcName);
}

void TFileListModel::FollowMoves(const TFileMoves& moves)
{
    for (const TFileMove& move : moves) {
        const qsizetype name = move.To.lastIndexOf(QLatin1Char('/')) + 1;
        const bool sameFolder = name == move.From.lastIndexOf(QLatin1Char('/')) + 1
            && QStringView(move.From).left(name) == QStringView(move.To).left(name);
        if (const int row = RowOf(move.From); row >= 0 && sameFolder && RowOf(move.To) < 0)
            SetName(row, move.To.mid(name));
    }
}

void TFileListModel::SetFacts(const QString& path, qint64 modified, std::shared_ptr<const TPictureFacts> facts)
{
    const int row = RowOf(path);
    if (row < 0 || Entry(row).Modified != modified)
        return;
    TFileEntry entry = Entry(row);
    entry.Facts = std::move(facts);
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
    const QPersistentModelIndex file(index);
    Q_EMIT MovedFiles().CommandBegins();
    QString error = tr("The file is gone.");
    if (file.isValid() && Rename(file.row(), value.toString(), &error))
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
    QStringList paths;
    for (const QModelIndex& index : indexes)
        if (index.column() == fcName)
            paths += Path(index.row());
    return MakeDragData(paths);
}

QStringList TFileListModel::mimeTypes() const
{
    return { QStringLiteral("text/uri-list") };
}

Qt::DropActions TFileListModel::supportedDragActions() const
{
    return Qt::CopyAction | Qt::MoveAction | Qt::LinkAction;
}
