#include "controls/files/tree/FolderTree.h"

#include "controls/commands/Messages.h"
#include "controls/files/transfer/FileOperations.h"
#include "controls/files/tree/FolderTreeModel.h"

#include <QDrag>
#include <QDragMoveEvent>
#include <QHeaderView>
#include <QMimeData>
#include <QScrollBar>

TFolderTree::TFolderTree(QWidget* parent)
    : QTreeView(parent)
    , fModel(new TFolderTreeModel(this))
{
    setUniformRowHeights(true); // first: hiding the header lays out the rows, which had no height
    setModel(fModel);
    setAccessibleName(tr("Folders"));
    MakeDelegate();
    setIndentation(16);
    setDropIndicatorShown(false);
    viewport()->setAttribute(Qt::WA_Hover);
    setHeaderHidden(true);
    setEditTriggers(NoEditTriggers); // but by command, which names what looks selected
    setDragEnabled(true);
    setAcceptDrops(true);
    // Long names are reached by scrolling instead of being cut off.
    header()->setSectionResizeMode(QHeaderView::ResizeToContents);
    header()->setStretchLastSection(false);
    connect(
        fModel, &TFolderTreeModel::RenameFailed, this,
        [this](const QString& message) { ShowWarning(this, tr("Rename"), message); },
        Qt::QueuedConnection); // after the editor has given the focus back
    connect(fModel, &QAbstractItemModel::dataChanged, viewport(), // Qt leaves out the marks beside the names
        qOverload<>(&QWidget::update));
    // Folders that are read later must not push the selected one out of sight, until the user looks elsewhere.
    fKeepInSight.setSingleShot(true);
    connect(&fKeepInSight, &QTimer::timeout, this, &TFolderTree::BringIntoSight);
    fOpenDropTarget.setSingleShot(true);
    fOpenDropTarget.setInterval(700);
    connect(&fOpenDropTarget, &QTimer::timeout, this, [this] { expand(fDropTarget); });
    connect(this, &QTreeView::expanded, this, &TFolderTree::ScrollToChildren);
    connect(fModel, &QAbstractItemModel::rowsInserted, this, [this] {
        if (fFollowed)
            fKeepInSight.start(0);
    });
    connect(verticalScrollBar(), &QAbstractSlider::actionTriggered, this, [this] { fFollowed = false; });
}

TFolderTree::~TFolderTree() = default;

void TFolderTree::SetBrowser(TFolderBrowser* browser)
{
    if (fBrowser)
        disconnect(fBrowser, nullptr, this, nullptr);
    fBrowser = browser;
    fModel->SetRootFolder(browser->RootFolder());
    connect(browser, &TFolderBrowser::RootChanged, this, &TFolderTree::Show);
    connect(browser, &TFolderBrowser::RootFolderChanged, this, [this] {
        fModel->SetRootFolder(fBrowser->RootFolder());
        Show(fBrowser->Folder());
    });
    connect(&browser->Files(), &TFileListModel::EnumFinished, this, [this] {
        if (!currentIndex().isValid() && fBrowser->Files().State() == fsReady) // it had gone, and is back
            Show(fBrowser->Folder());
    });
    connect(&browser->Files(), &QAbstractItemModel::rowsInserted, this, &TFolderTree::SeeSubfolders);
    Show(browser->Folder());
}

void TFolderTree::SeeSubfolders(const QModelIndex&, int first, int last)
{
    const TFileListModel& files = fBrowser->Files();
    const QModelIndex shown = currentIndex();
    if (files.Folder() == fModel->Path(shown) && !fModel->hasChildren(shown))
        for (int row = first; row <= last; ++row)
            if (files.Entry(row).IsFolder)
                return fModel->NoteSubfolders(shown);
}

// What a click beside the folders has left without its mark is no target for commands.
QModelIndex TFolderTree::Selected() const
{
    return selectionModel()->isSelected(currentIndex()) ? currentIndex() : QModelIndex();
}

