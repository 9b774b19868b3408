// Where the items of a file list stand, in each of the eight view styles. Content coordinates; rows are the model's.
#pragma once

#include <QFontMetrics>
#include <QRect>

#include <utility>

enum TViewStyle : int {
    elsIcon,
    elsSmallIcon,
    elsList,
    elsReport,
    elsThumbnail,
    elsTile,
    elsReportThumb,
    elsFilmStrip
};

constexpr bool ShowsColumns(TViewStyle style)
{
    return style == elsReport || style == elsReportThumb;
}
constexpr bool ShowsThumbnails(TViewStyle style)
{
    return style == elsThumbnail || style == elsReportThumb || style == elsFilmStrip;
}

struct TFileListLayout
{
    // Chosen
    TViewStyle Style = elsThumbnail;
    QSize ThumbnailCell { 156, 179 };
    int Border = 4; // between a cell's edge and its thumbnail
    int RowHeight = 0; // of report rows; 0: by the font
    bool HideCaption = false;

    // Worked out by Arrange
    int Count = 0;
    QSize Cell;
    QSize Stride; // from one cell to the next
    int PerLine = 1;
    bool Sideways = false; // lines are columns, and the view scrolls to the right
    QSize Content;
    QRect Picture; // icon or thumbnail, within a cell
    QRect Caption;

    void Arrange(int count, QSize viewport, int columnsWidth, const QFontMetrics& font);

    QRect CellRect(int row) const;
    int RowAt(QPoint point) const; // -1 between the cells
    std::pair<int, int> RowsIn(const QRect& area) const; // first and last row of the lines it touches
};
