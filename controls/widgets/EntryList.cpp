#include "controls/widgets/EntryList.h"

#include <QKeyEvent>
#include <QPainter>
#include <QScrollBar>

TEntryList::TEntryList(const QString& emptyText, QWidget* parent)
    : QListView(parent)
    , fEmptyText(emptyText)
{
    setModel(&fModel);
    setUniformItemSizes(true);
    setSelectionMode(ExtendedSelection);
    setEditTriggers(NoEditTriggers);
    setTextElideMode(Qt::ElideMiddle);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    connect(selectionModel(), &QItemSelectionModel::selectionChanged, this, &TEntryList::Changed);
    connect(selectionModel(), &QItemSelectionModel::currentChanged, this, &TEntryList::Changed);
}

std::vector<int> TEntryList::SelectedRows() const
{
    std::vector<int> rows;
    for (const QItemSelectionRange& range : selectionModel()->selection())
        for (int row = range.top(); row <= range.bottom(); ++row)
            rows.push_back(row);
    std::ranges::sort(rows);
    return rows;
}

int TEntryList::SelectionCount() const
{
    int count = 0;
    for (const QItemSelectionRange& range : selectionModel()->selection())
        count += range.height();
    return count;
}

int TEntryList::ChosenRow() const
{
    if (selectionModel()->isSelected(currentIndex()))
        return currentIndex().row();
    return SelectionCount() > 0 ? SelectedRows().front() : -1;
}

void TEntryList::Replace(const QStringList& entries, const std::vector<int>& selected, int current)
{
    const int top = verticalScrollBar()->value();
    fModel.setStringList(entries);
    doItemsLayout();
    verticalScrollBar()->setValue(top);
    QItemSelection selection;
    for (size_t first = 0, last = 0; first < selected.size(); first = ++last) {
        while (last + 1 < selected.size() && selected[last + 1] == selected[last] + 1)
            ++last;
        selection.select(fModel.index(selected[first]), fModel.index(selected[last]));
    }
    selectionModel()->setCurrentIndex(fModel.index(current), QItemSelectionModel::NoUpdate);
    selectionModel()->select(selection, QItemSelectionModel::Select);
    Q_EMIT Changed();
}

void TEntryList::SetEntries(const QStringList& entries)
{
    Replace(entries, {}, -1);
}

void TEntryList::Append(const QStringList& entries)
{
    Replace(Entries() + entries, SelectedRows(), ChosenRow());
}

void TEntryList::Rewrite(const QStringList& entries)
{
    const std::vector<int> rows = SelectedRows();
    QStringList kept;
    std::vector<int> selected;
    int current = -1;
    for (int row = 0; row < entries.size(); ++row) {
        if (entries[row].isEmpty())
            continue;
        if (std::ranges::binary_search(rows, row))
            selected.push_back(int(kept.size()));
        if (row == currentIndex().row())
            current = int(kept.size());
        kept += entries[row];
    }
    if (entries != Entries())
        Replace(kept, selected, current);
}

void TEntryList::DeleteSelected()
{
    const std::vector<int> rows = SelectedRows();
    if (rows.empty())
        return;
    QStringList kept;
    for (int row = 0; const QString& entry : Entries())
        if (!std::ranges::binary_search(rows, row++))
            kept += entry;
    Replace(kept, {}, -1);
    Choose(std::min(rows.front(), Count() - 1)); // what shows the chosen one must follow, or the next command misses
}

void TEntryList::MoveSelected(int direction)
{
    QStringList entries = Entries();
    std::vector<int> rows = SelectedRows();
    if (direction > 0)
        std::ranges::reverse(rows);
    const int chosen = ChosenRow();
    int current = chosen, blocked = direction < 0 ? -1 : Count();
    if (MovesAllOrNone && !rows.empty() && rows.front() + direction == blocked)
        return;
    for (int& row : rows) {
        if (row + direction != blocked) {
            entries.swapItemsAt(row, row + direction);
            current += row == chosen ? direction : 0;
            row += direction;
        }
        blocked = row;
    }
    std::ranges::sort(rows);
    Replace(entries, rows, current);
}

void TEntryList::Choose(int row)
{
    if (row < 0 || row >= Count())
        return;
    selectionModel()->setCurrentIndex(fModel.index(row), QItemSelectionModel::ClearAndSelect);
    Q_EMIT Clicked();
}

void TEntryList::paintEvent(QPaintEvent* event)
{
    QListView::paintEvent(event);
    if (Count() > 0)
        return;
    QPainter painter(viewport());
    painter.setPen(palette().color(QPalette::PlaceholderText));
    painter.drawText(viewport()->rect().adjusted(24, 0, -24, 0), Qt::AlignCenter | Qt::TextWordWrap, fEmptyText);
}

void TEntryList::mouseReleaseEvent(QMouseEvent* event)
{
    QListView::mouseReleaseEvent(event);
    if (event->button() == Qt::LeftButton)
        Q_EMIT Clicked();
}

void TEntryList::keyPressEvent(QKeyEvent* event)
{
    const QItemSelection before = selectionModel()->selection();
    if (event->key() == Qt::Key_Down && before.isEmpty()) // Qt would pass over the entry that has the focus
        return Choose(std::max(0, currentIndex().row()));
    QListView::keyPressEvent(event);
    if (selectionModel()->selection() != before)
        Q_EMIT Clicked();
}