QString TFolderTree::SelectedPath() const
{
    return fModel->Path(Selected());
}

bool TFolderTree::BrowseTo(const QString& path)
{
    return fBrowser && fBrowser->BrowseTo(path);
}

// Selects a folder that another control has browsed to.
void TFolderTree::Show(const QString& folder)
{
    if (folder.isEmpty() || SelectedPath() == folder)
        return;
    QModelIndex index = fModel->Find(folder, currentIndex());
    if (!index.isValid())
        return;
    fFollowing = true;
    setAutoScroll(false);
    setCurrentIndex(index);
    setAutoScroll(true);
    BringIntoSight();
    fFollowing = false;
    fFollowed = true;
    Q_EMIT FolderChange(folder);
}

void TFolderTree::BringIntoSight()
{
    for (QModelIndex above = currentIndex().parent(); above.isValid(); above = above.parent())
        expand(above);
    const QRect place = visualRect(currentIndex());
    const bool inSight = place.top() >= 0 && place.bottom() < viewport()->height();
    scrollTo(currentIndex(), fCenter && !inSight ? PositionAtCenter : EnsureVisible);
}

void TFolderTree::ScrollToChildren(const QModelIndex& folder)
{
    if (!fExpanding.ScrollsToChildren || fFollowing)
        return;
    QTimer::singleShot(0, this, [this, opened = QPersistentModelIndex(folder)] {
        if (!isExpanded(opened))
            return;
        scrollTo(fModel->index(fModel->rowCount(opened) - 1, 0, opened));
        scrollTo(opened);
    });
}

// Later, since the click that chose the folder is still being handled, and rows move.
void TFolderTree::ExpandOnFocus(const QModelIndex& current, const QModelIndex& previous)
{
    QTimer::singleShot(0, this, [this, now = QPersistentModelIndex(current), left = QPersistentModelIndex(previous)] {
        const QString path = fModel->Path(now) + '/';
        for (QModelIndex index = left; index.isValid() && !fModel->IsRoot(index); index = index.parent())
            if (!path.startsWith(fModel->Path(index) + '/'))
                collapse(index);
        expand(now);
    });
}

void TFolderTree::currentChanged(const QModelIndex& current, const QModelIndex& previous)
{
    QTreeView::currentChanged(current, previous);
    if (fExpanding.OnFocus)
        ExpandOnFocus(current, previous);
    if (fFollowing || !current.isValid())
        return;
    fFollowed = false;
    QString folder = fModel->Path(current);
    if (fBrowser && !fBrowser->BrowseTo(folder)) { // what is selected is what is shown
        QTimer::singleShot(0, this, [this] { Show(fBrowser->Folder()); });
        return;
    }
    Q_EMIT FolderChange(folder);
}

// When the folder shown is deleted, its neighbour isn't where the user wants to go: the lists say what happened.
void TFolderTree::rowsAboutToBeRemoved(const QModelIndex& parent, int start, int end)
{
    for (QModelIndex index = currentIndex(); index.isValid(); index = index.parent())
        if (index.parent() == parent && index.row() >= start && index.row() <= end) {
            setCurrentIndex({});
            break;
        }
    QTreeView::rowsAboutToBeRemoved(parent, start, end);
}

void TFolderTree::ScrollToSelected()
{
    scrollTo(currentIndex(), PositionAtCenter);
}

void TFolderTree::Refresh()
{
    fModel->Refresh();
}

void TFolderTree::SetDefaultNodeHeight(int pixels)
{
    fNodeHeight = pixels;
    scheduleDelayedItemsLayout();
}

void TFolderTree::SetColors(const TFileViewColors& colors)
{
    fColors = colors;
    viewport()->update();
}

void TFolderTree::SetHotTrack(bool on)
{
    fHotTrack = on;
}

void TFolderTree::SetLineMode(TTreeLineMode mode)
{
    fLineMode = mode;
    viewport()->update();
}

void TFolderTree::SetExpanding(TFolderExpanding expanding)
{
    fExpanding = expanding;
    setAnimated(expanding.Animated);
}

