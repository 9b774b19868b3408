#include "controls/files/list/FileList.h"

#include "controls/commands/Messages.h"
#include "controls/commands/Occasion.h"
#include "controls/files/disk/FileTypes.h"
#include "controls/files/list/ColumnTitles.h"
#include "controls/files/list/FileListAccess.h"
#include "controls/files/list/FileListDelegate.h"
#include "controls/widgets/ProgressWindow.h"

#include <QApplication>
#include <QClipboard>
#include <QHeaderView>
#include <QMenu>
#include <QScrollBar>

#include <atomic>
#include <thread>

namespace {

constexpr int AskAfter = 10; // milliseconds; scrolling asks for thumbnails no more often

enum TItemKind : uint8_t { ikPicture, ikFile, ikFolder, ikNone };

TItemKind KindOf(const TFileEntry& entry)
{
    return entry.IsFolder ? ikFolder : entry.Type->IsPicture ? ikPicture : ikFile;
}

} // namespace

TFileList::TFileList(TViewStyle style, QWidget* parent)
    : QAbstractItemView(parent)
    , fHeader(new TColumnTitles(*this))
{
    QAccessible::installFactory(MakeAccessibleFileList);
    fLayout.Style = style;
    auto* delegate = new TNameDelegate(this);
    delegate->OnNameRect = [this](const QModelIndex& index) { return NameRect(index.row()); };
    setItemDelegate(delegate);
    setSelectionMode(ExtendedSelection);
    setSelectionBehavior(SelectItems);
    setEditTriggers(NoEditTriggers); // but by command, which names what looks selected
    setDragEnabled(true);
    setAcceptDrops(true);
    setDragDropMode(DragDrop);
    setMouseTracking(true);
    viewport()->setAttribute(Qt::WA_Hover);

    fHeader->setSectionsClickable(true);
    fHeader->setSectionsMovable(true);
    fHeader->setFirstSectionMovable(true);
    fHeader->setSortIndicatorShown(true);
    fHeader->setHighlightSections(false);
    fHeader->setContextMenuPolicy(Qt::CustomContextMenu);
    fHeader->setMinimumSectionSize(24);
    connect(fHeader, &QHeaderView::customContextMenuRequested, this, &TFileList::ChooseColumns);
    connect(fHeader, &QHeaderView::sectionClicked, this, &TFileList::SortByColumn);
    connect(fHeader, &QHeaderView::sectionMoved, this, [this] { viewport()->update(); });
    connect(fHeader, &QHeaderView::sectionHandleDoubleClicked, this, &TFileList::AutoFitColumn);
    connect(fHeader, &QHeaderView::sectionResized, this, [this](int column, int, int width) {
        if (fFittingName) // within the layout
            return;
        const int own = width - RoomForThumbnail(column);
        if (width > 0) // a hidden column keeps its width
            fColumnWidths[size_t(column)] = own == UsualWidth(column) ? fFiles->Columns()[size_t(column)].Width : own;
        scheduleDelayedItemsLayout();
    });

    fAppearance.setStartValue(0.0);
    fAppearance.setEndValue(1.0);
    connect(&fAppearance, &QVariantAnimation::valueChanged, viewport(), qOverload<>(&QWidget::update));

    connect(QApplication::clipboard(), &QClipboard::dataChanged, viewport(), qOverload<>(&QWidget::update));
    // The selection is strong while the list or its titles have the keys.
    connect(qApp, &QApplication::focusChanged, viewport(), qOverload<>(&QWidget::update));

    fAsk.setSingleShot(true);
    fAsk.setInterval(AskAfter);
    connect(&fAsk, &QTimer::timeout, this, &TFileList::AskForThumbnails);
    connect(&fThumbnails, &TThumbnailMaker::Made, this,
        [this](const QString& path, qint64 modified, const std::shared_ptr<const TPictureFacts>& facts) {
            fFiles->SetFacts(path, modified, facts);
        });
    connect(&fThumbnails, &TThumbnailMaker::Outdated, this, [this] {
        if (fFiles)
            fFiles->LookSoon();
    });
    connect(&fThumbnails, &TThumbnailMaker::Finished, this, [this] {
        if (OrderNeedsFacts()) // of the next files
            AskSoon();
    });
    connect(this, &QAbstractItemView::clicked, this,
        [this](const QModelIndex& index) { Q_EMIT ItemClick(PathAt(index.row())); });
}

