// What the image view adds to a selection: showing, moving, inverting and keeping it.
#include "controls/imageview/ImageView.h"
#include "platform/Streams.h"

#include <QPainter>

namespace {

std::vector<QPoint> CornersOf(const QRect& box)
{
    return { box.topLeft(), box.topRight(), box.bottomRight(), box.bottomLeft() };
}

} // namespace

void TZidarUdView::SetSelectionStyle(const TIESelectionStyle& style)
{
    fOutline.SetStyle(style);
    viewport()->update();
}

void TZidarUdView::SetVisibleSelection(bool visible)
{
    fVisibleSelection = visible;
    viewport()->update();
}

void TZidarUdView::SelectionChanged()
{
    fSelectionIsEllipse = false;
    fOutline.Forget();
    viewport()->update();
    UpdateCursor();
    Q_EMIT SelectionChange();
}

TIESelectionShape TZidarUdView::SelectionShape() const
{
    if (!Selected() || SelectionMask().IsEmpty())
        return iessNone;
    if (fSelectionIsEllipse)
        return iessEllipse;
    const QRect box = PolySel().size() == 4 ? QRect(PolySel()[0], PolySel()[2]) : QRect();
    return PolySel() == CornersOf(box) ? iessRectangle : iessFree;
}

void TZidarUdView::SelectBox(const QRect& box, TIESelectionShape shape)
{
    if (!box.intersects(BitmapRect())) {
        Deselect();
    } else if (shape == iessEllipse) {
        SelectEllipse(box.left(), box.top(), box.right(), box.bottom());
        fSelectionIsEllipse = true;
    } else {
        const QRect inside = box & BitmapRect();
        Select(inside.left(), inside.top(), inside.right(), inside.bottom());
    }
}

void TZidarUdView::ChangeSelection(bool keep, const std::function<void(TIEMask&)>& draw)
{
    TIEMask mask;
    if (keep && QSize(SelectionMask().Width(), SelectionMask().Height()) == BitmapRect().size())
        mask = SelectionMask();
    else if (!mask.AllocateBits(CurrentBitmap().Width(), CurrentBitmap().Height(), 1))
        return;
    draw(mask);
    if (mask.IsEmpty()) // it would mean everything
        Deselect();
    else
        SetSelectionMask(std::move(mask));
}

void TZidarUdView::InvertSelection()
{
    ChangeSelection(true, &TIEMask::Negative);
}

QPoint TZidarUdView::AllowedSelectionMove(QPoint by) const
{
    const QRect box = SelectionMask().Bounds(), all = BitmapRect();
    return { std::max(-box.left(), std::min(by.x(), all.right() - box.right())),
        std::max(-box.top(), std::min(by.y(), all.bottom() - box.bottom())) };
}

void TZidarUdView::MoveSelection(int dx, int dy)
{
    const TIESelectionShape shape = SelectionShape();
    const QPoint by = AllowedSelectionMove({ dx, dy });
    if (shape == iessNone || by.isNull())
        return;
    if (shape == iessRectangle) {
        SelectBox(SelectionMask().Bounds().translated(by), shape);
        return;
    }
    ChangeSelection(true, [by](TIEMask& mask) { mask.Translate(by.x(), by.y()); });
    fSelectionIsEllipse = shape == iessEllipse;
}

void TZidarUdView::SaveSelection()
{
    if (!Selected())
        return;
    TIEMemoryStream stream;
    SaveSelectionToStream(stream);
    fSavedSelection = stream.data();
}

void TZidarUdView::RestoreSelection(TIESelectionRestore option)
{
    TIEBlockStream stream(fSavedSelection);
    if (HasSavedSelection() && LoadSelectionFromStream(stream, option) && SelectionMask().IsEmpty())
        Deselect();
}

void TZidarUdView::PreviewSelection(std::optional<QPoint> offset)
{
    fSelectionOffset = offset;
    viewport()->update();
}

void TZidarUdView::PaintSelection(QPainter& painter)
{
    constexpr int MarchStep = 120; // milliseconds
    if (SelectionShape() == iessNone || !fVisibleSelection || !fSelectionOffset)
        return;
    const double ratio = devicePixelRatioF();
    painter.save();
    painter.scale(1 / ratio, 1 / ratio);
    fOutline.Paint(painter, SelectionMask(),
        QTransform::fromTranslate(fSelectionOffset->x(), fSelectionOffset->y()) * BitmapToView()
            * QTransform::fromScale(ratio, ratio),
        fGeometry.ViewSize(), fGeometry.ShownRect());
    painter.restore();
    if (!fMarch.isActive()) // only painting keeps it going, so a hidden view rests
        fMarch.start(MarchStep);
}

void TZidarUdView::March()
{
    fOutline.Advance();
    const double ratio = devicePixelRatioF();
    viewport()->update(QTransform::fromScale(1 / ratio, 1 / ratio).mapRect(QRectF(fOutline.Area())).toAlignedRect());
}
