// A list of files in any of eight styles: the details list and the thumbnail list are made of it.
#pragma once

#include "controls/files/browser/FileViewLook.h"
#include "controls/files/browser/FolderBrowser.h"
#include "controls/files/list/FileListLayout.h"
#include "controls/files/thumbnails/ThumbnailMaker.h"

#include <QAbstractItemView>
#include <QElapsedTimer>
#include <QPointer>
#include <QVariantAnimation>

#include <optional>

class QHeaderView;

struct TColumnState
{
    bool Visible = true;
    int Index = 0; // in the collection of columns
    int Position = 0; // on the screen
    int Width = 0;
};

class TFileList : public QAbstractItemView
{
    Q_OBJECT
public:
    explicit TFileList(TViewStyle style, QWidget* parent = nullptr);
    ~TFileList() override;

    void SetBrowser(TFolderBrowser* browser); // shows and moves what the browser shows
    void SetFiles(TFileListModel* files); // a list by itself
    TFileListModel* Files() const { return fFiles; }

    // Items. Rows are in the order shown.
    int Count() const { return fFiles ? fFiles->Count() : 0; }
    QString PathAt(int row) const;
    bool BrowseTo(const QString& path); // of the browser

    // Selection. The selected row, path and file are those of one item, which a command for a single file takes: the
    // first picture, else the first file, else the first folder. Empty when there is none.
    int SelectedRow() const; // -1 when there is none
    QString SelectedPath() const;
    QString SelectedFile() const; // its name within the folder
    QStringList SelectedPaths() const; // in the order shown
    QList<TFile> SelectedFiles() const; // the same, for whoever does something to them
    int SelectedCount() const;
    qint64 SelectionSize() const; // sum of the files' sizes
    std::vector<int> SelectedRows() const;
    // For commands on files: folders are skipped where files are selected too, as by Select All.
    QStringList SelectedFilePaths() const;
    int SelectedFileCount() const;
    void SelectRow(int row); // selects it alone, focuses it and scrolls to it
    // Who deletes or moves away the selected files sees the next one, when these have left. After whatever else leaves,
    // nothing is selected in its place.
    void GoOnAfter(const QStringList& leaving);
    // Where a step leads: to the neighbour of the selected item, or of one that has left. -1: nowhere.
    int Next(int direction) const;
    bool SelectPath(const QString& path, bool center = true); // false when it isn't listed
    void SelectAlso(const QStringList& paths); // those that are listed
    void KeepSelected(const QStringList& paths); // and no others
    void SelectAll(); // with what a slow disk is still telling
    void selectAll() override;
    void DeselectAll();
    void InvertSelection();
    [[nodiscard]] bool ReadRest(); // of the folder, for what concerns all that is in it. False: the user stopped it

    // See ListCommands.h for what else users do with them.
    bool EditSelected(); // rename in place; false unless exactly one is selected
    bool IsEditing() const { return fEdited.isValid(); } // Qt forgets it when any row leaves
    void RereadAndRefresh(); // reads the folder again and keeps what is still right
    void Rebuild(); // makes the thumbnails anew, too

    // Presentation
    TViewStyle ViewStyle() const { return fLayout.Style; }
    void SetViewStyle(TViewStyle style);
    QSize CellSize() const { return fLayout.ThumbnailCell; } // of the styles with thumbnails
    void SetCellSize(QSize size);
    void SetItemBorder(int pixels);
    void SetDefaultNodeHeight(int pixels); // of the rows; 0: by the font
    void SetHideCaption(bool hide);
    void SetShowDetailedHint(bool show);
    void SetHotTrack(bool on);
    void SetHeaderInAllViews(bool show);
    void SetColors(const TFileViewColors& colors);
    TThumbnailMaker& Thumbnails() { return fThumbnails; }
    void SetThumbsManager(const TThumbsManager& manager);

    // Folders that open within the list, in the report style. All lists of the same files show what is in them.
    void SetFoldersExpandable(bool expandable);
    void SetExpanding(TFolderExpanding expanding) { fExpanding = expanding; }
    void SetExpanded(int row, bool expanded);
    bool Expands() const { return fFoldersExpandable && fLayout.Style == elsReport; }

