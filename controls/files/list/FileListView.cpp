// How a file list stands on the screen: style, cells, columns, scrolling, and the thumbnails that it needs for that.
#include "controls/files/list/FileList.h"

#include "controls/commands/InnerLoop.h"
#include "controls/files/disk/FileTypes.h"

#include <QHeaderView>
#include <QMenu>
#include <QScopedValueRollback>
#include <QScrollBar>

namespace {

constexpr int MaxFittedWidth = 600;
constexpr int RowsMeasured = 2000; // for fitting a column to its texts
constexpr size_t FactsAskedFor = 1000; // at once, for the order

} // namespace

void TFileList::SetViewStyle(TViewStyle style)
{
    if (fLayout.Style == style)
        return;
    fLayout.Style = style;
    doItemsLayout();
    if (currentIndex().isValid())
        scrollTo(currentIndex(), PositionAtCenter);
}

void TFileList::SetCellSize(QSize size)
{
    if (fLayout.ThumbnailCell == size)
        return;
    fLayout.ThumbnailCell = size;
    doItemsLayout();
    if (currentIndex().isValid())
        scrollTo(currentIndex());
}

void TFileList::SetItemBorder(int pixels)
{
    fLayout.Border = pixels;
    doItemsLayout();
}

void TFileList::SetDefaultNodeHeight(int pixels)
{
    fLayout.RowHeight = pixels;
    doItemsLayout();
}

void TFileList::SetHideCaption(bool hide)
{
    fLayout.HideCaption = hide;
    doItemsLayout();
}

void TFileList::SetShowDetailedHint(bool show)
{
    fDetailedHint = show;
}

void TFileList::SetHotTrack(bool on)
{
    fHotTrack = on;
    viewport()->update();
}

void TFileList::SetColors(const TFileViewColors& colors)
{
    fColors = colors;
    viewport()->update();
}

void TFileList::SetHeaderInAllViews(bool show)
{
    fHeaderInAllViews = show;
    doItemsLayout();
}

void TFileList::SetThumbsManager(const TThumbsManager& manager)
{
    fThumbnails.SetManager(manager);
    AskSoon();
    viewport()->update();
}

// Columns

// With thumbnails in the rows, the column of names is so much wider.
int TFileList::RoomForThumbnail(int column) const
{
    return column == fcName && fLayout.Style == elsReportThumb ? fLayout.ThumbnailCell.width() : 0;
}

int TFileList::UsualWidth(int column) const
{
    constexpr int Margins = 14;
    const TColumnDesign& design = fFiles->Columns()[size_t(column)];
    return std::max(design.Width, fontMetrics().horizontalAdvance(design.UsualText) + Margins);
}

int TFileList::ColumnWidth(int column) const
{
    const int width = fColumnWidths[size_t(column)];
    return width == fFiles->Columns()[size_t(column)].Width ? UsualWidth(column) : width;
}

void TFileList::changeEvent(QEvent* event)
{
    QAbstractItemView::changeEvent(event);
    if (event->type() == QEvent::FontChange)
        for (int column = 0; column < fHeader->count(); ++column)
            ShowColumn(column, !fHeader->isSectionHidden(column));
}

void TFileList::FitNameColumn()
{
    if (fHeader->count() == 0 || fHeader->isSectionHidden(fcName))
        return;
    const int spare = viewport()->width() - (fHeader->length() - fHeader->sectionSize(fcName));
    const QScopedValueRollback fitting(fFittingName, true);
    fHeader->resizeSection(fcName, std::max(spare, ColumnWidth(fcName) + RoomForThumbnail(fcName)));
}

std::vector<TColumnState> TFileList::ColumnStates() const
{
    std::vector<TColumnState> states;
    for (int column = 0; column < fHeader->count(); ++column)
        states.push_back(
            { !fHeader->isSectionHidden(column), column, fHeader->visualIndex(column), fColumnWidths[size_t(column)] });
    return states;
}

