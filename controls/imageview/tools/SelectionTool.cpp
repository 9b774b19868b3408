#include "controls/imageview/tools/SelectionTool.h"

#include "controls/imageview/ImageView.h"

#include <QPainterPath>

namespace {

constexpr double Tremble = 3; // logical pixels that a click may move

} // namespace

// A selection that reaches all four edges has nowhere to go.
bool TIESelectionTool::WouldMove(const TIEPointer& at) const
{
    const TIEMask& mask = fView.SelectionMask();
    const QPoint pixel = at.Pixel();
    return !(at.Modifiers & Qt::ShiftModifier) && fView.VisibleSelection() && mask.GetPixel(pixel.x(), pixel.y())
        && mask.Bounds() != fView.BitmapRect();
}

bool TIESelectionTool::Press(const TIEPointer& at)
{
    if (fView.CurrentBitmap().IsEmpty())
        return false;
    fPressed = at;
    fWasDragged = false;
    if (fState == Drawing) {
        DragShape(at);
    } else if (WouldMove(at)) {
        fState = Moving;
    } else {
        fAdds = (at.Modifiers & Qt::ShiftModifier) && fView.Selected();
        BeginShape(at);
        fState = Drawing;
        fView.SetVisibleSelection(true);
        fView.PreviewSelection(fAdds ? std::optional(QPoint()) : std::nullopt);
    }
    return true;
}

QPoint TIESelectionTool::MovedBy(const TIEPointer& at) const
{
    return fView.AllowedSelectionMove((at.Bitmap - fPressed.Bitmap).toPoint());
}

void TIESelectionTool::Drag(const TIEPointer& at)
{
    fWasDragged |= (at.View - fPressed.View).manhattanLength() > Tremble;
    if (fState == Moving)
        fView.PreviewSelection(MovedBy(at));
    else if (fState == Drawing)
        DragShape(at);
    fView.viewport()->update();
}

void TIESelectionTool::Release(const TIEPointer& at)
{
    Drag(at);
    if (fState == Drawing) {
        ReleaseShape(at);
    } else if (fState == Moving) {
        EndShape();
        fWasDragged ? fView.MoveSelection(MovedBy(at).x(), MovedBy(at).y()) : fView.Deselect();
    }
}

void TIESelectionTool::Cancel()
{
    EndShape();
}

void TIESelectionTool::EndShape()
{
    fState = Idle;
    fView.PreviewSelection(QPoint());
}

std::optional<QCursor> TIESelectionTool::Cursor(const TIEPointer& at) const
{
    if (fState == Moving || (fState == Idle && WouldMove(at)))
        return Qt::SizeAllCursor;
    return IEToolCursor(fCursor, fState == Drawing ? fAdds : (at.Modifiers & Qt::ShiftModifier) && fView.Selected());
}

QPointF TIESelectionTool::Inside(QPointF point) const
{
    const QRectF all = fView.BitmapRect();
    return { std::clamp(point.x(), 0.0, all.width()), std::clamp(point.y(), 0.0, all.height()) };
}

void TIESelectionTool::SelectPolygon(const QPolygonF& corners)
{
    EndShape();
    std::vector<QPoint> pixels;
    for (const QPointF corner : corners)
        pixels.emplace_back(int(corner.x()), int(corner.y()));
    fView.ChangeSelection(fAdds, [&](TIEMask& mask) {
        if (pixels.size() >= 3)
            mask.DrawPolygon(pixels, 255);
    });
}

void TIESelectionTool::PaintLine(QPainter& painter, const QPolygonF& points) const
{
    QPainterPath path;
    path.addPolygon(fView.BitmapToView().map(points));
    fView.SelectionOutline().PaintLine(painter, path);
}
