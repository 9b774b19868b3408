#include "controls/files/list/FileListAccess.h"

#include "controls/files/list/FileList.h"
#include "controls/widgets/AccessibleItem.h"

#include <QAccessibleWidget>
#include <QHeaderView>

namespace {

std::vector<int> ColumnsOf(const TFileList& list) // as they stand on the screen
{
    if (!ShowsColumns(list.ViewStyle()))
        return { fcName };
    std::vector<int> columns;
    const QHeaderView& header = *list.Header();
    for (int place = 0; place < header.count(); ++place)
        if (const int column = header.logicalIndex(place); !header.isSectionHidden(column))
            columns.push_back(column);
    return columns;
}

// A cell of a file's row; without a row, the title of its column; without both, of a file that has gone.
class TAccessibleCell : public TAccessibleItem, public QAccessibleTableCellInterface
{
public:
    TAccessibleCell(TFileList& list, const QModelIndex& place, int column)
        : fList(&list)
        , fIsTitle(!place.isValid() && column >= 0)
        , fPlace(place)
        , fColumn(column)
    { }

    bool isValid() const override { return fList && (fIsTitle || fPlace.isValid()); }
    QAccessibleInterface* parent() const override { return QAccessible::queryAccessibleInterface(fList); }

    QString text(QAccessible::Text kind) const override
    {
        if (kind != QAccessible::Name || !isValid())
            return {};
        const TFileListModel& files = *fList->Files();
        if (fIsTitle)
            return files.Columns()[size_t(fColumn)].Title;
        const bool hasSigns = fColumn == fcName && fList->OnItemTold;
        return files.Text(fPlace.row(), fColumn) + (hasSigns ? fList->OnItemTold(files.Entry(fPlace.row())) : "");
    }
    QAccessible::Role role() const override
    {
        const bool inTable = fList && ShowsColumns(fList->ViewStyle());
        return fIsTitle ? QAccessible::ColumnHeader : inTable ? QAccessible::Cell : QAccessible::ListItem;
    }
    QRect rect() const override;
    QAccessible::State state() const override;
    void* interface_cast(QAccessible::InterfaceType type) override
    {
        return type == QAccessible::TableCellInterface ? static_cast<QAccessibleTableCellInterface*>(this) : nullptr;
    }

    bool isSelected() const override { return isValid() && fList->selectionModel()->isSelected(NameIndex()); }
    QList<QAccessibleInterface*> columnHeaderCells() const override
    {
        const bool hasTitle = !fIsTitle && isValid() && ShowsColumns(fList->ViewStyle());
        return hasTitle ? QList { parent()->child(columnIndex()) } : QList<QAccessibleInterface*>();
    }
    QList<QAccessibleInterface*> rowHeaderCells() const override { return {}; }
    int columnIndex() const override
    {
        const std::vector<int> columns = ColumnsOf(*fList);
        return int(std::ranges::find(columns, fColumn) - columns.begin());
    }
    int rowIndex() const override { return fPlace.row(); } // -1 is the titles'
    int columnExtent() const override { return 1; }
    int rowExtent() const override { return 1; }
    QAccessibleInterface* table() const override { return parent(); }

private:
    QModelIndex NameIndex() const { return fPlace.sibling(fPlace.row(), fcName); }

    const QPointer<TFileList> fList;
    const bool fIsTitle;
    const QPersistentModelIndex fPlace;
    const int fColumn; // in the model
};

// Its children are the titles of the columns shown, and then the cells, row by row.
class TAccessibleFileList : public QAccessibleWidget, public QAccessibleTableInterface
{
public:
    explicit TAccessibleFileList(TFileList& list)
        : QAccessibleWidget(&list, QAccessible::List)
        , fList(list)
    { }
    ~TAccessibleFileList() override
    {
        for (const QAccessible::Id id : std::as_const(fCells))
            QAccessible::deleteAccessibleInterface(id);
    }

    bool IsTable() const { return ShowsColumns(fList.ViewStyle()); }

    std::vector<int> Columns() const { return ColumnsOf(fList); }