TFileList::~TFileList() = default;

void TFileList::SetBrowser(TFolderBrowser* browser)
{
    if (fBrowser)
        disconnect(fBrowser, nullptr, this, nullptr);
    fBrowser = browser;
    SetFiles(&browser->Files());
    connect(browser, &TFolderBrowser::FileChosen, this, &TFileList::ChooseFile);
    connect(browser, &TFolderBrowser::RootChanging, this, [this] { fToCenter.clear(); });
}

void TFileList::SetFiles(TFileListModel* files)
{
    if (fFiles)
        disconnect(fFiles, nullptr, this, nullptr);
    fFiles = files;
    for (size_t column = fColumnWidths.size(); column < files->Columns().size(); ++column)
        fColumnWidths.push_back(files->Columns()[column].Width);
    setModel(files);
    fHeader->setModel(files);
    for (int column = 0; column < fHeader->count(); ++column) {
        fHeader->resizeSection(column, ColumnWidth(column) + RoomForThumbnail(column));
        if (!files->Columns()[size_t(column)].Shown)
            fHeader->hideSection(column);
    }
    ShowOrder();
    connect(files, &TFileListModel::OrderChanged, this, &TFileList::ShowOrder);
    connect(files, &TFileListModel::Sorted, this, &TFileList::ShowCurrent);
    connect(files, &TFileListModel::AboutToArrange, this, &TFileList::TakeSelection);
    connect(files, &TFileListModel::Arranged, this, &TFileList::GiveSelectionBack);
    connect(files, &TFileListModel::AboutToRemove, this, &TFileList::KeepPlace);
    connect(files, &TFileListModel::Unseen, this, &TFileList::LeaveOut);
    connect(files, &TFileListModel::dataChanged, this, [this](const QModelIndex& first) {
        if (first.column() == fcName) // the file itself, not only what is known of it: its thumbnail is old
            AskSoon();
    });
    connect(files, &TFileListModel::StructureChange, this, &TFileList::StructureChange);
    connect(files, &TFileListModel::EnumFinished, this, [this](int count) {
        if (!fToCenter.isEmpty() && SelectedCount() == 0)
            SelectPath(fToCenter);
        if (!fToCenter.isEmpty())
            scrollTo(IndexOf(fFiles->RowOf(std::exchange(fToCenter, QString()))), PositionAtCenter);
        viewport()->update(); // an empty list says why it is empty
        Q_EMIT EnumFinished(count);
        ShowOpened();
    });
    connect(
        files, &TFileListModel::RenameFailed, this,
        [this](const QString& message) {
            if (isVisible())
                ShowWarning(this, tr("Rename"), message);
        },
        Qt::QueuedConnection); // after the editor has given the focus back
    connect(files, &TFileListModel::EnumFinished, this, &TFileList::TellUnread, Qt::QueuedConnection);
}

// Once, until it has been read.
void TFileList::TellUnread()
{
    const QString sentence = tr("This folder can't be read to its end at the moment. The list may lack files.");
    const QString unread = fFiles->State() == fsFailed && Count() > 0 ? fFiles->Folder() : QString();
    if (unread == fUnread || (!unread.isEmpty() && !isVisible()))
        return;
    if (const QString before = std::exchange(fUnread, unread); !before.isEmpty())
        TakeBackFailures(tr("Browse"), sentence, { before });
    if (!unread.isEmpty())
        ShowFailures(this, tr("Browse"), sentence, { unread });
}

QModelIndex TFileList::IndexOf(int row) const
{
    return row >= 0 && row < Count() ? fFiles->index(row, fcName) : QModelIndex();
}

QString TFileList::PathAt(int row) const
{
    return row >= 0 && row < Count() ? fFiles->Path(row) : QString();
}

bool TFileList::BrowseTo(const QString& path)
{
    return fBrowser && fBrowser->BrowseTo(path);
}

// Selection. Only the cells of the first column are ever selected; they stand for their rows.

std::vector<int> TFileList::SelectedRows() const
{
    std::vector<int> rows;
    if (selectionModel())
        for (const QItemSelectionRange& range : selectionModel()->selection())
            for (int row = range.top(); row <= range.bottom(); ++row)
                rows.push_back(row);
    std::sort(rows.begin(), rows.end());
    return rows;
}

