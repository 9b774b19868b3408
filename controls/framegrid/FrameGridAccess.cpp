#include "controls/framegrid/FrameGridAccess.h"

#include "controls/framegrid/FrameGrid.h"
#include "controls/widgets/AccessibleItem.h"

#include <QAccessibleWidget>

namespace {

// The frame that stands at a place in the list, whichever that is.
class TAccessibleFrame : public TAccessibleItem
{
public:
    TAccessibleFrame(TZidarUdMView& grid, int index)
        : fGrid(&grid)
        , fIndex(index)
    { }

    bool isValid() const override { return fGrid && fIndex < fGrid->ImageCount(); }
    QAccessibleInterface* parent() const override { return QAccessible::queryAccessibleInterface(fGrid); }

    QString text(QAccessible::Text kind) const override
    {
        if (kind != QAccessible::Name || !isValid())
            return {};
        const TFrameTexts texts = fGrid->ImageTexts(fIndex);
        QStringList lines { texts.Top, texts.Info, texts.Bottom };
        lines.removeAll(QString());
        return lines.isEmpty() ? TZidarUdMView::tr("Image %1").arg(fIndex + 1) : lines.join(", ");
    }
    QAccessible::Role role() const override { return QAccessible::ListItem; }
    QRect rect() const override
    {
        return isValid() ? fGrid->ImageRect(fIndex).translated(fGrid->viewport()->mapToGlobal(QPoint())) : QRect();
    }
    QAccessible::State state() const override
    {
        QAccessible::State state;
        state.invalid = !isValid();
        if (state.invalid)
            return state;
        state.focusable = state.selectable = true;
        state.multiSelectable = fGrid->EnableMultiSelect;
        state.selected = fGrid->IsSelected(fIndex);
        state.focused = fGrid->hasFocus() && fGrid->SelectedImage() == fIndex;
        state.offscreen = state.invisible = !fGrid->ImageRect(fIndex).intersects(fGrid->viewport()->rect());
        return state;
    }

    int Index() const { return fIndex; }

private:
    const QPointer<TZidarUdMView> fGrid;
    const int fIndex;
};

class TAccessibleFrameGrid : public QAccessibleWidget
{
public:
    explicit TAccessibleFrameGrid(TZidarUdMView& grid)
        : QAccessibleWidget(&grid, QAccessible::List)
        , fGrid(grid)
    { }
    ~TAccessibleFrameGrid() override
    {
        for (const QAccessible::Id id : std::as_const(fFrames))
            QAccessible::deleteAccessibleInterface(id);
    }

    QString text(QAccessible::Text kind) const override
    {
        const QString text = QAccessibleWidget::text(kind);
        return kind == QAccessible::Name && text.isEmpty() ? TZidarUdMView::tr("Images") : text;
    }
    int childCount() const override { return fGrid.ImageCount(); }
    QAccessibleInterface* child(int index) const override
    {
        if (index < 0 || index >= childCount())
            return nullptr;
        QAccessible::Id& id = fFrames[index];
        if (!id)
            id = QAccessible::registerAccessibleInterface(new TAccessibleFrame(fGrid, index));
        return QAccessible::accessibleInterface(id);
    }
    int indexOfChild(const QAccessibleInterface* child) const override
    {
        const auto* frame = dynamic_cast<const TAccessibleFrame*>(child);
        return frame && frame->isValid() ? frame->Index() : -1;
    }
    QAccessibleInterface* childAt(int x, int y) const override
    {
        return child(fGrid.ImageAtPos(fGrid.viewport()->mapFromGlobal(QPoint(x, y))));
    }
    QAccessibleInterface* focusChild() const override
    {
        return fGrid.hasFocus() ? child(fGrid.SelectedImage()) : nullptr;
    }

private:
    TZidarUdMView& fGrid;
    mutable QHash<int, QAccessible::Id> fFrames;
};

} // namespace

QAccessibleInterface* MakeAccessibleFrameGrid(const QString&, QObject* object)
{
    auto* grid = qobject_cast<TZidarUdMView*>(object);
    return grid ? new TAccessibleFrameGrid(*grid) : nullptr;
}

void TellSelectedFrame(TZidarUdMView& grid)
{
    if (!QAccessible::isActive())
        return;
    if (QAccessibleInterface* frame = QAccessible::queryAccessibleInterface(&grid)->child(grid.SelectedImage())) {
        QAccessibleEvent event(frame, grid.hasFocus() ? QAccessible::Focus : QAccessible::Selection);
        QAccessible::updateAccessibility(&event);
    }
}
