// Where the cells of a frame grid lie, and the parts of a cell.
#pragma once

#include <QRect>

struct TFrameLayout
{
    struct TWishes
    {
        int Count;
        QSize Thumb;
        int GridWidth; // -1: as many columns as fit; 0: one row
        int ViewWidth;
        int LineHeight;
        bool HasTop, HasInfo, HasBottom;
    };

    TFrameLayout() = default;
    explicit TFrameLayout(const TWishes& wishes);

    QRect CellRect(int index) const;
    QSize Extent() const;
    int IndexAt(QPoint position) const; // -1: none
    std::vector<int> IndexesIn(const QRect& area) const;

    int Count = 0;
    int Columns = 1;
    QSize Cell { 1, 1 };
    QSize Pitch { 1, 1 }; // from cell to cell
    QRect Top, Picture, Info, Bottom; // within a cell; a line that isn't there has no height
};