// The marks of selected folders reach to the edge.
void TFolderTree::resizeEvent(QResizeEvent* event)
{
    header()->setMinimumSectionSize(viewport()->width());
    QTreeView::resizeEvent(event);
}

// Commands

bool TFolderTree::EditSelected()
{
    return IsOnMovable() && edit(Selected(), AllEditTriggers, nullptr);
}

bool TFolderTree::IsOnMovable() const
{
    return Selected().parent().isValid();
}

QList<TFile> TFolderTree::SelectedFiles() const
{
    return Selected().isValid() ? QList<TFile> { fModel->File(Selected()) } : QList<TFile>();
}

void CopySelected(const TFolderTree& tree)
{
    PutFilesOnClipboard(tree.SelectedFiles(), false);
}

void CutSelected(const TFolderTree& tree)
{
    if (tree.IsOnMovable())
        PutFilesOnClipboard(tree.SelectedFiles(), true);
}

void PasteInto(TFolderTree& tree)
{
    if (!tree.SelectedPath().isEmpty())
        PasteFiles(&tree, tree.SelectedPath());
}

void DeleteSelected(TFolderTree& tree, bool permanently)
{
    if (tree.IsOnMovable())
        DeleteFiles(&tree, tree.SelectedFiles(), permanently);
}

bool TFolderTree::edit(const QModelIndex& index, EditTrigger trigger, QEvent* event)
{
    bool wasEditing = IsEditing();
    bool editing = QTreeView::edit(index, trigger, event);
    if (editing && !wasEditing && IsEditing())
        Q_EMIT Editing();
    return editing;
}

void TFolderTree::closeEditor(QWidget* editor, QAbstractItemDelegate::EndEditHint hint)
{
    QTreeView::closeEditor(editor, hint);
    if (hint == QAbstractItemDelegate::RevertModelCache)
        Q_EMIT EditCancelled();
    else
        Q_EMIT Edited();
}

// Drag and drop

void TFolderTree::startDrag(Qt::DropActions)
{
    if (!IsOnMovable())
        return;
    auto* drag = new QDrag(this);
    drag->setMimeData(fModel->mimeData({ Selected() }));
    drag->setPixmap(Selected().data(Qt::DecorationRole).value<QIcon>().pixmap(32));
    DragFiles(*drag, Qt::CopyAction | Qt::MoveAction | Qt::LinkAction);
}

void TFolderTree::dragEnterEvent(QDragEnterEvent* event)
{
    fDropPlace.reset();
    if (event->mimeData()->hasUrls())
        event->acceptProposedAction();
}

void TFolderTree::dragMoveEvent(QDragMoveEvent* event)
{
    QTreeView::dragMoveEvent(event); // scrolls at the edges
    const QPoint point = event->position().toPoint(), place = point + QPoint(horizontalOffset(), verticalOffset());
    const bool isStill = std::exchange(fDropPlace, place) == place; // and a key was pressed: other rows may have come
    const QModelIndex index = isStill ? QModelIndex(fDropTarget) : indexAt(point);
    const bool useful =
        event->mimeData()->hasUrls() && index.isValid() && !(event->source() == this && index == currentIndex());
    SetDropTarget(useful ? index : QModelIndex());
    if (useful)
        event->acceptProposedAction();
    else
        event->ignore();
}

void TFolderTree::dragLeaveEvent(QDragLeaveEvent* event)
{
    QTreeView::dragLeaveEvent(event);
    SetDropTarget({});
}

void TFolderTree::SetDropTarget(const QModelIndex& folder)
{
    if (fDropTarget == folder)
        return;
    fDropTarget = folder;
    fOpenDropTarget.start();
    viewport()->update();
}

// Into the folder that looks as if it would take the files, whatever lies under the mouse by now.
void TFolderTree::dropEvent(QDropEvent* event)
{
    const QString folder = fModel->Path(fDropTarget);
    SetDropTarget({});
    AcceptFiles(viewport(), *event, folder);
}
