#include "controls/framegrid/FrameLayout.h"

#include <vector>

namespace {

constexpr int Padding = 4; // inside a cell
constexpr int Gap = 4; // between cells

} // namespace

TFrameLayout::TFrameLayout(const TWishes& wishes)
    : Count(wishes.Count)
{
    const int width = wishes.Thumb.width();
    Top = QRect(Padding, Padding, width, wishes.HasTop ? wishes.LineHeight : 0);
    Picture = QRect(QPoint(Padding, Top.bottom() + 1 + (wishes.HasTop ? Padding : 0)), wishes.Thumb);
    Info = QRect(Padding, Picture.bottom() + 1 + Padding, width, wishes.HasInfo ? wishes.LineHeight : 0);
    Bottom = QRect(Padding, Info.bottom() + 1, width, wishes.HasBottom ? wishes.LineHeight : 0);
    Cell = QSize(width + 2 * Padding, Bottom.bottom() + 1 + (wishes.HasInfo || wishes.HasBottom ? Padding / 2 : 0));
    Pitch = Cell + QSize(Gap, Gap);

    const int wanted = wishes.GridWidth < 0 ? wishes.ViewWidth / Pitch.width() : wishes.GridWidth;
    Columns = std::max(wishes.GridWidth == 0 ? Count : wanted, 1);
    if (wishes.GridWidth != 0) // the columns share the spare width
        Pitch.setWidth(std::max(Pitch.width(), wishes.ViewWidth / Columns));
}

QRect TFrameLayout::CellRect(int index) const
{
    const QSize margin = (Pitch - Cell) / 2;
    return { QPoint(
                 index % Columns * Pitch.width() + margin.width(), index / Columns * Pitch.height() + margin.height()),
        Cell };
}

QSize TFrameLayout::Extent() const
{
    return { std::min(Count, Columns) * Pitch.width(), (Count + Columns - 1) / Columns * Pitch.height() };
}

int TFrameLayout::IndexAt(QPoint position) const
{
    const std::vector<int> hit = IndexesIn({ position, position });
    return !hit.empty() && CellRect(hit.front()).contains(position) ? hit.front() : -1;
}

std::vector<int> TFrameLayout::IndexesIn(const QRect& area) const
{
    const QRect part = area & QRect(QPoint(), Extent());
    std::vector<int> indexes;
    for (int row = part.top() / Pitch.height(); !part.isEmpty() && row <= part.bottom() / Pitch.height(); ++row)
        for (int column = part.left() / Pitch.width(); column <= part.right() / Pitch.width(); ++column)
            if (row * Columns + column < Count)
                indexes.push_back(row * Columns + column);
    return indexes;
}
