#include "controls/layers/LayerList.h"

#include "controls/commands/Messages.h"
#include "controls/imageview/ImageView.h"
#include "controls/layers/LayerChange.h"
#include "controls/layers/LayerPropertiesDialog.h"
#include "controls/layers/LayerRow.h"
#include "imaging/processing/engine/Proc.h"

#include <QDropEvent>
#include <QScopedValueRollback>

TIELayerMView::TIELayerMView(QWidget* parent)
    : QListWidget(parent)
{
    setItemDelegate(new TIELayerRow(this));
    setSelectionMode(ExtendedSelection);
    setDragDropMode(InternalMove);
    setUniformItemSizes(true);
    setVerticalScrollMode(ScrollPerPixel);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    fThumbnails.setSingleShot(true);
    fThumbnails.setInterval(120);
    connect(&fThumbnails, &QTimer::timeout, this, &TIELayerMView::DrawThumbnails);
    connect(this, &QListWidget::itemSelectionChanged, this, &TIELayerMView::SelectInView);
}

void TIELayerMView::AttachTo(TZidarUdView* view)
{
    if (view && view == fView)
        return;
    if (fView)
        fView->disconnect(this);
    fView = view;
    if (view)
        connect(view, &TZidarUdView::PictureChange, this, &TIELayerMView::FollowView);
    FollowView();
}

bool TIELayerMView::IsInStep() const
{
    return fView && fView->LayersCount() == count();
}

void TIELayerMView::FollowView()
{
    const QScopedValueRollback following(fIsFollowing, true);
    const int layers = fView ? fView->LayersCount() : 0;
    while (count() > layers)
        delete takeItem(0);
    while (count() < layers)
        insertItem(0, QString());
    for (int i = 0; i < layers; ++i) {
        QListWidgetItem& row = *item(Mirrored(i));
        TIELayerRow::Describe(row, fView->Layer(i), i);
        if (row.isSelected() != fView->Layer(i).Selected)
            row.setSelected(fView->Layer(i).Selected);
    }
    if (layers > 0 && currentRow() != Mirrored(fView->LayersCurrent()))
        setCurrentRow(Mirrored(fView->LayersCurrent()), QItemSelectionModel::NoUpdate);
    fThumbnails.start();
}

void TIELayerMView::DrawThumbnails()
{
    if (isVisible() && IsInStep())
        for (int i = 0; i < count(); ++i)
            TIELayerRow::Depict(*item(Mirrored(i)), fView->Layer(i), devicePixelRatioF());
}

void TIELayerMView::showEvent(QShowEvent* event)
{
    QListWidget::showEvent(event);
    DrawThumbnails();
}

void TIELayerMView::SelectInView()
{
    if (fIsFollowing || !IsInStep())
        return;
    for (int i = 0; i < count(); ++i)
        fView->Layer(i).Selected = item(Mirrored(i))->isSelected() && fView->Layer(i).Selectable;
    const bool isOnSelected = currentItem() && currentItem()->isSelected();
    IEMakeLayerCurrent(*fView, isOnSelected ? Mirrored(currentRow()) : fView->FirstSelectedLayer());
    fView->LayersChanged();
}

QRect TIELayerMView::ButtonRect(int layer, TButton button) const
{
    return TIELayerRow::ButtonRect(visualItemRect(item(Mirrored(layer))), button);
}

bool TIELayerMView::PressButton(QPoint at)
{
    if (!IsInStep() || !itemAt(at))
        return false;
    const int index = Mirrored(row(itemAt(at)));
    const bool onEye = ButtonRect(index, Eye).contains(at);
    if (!onEye && (index == 0 || !ButtonRect(index, Lock).contains(at)))
        return false;
    TIELayerChange change(*fView);
    TIELayer& layer = fView->Layer(index);
    (onEye ? layer.Visible : layer.Locked) ^= true;
    const QString caption = onEye ? (layer.Visible ? tr("Show Layer") : tr("Hide Layer"))
                                  : (layer.Locked ? tr("Lock Layer") : tr("Unlock Layer"));
    RunGuarded(this, caption, [&] { change.Commit(caption); });
    return true;
}

void TIELayerMView::mousePressEvent(QMouseEvent* event)
{
    fIsOnButton = event->button() == Qt::LeftButton && PressButton(event->pos());
    if (!fIsOnButton)
        QListWidget::mousePressEvent(event);
}

void TIELayerMView::mouseMoveEvent(QMouseEvent* event)
{
    if (!fIsOnButton)
        QListWidget::mouseMoveEvent(event);
}

void TIELayerMView::mouseReleaseEvent(QMouseEvent* event)
{
    if (!std::exchange(fIsOnButton, false))
        QListWidget::mouseReleaseEvent(event);
}

void TIELayerMView::mouseDoubleClickEvent(QMouseEvent* event)
{
    mousePressEvent(event);
    if (event->button() == Qt::LeftButton && !fIsOnButton && fView && itemAt(event->pos()))
        ShowLayerPropertiesDialog(*fView);
}

// The rows stay where they are, and follow the view.
void TIELayerMView::dropEvent(QDropEvent* event)
{
    const QPoint at = event->position().toPoint();
    const QListWidgetItem* const target = itemAt(at);
    MoveSelected(target ? row(target) + (at.y() > visualItemRect(target).center().y()) : count());
    event->setDropAction(Qt::IgnoreAction);
    event->accept();
    stopAutoScroll();
    setState(NoState);
    viewport()->update();
}

void TIELayerMView::MoveSelected(int beforeRow)
{
    if (!IsInStep() || fView->LayersSelCount(false) == 0)
        return;
    // They are sent to the back, and come forward again past the others that are to stay below them.
    int below = 0;
    bool moves = false;
    for (int i = 1; i < count(); ++i) {
        const bool isBelow = i <= Mirrored(beforeRow), isSelected = fView->Layer(i).Selected;
        below += isBelow && !isSelected && !fView->Layer(i).IsMask;
        const int nearer = isBelow ? i + 1 : i - 1; // to the gap
        moves |= isSelected && nearer > 0 && nearer < count() && (nearer <= Mirrored(beforeRow)) == isBelow
            && !fView->Layer(nearer).Selected;
    }
    if (!moves)
        return;
    RunGuarded(this, tr("Arrange Layers"), [&] {
        fView->SaveLayersUndo(tr("Arrange Layers"));
        const QScopedValueRollback noUndo(fView->LayerOptions, uint8_t(0));
        fView->LayersArrange(TIEView::SelectedLayers, ielaSendToBack);
        for (int i = 0; i < below; ++i)
            fView->LayersArrange(TIEView::SelectedLayers, ielaBringForward);
        fView->ImageChange();
    });
}