bool TFileList::SetColumnStates(const std::vector<TColumnState>& states)
{
    int count = fHeader->count();
    std::vector<bool> columns(size_t(count), false);
    std::vector<bool> positions(size_t(count), false);
    bool anyVisible = false;
    for (const TColumnState& state : states) {
        if (state.Index < 0 || state.Index >= count || state.Position < 0 || state.Position >= count
            || columns[size_t(state.Index)] || positions[size_t(state.Position)])
            return false;
        columns[size_t(state.Index)] = positions[size_t(state.Position)] = true;
        anyVisible |= state.Visible;
    }
    if (int(states.size()) != count || !anyVisible)
        return false;
    std::vector<TColumnState> inOrder = states;
    std::sort(inOrder.begin(), inOrder.end(),
        [](const TColumnState& a, const TColumnState& b) { return a.Position < b.Position; });
    for (const TColumnState& state : inOrder) {
        fHeader->moveSection(fHeader->visualIndex(state.Index), state.Position);
        fColumnWidths[size_t(state.Index)] = std::clamp(state.Width, fHeader->minimumSectionSize(), 4000);
        ShowColumn(state.Index, state.Visible);
    }
    return true;
}

void TFileList::ShowColumn(int column, bool show)
{
    int width = ColumnWidth(column) + RoomForThumbnail(column);
    fHeader->setSectionHidden(column, !show);
    if (show)
        fHeader->resizeSection(column, width);
    scheduleDelayedItemsLayout();
}

void TFileList::ChooseColumns(const QPoint& place)
{
    QMenu menu(this);
    for (int column = 0; column < fHeader->count(); ++column) {
        QAction* action = menu.addAction(fFiles->Columns()[size_t(column)].Title);
        action->setCheckable(true);
        action->setChecked(!fHeader->isSectionHidden(column));
        // The last one stays, else there would be no header left to bring them back with.
        action->setEnabled(fHeader->isSectionHidden(column) || fHeader->hiddenSectionCount() < fHeader->count() - 1);
        connect(action, &QAction::toggled, this, [this, column](bool on) { ShowColumn(column, on); });
    }
    menu.addSeparator();
    connect(menu.addAction(tr("Fit All Columns")), &QAction::triggered, this, &TFileList::AutoFitColumns);
    WaitForAnswer([&] { return menu.exec(fHeader->mapToGlobal(place)); });
}

void TFileList::AutoFitColumns()
{
    for (int column = 0; column < fHeader->count(); ++column)
        if (!fHeader->isSectionHidden(column))
            AutoFitColumn(column);
}

void TFileList::AutoFitColumn(int column)
{
    if (Count() == 0)
        return;
    QFontMetrics metrics(font());
    int width = fHeader->sectionSizeHint(column);
    auto [first, last] = fLayout.RowsIn(VisibleArea());
    int from = std::clamp((first + last) / 2 - RowsMeasured / 2, 0, std::max(0, Count() - RowsMeasured));
    int room = column == fcName ? fLayout.Caption.left() + 10 : 14;
    for (int row = from; row < std::min(Count(), from + RowsMeasured); ++row)
        width = std::max(width,
            metrics.horizontalAdvance(fFiles->Text(row, column)) + room + (column == fcName ? IndentOf(row) : 0));
    fColumnWidths[size_t(column)] = std::min(width - RoomForThumbnail(column), MaxFittedWidth);
    ShowColumn(column, true);
}

void TFileList::SortByColumn(int column)
{
    TFileOrder order = fFiles->Order();
    bool again = order.Column == column;
    fFiles->SetOrder({ TFileColumn(column),
        again && order.Direction == Qt::AscendingOrder ? Qt::DescendingOrder : Qt::AscendingOrder });
}

void TFileList::ShowOrder()
{
    TFileOrder order = fFiles->Order();
    fHeader->setSortIndicator(order.Column, order.Direction);
    fShowCurrent = true;
    if (!fFiles->Sorting())
        ShowCurrent();
}

void TFileList::ShowCurrent()
{
    if (std::exchange(fShowCurrent, false))
        ShowNewOrder();
    AskSoon();
}

// Geometry

