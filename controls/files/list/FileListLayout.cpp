#include "controls/files/list/FileListLayout.h"

#include <algorithm>

namespace {

constexpr int Gap = 4; // the least room between cells
constexpr int SmallIcon = 16;
constexpr int LargeIcon = 48;

int LineOf(int position, int stride, int last)
{
    return std::clamp(position / std::max(stride, 1), 0, last);
}

} // namespace

void TFileListLayout::Arrange(int count, QSize viewport, int columnsWidth, const QFontMetrics& font)
{
    Count = count;
    int text = font.height();
    int narrow = font.averageCharWidth() * 28;
    Sideways = Style == elsList || Style == elsFilmStrip;

    switch (Style) {
    case elsThumbnail:
    case elsFilmStrip: {
        int caption = HideCaption ? 0 : text + 4;
        Cell = ThumbnailCell;
        Picture = QRect(QPoint(), Cell).adjusted(Border, Border, -Border, -Border - caption);
        Caption = QRect(Border, Cell.height() - caption, Cell.width() - 2 * Border, caption);
        break;
    }
    case elsIcon:
        Cell = QSize(std::max(96, font.averageCharWidth() * 15), LargeIcon + 2 * text + 14);
        Picture = QRect((Cell.width() - LargeIcon) / 2, 6, LargeIcon, LargeIcon);
        Caption = QRect(4, LargeIcon + 9, Cell.width() - 8, 2 * text);
        break;
    case elsTile:
        Cell = QSize(LargeIcon + 20 + narrow, std::max(LargeIcon, 3 * text) + 12);
        Picture = QRect(6, (Cell.height() - LargeIcon) / 2, LargeIcon, LargeIcon);
        Caption = QRect(LargeIcon + 14, (Cell.height() - 3 * text) / 2, narrow, text);
        break;
    case elsSmallIcon:
    case elsList:
        Cell = QSize(SmallIcon + 14 + narrow, std::max(SmallIcon, text) + 6);
        Picture = QRect(4, (Cell.height() - SmallIcon) / 2, SmallIcon, SmallIcon);
        Caption = QRect(SmallIcon + 9, 0, narrow, Cell.height());
        break;
    case elsReport:
        Cell = QSize(columnsWidth, RowHeight ? std::max(RowHeight, text) : std::max(SmallIcon, text) + 6);
        Picture = QRect(4, (Cell.height() - SmallIcon) / 2, SmallIcon, SmallIcon);
        Caption = QRect(SmallIcon + 9, 0, 0, Cell.height()); // up to the column's end
        break;
    case elsReportThumb:
        Cell = QSize(columnsWidth, ThumbnailCell.height());
        Picture = QRect(QPoint(), ThumbnailCell).adjusted(Border, Border, -Border, -Border);
        Caption = QRect(ThumbnailCell.width() + 4, 0, 0, Cell.height());
        break;
    }

    if (ShowsColumns(Style)) {
        Stride = Cell;
        PerLine = 1;
        Content = QSize(Cell.width(), Cell.height() * count);
        return;
    }
    Stride = Cell + QSize(Gap, Style == elsThumbnail && !HideCaption ? 3 * Gap : Gap); // a caption belongs upwards
    if (Style == elsFilmStrip)
        PerLine = 1;
    else if (Sideways)
        PerLine = std::max(1, viewport.height() / Stride.height());
    else
        PerLine = std::max(1, viewport.width() / Stride.width());
    if (!Sideways) // the room that is left is shared among the cells
        Stride.setWidth(std::max(Stride.width(), viewport.width() / PerLine));
    int lines = (count + PerLine - 1) / PerLine;
    Content = Sideways ? QSize(lines * Stride.width(), PerLine * Stride.height())
                       : QSize(PerLine * Stride.width(), lines * Stride.height());
}

QRect TFileListLayout::CellRect(int row) const
{
    int line = row / PerLine;
    int place = row % PerLine;
    QPoint corner = Sideways ? QPoint(line * Stride.width(), place * Stride.height())
                             : QPoint(place * Stride.width(), line * Stride.height());
    return QRect(corner + QPoint((Stride.width() - Cell.width()) / 2, (Stride.height() - Cell.height()) / 2), Cell);
}

int TFileListLayout::RowAt(QPoint point) const
{
    if (Count == 0 || point.x() < 0 || point.y() < 0)
        return -1;
    int column = point.x() / Stride.width();
    int line = point.y() / Stride.height();
    if (Sideways)
        std::swap(column, line);
    int row = line * PerLine + column;
    return column < PerLine && row < Count && CellRect(row).contains(point) ? row : -1;
}

std::pair<int, int> TFileListLayout::RowsIn(const QRect& area) const
{
    if (Count == 0 || area.isEmpty())
        return { 0, -1 };
    int last = (Count - 1) / PerLine;
    int from = Sideways ? LineOf(area.left(), Stride.width(), last) : LineOf(area.top(), Stride.height(), last);
    int to = Sideways ? LineOf(area.right(), Stride.width(), last) : LineOf(area.bottom(), Stride.height(), last);
    return { from * PerLine, std::min(Count - 1, to * PerLine + PerLine - 1) };
}
