// How the rows of the folder tree look.
#include "controls/files/tree/FolderTree.h"

#include "controls/commands/Messages.h"
#include "controls/files/list/FileListDelegate.h"

#include <QPainter>

namespace {

constexpr int IconSize = 16, TextLeft = IconSize + 9;

bool HasNextSibling(const QModelIndex& index)
{
    return index.siblingAtRow(index.row() + 1).isValid();
}

} // namespace

class TFolderTree::TDelegate : public TNameDelegate
{
public:
    explicit TDelegate(TFolderTree& tree)
        : TNameDelegate(&tree)
        , fTree(tree)
    { }

    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override
    {
        const int text = option.fontMetrics.height();
        return { TextLeft + option.fontMetrics.horizontalAdvance(index.data().toString()) + 6,
            fTree.fNodeHeight ? std::max(fTree.fNodeHeight, text) : std::max(IconSize, text) + 6 };
    }

    void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override
    {
        const QRect item = option.rect;
        const TItemState state { .Selected = fTree.selectionModel()->isSelected(index),
            .Hot = fTree.fHotTrack && option.state.testFlag(QStyle::State_MouseOver),
            .DropTarget = fTree.fDropTarget == index };
        painter->save();
        PaintItemState(*painter, fTree, fTree.fColors, state, item, item.adjusted(TextLeft - 3, 0, 0, 0));
        index.data(Qt::DecorationRole)
            .value<QIcon>()
            .paint(painter, item.left() + 3, item.top(), IconSize, item.height());
        painter->drawText(
            item.adjusted(TextLeft, 0, 0, 0), Qt::AlignVCenter | Qt::TextSingleLine, OneLine(index.data().toString()));
        painter->restore();
    }

private:
    TFolderTree& fTree;
};

void TFolderTree::MakeDelegate()
{
    setItemDelegate(new TDelegate(*this));
}

// Not the style's: it would lay its own selection under the row.
void TFolderTree::drawRow(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const
{
    const QRect place = visualRect(index);
    QStyleOptionViewItem item = option;
    item.rect = QRect(place.left(), option.rect.top(), place.width(), option.rect.height());
    item.state.setFlag(QStyle::State_MouseOver,
        viewport()->underMouse() && indexAt(viewport()->mapFromGlobal(QCursor::pos())) == index);
    PaintBranches(*painter, item.rect, index);
    itemDelegate()->paint(painter, item, index);
}

// Normal lines join a folder with those beside it; bands mark each level with a stripe.
void TFolderTree::PaintBranches(QPainter& painter, const QRect& item, const QModelIndex& index) const
{
    const QColor color =
        ColorOr(fColors.TreeLine, WithAlpha(palette().text().color(), fLineMode == lmBands ? 36 : 110));
    const QPoint mark(item.left() - indentation() / 2, item.center().y());
    const bool marked = model()->hasChildren(index);
    painter.save();
    painter.setPen(QPen(color, 1, fLineMode == lmBands ? Qt::SolidLine : Qt::DotLine));
    int x = mark.x() - indentation();
    for (QModelIndex above = index.parent(); above.isValid(); above = above.parent(), x -= indentation())
        if (fLineMode == lmBands || HasNextSibling(above))
            painter.drawLine(x, item.top(), x, item.bottom());
    if (fLineMode == lmNormal) {
        const int gap = marked ? 6 : 0;
        painter.drawLine(mark.x(), item.top(), mark.x(), mark.y() - gap);
        painter.drawLine(mark.x() + gap, mark.y(), item.left(), mark.y());
        if (HasNextSibling(index))
            painter.drawLine(mark.x(), mark.y() + gap, mark.x(), item.bottom());
    }
    painter.restore();
    if (marked)
        PaintExpandMark(painter, *this, fColors, mark, isExpanded(index));
}