    // Columns. That of the names takes the width that the others leave.
    QHeaderView* Header() const { return fHeader; }
    bool ShowsFacts() const; // a column that only the pictures can fill
    std::vector<TColumnState> ColumnStates() const;
    bool SetColumnStates(const std::vector<TColumnState>& states); // false, and no change, when they don't fit
    void AutoFitColumns();

    // Paints over a finished thumbnail: rating and label signs.
    std::function<void(QPainter& painter, const TFileEntry& file, const QRect& thumbnail)> OnItemThumbnailDraw;
    std::function<QString(const TFileEntry& file)> OnItemTold; // what these say, behind the name that is read aloud

    QRect visualRect(const QModelIndex& index) const override;
    void scrollTo(const QModelIndex& index, ScrollHint hint = EnsureVisible) override;
    QModelIndex indexAt(const QPoint& point) const override;

Q_SIGNALS:
    void ItemSelectionChanged(); // once for each change, however many items it concerns
    void ItemClick(const QString& path);
    void ItemDblClick(const QString& path); // a file; a folder is browsed to
    void ItemEnter(const QString& path); // Enter on a file
    void Editing(); // a name is being edited in place
    void Edited();
    void EditCancelled();
    void StructureChange();
    void EnumFinished(int count);
    void Expanded(int children);
    void Collapsed();

protected:
    virtual void ShowNewOrder() { scrollTo(SelectedCount() > 0 ? currentIndex() : IndexOf(0)); }
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void changeEvent(QEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    void scrollContentsBy(int dx, int dy) override;
    bool viewportEvent(QEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void startDrag(Qt::DropActions actions) override;
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dragMoveEvent(QDragMoveEvent* event) override;
    void dragLeaveEvent(QDragLeaveEvent* event) override;
    void dropEvent(QDropEvent* event) override;

    void reset() override;
    void updateGeometries() override;
    void selectionChanged(const QItemSelection& selected, const QItemSelection& deselected) override;
    void currentChanged(const QModelIndex& current, const QModelIndex& previous) override;
    void setSelection(const QRect& area, QItemSelectionModel::SelectionFlags command) override;
    QModelIndexList selectedIndexes() const override;
    QModelIndex moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers) override;
    void keyboardSearch(const QString& typed) override;
    QItemSelectionModel::SelectionFlags selectionCommand(const QModelIndex& index, const QEvent* event) const override;
    bool event(QEvent* event) override;
    bool edit(const QModelIndex& index, EditTrigger trigger, QEvent* event) override;
    void closeEditor(QWidget* editor, QAbstractItemDelegate::EndEditHint hint) override;
    int horizontalOffset() const override;
    int verticalOffset() const override;
    bool isIndexHidden(const QModelIndex&) const override { return false; }
    QRegion visualRegionForSelection(const QItemSelection& selection) const override;

private:
    QPoint Offset() const { return { horizontalOffset(), verticalOffset() }; }
    QScrollBar& MainBar() const; // of the direction in which the lines follow each other
    int PlaceOf(const QModelIndex& item) const; // in the view, likewise
    void ScrollUntil(const QModelIndex& item, int place);
    QRect VisibleArea() const { return QRect(Offset(), viewport()->size()); }
    QRect NameRect(int row) const; // in the viewport
    QModelIndex IndexOf(int row) const;
    int NameLeft() const; // of the name's column, in content coordinates
    int RoomForThumbnail(int column) const;
    void FitNameColumn();
    int UsualWidth(int column) const;
    int ColumnWidth(int column) const;
    int IndentOf(int row) const;
    QRect ExpandMarkRect(int row) const; // in the viewport; empty when it has none
    bool ExpandByKey(bool right);
    void ShowOpened();
    void TellUnread();
    qreal AppearanceOf(int row) const; // 0 to 1, while the rows of an opened folder come into view
    void ChooseColumns(const QPoint& place);
    void ShowColumn(int column, bool show);
    void AutoFitColumn(int column);
    void SortByColumn(int column);
    void ShowOrder();
    QString HintOf(int row) const;
    int RowBeginningWith(const QString& text, int from) const;
    bool OnPictureOrName(int row, QPoint point) const;
    void Open(int row, void (TFileList::*signal)(const QString&));
    QPixmap DragPicture(int count) const;
    QString DropFolder() const;
    void SetDropTarget(const QDropEvent& event);
    bool TypesIntoNothing();
    bool OrderNeedsFacts() const;
    void AskForThumbnails();
    void AskSoon();
    TItemState StateOf(int row) const;
    void PaintBand(QPainter& painter) const;
    void PaintCell(QPainter& painter, int row, const QRect& cell);
    void PaintRow(QPainter& painter, int row, const QRect& cell);
    void PaintPicture(QPainter& painter, int row, const QRect& area) const;
    void PaintState(QPainter& painter) const; // why the list is empty
    TThumbnailMaker::TWish WishOf(int row, bool factsOnly = false) const;
    void ChooseFile(const QString& path);
    void KeepPlace(const std::vector<bool>& leaving);
    void LeaveOut(const std::vector<bool>& rows);
    void TellLeftOut(const std::vector<int>& selected, const std::vector<bool>& leaving) const;
    void ShowCurrent();
    void LookElsewhere();
    void TakeSelection();
    std::vector<bool> RowsOf(const QStringList& paths) const;
    QItemSelection SelectionOf(const std::vector<bool>& rows) const;
    void StandStill();
    void GiveSelectionBack(const std::vector<int>& newRows);

    QPointer<TFolderBrowser> fBrowser;
    QPointer<TFileListModel> fFiles;
    TFileListLayout fLayout;
    TThumbnailMaker fThumbnails;
    QHeaderView* fHeader;
    std::vector<int> fColumnWidths; // also of the hidden ones. Those of the design go with the letters
    QTimer fAsk;
    QString fTyped;
    QElapsedTimer fTypedAt;
    QRect fBand; // the selection rectangle, in content coordinates
    QPoint fBandStart;
    QPersistentModelIndex fPressed;
    QRect fPressedCell; // where that was seen
    QPersistentModelIndex fAlone; // was selected last, or toggled: a range begins there
    QPersistentModelIndex fRangeStart, fRangeEnd; // chosen with Shift
    bool fDropsIntoRow = false;
    QPersistentModelIndex fDropRow;
    std::optional<QPoint> fDropPlace; // where the mouse chose these, in content coordinates
    QPersistentModelIndex fHotRow;
    QString fToCenter; // once the folder has been read
    QString fUnread; // the folder of which somebody has been told that
    QSet<QString> fLeaving; // by a command of this window
    bool fHasLostCurrent = false, fHasLostLast = false; // nothing is selected since, and the next one is the current
    std::vector<int> fSelectedRows; // while rows change places
    std::optional<int> fStandsAt; // the current one in the view, likewise
    QPersistentModelIndex fHeld; // stays in its place while the view gets wider and narrower
    int fHeldAt = 0, fHeldNow = 0; // that place, and the nearest to it that the last width allowed
    bool fShowCurrent = false; // when the rows stand
    QPersistentModelIndex fEdited;
    QElapsedTimer fEditedAndGone;
    bool fHeaderInAllViews = false;
    bool fDetailedHint = false;
    bool fHotTrack = false;
    TFileViewColors fColors;
    bool fFittingName = false;

    bool fFoldersExpandable = false;
    TFolderExpanding fExpanding;
    QString fOpening; // the folder whose entries are awaited
    std::pair<int, int> fAppearing; // first and last row
    QVariantAnimation fAppearance;
};

class TDetailsList : public TFileList
{
    Q_OBJECT
public:
    explicit TDetailsList(QWidget* parent = nullptr)
        : TFileList(elsReport, parent)
    { }
};

class TThumbnailList : public TFileList
{
    Q_OBJECT
public:
    explicit TThumbnailList(QWidget* parent = nullptr)
        : TFileList(elsThumbnail, parent)
    { }
};