int TFileList::SelectedCount() const
{
    int count = 0;
    if (selectionModel())
        for (const QItemSelectionRange& range : selectionModel()->selection())
            count += range.height();
    return count;
}

int TFileList::SelectedRow() const
{
    std::pair first(ikNone, -1);
    if (selectionModel())
        for (const QItemSelectionRange& range : selectionModel()->selection())
            for (int row = range.top(); row <= range.bottom(); ++row) {
                const TItemKind kind = KindOf(fFiles->Entry(row));
                first = std::min(first, { kind, row });
                if (kind == ikPicture)
                    break;
            }
    return first.second;
}

QString TFileList::SelectedPath() const
{
    return PathAt(SelectedRow());
}

QString TFileList::SelectedFile() const
{
    int row = SelectedRow();
    return row < 0 ? QString() : fFiles->Entry(row).Name;
}

QStringList TFileList::SelectedPaths() const
{
    QStringList paths;
    for (int row : SelectedRows())
        paths.push_back(PathAt(row));
    return paths;
}

QStringList TFileList::SelectedFilePaths() const
{
    std::vector<int> rows = SelectedRows();
    if (SelectedFileCount() < int(rows.size()))
        std::erase_if(rows, [this](int row) { return fFiles->Entry(row).IsFolder; });
    QStringList paths;
    for (const int row : rows)
        paths += PathAt(row);
    return paths;
}

int TFileList::SelectedFileCount() const
{
    int files = 0;
    if (selectionModel())
        for (const QItemSelectionRange& range : selectionModel()->selection())
            for (int row = range.top(); row <= range.bottom(); ++row)
                files += !fFiles->Entry(row).IsFolder;
    return files > 0 ? files : SelectedCount();
}

QList<TFile> TFileList::SelectedFiles() const
{
    const auto rows = SelectedRows();
    QList<TFile> files;
    files.reserve(qsizetype(rows.size()));
    for (const int row : rows)
        files += fFiles->Entry(row).File();
    return files;
}

qint64 TFileList::SelectionSize() const
{
    qint64 size = 0;
    for (int row : SelectedRows())
        size += fFiles->Entry(row).Size;
    return size;
}

QModelIndexList TFileList::selectedIndexes() const
{
    QModelIndexList indexes;
    for (int row : SelectedRows())
        indexes.push_back(IndexOf(row));
    return indexes;
}

void TFileList::SelectRow(int row)
{
    QModelIndex index = IndexOf(row);
    if (!index.isValid())
        return;
    setCurrentIndex(index); // from here Shift selects on
    scrollTo(index);
}

// What is selected by a command doesn't depend on the keys that are held.
QItemSelectionModel::SelectionFlags TFileList::selectionCommand(const QModelIndex& index, const QEvent* event) const
{
    return event ? QAbstractItemView::selectionCommand(index, event) : QItemSelectionModel::ClearAndSelect;
}

bool TFileList::SelectPath(const QString& path, bool center)
{
    int row = fFiles ? fFiles->RowOf(path) : -1;
    if (row < 0)
        return false;
    SelectRow(row);
    if (center)
        scrollTo(IndexOf(row), PositionAtCenter);
    fShowCurrent = fFiles->Sorting();
    return true;
}

// With one more that is false.
std::vector<bool> TFileList::RowsOf(const QStringList& paths) const
{
    std::vector<bool> rows(size_t(Count()) + 1, false);
    for (const QString& path : paths)
        if (const int row = fFiles ? fFiles->RowOf(path) : -1; row >= 0)
            rows[size_t(row)] = true;
    return rows;
}

void TFileList::SelectAlso(const QStringList& paths)
{
    selectionModel()->select(SelectionOf(RowsOf(paths)), QItemSelectionModel::Select);
}

void TFileList::KeepSelected(const QStringList& paths)
{
    const std::vector<bool> rows = RowsOf(paths);
    std::vector<bool> kept(rows.size(), false);
    for (const int row : SelectedRows())
        kept[size_t(row)] = rows[size_t(row)];
    selectionModel()->select(SelectionOf(kept), QItemSelectionModel::ClearAndSelect);
}

