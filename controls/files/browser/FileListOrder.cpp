// The order of a file list: sorting, and bringing single files to their places in the order that stands.
#include "controls/files/browser/FileListModel.h"

#include <numeric>

namespace {

constexpr int PlaceAfter = 300; // milliseconds; longer than a click
constexpr int StepsPause = 1000; // who waits longer has seen what stands next

} // namespace

void TFileListModel::SetOrder(TFileOrder order)
{
    fContent.Request.Order = order;
    Sort();
    Q_EMIT OrderChanged();
}

void TFileListModel::sort(int column, Qt::SortOrder order)
{
    SetOrder({ TFileColumn(column), order });
}

void TFileListModel::HasStepped(const QItemSelection& to)
{
    fIsWalked = true;
    fHandsRest.setRemainingTime(StepsPause);
    if (fArrived.isEmpty())
        return;
    for (const QItemSelectionRange& range : to)
        for (int row = range.top(); row <= range.bottom(); ++row)
            fArrived.remove(Path(row));
}

TFileListModel::TSorter TFileListModel::Sorter() const
{
    return [order = fContent.Request.Order](
               TFileEntries& files, const std::atomic<bool>&) { std::sort(files.begin(), files.end(), order); };
}

// In the new order, where each stood before.
std::vector<int> TFileListModel::SortedRows(
    const TSorter& sort, const TFileEntries& files, const std::atomic<bool>& stopped)
{
    TFileEntries sorted = files;
    sort(sorted, stopped);
    QHash<const TFileEntry*, int> places;
    places.reserve(qsizetype(files.size()));
    for (const TFileEntryPointer& file : files)
        places.insert(file.get(), int(places.size()));
    std::vector<int> rows;
    rows.reserve(files.size());
    for (const TFileEntryPointer& file : sorted)
        rows.push_back(places.value(file.get()));
    return rows;
}

void TFileListModel::Sort()
{
    fSorting.Abandon();
    fStayed.clear();
    fPlaceSoon.stop();
    fMisplaced.clear();
    const TSorter sort = Sorter();
    if (!sort)
        return;
    if (Count() < ManyFiles) {
        TakeOrder(fEntries, SortedRows(sort, fEntries, false));
        return;
    }
    using TSorted = std::pair<TFileEntries, std::vector<int>>;
    fSorting.Start(
        [sort, files = fEntries](TWorker& worker) -> TSorted {
            return { files, SortedRows(sort, files, worker.StopFlag()) };
        },
        [this](TSorted sorted) { TakeOrder(sorted.first, std::move(sorted.second)); });
}

// `rows` are those of `files`. The list may have changed since the sorting began.
void TFileListModel::TakeOrder(const TFileEntries& files, std::vector<int> rows)
{
    if (files != fEntries) {
        NumberRows();
        for (int& row : rows)
            row = fRows.value(files[size_t(row)].get(), -1);
        std::erase(rows, -1);
    }
    std::vector<bool> isPlaced(fEntries.size(), false);
    for (const int row : rows)
        isPlaced[size_t(row)] = true;
    const int known = int(rows.size());
    for (int row = 0; row < Count(); ++row)
        if (!isPlaced[size_t(row)])
            rows.push_back(row);
    Rearrange(rows);
    for (int row = known; row < Count(); ++row)
        NoteMisplaced(row);
    Q_EMIT Sorted();
}

void TFileListModel::NoteMisplaced(int row)
{
    if (KnowsPlaces() && fMisplaced.size() < ManyFiles)
        fMisplaced.emplace_back(index(row, fcName));
    if (!fPlaceSoon.isActive())
        fPlaceSoon.start(PlaceAfter);
}

void TFileListModel::PlaceMisplaced()
{
    if (StandsStill()) {
        fPlaceSoon.start(PlaceAfter);
        return;
    }
    for (const QPersistentModelIndex& misplaced : fMisplaced)
        if (misplaced.isValid())
            fStayed.remove(&Entry(misplaced.row()));
    PlaceWaiting();
}

void TFileListModel::PlaceWaiting()
{
    fPlaceSoon.stop();
    if (fMisplaced.size() >= ManyFiles || !KnowsPlaces()) {
        Sort();
        return;
    }
    std::vector<int> rows;
    for (const QPersistentModelIndex& misplaced : std::exchange(fMisplaced, {}))
        if (misplaced.isValid())
            rows.push_back(misplaced.row());
    std::sort(rows.begin(), rows.end());
    rows.erase(std::unique(rows.begin(), rows.end()), rows.end());
    PlaceRows(std::move(rows));
}

const TFileEntry& TFileListModel::Placed(int row) const
{
    const auto stayed = fStayed.constFind(fEntries[size_t(row)].get());
    return stayed == fStayed.cend() ? Entry(row) : **stayed;
}

// The others keep their order.
void TFileListModel::PlaceRows(std::vector<int> moved)
{
    if (moved.empty())
        return;
    const auto before = [this](int a, int b) { return fContent.Request.Order(Placed(a), Placed(b)); };
    const bool inOrder = KnowsPlaces() && std::is_sorted(moved.begin(), moved.end(), before);
    if (!KnowsPlaces() || (!inOrder && moved.size() >= ManyFiles)) {
        Sort();
        return;
    }
    if (!inOrder)
        std::sort(moved.begin(), moved.end(), before);
    std::vector<bool> isMoved(fEntries.size(), false);
    for (const int row : moved)
        isMoved[size_t(row)] = true;
    std::vector<int> others;
    others.reserve(fEntries.size());
    for (int row = 0; row < Count(); ++row)
        if (!isMoved[size_t(row)])
            others.push_back(row);

    std::vector<int> rows;
    rows.reserve(fEntries.size());
    auto at = others.begin();
    for (const int row : moved) {
        // In steps that double, so that it costs little to place a few among many, and many among few.
        auto end = at;
        for (ptrdiff_t step = 1; end != others.end() && !before(row, *end); step *= 2)
            end += std::min(step, others.end() - end);
        const auto place = std::upper_bound(at, end, row, before);
        rows.insert(rows.end(), at, place);
        rows.push_back(row);
        at = place;
    }
    rows.insert(rows.end(), at, others.end());
    Rearrange(rows);
}

void TFileListModel::Rearrange(const std::vector<int>& order)
{
    if (std::is_sorted(order.begin(), order.end()))
        return;
    Q_EMIT AboutToArrange();
    Q_EMIT layoutAboutToBeChanged({}, VerticalSortHint);
    std::vector<int> newRows(order.size());
    TFileEntries entries;
    entries.reserve(order.size());
    for (const int row : order) {
        newRows[size_t(row)] = int(entries.size());
        entries.push_back(std::move(fEntries[size_t(row)]));
    }
    fEntries = std::move(entries);
    const QModelIndexList from = persistentIndexList();
    QModelIndexList to;
    to.reserve(from.size());
    for (const QModelIndex& old : from)
        to.push_back(index(newRows[size_t(old.row())], old.column()));
    changePersistentIndexList(from, to);
    Q_EMIT layoutChanged({}, VerticalSortHint);
    Q_EMIT Arranged(newRows);
}
