#include "controls/imageview/tools/ZoomRectangleTool.h"

#include "controls/imageview/ImageView.h"
#include "controls/imageview/tools/Cursors.h"

#include <QApplication>
#include <QPainterPath>

bool TIEZoomRectangleTool::Press(const TIEPointer& at)
{
    fPressed = at;
    return true;
}

void TIEZoomRectangleTool::Drag(const TIEPointer& at)
{
    fRect = QRectF(fPressed.Page, at.Page).normalized().toAlignedRect() & QRect(QPoint(), fView.PageSize());
    fView.viewport()->update();
}

void TIEZoomRectangleTool::Release(const TIEPointer& at)
{
    Drag(at);
    const QRect rect = std::exchange(fRect, {});
    if ((at.View - fPressed.View).manhattanLength() < QApplication::startDragDistance()) {
        fView.SetAutoShrink(true);
        Q_EMIT fView.FitChange(fView.Zoom());
        return;
    }
    const double before = fView.Zoom();
    fView.ZoomToRect(rect);
    if (fView.Zoom() > before)
        Q_EMIT fView.ZoomIn(fView.Zoom());
    else if (fView.Zoom() < before)
        Q_EMIT fView.ZoomOut(fView.Zoom());
}

std::optional<QCursor> TIEZoomRectangleTool::Cursor(const TIEPointer&) const
{
    return IEToolCursor(iecZoom);
}

void TIEZoomRectangleTool::Paint(QPainter& painter) const
{
    if (fRect.isEmpty())
        return;
    QPainterPath path;
    path.addRect(fView.PageToView().mapRect(QRectF(fRect)));
    fView.SelectionOutline().PaintLine(painter, path);
}