void TFileList::ChooseFile(const QString& path)
{
    SelectPath(path);
    if (fFiles->State() == fsReading)
        fToCenter = path; // what is read later moves it; on a slow disk it comes later itself
}

void TFileList::selectAll()
{
    SelectAll();
}

bool TFileList::ReadRest()
{
    constexpr int Moment = 100, LookAgain = 10; // milliseconds
    // Where it is only read again, as often on network drives, a window would take the keys that come next.
    if (!fFiles || fFiles->FinishReading(Moment) || fFiles->State() != fsReading)
        return true;
    std::atomic<bool> isRead = false;
    const QObject end;
    connect(fFiles, &TFileListModel::EnumFinished, &end, [&isRead] { isRead = true; });
    const auto wait = [&](TWorker& worker) {
        while (!isRead && !worker.Stopped())
            std::this_thread::sleep_for(std::chrono::milliseconds(LookAgain));
    };
    return WaitWithProgress(this, tr("Reading the folder"), wait);
}

void TFileList::SelectAll()
{
    if (ReadRest() && Count() > 0)
        selectionModel()->select(QItemSelection(IndexOf(0), IndexOf(Count() - 1)), QItemSelectionModel::ClearAndSelect);
}

void TFileList::DeselectAll()
{
    clearSelection();
}

void TFileList::InvertSelection()
{
    if (ReadRest() && Count() > 0)
        selectionModel()->select(QItemSelection(IndexOf(0), IndexOf(Count() - 1)), QItemSelectionModel::Toggle);
}

void TFileList::selectionChanged(const QItemSelection& selected, const QItemSelection& deselected)
{
    QAbstractItemView::selectionChanged(selected, deselected);
    const QItemSelection& now = selectionModel()->selection();
    if (now.size() == 1 && now.first().height() == 1)
        fAlone = now.first().topLeft();
    viewport()->update();
    TellSelectedFiles(*this, selected, deselected);
    if (!selected.isEmpty()) {
        fHeld = QPersistentModelIndex();
        fHasLostCurrent = fHasLostLast = false;
        fFiles->HasStepped(selected);
    }
    Q_EMIT ItemSelectionChanged();
}

// Another folder: the selection model forgets silently.
void TFileList::reset()
{
    QAbstractItemView::reset();
    verticalScrollBar()->setValue(0);
    Q_EMIT ItemSelectionChanged();
}

// Qt would follow each selected row by itself.
void TFileList::TakeSelection()
{
    fSelectedRows = SelectedRows();
    fStandsAt.reset();
    if (!fSelectedRows.empty()) {
        int row = currentIndex().row();
        while (fHasLostCurrent && selectionModel()->isSelected(IndexOf(row - 1)))
            --row; // the next one takes the place of what leaves before it
        if (visualRect(IndexOf(row)).intersects(viewport()->rect()))
            fStandsAt = PlaceOf(IndexOf(row));
    }
    const QSignalBlocker silent(selectionModel());
    selectionModel()->clearSelection();
}

// As RowsOf answers them.
QItemSelection TFileList::SelectionOf(const std::vector<bool>& rows) const
{
    QItemSelection selection;
    for (int row = 0; row < Count(); ++row) {
        const int first = row;
        while (rows[size_t(row)])
            ++row;
        if (row > first)
            selection.append(QItemSelectionRange(IndexOf(first), IndexOf(row - 1)));
    }
    return selection;
}

// What is selected and seen stays where it is in the view, whatever comes or goes before it.
void TFileList::StandStill()
{
    if (!fStandsAt || !currentIndex().isValid())
        return;
    if (fLayout.Count != Count())
        updateGeometries();
    ScrollUntil(currentIndex(), *fStandsAt);
}

void TFileList::GiveSelectionBack(const std::vector<int>& newRows)
{
    StandStill();
    if (fSelectedRows.empty())
        return;
    std::vector<bool> selected(newRows.size() + 1, false);
    for (const int row : std::exchange(fSelectedRows, {}))
        selected[size_t(newRows[size_t(row)])] = true;
    const QSignalBlocker silent(selectionModel());
    selectionModel()->select(SelectionOf(selected), QItemSelectionModel::Select);
}