    QAccessibleInterface* Cell(int row, int column) const
    {
        if (!fList.Files() || row >= fList.Count())
            return nullptr;
        const QModelIndex place = row < 0 ? QModelIndex() : fList.Files()->index(row, column);
        QAccessible::Id& id = fCells[{ place, row < 0 ? column : -1 }];
        if (!id)
            id = QAccessible::registerAccessibleInterface(new TAccessibleCell(fList, place, column));
        return QAccessible::accessibleInterface(id);
    }

    QString text(QAccessible::Text kind) const override
    {
        const QString text = QAccessibleWidget::text(kind);
        if (kind == QAccessible::Name && text.isEmpty())
            return TFileList::tr("Files");
        const bool saysWhy = kind == QAccessible::Description && fList.Files() && fList.Count() == 0;
        return saysWhy ? fList.Files()->EmptyText() : text;
    }
    QAccessible::Role role() const override { return IsTable() ? QAccessible::Table : QAccessible::List; }
    QAccessible::State state() const override
    {
        QAccessible::State state = QAccessibleWidget::state();
        state.multiSelectable = true;
        return state;
    }
    void* interface_cast(QAccessible::InterfaceType type) override
    {
        return type == QAccessible::TableInterface ? static_cast<QAccessibleTableInterface*>(this)
                                                   : QAccessibleWidget::interface_cast(type);
    }

    int childCount() const override { return (fList.Count() + IsTable()) * int(Columns().size()); }
    QAccessibleInterface* child(int index) const override
    {
        const std::vector<int> columns = Columns();
        if (index < 0 || columns.empty())
            return nullptr;
        const int width = int(columns.size());
        return Cell(index / width - IsTable(), columns[size_t(index % width)]);
    }
    int indexOfChild(const QAccessibleInterface* child) const override
    {
        const auto* cell = dynamic_cast<const TAccessibleCell*>(child);
        const int column = cell && cell->isValid() ? cell->columnIndex() : -1;
        return column < 0 ? -1 : (cell->rowIndex() + IsTable()) * int(Columns().size()) + column;
    }
    QAccessibleInterface* childAt(int x, int y) const override
    {
        const QPoint point = fList.viewport()->mapFromGlobal(QPoint(x, y));
        const int row = fList.indexAt(point).row();
        const int column = IsTable() ? fList.Header()->logicalIndexAt(point.x()) : int(fcName);
        return row < 0 || column < 0 ? nullptr : Cell(row, column);
    }
    QAccessibleInterface* focusChild() const override
    {
        const int row = fList.currentIndex().row();
        return row < 0 || !fList.hasFocus() ? nullptr : Cell(row, fcName);
    }

    QAccessibleInterface* caption() const override { return nullptr; }
    QAccessibleInterface* summary() const override { return nullptr; }
    QAccessibleInterface* cellAt(int row, int column) const override
    {
        const std::vector<int> columns = Columns();
        const bool isThere = row >= 0 && row < fList.Count() && column >= 0 && column < int(columns.size());
        return isThere ? Cell(row, columns[size_t(column)]) : Cell(-1, -1); // Qt looks into it in any case
    }
    int selectedCellCount() const override { return fList.SelectedCount(); }
    QList<QAccessibleInterface*> selectedCells() const override
    {
        QList<QAccessibleInterface*> cells;
        for (const int row : fList.SelectedRows())
            cells.push_back(Cell(row, fcName));
        return cells;
    }
    QString columnDescription(int column) const override
    {
        const std::vector<int> columns = Columns();
        return column < 0 || column >= int(columns.size())
            ? QString()
            : fList.Files()->Columns()[size_t(columns[size_t(column)])].Title;
    }
    QString rowDescription(int row) const override
    {
        return row >= 0 && row < fList.Count() ? fList.Files()->Text(row, fcName) : QString();
    }
    int selectedColumnCount() const override { return 0; }
    int selectedRowCount() const override { return fList.SelectedCount(); }
    int columnCount() const override { return int(Columns().size()); }
    int rowCount() const override { return fList.Count(); }
    QList<int> selectedColumns() const override { return {}; }
    QList<int> selectedRows() const override
    {
        const std::vector<int> rows = fList.SelectedRows();
        return { rows.begin(), rows.end() };
    }
    bool isColumnSelected(int) const override { return false; }
    bool isRowSelected(int row) const override { return fList.selectionModel()->isSelected(NameIndex(row)); }
    bool selectRow(int row) override { return Select(row, QItemSelectionModel::Select); }
    bool selectColumn(int) override { return false; }
    bool unselectRow(int row) override { return Select(row, QItemSelectionModel::Deselect); }
    bool unselectColumn(int) override { return false; }