void TFileList::updateGeometries()
{
    bool withHeader = ShowsColumns(fLayout.Style) || fHeaderInAllViews;
    int headerHeight = withHeader ? fHeader->sizeHint().height() : 0;
    setViewportMargins(0, headerHeight, 0, 0);
    fHeader->setVisible(withHeader);
    QRect inside = viewport()->geometry();
    fHeader->setGeometry(inside.left(), inside.top() - headerHeight, inside.width(), headerHeight);

    FitNameColumn();

    // Without the scroll bar of the main direction first, then with it when it is needed.
    QSize room = maximumViewportSize() - QSize(0, headerHeight);
    int bar = verticalScrollBar()->sizeHint().width();
    int columns = fHeader->length();
    fLayout.Arrange(Count(), room, columns, fontMetrics());
    if (fLayout.Sideways ? fLayout.Content.width() > room.width() : fLayout.Content.height() > room.height())
        fLayout.Arrange(Count(), room - (fLayout.Sideways ? QSize(0, bar) : QSize(bar, 0)), columns, fontMetrics());

    QSize view = viewport()->size();
    auto arrange = [](QScrollBar* scrollBar, int content, int visible, int step) {
        scrollBar->setPageStep(visible);
        scrollBar->setSingleStep(step);
        scrollBar->setRange(0, std::max(0, content - visible));
    };
    int line = ShowsThumbnails(fLayout.Style) ? fLayout.Stride.height() / 3 : fLayout.Stride.height();
    arrange(verticalScrollBar(), fLayout.Sideways && fLayout.Style != elsFilmStrip ? 0 : fLayout.Content.height(),
        view.height(), std::max(1, line));
    int width = fLayout.Sideways || ShowsColumns(fLayout.Style) ? fLayout.Content.width() : 0;
    arrange(
        horizontalScrollBar(), width, view.width(), fLayout.Sideways ? std::max(1, fLayout.Stride.width() / 3) : 20);
    fHeader->setOffset(horizontalOffset());
    QAbstractItemView::updateGeometries();
    AskSoon();
}

QScrollBar& TFileList::MainBar() const
{
    return fLayout.Sideways ? *horizontalScrollBar() : *verticalScrollBar();
}

int TFileList::PlaceOf(const QModelIndex& item) const
{
    const QPoint corner = visualRect(item).topLeft();
    return fLayout.Sideways ? corner.x() : corner.y();
}

void TFileList::ScrollUntil(const QModelIndex& item, int place)
{
    MainBar().setValue(MainBar().value() + PlaceOf(item) - place);
}

// When the lines break anew, the selected item stays where it is seen, else the first in sight; and the same one until
// somebody scrolls, since a divider is dragged to and fro.
void TFileList::resizeEvent(QResizeEvent* event)
{
    const int before = fLayout.PerLine;
    QPersistentModelIndex held = fHeld;
    int place = fHeldAt;
    if (!held.isValid() || PlaceOf(held) != fHeldNow) {
        const QSize size(horizontalScrollBar()->pageStep(), verticalScrollBar()->pageStep()); // until now
        const auto [first, last] = fLayout.RowsIn({ Offset(), size });
        const int row = currentIndex().row();
        const bool isSeen = row >= first && row <= last && selectionModel()->isSelected(currentIndex());
        held = IndexOf(isSeen ? row : first);
        place = PlaceOf(held);
    }
    QAbstractItemView::resizeEvent(event); // arranges them
    // Where only the lower edge has moved, as for a bar below, nothing moves under the mouse.
    if ((fLayout.PerLine == before && !fLayout.Sideways) || !held.isValid())
        return;
    ScrollUntil(held, place);
    if (selectionModel()->isSelected(held)) // also where the view has become lower
        scrollTo(held);
    fHeld = held;
    fHeldAt = place;
    fHeldNow = PlaceOf(held);
}

void TFileList::showEvent(QShowEvent* event)
{
    QAbstractItemView::showEvent(event);
    AskSoon();
}

void TFileList::hideEvent(QHideEvent* event)
{
    QAbstractItemView::hideEvent(event);
    fThumbnails.SetWishes({});
}

void TFileList::scrollContentsBy(int dx, int dy)
{
    if (dx)
        fHeader->setOffset(horizontalOffset());
    QAbstractItemView::scrollContentsBy(dx, dy);
    viewport()->update();
    AskSoon();
}

