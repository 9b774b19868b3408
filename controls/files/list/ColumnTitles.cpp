#include "controls/files/list/ColumnTitles.h"

#include <QKeyEvent>
#include <QPainter>
#include <QScrollBar>

TColumnTitles::TColumnTitles(QAbstractScrollArea& list)
    : QHeaderView(Qt::Horizontal, &list)
    , fList(list)
{
    setFocusPolicy(Qt::TabFocus);
    connect(this, &QHeaderView::sortIndicatorChanged, this, &TColumnTitles::TellReaders);
}

void TColumnTitles::GoTo(int column)
{
    fCurrent = column;
    viewport()->update();
    const int left = sectionPosition(column);
    QScrollBar& bar = *fList.horizontalScrollBar();
    bar.setValue(std::min(std::max(bar.value(), left + sectionSize(column) - viewport()->width()), left));
    TellReaders();
}

void TColumnTitles::TellReaders()
{
    const QString title = model()->headerData(fCurrent, Qt::Horizontal).toString();
    const bool ascending = sortIndicatorOrder() == Qt::AscendingOrder;
    const QString sorted = ascending ? tr("%1, sorted ascending") : tr("%1, sorted descending");
    setAccessibleName(fCurrent == sortIndicatorSection() ? sorted.arg(title) : title);
}

void TColumnTitles::Step(int by)
{
    for (int place = visualIndex(fCurrent) + by; place >= 0 && place < count(); place += by)
        if (const int column = logicalIndex(place); !isSectionHidden(column))
            return GoTo(column);
}

void TColumnTitles::keyPressEvent(QKeyEvent* event)
{
    switch (event->key()) {
    case Qt::Key_Left:
        return Step(-1);
    case Qt::Key_Right:
        return Step(1);
    case Qt::Key_Return:
    case Qt::Key_Enter:
    case Qt::Key_Space:
        return Q_EMIT sectionClicked(fCurrent);
    case Qt::Key_Up:
    case Qt::Key_Down:
        return fList.setFocus();
    default:
        event->ignore();
    }
}

void TColumnTitles::focusInEvent(QFocusEvent*)
{
    if (isSectionHidden(fCurrent))
        fCurrent = logicalIndexAt(0);
    GoTo(fCurrent);
}

void TColumnTitles::focusOutEvent(QFocusEvent*)
{
    viewport()->update();
}

void TColumnTitles::paintSection(QPainter* painter, const QRect& rect, int column) const
{
    painter->save(); // it leaves a clip
    QHeaderView::paintSection(painter, rect, column);
    painter->restore();
    if (!hasFocus() || column != fCurrent)
        return;
    painter->setPen(palette().highlight().color());
    painter->setBrush(Qt::NoBrush);
    painter->drawRect(rect.adjusted(1, 1, -2, -2));
}