    void modelChange(QAccessibleTableModelChangeEvent*) override // the others go with their files
    {
        fCells.removeIf([](const auto& cell) {
            const auto& [place, title] = cell.key();
            const bool gone = title < 0 && !place.isValid();
            if (gone)
                QAccessible::deleteAccessibleInterface(cell.value());
            return gone;
        });
    }

private:
    QModelIndex NameIndex(int row) const { return fList.Files()->index(row, fcName); }
    bool Select(int row, QItemSelectionModel::SelectionFlags how)
    {
        if (row < 0 || row >= fList.Count())
            return false;
        fList.selectionModel()->select(NameIndex(row), how);
        return true;
    }

    TFileList& fList;
    mutable QHash<std::pair<QPersistentModelIndex, int>, QAccessible::Id> fCells; // a title by its column
};
QRect TAccessibleCell::rect() const
{
    if (!isValid())
        return {};
    const QHeaderView& header = *fList->Header();
    QRect cell = fIsTitle ? header.viewport()->rect() : fList->visualRect(fPlace);
    if (ShowsColumns(fList->ViewStyle())) {
        cell.setLeft(header.sectionViewportPosition(fColumn));
        cell.setWidth(header.sectionSize(fColumn));
    }
    return cell.translated((fIsTitle ? header.viewport() : fList->viewport())->mapToGlobal(QPoint()));
}

QAccessible::State TAccessibleCell::state() const
{
    QAccessible::State state;
    state.invalid = !isValid();
    if (state.invalid || fIsTitle)
        return state;
    state.focusable = state.selectable = state.multiSelectable = true;
    state.selected = isSelected();
    state.focused = fList->hasFocus() && fList->currentIndex() == fPlace;
    const QWidget& view = *fList->viewport();
    state.offscreen = state.invisible = !rect().intersects({ view.mapToGlobal(QPoint()), view.size() });
    state.expandable = fList->Expands() && fList->Files()->Entry(fPlace.row()).IsFolder;
    state.expanded = state.expandable && fList->Files()->IsExpanded(fPlace.row());
    state.collapsed = state.expandable && !state.expanded;
    return state;
}

} // namespace

QAccessibleInterface* MakeAccessibleFileList(const QString&, QObject* object)
{
    auto* list = qobject_cast<TFileList*>(object);
    return list ? new TAccessibleFileList(*list) : nullptr;
}

void TellFocusedFile(TFileList& list)
{
    if (!QAccessible::isActive() || list.IsEditing())
        return;
    if (QAccessibleInterface* file = QAccessible::queryAccessibleInterface(&list)->focusChild()) {
        QAccessibleEvent event(file, QAccessible::Focus);
        QAccessible::updateAccessibility(&event);
    }
}

// The first of each tells enough: a list may have a hundred thousand.
void TellSelectedFiles(TFileList& list, const QItemSelection& selected, const QItemSelection& deselected)
{
    if (!QAccessible::isActive())
        return;
    const auto& files = static_cast<TAccessibleFileList&>(*QAccessible::queryAccessibleInterface(&list));
    const auto tell = [&files](const QItemSelection& changed, QAccessible::Event what) {
        if (changed.isEmpty() || changed.first().top() < 0)
            return;
        QAccessibleEvent event(files.Cell(changed.first().top(), fcName), what);
        QAccessible::updateAccessibility(&event);
    };
    tell(deselected, QAccessible::SelectionRemove);
    tell(selected, QAccessible::SelectionAdd);
    QAccessibleEvent event(&list, QAccessible::SelectionWithin);
    QAccessible::updateAccessibility(&event);
}
