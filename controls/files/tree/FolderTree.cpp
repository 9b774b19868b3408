#include "controls/files/tree/FolderTree.h"

#include "controls/files/list/FileListDelegate.h"
#include "controls/files/transfer/FileOperations.h"
#include "controls/files/tree/FolderTreeModel.h"

#include <QDrag>
#include <QDragMoveEvent>
#include <QHeaderView>
#include <QMessageBox>
#include <QMimeData>
#include <QScrollBar>

namespace {

// A given row height that still leaves room for the icon and the text.
class TTreeDelegate : public TNameDelegate
{
public:
    using TNameDelegate::TNameDelegate;

    int Height = 0;

    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override
    {
        QSize size = TNameDelegate::sizeHint(option, index);
        size.setHeight(Height ? Height : size.height() + 4);
        return size;
    }
};

} // namespace

TFolderTree::TFolderTree(QWidget* parent)
    : QTreeView(parent)
    , fModel(new TFolderTreeModel(this))
{
    setModel(fModel);
    setItemDelegate(new TTreeDelegate(this));
    setHeaderHidden(true);
    setUniformRowHeights(true);
    setEditTriggers(EditKeyPressed);
    setDragEnabled(true);
    setAcceptDrops(true);
    setAutoExpandDelay(700);
    // Long names are reached by scrolling instead of being cut off.
    header()->setSectionResizeMode(QHeaderView::ResizeToContents);
    header()->setStretchLastSection(false);
    connect(fModel, &TFolderTreeModel::RenameFailed, this,
        [this](const QString& message) { QMessageBox::warning(this, tr("Rename"), message); });
    // Folders that are read later must not push the selected one out of sight, until the user looks elsewhere.
    fKeepInSight.setSingleShot(true);
    connect(&fKeepInSight, &QTimer::timeout, this, [this] { scrollTo(currentIndex()); });
    connect(fModel, &QAbstractItemModel::rowsInserted, this, [this] {
        if (fFollowed)
            fKeepInSight.start(0);
    });
    connect(verticalScrollBar(), &QAbstractSlider::actionTriggered, this, [this] { fFollowed = false; });
    connect(fModel, &TFolderTreeModel::Renamed, this, &TFolderTree::FollowRename);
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
    Show(browser->Folder());
}

QString TFolderTree::SelectedPath() const
{
    return fModel->Path(currentIndex());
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
    setCurrentIndex(index);
    fFollowing = false;
    fFollowed = true;
    scrollTo(index);
    Q_EMIT FolderChange(folder);
}

void TFolderTree::currentChanged(const QModelIndex& current, const QModelIndex& previous)
{
    QTreeView::currentChanged(current, previous);
    if (fFollowing || !current.isValid())
        return;
    fFollowed = false;
    QString folder = fModel->Path(current);
    if (fBrowser)
        fBrowser->BrowseTo(folder);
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

void TFolderTree::FollowRename(const QString& from, const QString& to)
{
    QString shown = fBrowser ? fBrowser->Folder() : QString();
    if (shown == from || shown.startsWith(from + QLatin1Char('/')))
        fBrowser->BrowseTo(to + shown.mid(from.size()));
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
    static_cast<TTreeDelegate*>(itemDelegate())->Height = pixels;
    scheduleDelayedItemsLayout();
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
    return currentIndex().isValid() && edit(currentIndex(), AllEditTriggers, nullptr);
}

void TFolderTree::CopyToClipboard()
{
    if (currentIndex().isValid())
        PutFilesOnClipboard({ SelectedPath() }, false);
}

void TFolderTree::CutToClipboard()
{
    if (currentIndex().isValid() && !fModel->IsRoot(currentIndex()))
        PutFilesOnClipboard({ SelectedPath() }, true);
}

void TFolderTree::PasteFromClipboard()
{
    if (currentIndex().isValid())
        PasteFiles(this, SelectedPath());
}

void TFolderTree::SelectedFilesDelete(bool permanently)
{
    if (currentIndex().isValid() && !fModel->IsRoot(currentIndex()))
        DeleteFiles(this, { SelectedPath() }, permanently);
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
    if (!currentIndex().isValid() || fModel->IsRoot(currentIndex()))
        return;
    auto* drag = new QDrag(this);
    drag->setMimeData(fModel->mimeData({ currentIndex() }));
    drag->setPixmap(currentIndex().data(Qt::DecorationRole).value<QIcon>().pixmap(32));
    drag->exec(Qt::CopyAction | Qt::MoveAction | Qt::LinkAction, Qt::CopyAction);
}

void TFolderTree::dragEnterEvent(QDragEnterEvent* event)
{
    if (event->mimeData()->hasUrls())
        event->acceptProposedAction();
}

void TFolderTree::dragMoveEvent(QDragMoveEvent* event)
{
    QTreeView::dragMoveEvent(event); // opens folders and scrolls at the edges
    QModelIndex index = indexAt(event->position().toPoint());
    if (event->mimeData()->hasUrls() && index.isValid() && !(event->source() == this && index == currentIndex()))
        event->acceptProposedAction();
    else
        event->ignore();
}

void TFolderTree::dropEvent(QDropEvent* event)
{
    QString folder = fModel->Path(indexAt(event->position().toPoint()));
    setState(NoState);
    viewport()->update();
    bool chosen = event->modifiers() & (Qt::ShiftModifier | Qt::ControlModifier);
    if (!folder.isEmpty())
        DropFiles(this, *event->mimeData(), folder, chosen ? event->proposedAction() : Qt::IgnoreAction);
    event->setDropAction(Qt::CopyAction);
    event->accept();
}