int TFileList::horizontalOffset() const
{
    return horizontalScrollBar()->value();
}

int TFileList::verticalOffset() const
{
    return verticalScrollBar()->value();
}

QRect TFileList::visualRect(const QModelIndex& index) const
{
    return index.isValid() ? fLayout.CellRect(index.row()).translated(-Offset()) : QRect();
}

QModelIndex TFileList::indexAt(const QPoint& point) const
{
    return IndexOf(fLayout.RowAt(point + Offset()));
}

void TFileList::scrollTo(const QModelIndex& index, ScrollHint hint)
{
    if (!index.isValid())
        return;
    if (fLayout.Count != Count())
        updateGeometries();
    QRect cell = fLayout.CellRect(index.row());
    auto show = [hint](QScrollBar* bar, int from, int to) {
        int view = bar->pageStep();
        if (hint == PositionAtCenter)
            bar->setValue((from + to - view) / 2);
        else if (hint == PositionAtTop || from < bar->value())
            bar->setValue(from);
        else if (hint == PositionAtBottom || to > bar->value() + view)
            bar->setValue(to - view);
    };
    if (fLayout.Sideways)
        show(horizontalScrollBar(), cell.left(), cell.right() + 1);
    else
        show(verticalScrollBar(), cell.top(), cell.bottom() + 1);
}

QRegion TFileList::visualRegionForSelection(const QItemSelection&) const
{
    return QRegion(viewport()->rect());
}

// Thumbnails

TThumbnailMaker::TWish TFileList::WishOf(int row, bool factsOnly) const
{
    const TFileEntry& entry = fFiles->Entry(row);
    const quint64 number = entry.Id.IsLink ? 0 : entry.Id.Number;
    return { entry.Path(), entry.Modified, entry.Size, entry.Picture(), entry.Altered, factsOnly, number };
}

void TFileList::AskSoon()
{
    if (!fAsk.isActive())
        fAsk.start();
}

bool TFileList::ShowsFacts() const
{
    if (!ShowsColumns(fLayout.Style))
        return false;
    for (int column = 0; column < fHeader->count(); ++column)
        if (fFiles->Columns()[size_t(column)].NeedsFacts && !fHeader->isSectionHidden(column))
            return true;
    return false;
}

bool TFileList::OrderNeedsFacts() const
{
    const int column = fFiles->Order().Column;
    return column >= 0 && fFiles->Columns()[size_t(column)].NeedsFacts;
}

// What is on screen comes first, then the next page and the one before, then what the options and the order ask for.
void TFileList::AskForThumbnails()
{
    std::vector<TThumbnailMaker::TWish> wishes;
    if (isVisible() && Count() > 0 && fLayout.Count == Count()) {
        bool pictures = ShowsThumbnails(fLayout.Style);
        fThumbnails.SetBox(pictures ? fLayout.Picture.size() * devicePixelRatioF() : QSize());
        auto ask = [&](int from, int to, bool factsOnly) {
            for (int row = std::max(0, from); row <= std::min(to, Count() - 1); ++row) {
                const TFileEntry& entry = fFiles->Entry(row);
                if (!entry.IsFolder && !entry.IsBroken && (!factsOnly || entry.LacksFacts()))
                    wishes.push_back(WishOf(row, factsOnly));
            }
        };
        auto [first, last] = fLayout.RowsIn(VisibleArea());
        int page = last - first + 1;
        if (pictures || ShowsFacts()) {
            ask(first, last, !pictures);
            ask(last + 1, last + page, !pictures);
            ask(first - page, first - 1, !pictures);
        }
        if (pictures && fThumbnails.Manager().LoadAllAtOnce) {
            int room = std::max(0, fThumbnails.Capacity() - 3 * page);
            ask(last + page + 1, last + page + room, false);
            ask(first - page - std::max(0, room - (Count() - last - page)), first - page - 1, false);
        }
        if (OrderNeedsFacts())
            for (int row = 0; row < Count() && wishes.size() < FactsAskedFor; ++row)
                ask(row, row, true);
    }
    fThumbnails.SetWishes(std::move(wishes));
}