int TFileList::Next(int direction) const
{
    const int place = currentIndex().row();
    if (SelectedCount() > 0 || place < 0)
        return SelectedRow() + direction < Count() ? SelectedRow() + direction : -1;
    const int next = fHasLostLast ? place + 1 : place; // the place of the one that has left
    return direction < 0 ? next - 1 : next < Count() ? next : -1;
}

void TFileList::GoOnAfter(const QStringList& leaving)
{
    fLeaving = { leaving.begin(), leaving.end() };
}

void TFileList::LeaveOut(const std::vector<bool>& rows)
{
    const std::vector<int> selected = SelectedRows();
    std::vector<bool> staying(rows.size() + 1, false);
    for (const int row : selected)
        staying[size_t(row)] = !rows[size_t(row)];
    if (std::ranges::count(staying, true) == std::ssize(selected))
        return;
    TellLeftOut(selected, rows);
    selectionModel()->select(SelectionOf(staying), QItemSelectionModel::ClearAndSelect);
    if (SelectedCount() > 0) // else the next step goes on from there: quick keys mean what follows
        selectionModel()->setCurrentIndex(IndexOf(SelectedRow()), QItemSelectionModel::NoUpdate);
}

void TFileList::TellLeftOut(const std::vector<int>& selected, const std::vector<bool>& leaving) const
{
    QStringList paths;
    for (const int row : selected)
        if (leaving[size_t(row)] && !fLeaving.contains(PathAt(row)))
            paths += PathAt(row);
    if (paths.size() == std::ssize(selected) && !paths.isEmpty()) // then nothing is done, and this note stays
        return ShowNote(*window(),
            tr("%1 chosen file(s) have just been moved, removed or replaced, and are left out.").arg(paths.size()));
    const TOccasion later(TOccasion::News); // the command goes on
    ShowFailures(window(), tr("Selection"),
        tr("These files were chosen, but have just been moved, removed or replaced. They are left out."), paths);
}

// The focus goes to what stays selected, else to the neighbour of what leaves, so that one can go on from there.
void TFileList::KeepPlace(const std::vector<bool>& leaving)
{
    if (IsEditing() && leaving[size_t(fEdited.row())]) {
        fEditedAndGone.start();
        closeEditor(indexWidget(fEdited), QAbstractItemDelegate::RevertModelCache);
    }
    const std::vector<int> selected = SelectedRows();
    if (MovedFiles().CommandIsBeginning())
        TellLeftOut(selected, leaving);
    if (!selected.empty() && std::ranges::all_of(selected, [&](int row) {
            return leaving[size_t(row)] && fLeaving.contains(PathAt(row));
        }))
        QTimer::singleShot(0, this, [this] {
            if (SelectedCount() == 0)
                SelectRow(currentIndex().row());
        });
    for (int row = 0; row < int(leaving.size()) && !fLeaving.isEmpty(); ++row)
        if (leaving[size_t(row)])
            fLeaving.remove(PathAt(row)); // what comes back leaves for other reasons

    int row = currentIndex().row();
    if (row < 0 || !leaving[size_t(row)])
        return;
    std::vector<int> staying = selected;
    std::erase_if(staying, [&](int other) { return leaving[size_t(other)]; });
    if (!staying.empty()) {
        const int nearest = std::ranges::min(staying, {}, [row](int other) { return std::abs(other - row); });
        selectionModel()->setCurrentIndex(IndexOf(nearest), QItemSelectionModel::NoUpdate);
        return;
    }
    fHasLostCurrent = true;
    int next = row;
    while (next < int(leaving.size()) && leaving[size_t(next)])
        ++next;
    fHasLostLast = next == int(leaving.size());
    if (fHasLostLast)
        for (next = row; next >= 0 && leaving[size_t(next)];)
            --next;
    selectionModel()->setCurrentIndex(IndexOf(next), QItemSelectionModel::NoUpdate);
}

// Commands

bool TFileList::EditSelected()
{
    if (SelectedCount() != 1)
        return false;
    QModelIndex index = IndexOf(SelectedRow());
    scrollTo(index);
    return edit(index, AllEditTriggers, nullptr);
}

void TFileList::RereadAndRefresh()
{
    if (fFiles)
        fFiles->RereadAndRefresh();
}

void TFileList::Rebuild()
{
    fThumbnails.Clear();
    RereadAndRefresh();
    AskSoon();
    viewport()->update();
}
